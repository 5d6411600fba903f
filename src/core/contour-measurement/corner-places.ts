// Where the drawing, the right angles and the lengths put a room's corners, before every number is compared; or what
// has to be measured or drawn anew first.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { turnSigns } from './checks.ts'
import type { FitConstraint, XY } from './constraints.ts'
import { placeLikely, rightAngledRuns } from './likely-places.ts'
import {
  followRightAngles,
  type OpenTriangle,
  type Placed,
  placeByDistances,
  readDistances,
  scaleSketch,
  walkDirections,
} from './placing.ts'
import { edgeKey, isRightAngleConfirmed, sketchEdgePairs } from './record.ts'
import type { ContourMeasurement, MeasurementEvaluation } from './types.ts'

const TEXT = {
  sidesFirst: (count: number) =>
    `Сначала измерьте все стороны контура (осталось ${count}), потом при необходимости — диагонали.`,
  ambiguousTurn:
    'Направление поворота в точке с подтверждённым прямым углом неоднозначно на черновике — ' +
    'перерисуйте угол или снимите подтверждение прямого угла в этой точке.',
  zeroFirstSide: 'Первая сторона черновика имеет нулевую длину.',
}

export interface Start {
  /** Corners that could be placed one by one. */
  placed: Placed
  openTriangle: OpenTriangle | null
  /** Where the drawing, scaled by its first side, shows all corners. */
  expected: XY[]
  /** Where all corners probably lie. */
  likely: XY[]
}

/**
 * Where a fit may start from, or what has to be measured or drawn anew before. A `misdrawn` corner is placed on the
 * other side than the drawing shows.
 */
export function placeCorners(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
  misdrawn?: number,
): Start | MeasurementEvaluation {
  const missing = findMissingSides(points, record)
  if (missing) return missing
  const isRightAngle = points.map(({ id }) => isRightAngleConfirmed(record, id))
  const turns = turnSigns(points)
  const directions = followRightAngles(turns, isRightAngle)
  if (!directions) return { status: 'unsupported-skew', message: TEXT.ambiguousTurn }
  const distances = readDistances(points.length, constraints)
  const expected = scaleSketch(points, distances[0]?.get(1) ?? 0)
  if (!expected) return { status: 'invalid', message: TEXT.zeroFirstSide }

  const placed = walkDirections(directions, distances)
  const openTriangle = placeByDistances(placed, distances, expected, { misdrawn })
  const runs = rightAngledRuns(turns, isRightAngle, distances)
  const likely = placeLikely(placed, runs, distances, expected, misdrawn)
  return { placed, openTriangle, expected, likely }
}

/** Diagonals are of no use before every side is measured. */
function findMissingSides(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation | null {
  const missingEdgeKeys = sketchEdgePairs(points, true)
    .map(([from, to]) => edgeKey(from, to))
    .filter((key) => !record.edges[key])
  if (missingEdgeKeys.length === 0) return null
  const message = TEXT.sidesFirst(missingEdgeKeys.length)
  return { status: 'needs-diagonals', message, missingEdgeKeys }
}
