// The way of a short guided tour through the free part of a room, and what one looks at from there. It keeps to what
// the walk space allows.

import type { Point3 } from '../catalog-model/types.ts'
import { isHidden, middleInSight } from '../room-sight.ts'
import {
  dist,
  distanceToSegment,
  isConvex,
  lerp,
  orientationOf,
  type Polygon,
  pointInPolygon,
  polygonEdges,
} from '../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecObstacle } from '../room-spec/types.ts'
import { middleOf, type WalkSpace } from '../room-walk.ts'

const SAMPLE = 0.025
/**
 * A way is planned with closer samples than it is walked with: past a corner two checks of one way may differ by a
 * hair, and the tour would stop there.
 */
const PLANNED_SAMPLE = 0.005
/** No room is longer. */
const LONGEST_LEG = 30
const GRID = 31
const TO_GRID = 1.2
const MAX_LENGTH = 6
const SAME_PLACE = 0.001

/** Nearer to the middle than this, "towards the middle" is no direction. */
export const AT_CENTRE = 0.3
/** A wall so near behind the room's middle fills the picture like one before it. */
const WALL_BEHIND = 0.5
/**
 * A column so `near` to the middle, and to the line there (`hides`), is all that one would see. So far `beside` it one
 * looks into the room, in a narrow one a `share` of its width: farther there is only the wall.
 */
const COLUMN = { near: 1, hides: 0.15, beside: 1.5, share: 0.4 }

type Walk = Pick<WalkSpace, 'isSafe'>

export interface RoomTourPlan {
  /** All at the start's height. */
  points: Point3[]
  /** Metres. */
  length: number
  /** The middle of the floor that can be reached. */
  centre: PlanPoint
  /** What one looks at from a place where only a wall or a column is to be seen towards that middle. */
  centreFrom?(place: PlanPoint): PlanPoint
}

/** Whether the camera may go straight from one point to the other. */
export function safeTourSegment(walk: Walk, a: Point3, b: Point3, sample = SAMPLE): boolean {
  const length = distance(a, b)
  if (!(length <= LONGEST_LEG)) return false
  const samples = Math.max(1, Math.ceil(length / sample))
  for (let index = 0; index <= samples; index++)
    if (!walk.isSafe(mix(a, b, index / samples))) return false
  return true
}

/** Null when the camera does not stand on a safe place. */
export function planRoomTour(
  walk: Walk & Partial<Pick<WalkSpace, 'outline' | 'columns'>>,
  bounds: Omit<RoomSpec['bounds'], 'maxY'>,
  start: Point3,
): RoomTourPlan | null {
  if (!walk.isSafe(start)) return null
  const grid = gridOver(bounds, start.y).map((point) => (walk.isSafe(point) ? point : null))
  const root = nearestOnGrid(walk, grid, start)
  if (root === null) return { points: [start], length: 0, centre: { x: start.x, z: start.z } }
  const cameFrom = explore(walk, grid, root)
  const reached = [...cameFrom.keys()].map((index) => grid[index] as Point3)
  const route = [start, ...wayToLast(cameFrom).map((index) => grid[index] as Point3)]
  const centre = middleOf(reached)
  const way = clipped(straightened(walk, route))
  const { outline = [], columns = [] } = walk
  const column = columns.find(
    (one) =>
      one.height > start.y &&
      dist(one, centre) - one.width / 2 < COLUMN.near &&
      standsBetween(one, way.points, centre),
  )
  const usual = isConvex(outline) ? () => centre : pastWalls(centre, reached, outline)
  if (!column) return { ...way, centre, centreFrom: usual }
  const beside = pastColumn(column, way.points, bounds)
  return {
    ...way,
    centre,
    // Beside a column in a corridor there is only the wall.
    centreFrom(place) {
      const aside = beside(place)
      return pointInPolygon(aside, outline) ? aside : usual(place)
    },
  }
}

function pastWalls(centre: PlanPoint, floor: readonly PlanPoint[], outline: Polygon) {
  const walls = polygonEdges(outline)
  return (place: PlanPoint): PlanPoint => {
    const behind = lerp(place, centre, 1 + WALL_BEHIND / Math.max(AT_CENTRE, dist(place, centre)))
    const isWall = isHidden(behind, place, walls)
    return (isWall && middleInSight(floor, place, walls)) || centre
  }
}

/** A column beside the way or behind the middle hides nothing, and whoever turned aside would film the next wall. */
function standsBetween(column: SpecObstacle, way: readonly PlanPoint[], centre: PlanPoint) {
  const reach = Math.max(column.width, column.depth) / 2 + COLUMN.hides
  return way.some(
    (place, index) =>
      distanceToSegment(column, place, centre) < reach ||
      pointInPolygon(column, [centre, place, way[index + 1] ?? place]),
  )
}

