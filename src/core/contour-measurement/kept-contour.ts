// A contour that was solved and stored once stays what the client was told, also where the solvers
// have since learnt to read the same drawing otherwise.
import type { ContourSketch, SketchPoint } from '../contour-sketch/types.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { findContourFault, LENGTH_TOLERANCE_MM } from './checks.ts'
import {
  collectFitConstraints,
  FIT_REPORT_MM,
  type FitConstraint,
  fitResiduals,
  flatCoordinates,
  toXY,
  type XY,
} from './constraints.ts'
import { placeCorners } from './corner-places.ts'
import { evaluateMeasurement } from './evaluate.ts'
import { type FitResult, leastSquaresFit } from './least-squares.ts'
import { distance } from './placing.ts'
import { isWithinLimits } from './suspects.ts'
import type { ContourMeasurement } from './types.ts'

/**
 * Whether the contour meets every typed length and marked angle as nearly as a correction may. Where the solvers find
 * no shape, that is not enough: the numbers themselves must hold this contour in place, or an earlier version must have
 * solved it from them.
 */
export function isKeptContour(
  contour: readonly ContourVertex[],
  { points, closed }: ContourSketch,
  record: ContourMeasurement,
): boolean {
  const { status, solved, missingPointIds } = evaluateMeasurement(points, closed, record)
  const asksForDiagonal = missingPointIds !== undefined
  const isMeasured =
    asksForDiagonal || status === 'solved' || status === 'conflict' || status === 'invalid'
  const isOfSketch =
    contour.length === points.length &&
    contour.every(({ id, arc }, index) => id === points[index]?.id && !arc)
  if (!isMeasured || !isOfSketch || findContourFault([...contour])) return false
  const constraints = collectFitConstraints(points, record)
  const spots = contour.map(toXY)
  const residuals = fitResiduals(flatCoordinates(spots), constraints)
  if (!isWithinLimits({ points: spots, residuals }, constraints)) return false
  if (solved) return meetsLengthsAsWell(residuals, solved.points.map(toXY), constraints)
  if (!asksForDiagonal && leastSquaresFit(spots, constraints).rigid) return true
  const earlier = fitFromDrawing(points, record, constraints)
  return (
    earlier?.rigid === true &&
    spots.every((spot, index) => distance(spot, earlier.points[index] as XY) < LENGTH_TOLERANCE_MM)
  )
}

/** A length that was typed anew has to count, though a wall of 6 m may be 6 cm off before it is called wrong. */
function meetsLengthsAsWell(
  residuals: Float64Array,
  solved: readonly XY[],
  constraints: readonly FitConstraint[],
): boolean {
  const solvedResiduals = fitResiduals(flatCoordinates(solved), constraints)
  return constraints.every(
    ({ kind }, index) =>
      kind === 'angle' ||
      Math.abs(residuals[index] as number) <
        Math.abs(solvedResiduals[index] as number) + FIT_REPORT_MM,
  )
}

/**
 * Solves the room as earlier versions did: from where the drawing shows the corners. From there the fit takes some
 * shapes for rigid that can still give way.
 */
function fitFromDrawing(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
): FitResult | null {
  const start = placeCorners(points, record, constraints)
  if ('status' in start) return null
  const { placed, expected } = start
  return leastSquaresFit(
    expected.map((spot, index) => placed.get(index) ?? spot),
    constraints,
  )
}
