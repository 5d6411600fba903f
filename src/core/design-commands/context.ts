// What lamps and models must mind in a room, worked out once for each view of it.

import { catalogModels, validatedSnapshots } from '../catalog-model/index.ts'
import { type FurnitureItem, isFurnitureType } from '../furniture-shapes/index.ts'
import {
  ceilingHeightAt,
  ceilingOverOpening,
  ceilingPolygons,
  type PlanPoint,
  pointInPolygon,
  type RoomSpec,
  roomOutline,
  wallPolyline,
} from '../room-spec/index.ts'
import {
  areaOf,
  boxesOverlap,
  boxOf,
  distanceToBoundary,
  distanceToSegment,
  polygonEdges,
  segmentsCross,
} from '../room-spec/polygons.ts'
import { intersectWithConvex } from '../three-d-room/cutouts.ts'
import { fieldsOf, listOf } from '../unknown-values.ts'
import { LIMITS, SLACK } from './tables.ts'
import type { CeilingBlocker, PlacementLevel, RoomPlacementContext, WallPiece } from './types.ts'

/**
 * Leaves room for rounding in the area calculation: 1e-7 m² is a tenth of a square millimetre.
 */
const LEAST_OUTSIDE_M2 = 1e-7

/** The models that the company's catalogue offers now. */
export const snapshotCatalog = catalogModels

interface Options {
  /** The catalogue holds the models that a client's version was published with. */
  snapshot?: boolean
  /**
   * Comes as unknown data and goes through readFurniture, which drops entries that it can't use.
   */
  sceneObstacles?: unknown
}

/**
 * Gathers the measured geometry and the test functions that share it. Furniture is only carried
 * along as sceneObstacles: fits and segmentFits take no account of it here, and besideFurniture
 * wraps them where it matters. They read no `this`, so they keep working when the room is spread
 * into a new object.
 */
export function designRoom(
  spec: RoomSpec,
  catalog: unknown = [],
  { snapshot = false, sceneObstacles = [] }: Options = {},
): RoomPlacementContext {
  const outline = roomOutline(spec)
  // A level without any polygon has no canvas to hang and is left out.
  const levels = ceilingPolygons(spec)
    .filter(({ polygons }) => polygons.length > 0)
    .map(({ zoneId, height, polygons }) => ({ id: zoneId, height, polygons }))
  const steps = spec.steps.map(({ a, b }) => ({ a, b }))
  const blockers = blockersOf(spec)
  const ceilingAt = (point: PlanPoint) => ceilingHeightAt(spec, point)
  return {
    outline,
    levels,
    steps,
    blockers,
    spec,
    sceneObstacles: readFurniture(sceneObstacles),
    placementWalls: spec.walls.map((wall) => ({
      ...wall,
      segments: piecesOf(wallPolyline(spec, wall.index)),
    })),
    catalog: snapshot ? validatedSnapshots(catalog) : snapshotCatalog(catalog),
    bounds: spec.bounds,
    openings: openingsOf(spec),
    ceilingAt,
    // Measures the part of the footprint that the outline does not cover. A side of 1 m that
    // sticks out by 1 mm leaves 0.001 m² outside, far above the tolerance. Corners have to form a
    // convex shape for the intersection.
    footprintInside: (corners) =>
      areaOf(corners) - areaOf(intersectWithConvex(outline, corners)) <= LEAST_OUTSIDE_M2,
    lowestCeilingOver: lowestCeiling(levels, ceilingAt),
    ...clearances({ outline, steps, blockers }),
  }
}

const openingsOf = ({ openings, walls }: RoomSpec): RoomPlacementContext['openings'] =>
  openings.flatMap((opening) => {
    const { id, sill, height, wallId, wallLabel } = opening
    const wall = walls.find((one) => one.id === wallId)
    // An opening whose wall is not in the spec is dropped. For the others, a sill of 0.9 and a
    // height of 1.4 put the top at 2.3.
    return wall
      ? [{ id, top: sill + height, ceiling: ceilingOverOpening(wall, opening), wallLabel }]
      : []
  })

/**
 * After the slice, line[index] is the point before b, so n points give n - 1 pieces. The fallback
 * to b is there for the types only.
 */
const piecesOf = (line: PlanPoint[]): WallPiece[] =>
  line.slice(1).map((b, index) => ({ a: line[index] ?? b, b }))

/** The blockers are the same for every drop, so that moving the canvas never moves a lamp. */
function blockersOf({ obstacles, cutouts, bounds }: RoomSpec): CeilingBlocker[] {
  // A standing obstacle counts if the canvas could meet it at the greatest drop. With a ceiling of
  // 2.7 and a drop of up to 0.25 that is a height of 2.45 or more, less the slack; what hangs from
  // the ceiling counts at any height.
  const tall = obstacles.filter(
    ({ attach, height, ceiling }) =>
      attach === 'ceiling' || height >= ceiling - LIMITS.drop.max - SLACK,
  )
  return [
    ...tall.map(({ id, type, attach, height, ceiling, corners }) => ({
      id,
      type,
      attach,
      height,
      ceiling,
      corners,
    })),
    ...cutouts.map(({ id, polygon }) => ({
      id: `cutout:${id}`,
      type: 'cutout',
      height: Number.POSITIVE_INFINITY,
      ceiling: bounds.maxY,
      corners: polygon,
    })),
  ]
}

/** Whatever a published scene holds that can't be placed is left out. */
const readFurniture = (value: unknown): FurnitureItem[] =>
  listOf(value).filter((item): item is FurnitureItem => {
    // Number.isFinite refuses NaN, infinities and numbers written as text without converting them,
    // so the distance checks never get such a value for place or size. Rotation is not looked at.
    const { type, x, z, width, depth, height } = fieldsOf(item)
    return isFurnitureType(type) && [x, z, width, depth, height].every(Number.isFinite)
  })

