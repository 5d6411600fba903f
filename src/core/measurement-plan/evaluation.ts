// The verdict that every stored measurement carries. Faulty geometry is kept with its message and
// without figures, so that nothing is ever priced by an area that cannot be.

import { validateCutouts } from './cutout-checks.ts'
import { measurementSummary } from './figures.ts'
import type {
  CalculatedFigures,
  ContourVertex,
  Cutout,
  CutoutsCheck,
  MeasurementGeometry,
} from './types.ts'
import { validateContour } from './validation.ts'

/**
 * Stands in for the holes' own check when the contour fails, and has the shape of a failed check
 * so that both pass through the same code below.
 */
const CONTOUR_INVALID = {
  ok: false,
  code: 'contour_invalid',
  error: 'Вырезы не проверены: сначала исправьте контур.',
} as const

/**
 * Checks the contour first, then the holes against it, and measures last, because the summary
 * needs both to be valid.
 */
export function evaluateMeasurementGeometry(
  vertices: readonly ContourVertex[],
  cutouts?: unknown,
): MeasurementGeometry {
  const holes: Cutout[] = Array.isArray(cutouts) ? cutouts : []
  const contour = validateContour(vertices)
  const checked = contour.ok ? validateCutouts(vertices, holes) : CONTOUR_INVALID
  // Spreading false adds no key, so a room without holes gets no hole fields. One failed check is
  // enough to make the figures null.
  return {
    validationStatus: contour.ok ? 'ok' : contour.code,
    validationError: contour.ok ? null : contour.error,
    ...(holes.length > 0 && cutoutVerdict(checked)),
    calculated: contour.ok && checked.ok ? calculatedFigures(vertices, holes) : null,
  }
}

/**
 * Reads the stored statuses only and measures nothing again. A missing measurement fails at the
 * first test; a missing or empty hole status passes, since rooms without holes have none.
 */
export function isMeasurementValid(
  measurement: { validationStatus?: unknown; cutoutsStatus?: unknown } | null | undefined,
): boolean {
  if (measurement?.validationStatus !== 'ok') return false
  return !measurement.cutoutsStatus || measurement.cutoutsStatus === 'ok'
}

function cutoutVerdict(check: CutoutsCheck | typeof CONTOUR_INVALID) {
  return {
    cutoutsStatus: check.ok ? 'ok' : check.code,
    cutoutsError: check.ok ? null : check.error,
  }
}

/**
 * Picks the exact millimetre values and leaves out metres and rounded display values. The hole
 * figures are added under the same condition as the hole verdict.
 */
function calculatedFigures(
  vertices: readonly ContourVertex[],
  cutouts: readonly Cutout[],
): CalculatedFigures {
  const summary = measurementSummary(vertices, cutouts)
  const { areaMm2, perimeterMm, arcLengthMm, cornerCount } = summary
  const figures = { areaMm2, perimeterMm, arcLengthMm, cornerCount }
  if (cutouts.length === 0) return figures
  const { grossAreaMm2, cutoutAreaMm2, cutoutPerimeterMm, cutoutCount } = summary
  return { ...figures, grossAreaMm2, cutoutAreaMm2, cutoutPerimeterMm, cutoutCount }
}
