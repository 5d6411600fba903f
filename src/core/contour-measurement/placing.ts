// Places the corners of a room one after another: along the walls that right angles tie to the first
// side, then each further corner from two that are placed already.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { LENGTH_TOLERANCE_MM, normaliseAngleDeg, roundWhole, type Turn } from './checks.ts'
import type { FitConstraint, XY } from './constraints.ts'
import { MIN_EDGE_INPUT_MM } from './record.ts'

/** Below this sine, about 2°, a corner is drawn on the line between two others rather than beside it. */
const CLEAR_HEIGHT_SINE = 0.03

/** Where corners lie so far, by their place in the sketch. */
export type Placed = Map<number, XY>

/** By place in the sketch: the typed distances to other points, sides and diagonals alike. */
export type KnownDistances = readonly ReadonlyMap<number, number>[]

export interface OpenTriangle {
  target: number
  references: [number, number]
}

interface Reference {
  index: number
  centre: XY
  radiusMm: number
}

/** Where a pair of points has both a side and a diagonal, the side counts: it comes first. */
export function readDistances(
  pointCount: number,
  constraints: readonly FitConstraint[],
): KnownDistances {
  const distances = Array.from({ length: pointCount }, () => new Map<number, number>())
  for (const constraint of constraints) {
    if (constraint.kind === 'angle' || distances[constraint.i]?.has(constraint.j)) continue
    distances[constraint.i]?.set(constraint.j, constraint.lengthMm)
    distances[constraint.j]?.set(constraint.i, constraint.lengthMm)
  }
  return distances
}

/**
 * Directions of the sides that right angles tie to the first side, forwards and backwards round the
 * room; null for the others. No answer when the drawing does not show which way a corner turns.
 */
export function followRightAngles(
  turns: readonly (Turn | null)[],
  isRightAngle: readonly boolean[],
): (number | null)[] | null {
  const count = turns.length
  const directions = turns.map((_, side): number | null => (side === 0 ? 0 : null))
  let directionDeg = 0
  for (let side = 1; side < count && isRightAngle[side]; side++) {
    const turn = turns[side]
    if (!turn) return null
    directionDeg = normaliseAngleDeg(directionDeg + turn * 90)
    directions[side] = directionDeg
  }
  directionDeg = 0
  for (let side = count - 1; side > 0 && isRightAngle[(side + 1) % count]; side--) {
    const turn = turns[(side + 1) % count]
    if (!turn) return null
    directionDeg = normaliseAngleDeg(directionDeg - turn * 90)
    directions[side] = directionDeg
  }
  return directions
}

/** Where the walks forwards and backwards meet, the latter counts; a disagreement shows when all is compared. */
export function walkDirections(
  directions: readonly (number | null)[],
  distances: KnownDistances,
): Placed {
  const count = directions.length
  const placed: Placed = new Map([[0, { x: 0, y: 0 }]])
  const walk = (sides: number[], sense: 1 | -1) => {
    let { x, y } = { x: 0, y: 0 }
    for (const side of sides) {
      const directionDeg = directions[side] ?? null
      if (directionDeg === null) return
      const angle = (directionDeg * Math.PI) / 180
      const lengthMm = sense * (distances[side]?.get((side + 1) % count) ?? 0)
      x = roundWhole(x + lengthMm * Math.cos(angle))
      y = roundWhole(y + lengthMm * Math.sin(angle))
      placed.set(sense === 1 ? side + 1 : side, { x, y })
    }
  }
  const sides = directions.map((_, side) => side)
  walk(sides.slice(0, -1), 1)
  walk(sides.slice(1).reverse(), -1)
  return placed
}

/** The drawing turned and scaled so that its first side lies where the solved one does. */
export function scaleSketch(points: readonly SketchPoint[], firstSideMm: number): XY[] | null {
  const [first, second] = points as [SketchPoint, SketchPoint]
  const dx = second.x - first.x
  const dy = second.y - first.y
  const drawn = Math.hypot(dx, dy)
  if (!(drawn >= 1e-9)) return null
  const scale = firstSideMm / drawn
  const cos = dx / drawn
  const sin = dy / drawn
  return points.map(({ x, y }) => ({
    x: ((x - first.x) * cos + (y - first.y) * sin) * scale,
    y: ((y - first.y) * cos - (x - first.x) * sin) * scale,
  }))
}

