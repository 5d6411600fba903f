// What covers what on a plan: boxes of texts, lines and holes. Lengths are those of the plan.

import { crossProduct, distanceMm } from '../measurement-plan/contour.ts'
import type { Point } from '../measurement-plan/types.ts'
import { clamp } from '../numbers.ts'

export interface Line {
  from: Point
  to: Point
}

/** With sides along the paper's. */
export interface Box {
  middle: Point
  halfWidth: number
  halfHeight: number
}

/** Convex, as all holes are. */
export interface Hole {
  lines: readonly Line[]
  bounds: Box
}

export const holeWithin = (outline: readonly Point[]): Hole => ({
  lines: linesAlong([...outline, ...outline.slice(0, 1)]),
  bounds: boundsOf(outline),
})

/** Leaves out points that are no numbers: an arc between two equal corners has no place. */
export function boundsOf(points: readonly Point[]): Box {
  const known = points.filter(({ xMm, yMm }) => Number.isFinite(xMm) && Number.isFinite(yMm))
  if (known.length === 0) return { middle: { xMm: 0, yMm: 0 }, halfWidth: 0, halfHeight: 0 }
  const [xs, ys] = [known.map(({ xMm }) => xMm), known.map(({ yMm }) => yMm)]
  const [left, right] = [Math.min(...xs), Math.max(...xs)]
  const [top, bottom] = [Math.min(...ys), Math.max(...ys)]
  return {
    middle: { xMm: (left + right) / 2, yMm: (top + bottom) / 2 },
    halfWidth: (right - left) / 2,
    halfHeight: (bottom - top) / 2,
  }
}

export const grownBy = ({ middle, halfWidth, halfHeight }: Box, edge: number): Box => ({
  middle,
  halfWidth: halfWidth + edge,
  halfHeight: halfHeight + edge,
})

export const movedBy = ({ middle, halfWidth, halfHeight }: Box, { xMm, yMm }: Point): Box => ({
  middle: { xMm: middle.xMm + xMm, yMm: middle.yMm + yMm },
  halfWidth,
  halfHeight,
})

export const areApart = (one: Box, other: Box) =>
  Math.abs(one.middle.xMm - other.middle.xMm) >= one.halfWidth + other.halfWidth ||
  Math.abs(one.middle.yMm - other.middle.yMm) >= one.halfHeight + other.halfHeight

/** Unless they meet, the box lies beyond an end of the line, or on one side of it. */
export function isCrossed({ middle, halfWidth, halfHeight }: Box, { from, to }: Line): boolean {
  const width = Math.abs(to.xMm - from.xMm)
  const height = Math.abs(to.yMm - from.yMm)
  return (
    Math.abs(from.xMm + to.xMm - 2 * middle.xMm) <= width + 2 * halfWidth &&
    Math.abs(from.yMm + to.yMm - 2 * middle.yMm) <= height + 2 * halfHeight &&
    Math.abs(crossProduct(from, to, middle)) <= halfWidth * height + halfHeight * width
  )
}

export function isOver(box: Box, { lines, bounds }: Hole): boolean {
  if (areApart(box, bounds)) return false
  const sides = new Set(lines.map(({ from, to }) => crossProduct(from, to, box.middle) > 0))
  return sides.size === 1 || lines.some((line) => isCrossed(box, line))
}

/** False where one line only begins at the other. */
export const doCross = (one: Line, other: Line) => areAcross(one, other) && areAcross(other, one)

const areAcross = ({ from, to }: Line, other: Line) =>
  crossProduct(from, to, other.from) * crossProduct(from, to, other.to) < 0

export function shortestLine(points: readonly Point[], box: Box): Line {
  const { middle, halfWidth, halfHeight } = box
  const lines = points.map((from) => {
    const to = {
      xMm: clamp(from.xMm, middle.xMm - halfWidth, middle.xMm + halfWidth),
      yMm: clamp(from.yMm, middle.yMm - halfHeight, middle.yMm + halfHeight),
    }
    return { from, to }
  })
  return lines.reduce((best, each) =>
    distanceMm(each.from, each.to) < distanceMm(best.from, best.to) ? each : best,
  )
}

// --- Along a line of several parts

export const linesAlong = (points: readonly Point[]): Line[] =>
  points.slice(1).map((to, index) => ({ from: points[index] as Point, to }))

export const lengthOf = (points: readonly Point[] = []) =>
  linesAlong(points).reduce((sum, { from, to }) => sum + distanceMm(from, to), 0)

export function pointAlong(points: readonly Point[], distance: number): Point {
  let left = distance
  for (const { from, to } of linesAlong(points)) {
    const length = distanceMm(from, to)
    if (left <= length) return between(from, to, length && left / length)
    left -= length
  }
  return points.at(-1) as Point
}

export const between = (from: Point, to: Point, part: number): Point => ({
  xMm: from.xMm + part * (to.xMm - from.xMm),
  yMm: from.yMm + part * (to.yMm - from.yMm),
})

/** The middle first, then in turn on both sides of it. */
export function pointsFromMiddle(points: readonly Point[] = [], step: number): Point[] {
  if (points.length === 0) return []
  const half = lengthOf(points) / 2
  const steps = Array.from({ length: Math.floor(half / step) }, (_, index) => (index + 1) * step)
  return [0, ...steps.flatMap((each) => [-each, each])].map((each) =>
    pointAlong(points, half + each),
  )
}
