// Where an item stands on the plan: its rectangle, what it touches, whether it fits the room. Every
// screen and the service's server ask here, so that what is drawn is also what is checked.

import { distanceToSegment } from './room-spec/polygons.ts'
import type { PlanPoint } from './room-spec/types.ts'

/** The footprint of furniture, ceiling boxes, light lines and placed models, in metres. */
export interface PlanItem extends PlanPoint {
  /** Along the item's own x axis. */
  width: number
  /** Along its own z axis. */
  depth: number
  /** Degrees about the vertical axis, as the scene turns objects; missing counts as 0. */
  rotationY?: number
}

export interface LightLine extends PlanPoint {
  length: number
  /** Degrees, as `rotationY`. */
  angle?: number
}

const EPSILON = 0.000001
const LIGHT_LINE_WIDTH = 0.08

/** Stored items may carry their numbers as texts. */
const numberOf = (value: unknown) => Number(value) || 0
const radians = (degrees: unknown) => (numberOf(degrees) * Math.PI) / 180

/** A point of the item's own axes, turned as the scene turns it. */
export function turned({ x, z }: PlanPoint, degrees: unknown): PlanPoint {
  const angle = radians(degrees)
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  return { x: x * cos + z * sin, z: -x * sin + z * cos }
}

export function itemCorners(item: PlanItem): PlanPoint[] {
  const angle = radians(item.rotationY)
  // Worked out once for all four corners: a search for a free place asks for thousands of rectangles.
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  const halfWidth = numberOf(item.width) / 2
  const halfDepth = numberOf(item.depth) / 2
  const corner = (x: number, z: number): PlanPoint => ({
    x: numberOf(item.x) + (x * cos + z * sin),
    z: numberOf(item.z) + (-x * sin + z * cos),
  })
  return [
    corner(-halfWidth, -halfDepth),
    corner(halfWidth, -halfDepth),
    corner(halfWidth, halfDepth),
    corner(-halfWidth, halfDepth),
  ]
}

/** Each point with its successor; the last one leads back to the first. */
const sidesOf = (polygon: PlanPoint[]) =>
  polygon.map((a, index) => [a, polygon[(index + 1) % polygon.length] ?? a] as const)

const orientation = (a: PlanPoint, b: PlanPoint, c: PlanPoint) =>
  (b.x - a.x) * (c.z - a.z) - (b.z - a.z) * (c.x - a.x)

const isWithin = (value: number, from: number, to: number) =>
  value >= Math.min(from, to) - EPSILON && value <= Math.max(from, to) + EPSILON

const pointOnSegment = (p: PlanPoint, a: PlanPoint, b: PlanPoint) =>
  Math.abs(orientation(a, b, p)) <= EPSILON && isWithin(p.x, a.x, b.x) && isWithin(p.z, a.z, b.z)

/** The boundary counts as inside: a cupboard along a wall stands in the room. */
export function pointInPolygon(point: PlanPoint, polygon: PlanPoint[]): boolean {
  let isInside = false
  let previous = polygon.at(-1)
  for (const b of polygon) {
    const a = previous ?? b
    previous = b
    if (pointOnSegment(point, a, b)) return true
    if (a.z > point.z === b.z > point.z) continue
    if (point.x < ((b.x - a.x) * (point.z - a.z)) / (b.z - a.z) + a.x) isInside = !isInside
  }
  return isInside
}

const areOpposite = (first: number, second: number) =>
  (first > EPSILON && second < -EPSILON) || (first < -EPSILON && second > EPSILON)

/** Touching, a shared end and lying on one line are no crossings. */
const properIntersection = (a: PlanPoint, b: PlanPoint, c: PlanPoint, d: PlanPoint) =>
  areOpposite(orientation(a, b, c), orientation(a, b, d)) &&
  areOpposite(orientation(c, d, a), orientation(c, d, b))

export function itemFitsPolygon(item: PlanItem, polygon: PlanPoint[]): boolean {
  const corners = itemCorners(item)
  return corners.every((corner) => pointInPolygon(corner, polygon)) && !sidesCross(corners, polygon)
}

/** Whether a side of the one crosses a side of the other. */
function sidesCross(one: PlanPoint[], other: PlanPoint[]): boolean {
  let a = one.at(-1)
  let c = other.at(-1)
  for (const b of one) {
    for (const d of other) {
      if (a && c && properIntersection(a, b, c, d)) return true
      c = d
    }
    a = b
  }
  return false
}

/** From the item's centre to its corners. */
const reachOf = ({ width, depth }: PlanItem) =>
  Math.sqrt(numberOf(width) ** 2 + numberOf(depth) ** 2) / 2

/** Items that only touch do not overlap. */
export function rotatedRectanglesOverlap(first: PlanItem, second: PlanItem): boolean {
  // Most pairs stand too far apart to touch.
  const dx = numberOf(first.x) - numberOf(second.x)
  const dz = numberOf(first.z) - numberOf(second.z)
  if (dx ** 2 + dz ** 2 > (reachOf(first) + reachOf(second)) ** 2) return false
  const [one, other] = [itemCorners(first), itemCorners(second)]
  return !isParted(one, one, other) && !isParted(other, one, other)
}

/** Whether a line along a side of the rectangle runs between the two polygons; opposite sides agree. */
function isParted(rectangle: PlanPoint[], one: PlanPoint[], other: PlanPoint[]): boolean {
  const [a, b, c] = rectangle as [PlanPoint, PlanPoint, PlanPoint]
  return [[a, b] as const, [b, c] as const].some(([from, to]) => {
    const length = Math.hypot(to.x - from.x, to.z - from.z)
    const normal = { x: -(to.z - from.z) / length, z: (to.x - from.x) / length }
    const [first, second] = [spanAlong(normal, one), spanAlong(normal, other)]
    return !(first.max > second.min + EPSILON && second.max > first.min + EPSILON)
  })
}

function spanAlong(normal: PlanPoint, corners: PlanPoint[]) {
  let min = Number.POSITIVE_INFINITY
  let max = Number.NEGATIVE_INFINITY
  for (const { x, z } of corners) {
    const along = x * normal.x + z * normal.z
    min = Math.min(min, along)
    max = Math.max(max, along)
  }
  return { min, max }
}

export function lightLineEndpoints(line: LightLine): [PlanPoint, PlanPoint] {
  const half = turned({ x: numberOf(line.length) / 2, z: 0 }, line.angle)
  const x = numberOf(line.x)
  const z = numberOf(line.z)
  return [
    { x: x - half.x, z: z - half.z },
    { x: x + half.x, z: z + half.z },
  ]
}

export function lightLineFootprint(
  { x, z, length, angle }: LightLine,
  width = LIGHT_LINE_WIDTH,
): Required<PlanItem> {
  return {
    x: numberOf(x),
    z: numberOf(z),
    width: numberOf(length),
    depth: width,
    rotationY: numberOf(angle),
  }
}

export function pointInOrNearItem(point: PlanPoint, item: PlanItem, clearance = 0): boolean {
  const corners = itemCorners(item)
  return (
    pointInPolygon(point, corners) ||
    sidesOf(corners).some(([a, b]) => distanceToSegment(point, a, b) <= clearance)
  )
}
