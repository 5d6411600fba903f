// Everything the company's service remembers. It is plain JSON: stored whole after each change.
// Pictures, kept answers, and the records that a company gets more of every day lie outside, in files
// of their own.

import type { CatalogModel } from '../../src/core/catalog-model/types.ts'
import type { ClientVariant } from '../../src/core/design-commands/index.ts'
import type { CeilingDesign } from '../../src/core/design-commands/types.ts'
import type { EstimateDraft, EstimateSummary } from '../../src/core/estimate-model/types.ts'
import type { RoomSpec } from '../../src/core/room-spec/types.ts'
import type {
  MeasurementOverlay,
  PhotoAnalysis,
  PhotoRender,
  ProjectDesign,
  ProjectSource,
  ReferencePhoto,
} from '../../src/core/three-d-project/types.ts'
import type {
  CeilingSolution,
  CompanyProfile,
  CompanyTheme,
  PriceCatalog,
  RoomPhoto,
} from '../../src/data/data-source/contract.ts'

export interface ServiceState {
  version: 2
  modules: CompanyModule[]
  accounts: Account[]
  webSessions: WebSession[]
  phoneSessions: PhoneSession[]
  invitations: Invitation[]
  deletedEstimates: DeletedEstimate[]
}

/** What every record that is stored as a file of its own has. */
interface OwnRecord {
  id: string
  moduleKey: string
}

export interface ThreeDProjectRecord extends OwnRecord {
  /** Of a room's project: who made the estimate, so that both are seen by the same people. */
  createdBy: string | null
  revision: number
  updatedAt: string
  /** With a `room`, its contour, height and openings are those of the measured room. */
  design: ProjectDesign
  room?: ProjectRoom
  photos: ProjectPhoto[]
  /** Photos of the estimate that somebody took out: they don't come again. */
  removedEstimatePhotoIds: string[]
  /** By the photo's file name. */
  photoAlignmentWarnings: Record<string, string>
  photoAnalysis?: PhotoAnalysis
  /** Started and not finished; with an error, it never will be. */
  analysisJob?: { model: string; error?: string }
  /** Newest first. */
  photoRenders: StoredRender[]
  /** Oldest first. */
  measurementOverlays: StoredOverlay[]
}

/** Renders and frames know the request that made them, which may come again. */
export interface StoredRender extends PhotoRender {
  requestId: string
  file: string
}

export interface StoredOverlay extends MeasurementOverlay {
  /** The light that the frame shows; earlier frames don't know it. */
  light?: Pick<ProjectDesign, 'fixtureId' | 'spots' | 'led' | 'lightLines'>
  requestId: string
  sha256: string
  file: string
}

/** The room of an estimate, as it was measured when the project last took it over. */
export interface ProjectRoom {
  source: ProjectSource
  roomSpec: RoomSpec
  /** A variant: the estimate opens the project that it was copied from. */
  isCopy: boolean
}

export interface ProjectPhoto extends ReferencePhoto {
  type: string
  file: string
  /** The estimate's photo that it was taken from. */
  estimatePhotoId?: string
}

export const FRAME_KINDS = ['general', 'ceiling', 'detail'] as const
export type FrameKind = (typeof FRAME_KINDS)[number]

/** A project as a client sees it. But for frames and the client's choice, nothing later changes it. */
export interface ThreeDReleaseRecord extends OwnRecord {
  projectId: string
  projectName: string
  publicToken: string
  createdAt: string
  sourceRevision: number
  /** Absent: the project's own drawing is no room that one could walk through. */
  roomSpec?: RoomSpec
  variants: ClientVariant[]
  placementCatalog: CatalogModel[]
  scene: Pick<ProjectDesign, 'obstacles' | 'interior' | 'openingCoverings'>
  company: { name: string; profile: CompanyProfile; theme: CompanyTheme }
  /** Files of the pictures; with all of them the client may see the release. */
  frames: Partial<Record<FrameKind, string>>
  /** File of the photo with the new ceiling that was chosen for the client; a technical plan has none. */
  photoRender?: string
  /** The newest: the link opens with it. */
  selection?: ReleaseSelection
  /** Those before it, newest first: several people may choose by one link. */
  earlierSelections?: ReleaseSelection[]
}

export interface ReleaseSelection {
  variantId: string
  variantName: string
  design: CeilingDesign
  createdAt: string
  warnings: { what: string; reason: string }[]
}

