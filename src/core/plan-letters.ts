// Where the letters and lengths of a plan on paper stand: nobody can enlarge it, so none may cover another.

import { vertexLabel } from './measurement-plan/index.ts'
import type { ContourEdge, Point } from './measurement-plan/types.ts'

/** Of a sign, in heights of its letters. */
const SIGN_WIDTH = 0.55
/** Where else a corner's letter may stand, from its best place. */
const LETTER_TURNS = [0, 0.25, -0.25, 0.5, -0.5, 0.75, -0.75].map((part) => part * Math.PI)

export interface Written {
  text: string
  middle: Point
}

/** What a text takes of the paper, or a hole with the room that the white edge of a text needs beside it. */
export interface Taken {
  middle: Point
  halfWidthMm: number
  halfHeightMm: number
}

const takenBy = ({ text, middle }: Written, size: number): Taken => ({
  middle,
  halfWidthMm: (SIGN_WIDTH * size * (text.length + 0.5)) / 2,
  halfHeightMm: size / 2,
})

const areApart = (one: Taken, other: Taken) =>
  Math.abs(one.middle.xMm - other.middle.xMm) >= one.halfWidthMm + other.halfWidthMm ||
  Math.abs(one.middle.yMm - other.middle.yMm) >= one.halfHeightMm + other.halfHeightMm

/** The first place where the text covers nothing; without any it stands in the first of all. */
function freePlace(places: Written[], size: number, taken: readonly Taken[]): Written | undefined {
  const isFree = (place: Written) => taken.every((other) => areApart(takenBy(place, size), other))
  return places.find(isFree) ?? places[0]
}

/** Each where the two walls of its corner leave the most room, or beside it where something stands there. */
export function cornerLetters(
  vertices: readonly Point[],
  size: number,
  holes: readonly Taken[] = [],
): Written[] {
  const letters: Written[] = []
  for (const [index, corner] of vertices.entries()) {
    const before = directionTo(corner, vertices.at(index - 1))
    const after = directionTo(corner, vertices[(index + 1) % vertices.length])
    // The trifle decides for a corner in the middle of a straight wall.
    const away = Math.atan2(
      -before.y - after.y - 1e-6 * after.x,
      -before.x - after.x + 1e-6 * after.y,
    )
    const places = LETTER_TURNS.map((turn): Written => {
      const [x, y] = [Math.cos(away + turn), Math.sin(away + turn)]
      const middle = { xMm: corner.xMm + size * x, yMm: corner.yMm + size * y }
      return { text: vertexLabel(index), middle }
    })
    const taken = [...holes, ...letters.map((letter) => takenBy(letter, size))]
    const place = freePlace(places, size, taken)
    if (place) letters.push(place)
  }
  return letters
}

/** Each above its hole, or beside it: pipes come in pairs, and a number would cover the other one. */
export function holeNumbers(
  holes: readonly Taken[],
  size: number,
  letters: readonly Written[],
): Written[] {
  const numbers: Written[] = []
  for (const [index, { middle, halfWidthMm, halfHeightMm }] of holes.entries()) {
    const [aside, above] = [halfWidthMm + 0.55 * size, halfHeightMm + 0.55 * size]
    const ways = [
      [0, -above],
      [0, above],
      [-aside, 0],
      [aside, 0],
    ] as const
    const places = ways.map(([x, y]): Written => {
      return { text: String(index + 1), middle: { xMm: middle.xMm + x, yMm: middle.yMm + y } }
    })
    const texts = [...letters, ...numbers].map((text) => takenBy(text, size))
    const place = freePlace(places, size, [...holes, ...texts])
    if (place) numbers.push(place)
  }
  return numbers
}

function directionTo(from: Point, to: Point = from): { x: number; y: number } {
  const [x, y] = [to.xMm - from.xMm, to.yMm - from.yMm]
  const length = Math.hypot(x, y) || 1
  return { x: x / length, y: y / length }
}

/** Around a small ledge the lengths would cover each other or something else: there the longest is written. */
export function readableSides(
  sides: readonly ContourEdge[],
  size: number,
  lenText: (mm: number) => string,
  others: readonly Written[],
  holes: readonly Taken[],
): ContourEdge[] {
  const taken = [...holes, ...others.map((text) => takenBy(text, size))]
  const longestFirst = [...sides].sort((one, other) => other.lengthMm - one.lengthMm)
  return longestFirst.filter((side) => {
    const length = takenBy({ text: lenText(side.lengthMm), middle: middleOf(side) }, size)
    const isFree = taken.every((other) => areApart(length, other))
    if (isFree) taken.push(length)
    return isFree
  })
}

const middleOf = ({ from, to, arc }: ContourEdge): Point =>
  arc?.midpoint ?? { xMm: (from.xMm + to.xMm) / 2, yMm: (from.yMm + to.yMm) / 2 }