/** Round cut-outs leave thousands of pieces: most are out of reach, and one of a level is enough. */
function lowestCeiling(levels: PlacementLevel[], ceilingAt: (point: PlanPoint) => number) {
  // Boxes and order are prepared once, as the returned function may be called for many footprints.
  // The sort works on the new array, so `levels` keeps its order.
  const byHeight = levels
    .map(({ height, polygons }) => ({
      height,
      pieces: polygons.map((polygon) => ({ polygon, box: boxOf(polygon) })),
    }))
    .sort((one, other) => one.height - other.height)
  return (corners: readonly PlanPoint[]): number => {
    const reach = boxOf(corners)
    // Levels go from low to high, so the first that touches the footprint is the answer. The cheap
    // box test comes first and spares the polygon intersection for pieces out of reach.
    const lowest = byHeight.find(({ pieces }) =>
      pieces.some(
        ({ polygon, box }) =>
          boxesOverlap(box, reach) && intersectWithConvex(polygon, corners).length > 0,
      ),
    )
    if (lowest) return lowest.height
    // With no piece under the footprint, for example wholly within a cut-out, the ceiling is read
    // at the average of the corners.
    const sum = (axis: 'x' | 'z') => corners.reduce((total, corner) => total + corner[axis], 0)
    return ceilingAt({ x: sum('x') / corners.length, z: sum('z') / corners.length })
  }
}

/**
 * Two segments that do not cross are closest at an end of one of them, so four distances from an
 * end to the other segment are enough. Crossing ones have to be caught first, as their ends may be
 * far apart.
 */
function segmentDistance(a: PlanPoint, b: PlanPoint, c: PlanPoint, d: PlanPoint): number {
  if (segmentsCross(a, b, c, d)) return 0
  return Math.min(
    distanceToSegment(a, c, d),
    distanceToSegment(b, c, d),
    distanceToSegment(c, a, b),
    distanceToSegment(d, a, b),
  )
}

/**
 * Without shapes the distance is Infinity, so a room that has no steps or obstacles passes each
 * clearance check.
 */
const least = (distances: number[]) => Math.min(Number.POSITIVE_INFINITY, ...distances)
/**
 * The slack lets a lamp stand exactly at the clearance in spite of rounding.
 */
const isClear = (distance: number, clearance: number) => distance >= clearance - SLACK

/** Tells whether a point or a line keeps its distance from all these shapes. */
export function clearOf(shapes: readonly PlanPoint[][]) {
  const obstacles = shapes.map((corners) => ({
    corners,
    sides: polygonEdges(corners),
    box: boxOf(corners),
  }))
  // A point inside a shape counts as distance 0; its distance to the boundary would grow towards
  // the middle and look like free space.
  const distanceTo = (point: PlanPoint) =>
    least(
      obstacles.map(({ corners }) =>
        pointInPolygon(point, corners) ? 0 : distanceToBoundary(point, corners),
      ),
    )
  return {
    distanceTo,
    isPointClear: (point: PlanPoint, clearance: number) => isClear(distanceTo(point), clearance),
    isLineClear(a: PlanPoint, b: PlanPoint, clearance: number) {
      const reach = boxOf([a, b])
      // Shapes whose box is out of reach are passed over. For the rest, the sides alone would not
      // do: a short line in the middle of a large shape can be far from each side, so its ends are
      // tested for being inside as well.
      return obstacles.every(
        ({ corners, sides, box }) =>
          !boxesOverlap(reach, box, clearance) ||
          (!pointInPolygon(a, corners) &&
            !pointInPolygon(b, corners) &&
            sides.every(([c, d]) => isClear(segmentDistance(a, b, c, d), clearance))),
      )
    },
  }
}

function clearances({
  outline,
  steps,
  blockers,
}: Pick<RoomPlacementContext, 'outline' | 'steps' | 'blockers'>) {
  // Worked out once here, because segmentFits goes through the edges on each call.
  const edges = polygonEdges(outline)
  const obstacles = clearOf(blockers.map(({ corners }) => corners))
  const inside = (point: PlanPoint) => pointInPolygon(point, outline)
  const wallDistance = (point: PlanPoint) => distanceToBoundary(point, outline)
  const stepDistance = (point: PlanPoint) =>
    least(steps.map(({ a, b }) => distanceToSegment(point, a, b)))
  return {
    inside,
    wallDistance,
    stepDistance,
    obstacleDistance: obstacles.distanceTo,
    // The cheap test for being inside comes first, and is needed: wallDistance has no sign, so a
    // point well outside the room would keep its distance from the walls too.
    fits: (point: PlanPoint) =>
      inside(point) &&
      isClear(wallDistance(point), LIMITS.wallClearance) &&
      isClear(stepDistance(point), LIMITS.stepClearance) &&
      obstacles.isPointClear(point, LIMITS.obstacleClearance),
    segmentFits(a: PlanPoint, b: PlanPoint) {
      const keeps = (c: PlanPoint, d: PlanPoint, clearance: number) =>
        isClear(segmentDistance(a, b, c, d), clearance)
      // Both ends inside and a distance kept from each edge mean that the line can't leave the
      // room on its way, even round the corner of an L-shaped one, where the ends alone would
      // pass.
      return (
        inside(a) &&
        inside(b) &&
        edges.every(([c, d]) => keeps(c, d, LIMITS.wallClearance)) &&
        steps.every((step) => keeps(step.a, step.b, LIMITS.stepClearance)) &&
        obstacles.isLineClear(a, b, LIMITS.obstacleClearance)
      )
    },
  }
}
