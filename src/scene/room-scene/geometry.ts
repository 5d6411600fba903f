// Flat faces and boxes as geometries whose fronts look into the room.

import type { BufferGeometry } from 'three'
import type { PlanPoint } from '../../core/room-spec/index.ts'
import type { Library } from '../library.ts'
import { triangulate } from '../triangles.ts'

type Point = readonly [x: number, y: number, z: number]

/** The two triangles of a face by the numbers of its four corners, to its front or turned over. */
const FRONT = [0, 1, 2, 0, 2, 3]
const BACK = [0, 2, 1, 0, 3, 2]

/** An upright rectangle; without `inward` it looks to the right of its way from `a` to `b`. */
export function quadGeometry(
  lib: Library,
  a: PlanPoint,
  b: PlanPoint,
  y0: number,
  y1: number,
  inward?: PlanPoint | null,
): BufferGeometry {
  const looksAway = !!inward && -(b.z - a.z) * inward.x + (b.x - a.x) * inward.z < 0
  const points: Point[] = [
    [a.x, y0, a.z],
    [b.x, y0, b.z],
    [b.x, y1, b.z],
    [a.x, y1, a.z],
  ]
  return geometryOf(lib, points, looksAway ? BACK : FRONT)
}

export function horizontalGeometry(
  lib: Library,
  polygon: readonly PlanPoint[],
  y: number,
  faceUp: boolean,
): BufferGeometry {
  const points = polygon.map(({ x, z }): Point => [x, y, z])
  return geometryOf(lib, points, triangulate(polygon, { faceUp }))
}

/** A closed box over four plan corners; no face shares its points, so each is shaded flat. */
export function boxFromCorners(
  lib: Library,
  corners: readonly PlanPoint[],
  y0: number,
  y1: number,
): BufferGeometry {
  const at = (index: number, y: number): Point => {
    const { x, z } = corners[index % 4] ?? { x: 0, z: 0 }
    return [x, y, z]
  }
  const sides = [0, 1, 2, 3].map((i) => [at(i, y0), at(i + 1, y0), at(i + 1, y1), at(i, y1)])
  const caps = [y0, y1].map((y) => [0, 1, 2, 3].map((i) => at(i, y)))
  const faces = [...sides, ...caps]
  const centre = middleOf([at(0, y0), at(2, y1)])
  const index = faces.flatMap((face, number) =>
    (looksAwayFrom(centre, face) ? FRONT : BACK).map((corner) => number * 4 + corner),
  )
  return geometryOf(lib, faces.flat(), index)
}

const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]

const middleOf = (points: readonly Point[]): Point => {
  const share = (axis: 0 | 1 | 2) =>
    points.reduce((sum, point) => sum + point[axis], 0) / points.length
  return [share(0), share(1), share(2)]
}

function looksAwayFrom(centre: Point, face: readonly Point[]): boolean {
  const [p = centre, q = centre, r = centre] = face
  const [u, v, outward] = [minus(q, p), minus(r, p), minus(middleOf(face), centre)]
  const normal = [u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]]
  return normal.reduce((sum, value, axis) => sum + value * (outward[axis] ?? 0), 0) > 0
}

function geometryOf(lib: Library, points: readonly Point[], index: number[]): BufferGeometry {
  const geometry = new lib.BufferGeometry()
  geometry.setAttribute('position', new lib.Float32BufferAttribute(points.flat(), 3))
  geometry.setIndex(index)
  geometry.computeVertexNormals()
  return geometry
}
