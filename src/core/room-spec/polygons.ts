// Plan geometry under the room specification: points, lines and polygons. A polygon is a list of points in
// metres; its last point joins the first.

import type { PlanPoint } from './types.ts'

export type Polygon = readonly PlanPoint[]

/** Two heights or two cross products count as equal within this. */
export const EPS = 1e-7
export const SAME_POINT = 1e-9

// --- Points and lines

/** Positive when p lies left of a → b, with x and z taken as mathematical axes. */
export function cross(a: PlanPoint, b: PlanPoint, p: PlanPoint): number {
  return (b.x - a.x) * (p.z - a.z) - (b.z - a.z) * (p.x - a.x)
}

export function dist(a: PlanPoint, b: PlanPoint): number {
  // Not `Math.hypot`: browsers may round it differently, and the service compares these records.
  return Math.sqrt((b.x - a.x) ** 2 + (b.z - a.z) ** 2)
}

/** Equally near points keep their order. */
export const nearestFirst = (points: readonly PlanPoint[], target: PlanPoint): PlanPoint[] =>
  points
    .map((point) => ({ point, away: dist(point, target) }))
    .sort((one, other) => one.away - other.away)
    .map(({ point }) => point)

export function lerp(a: PlanPoint, b: PlanPoint, t: number): PlanPoint {
  // The sum below can miss the end itself by its last digit.
  if (t === 1) return { x: b.x, z: b.z }
  return { x: a.x + (b.x - a.x) * t, z: a.z + (b.z - a.z) * t }
}

/** Unit vector to the left of a → b. */
export function leftNormal(a: PlanPoint, b: PlanPoint): PlanPoint {
  const length = dist(a, b) || 1
  return { x: (a.z - b.z) / length, z: (b.x - a.x) / length }
}

export function distanceToSegment(p: PlanPoint, a: PlanPoint, b: PlanPoint): number {
  const along = projection(p, a, b)
  return dist(p, Number.isFinite(along) ? lerp(a, b, Math.min(1, Math.max(0, along))) : a)
}

/** True only when the segments cross at inner points of both. */
export function segmentsCross(a: PlanPoint, b: PlanPoint, c: PlanPoint, d: PlanPoint): boolean {
  return areOpposite(cross(a, b, c), cross(a, b, d)) && areOpposite(cross(c, d, a), cross(c, d, b))
}

/** Where c → d touches or crosses a → b, as shares of a → b; repeats are possible. */
export function crossingParams(a: PlanPoint, b: PlanPoint, c: PlanPoint, d: PlanPoint): number[] {
  const length = dist(a, b)
  if (length < SAME_POINT) return []
  const sideOfC = cross(a, b, c)
  const sideOfD = cross(a, b, d)
  // Most lines pass well to one side of a → b; a room full of arcs has thousands of them.
  const near = 2 * EPS * length
  if (Math.min(sideOfC, sideOfD) > near || Math.max(sideOfC, sideOfD) < -near) return []
  const met = [c, d]
  if (areOpposite(sideOfC, sideOfD)) met.push(lerp(c, d, sideOfC / (sideOfC - sideOfD)))
  return met
    .filter((point) => distanceToSegment(point, a, b) <= EPS)
    .map((point) => projection(point, a, b))
    .filter((t) => t > SAME_POINT && t < 1 - SAME_POINT)
}

/** The cuts of a segment from 0 to 1, near-duplicates taken once. */
export function uniqueSorted(params: readonly number[]): number[] {
  const sorted = [0, ...params, 1].sort((one, other) => one - other)
  const kept = sorted.filter((t, index) => index === 0 || t - (sorted[index - 1] ?? 0) > EPS)
  // A cut a hair before the end must not leave the end of the wall uncovered.
  return [...kept.slice(0, -1), 1]
}

function projection(p: PlanPoint, a: PlanPoint, b: PlanPoint): number {
  const along = (p.x - a.x) * (b.x - a.x) + (p.z - a.z) * (b.z - a.z)
  return along / ((b.x - a.x) ** 2 + (b.z - a.z) ** 2)
}

function areOpposite(one: number, other: number): boolean {
  return (one > SAME_POINT && other < -SAME_POINT) || (one < -SAME_POINT && other > SAME_POINT)
}

// --- Polygons

