// A contour that was solved and stored once stays what the client was told, also where the solvers
// have since learnt to read the same drawing otherwise.
import type { ContourSketch } from '../contour-sketch/types.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { findContourFault } from './checks.ts'
import { collectFitConstraints, fitResiduals, flatCoordinates, toXY } from './constraints.ts'
import { evaluateMeasurement } from './evaluate.ts'
import { leastSquaresFit } from './least-squares.ts'
import { isWithinLimits } from './suspects.ts'
import type { ContourMeasurement } from './types.ts'

/**
 * Whether the contour meets every typed length and marked angle as nearly as a correction may. Where the
 * solvers ask for more to be measured, a contour that fits proves nothing; where they find none, the
 * numbers themselves have to hold this one in place.
 */
export function isKeptContour(
  contour: readonly ContourVertex[],
  { points, closed }: ContourSketch,
  record: ContourMeasurement,
): boolean {
  const { status } = evaluateMeasurement(points, closed, record)
  const isMeasured = status === 'solved' || status === 'conflict' || status === 'invalid'
  const isOfSketch =
    contour.length === points.length &&
    contour.every(({ id, arc }, index) => id === points[index]?.id && !arc)
  if (!isMeasured || !isOfSketch || findContourFault([...contour])) return false
  const constraints = collectFitConstraints(points, record)
  const spots = contour.map(toXY)
  const residuals = fitResiduals(flatCoordinates(spots), constraints)
  return (
    isWithinLimits({ points: spots, residuals }, constraints) &&
    (status === 'solved' || leastSquaresFit(spots, constraints).rigid)
  )
}
