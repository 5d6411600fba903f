// Gives the camera a body inside a measured room: a ball that keeps off walls, furniture and ceiling,
// and slides along what is in its way.

import type { Point3 } from './catalog-model/types.ts'
import { blocksWalking, type FurnitureItem } from './furniture-shapes/index.ts'
import { itemCorners } from './plan-items.ts'
import { roomOutline } from './room-spec/index.ts'
import {
  type Box,
  boxOf,
  dist,
  distanceToSegment,
  gridOver,
  pointInPolygon,
  polygonEdges,
} from './room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecObstacle } from './room-spec/types.ts'
import { heightAt, levelsOf } from './room-spec/zones.ts'

const GRID = 30
const BELOW_CEILING = 0.05
const ROOMY = 0.5
/** Numbers that should be equal may differ by their last digits. */
const DISTANCE_ERROR = 1e-7
const HEIGHT_ERROR = 1e-9
const TIE = 1e-12

/** Something off the floor: one may walk under it or look over it. */
interface RaisedVolume {
  polygon: readonly PlanPoint[]
  bottom: number
  top: number
}

interface WalkOptions {
  /** Of the camera's ball; all lengths in metres. */
  radius?: number
  minHeight?: number
  /** The longest single step of a move. */
  step?: number
  /** How far the new ceiling hangs below the old one now. */
  getDrop?: () => number
  /** Furniture on the floor, which is walked around at every height. */
  extraBlocks?: readonly (readonly PlanPoint[])[]
  extraVolumes?: readonly RaisedVolume[]
}

export interface Viewpoints {
  from: Point3
  opposite: Point3
  /** The middle of the free floor. */
  centre: PlanPoint
}

export interface WalkSpace {
  outline: PlanPoint[]
  /** Measured things that stand on the floor. */
  columns: readonly SpecObstacle[]
  isSafe(point: Point3): boolean
  /** Where a walk from a safe point towards the wanted one ends. */
  move(from: Point3, wanted: Point3): Point3
  /** Two places far apart from which to look at the room; null when it is too full to stand in. */
  viewpoints(eyeHeight?: number): Viewpoints | null
  /** The height of the new ceiling that limits the camera here. */
  ceilingAround(point: PlanPoint): number
}

interface Side {
  a: PlanPoint
  b: PlanPoint
  box: Box
}

