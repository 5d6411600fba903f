// How a room point falls onto a photo: just as the scene's perspective camera draws it, so that
// points from here and lines of the renderer meet. The solvers ask thousands of times a click.

import type { Point3 } from '../catalog-model/types.ts'
import { clamp, rounded } from '../numbers.ts'
import { cross, dot, unit } from '../vectors.ts'
import type { NdcPoint, PhotoCamera, PhotoPoint } from './types.ts'

export const DEG2RAD = Math.PI / 180

/** What a phone's lenses show, and a little more. */
export const MIN_FOV = 20
export const MAX_FOV = 100

/** Looking this steeply, "up" no longer tells how the camera is held. */
const STEEP = 0.9999
const LEAST_DIVISOR = 0.001
const LEAST_VISIBLE_DEPTH = 0.000001

export interface View {
  position: Point3
  /** Of any length. */
  forward: Point3
  /** Vertical, degrees. */
  fov: number
  /** The photo's width over its height. */
  aspect: number
  /** Degrees. */
  roll?: number
}

interface ProjectedPoint extends NdcPoint {
  /** Metres along the view ray. */
  depth: number
  visible: boolean
}

/** Position x, y, z, yaw, pitch, field of view: what the solvers change. */
export type CameraParams = readonly [number, number, number, number, number, number]

/** Yaw 0 looks along z, a quarter turn along x; a positive pitch looks up. Radians. */
export function forwardFromAngles(yaw: number, pitch: number): Point3 {
  return {
    x: Math.sin(yaw) * Math.cos(pitch),
    y: Math.sin(pitch),
    z: Math.cos(yaw) * Math.cos(pitch),
  }
}

export function anglesFromForward(forward: Point3): { yaw: number; pitch: number } {
  const { x, y, z } = unit(forward)
  return { yaw: Math.atan2(x, z), pitch: Math.asin(clamp(y, -1, 1)) }
}

export function projectPoint(view: View, world: Point3): ProjectedPoint {
  return projector(view)(world)
}

/** `projectPoint` for many points of one camera. */
export function projector({ position, forward, fov, aspect, roll = 0 }: View) {
  const { ahead, right, up } = cameraAxes(forward, roll)
  const focal = 1 / Math.tan((fov * DEG2RAD) / 2)
  return (world: Point3): ProjectedPoint => {
    const offset = difference(world, position)
    const depth = dot(offset, ahead)
    // Near the camera's plane a point would fly off to infinity and throw a solver off its way.
    const divisor = Math.abs(depth) < LEAST_DIVISOR ? (depth < 0 ? -1 : 1) * LEAST_DIVISOR : depth
    return {
      x: (dot(offset, right) * focal) / (divisor * aspect),
      y: (dot(offset, up) * focal) / divisor,
      depth,
      visible: depth > LEAST_VISIBLE_DEPTH,
    }
  }
}

/** The up vector that makes a scene camera show what `projectPoint` computes. */
export function cameraUpFromForward(forward: Point3, roll = 0): Point3 {
  return cameraAxes(forward, roll).up
}

export function ndcFromPhotoPoint({ x, y }: PhotoPoint): NdcPoint {
  return { x: 2 * x - 1, y: 1 - 2 * y }
}

export function photoPointFromNdc({ x, y }: NdcPoint): PhotoPoint {
  return { x: (x + 1) / 2, y: (1 - y) / 2 }
}

function viewDirection({ position, target }: PhotoCamera): Point3 {
  return unit(difference(asPoint(target), asPoint(position)))
}

export function viewOf(camera: PhotoCamera, aspect: number): View {
  const { position, fov, roll = 0 } = camera
  return { position: asPoint(position), forward: viewDirection(camera), fov, aspect, roll }
}

export function paramsFromCamera(camera: PhotoCamera): CameraParams {
  const { yaw, pitch } = anglesFromForward(viewDirection(camera))
  return [...camera.position, yaw, pitch, camera.fov]
}

export function cameraFromParams(params: CameraParams, targetDistance: number): PhotoCamera {
  const [x, y, z, yaw, pitch, fov] = params
  const ahead = forwardFromAngles(yaw, pitch)
  const toMm = (metres: number) => rounded(metres, 3)
  return {
    position: [toMm(x), toMm(y), toMm(z)],
    target: [
      toMm(x + ahead.x * targetDistance),
      toMm(y + ahead.y * targetDistance),
      toMm(z + ahead.z * targetDistance),
    ],
    fov: rounded(clampFov(fov), 2),
  }
}

export function clampFov(fov: number): number {
  return clamp(fov, MIN_FOV, MAX_FOV)
}

function cameraAxes(forward: Point3, roll: number) {
  const ahead = unit(forward)
  const reference = Math.abs(ahead.y) > STEEP ? { x: 0, y: 0, z: 1 } : { x: 0, y: 1, z: 0 }
  const levelRight = unit(cross(ahead, reference))
  const levelUp = cross(levelRight, ahead)
  const cos = Math.cos(roll * DEG2RAD)
  const sin = Math.sin(roll * DEG2RAD)
  return {
    ahead,
    right: blend(levelRight, cos, levelUp, sin),
    up: blend(levelUp, cos, levelRight, -sin),
  }
}

function asPoint([x, y, z]: readonly [number, number, number]): Point3 {
  return { x, y, z }
}

function difference(a: Point3, b: Point3): Point3 {
  return { x: a.x - b.x, y: a.y - b.y, z: a.z - b.z }
}

function blend(a: Point3, ofA: number, b: Point3, ofB: number): Point3 {
  return { x: a.x * ofA + b.x * ofB, y: a.y * ofA + b.y * ofB, z: a.z * ofA + b.z * ofB }
}
