// Where a photo of a room was taken from, as well as it can be told: the employee has matched it to the
// room, the phone's sensors and route know it, or its hint says what it shows.

import {
  cameraUpFromForward,
  captureCameraHints,
  ndcFromPhotoPoint,
} from '../../../src/core/camera-solve/index.ts'
import type { Point3 } from '../../../src/core/catalog-model/types.ts'
import type { AnalysisPlan, PlanWall } from '../../../src/core/furniture-plan/index.ts'
import { viewWalls } from '../../../src/core/furniture-plan/views.ts'
import { pointInPolygon } from '../../../src/core/plan-items.ts'
import { dist, lerp } from '../../../src/core/room-spec/polygons.ts'
import type { PlanPoint, RoomSpec } from '../../../src/core/room-spec/types.ts'
import type {
  PhotoAlignment,
  PhotoCamera,
  PhotoPoint,
  PhotoView,
  ReferencePhoto,
} from '../../../src/core/three-d-project/types.ts'

const EYE_M = 1.5
/** Upright opening angle of a phone that is held across. */
const USUAL_FOV = 52
const [NARROWEST_FOV, WIDEST_FOV] = [38, 78]
const BACK_TO_THE_WALL_M = 0.3
const STEP_M = 0.1
const FARTHEST_M = 12

export interface AnalysedRoom {
  plan: AnalysisPlan
  roomSpec?: RoomSpec | undefined
  photoAlignments: readonly PhotoAlignment[]
}

export interface RoomView {
  position: Point3
  /** Through the middle of the photo, one metre long. */
  ahead: Point3
  /** From the eye through a point of the photo, one metre ahead. */
  rayAt(point: PhotoPoint): Point3
  /** How wide the photo is, one metre ahead. */
  widthAhead: number
  /** Nobody has matched the photo to the room. */
  isGuessed: boolean
}

export function viewOfPhoto(
  photo: ReferencePhoto,
  { aspect, floorTop }: { aspect: number; floorTop: number | null },
  room: AnalysedRoom,
): RoomView {
  const matched = room.photoAlignments.find(
    ({ sourceFilename }) => sourceFilename === photo.filename,
  )
  const { plan, roomSpec } = room
  const known =
    matched?.camera ??
    captureCameraHints(photo.capture, { roomSpec, contour: plan.polygon, height: plan.height })
      ?.seedCamera
  if (known) return roomView(known, aspect, matched === undefined)
  const place = placeOfView(photo.view ?? null, plan)
  const fov = fovFromFloor(place, floorTop)
  const camera: PhotoCamera = {
    position: [place.stand.x, EYE_M, place.stand.z],
    target: [place.target.x, EYE_M, place.target.z],
    fov,
  }
  return roomView(camera, aspect, true)
}

interface Place {
  stand: PlanPoint
  target: PlanPoint
}

function placeOfView(view: PhotoView | null, plan: AnalysisPlan): Place {
  const corner = view?.kind === 'corner' && plan.vertices.find(({ label }) => label === view.at)
  if (corner) return placeInCorner(corner, plan)
  const named = view?.kind === 'wall' ? viewWalls(view, plan) : null
  // Without a hint most photos show what is widest.
  const widest = [...plan.walls].sort((one, other) => other.length - one.length).slice(0, 1)
  return placeOpposite(named ?? widest, plan)
}

/** A step out of the corner, towards the farthest other one. */
function placeInCorner(corner: PlanPoint, { vertices }: AnalysisPlan): Place {
  const [target = corner] = [...vertices].sort(
    (one, other) => dist(other, corner) - dist(one, corner),
  )
  const step = BACK_TO_THE_WALL_M / (dist(corner, target) || 1)
  return { stand: lerp(corner, target, step), target }
}

/** Opposite the walls, as far from them as the room allows. */
function placeOpposite(walls: readonly PlanWall[], { polygon }: AnalysisPlan): Place {
  const [first, last] = [walls[0], walls.at(-1)]
  if (!first || !last) return { stand: { x: 0, z: 0 }, target: { x: 0, z: 1 } }
  const target = lerp(first.from, last.to, 0.5)
  const [x, z] = [
    sumOf(walls.map((wall) => wall.inward.x)),
    sumOf(walls.map((wall) => wall.inward.z)),
  ]
  const length = Math.hypot(x, z) || 1
  const at = (metres: number) => ({
    x: target.x + (x / length) * metres,
    z: target.z + (z / length) * metres,
  })
  let away = 2 * STEP_M
  while (away < FARTHEST_M && pointInPolygon(at(away + BACK_TO_THE_WALL_M), polygon)) away += STEP_M
  return { stand: at(away), target }
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0)

/** The farther up the floor ends, the wider the lens: the wall's distance is known. */
function fovFromFloor({ stand, target }: Place, floorTop: number | null): number {
  const below = floorTop === null ? 0 : 2 * floorTop - 1
  if (below <= 0) return USUAL_FOV
  const fov = (2 * Math.atan(EYE_M / (dist(stand, target) * below)) * 180) / Math.PI
  return Math.min(WIDEST_FOV, Math.max(NARROWEST_FOV, fov))
}

export function roomView(camera: PhotoCamera, aspect: number, isGuessed: boolean): RoomView {
  const [position, target] = [camera.position, camera.target].map(([x, y, z]) => ({ x, y, z })) as [
    Point3,
    Point3,
  ]
  const away = Math.hypot(target.x - position.x, target.y - position.y, target.z - position.z) || 1
  const ahead = {
    x: (target.x - position.x) / away,
    y: (target.y - position.y) / away,
    z: (target.z - position.z) / away,
  }
  const up = cameraUpFromForward(ahead, camera.roll)
  const right = {
    x: ahead.y * up.z - ahead.z * up.y,
    y: ahead.z * up.x - ahead.x * up.z,
    z: ahead.x * up.y - ahead.y * up.x,
  }
  const half = Math.tan((camera.fov * Math.PI) / 360)
  return {
    position,
    ahead,
    rayAt(point) {
      const { x, y } = ndcFromPhotoPoint(point)
      const along = (axis: 'x' | 'y' | 'z') =>
        ahead[axis] + right[axis] * x * half * aspect + up[axis] * y * half
      return { x: along('x'), y: along('y'), z: along('z') }
    },
    widthAhead: 2 * half * aspect,
    isGuessed,
  }
}
