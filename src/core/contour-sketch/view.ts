// What lies under a finger, and the scale at which the whole drawing is in sight.
// Radii are in sketch units: the editor divides its finger radius by the scale.

import { copyPoints, sideCount } from './points.ts'
import { distance, type Position } from './snapping.ts'
import type { ContourSketch, ViewTransform } from './types.ts'

export const SCALE_LIMITS = { min: 0.001, max: 12 }

export interface NearestEdge {
  edgeIndex: number
  point: Position
  distance: number
}

export function findNearestPointIndex(
  sketch: ContourSketch,
  xy: Position,
  radius: number,
): number | null {
  let nearest: number | null = null
  let nearestDistance = Number.POSITIVE_INFINITY
  for (const [index, point] of copyPoints(sketch).entries()) {
    const away = distance(point, xy)
    if (away > radius || away >= nearestDistance) continue
    nearest = index
    nearestDistance = away
  }
  return nearest
}

export function findNearestEdge(
  sketch: ContourSketch,
  xy: Position,
  radius: number,
): NearestEdge | null {
  const points = copyPoints(sketch)
  let nearest: NearestEdge | null = null
  for (const [edgeIndex, from] of points.slice(0, sideCount(sketch)).entries()) {
    const to = points[(edgeIndex + 1) % points.length] ?? from
    const point = nearestPointOnSegment(xy, from, to)
    const away = distance(point, xy)
    if (away <= radius && (!nearest || away < nearest.distance))
      nearest = { edgeIndex, point, distance: away }
  }
  return nearest
}

export function computeFitTransform(
  { points }: { points: Position[] },
  width: number,
  height: number,
  margin: number,
): ViewTransform {
  const known = points.filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))
  const [left, right] = range(known.map((point) => point.x))
  const [top, bottom] = range(known.map((point) => point.y))
  // The canvas has no size until the editor is on the page.
  const scaleX = Math.max(1, width - 2 * margin) / (right - left)
  const scaleY = Math.max(1, height - 2 * margin) / (bottom - top)
  const fitted = Math.min(scaleX, scaleY)
  // A single point, or none, fits at any scale: keep one screen pixel to the unit.
  const scale = Number.isFinite(fitted) ? clampScale(fitted) : 1
  return {
    scale,
    offsetX: width / 2 - ((left + right) / 2) * scale,
    offsetY: height / 2 - ((top + bottom) / 2) * scale,
  }
}

export function clampScale(scale: number): number {
  return Math.min(SCALE_LIMITS.max, Math.max(SCALE_LIMITS.min, scale))
}

function range(values: number[]): [lowest: number, highest: number] {
  return values.length === 0 ? [0, 0] : [Math.min(...values), Math.max(...values)]
}

function nearestPointOnSegment(p: Position, a: Position, b: Position): Position {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const squaredLength = dx * dx + dy * dy
  if (squaredLength < 1e-12) return { x: a.x, y: a.y }
  const along = ((p.x - a.x) * dx + (p.y - a.y) * dy) / squaredLength
  const held = Math.min(1, Math.max(0, along))
  return { x: a.x + dx * held, y: a.y + dy * held }
}
