// A room's stored features (whole millimetres, as in the estimate) and its 3D description (metres,
// y up, floor at 0).

import type { CutoutShape } from '../measurement-plan/types.ts'

export type FeatureOrigin = 'manual' | 'device' | 'scan'

export type ZonePoint = { vertexId: string } | { id: string; xMm: number; yMm: number }

export interface CeilingZone {
  id: string
  heightMm: number
  boundary: ZonePoint[]
  origin: FeatureOrigin
  confirmed: boolean
}

export type OpeningType = 'door' | 'window' | 'glass_door' | 'glass_door_balcony'

export interface RoomOpening {
  id: string
  type: OpeningType
  /** Start vertex of the wall. */
  wallId: string
  centered?: true
  fromVertexId?: string
  offsetMm?: number
  widthMm: number
  heightMm: number
  sillMm: number
  origin: FeatureOrigin
  confirmed: boolean
  note?: string
}

export type ObstacleType = 'box' | 'column' | 'wardrobe'

export interface RoomObstacle {
  id: string
  type: ObstacleType
  attach: 'floor' | 'ceiling'
  xMm: number
  yMm: number
  widthMm: number
  depthMm: number
  heightMm: number
  rotationDeg: number
  origin: FeatureOrigin
  confirmed: boolean
}

export interface RoomFeatures {
  ceilingZones: CeilingZone[]
  openings: RoomOpening[]
  obstacles: RoomObstacle[]
}

export interface PlanPoint {
  x: number
  z: number
}

export interface FeaturesVerdict {
  status: 'ok' | 'invalid' | 'unchecked'
  error: string | null
}

export interface SpecVertex extends PlanPoint {
  id: string
  /** The letter shown for it; never a reference. */
  label: string
  arc?: { sagitta: number; side: 'out' | 'in' }
}

/** One height of the ceiling along a wall, measured from the wall's start vertex. */
export interface WallSegment {
  from: number
  to: number
  height: number
}

export interface SpecWall {
  /** Start vertex. */
  id: string
  index: number
  label: string
  fromVertexId: string
  toVertexId: string
  /** Along the arc, where the wall is one. */
  length: number
  chord: number
  arc: { sagitta: number; side: 'out' | 'in'; radius: number; theta: number } | null
  inward: PlanPoint
  segments: WallSegment[]
}

export type SpecZonePoint = PlanPoint & ({ vertexId: string } | { id: string })

interface BaseCeiling {
  id: 'base'
  kind: 'base'
  height: number
  area: number
  boundary: null
}

export interface SpecCeilingLevel {
  id: string
  kind: 'zone'
  height: number
  area: number
  boundary: SpecZonePoint[]
  origin: string
  confirmed: boolean
}

/** A vertical seam between two ceilings inside the room. */
export interface CeilingStep {
  zoneId: string
  a: PlanPoint
  b: PlanPoint
  low: number
  high: number
  /** Unit vector from the seam toward the lower ceiling. */
  lowSide: PlanPoint
}

export interface SpecOpening {
  id: string
  type: OpeningType
  wallId: string
  wallLabel: string
  /** From the wall's start vertex to the near edge. */
  offset: number
  width: number
  sill: number
  height: number
  origin: string
  confirmed: boolean
  note?: string
}

export interface SpecObstacle extends PlanPoint {
  id: string
  type: ObstacleType
  attach: 'floor' | 'ceiling'
  width: number
  depth: number
  height: number
  /** Degrees on the plan; a turn about the scene's vertical axis runs the other way. */
  rotation: number
  origin: string
  confirmed: boolean
  corners: PlanPoint[]
  /** The lowest ceiling over the footprint. */
  ceiling: number
}

export interface SpecCutout extends PlanPoint {
  id: string
  shape: CutoutShape
  label: string
  width: number
  depth: number
  rotation: number
  polygon: PlanPoint[]
}

export interface Assumption {
  what: string
  reason: string
}

export interface RoomSpec {
  schemaVersion: 1
  units: 'm'
  axes: { x: string; y: string; z: string; handedness: string }
  source: { roomId: string | null; name: string | null; fingerprint: string }
  /** +1 when the vertices run clockwise on a screen with z pointing down. */
  winding: 1 | -1
  vertices: SpecVertex[]
  walls: SpecWall[]
  height: number
  /** The base ceiling first. */
  ceilingZones: (BaseCeiling | SpecCeilingLevel)[]
  steps: CeilingStep[]
  openings: SpecOpening[]
  obstacles: SpecObstacle[]
  cutouts: SpecCutout[]
  area: number
  ceilingArea: number
  cutoutArea: number
  perimeter: number
  bounds: { minX: number; maxX: number; minZ: number; maxZ: number; maxY: number }
  approximate: Assumption[]
}

/** The flat pieces of one ceiling, holes cut out. */
export interface CeilingLevel {
  zoneId: string
  height: number
  polygons: PlanPoint[][]
}

/** A room point that can also be found on a photo. */
export interface ReferencePoint extends PlanPoint {
  id: string
  y: number
  label: string
}