/** One looks past the column on the side of the way: there the camera looks ahead first, and back at the end. */
function pastColumn(
  column: SpecObstacle,
  way: readonly PlanPoint[],
  { minX, maxX, minZ, maxZ }: Omit<RoomSpec['bounds'], 'maxY'>,
) {
  const side = orientationOf([column, ...way])
  const beside = Math.min(COLUMN.beside, COLUMN.share * Math.min(maxX - minX, maxZ - minZ))
  const aside = side * (beside + Math.max(column.width, column.depth) / 2)
  return (place: PlanPoint): PlanPoint => {
    const away = Math.max(AT_CENTRE, dist(place, column))
    return {
      x: column.x - ((place.z - column.z) / away) * aside,
      z: column.z + ((place.x - column.x) / away) * aside,
    }
  }
}

// --- Planning

/** Where nobody can stand, the grid has no point. */
type Grid = readonly (Point3 | null)[]

function gridOver(
  { minX, maxX, minZ, maxZ }: Omit<RoomSpec['bounds'], 'maxY'>,
  y: number,
): Point3[] {
  return Array.from({ length: GRID * GRID }, (_, index) => ({
    x: minX + ((maxX - minX) * (index % GRID)) / (GRID - 1),
    y,
    z: minZ + ((maxZ - minZ) * Math.floor(index / GRID)) / (GRID - 1),
  }))
}

function nearestOnGrid(walk: Walk, grid: Grid, start: Point3): number | null {
  const near = grid.flatMap((point, index) => {
    const away = point ? distance(start, point) : TO_GRID
    return point && away < TO_GRID ? [{ point, index, away }] : []
  })
  const sorted = near.sort((one, other) => one.away - other.away)
  return (
    sorted.find(({ point }) => safeTourSegment(walk, start, point, PLANNED_SAMPLE))?.index ?? null
  )
}

/** Every point that can be reached, in the order of reaching, with the one before it. */
function explore(walk: Walk, grid: Grid, root: number): Map<number, number | null> {
  const cameFrom = new Map<number, number | null>([[root, null]])
  // The loop also visits what is added while it runs.
  for (const index of cameFrom.keys())
    for (const neighbour of neighboursOf(index)) {
      const [from, to] = [grid[index], grid[neighbour]]
      if (from && to && !cameFrom.has(neighbour) && safeTourSegment(walk, from, to))
        cameFrom.set(neighbour, index)
    }
  return cameFrom
}

function neighboursOf(index: number): number[] {
  const column = index % GRID
  return [
    ...(column < GRID - 1 ? [index + 1] : []),
    ...(column > 0 ? [index - 1] : []),
    index + GRID,
    index - GRID,
  ]
}

function wayToLast(cameFrom: ReadonlyMap<number, number | null>): number[] {
  const way: number[] = []
  let index = [...cameFrom.keys()].at(-1) ?? null
  while (index !== null) {
    way.unshift(index)
    index = cameFrom.get(index) ?? null
  }
  return way
}

/** Leaves out every point that can be passed in a straight line of sight. */
function straightened(walk: Walk, route: readonly Point3[]): Point3[] {
  const kept: Point3[] = []
  let at = 0
  for (let point = route[at]; point; point = route[at]) {
    kept.push(point)
    let next = route.length - 1
    while (next > at + 1 && !safeTourSegment(walk, point, route[next] as Point3, PLANNED_SAMPLE))
      next -= 1
    at = Math.max(next, at + 1)
  }
  return kept
}

function clipped(route: readonly Point3[]): Pick<RoomTourPlan, 'points' | 'length'> {
  const points = route.slice(0, 1)
  let length = 0
  for (const point of route) {
    const last = points.at(-1) ?? point
    const leg = distance(last, point)
    if (leg < SAME_PLACE) continue
    if (length + leg >= MAX_LENGTH) {
      points.push(mix(last, point, (MAX_LENGTH - length) / leg))
      return { points, length: MAX_LENGTH }
    }
    points.push(point)
    length += leg
  }
  return { points, length }
}

export const distance = (a: Point3, b: Point3) => Math.hypot(b.x - a.x, b.y - a.y, b.z - a.z)

export const mix = (a: Point3, b: Point3, share: number): Point3 => ({
  x: a.x + (b.x - a.x) * share,
  y: a.y + (b.y - a.y) * share,
  z: a.z + (b.z - a.z) * share,
})
