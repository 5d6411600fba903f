// What a room measures: area, perimeter and corners, and the summary of them that estimates and
// screens use.

import { roundQuantity } from '../estimate-calculation/money.ts'
import {
  contourEdges,
  crossProduct,
  distanceMm,
  hasArc,
  signedAreaMm2,
  vertexAt,
} from './contour.ts'
import { cutoutsTotals } from './cutouts.ts'
import type { ContourVertex, Cutout, MeasurementSummary, Point } from './types.ts'

/** Below it two walls run on as one, within the accuracy of a measured corner. */
const STRAIGHT_SIN = Math.sin((5 * Math.PI) / 180)

/** The contour and its cut-outs must be valid. Only the display fields are rounded, as billed quantities are. */
export function measurementSummary(
  vertices: readonly ContourVertex[],
  cutouts: readonly Cutout[] | null = [],
): MeasurementSummary {
  const grossAreaMm2 = contourAreaMm2(vertices)
  const holes = cutoutsTotals(Array.isArray(cutouts) ? cutouts : [])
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
    areaM2Display: roundQuantity(areaM2),
    perimeterMDisplay: roundQuantity(perimeterM),
    arcLengthMDisplay: roundQuantity(arcLengthM),
  }
}

/** By the chords; arcs are ignored. */
export function polygonAreaMm2(vertices: readonly Point[]): number {
  return Math.abs(signedAreaMm2(vertices))
}

/** By the chords; arcs are ignored. */
export function polygonPerimeterMm(vertices: readonly Point[]): number {
  return vertices.reduce(
    (sum, vertex, index) => sum + distanceMm(vertex, vertexAt(vertices, index + 1)),
    0,
  )
}

export function contourAreaMm2(vertices: readonly ContourVertex[]): number {
  return contourEdges(vertices).reduce((area, { from, arc }) => {
    if (!arc) return area
    return from.arc?.side === 'in' ? area - arc.segmentAreaMm2 : area + arc.segmentAreaMm2
  }, polygonAreaMm2(vertices))
}

export function contourPerimeterMm(vertices: readonly ContourVertex[]): number {
  return contourEdges(vertices).reduce((sum, edge) => sum + edge.lengthMm, 0)
}

export function contourArcLengthMm(vertices: readonly ContourVertex[]): number {
  return contourEdges(vertices).reduce((sum, { arc }) => sum + (arc ? arc.lengthMm : 0), 0)
}

/** Places where a profile is joined: every change of direction and every end of a curved wall. */
export function contourCornerCount(vertices: readonly ContourVertex[]): number {
  return vertices.filter((vertex, index) => {
    const previous = vertexAt(vertices, index - 1)
    if (hasArc(previous) || hasArc(vertex)) return !(hasArc(previous) && hasArc(vertex))
    return !runsStraightOn(previous, vertex, vertexAt(vertices, index + 1))
  }).length
}

function runsStraightOn(previous: Point, vertex: Point, next: Point): boolean {
  const lengths = distanceMm(previous, vertex) * distanceMm(vertex, next)
  const forward =
    (vertex.xMm - previous.xMm) * (next.xMm - vertex.xMm) +
    (vertex.yMm - previous.yMm) * (next.yMm - vertex.yMm)
  const turn = Math.abs(crossProduct(previous, vertex, next))
  return lengths > 0 && turn / lengths < STRAIGHT_SIN && forward > 0
}
