// Rooms for trying the solvers on: drawn by a shaky finger, measured with a tape, always the same ones.
import type { SketchPoint } from '../contour-sketch/types.ts'
import type { XY } from './constraints.ts'
import { edgeKey } from './record.ts'
import type { ContourMeasurement } from './types.ts'

export interface RandomRoom {
  points: SketchPoint[]
  record: ContourMeasurement
  /** The true corners, in millimetres. */
  corners: XY[]
}

export interface RoomWishes {
  corners: number
  /** Walls at right angles, or slanted ones. */
  isSquare: boolean
  /** Share of the corners marked as right angles in a square room. */
  markedShare?: number
  /** Diagonals on top of those that hold the shape. */
  spareDiagonals?: number
  tapeErrorMm?: number
  /** How wrong one of the lengths is. */
  blunderMm?: number
}

/** Mulberry32: the same seed always gives the same numbers, on every machine. */
export function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

export function randomRoom(seed: number, wishes: RoomWishes): RandomRoom {
  const random = seededRandom(seed)
  const { markedShare = 1, spareDiagonals = 0, tapeErrorMm = 0, blunderMm = 0 } = wishes
  const corners = wishes.isSquare
    ? squareCorners(wishes.corners, random)
    : slantedCorners(wishes.corners, random)
  const count = corners.length
  const ids = corners.map((_, index) => `p${index + 1}`)
  const tape = (a: number, b: number) => {
    const from = corners[a] as XY
    const to = corners[b] as XY
    const errorMm = (random() * 2 - 1) * tapeErrorMm
    return Math.max(50, Math.round(Math.hypot(from.x - to.x, from.y - to.y) + errorMm))
  }
  const measure = (pairs: [number, number][]) =>
    Object.fromEntries(
      pairs.map(([a, b]) => [
        edgeKey(ids[a] as string, ids[b] as string),
        { lengthMm: tape(a, b), source: 'measured' as const },
      ]),
    )
  const sides = corners.map((_, index): [number, number] => [index, (index + 1) % count])
  const record: ContourMeasurement = {
    edges: measure(sides),
    angles: {},
    diagonals: measure(pickDiagonals(count, wishes.isSquare, spareDiagonals, random)),
    confirmed: false,
  }
  if (wishes.isSquare)
    for (const id of ids)
      if (random() < markedShare) record.angles[id] = { rightAngle: true, confirmed: true }
  const lengths = [...Object.values(record.edges), ...Object.values(record.diagonals ?? {})]
  const wrong = lengths[Math.floor(random() * lengths.length)]
  if (wrong) wrong.lengthMm += blunderMm
  return { points: draw(corners, ids, random), record, corners }
}

/** A comb: walls up and down in turn, closed along the bottom. */
function squareCorners(count: number, random: () => number): XY[] {
  const corners: XY[] = [{ x: 0, y: 0 }]
  let x = 0
  for (let index = 0; index < count / 2 - 1; index++) {
    const y = 2000 + Math.round(random() * 20) * 100 + (index % 2) * 2500
    corners.push({ x, y })
    x += 300 + Math.round(random() * 20) * 100
    corners.push({ x, y })
  }
  corners.push({ x, y: 0 })
  return corners
}

function slantedCorners(count: number, random: () => number): XY[] {
  return Array.from({ length: count }, (_, index) => {
    const angle = (2 * Math.PI * (index + random() * 0.5)) / count
    const radius = (300 + 60 * count) * (1 + random() * 0.6)
    return { x: Math.round(radius * Math.cos(angle)), y: Math.round(radius * Math.sin(angle)) }
  })
}

/** Enough to hold a slanted room (a strip of triangles across it), and spare ones anywhere. */
function pickDiagonals(
  count: number,
  isSquare: boolean,
  spare: number,
  random: () => number,
): [number, number][] {
  const pairs: [number, number][] = []
  for (let low = 1, high = count - 1; !isSquare && high - low > 1; ) {
    pairs.push([low, high])
    if (pairs.length % 2 === 0) high--
    else low++
  }
  while (spare > 0 && count > 3) {
    const a = Math.floor(random() * count)
    const b = Math.floor(random() * count)
    if (b - a < 2 || b - a === count - 1) continue
    pairs.push([a, b])
    spare--
  }
  return pairs
}

function draw(corners: readonly XY[], ids: readonly string[], random: () => number): SketchPoint[] {
  const angle = random() * 2 * Math.PI
  const shake = () => (random() - 0.5) * 2
  return corners.map(({ x, y }, index) => ({
    id: ids[index] as string,
    x: (x * Math.cos(angle) - y * Math.sin(angle)) / 20 + shake(),
    y: (x * Math.sin(angle) + y * Math.cos(angle)) / 20 + shake(),
  }))
}
