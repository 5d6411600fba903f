// The measured room as flat faces and boxes, without rendering objects. Lengths are metres, y up.

import type { ObstacleType, OpeningType, PlanPoint, RoomSpec } from '../../core/room-spec/index.ts'

interface Primitive<Tag extends string> {
  layer: 'architecture'
  tag: Tag
  id: string
}

/** An upright rectangle over the line from `a` to `b`. */
interface Upright {
  a: PlanPoint
  b: PlanPoint
  y0: number
  y1: number
  /** Towards the side that it is seen from. */
  inward: PlanPoint | null
}

interface FloorFace extends Primitive<'floor'> {
  y: number
  polygon: PlanPoint[]
}

/** All faces of one wall have one id. */
export interface WallFace extends Primitive<'wall'>, Upright {
  wallId: string
}

interface CeilingFace extends Primitive<'ceiling'> {
  zoneId: string
  y: number
  polygon: PlanPoint[]
}

/** Where two ceiling levels meet inside the room. */
interface StepFace extends Primitive<'step'>, Upright {
  zoneId: string
}

export interface OpeningFace extends Primitive<'opening'>, Upright {
  openingId: string
  type: OpeningType
  wallId: string
}

export interface ObstacleBox extends Primitive<'obstacle'> {
  obstacleId: string
  type: ObstacleType
  corners: PlanPoint[]
  y0: number
  y1: number
}

export interface RoomScene {
  schemaVersion: 1
  /** Null in a description that was made by hand. */
  fingerprint: string | null
  bounds?: RoomSpec['bounds']
  floor: FloorFace
  wallFaces: WallFace[]
  ceilings: CeilingFace[]
  steps: StepFace[]
  openings: OpeningFace[]
  obstacles: ObstacleBox[]
}

export type RoomPrimitive =
  FloorFace | WallFace | CeilingFace | StepFace | OpeningFace | ObstacleBox