export interface RecordKinds {
  estimates: EstimateRecord
  'estimate-releases': ReleaseRecord
  'three-d-projects': ThreeDProjectRecord
  'three-d-releases': ThreeDReleaseRecord
}
export const RECORD_KINDS = [
  'estimates',
  'estimate-releases',
  'three-d-projects',
  'three-d-releases',
] as const

/** One company as its pages know it. */
export interface CompanyModule {
  key: string
  fieldEstimateEnabled: boolean
  voiceEstimateEnabled: boolean
  aiAllowed: boolean
  theme: CompanyTheme
  sharedPasswordHash: string | null
  profile: Required<CompanyProfile>
  prices: StoredPrices
  personalPrices: PersonalPrices[]
  lastNumber: number
  latestSeq: number
  changes: EstimateChange[]
}

export interface StoredPrices {
  revision: number
  currency: string
  catalog: PriceCatalog
  solutions: CeilingSolution[]
}

/** Only the prices in which an employee differs from the company. */
export interface PersonalPrices {
  accountId: string
  revision: number
  prices: { id: string; unitPriceKopecks: number | null }[]
}

export interface Account {
  id: string
  moduleKey: string
  login: string
  displayName: string
  role: 'owner' | 'estimator'
  passwordHash: string
  disabledAt: string | null
}

/** Of tokens only the hash is kept: a stolen data folder opens no session. */
interface WebSession {
  tokenHash: string
  moduleKey: string
  /** Null: signed in with the company's shared password. */
  accountId: string | null
  expiresAt: string
}

export interface PhoneSession {
  accountId: string
  deviceId: string
  refreshTokenHash: string
  accessTokens: { tokenHash: string; expiresAt: string }[]
  /** Renewals that a phone may repeat until it has heard the answer. */
  renewals: { spentTokenHash: string; secretHash: string; accessTokenExpiresAt: string }[]
}

export interface Invitation {
  codeHash: string
  moduleKey: string
  expiresAt: string
  usedAt: string | null
}

export interface EstimateRecord extends OwnRecord {
  /** Null: made under the shared password or by the administrator. */
  createdBy: string | null
  number: number
  revision: number
  createdAt: string
  updatedAt: string
  document: EstimateDraft
  summary: EstimateSummary
  media: RoomMedia[]
}

/** What the service owns of a room. It outlives a save that lacks the room, and returns with it. */
export interface RoomMedia {
  roomId: string
  photos: StoredPhoto[]
  removedPhotoIds: string[]
  visualization: StoredVisualization
}

export interface StoredVisualization extends StoredChoice {
  generations: StoredGeneration[]
}

/** Which picture goes with the estimate. */
export interface StoredChoice {
  selectedGenerationId: string | null
  /** The room's ceiling in words, as it was at that choice. */
  selectedFor: string | null
}

/** A picture of the room with another ceiling. */
export interface StoredGeneration {
  id: string
  /** The order's own name, under which it may come again. */
  requestKey: string
  orderedAt: string
  solutionId: string
  solutionName: string
  photoFile: string
  /** Null: no ceiling was found in the photo. */
  picture: { file: string; token: string } | null
  /** What was chosen when it was ordered. */
  replaced: StoredChoice
}

export interface StoredPhoto extends RoomPhoto {
  sha256: string
  type: string
  file: string
  thumbFile: string
}

interface DeletedEstimate {
  id: string
  moduleKey: string
  createdBy: string | null
}

export interface EstimateChange {
  seq: number
  estimateId: string
  kind: 'upsert' | 'delete'
  revision: number
  causedByOpId?: string
}

/** A version of an estimate as the client sees it; nothing later changes it. */
export interface ReleaseRecord extends OwnRecord {
  token: string
  estimateId: string
  revision: number
  createdAt: string
  revokedAt: string | null
  estimate: EstimateDraft & { number: number; summary: EstimateSummary }
  /** Addresses of the chosen pictures, by room. */
  pictures: Record<string, string>
  profile: CompanyProfile
  theme: CompanyTheme
}

export function emptyState(): ServiceState {
  return {
    version: 2,
    modules: [],
    accounts: [],
    webSessions: [],
    phoneSessions: [],
    invitations: [],
    deletedEstimates: [],
  }
}

export function findModule({ modules }: ServiceState, key: unknown): CompanyModule | undefined {
  return modules.find((module) => module.key === key)
}
