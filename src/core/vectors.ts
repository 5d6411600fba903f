// Directions in the room.

import type { Point3 } from './catalog-model/types.ts'

export const dot = (a: Point3, b: Point3) => a.x * b.x + a.y * b.y + a.z * b.z

export const cross = (a: Point3, b: Point3): Point3 => ({
  x: a.y * b.z - a.z * b.y,
  y: a.z * b.x - a.x * b.z,
  z: a.x * b.y - a.y * b.x,
})

export const toDegrees = (angle: number) => (angle * 180) / Math.PI

/** Of length 1; a vector without length stays as it is. */
export function unit(vector: Point3): Point3 {
  const length = Math.sqrt(dot(vector, vector)) || 1
  return { x: vector.x / length, y: vector.y / length, z: vector.z / length }
}
