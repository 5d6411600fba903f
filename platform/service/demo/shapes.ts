// Simple bodies as triangles: three corners each, metres, y up, counter-clockwise from outside.

import type { Vector } from './vectors.ts'

export type Triangles = Vector[]

const SIDES = 32

/** A profile of [radius, height] points from the top down, turned about the vertical axis. */
export function turned(profile: readonly (readonly [number, number])[], sides = SIDES): Triangles {
  const at = ([radius, height]: readonly [number, number], side: number): Vector => {
    const angle = ((side % sides) / sides) * 2 * Math.PI
    return [radius * Math.cos(angle), height, radius * Math.sin(angle)]
  }
  return profile.slice(1).flatMap((low, index) => {
    const high = profile[index] ?? low
    return Array.from({ length: sides }, (_, side) => {
      const [a, b, c, d] = [at(high, side), at(high, side + 1), at(low, side + 1), at(low, side)]
      return [...(high[0] ? [a, b, c] : []), ...(low[0] ? [a, c, d] : [])]
    }).flat()
  })
}

export const cylinder = (radius: number, top: number, bottom: number, sides = SIDES): Triangles =>
  turned(
    [
      [0, top],
      [radius, top],
      [radius, bottom],
      [0, bottom],
    ],
    sides,
  )

export function ball(radius: number, [x, y, z]: Vector, sides = 24): Triangles {
  const rows = sides / 2
  const profile = Array.from({ length: rows + 1 }, (_, row): [number, number] => {
    const angle = (row / rows) * Math.PI
    return [row % rows ? radius * Math.sin(angle) : 0, radius * Math.cos(angle)]
  })
  return moved(turned(profile, sides), [x, y, z])
}

export function box([width, height, depth]: Vector, [x, y, z]: Vector): Triangles {
  // Four sides of a turned profile are a square column with its corners on the axes' diagonals.
  const half = Math.SQRT1_2
  return turned(
    [
      [0, 0.5],
      [half, 0.5],
      [half, -0.5],
      [0, -0.5],
    ],
    4,
  ).map((corner) => {
    const [a, b, c] = aboutY(corner, 45)
    return [a * width + x, b * height + y, c * depth + z]
  })
}

/** A round rod from one point to another. */
export function rod(from: Vector, to: Vector, radius: number, sides = 12): Triangles {
  const [dx, dy, dz] = [to[0] - from[0], to[1] - from[1], to[2] - from[2]]
  const length = Math.hypot(dx, dy, dz)
  const lean = Math.acos(dy / length)
  const course = Math.atan2(dz, dx)
  return cylinder(radius, length, 0, sides).map(([x, y, z]) => {
    const [across, up] = [
      x * Math.cos(lean) + y * Math.sin(lean),
      y * Math.cos(lean) - x * Math.sin(lean),
    ]
    return [
      from[0] + across * Math.cos(course) - z * Math.sin(course),
      from[1] + up,
      from[2] + across * Math.sin(course) + z * Math.cos(course),
    ]
  })
}

export const moved = (triangles: Triangles, [dx, dy, dz]: Vector): Triangles =>
  triangles.map(([x, y, z]) => [x + dx, y + dy, z + dz])

export const turnedY = (triangles: Triangles, degrees: number): Triangles =>
  triangles.map((corner) => aboutY(corner, degrees))

/** Lays a body on its back: what pointed up points out of the wall. */
export const onWall = (triangles: Triangles): Triangles => triangles.map(([x, y, z]) => [x, -z, y])

function aboutY([x, y, z]: Vector, degrees: number): Vector {
  const angle = (degrees * Math.PI) / 180
  return [x * Math.cos(angle) + z * Math.sin(angle), y, z * Math.cos(angle) - x * Math.sin(angle)]
}
