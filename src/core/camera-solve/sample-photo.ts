// For this folder's tests: a measured room and photos of it by a plain pinhole camera, which turns the
// room about itself step by step and so shares nothing with the rules under test.

import type { Point3 } from '../catalog-model/types.ts'
import { referencePointPool } from './reference-points.ts'
import type { Correspondence, PhotoCamera } from './types.ts'

export const ROOM = {
  contour: [
    { x: 0, z: 0 },
    { x: 5, z: 0 },
    { x: 5, z: 4 },
    { x: 0, z: 4 },
  ],
  height: 2.7,
}

const opening = { offset: 2, width: 1.2, height: 1.2, sill: 0.9 }

/** All points by their ids. The openings have short ids here, so theirs read "opening-window-tl". */
export const POINTS = new Map(
  referencePointPool({
    ...ROOM,
    openings: [
      { ...opening, id: 'window', type: 'window', wallIndex: 1 },
      { ...opening, id: 'door', type: 'door', wallIndex: 2, height: 2.05, sill: 0 },
    ],
  }).map((point) => [point.id, point]),
)

export interface Shot {
  at: [x: number, y: number, z: number]
  yawDeg: number
  pitchDeg: number
  rollDeg?: number
  /** Vertical. */
  fovDeg: number
  widthPx: number
  heightPx: number
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

/** Pixels from the top left corner; null behind the camera. */
export function pixelOf(shot: Shot, point: Point3): { x: number; y: number } | null {
  const [yaw, pitch, roll] = [shot.yawDeg, shot.pitchDeg, shot.rollDeg ?? 0].map(radians) as [
    number,
    number,
    number,
  ]
  const [x, y, z] = [point.x - shot.at[0], point.y - shot.at[1], point.z - shot.at[2]]
  const left = x * Math.cos(yaw) - z * Math.sin(yaw)
  const ahead = x * Math.sin(yaw) + z * Math.cos(yaw)
  const depth = ahead * Math.cos(pitch) + y * Math.sin(pitch)
  const above = y * Math.cos(pitch) - ahead * Math.sin(pitch)
  if (depth <= 0) return null
  const pixels = shot.heightPx / 2 / Math.tan(radians(shot.fovDeg) / 2) / depth
  return {
    x: shot.widthPx / 2 + pixels * (above * Math.sin(roll) - left * Math.cos(roll)),
    y: shot.heightPx / 2 - pixels * (above * Math.cos(roll) + left * Math.sin(roll)),
  }
}

/** Ids of all points that the photo shows. */
export function seenIn(shot: Shot): string[] {
  return [...POINTS].flatMap(([id, point]) => {
    const { x, y } = pixelOf(shot, point) ?? { x: -1, y: -1 }
    return x >= 0 && x <= shot.widthPx && y >= 0 && y <= shot.heightPx ? [id] : []
  })
}

/** Clicks on the photo as it is shown, exact or on the nearest whole pixel. */
export function clicksOn(shot: Shot, ids: readonly string[], isExact = true): Correspondence[] {
  return ids.map((id) => {
    const point = POINTS.get(id)
    const pixel = point && pixelOf(shot, point)
    if (!pixel) throw new Error(`${id} is not in the photo`)
    const place = isExact ? pixel : { x: Math.round(pixel.x), y: Math.round(pixel.y) }
    const photo = { x: place.x / shot.widthPx, y: place.y / shot.heightPx }
    return { world: { x: point.x, y: point.y, z: point.z }, photo }
  })
}

/** The same camera as the solvers answer it, seen by the pinhole camera. */
export function shotBy(camera: PhotoCamera, photo: Shot): Shot {
  const [x, y, z] = camera.target.map((value, axis) => value - (camera.position[axis] ?? 0)) as [
    number,
    number,
    number,
  ]
  const degrees = (angle: number) => (angle * 180) / Math.PI
  return {
    ...photo,
    at: camera.position,
    yawDeg: degrees(Math.atan2(x, z)),
    pitchDeg: degrees(Math.atan2(y, Math.hypot(x, z))),
    rollDeg: camera.roll ?? 0,
    fovDeg: camera.fov,
  }
}
