// The stretched ceiling's edges and pieces, and the wardrobes that it goes round.

import { itemCorners } from '../plan-items.ts'
import { itemReachesCeiling } from '../room-rules.ts'
import { type PlanPoint, type RoomSpec, wallPolyline } from '../room-spec/index.ts'
import { areaOf, cross, dist, lerp, orientationOf, polygonEdges } from '../room-spec/polygons.ts'
import { type ArcStep, outlineOptions } from './conversion.ts'
import type { CeilingEdge, CeilingPiece, FixedItem } from './types.ts'

/**
 * Slack around a cutting line, compared with the result of `cross`: a point this close counts as
 * inside, and no crossing is worked out for it.
 */
const ON_THE_LINE = 1e-9
const SAME_POINT_M = 1e-6
const SMALLEST_M2 = 1e-6

export function ceilingEdges(spec: RoomSpec, arcStep: ArcStep = {}): CeilingEdge[] {
  return spec.walls.flatMap((wall) => {
    const line = wallPolyline(spec, wall.index, outlineOptions(arcStep))
    if (wall.arc) {
      // A bent wall takes the height of its first segment for all its chords, and the room's
      // height when it has none.
      const height = wall.segments[0]?.height ?? spec.height
      return line.slice(1).map((b, index) => ({ a: line[index] ?? b, b, height, wallId: wall.id }))
    }
    const [start, end] = line
    if (!start || !end) return []
    // The segment's ends become shares of the wall's length: on a 4 m wall, a segment from 0 to 2
    // ends at share 0.5.
    return wall.segments.map(({ from, to, height }) => ({
      a: lerp(start, end, from / wall.length),
      b: lerp(start, end, to / wall.length),
      height,
      wallId: wall.id,
    }))
  })
}

/** The part of any simple polygon inside a convex one; empty when they only touch. */
export function intersectWithConvex(
  polygon: readonly PlanPoint[],
  convex: readonly PlanPoint[],
): PlanPoint[] {
  const orientation = orientationOf(convex)
  // Each edge of the convex polygon cuts off what lies beyond it, and the next edge works on the
  // rest. The orientation makes inside positive for either drawing direction. A dent in `convex`
  // would make this cut too much.
  const cut = polygonEdges(convex).reduce(
    (points, [a, b]) => keepInside(points, (point) => orientation * cross(a, b, point)),
    polygon.map(({ x, z }): PlanPoint => ({ x, z })),
  )
  // Cuts through a corner leave points that coincide. Dropping them lets a mere touch end with too
  // few points or no area.
  const apart = cut.filter((point, index) => {
    const next = cut[(index + 1) % cut.length] ?? point
    return dist(point, next) > SAME_POINT_M
  })
  return apart.length >= 3 && areaOf(apart) > SMALLEST_M2 ? apart : []
}

function keepInside(points: PlanPoint[], sideOf: (point: PlanPoint) => number): PlanPoint[] {
  return points.flatMap((point, index) => {
    const next = points[(index + 1) % points.length] ?? point
    const [side, nextSide] = [sideOf(point), sideOf(next)]
    const isCrossed =
      (side > ON_THE_LINE && nextSide < -ON_THE_LINE) ||
      (side < -ON_THE_LINE && nextSide > ON_THE_LINE)
    // The point goes before the crossing, which keeps the ring in order. With sides 1 and -3 the
    // crossing lies a quarter of the way to the next point.
    return [
      ...(side >= -ON_THE_LINE ? [point] : []),
      ...(isCrossed ? [lerp(point, next, side / (side - nextSide))] : []),
    ]
  })
}

/** What was measured in the room, among the project's items. */
export function specObstacleItems(spec: Partial<RoomSpec> | null | undefined): FixedItem[] {
  // The turn changes sign, 30 becoming -30, and `|| 0` turns the -0 of an unturned obstacle into
  // 0.
  return (spec?.obstacles ?? []).map((obstacle) => ({
    id: `spec:${obstacle.id}`,
    fixed: true,
    type: obstacle.attach === 'ceiling' ? 'box' : 'wardrobe',
    x: obstacle.x,
    z: obstacle.z,
    width: obstacle.width,
    depth: obstacle.depth,
    height: obstacle.height,
    rotationY: -obstacle.rotation || 0,
  }))
}

interface Level {
  height: number
  polygons: PlanPoint[][]
}

interface CuttingItem {
  type: string
  x: number
  z: number
  width: number
  depth: number
  height: number
  elevation?: number
  rotationY?: number
}

/** Only wardrobes up to the ceiling cut it; whatever was measured standing on the floor counts as one. */
const goesThrough = (item: CuttingItem, ceiling: number) =>
  item.type === 'wardrobe' && itemReachesCeiling(item, ceiling)

/** Measured cut-outs are gone from the levels already. */
export function ceilingCutouts(
  levels: readonly Level[],
  items: readonly CuttingItem[],
): { pieces: CeilingPiece[]; cutArea: number } {
  const pieces = levels.flatMap(({ height, polygons }) => {
    // Reach is judged for each level: a wardrobe 2.43 m high cuts a level at 2.43 but not one at
    // 2.7.
    const footprints = items.filter((item) => goesThrough(item, height)).map(itemCorners)
    return polygons.map((polygon) => ({
      height,
      polygon,
      holes: footprints
        .map((footprint) => intersectWithConvex(polygon, footprint))
        .filter((hole) => hole.length > 0),
    }))
  })
  const holes = pieces.flatMap((piece) => piece.holes)
  return { pieces, cutArea: holes.reduce((sum, hole) => sum + areaOf(hole), 0) }
}
