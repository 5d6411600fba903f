// The figures of a room that estimates and screens use.

import { cutoutsTotals } from './cutouts.ts'
import type { ContourVertex, Cutout, MeasurementSummary } from './types.ts'
import {
  contourArcLengthMm,
  contourAreaMm2,
  contourCornerCount,
  contourPerimeterMm,
} from './validation.ts'

/** The contour and its cut-outs must be valid. Only the display fields are rounded. */
export function measurementSummary(
  vertices: readonly ContourVertex[],
  cutouts: readonly Cutout[] | null = [],
): MeasurementSummary {
  const grossAreaMm2 = contourAreaMm2(vertices)
  const holes = Array.isArray(cutouts) ? cutoutsTotals(cutouts) : cutoutsTotals([])
  const areaMm2 = grossAreaMm2 - holes.areaMm2
  // Holes are trimmed apart from the walls: they never lengthen the room's own perimeter.
  const perimeterMm = contourPerimeterMm(vertices)
  const arcLengthMm = contourArcLengthMm(vertices)
  const [areaM2, perimeterM, arcLengthM] = [areaMm2 / 1e6, perimeterMm / 1000, arcLengthMm / 1000]
  return {
    ...(holes.count > 0 && {
      grossAreaMm2,
      cutoutAreaMm2: holes.areaMm2,
      cutoutPerimeterMm: holes.perimeterMm,
      cutoutCount: holes.count,
    }),
    areaMm2,
    perimeterMm,
    arcLengthMm,
    cornerCount: contourCornerCount(vertices),
    areaM2,
    perimeterM,
    arcLengthM,
    areaM2Display: toTwoDecimals(areaM2),
    perimeterMDisplay: toTwoDecimals(perimeterM),
    arcLengthMDisplay: toTwoDecimals(arcLengthM),
  }
}

function toTwoDecimals(value: number): number {
  return Math.round(value * 100) / 100
}