export function createWalkSpace(
  spec: RoomSpec,
  {
    radius = 0.16,
    minHeight = 0.3,
    step = 0.035,
    getDrop = () => 0,
    extraBlocks = [],
    extraVolumes = [],
  }: WalkOptions = {},
): WalkSpace {
  const outline = roomOutline(spec)
  const levels = levelsOf(spec)
  const columns = spec.obstacles.filter(({ attach }) => attach !== 'ceiling')
  const blocks = [...columns.map(({ corners }) => corners), ...extraBlocks]
  const walls = [outline, ...blocks].flatMap(sidesOf)
  const seams = spec.steps.map(({ a, b, low }) => ({ ...sideOf(a, b), low }))
  const volumes = extraVolumes.map((volume) => ({ ...volume, sides: sidesOf(volume.polygon) }))

  const keepsOff = (point: PlanPoint, sides: readonly Side[]) =>
    !sides.some((side) => isWithin(radius - DISTANCE_ERROR, point, side))

  const volumesAt = (y: number) =>
    volumes.filter(
      ({ bottom, top }) =>
        y + radius > bottom + DISTANCE_ERROR && y - radius < top - DISTANCE_ERROR,
    )

  function ceilingAround(point: PlanPoint): number {
    let height = heightAt(levels, spec.height, point)
    for (const seam of seams)
      if (seam.low < height && isWithin(radius, point, seam)) height = seam.low
    return height - getDrop()
  }

  function isSafe(point: Point3): boolean {
    return (
      pointInPolygon(point, outline) &&
      volumesAt(point.y).every(
        ({ polygon, sides }) => !pointInPolygon(point, polygon) && keepsOff(point, sides),
      ) &&
      !blocks.some((block) => pointInPolygon(point, block)) &&
      keepsOff(point, walls) &&
      point.y >= minHeight - HEIGHT_ERROR &&
      point.y <= ceilingAround(point) - radius + HEIGHT_ERROR
    )
  }

  function move(from: Point3, wanted: Point3): Point3 {
    const way = { x: wanted.x - from.x, y: wanted.y - from.y, z: wanted.z - from.z }
    const steps = Math.max(1, Math.ceil(Math.hypot(way.x, way.y, way.z) / step))
    let at = { x: from.x, y: from.y, z: from.z }
    for (let count = 0; count < steps; count++) {
      const ahead = { x: at.x + way.x / steps, y: at.y + way.y / steps, z: at.z + way.z / steps }
      if (isSafe(ahead)) at = ahead
      else
        for (const axis of ['x', 'z', 'y'] as const) {
          const aside = { ...at, [axis]: ahead[axis] }
          if (isSafe(aside)) at = aside
        }
    }
    return at
  }

  function viewpoints(eyeHeight = 1.5): Viewpoints | null {
    const places = gridOver(spec.bounds, GRID).flatMap((place) => {
      const y = Math.min(eyeHeight, ceilingAround(place) - radius - BELOW_CEILING)
      const point = { x: place.x, y, z: place.z }
      return y >= minHeight && isSafe(point) ? [{ point, clearance: clearanceAt(point) }] : []
    })
    if (places.length === 0) return null
    const widest = Math.max(...places.map(({ clearance }) => clearance))
    const enough = Math.min(ROOMY, 0.6 * widest) - HEIGHT_ERROR
    const roomy = places.flatMap(({ point, clearance }) => (clearance >= enough ? [point] : []))
    const [one, other] = farthestPair(roomy)
    const isOneLower = ceilingAround(one) <= ceilingAround(other)
    return {
      // From under the lower ceiling one sees where it rises.
      from: isOneLower ? one : other,
      opposite: isOneLower ? other : one,
      centre: middleOf(places.map(({ point }) => point)),
    }
  }

  function clearanceAt(point: Point3): number {
    const sides = [...walls, ...volumesAt(point.y).flatMap((volume) => volume.sides)]
    return Math.min(...sides.map(({ a, b }) => distanceToSegment(point, a, b)))
  }

  return { outline, columns, isSafe, move, viewpoints, ceilingAround }
}

/** Furniture on the floor is in the way at any height, what hangs only at its own. */
export function furnitureInTheWay(items: readonly FurnitureItem[]) {
  const isRaised = ({ elevation }: FurnitureItem) => Number(elevation) > 0
  const standing = items.filter((item) => blocksWalking(item) && !isRaised(item))
  const raised = items.filter((item) => item.type !== 'box' && isRaised(item))
  return {
    extraBlocks: standing.map(itemCorners),
    extraVolumes: raised.map((item) => ({
      polygon: itemCorners(item),
      bottom: Number(item.elevation),
      top: Number(item.elevation) + item.height,
    })),
  }
}

export function middleOf(points: readonly PlanPoint[]): PlanPoint {
  const sum = points.reduce((total, { x, z }) => ({ x: total.x + x, z: total.z + z }), {
    x: 0,
    z: 0,
  })
  return { x: sum.x / points.length, z: sum.z / points.length }
}

function sidesOf(polygon: readonly PlanPoint[]): Side[] {
  return polygonEdges(polygon).map(([a, b]) => sideOf(a, b))
}

function sideOf(a: PlanPoint, b: PlanPoint): Side {
  return { a, b, box: boxOf([a, b]) }
}

/** The box comes first: thousands of points are asked for, and most sides are nowhere near. */
function isWithin(distance: number, point: PlanPoint, { a, b, box }: Side): boolean {
  return (
    point.x > box.minX - distance &&
    point.x < box.maxX + distance &&
    point.z > box.minZ - distance &&
    point.z < box.maxZ + distance &&
    distanceToSegment(point, a, b) < distance
  )
}

/** A single point is a pair with itself. */
function farthestPair(points: readonly Point3[]): [Point3, Point3] {
  const [first] = points as [Point3]
  let pair: [Point3, Point3] = [first, first]
  let farthest = 0
  points.forEach((one, index) => {
    for (const other of points.slice(index + 1)) {
      const distance = dist(one, other)
      if (distance <= farthest + TIE) continue
      farthest = distance
      pair = [one, other]
    }
  })
  return pair
}