export function polygonEdges(polygon: Polygon): [from: PlanPoint, to: PlanPoint][] {
  return polygon.map((from, index) => [from, polygon[index + 1] ?? polygon[0] ?? from])
}

export function signedArea(polygon: Polygon): number {
  let doubled = 0
  let previous = polygon.at(-1)
  for (const b of polygon) {
    const a = previous ?? b
    doubled += a.x * b.z - b.x * a.z
    previous = b
  }
  return doubled / 2
}

export const areaOf = (polygon: Polygon) => Math.abs(signedArea(polygon))

export function orientationOf(polygon: Polygon): 1 | -1 {
  return signedArea(polygon) >= 0 ? 1 : -1
}

/** A point exactly on the outline may come out either way. */
export function pointInPolygon(p: PlanPoint, polygon: Polygon): boolean {
  let inside = false
  let previous = polygon.at(-1)
  for (const a of polygon) {
    const b = previous ?? a
    if (a.z > p.z !== b.z > p.z && p.x < ((b.x - a.x) * (p.z - a.z)) / (b.z - a.z) + a.x)
      inside = !inside
    previous = a
  }
  return inside
}

export function distanceToBoundary(p: PlanPoint, polygon: Polygon): number {
  let least = Number.POSITIVE_INFINITY
  let previous = polygon.at(-1)
  for (const a of polygon) {
    least = Math.min(least, distanceToSegment(p, previous ?? a, a))
    previous = a
  }
  return least
}

export function insideOrOnBoundary(p: PlanPoint, polygon: Polygon, tolerance = 1e-6): boolean {
  return pointInPolygon(p, polygon) || distanceToBoundary(p, polygon) <= tolerance
}

/** A negative tolerance lets points slightly outside pass. */
export function insideConvex(
  p: PlanPoint,
  polygon: Polygon,
  orientation: number,
  tolerance = -EPS,
): boolean {
  let previous = polygon.at(-1)
  for (const b of polygon) {
    if (cross(previous ?? b, b, p) * orientation < tolerance) return false
    previous = b
  }
  return true
}

/** Looks at the turns only, so it holds for outlines that do not cross themselves. */
export function isConvex(polygon: Polygon): boolean {
  const edges = polygonEdges(polygon)
  const turns = edges
    .map(([a, b], index) => cross(a, b, (edges[index + 1] ?? edges[0] ?? [a, b])[1]))
    .filter((turn) => Math.abs(turn) > SAME_POINT)
  return turns.length > 0 && turns.every((turn) => turn > 0 === (turns[0] ?? 0) > 0)
}

/** Whether a corner lies on a side that does not end there. */
export function touchesItself(polygon: Polygon): boolean {
  const edges = polygonEdges(polygon)
  return polygon.some((p) =>
    edges.some(([a, b]) => p !== a && p !== b && distanceToSegment(p, a, b) <= EPS),
  )
}

// --- Boxes around them

export interface Box {
  minX: number
  maxX: number
  minZ: number
  maxZ: number
}

export function boxOf(polygon: Polygon): Box {
  const box = { minX: Infinity, maxX: -Infinity, minZ: Infinity, maxZ: -Infinity }
  for (const { x, z } of polygon) {
    box.minX = Math.min(box.minX, x)
    box.maxX = Math.max(box.maxX, x)
    box.minZ = Math.min(box.minZ, z)
    box.maxZ = Math.max(box.maxZ, z)
  }
  return box
}

export const centreOf = ({ minX, maxX, minZ, maxZ }: Box): PlanPoint => ({
  x: (minX + maxX) / 2,
  z: (minZ + maxZ) / 2,
})

/** The middles of so many cells each way, row by row: the places among which something is looked for. */
export function gridOver({ minX, maxX, minZ, maxZ }: Box, cells: number): PlanPoint[] {
  const shares = Array.from({ length: cells }, (_, index) => (index + 0.5) / cells)
  return shares.flatMap((down) =>
    shares.map((right) => ({ x: minX + (maxX - minX) * right, z: minZ + (maxZ - minZ) * down })),
  )
}

/** Boxes that only touch do not overlap; the margin counts boxes so far apart as overlapping. */
export function boxesOverlap(one: Box, other: Box, margin = 0): boolean {
  return (
    one.minX < other.maxX + margin &&
    other.minX < one.maxX + margin &&
    one.minZ < other.maxZ + margin &&
    other.minZ < one.maxZ + margin
  )
}
