// A ceiling design, the layer over a measured room that client and service check alike, and what is
// worked out of the room once to check it against.

import type { CatalogModel, Point3 } from '../catalog-model/types.ts'
import type { FurnitureItem } from '../furniture-shapes/types.ts'
import type { PlanPoint, RoomSpec, SpecWall } from '../room-spec/types.ts'
import type { Scheme } from './light-schemes.ts'

export type { Scheme }

export type Finish = 'matte' | 'satin' | 'glossy'

export interface SpotFixture extends PlanPoint {
  id: string
  name: string
  type: 'spot'
}

export interface LineFixture extends PlanPoint {
  id: string
  name: string
  type: 'line' | 'track'
  /** Degrees about the vertical. */
  angle: number
  length: number
}

export type Fixture = SpotFixture | LineFixture

/** A catalogue model in the room; its mount point sits at `position`. */
export interface CatalogPlacement {
  id: string
  modelId: string
  modelVersion: string
  position: Point3
  /** Degrees. */
  rotationY: number
  scale: Point3
}

/** Members stand in this order in every stored design. */
export interface CeilingDesign {
  version: 1
  finish: Finish
  /** "#rrggbb", lower case. */
  color: string
  /** From the existing ceiling down to the new canvas, in metres. */
  drop: number
  scheme: Scheme
  spotCount: number
  /** 1 is normal. */
  brightness: number
  /** Kelvin. */
  temperature: number
  day: boolean
  items: Fixture[]
  edge?: 'shadow'
  /** Absent: as the 3D project has it. */
  windowCovering?: 'none' | 'roller'
  placements?: CatalogPlacement[]
}

export interface PlacementLevel {
  id: string
  height: number
  polygons: PlanPoint[][]
}

/** What keeps lamps away at the ceiling. */
export interface CeilingBlocker {
  id: string
  type: string
  attach?: 'floor' | 'ceiling'
  height: number
  ceiling: number
  corners: PlanPoint[]
}

export interface WallPiece {
  a: PlanPoint
  b: PlanPoint
}

interface PlacementWall extends Omit<SpecWall, 'segments'> {
  /** One for a straight wall, several for an arc. */
  segments: WallPiece[]
}

/** Made once for each room and view; never changes. */
export interface RoomPlacementContext {
  outline: PlanPoint[]
  levels: PlacementLevel[]
  steps: WallPiece[]
  blockers: CeilingBlocker[]
  spec: RoomSpec
  sceneObstacles: FurnitureItem[]
  placementWalls: PlacementWall[]
  catalog: CatalogModel[]
  bounds: RoomSpec['bounds']
  /** With the lowest existing ceiling above each. */
  openings: { id: string; top: number; ceiling: number; wallLabel: string }[]
  inside(point: PlanPoint): boolean
  wallDistance(point: PlanPoint): number
  stepDistance(point: PlanPoint): number
  obstacleDistance(point: PlanPoint): number
  fits(point: PlanPoint): boolean
  segmentFits(a: PlanPoint, b: PlanPoint): boolean
  footprintInside(corners: readonly PlanPoint[]): boolean
  ceilingAt(point: PlanPoint): number
  lowestCeilingOver(corners: readonly PlanPoint[]): number
}
