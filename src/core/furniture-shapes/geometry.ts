// The last steps from a part to a mesh, the same in every scene: tapered legs, patterns in their true
// size, one mesh for each material. The 3D library's objects and its merging are handed in.

import type { FurnitureAppearance } from './appearance.ts'
import type { FurniturePart } from './types.ts'

interface Attribute {
  readonly count: number
  getX(index: number): number
  getY(index: number): number
  getZ(index: number): number
  setXY(index: number, x: number, y: number): unknown
  setXYZ(index: number, x: number, y: number, z: number): unknown
  needsUpdate: boolean
}

interface FinishedGeometry {
  attributes: { [name: string]: unknown }
  computeBoundingBox(): void
}

const REPEATS_PER_METRE = { fabric: 6, wood: 1.5 }

/** `geometry`: a box of the part's size around the origin; changed in place. */
export function finishFurnitureGeometry<Geometry extends FinishedGeometry>(
  geometry: Geometry,
  part: FurniturePart,
  appearance: Pick<FurnitureAppearance, 'texture' | 'grain'>,
): Geometry {
  const { position, normal, uv } = geometry.attributes as Record<
    'position' | 'normal' | 'uv',
    Attribute
  >
  if (part.taper !== undefined) narrowTowardsBottom(position, normal, part.size[1], part.taper)
  if (appearance.texture)
    layTexture({ position, normal, uv }, REPEATS_PER_METRE[appearance.texture], appearance.grain)
  for (const attribute of [position, normal, uv]) attribute.needsUpdate = true
  geometry.computeBoundingBox()
  return geometry
}

function narrowTowardsBottom(
  position: Attribute,
  normal: Attribute,
  height: number,
  taper: number,
) {
  const slope = (1 - taper) / height
  for (let index = 0; index < position.count; index += 1) {
    const [x, y, z] = [position.getX(index), position.getY(index), position.getZ(index)]
    const scale = taper + (1 - taper) * Math.max(0, Math.min(1, y / height + 0.5))
    const nx = normal.getX(index) / scale
    const nz = normal.getZ(index) / scale
    const ny = normal.getY(index) - slope * (x * nx + z * nz)
    const length = Math.hypot(nx, ny, nz) || 1
    normal.setXYZ(index, nx / length, ny / length, nz / length)
    position.setXYZ(index, x * scale, y, z * scale)
  }
}

/** Lays the pattern on from the side that a face looks to, so that it is as large on a shelf as on a door. */
function layTexture(
  { position, normal, uv }: Record<'position' | 'normal' | 'uv', Attribute>,
  repeat: number,
  grain: FurnitureAppearance['grain'],
) {
  for (let index = 0; index < position.count; index += 1) {
    const [x, y, z] = [position.getX(index), position.getY(index), position.getZ(index)]
    const [nx, ny, nz] = [normal.getX(index), normal.getY(index), normal.getZ(index)].map(
      Math.abs,
    ) as [number, number, number]
    const isLevel = ny >= nx && ny >= nz
    const [u, v] = isLevel ? [z, x] : nx > nz ? [z, y] : [x, y]
    const isTurned = grain === 'horizontal' && ny < 0.5
    uv.setXY(index, (isTurned ? v : u) * repeat, (isTurned ? u : v) * repeat)
  }
}

interface BatchGeometry {
  index: unknown
  toNonIndexed(): this
  applyMatrix4(matrix: never): unknown
  computeBoundingBox(): void
  dispose(): void
}

interface BatchMesh<Geometry, Material> {
  geometry: Geometry
  material: Material
  matrix: unknown
  updateMatrix(): void
}

/** The meshes are used up: draw the answered batches in their place. */
export function batchFurnitureGeometry<Geometry extends BatchGeometry, Material>(
  meshes: readonly BatchMesh<Geometry, Material>[],
  mergeGeometries: (geometries: Geometry[], useGroups: false) => Geometry | null | undefined,
): { material: Material; geometry: Geometry }[] {
  const batches = new Map<Material, Geometry[]>()
  for (const mesh of meshes) {
    mesh.updateMatrix()
    const geometry = withoutIndex(mesh.geometry)
    geometry.applyMatrix4(mesh.matrix as never)
    batches.set(mesh.material, [...(batches.get(mesh.material) ?? []), geometry])
  }
  return Array.from(batches, ([material, geometries]) => {
    const [only] = geometries
    if (only && geometries.length === 1) return { material, geometry: only }
    const geometry = mergeGeometries(geometries, false)
    if (!geometry) throw new Error('Incompatible furniture geometry')
    for (const merged of geometries) merged.dispose()
    geometry.computeBoundingBox()
    return { material, geometry }
  })
}

function withoutIndex<Geometry extends BatchGeometry>(geometry: Geometry): Geometry {
  if (!geometry.index) return geometry
  const copy = geometry.toNonIndexed()
  geometry.dispose()
  return copy
}
