// Two lengths in one line hold the corner between them badly. Two centimetres too many bend that line by fifteen, and
// the bent shape looks firm: how firm it is has to be asked of the straight one.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { collectFitConstraints, type FitConstraint, toXY, type XY } from './constraints.ts'
import { UNSTABLE_SENSITIVITY } from './fit.ts'
import { stabilityOf } from './least-squares.ts'
import { isRightAngleConfirmed } from './record.ts'
import type { ContourMeasurement, SolvedContour } from './types.ts'

/** By so much errors of the tape may make two lengths longer than the straight line. */
const TOO_LONG_MM = 25

/** The worst that a corner on a straight line would bring; null: the shape can be relied on wherever its corners lie. */
export function findHiddenWeakness(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedContour,
): Pick<SolvedContour, 'sensitivity' | 'unstablePointId'> | null {
  const constraints = collectFitConstraints(points, record)
  const shape = solved.points.map(toXY)
  let worst = { sensitivity: UNSTABLE_SENSITIVITY, unstablePointId: '' }
  for (const [index, { id }] of points.entries()) {
    if (isRightAngleConfirmed(record, id)) continue
    for (const place of straightPlaces(shape, index, constraints)) {
      const { sensitivity, sensitivityIndex } = stabilityOf(shape.with(index, place), constraints)
      if (sensitivity > worst.sensitivity)
        worst = { sensitivity, unstablePointId: points[sensitivityIndex]?.id ?? id }
    }
  }
  return worst.unstablePointId ? worst : null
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
