// A piece of furniture as meshes, the same in every scene: one mesh for each of its materials.

import {
  BoxGeometry,
  type BufferGeometry,
  CustomBlending,
  GreaterDepth,
  Group,
  type Material,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  OneFactor,
  OneMinusSrcAlphaFactor,
  PlaneGeometry,
  ZeroFactor,
} from 'three'
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import {
  batchFurnitureGeometry,
  describeFurniture,
  type FurnitureAppearance,
  type FurnitureItem,
  type FurniturePart,
  finishFurnitureGeometry,
  furniturePartAppearance,
} from '../core/furniture-shapes/index.ts'
import { litMaterial } from './lit-material.ts'
import { FLOOR_ORDER } from './room-scene/index.ts'
import { shadePads } from './room-shading/index.ts'
import { padPicture, woodPicture } from './surfaces.ts'

/** A smaller bevel can't be seen. */
const SMALLEST_BEVEL_M = 0.002

/** `ceiling`: height of the stretched ceiling over the item, above the floor. */
export function buildFurniture(
  item: FurnitureItem & { color?: string; topColor?: string },
  { ceiling }: { ceiling: number },
): Group {
  const group = new Group()
  group.position.set(item.x, 0, item.z)
  group.rotation.y = MathUtils.degToRad(item.rotationY ?? 0)
  const materialFor = createMaterials()
  const parts = describeFurniture(item, { ceiling }).map((part) => {
    const appearance = furniturePartAppearance(item, part)
    return partMesh(part, appearance, materialFor(appearance))
  })
  for (const { material, geometry } of batchFurnitureGeometry(parts, mergeGeometries)) {
    const mesh = new Mesh(geometry, material)
    mesh.castShadow = !material.transparent
    mesh.receiveShadow = true
    group.add(mesh)
  }
  return group
}

/** Furniture with the soft shadow under it: without one it seems to float. */
export function buildStandingFurniture(...wish: Parameters<typeof buildFurniture>): Group {
  const group = buildFurniture(...wish)
  const [item] = wish
  for (const { y, width, depth } of shadePads([item])) {
    const pad = new Mesh(new PlaneGeometry(width, depth), padMaterial())
    pad.position.y = -y
    pad.rotation.x = -Math.PI / 2
    pad.userData.overlay = true
    pad.renderOrder = FLOOR_ORDER + 1
    pad.raycast = () => {} // Whoever points at a shadow means what lies under it.
    group.add(pad)
  }
  return group
}

/**
 * The shadow lies under the floor, right after which it is drawn, and darkens only what covers it: beside a wall that
 * is hidden for the view it ends where the floor does.
 */
const padMaterial = () =>
  new MeshBasicMaterial({
    color: '#000000',
    alphaMap: padPicture(),
    opacity: 0.5,
    toneMapped: false,
    depthWrite: false,
    depthFunc: GreaterDepth,
    blending: CustomBlending,
    blendSrc: ZeroFactor,
    blendDst: OneMinusSrcAlphaFactor,
    blendSrcAlpha: ZeroFactor,
    blendDstAlpha: OneFactor,
  })

function partMesh(part: FurniturePart, appearance: FurnitureAppearance, material: Material) {
  const { radius, segments } = appearance
  const geometry =
    radius > SMALLEST_BEVEL_M
      ? new RoundedBoxGeometry(...part.size, segments, radius)
      : new BoxGeometry(...part.size)
  const mesh = new Mesh<BufferGeometry, Material>(
    finishFurnitureGeometry(geometry, part, appearance),
    material,
  )
  mesh.position.set(...part.at)
  mesh.rotation.x = part.tilt ?? 0
  return mesh
}

/**
 * Parts of one piece that look alike share a material. Cloth goes without its relief: no screen shows one so faint, and
 * each surface of the room would have to read it.
 */
function createMaterials() {
  const made = new Map<string, Material>()
  return ({
    radius,
    segments,
    grain,
    texture,
    bumpScale,
    ...surface
  }: FurnitureAppearance): Material => {
    const key = JSON.stringify([surface, texture])
    const known = made.get(key)
    if (known) return known
    const material = litMaterial({
      ...surface,
      ...(texture === 'wood' && { map: woodPicture() }),
    })
    made.set(key, material)
    return material
  }
}
