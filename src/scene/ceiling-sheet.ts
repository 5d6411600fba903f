// The stretched ceiling: flat pieces with holes round whatever stands up to it, one mesh for each
// height, however many pieces there are.

import { BufferGeometry, Float32BufferAttribute, type Material, Mesh } from 'three'
import type { CeilingStep, PlanPoint } from '../core/room-spec/index.ts'
import { cutHoles } from '../core/room-spec/levels.ts'
import { leftNormal, orientationOf, polygonEdges } from '../core/room-spec/polygons.ts'
import { library } from './library.ts'
import { quadGeometry } from './room-scene/index.ts'
import { triangulate } from './triangles.ts'

/** The old ceiling, which is seen through the sheet's cut-outs. */
export const CONCRETE = { color: '#b8b5ae', roughness: 0.95 }

const OVERLAP_M = 0.002
/** The old ceiling over a cut-out lies so much higher than a sheet without a drop, which would flicker through it. */
const SLAB_M = 0.02
/** By so much a piece of the sheet is larger than its part of the ceiling. */
const HEM_M = 0.0003

interface SheetPiece {
  height: number
  polygon: PlanPoint[]
  holes: PlanPoint[][]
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
 * Upright strips where two levels meet: the lowered sheet leaves a gap under the old edge, where the sky would show.
 */
export function buildFascias(
  steps: readonly Pick<CeilingStep, 'a' | 'b' | 'low' | 'lowSide'>[],
  material: Material,
  { below }: { below: number },
): Mesh<BufferGeometry, Material>[] {
  return steps.map(({ a, b, low, lowSide }) => {
    const [y0, y1] = [low - below, low + OVERLAP_M] // Below the sheet it would draw a line along the edge.
    const mesh = new Mesh(quadGeometry(library, a, b, y0, y1, lowSide), material)
    mesh.castShadow = true
    mesh.receiveShadow = true
    return mesh
  })
}

interface Shaft {
  polygon: readonly PlanPoint[]
  /** Height of the ceiling that the sheet hangs under. */
  height: number
}

/** What is seen through a cut-out, from its edge up to the old ceiling: the sky would show there too. */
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
 * Makes a convex piece a little larger, so that it overlaps its neighbours: where pieces only meet, the graphics card
 * leaves dots between them, and the sky shines through.
 */
function withHem(piece: readonly PlanPoint[]): PlanPoint[] {
  const outward = -orientationOf(piece) * HEM_M
  return polygonEdges(piece).flatMap(([a, b]) => {
    const left = leftNormal(a, b)
    return [a, b].map(({ x, z }) => ({ x: x + outward * left.x, z: z + outward * left.z }))
  })
}

function sheetGeometry(pieces: readonly SheetPiece[]): BufferGeometry {
  const points: PlanPoint[] = []
  const index: number[] = []
  for (const { polygon, holes } of pieces)
    for (const part of cutHoles([polygon], holes)) {
      const outline = withHem(part)
      const corners = triangulate(outline, { faceUp: false })
      index.push(...corners.map((corner) => points.length + corner))
      points.push(...outline)
    }
  const geometry = new BufferGeometry()
  const add = (name: string, size: number, valuesAt: (point: PlanPoint) => number[]) =>
    geometry.setAttribute(name, new Float32BufferAttribute(points.flatMap(valuesAt), size))
  add('position', 3, ({ x, z }) => [x, 0, z])
  add('normal', 3, () => [0, -1, 0])
  add('uv', 2, ({ x, z }) => [x, z])
  geometry.setIndex(index)
  return geometry
}
