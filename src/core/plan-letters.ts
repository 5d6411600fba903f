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

const areApart = (one: Written, other: Written, size: number) =>
  Math.abs(one.middle.xMm - other.middle.xMm) >=
    (SIGN_WIDTH * size * (one.text.length + other.text.length + 1)) / 2 ||
  Math.abs(one.middle.yMm - other.middle.yMm) >= size

/** Each where the two walls of its corner leave the most room, or beside it where a letter stands there. */
export function cornerLetters(vertices: readonly Point[], size: number): Written[] {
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
    const isFree = (place: Written) => letters.every((other) => areApart(place, other, size))
    const place = places.find(isFree) ?? places[0]
    if (place) letters.push(place)
  }
  return letters
}

function directionTo(from: Point, to: Point = from): { x: number; y: number } {
  const [x, y] = [to.xMm - from.xMm, to.yMm - from.yMm]
  const length = Math.hypot(x, y) || 1
  return { x: x / length, y: y / length }
}

/** Around a small ledge the lengths would cover each other, a letter or a number: there the longest is written. */
export function readableSides(
  sides: readonly ContourEdge[],
  size: number,
  lenText: (mm: number) => string,
  others: readonly Written[],
): ContourEdge[] {
  const written = [...others]
  const longestFirst = [...sides].sort((one, other) => other.lengthMm - one.lengthMm)
  return longestFirst.filter((side) => {
    const length = { text: lenText(side.lengthMm), middle: middleOf(side) }
    const isFree = written.every((other) => areApart(length, other, size))
    if (isFree) written.push(length)
    return isFree
  })
}

const middleOf = ({ from, to, arc }: ContourEdge): Point =>
  arc?.midpoint ?? { xMm: (from.xMm + to.xMm) / 2, yMm: (from.yMm + to.yMm) / 2 }
