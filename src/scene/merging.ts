// What is hidden together is drawn together: meshes that only their places tell apart become one, for
// each draw call costs a phone more than the triangles in it.

import { type BufferGeometry, type Material, Mesh, type Object3D } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'

type SimpleMesh = Mesh<BufferGeometry, Material>

/**
 * Merges the direct meshes of `parent` that share material, shadows and the named marks of their user
 * data. The new mesh keeps these marks, and of the others those that all of its parts have in common.
 */
export function mergeMeshes(
  parent: Object3D,
  marks: readonly string[] = ['tag', 'wallId', 'detailRole', 'passClass'],
): void {
  const alike = new Map<string, SimpleMesh[]>()
  for (const child of parent.children) {
    if (!isSimple(child)) continue
    const key = keyOf(child, marks)
    alike.set(key, [...(alike.get(key) ?? []), child])
  }
  for (const meshes of alike.values()) {
    const merged = meshes.length > 1 && joined(meshes)
    if (!merged) continue
    parent.remove(...meshes)
    parent.add(merged)
  }
}

const isSimple = (node: Object3D): node is SimpleMesh =>
  node instanceof Mesh && !Array.isArray(node.material) && node.children.length === 0

function keyOf(mesh: SimpleMesh, marks: readonly string[]): string {
  const { geometry, material, castShadow, receiveShadow, renderOrder, visible, userData } = mesh
  return JSON.stringify([
    ...[material.uuid, castShadow, receiveShadow, renderOrder, visible],
    // Only geometries with the same attributes can be joined.
    ...[Object.keys(geometry.attributes).sort(), geometry.index !== null],
    marks.map((mark) => userData[mark] ?? null),
  ])
}

function joined(meshes: readonly SimpleMesh[]): SimpleMesh | null {
  const [first] = meshes
  if (!first) return null
  const placed = meshes.map((mesh) => {
    mesh.updateMatrix()
    return mesh.geometry.clone().applyMatrix4(mesh.matrix)
  })
  const geometry = mergeGeometries(placed, false)
  if (!geometry) return null
  const merged = new Mesh(geometry, first.material)
  merged.name = first.name
  merged.castShadow = first.castShadow
  merged.receiveShadow = first.receiveShadow
  merged.renderOrder = first.renderOrder
  merged.visible = first.visible
  merged.userData = commonMarks(meshes)
  for (const { geometry: own } of meshes) own.dispose()
  return merged
}

const commonMarks = ([first, ...others]: readonly SimpleMesh[]) =>
  Object.fromEntries(
    Object.entries(first?.userData ?? {}).filter(([mark, value]) =>
      others.every(({ userData }) => userData[mark] === value),
    ),
  )
