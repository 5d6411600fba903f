// A room's stored features (whole millimetres, as in the estimate) and its 3D description (metres,
// y up, floor at 0).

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
