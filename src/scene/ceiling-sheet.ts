// The stretched ceiling: flat pieces with holes round whatever stands up to it, one mesh for each
// height, however many pieces there are.

import { BufferGeometry, Float32BufferAttribute, type Material, Mesh } from 'three'
import { asZone, splitByConvex } from '../core/room-spec/cutting.ts'
import type { CeilingStep, PlanPoint } from '../core/room-spec/index.ts'
import {
  boxOf,
  dist,
  distanceToBoundary,
  distanceToSegment,
  EPS,
  isConvex,
  orientationOf,
  polygonEdges,
} from '../core/room-spec/polygons.ts'
import { library } from './library.ts'
import { quadGeometry } from './room-scene/index.ts'
import { triangulate } from './triangles.ts'

/** What the sheet hangs under. */
export const CONCRETE = { color: '#b8b5ae', roughness: 0.95 }

const OVERLAP_M = 0.002
/** So much higher than a sheet without a drop, which would flicker through it. */
const SLAB_M = 0.02

type Polygon = readonly PlanPoint[]

interface SheetPiece {
  height: number
  polygon: Polygon
  holes: readonly Polygon[]
}

/**
 * `below`: how far the sheet hangs under the height of its pieces. Each mesh stands at its height; the
 * texture coordinates are metres on the plan.
 */
export function buildCeilingSheet(
  pieces: readonly SheetPiece[],
  materialFor: Material | (() => Material),
  { below = 0 } = {},
): Mesh<BufferGeometry, Material>[] {
  const levels = new Map<number, SheetPiece[]>()
  for (const piece of pieces) levels.set(piece.height, [...(levels.get(piece.height) ?? []), piece])
  return Array.from(levels, ([height, members]) => {
    const material = typeof materialFor === 'function' ? materialFor() : materialFor
    const mesh = new Mesh(sheetGeometry(members), material)
    mesh.position.y = height - below
    mesh.receiveShadow = true
    return mesh
  })
}

/**
 * Where two levels meet, the lowered sheet leaves the old edge open by as much as it hangs below it, and
 * the sky would show there.
 */
export function buildFascias(
  steps: readonly Pick<CeilingStep, 'a' | 'b' | 'low' | 'lowSide'>[],
  material: Material,
  { below }: { below: number },
): Mesh<BufferGeometry, Material>[] {
  return steps.map(({ a, b, low, lowSide }) => {
    const [y0, y1] = [low - below, low + OVERLAP_M] // Any lower it would draw a line along the edge.
    const mesh = new Mesh(quadGeometry(library, a, b, y0, y1, lowSide), material)
    mesh.castShadow = true
    mesh.receiveShadow = true
    return mesh
  })
}

interface Shaft {
  polygon: readonly PlanPoint[]
  /** Of the ceiling that the sheet hangs under. */
  height: number
}

/** From the edge of a cut-out up to the old ceiling: the sky would show there too. */
export function buildShafts(
  shafts: readonly Shaft[],
  material: Material,
  { below }: { below: number },
): Mesh<BufferGeometry, Material>[] {
  return shafts.map(({ polygon, height }) => {
    const count = polygon.length
    const [y0, y1] = [height - below, height + SLAB_M]
    const position = [y0, y1].flatMap((y) => polygon.flatMap(({ x, z }) => [x, y, z]))
    const isLeftTurning = orientationOf(polygon) > 0
    const sides = polygon.flatMap((_, from) => {
      const to = (from + 1) % count
      const [a, b] = isLeftTurning ? [from, to] : [to, from]
      return [a, b, b + count, a, b + count, a + count]
    })
    const top = triangulate(polygon, { faceUp: false }).map((corner) => corner + count)
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new Float32BufferAttribute(position, 3))
    geometry.setIndex([...sides, ...top])
    geometry.computeVertexNormals()
    return new Mesh(geometry, material)
  })
}

/**
 * Where a pipe has cut the ceiling into convex pieces, a wardrobe reaches the edges of several: no triangles can
 * be laid round such a hole.
 */
function cutAtEdge(piece: SheetPiece): SheetPiece[] {
  const { height, polygon, holes } = piece
  const isAtEdge = holes.flat().some((corner) => distanceToBoundary(corner, polygon) < EPS)
  if (!isAtEdge || !isConvex(polygon)) return [piece]
  return holes
    .reduce((parts, hole) => parts.flatMap((part) => partsOutside(part, hole)), [polygon])
    .map((part) => ({ height, polygon: part, holes: [] }))
}

function partsOutside(part: Polygon, hole: Polygon): Polygon[] {
  const { inside, outside } = splitByConvex(part, asZone(hole))
  return inside ? outside : [part]
}

function trianglesOf({ polygon, holes }: SheetPiece): Polygon[] {
  const points = [polygon, ...holes].flat()
  const corners = triangulate(polygon, { holes, faceUp: false }).flatMap((at) => points[at] ?? [])
  return Array.from({ length: corners.length / 3 }, (_, at) => corners.slice(3 * at, 3 * at + 3))
}

/** Where a corner of one triangle lies on the side of another, the night would shine through between them. */
function splitAtCorners(triangle: Polygon, corners: Polygon): Polygon[] {
  const near = corners.filter((point) => distanceToBoundary(point, triangle) < EPS)
  for (const [a, b] of polygonEdges(triangle)) {
    const corner = near.find(
      (point) =>
        distanceToSegment(point, a, b) < EPS && dist(point, a) > EPS && dist(point, b) > EPS,
    )
    if (!corner) continue
    const without = (end: PlanPoint) => triangle.map((point) => (point === end ? corner : point))
    return [without(a), without(b)].flatMap((half) => splitAtCorners(half, near))
  }
  return [triangle]
}

/** Round cut-outs leave thousands of them, of which a piece meets a few. */
function cornersBeside(piece: Polygon, corners: Polygon): Polygon {
  const { minX, maxX, minZ, maxZ } = boxOf(piece)
  return corners.filter(
    ({ x, z }) => x > minX - EPS && x < maxX + EPS && z > minZ - EPS && z < maxZ + EPS,
  )
}

function sheetGeometry(pieces: readonly SheetPiece[]): BufferGeometry {
  const parts = pieces.flatMap(cutAtEdge)
  const points = parts.flatMap(({ polygon, holes }) => [polygon, ...holes].flat())
  const numbers = new Map(points.map((point, number) => [point, number]))
  const index = parts
    .flatMap((part) => {
      const near = cornersBeside(part.polygon, points)
      return trianglesOf(part).flatMap((triangle) => splitAtCorners(triangle, near))
    })
    .flatMap((triangle) => triangle.map((corner) => numbers.get(corner) ?? 0))
  const geometry = new BufferGeometry()
  const of = (values: number[], size: number) => new Float32BufferAttribute(values, size)
  geometry.setAttribute(
    'position',
    of(
      points.flatMap(({ x, z }) => [x, 0, z]),
      3,
    ),
  )
  geometry.setAttribute(
    'normal',
    of(
      points.flatMap(() => [0, -1, 0]),
      3,
    ),
  )
  geometry.setAttribute(
    'uv',
    of(
      points.flatMap(({ x, z }) => [x, z]),
      2,
    ),
  )
  geometry.setIndex(index)
  return geometry
}
