// Looking into the room from outside, and the plane on which a grabbed item follows the pointer.

import type { Point3 } from '../catalog-model/types.ts'
import { type PlanPoint, pointInPolygon } from '../room-spec/index.ts'
import { dist, orientationOf } from '../room-spec/polygons.ts'
import { dot } from '../vectors.ts'

export interface DragPlane {
  normal: Point3
  point: Point3
}

export interface StraightWall {
  id: string
  a: PlanPoint
  b: PlanPoint
}

const SHORTEST = 1e-9

/** The walls between the camera and the room. The margin keeps them from flickering. */
export function wallsFacingCamera(
  walls: readonly StraightWall[],
  outline: readonly PlanPoint[],
  camera: PlanPoint | null | undefined,
  { margin = 0.05 } = {},
): string[] {
  if (!Array.isArray(walls) || !Array.isArray(outline) || outline.length < 3 || !camera) return []
  if (pointInPolygon(camera, outline)) return []
  const winding = orientationOf(outline)
  return (walls as readonly StraightWall[])
    .filter(({ a, b }) => {
      const length = dist(a, b)
      if (length < SHORTEST) return false
      const outward = { x: (winding * (b.z - a.z)) / length, z: (-winding * (b.x - a.x)) / length }
      return (camera.x - a.x) * outward.x + (camera.z - a.z) * outward.z > margin
    })
    .map(({ id }) => id)
}

/**
 * The plane is level, so that the item stays under the pointer; upright for a ray so flat that it would meet the level
 * plane far outside the room.
 */
export function dragPlane(direction: Point3, point: Point3, { flat = 0.2 } = {}): DragPlane {
  const { x, y, z } = direction
  const length = Math.hypot(x, y, z) || 1
  const level = Math.hypot(x, z)
  const normal =
    Math.abs(y) / length >= flat || level < SHORTEST
      ? { x: 0, y: 1, z: 0 }
      : { x: x / level, y: 0, z: z / level }
  return { normal, point: { ...point } }
}

export function pointOnDragPlane(
  origin: Point3,
  direction: Point3,
  { normal, point }: DragPlane,
  { maxDistance = 200 } = {},
): Point3 | null {
  const along = dot(direction, normal)
  if (Math.abs(along) < SHORTEST) return null
  const away = { x: point.x - origin.x, y: point.y - origin.y, z: point.z - origin.z }
  const share = dot(away, normal) / along
  const distance = share * Math.hypot(direction.x, direction.y, direction.z)
  if (!(share > 0 && distance <= maxDistance)) return null
  return {
    x: origin.x + share * direction.x,
    y: origin.y + share * direction.y,
    z: origin.z + share * direction.z,
  }
}
