// Named views of the room, worked out anew from whatever shape it has now.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import { furnitureBottom } from '../../../core/furniture-shapes/index.ts'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import { pointInOrNearItem } from '../../../core/plan-items.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import {
  blocksCeilingLighting,
  ceilingAt,
  contourBounds,
  type ProjectRoom,
  roomHeight,
} from '../../../core/three-d-project/index.ts'
import type { PhotoCamera } from '../../../core/three-d-project/types.ts'
import { cross, dot, unit } from '../../../core/vectors.ts'
import type { CameraPreset } from '../scene-port.ts'
import { farEnoughBelow, generalClientView, tilted, withLamps } from './client-views.ts'
import { hidesFloor, isBehind, middleInside, NEAR_M } from './standing.ts'
import { EYE_HEIGHTS } from './walking.ts'

export interface Picture {
  /** Width by height. */
  aspect: number
  /** Whether the window around it is: the ceiling must not turn when a drawer opens beside the picture. */
  isUpright?: boolean
  /** For somebody who looks from the room's own floor and wants to see the lamps. */
  isForClient?: boolean
}

interface Wish extends Picture {
  room: ProjectRoom
  /** What the detail view shows; without it, the ceiling. */
  item?: ProjectItem | null | undefined
  /** Places of lamps and lines of light. */
  lamps?: readonly PlanPoint[]
}

const GENERAL_FOV = 44
/** From the room towards the camera: over its right front corner. */
const GENERAL_BACK: Point3 = { x: 0.65, y: 0.95, z: 1.05 }
const MARGIN = 1.08

/** Tall furniture moves the camera only where it would spoil the picture: a wardrobe at a wall does not. */
export function cameraPreset(preset: CameraPreset, wish: Wish): PhotoCamera {
  const { room } = wish
  const usual = cameraAmong([], preset, wish)
  const tallPieces = room.obstacles.filter(
    (item) =>
      furnitureBottom(item, ceilingAt(room, item)) <= 0 &&
      item.height > usual.position[1] &&
      // What is lower is taken out of the pictures of the ceiling.
      (preset === 'general' || blocksCeilingLighting(room, item)),
  )
  const hidden = itemsInTheWay(preset, usual, wish)
  const sight = { from: onPlan(usual.position), to: onPlan(usual.target) }
  const isSpoilt = tallPieces.some(
    (piece) =>
      !hidden.includes(piece) &&
      (pointInOrNearItem(sight.from, piece, NEAR_M) ||
        isBehind(sight.to, sight.from, piece) ||
        (preset === 'general' && hidesFloor(piece, sight, room))),
  )
  return isSpoilt ? cameraAmong(tallPieces, preset, wish) : usual
}

const onPlan = ([x, , z]: PhotoCamera['position']): PlanPoint => ({ x, z })

/** The tall pieces count as columns. */
function cameraAmong(
  tallPieces: readonly ProjectItem[],
  preset: CameraPreset,
  wish: Wish,
): PhotoCamera {
  const { item, aspect, isUpright = aspect < 1, lamps = [], isForClient = false } = wish
  const room = { ...wish.room, tallPieces }
  const bounds = contourBounds(room.contour)
  const height = roomHeight(room)
  const [width, depth] = [bounds.maxX - bounds.minX, bounds.maxZ - bounds.minZ]
  const span = Math.max(width, depth)
  const picture = { room, lamps, aspect }
  if (preset === 'ceiling') {
    const away = Math.min(0.18, 0.04 * span)
    // An upright phone shows a wide room lengthwise: across, half of its lamps would be beside the picture.
    const isLengthwise = isUpright && width > depth
    const back = isLengthwise ? { x: away, z: 0 } : { x: 0, z: away }
    return farEnoughBelow(lookUp({ fov: 70, eye: 0.08, back }, room, height), picture)
  }
  if (preset === 'detail' && item) return itemView(item, room)
  if (preset === 'detail') {
    const back = { x: 0, z: Math.min(0.35, 0.08 * span) }
    const below = lookUp({ fov: 58, eye: Math.max(0.12, 0.22 * height), back }, room, height)
    return isForClient ? withLamps(below, picture, 1) : below
  }
  return isForClient ? generalClientView(picture, height) : wholeRoom({ ...bounds, height }, aspect)
}

