// Fits all typed numbers at once: spreads the tape's small errors over them as corrections to accept,
// and names the one wrong number when the misfit is larger than that.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { findContourFault, roundWhole, solvedFigures } from './checks.ts'
import {
  collectFitConstraints,
  constraintAngleDeg,
  FIT_REPORT_MM,
  type FitConstraint,
  toSolvedPoints,
  type XY,
} from './constraints.ts'
import { type FitResult, leastSquaresFit } from './least-squares.ts'
import { edgeKey, sketchEdgePairs } from './record.ts'
import { findSuspectMeasurement, fitWithinLimits, type Suspect } from './suspects.ts'
import type {
  ContourMeasurement,
  FitAdjustment,
  MeasurementEvaluation,
  SolvedContour,
  SolvedEdgeLength,
  SolvedPoint,
} from './types.ts'

/**
 * Compared with the unrounded angle: 90.19° goes unreported, while 90.26° is reported as 90.3°.
 */
const ANGLE_REPORT_DEG = 0.2

/** From here on a tape error of 5 mm can move a point by 4 cm: such a shape can't be relied on. */
export const UNSTABLE_SENSITIVITY = 8

const TEXT = {
  solved: 'Форма рассчитана.',
  corrected: 'Форма рассчитана с поправками — проверьте их и примите явно.',
  misfit:
    'Размеры не сходятся даже с поправками — ошибка больше, чем погрешность рулетки. ' +
    'Перемерьте стороны и диагонали.',
  // Both lengths are plain numbers, so swapping them would still compile: the typed one comes
  // first, the expected one second.
  suspectLength: (key: string, measuredMm: number, expectedMm: number) =>
    `Похоже, ошибка в размере ${key}: введено ${measuredMm} мм, ` +
    `по остальным размерам выходит ≈${expectedMm} мм.`,
  suspectAngle: (pointId: string, degrees: number) =>
    `Похоже, угол в точке ${pointId} не прямой (по остальным размерам ≈${degrees}°). ` +
    'Снимите отметку прямого угла или проверьте размеры рядом.',
}

/** The fallback is what the step-by-step solver says when the fit cannot improve on it. */
export function fitMeasurement(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  initial: readonly XY[],
  fallback: MeasurementEvaluation,
): MeasurementEvaluation {
  const constraints = collectFitConstraints(points, record)
  // One NaN would spread into the sum of squares, and no step could then compare as better.
  if (!initial.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))) return fallback
  const fit = leastSquaresFit(initial, constraints)
  // A hinged shape can still move without changing any measurement, so corrections read off it
  // would mean nothing.
  if (!fit.rigid) return fallback
  if (fitWithinLimits(fit, constraints)) return resultFromFit(points, record, constraints, fit)
  // Only reached when the misfit exceeds the limits. A single wrong number that can be named goes
  // before the fallback's conflict, and the general misfit message comes last.
  const suspect = findSuspectMeasurement(constraints, fit)
  if (suspect) return describeSuspect(suspect)
  if (fallback.status === 'conflict') return fallback
  return { status: 'conflict', conflictKind: 'fit', message: TEXT.misfit }
}

/**
 * Turns an accepted fit into the answer. The status stays 'solved' even with corrections; only the
 * message and the list of adjustments tell the two apart.
 */
function resultFromFit(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  constraints: readonly FitConstraint[],
  fit: FitResult,
): MeasurementEvaluation {
  const solved = toSolvedPoints(points, fit.points)
  // Lengths within the limits do not make the outline usable, so a fault found here replaces the
  // whole result.
  const fault = findContourFault(solved)
  if (fault) return fault

  // The index ties each constraint to its own residual, so the constraints must be in the order in
  // which they were fitted.
  const adjustments = constraints.flatMap((constraint, index) =>
    describeAdjustment(constraint, fit, index),
  )
  return {
    status: 'solved',
    message: adjustments.length > 0 ? TEXT.corrected : TEXT.solved,
    solved: {
      points: solved,
      edgeLengthsMm: fittedEdgeLengths(points, record, solved, adjustments),
      ...solvedFigures(solved),
      fitted: true,
      adjustments,
      ...describeStability(points, fit),
    },
  }
}

