// Solves a room that has slanted walls or corners not confirmed as right. Corners are placed one by
// one and compared with the tape; where that is not enough, the fit takes all numbers together.
import type { SketchPoint } from '../contour-sketch/types.ts'
import {
  checkConfirmedRightAngles,
  checkMeasuredDiagonals,
  checkMeasuredEdges,
  findContourFault,
  solvedFigures,
} from './checks.ts'
import {
  collectFitConstraints,
  constraintAngleDeg,
  FIT_REPORT_MM,
  type FitConstraint,
  fitResiduals,
  flatCoordinates,
  toSolvedPoints,
  toXY,
  type XY,
} from './constraints.ts'
import { placeCorners, type Start } from './corner-places.ts'
import { describeStability, fitMeasurement } from './fit.ts'
import { leastSquaresFit } from './least-squares.ts'
import { CLEAR_BEND_SINE, findOtherRoom, turnsAsDrawn } from './other-room.ts'
import type { OpenTriangle } from './placing.ts'
import { edgeKey, sketchEdgePairs } from './record.ts'
import type { ContourMeasurement, MeasurementEvaluation, SolvedPoint } from './types.ts'

/** A confirmed right angle further off than this does not count as met exactly. */
const EXACT_ANGLE_DEG = 0.5

const TEXT = {
  openTriangle:
    'Размеры вокруг одной из точек не сходятся в треугольник. ' +
    'Проверьте стороны и диагонали рядом с ней.',
  unplaced: (count: number) =>
    `Размеров не хватает, чтобы рассчитать ${count === 1 ? 'одну из точек' : `${count} точки`} ` +
    'контура. Измерьте диагональ между любыми двумя точками рядом с ней — ' +
    'не обязательно от первой точки.',
  solved: 'Форма с косыми углами рассчитана по сторонам и подтверждённым прямым углам.',
}

/**
 * Places the corners, judges the result, and looks for another room only if that result is not
 * settled. The first answer stands whenever the search finds nothing, so a failed search never
 * hides the original conflict.
 */
export function evaluateMixedMeasurement(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation {
  const constraints = collectFitConstraints(points, record)
  const start = placeCorners(points, record, constraints)
  // Placing can end in a finished verdict instead of spots, and then there is nothing to compare
  // or fit.
  if ('status' in start) return start
  const answer = judgeStart(points, record, constraints, start)
  // A solved room is settled if its clear bends turn as drawn. Without a solution only a request
  // for diagonals is settled; a conflict is searched again, since one corner on the wrong side can
  // make true lengths seem to disagree.
  const { status, solved } = answer
  // One corner placed on the wrong side can give a room that meets every number, but turns otherwise than drawn.
  const isSettled = solved
    ? turnsAsDrawn(points, solved.points.map(toXY), CLEAR_BEND_SINE)
    : status === 'needs-diagonals'
  // The search may try up to 100 guesses and fit 8 of them, so settled rooms skip it.
  const room = isSettled ? null : findOtherRoom(points, record)
  if (!room) return answer
  const { spots, unplaced } = room
  // The room found may still hold corners that no two distances reached. The fallback then asks
  // for diagonals there instead of repeating a verdict on the first placement.
  const fallback = unplaced.length > 0 ? describeUnplaced(unplaced) : answer
  return fitMeasurement(points, record, spots, fallback)
}

function judgeStart(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
  { placed, openTriangle, likely }: Start,
): MeasurementEvaluation {
  // This comes before the count of unplaced corners: placing stops at an open triangle, so corners
  // after it may be unplaced though their lengths are typed.
  if (openTriangle)
    return fitMeasurement(points, record, likely, describeOpenTriangle(points, openTriangle))
  const unplaced = points.filter((_, index) => !placed.has(index))
  // Unplaced corners do not yet mean too few numbers. Two triangles joined by three lengths cannot
  // be placed corner by corner, yet the fit solves them as a whole; the request for diagonals is
  // what remains if it can't.
  if (unplaced.length > 0) return fitMeasurement(points, record, likely, describeUnplaced(unplaced))
  return judgePlacedPoints(points, record, constraints, likely)
}

function describeOpenTriangle(
  points: readonly SketchPoint[],
  { target, references }: OpenTriangle,
): MeasurementEvaluation {
  // The triangle names corners by their place in the sketch, so `points` must be in the order used
  // for placing.
  const idOf = (index: number) => points[index]?.id ?? ''
  return {
    status: 'conflict',
    conflictPointId: idOf(target),
    conflictReferenceIds: references.map(idOf),
    message: TEXT.openTriangle,
  }
}

function describeUnplaced(unplaced: readonly SketchPoint[]): MeasurementEvaluation {
  return {
    status: 'needs-diagonals',
    message: TEXT.unplaced(unplaced.length),
    missingPointIds: unplaced.map(({ id }) => id),
  }
}

/** Every number beyond those that placed the corners has to agree with them too. */
function judgePlacedPoints(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
  spots: readonly XY[],
): MeasurementEvaluation {
  // A faulty outline is reported before any number is compared, and no fit starts from it.
  const solved = toSolvedPoints(points, spots)
  const fault = findContourFault(solved)
  if (fault) return fault

  if (isExact(spots, constraints)) return stepByStepResult(points, record, constraints, solved)
  // The first check to object supplies the fallback: sides, then diagonals, then right angles. A
  // room can fail `isExact` and still pass all three, so the last choice is the solved room
  // itself.
  const fallback =
    checkMeasuredEdges(solved, points, record) ??
    checkMeasuredDiagonals(solved, record) ??
    checkConfirmedRightAngles(solved, points, record) ??
    stepByStepResult(points, record, constraints, solved)
  return fitMeasurement(points, record, spots, fallback)
}

function isExact(spots: readonly XY[], constraints: readonly FitConstraint[]): boolean {
  // Residuals come in the order of the constraints, which is why one index serves both. Lengths
  // are compared in millimetres, but angles are measured again in degrees: 90.4° passes, 90.6°
  // does not, and neither does an angle that can't be computed.
  const residuals = fitResiduals(flatCoordinates(spots), constraints)
  return constraints.every((constraint, index) => {
    if (constraint.kind !== 'angle') return Math.abs(residuals[index] as number) < FIT_REPORT_MM
    const angleDeg = constraintAngleDeg(spots, constraint)
    return angleDeg !== null && Math.abs(angleDeg - 90) <= EXACT_ANGLE_DEG
  })
}

/** The fit only judges the stability here: a shape that meets every number may still give way. */
function stepByStepResult(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
  solved: SolvedPoint[],
): MeasurementEvaluation {
  const fit = leastSquaresFit(solved.map(toXY), constraints)
  // Sides are given as typed, not measured between the solved points, whose rounded places may
  // differ slightly.
  const sides = sketchEdgePairs(points, true).map(([from, to]) => {
    const key = edgeKey(from, to)
    return [key, { lengthMm: record.edges[key]?.lengthMm ?? 0, source: 'measured' }] as const
  })
  return {
    status: 'solved',
    message: TEXT.solved,
    solved: {
      points: solved,
      edgeLengthsMm: Object.fromEntries(sides),
      ...solvedFigures(solved),
      ...describeStability(points, fit),
    },
  }
}
