// Two lengths in one line hold the corner between them badly. Two centimetres too many bend that line by fifteen, and
// the bent shape looks firm: how firm it is has to be asked of the straight one.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { collectFitConstraints, type FitConstraint, toXY, type XY } from './constraints.ts'
import { UNSTABLE_SENSITIVITY } from './fit.ts'
import { stabilityOf } from './least-squares.ts'
import { distance } from './placing.ts'
import { isRightAngleConfirmed, startingAt, withNeighbours } from './record.ts'
import type { ContourMeasurement, SolvedContour } from './types.ts'

/** Errors of the tape may make two lengths in one line longer than that line by this much. */
const TOO_LONG_MM = 25

export interface Sway {
  /** The corner that moves farthest. */
  pointId: string
  /** By how many millimetres per millimetre of measuring error. */
  sensitivity: number
}

/**
 * How the solved shape sways, else the worst that a corner on a straight line would bring; null: the shape can be
 * relied on wherever its corners lie.
 */
export function findWeakness(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedContour,
): Sway | null {
  const shape = solved.points.map(toXY)
  const own = solved.unstable ? findSway(points, record, shape, solved.unstablePointId ?? '') : null
  if (own) return own
  const constraints = collectFitConstraints(points, record)
  const sways = points.flatMap(({ id }, index) => {
    if (isRightAngleConfirmed(record, id)) return []
    const places = straightPlaces(shape, index, constraints)
    return places.flatMap((place) => findSway(points, record, shape.with(index, place), id) ?? [])
  })
  const [worst = null] = sways.sort((a, b) => b.sensitivity - a.sensitivity)
  return worst
}

/** Measured from a short first wall even a firm room seems to sway at its far end: the longest is tried, too. */
function findSway(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  shape: readonly XY[],
  looseId: string,
): Sway | null {
  let least: Sway = { pointId: looseId, sensitivity: Number.POSITIVE_INFINITY }
  for (const first of [0, longestWall(shape)]) {
    const walk = startingAt(points, first)
    const constraints = collectFitConstraints(walk, record)
    const { sensitivity, sensitivityIndex } = stabilityOf(startingAt(shape, first), constraints)
    if (sensitivity <= UNSTABLE_SENSITIVITY) return null
    // A shape that is not rigid is no firmer from the longest wall.
    if (sensitivityIndex < 0) break
    if (sensitivity < least.sensitivity)
      least = { pointId: walk[sensitivityIndex]?.id ?? looseId, sensitivity }
  }
  return least
}

function longestWall(shape: readonly XY[]): number {
  const lengths = shape.map((spot, index) => distance(spot, withNeighbours(shape, index)[2]))
  return lengths.indexOf(Math.max(...lengths))
}

/** Places of the corner between two points to which it is measured, if it may lie on the line between them. */
function straightPlaces(
  shape: readonly XY[],
  corner: number,
  constraints: readonly FitConstraint[],
): XY[] {
  const measured = constraints.flatMap((constraint) => {
    if (constraint.kind === 'angle') return []
    const { i, j, lengthMm } = constraint
    if (i !== corner && j !== corner) return []
    return [{ ...(shape[i === corner ? j : i] as XY), lengthMm }]
  })
  return measured.flatMap((from, index) =>
    measured.slice(index + 1).flatMap((to) => {
      const sumMm = from.lengthMm + to.lengthMm
      if (sumMm - Math.hypot(to.x - from.x, to.y - from.y) >= TOO_LONG_MM) return []
      const share = from.lengthMm / sumMm
      return [{ x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }]
    }),
  )
}
