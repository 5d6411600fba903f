// Rooms to try the solvers on, as a measurer would bring them: drawn by hand, measured with a tape.
import type { SketchPoint } from '../contour-sketch/types.ts'
import type { XY } from './constraints.ts'
import {
  confirmAllRightAngles,
  createMeasurement,
  edgeKey,
  setRightAngleConfirmed,
} from './record.ts'
import type { ContourMeasurement, MeasuredLength } from './types.ts'

export interface SampleRoom {
  points: SketchPoint[]
  record: ContourMeasurement
  /** The true corners, in millimetres. */
  corners: XY[]
}

/** Corners in millimetres, named p1, p2, …; all sides are measured, and the given diagonals. */
export function measuredRoom(
  places: [x: number, y: number][],
  diagonals: [number, number][] = [],
  rightAngles: number[] | 'all' = [],
): SampleRoom {
  const corners = places.map(([x, y]) => ({ x, y }))
  const points = corners.map(({ x, y }, index) => ({ id: `p${index + 1}`, x: x / 20, y: y / 20 }))
  const sides = corners.map((_, index): [number, number] => [
    index + 1,
    ((index + 1) % corners.length) + 1,
  ])
  const lengths = (pairs: [number, number][]) =>
    Object.fromEntries(
      pairs.map(([a, b]): [string, MeasuredLength] => {
        const from = corners[a - 1] as XY
        const to = corners[b - 1] as XY
        const lengthMm = Math.round(Math.hypot(from.x - to.x, from.y - to.y))
        return [edgeKey(`p${a}`, `p${b}`), { lengthMm, source: 'measured' }]
      }),
    )
  const typed: ContourMeasurement = {
    ...createMeasurement(),
    edges: lengths(sides),
    diagonals: lengths(diagonals),
  }
  const record =
    rightAngles === 'all'
      ? confirmAllRightAngles(typed, points)
      : rightAngles.reduce((marked, id) => setRightAngleConfirmed(marked, `p${id}`, true), typed)
  return { points, record, corners }
}

/** "0,0 400,0 400,300": corners in centimetres. */
export const inCm = (corners: string) =>
  pairsOf(corners).map(([x, y]): [number, number] => [x * 10, y * 10])

/** "1,3 2,4": diagonals by the numbers of their corners. */
export const pairsOf = (text: string) =>
  text.split(' ').map((pair) => pair.split(',').map(Number) as [number, number])

export interface RoomWishes {
  corners: number
  /** Walls at right angles, all marked as such, or slanted ones held by diagonals. */
  isSquare: boolean
  /** Diagonals on top of those that hold the shape. */
  spareDiagonals?: number
  tapeErrorMm?: number
  /** How wrong one of the lengths is. */
  blunderMm?: number
}

/** The same seed always gives the same room. */
export function randomRoom(seed: number, wishes: RoomWishes): SampleRoom {
  const random = seededRandom(seed)
  const { corners: count, isSquare, spareDiagonals = 0, tapeErrorMm = 0, blunderMm = 0 } = wishes
  const places = isSquare ? squareCorners(count, random) : slantedCorners(count, random)
  const diagonals = [
    ...(isSquare ? [] : strutDiagonals(count)),
    ...spareOnes(count, spareDiagonals, random),
  ]
  const room = measuredRoom(places, diagonals, isSquare ? 'all' : [])
  const lengths = [
    ...Object.values(room.record.edges),
    ...Object.values(room.record.diagonals ?? {}),
  ]
  const wrong = lengths[Math.floor(random() * lengths.length)]
  for (const length of lengths) {
    const errorMm =
      Math.round((random() * 2 - 1) * tapeErrorMm) + (length === wrong ? blunderMm : 0)
    length.lengthMm = Math.max(50, length.lengthMm + errorMm)
  }
  return room
}

/** Mulberry32, a small generator of evenly spread numbers from 0 to 1. */
export function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** A comb: walls up and down in turn, closed along the bottom. The count has to be even. */
function squareCorners(count: number, random: () => number): [number, number][] {
  const places: [number, number][] = [[0, 0]]
  let x = 0
  for (let index = 0; index < count / 2 - 1; index++) {
    const y = 2000 + Math.round(random() * 20) * 100 + (index % 2) * 2500
    places.push([x, y])
    x += 300 + Math.round(random() * 20) * 100
    places.push([x, y])
  }
  return [...places, [x, 0]]
}

function slantedCorners(count: number, random: () => number): [number, number][] {
  return Array.from({ length: count }, (_, index) => {
    const angle = (2 * Math.PI * (index + random() * 0.5)) / count
    const radius = (300 + 60 * count) * (1 + random() * 0.6)
    return [Math.round(radius * Math.cos(angle)), Math.round(radius * Math.sin(angle))]
  })
}

/** Just enough to hold a slanted room: a strip of triangles across it. */
function strutDiagonals(count: number): [number, number][] {
  const pairs: [number, number][] = []
  for (let low = 2, high = count; high - low > 1; ) {
    pairs.push([low, high])
    if (pairs.length % 2 === 0) high--
    else low++
  }
  return pairs
}

function spareOnes(count: number, spare: number, random: () => number): [number, number][] {
  const pairs: [number, number][] = []
  while (pairs.length < spare && count > 3) {
    const a = 1 + Math.floor(random() * count)
    const b = 1 + Math.floor(random() * count)
    if (b - a >= 2 && b - a < count - 1) pairs.push([a, b])
  }
  return pairs
}