/**
 * Adds to `placed` every corner that two known distances reach. Of the two spots where it may lie, the
 * drawing decides, unless the corner is said to be misdrawn. Stops at the first whose distances do not meet.
 */
export function placeByDistances(
  placed: Placed,
  distances: KnownDistances,
  expected: readonly XY[],
  { misdrawn = -1, onPlaced = () => {} } = {},
): OpenTriangle | null {
  for (let placedBefore = -1; placedBefore < placed.size; ) {
    placedBefore = placed.size
    for (const [target, spot] of expected.entries()) {
      const pair = placed.has(target) ? null : pickReferences(placed, distances, target)
      if (!pair) continue
      const [a, b] = pair
      const spots = intersectCircles(
        a.centre,
        a.radiusMm,
        b.centre,
        b.radiusMm,
        LENGTH_TOLERANCE_MM,
      )
      if (!spots) return { target, references: [a.index, b.index] }
      const side = drawnSide(expected[a.index] as XY, expected[b.index] as XY, spot)
      const isSecond = side === 0 ? distance(spots[1], spot) < distance(spots[0], spot) : side < 0
      placed.set(target, isSecond === (target !== misdrawn) ? spots[1] : spots[0])
      onPlaced()
    }
  }
  return null
}

/**
 * On which side of the line from `a` to `b` the drawing shows a corner; 0 where it lies too close to
 * that line to tell. A wall drawn too long or too short leaves the side as it is.
 */
function drawnSide(a: XY, b: XY, corner: XY): number {
  const cross = (b.x - a.x) * (corner.y - a.y) - (b.y - a.y) * (corner.x - a.x)
  const heightMm = cross / distance(a, b)
  const nearestMm = Math.min(distance(a, corner), distance(b, corner))
  return Math.abs(heightMm) >= CLEAR_HEIGHT_SINE * nearestMm ? Math.sign(cross) : 0
}

/** The two placed corners farthest apart: a flat triangle would magnify the tape's error. */
function pickReferences(
  placed: Placed,
  distances: KnownDistances,
  target: number,
): [Reference, Reference] | null {
  const references = [...(distances[target] ?? [])]
    .flatMap(([index, radiusMm]) => {
      const centre = placed.get(index)
      return centre ? [{ index, centre, radiusMm }] : []
    })
    .sort((a, b) => a.index - b.index)
  let farthest: [Reference, Reference] | null = null
  let farthestMm = 0
  for (const [place, a] of references.entries()) {
    for (const b of references.slice(place + 1)) {
      const apartMm = distance(a.centre, b.centre)
      if (apartMm <= farthestMm) continue
      farthest = [a, b]
      farthestMm = apartMm
    }
  }
  return farthestMm < MIN_EDGE_INPUT_MM ? null : farthest
}

/** The two points at the given distances from two centres, or null when the circles miss each other. */
function intersectCircles(
  centreA: XY,
  radiusA: number,
  centreB: XY,
  radiusB: number,
  toleranceMm: number,
): [XY, XY] | null {
  const apartMm = distance(centreA, centreB)
  if (apartMm < MIN_EDGE_INPUT_MM) return null
  const footMm = (radiusA ** 2 - radiusB ** 2 + apartMm ** 2) / (2 * apartMm)
  const heightSquared = radiusA ** 2 - footMm ** 2
  if (heightSquared < -toleranceMm * Math.max(radiusA, radiusB)) return null
  const heightMm = Math.sqrt(Math.max(0, heightSquared))
  const ux = (centreB.x - centreA.x) / apartMm
  const uy = (centreB.y - centreA.y) / apartMm
  const footX = centreA.x + footMm * ux
  const footY = centreA.y + footMm * uy
  return [
    { x: roundWhole(footX - heightMm * uy), y: roundWhole(footY + heightMm * ux) },
    { x: roundWhole(footX + heightMm * uy), y: roundWhole(footY - heightMm * ux) },
  ]
}

export function distance(a: XY, b: XY): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
