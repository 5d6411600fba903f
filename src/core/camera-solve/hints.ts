// What a photo of a guided capture tells about its camera. Without believable sensor values there are
// no hints at all, and the employee clicks more points instead.

import { pointInPolygon } from '../plan-items.ts'
import { lerp } from '../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecVertex } from '../room-spec/types.ts'
import { fieldsOf, isNumber, listOf } from '../unknown-values.ts'
import { DEG2RAD, forwardFromAngles, MAX_FOV, MIN_FOV } from './projection.ts'
import { referenceTargetForVertex } from './reference-points.ts'
import type { CaptureHints, PhotoCamera, RoomShape } from './types.ts'

const STEEPEST = 85
const FROM_CORNER = 0.35
const DIRECTIONS = 16
const EYE_HEIGHT = 1.5
const FROM_FLOOR_AND_CEILING = 0.2
const TARGET_DISTANCE = 4

export interface CapturedRoom extends RoomShape {
  roomSpec?: Pick<RoomSpec, 'vertices'> | null | undefined
}

export function captureCameraHints(capture: unknown, room: CapturedRoom): CaptureHints | null {
  const angles = sensorAngles(fieldsOf(capture).camera)
  if (!angles) return null
  const { fov, elevation, roll } = angles
  const { standAtVertexId, aimAtVertexId, wallVertexIds, expectedVisibleVertexIds } = fieldsOf(
    fieldsOf(capture).target,
  )
  const vertex = (vertexId: unknown) => room.roomSpec?.vertices.find(({ id }) => id === vertexId)
  const stand = vertex(standAtVertexId)
  // Two clicks alone often fit a second place in the room: the way somebody looked decides between them.
  const aim = vertex(aimAtVertexId) ?? middleOf(listOf(wallVertexIds).map(vertex))
  const pitch = elevation * DEG2RAD
  const view = stand && aim ? viewFromCorner(stand, aim, pitch, room) : null
  return {
    fov,
    pitch,
    roll,
    ...(view && { seedCamera: { ...view, fov, roll } }),
    targetIds: listOf(expectedVisibleVertexIds).flatMap(
      (id) => referenceTargetForVertex(id, room.roomSpec, room.contour) ?? [],
    ),
  }
}

function sensorAngles(camera: unknown) {
  const { fovYDeg: fov, elevationDeg: elevation, rollDeg: roll } = fieldsOf(camera)
  if (!isNumber(fov) || !isNumber(elevation) || !isNumber(roll)) return null
  const areBelievable =
    fov >= MIN_FOV && fov <= MAX_FOV && Math.abs(elevation) < STEEPEST && Math.abs(roll) <= 180
  return areBelievable ? { fov, elevation, roll } : null
}

/** Null: a corner of the wall is unknown. */
function middleOf(corners: readonly (SpecVertex | undefined)[]): PlanPoint | null {
  const [first, last] = [corners[0], corners.at(-1)]
  if (!first || !last || first === last) return null
  return lerp(first, last, 0.5)
}

/** A step away from the corner towards the other one, or beside that line where a wall is in the way. */
function viewFromCorner(
  stand: SpecVertex,
  aim: PlanPoint,
  pitch: number,
  { contour, height }: RoomShape,
): Pick<PhotoCamera, 'position' | 'target'> | null {
  const yaw = Math.atan2(aim.x - stand.x, aim.z - stand.z)
  const places = Array.from({ length: DIRECTIONS }, (_, index): PlanPoint => {
    const direction = yaw + (index * 2 * Math.PI) / DIRECTIONS
    return {
      x: stand.x + FROM_CORNER * Math.sin(direction),
      z: stand.z + FROM_CORNER * Math.cos(direction),
    }
  })
  const place = places.find((point) => pointInPolygon(point, [...contour]))
  if (!place) return null
  const y = Math.max(FROM_FLOOR_AND_CEILING, Math.min(height - FROM_FLOOR_AND_CEILING, EYE_HEIGHT))
  const ahead = forwardFromAngles(yaw, pitch)
  return {
    position: [place.x, y, place.z],
    target: [
      place.x + ahead.x * TARGET_DISTANCE,
      y + ahead.y * TARGET_DISTANCE,
      place.z + ahead.z * TARGET_DISTANCE,
    ],
  }
}
