// Solves a room that has slanted walls or corners not confirmed as right. Corners are placed one by
// one and compared with the tape; where that is not enough, the fit takes all numbers together.
import type { SketchPoint } from '../contour-sketch/types.ts'
import {
  checkConfirmedRightAngles,
  checkMeasuredDiagonals,
  checkMeasuredEdges,
  findContourFault,
  solvedFigures,
  turnSigns,
} from './checks.ts'
import {
  collectFitConstraints,
  constraintAngleDeg,
  FIT_REPORT_MM,
  type FitConstraint,
  fitResiduals,
  flatCoordinates,
  toXY,
  type XY,
} from './constraints.ts'
import { describeStability, fitMeasurement } from './fit.ts'
import { leastSquaresFit } from './least-squares.ts'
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
import type { ContourMeasurement, MeasurementEvaluation, SolvedPoint } from './types.ts'

/** A confirmed right angle further off than this does not count as met exactly. */
const EXACT_ANGLE_DEG = 0.5

const TEXT = {
  sidesFirst: (count: number) =>
    `Сначала измерьте все стороны контура (осталось ${count}), потом при необходимости — диагонали.`,
  ambiguousTurn:
    'Направление поворота в точке с подтверждённым прямым углом неоднозначно на черновике — ' +
    'перерисуйте угол или снимите подтверждение прямого угла в этой точке.',
  zeroFirstSide: 'Первая сторона черновика имеет нулевую длину.',
  openTriangle:
    'Размеры вокруг одной из точек не сходятся в треугольник. ' +
    'Проверьте стороны и диагонали рядом с ней.',
  unplaced: (count: number) =>
    `Размеров не хватает, чтобы рассчитать ${count === 1 ? 'одну из точек' : `${count} точки`} ` +
    'контура. Измерьте диагональ между любыми двумя точками рядом с ней — ' +
    'не обязательно от первой точки.',
  solved: 'Форма с косыми углами рассчитана по сторонам и подтверждённым прямым углам.',
}

export function evaluateMixedMeasurement(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation {
  const constraints = collectFitConstraints(points, record)
  const start = placeCorners(points, record, constraints)
  if ('status' in start) return start
  const { placed, openTriangle, likely } = start
  if (openTriangle)
    return fitMeasurement(points, record, likely, describeOpenTriangle(points, openTriangle))
  const unplaced = points.filter((_, index) => !placed.has(index))
  if (unplaced.length > 0) return fitMeasurement(points, record, likely, describeUnplaced(unplaced))
  return judgePlacedPoints(points, record, constraints, likely)
}

interface Start {
  /** Corners that could be placed one by one. */
  placed: Placed
  openTriangle: OpenTriangle | null
  /** Where the drawing, scaled by its first side, shows all corners. */
  expected: XY[]
  /** Where all corners probably lie. */
  likely: XY[]
}

/** Where a fit may start from, or what has to be measured or drawn anew before. */
export function placeCorners(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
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
  const openTriangle = placeByDistances(placed, distances, expected)
  const runs = rightAngledRuns(turns, isRightAngle, distances)
  const likely = placeLikely(placed, runs, distances, expected)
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

function describeOpenTriangle(
  points: readonly SketchPoint[],
  { target, references }: OpenTriangle,
): MeasurementEvaluation {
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
  const solved = points.map(({ id }, index) => {
    const { x, y } = spots[index] as XY
    return { id, xMm: x, yMm: y }
  })
  const fault = findContourFault(solved)
  if (fault) return fault

  if (isExact(spots, constraints)) return stepByStepResult(points, record, constraints, solved)
  const fallback =
    checkMeasuredEdges(solved, points, record) ??
    checkMeasuredDiagonals(solved, record) ??
    checkConfirmedRightAngles(solved, points, record) ??
    stepByStepResult(points, record, constraints, solved)
  return fitMeasurement(points, record, spots, fallback)
}

function isExact(spots: readonly XY[], constraints: readonly FitConstraint[]): boolean {
  const residuals = fitResiduals(flatCoordinates(spots), constraints)
  return constraints.every((constraint, index) => {
    if (constraint.kind !== 'angle') return Math.abs(residuals[index] as number) < FIT_REPORT_MM
    const angleDeg = constraintAngleDeg(spots, constraint)
    return angleDeg !== null && Math.abs(angleDeg - 90) <= EXACT_ANGLE_DEG
  })
}

/** The fit only judges the stability here: a shape that meets every number may still be near hinged. */
function stepByStepResult(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
  solved: SolvedPoint[],
): MeasurementEvaluation {
  const fit = leastSquaresFit(solved.map(toXY), constraints)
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
