// The existing ceiling as flat pieces, and the seams between its levels, both without the parts that
// the cut-outs take away. Derived when asked, so that they follow the arc step of the caller.

import earcut from 'earcut'
import { asZone, type ConvexZone, partitionCeiling, splitByConvex } from './cutting.ts'
import { type OutlineOptions, roomOutline } from './outline.ts'
import {
  type Box,
  boxesOverlap,
  boxOf,
  cross,
  EPS,
  isConvex,
  lerp,
  polygonEdges,
  touchesItself,
} from './polygons.ts'
import type { CeilingLevel, CeilingStep, PlanPoint, RoomSpec } from './types.ts'
import { levelsOf } from './zones.ts'

const PARALLEL = 1e-12
const SHORTEST_SHARE = 1e-9

/** The base ceiling first; together the pieces cover the room, less its cut-outs. */
export function ceilingPolygons(
  spec: Pick<RoomSpec, 'vertices' | 'height' | 'ceilingZones' | 'cutouts'>,
  options: OutlineOptions = {},
): CeilingLevel[] {
  const levels = layCeilings(spec, roomOutline(spec, options))
  if (spec.cutouts.length === 0) return levels
  const holes = spec.cutouts.map(({ polygon }) => polygon)
  return levels.map((level) => ({ ...level, polygons: cutHoles(level.polygons, holes) }))
}

/** What the holes leave of the polygons, in convex pieces. */
export function cutHoles(
  polygons: readonly PlanPoint[][],
  holes: readonly PlanPoint[][],
): PlanPoint[][] {
  return holes
    .flatMap(convexParts)
    .map((hole) => ({ ...asZone(hole), box: boxOf(hole) }))
    .reduce(cutHole, polygons.flatMap(convexParts))
}

/** The seams that can be seen: a cut-out takes away what runs through it. */
export function ceilingSteps(spec: Pick<RoomSpec, 'steps' | 'cutouts'>): CeilingStep[] {
  const holes = spec.cutouts.map(({ polygon }) => asZone(polygon))
  return spec.steps.flatMap((step) =>
    holes
      .reduce((stretches, hole) => cutStretches(stretches, shareInside(step, hole)), [[0, 1]])
      .map(([from = 0, to = 1]) => ({
        ...step,
        a: lerp(step.a, step.b, from),
        b: lerp(step.a, step.b, to),
      })),
  )
}

function layCeilings(
  spec: Pick<RoomSpec, 'height' | 'ceilingZones'>,
  outline: PlanPoint[],
): CeilingLevel[] {
  const zones = levelsOf(spec)
  const lay = (parts: PlanPoint[][]): CeilingLevel[] => {
    const cuts = parts.map((part) => partitionCeiling(part, zones))
    const polygons = cuts.flatMap(({ basePieces }) => basePieces)
    return [
      { zoneId: 'base', height: spec.height, polygons },
      ...zones.map(({ id, height }, index) => ({
        zoneId: id,
        height,
        polygons: cuts.map((cut) => cut.zonePolygons[index]).filter((polygon) => !!polygon),
      })),
    ]
  }
  const levels = lay([outline])
  if (zones.length === 0 || isConvex(outline)) return levels
  // A cut across a room with several arms leaves them joined by a line without width, and such a
  // polygon is filled outside the walls too. That ceiling is made of convex parts instead.
  const isSound = ({ polygons }: CeilingLevel) => !polygons.some(touchesItself)
  if (levels.every(isSound)) return levels
  const fromParts = lay(convexParts(outline))
  return levels.map((level, index) => (isSound(level) ? level : (fromParts[index] ?? level)))
}

/** A hole is taken out of every piece that it overlaps; convex pieces stay convex by that. */
function cutHole(polygons: readonly PlanPoint[][], hole: ConvexZone & { box: Box }): PlanPoint[][] {
  return polygons.flatMap((polygon) => {
    if (!boxesOverlap(boxOf(polygon), hole.box)) return [polygon]
    const { inside, outside } = splitByConvex(polygon, hole)
    return inside ? outside : [polygon]
  })
}

function convexParts(polygon: PlanPoint[]): PlanPoint[][] {
  if (isConvex(polygon)) return [polygon]
  const corners = earcut(polygon.flatMap(({ x, z }) => [x, z])).flatMap((at) => polygon[at] ?? [])
  return Array.from({ length: corners.length / 3 }, (_, index) =>
    corners.slice(index * 3, index * 3 + 3),
  )
}

/** The shares of the step, from its start, at which it enters and leaves the hole. */
function shareInside(
  { a, b }: CeilingStep,
  hole: ConvexZone,
): [enter: number, exit: number] | null {
  let [enter, exit] = [0, 1]
  for (const [p, q] of polygonEdges(hole.boundary)) {
    const start = cross(p, q, a) * hole.orientation
    const change = cross(p, q, b) * hole.orientation - start
    if (Math.abs(change) >= PARALLEL) {
      if (change > 0) enter = Math.max(enter, -start / change)
      else exit = Math.min(exit, -start / change)
    } else if (start < -EPS) return null
  }
  return exit > enter + SHORTEST_SHARE ? [enter, exit] : null
}

function cutStretches(stretches: number[][], hole: [enter: number, exit: number] | null) {
  if (!hole) return stretches
  const [enter, exit] = hole
  return stretches.flatMap(([from = 0, to = 1]) => {
    if (exit <= from || enter >= to) return [[from, to]]
    return [...(enter > from ? [[from, enter]] : []), ...(exit < to ? [[exit, to]] : [])]
  })
}
