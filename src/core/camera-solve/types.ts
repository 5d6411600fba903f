// The camera of one room photo, and what is known about it before and after solving. Room points are
// metres with y up and the floor at 0.

import type { Point3 } from '../catalog-model/types.ts'
import type { PlanPoint, ReferencePoint } from '../room-spec/types.ts'

/** A share of the photo's width and height, from its top left corner. */
export interface PhotoPoint {
  x: number
  y: number
}

/** From −1 to 1 across the photo, y up, as the scene's renderer counts. */
export interface NdcPoint {
  x: number
  y: number
}

/** Stored with the photo's alignment. */
export interface PhotoCamera {
  position: [x: number, y: number, z: number]
  /** Any point on the view ray; the orbit camera turns about it. */
  target: [x: number, y: number, z: number]
  /** Vertical field of view, degrees. */
  fov: number
  /** Turn about the view ray, degrees; absent means 0. */
  roll?: number
}

/** A room point and where the employee found it on the photo. */
export interface Correspondence {
  world: Point3
  photo: PhotoPoint
}

/** A room point that can be picked from a list and then clicked on a photo. */
export interface PoolPoint extends ReferencePoint {
  /** The corner of the measured room that the point stands at. */
  vertexId?: string
  /** Of a corner of the room: its letter, or its number where nothing was measured. */
  letter?: string
}

/** The room as the photo's solver knows it. */
export interface RoomShape {
  contour: readonly PlanPoint[]
  height: number
}

/** Distances between clicks and projected points, as shares of the photo. */
export interface ReprojectionError {
  perPointError: number[]
  rmsError: number
}

export interface SolvedCamera extends ReprojectionError {
  camera: PhotoCamera
  /** The pass in which the fit stopped. */
  iterations: number
  converged: boolean
  anyBehindCamera: boolean
}

/** What a solve that starts from the phone's sensors says besides. */
export interface SensorVerdict {
  /** Whether the sensors' angles were kept, or everything was solved freely. */
  mode: 'known' | 'free'
  controlError: ReprojectionError | null
  outsideRoom: boolean
  needsMorePoints: boolean
  /** The sensors' angles did not match the photo. */
  sensorFallback?: boolean
}

/** A Russian sentence for the employee; nothing was solved. */
interface SolveRefusal {
  error: string
  camera?: undefined
  needsMorePoints?: boolean
  mode?: 'free'
}

/** An error may also stand beside a camera that is not good enough. */
export type CameraSolveResult =
  (SolvedCamera & Partial<SensorVerdict> & { error?: string }) | SolveRefusal

/** What the phone's sensors and the route of a guided capture tell about a photo. */
export interface CaptureHints {
  /** Degrees. */
  fov: number
  /** Radians above the horizontal. */
  pitch: number
  /** Degrees. */
  roll: number
  /** Where the employee was asked to stand; absent when there is no such place in the room. */
  seedCamera?: PhotoCamera
  /** The points to click first. */
  targetIds: string[]
}
