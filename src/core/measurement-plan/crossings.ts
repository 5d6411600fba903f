// Whether lines on the plan meet. Touching counts as meeting. Closed lines may hold thousands of
// points, so segments whose boxes lie apart are never compared.

import { crossProduct, vertexAt } from './contour.ts'
import type { Point } from './types.ts'

/**
 * Used in two units: square millimetres for the cross product in orientationSign, millimetres for
 * the margins of boxes and of pointOnSegment.
 */
const TOLERANCE = 1e-6

/**
 * `index` is the place in the ring before any sorting, and areNeighbours relies on it. The box is
 * already widened by TOLERANCE, and `top` is the smaller y.
 */
export interface Segment {
  index: number
  from: Point
  to: Point
  left: number
  right: number
  top: number
  bottom: number
}

type Box = Pick<Segment, 'left' | 'right' | 'top' | 'bottom'>

export function segmentsIntersect(a: Point, b: Point, c: Point, d: Point): boolean {
  const sideOfC = orientationSign(a, b, c)
  const sideOfD = orientationSign(a, b, d)
  const sideOfA = orientationSign(c, d, a)
  const sideOfB = orientationSign(c, d, b)
  // Signs that differ both ways mean a crossing, or an end lying on the other segment. Segments on
  // one line give four zeros and fall through to the range checks below.
  if (sideOfC !== sideOfD && sideOfA !== sideOfB) return true
  return (
    (sideOfC === 0 && pointOnSegment(a, b, c)) ||
    (sideOfD === 0 && pointOnSegment(a, b, d)) ||
    (sideOfA === 0 && pointOnSegment(c, d, a)) ||
    (sideOfB === 0 && pointOnSegment(c, d, b))
  )
}

/** Whether two segments of one closed line meet that are not neighbours. */
export function ringMeetsItself(ring: readonly Point[]): boolean {
  // ringSegments returns a new array, so sorting in place leaves the caller's ring as it was.
  const fromLeft = ringSegments(ring).sort((one, other) => one.left - other.left)
  return fromLeft.some((segment, position) => {
    for (let next = position + 1; next < fromLeft.length; next++) {
      const other = fromLeft[next]
      // Later segments start at least as far right, so none of them can reach this one. This ends
      // the scan for one segment, and `some` goes on to the next.
      if (!other || other.left > segment.right) return false
      // Neighbours share a vertex and would always count as meeting.
      if (!areNeighbours(segment, other, ring.length) && segmentsMeet(segment, other)) return true
    }
    return false
  })
}

/**
 * Compares lines alone: a ring lying wholly within the other gives false, so callers also ask
 * pointInRing.
 */
export function ringsCross(first: readonly Segment[], second: readonly Segment[]): boolean {
  const box = boxAround(first)
  return second.some(
    (segment) =>
      boxesMeet(segment, box) && first.some((candidate) => segmentsMeet(candidate, segment)),
  )
}

/** The segments of `ring` that a ray toward increasing x from any point of `shape` may meet. */
export function segmentsBeside(shape: readonly Segment[], ring: readonly Segment[]): Segment[] {
  // Segments wholly to the left are dropped and those far to the right stay, because the ray may
  // still hit them. The result is no longer a closed ring.
  const { left, top, bottom } = boxAround(shape)
  return ring.filter(
    (segment) => segment.right >= left && segment.bottom >= top && segment.top <= bottom,
  )
}

/** The even-odd rule along a ray toward increasing x. */
export function pointInRing({ xMm, yMm }: Point, ring: readonly Segment[]): boolean {
  let inside = false
  for (const { from, to } of ring) {
    // A vertex at the ray's own height counts for one side of the comparison, so it is not counted
    // twice. Level segments are skipped too, which keeps the division below from dividing by zero.
    if (from.yMm > yMm === to.yMm > yMm) continue
    const share = (yMm - from.yMm) / (to.yMm - from.yMm)
    if (xMm < from.xMm + share * (to.xMm - from.xMm)) inside = !inside
  }
  return inside
}

export function ringSegments(ring: readonly Point[]): Segment[] {
  return ring.map((from, index) => {
    const to = vertexAt(ring, index + 1)
    return {
      index,
      from,
      to,
      left: Math.min(from.xMm, to.xMm) - TOLERANCE,
      right: Math.max(from.xMm, to.xMm) + TOLERANCE,
      top: Math.min(from.yMm, to.yMm) - TOLERANCE,
      bottom: Math.max(from.yMm, to.yMm) + TOLERANCE,
    }
  })
}

/**
 * An empty list gives the inverted infinite box, which meets nothing.
 */
function boxAround(segments: readonly Segment[]): Box {
  return segments.reduce<Box>(
    (box, segment) => ({
      left: Math.min(box.left, segment.left),
      right: Math.max(box.right, segment.right),
      top: Math.min(box.top, segment.top),
      bottom: Math.max(box.bottom, segment.bottom),
    }),
    { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity },
  )
}

function boxesMeet(one: Box, other: Box): boolean {
  return (
    one.left <= other.right &&
    other.left <= one.right &&
    one.top <= other.bottom &&
    other.top <= one.bottom
  )
}

function segmentsMeet(one: Segment, other: Segment): boolean {
  return boxesMeet(one, other) && segmentsIntersect(one.from, one.to, other.from, other.to)
}

function areNeighbours(one: Segment, other: Segment, count: number): boolean {
  // In a ring of 4, segments 0 and 3 have gap 3 and share the closing vertex.
  const gap = Math.abs(one.index - other.index)
  return gap === 1 || gap === count - 1
}

function orientationSign(p: Point, q: Point, r: Point): number {
  const cross = crossProduct(p, q, r)
  return Math.abs(cross) < TOLERANCE ? 0 : Math.sign(cross)
}

/** For points known to lie on the segment's line. */
function pointOnSegment(p: Point, q: Point, r: Point): boolean {
  return (
    r.xMm >= Math.min(p.xMm, q.xMm) - TOLERANCE &&
    r.xMm <= Math.max(p.xMm, q.xMm) + TOLERANCE &&
    r.yMm >= Math.min(p.yMm, q.yMm) - TOLERANCE &&
    r.yMm <= Math.max(p.yMm, q.yMm) + TOLERANCE
  )
}
