// The described room as meshes, one for each face. Layer, tag and ids reach the meshes' user data, by
// which the pages hide a wall or lay a picture on the floor.

import type { BufferGeometry, Group, Material } from 'three'
import type { RoomSpec } from '../../core/room-spec/index.ts'
import type { Library } from '../library.ts'
import { describeRoomScene, type SceneOptions } from './describe.ts'
import { boxFromCorners, horizontalGeometry, quadGeometry } from './geometry.ts'
import type { RoomPrimitive, RoomScene, WallFace } from './types.ts'

export const DEFAULT_COLORS = {
  floor: '#b89b78',
  wall: '#f1eee7',
  ceiling: '#fafafa',
  step: '#f4f2ec',
  door: '#8a6a4f',
  glass: '#dcefff',
  obstacle: '#d9d4c8',
}

type MaterialKey = keyof typeof DEFAULT_COLORS
export type RoomMaterials = Record<MaterialKey, Material>

/**
 * Keys left out here, such as `wall`, keep the common roughness of 0.85.
 */
const SURFACES: Partial<Record<MaterialKey, object>> = {
  floor: { roughness: 0.7 },
  ceiling: { roughness: 0.9 },
  door: { roughness: 0.6 },
  glass: { roughness: 0.05, transparent: true, opacity: 0.25 },
}

export interface BuildOptions {
  materials?: Partial<RoomMaterials>
  /** The tags to build; all of them when not given. */
  include?: readonly RoomPrimitive['tag'][] | null
  wallThickness?: number
}

export function defaultRoomMaterials(lib: Library): RoomMaterials {
  const entries = Object.entries(DEFAULT_COLORS).map(([key, color]) => {
    const surface = SURFACES[key as MaterialKey]
    const side = lib.DoubleSide
    // `surface` is spread last so that its roughness wins over 0.85: the floor gets 0.7. For a key
    // without an entry it is undefined, and spreading that adds nothing.
    return [key, new lib.MeshStandardMaterial({ color, roughness: 0.85, side, ...surface })]
  })
  return Object.fromEntries(entries) as RoomMaterials
}

/** The floor is drawn first, and right after it what lies on the floor alone; all else follows from 0 on. */
export const FLOOR_ORDER = -2

/**
 * One options object serves both steps: the description reads the arc step, the meshes read
 * materials, tags and wall thickness.
 */
export const buildRoomGroup = (
  lib: Library,
  spec: RoomSpec,
  options: SceneOptions & BuildOptions = {},
): Group => buildThreeRoom(lib, describeRoomScene(spec, options), options)

export function buildThreeRoom(
  lib: Library,
  scene: RoomScene,
  { materials: replaced = {}, include, wallThickness = 0 }: BuildOptions = {},
): Group {
  // Given materials win key by key. All meshes of one key share one material, so recolouring the
  // material of one wall recolours the others of this room too.
  const materials = { ...defaultRoomMaterials(lib), ...replaced }
  const room = new lib.Group()
  room.name = 'room'
  room.userData = { layer: 'architecture', fingerprint: scene.fingerprint }

  function add(primitive: RoomPrimitive, geometry: BufferGeometry, material: Material) {
    const mesh = new lib.Mesh(geometry, material)
    mesh.name = primitive.id
    mesh.userData = marksOf(primitive)
    mesh.receiveShadow = true
    mesh.castShadow = primitive.tag === 'obstacle'
    if (primitive.tag === 'floor') mesh.renderOrder = FLOOR_ORDER
    room.add(mesh)
  }

  const { floor, wallFaces, ceilings, steps, openings, obstacles } = scene
  // The children of the group keep this order, floor first, unless `include` leaves a tag out.
  const all = [floor, ...wallFaces, ...ceilings, ...steps, ...openings, ...obstacles]
  for (const primitive of all) {
    // Null or undefined lets every tag through, but an empty list builds nothing.
    if (include && !include.includes(primitive.tag)) continue
    add(primitive, geometryOf(lib, primitive, wallThickness), materials[materialOf(primitive)])
  }
  return room
}

/**
 * Every tag except `opening` is itself a material key, so it can be returned as it is. An opening
 * of any type other than `door` becomes glass.
 */
function materialOf(primitive: RoomPrimitive): MaterialKey {
  if (primitive.tag !== 'opening') return primitive.tag
  return primitive.type === 'door' ? 'door' : 'glass'
}

function geometryOf(lib: Library, primitive: RoomPrimitive, wallThickness: number) {
  switch (primitive.tag) {
    case 'floor':
    case 'ceiling':
      return horizontalGeometry(lib, primitive.polygon, primitive.y, primitive.tag === 'floor')
    case 'obstacle':
      return boxFromCorners(lib, primitive.corners, primitive.y0, primitive.y1)
    case 'wall':
      return wallGeometry(lib, primitive, wallThickness)
    // Steps and openings stay flat on their line even when the walls are thick.
    default: {
      const { a, b, y0, y1, inward } = primitive
      return quadGeometry(lib, a, b, y0, y1, inward)
    }
  }
}

/** The contour runs through the middle of a thick wall. */
function wallGeometry(lib: Library, { a, b, y0, y1, inward }: WallFace, thickness: number) {
  const length = Math.hypot(b.x - a.x, b.z - a.z)
  // A wall without thickness needs only the one rectangle that looks inward. A face without length
  // has no direction, and the division below would fail on it.
  if (thickness <= 0 || length <= 1e-7) return quadGeometry(lib, a, b, y0, y1, inward)
  // Half the thickness is divided by the length here, so that the unnormalised direction can be
  // used below. A wall from (0, 0) to (0.5, 0) with thickness 0.09 gives half = 0.09, x = 0 and z
  // = 0.5 * 0.09 = 0.045, so its corners lie at z = 0.045 and z = -0.045.
  const half = thickness / 2 / length
  const x = -(b.z - a.z) * half
  const z = (b.x - a.x) * half
  const corners = [
    { x: a.x + x, z: a.z + z },
    { x: b.x + x, z: b.z + z },
    { x: b.x - x, z: b.z - z },
    { x: a.x - x, z: a.z - z },
  ]
  // `inward` is not needed here, because the box turns each face away from its own centre.
  return boxFromCorners(lib, corners, y0, y1)
}

function marksOf(primitive: RoomPrimitive): Record<string, unknown> {
  const { layer, tag, id } = primitive
  switch (primitive.tag) {
    case 'floor':
      return { layer, tag, id }
    case 'wall':
      return { layer, tag, id, wallId: primitive.wallId }
    case 'obstacle':
      return { layer, tag, id, obstacleId: primitive.obstacleId, type: primitive.type }
    case 'opening': {
      const { openingId, type, wallId } = primitive
      return { layer, tag, id, openingId, type, wallId }
    }
    // Ceilings and steps are what remains, and both have a `zoneId`. A new tag without one fails
    // to compile here.
    default:
      return { layer, tag, id, zoneId: primitive.zoneId }
  }
}