interface LookUp {
  fov: number
  /** Above the floor. */
  eye: number
  /** From the place below the picture's middle. */
  back: PlanPoint
}

/** Looks at the ceiling over the room's middle. */
function lookUp({ fov, eye, back }: LookUp, room: ProjectRoom, height: number): PhotoCamera {
  const at = ({ x, z }: PlanPoint): PhotoCamera => ({
    fov,
    position: [x + back.x, eye, z + back.z],
    target: [x, height - 0.03, z],
  })
  return at(middleInside(room, (place) => onPlan(tilted(at(place)).position)))
}

/**
 * Furniture to hide: from the floor a bed would cover the ceiling, and at a wall the camera may stand in a wardrobe.
 * Without a preset somebody has turned the camera there.
 */
export function itemsInTheWay(
  preset: CameraPreset | null,
  { position: [x, y, z] }: Pick<PhotoCamera, 'position'>,
  { room, item: shown }: Pick<Wish, 'room' | 'item'>,
): ProjectItem[] {
  const isOfCeiling =
    preset === 'ceiling' || (preset === 'detail' && !shown) || y < EYE_HEIGHTS.lowest
  return room.obstacles.filter((item) =>
    isOfCeiling
      ? !blocksCeilingLighting(room, item)
      : item.type !== 'box' && // It hangs from the ceiling.
        y < item.elevation + item.height &&
        pointInOrNearItem({ x, z }, item, NEAR_M),
  )
}

function itemView(item: ProjectItem, room: ProjectRoom): PhotoCamera {
  const { x, z, width, depth, height } = item
  const away = Math.max(1.4, 1.55 * Math.max(width, depth, height))
  const ceiling = ceilingAt(room, item)
  const bottom = furnitureBottom(item, ceiling)
  // From above a lower level of the ceiling nobody would see what hangs below it.
  const highest = bottom > 0 ? Math.min(ceiling, roomHeight(room)) : roomHeight(room)
  return {
    fov: 48,
    position: [x + away, Math.min(highest - 0.2, bottom + Math.max(0.85, 1.15 * height)), z + away],
    target: [x, Math.min(highest - 0.12, bottom + 0.55 * height), z],
  }
}

type Box = ReturnType<typeof contourBounds> & { height: number }

/** The camera comes as near as all eight corners of the room allow. */
function wholeRoom({ minX, maxX, minZ, maxZ, height }: Box, aspect: number): PhotoCamera {
  const target: Point3 = { x: (minX + maxX) / 2, y: height / 2, z: (minZ + maxZ) / 2 }
  const back = unit(GENERAL_BACK)
  const right = unit(cross({ x: 0, y: 1, z: 0 }, back))
  const up = unit(cross(back, right))
  const tanY = Math.tan((GENERAL_FOV / 2) * (Math.PI / 180))
  const corners = [minX, maxX].flatMap((x) =>
    [0, height].flatMap((y) => [minZ, maxZ].map((z): Point3 => ({ x, y, z }))),
  )
  const distances = corners.map((corner) => {
    const from = { x: corner.x - target.x, y: corner.y - target.y, z: corner.z - target.z }
    const aside = Math.max(
      Math.abs(dot(from, right)) / (tanY * aspect),
      Math.abs(dot(from, up)) / tanY,
    )
    return dot(from, back) + MARGIN * aside
  })
  const distance = Math.max(...distances)
  return {
    fov: GENERAL_FOV,
    position: [
      target.x + back.x * distance,
      target.y + back.y * distance,
      target.z + back.z * distance,
    ],
    target: [target.x, target.y, target.z],
  }
}
