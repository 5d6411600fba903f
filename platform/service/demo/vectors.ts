// Arithmetic of points and directions in space, and of colours.

export type Vector = readonly [x: number, y: number, z: number]

export const minus = (a: Vector, b: Vector): Vector => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]

export const dot = (a: Vector, b: Vector) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]

export const cross = (a: Vector, b: Vector): Vector => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]

export function unit(vector: Vector): Vector {
  const size = Math.hypot(...vector) || 1
  return [vector[0] / size, vector[1] / size, vector[2] / size]
}

/** Points towards whoever sees the three corners run counter-clockwise. */
export function faceNormal([a, b, c]: readonly Vector[]): Vector {
  return a && b && c ? unit(cross(minus(b, a), minus(c, a))) : [0, 0, 0]
}

/** Red, green and blue of "#rrggbb", 0 to 255. */
export const channelsOf = (color: string) =>
  [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16))