export function describeStability(
  points: readonly SketchPoint[],
  fit: FitResult,
): Pick<SolvedContour, 'sensitivity' | 'unstable' | 'unstablePointId'> {
  // The unrounded value decides: 8.04 is unstable although it is reported as 8, and exactly 8 is
  // not. A shape that is not rigid has infinite sensitivity but is not called unstable here.
  const unstable = fit.rigid && fit.sensitivity > UNSTABLE_SENSITIVITY
  return {
    sensitivity: roundToTenth(fit.sensitivity),
    unstable,
    unstablePointId: unstable ? (points[fit.sensitivityIndex]?.id ?? null) : null,
  }
}

/**
 * Returns an empty list for a correction too small to report, which flatMap then drops.
 */
function describeAdjustment(
  constraint: FitConstraint,
  fit: FitResult,
  index: number,
): FitAdjustment[] {
  const { kind, key, ids } = constraint
  if (kind === 'angle') {
    // An angle that cannot be computed counts as 90°, so it yields no adjustment.
    const angleDeg = constraintAngleDeg(fit.points, constraint) ?? 90
    if (Math.abs(angleDeg - 90) < ANGLE_REPORT_DEG) return []
    return [{ kind, key, ids, measuredDeg: 90, fittedDeg: roundToTenth(angleDeg) }]
  }
  const measuredMm = constraint.lengthMm
  // A residual is the fitted length minus the typed one: 4000 mm with a residual of -7 becomes
  // 3993 mm.
  const fittedMm = roundWhole(measuredMm + (fit.residuals[index] as number))
  // Taken from the rounded length, so that the typed length plus the delta gives exactly the
  // fitted length shown.
  const deltaMm = fittedMm - measuredMm
  return Math.abs(deltaMm) < FIT_REPORT_MM
    ? []
    : [{ kind, key, ids, measuredMm, fittedMm, deltaMm }]
}

/**
 * Gives each side one of three sources: 'adjusted' for a reported correction, 'measured' for a
 * typed length that stands, 'derived' for a side nobody typed.
 */
function fittedEdgeLengths(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: readonly SolvedPoint[],
  adjustments: readonly FitAdjustment[],
): Record<string, SolvedEdgeLength> {
  const corrected = new Map<string, SolvedEdgeLength>()
  for (const adjustment of adjustments) {
    if (adjustment.kind !== 'edge') continue
    const { key, fittedMm, measuredMm } = adjustment
    corrected.set(key, { lengthMm: fittedMm, source: 'adjusted', measuredMm })
  }
  return Object.fromEntries(
    sketchEdgePairs(points, true).map(([from, to], index): [string, SolvedEdgeLength] => {
      const key = edgeKey(from, to)
      // A correction too small to report leaves the typed number in place, so it may differ
      // slightly from the distance between the solved points.
      const typedMm = record.edges[key]?.lengthMm
      if (typedMm !== undefined)
        return [key, corrected.get(key) ?? { lengthMm: typedMm, source: 'measured' }]
      // Relies on the pairs following the order of the points. The modulo closes the outline: with
      // four corners, side 3 runs from point 3 to point 0.
      const start = solved[index] as SolvedPoint
      const end = solved[(index + 1) % solved.length] as SolvedPoint
      const lengthMm = Math.round(Math.hypot(end.xMm - start.xMm, end.yMm - start.yMm))
      return [key, { lengthMm, source: 'derived' }]
    }),
  )
}

/**
 * For an angle the key is the id of its corner, for a length it is the key of the measured pair.
 * This is why the two kinds fill different conflict fields.
 */
function describeSuspect({ constraint, expected }: Suspect): MeasurementEvaluation {
  const { kind, key, ids } = constraint
  if (kind === 'angle')
    return {
      status: 'conflict',
      conflictKind: 'suspect-angle',
      conflictPointId: key,
      suspect: { kind, key, ids, expectedDeg: roundToTenth(expected) },
      message: TEXT.suspectAngle(key, Math.round(expected)),
    }
  const measuredMm = constraint.lengthMm
  // Rounded once, so the message and the suspect data name the same number.
  const expectedMm = Math.round(expected)
  return {
    status: 'conflict',
    conflictKind: 'suspect',
    conflictEdgeIds: ids,
    conflictEdgeKeys: [key],
    suspect: { kind, key, ids, measuredMm, expectedMm },
    message: TEXT.suspectLength(key, measuredMm, expectedMm),
  }
}

function roundToTenth(value: number): number {
  return Math.round(value * 10) / 10
}
