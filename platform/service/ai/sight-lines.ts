// What one looks at through a point of a photo: the floor of the empty room, or the wall behind it.

import type { AnalysisPlan, PlanWall } from '../../../src/core/furniture-plan/index.ts'
import { pointInPolygon } from '../../../src/core/plan-items.ts'
import { lerp } from '../../../src/core/room-spec/polygons.ts'
import type { PlanPoint } from '../../../src/core/room-spec/types.ts'
import type { PhotoPoint } from '../../../src/core/three-d-project/types.ts'
import type { RoomView } from './photo-camera.ts'

/** What seems to hang lower stands on the floor, and something in front hides its feet. */
const HANGS_FROM_M = 0.75

export interface Foot {
  place: PlanPoint
  /** The thing hangs there, or its feet are hidden. */
  isAtWall: boolean
  elevation: number
}

/** Where the sight line through a piece's lower edge meets the floor, or a wall before that. */
export function footOf(view: RoomView, point: PhotoPoint, plan: AnalysisPlan): Foot | null {
  const { position } = view
  const ray = view.rayAt(point)
  const onFloor = ray.y < 0 ? -position.y / ray.y : Number.POSITIVE_INFINITY
  const place = { x: position.x + ray.x * onFloor, z: position.z + ray.z * onFloor }
  if (Number.isFinite(onFloor) && pointInPolygon(place, plan.polygon))
    return { place, isAtWall: false, elevation: 0 }
  const hit = wallHit(view, point, plan)
  if (!hit) return null
  return { place: hit.place, isAtWall: true, elevation: hit.y < HANGS_FROM_M ? 0 : hit.y }
}

interface WallHit {
  wall: PlanWall
  place: PlanPoint
  /** Above the floor. */
  y: number
  /** Metres ahead of the camera. */
  away: number
  /** The share of the wall from its first corner. */
  along: number
}

/** The wall that one would see there if the room were empty. */
export function wallHit(
  view: RoomView,
  point: PhotoPoint,
  { walls }: Pick<AnalysisPlan, 'walls'>,
): WallHit | undefined {
  const { position } = view
  const ray = view.rayAt(point)
  const hits = walls.flatMap((wall) => {
    const { from, to } = wall
    const side = { x: to.x - from.x, z: to.z - from.z }
    const across = ray.x * side.z - ray.z * side.x
    if (across === 0) return []
    const way = { x: from.x - position.x, z: from.z - position.z }
    const away = (way.x * side.z - way.z * side.x) / across
    const along = (way.x * ray.z - way.z * ray.x) / across
    if (away <= 0 || along < 0 || along > 1) return []
    return [{ wall, away, along, place: lerp(from, to, along), y: position.y + ray.y * away }]
  })
  return hits.sort((one, other) => one.away - other.away)[0]
}
