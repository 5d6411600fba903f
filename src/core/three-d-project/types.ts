// A 3D project: one room's ceiling, furniture and photo work, as the service stores it. The editor
// changes the design; all other parts are the service's.

import type { CeilingDesign, Finish } from '../design-commands/types.ts'
import type { FurnitureProposal, WallItemRow } from '../furniture-plan/types.ts'
import type { ProjectItem } from '../furniture-shapes/types.ts'
import type { PlanPoint, RoomSpec } from '../room-spec/types.ts'
import type { Interior } from '../three-d-room/finishes.ts'
import type { OpeningCovering, ProjectOpening } from '../three-d-room/types.ts'

export interface ProjectLightLine extends PlanPoint {
  id: string
  length: number
  /** Degrees. */
  angle: number
}

/** A recess in the ceiling along one wall, for a curtain rail. */
export interface CurtainNiche {
  wallIndex: number
  depth: number
  drop: number
}

/** The members that an employee designs, in the order in which they are sent. */
export interface ProjectDesign {
  name: string
  fixtureId: string | null
  contour: PlanPoint[]
  height: number
  material: Finish
  interior: Interior
  spots: number
  fixturePositions: PlanPoint[]
  led: boolean
  lightLines: ProjectLightLine[]
  profileStyle: 'shadow' | 'standard'
  curtainNiche: CurtainNiche | null
  openingCoverings: OpeningCovering[]
  openings: ProjectOpening[]
  obstacles: ProjectItem[]
  photoAlignments: PhotoAlignment[]
  protectionMasks: ProtectionMask[]
}

/** Which part of the room a photo shows, by the letters of its walls. */
export type PhotoView = { kind: 'wall'; from: string; to: string } | { kind: 'corner'; at: string }

export interface ReferencePhoto {
  filename: string
  addedAt: string
  view?: PhotoView | null
  /** What the phone's sensors knew when it was taken. */
  capture?: Record<string, unknown>
}

/** A share of the picture's width and height. */
export interface PhotoPoint {
  x: number
  y: number
}

export type Vector3 = [x: number, y: number, z: number]

export interface PhotoCamera {
  position: Vector3
  target: Vector3
  /** Upright opening angle in degrees. */
  fov: number
  /** Degrees. */
  roll?: number
}

export interface PhotoAlignment {
  sourceFilename: string
  camera: PhotoCamera
  referencePoints?: { targetId: string; point: PhotoPoint }[]
}

/** What an AI picture must leave as the photo has it. */
export interface ProtectionMask {
  sourceFilename: string
  regions: { points: PhotoPoint[] }[]
}

export interface PhotoRender {
  id: string
  url: string
  sourceFilename: string
  fixtureName?: string
  usedMeasurementOverlay: boolean
  measurementOverlayId?: string
  measurementOverlayFixtureFallback: boolean
  approvedAt?: string
  ceilingPreset?: { id: string }
  /** The project's `ceilingText` when it was ordered. */
  orderedFor?: string
}

export interface MeasurementOverlay {
  id: string
  sourceFilename: string
  createdAt: string
  /** The room was measured anew since. */
  stale: boolean
  fixtureFallback: boolean
}

export interface ProjectSource {
  estimateId: string
  roomId: string
  roomName: string
}

export interface SourceState {
  status: 'ok' | 'changed' | 'unmeasured' | 'missing'
  message: string
  /** The mounting that the workshop gets with the estimate, and the profile that it needs. */
  mount?: { name: string } & Pick<ProjectDesign, 'profileStyle'>
}

export interface ClientSelection {
  createdAt: string
  variantName: string
  publicToken: string
  design: CeilingDesign
  warnings: { what: string; reason: string }[]
}

export interface ClientRelease {
  id: string
  createdAt: string
  /** The project's revision when it was published. */
  sourceRevision?: number
  publicToken: string
  /** Absent, or `ready`: the link works. */
  status?: string
  /** The room was measured anew since. */
  stale?: boolean
}

export interface ThreeDProject extends ProjectDesign {
  id: string
  revision: number
  updatedAt: string
  /** With `roomSpec`: the room of an estimate, whose geometry is only changed there. */
  source?: ProjectSource
  roomSpec?: RoomSpec
  sourceState?: SourceState
  referencePhotos: ReferencePhoto[]
  photoAlignmentWarnings?: Record<string, string | null>
  photoAnalysis?: PhotoAnalysis
  photoRenders?: PhotoRender[]
  measurementOverlays?: MeasurementOverlay[]
  clientSelections?: ClientSelection[]
  clientReleases?: ClientRelease[]
}

/** The furniture that was recognised on the photos. */
export interface PhotoAnalysis {
  mode: 'plan'
  confidence: 'high' | 'medium' | 'low'
  roomNote: string
  model: string
  walls: { wall: string; text: string }[]
  /** The list that the proposals were placed from; older analyses have none. */
  items?: WallItemRow[]
  furniture: FurnitureProposal[]
  planFingerprint: string
  planContour: PlanPoint[]
  planHeight: number
  sourcePhotoCount: number
  hintedPhotoCount: number
  editedAt?: string
}
