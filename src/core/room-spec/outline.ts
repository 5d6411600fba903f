// The room's outline and its walls as lines on the plan. Arcs are kept as sagitta and side; their
// polylines are made here, as fine as the caller asks.

import { arcInteriorPoints } from '../measurement-plan/contour.ts'
import { ARC_OUTLINE_STEP_RAD, contourEdges, contourOutline } from '../measurement-plan/index.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { lerp } from './polygons.ts'
import type { PlanPoint, SpecVertex, SpecWall } from './types.ts'

export interface OutlineOptions {
  /** Angle between the points of an arc; 5° when not given. */
  stepRad?: number | undefined
}

type Corner = PlanPoint & Pick<SpecVertex, 'arc'>

export function roomOutline(
  spec: { vertices: readonly Corner[] },
  { stepRad = ARC_OUTLINE_STEP_RAD }: OutlineOptions = {},
): PlanPoint[] {
  return contourOutline(toContour(spec.vertices), { stepRad }).map(toPlan)
}

/** The wall's part of the outline, from its start vertex to its end vertex, both included. */
export function wallPolyline(
  spec: { vertices: readonly Corner[] },
  wallIndex: number,
  { stepRad = ARC_OUTLINE_STEP_RAD }: OutlineOptions = {},
): PlanPoint[] {
  const edge = contourEdges(toContour(spec.vertices))[wallIndex]
  if (!edge) return []
  const { from, to, arc } = edge
  return [from, ...(arc ? arcInteriorPoints(arc, stepRad) : []), to].map(toPlan)
}

/** Null on an arc, and for a wall that the room does not have. */
export function pointOnWall(
  spec: { vertices: readonly PlanPoint[]; walls: readonly SpecWall[] },
  wallId: string,
  offset: number,
): PlanPoint | null {
  const wall = spec.walls.find(({ id }) => id === wallId)
  if (!wall || wall.arc) return null
  const from = spec.vertices[wall.index]
  const to = spec.vertices[(wall.index + 1) % spec.vertices.length]
  return from && to ? lerp(from, to, offset / wall.length) : null
}

export function toPlan({ xMm, yMm }: { xMm: number; yMm: number }): PlanPoint {
  return { x: xMm / 1000, z: yMm / 1000 }
}

function toContour(vertices: readonly Corner[]): ContourVertex[] {
  return vertices.map(({ x, z, arc }) => ({
    id: '',
    xMm: toMm(x),
    yMm: toMm(z),
    arc: arc ? { sagittaMm: toMm(arc.sagitta), side: arc.side } : null,
  }))
}

/** 1.005 · 1000 is not 1005, and such a hair gives a half circle one point more than it has. */
function toMm(metres: number): number {
  const mm = metres * 1000
  const whole = Math.round(mm)
  return Math.abs(mm - whole) < 1e-6 ? whole : mm
}
