// Cuts polygons, and a room into its ceiling levels.

import {
  areaOf,
  cross,
  dist,
  EPS,
  lerp,
  orientationOf,
  type Polygon,
  polygonEdges,
  SAME_POINT,
} from './polygons.ts'
import type { PlanPoint } from './types.ts'

/** A convex outline; its inside lies where `cross` of every edge times the orientation is positive. */
export interface ConvexZone {
  boundary: Polygon
  orientation: number
}

const STRAIGHT = 1e-10
const SMALLEST_PIECE_M2 = 1e-8

/** The part of the polygon on one side of the line a → b: left for the sign +1. */
export function clipHalfPlane(
  polygon: Polygon,
  a: PlanPoint,
  b: PlanPoint,
  sign: number,
): PlanPoint[] {
  const kept: PlanPoint[] = []
  const [first] = polygon
  if (!first) return kept
  let sideOfP = cross(a, b, first) * sign
  polygon.forEach((p, index) => {
    const q = polygon[index + 1] ?? first
    const sideOfQ = cross(a, b, q) * sign
    if (sideOfP >= -EPS) kept.push(p)
    if ((sideOfP > EPS && sideOfQ < -EPS) || (sideOfP < -EPS && sideOfQ > EPS))
      kept.push(lerp(p, q, sideOfP / (sideOfP - sideOfQ)))
    sideOfP = sideOfQ
  })
  return dedupe(kept)
}

/** Drops repeated points, points on a straight line and the tips of spikes without width. */
export function dedupe(polygon: Polygon): PlanPoint[] {
  const passed: PlanPoint[] = []
  const ahead = withoutRepeats(polygon).reverse()
  while (passed.length + ahead.length > 3) {
    const point = ahead.pop()
    const before = passed.at(-1) ?? ahead[0]
    const after = ahead.at(-1) ?? passed[0]
    if (!point || !before || !after) break
    const width = dist(before, after)
    const isSpike = width <= SAME_POINT
    if (!isSpike && Math.abs(cross(before, after, point)) > STRAIGHT * Math.max(1, width)) {
      passed.push(point)
      continue
    }
    if (isSpike && ahead.pop() === undefined) passed.shift()
    // The neighbours now meet each other, so they are asked again: the one before at once, and
    // after the last point of the ring everything from the first.
    for (let again = ahead.length === 0 ? passed.length : 1; again > 0; again--) {
      const neighbour = passed.pop()
      if (neighbour) ahead.push(neighbour)
    }
  }
  return [...passed, ...ahead.reverse()]
}

/** The convex polygon with the sense in which its points run. */
export function asZone(boundary: Polygon): ConvexZone {
  return { boundary, orientation: orientationOf(boundary) }
}

/** Pieces of the polygon outside the convex zone, and the part inside it. */
export function splitByConvex(
  polygon: Polygon,
  { boundary, orientation }: ConvexZone,
): { outside: PlanPoint[][]; inside: PlanPoint[] | null } {
  const outside: PlanPoint[][] = []
  let current = [...polygon]
  for (const [a, b] of polygonEdges(boundary)) {
    if (current.length < 3) break
    const beyond = clipHalfPlane(current, a, b, -orientation)
    if (isPiece(beyond)) outside.push(beyond)
    current = clipHalfPlane(current, a, b, orientation)
  }
  return { outside, inside: isPiece(current) ? current : null }
}

/** The part of the polygon inside the convex zone, when there is one. */
export function partInside(polygon: Polygon, { boundary, orientation }: ConvexZone) {
  const inside = polygonEdges(boundary).reduce(
    (rest, [a, b]) => clipHalfPlane(rest, a, b, orientation),
    [...polygon],
  )
  return isPiece(inside) ? inside : null
}

/** Zones that overlap are not noticed here: their areas then add up to more than the outline's. */
export function partitionCeiling(outline: Polygon, zones: readonly ConvexZone[]) {
  let basePieces: PlanPoint[][] = [[...outline]]
  for (const zone of zones)
    basePieces = basePieces.flatMap((piece) => splitByConvex(piece, zone).outside)
  return { basePieces, zonePolygons: zones.map((zone) => partInside(outline, zone)) }
}

function withoutRepeats(polygon: Polygon): PlanPoint[] {
  const kept: PlanPoint[] = []
  for (const point of polygon) {
    const last = kept.at(-1)
    if (!last || dist(last, point) > SAME_POINT) kept.push(point)
  }
  while (kept.length > 1 && dist(kept[0] as PlanPoint, kept.at(-1) as PlanPoint) <= SAME_POINT)
    kept.pop()
  return kept
}

/** Cutting leaves slivers that are no part of anything. */
export function isPiece(polygon: Polygon): boolean {
  return polygon.length >= 3 && areaOf(polygon) > SMALLEST_PIECE_M2
}
