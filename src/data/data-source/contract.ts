// What every data source offers the pages. Its operations answer {ok, status, data} and never
// throw for an expected failure; only getCompany rejects, with the sentence that the page shows.

import type { QuantitySource } from '../../core/estimate-calculation/types.ts'
import type { EstimateDraft, EstimateSummary } from '../../core/estimate-model/types.ts'

/** Status 0: no answer at all; 409: the stored revision differs from the expected one. */
export interface SourceResult<Data extends object = object> {
  ok: boolean
  status: number
  data: Partial<Data> & { error?: string; code?: string }
  /** A refusal that no service of ours has written, such as a gateway's page: only its number counts. */
  isForeign?: boolean
}

export type AuthHeaders = () => Record<string, string>

export interface PriceCatalogItem {
  id: string
  label: string
  unit: string
  /** Lines of a room only. */
  quantitySource?: QuantitySource
  unitPriceKopecks: number | null
}

export interface PriceCatalog {
  roomItems: PriceCatalogItem[]
  commonItems: PriceCatalogItem[]
}

export interface CompanyTheme {
  primaryColor?: string
  backgroundColor?: string
  surfaceColor?: string
  headerTextColor?: string
  mutedTextColor?: string
  /** Pixels. */
  borderRadius?: number
}

export interface CompanyProfile {
  revision?: number
  companyName: string
  contacts: string
  /** A base64 PNG data URL, or empty. */
  logoDataUrl: string
}

export interface CeilingSolution {
  id: string
  name: string
  description: string
  aiInstruction?: string
}

/** The company's module as the service describes it. */
export interface ModuleRecord {
  moduleKey?: string
  companyName: string
  companyProfile?: CompanyProfile
  theme: CompanyTheme
  catalog: CeilingSolution[]
  ceilingPresets?: CeilingSolution[]
  /** Null: the page keeps its built-in catalogue of quick lines. */
  estimateItemCatalog: PriceCatalog | null
  estimateCurrency?: string
  voiceEstimateEnabled?: boolean
  fieldEstimateEnabled?: boolean
  aiAuthorized?: boolean
  threeDCatalog?: unknown[]
}

/** A photo that the service keeps. */
export interface RoomPhoto {
  id: string
  bytes: number
  width: number
  height: number
  addedAt: string
  capture?: unknown
}

/** The pictures that were ordered of a room's future ceiling. */
export interface RoomVisualization {
  generations: {
    generationId: string
    status: string
    resultUrl: string | null
    solutionId: string
    solutionName: string
  }[]
  selectedGenerationId: string | null
  needsReview: boolean
}

/** A photo on this phone, whether it was taken here or came from the service. */
export interface LocalPhoto {
  id: string
  mime: string
  capture?: Record<string, unknown>
  bytes: number | null
  width: number | null
  height: number | null
  addedAt: string
  url: string
  uploadState?: string
  uploadLabel?: string
  uploadError?: string
  origin?: string
}
export type LocalVoiceNote = Omit<LocalPhoto, 'capture'>

/** What is kept by a room's id beside the document: the first two by the service, the rest on the phone. */
export interface RoomAttachments {
  photos: RoomPhoto[]
  visualization: RoomVisualization
  localPhotos: LocalPhoto[]
  localVoiceNotes: LocalVoiceNote[]
}

export type RoomWithAttachments = EstimateDraft['rooms'][number] & Partial<RoomAttachments>

/** A document together with what the service or the phone's store knows about it. */
export interface StoredEstimate extends EstimateDraft {
  rooms: RoomWithAttachments[]
  id: string
  moduleKey?: string
  revision: number
  number?: number
  createdAt?: string
  updatedAt?: string
  summary?: EstimateSummary
  /** Why there is no summary; exactly one of the two is present on the phone. */
  summaryWarning?: string
  syncState?: string
  syncLabel?: string
}

/** One entry of the order list: a whole estimate on the web, a light row on the phone. */
export interface EstimateListRow {
  id: string
  revision?: number
  number?: number
  currency?: string
  customer: Partial<EstimateDraft['customer']>
  createdAt?: string
  updatedAt?: string
  rooms?: ListedRoom[]
  summary?: Pick<EstimateSummary, 'totalKopecks'> & Partial<EstimateSummary>
  damaged?: boolean
  readError?: string
  syncState?: string
  syncLabel?: string
}

export type ListedRoom = Pick<
  EstimateDraft['rooms'][number],
  'id' | 'name' | 'dimensionsConfirmed' | 'activeMeasurementSource'
> & {
  contourSketch?: { points: { id: string; x: number; y: number }[] } | null
  measurement: Pick<EstimateDraft['rooms'][number]['measurement'], 'vertices' | 'calculated'>
}

/** How far the input of one document in the editor has come. */
export interface InputMark {
  /** Random, new for each document that takes the editor. */
  document: string
  /** The number of its last edit; it only grows. */
  seq: number
}

export interface SaveRequest {
  moduleKey: string
  /** Empty for a new estimate. */
  id: string | null
  draft: EstimateDraft
  expectedRevision: number | null
  /** What the draft holds. The phone stores it in the same transaction as the draft. */
  input?: InputMark
  /** The same for every repetition of one save, so that the service carries it out once. */
  idempotencyKey?: string
  authHeaders?: AuthHeaders
}

export interface DataSource {
  kind: 'web' | 'local' | 'local-test' | 'local-error'
  /** False: the page refuses to save and does not remember the last open estimate. */
  persistent: boolean
  getCompany(moduleKey: string, options?: { authHeaders?: AuthHeaders }): Promise<ModuleRecord>
  saveEstimate(request: SaveRequest): Promise<SourceResult<{ estimate: StoredEstimate }>>
  loadEstimate(
    id: string,
    options?: { authHeaders?: AuthHeaders },
  ): Promise<SourceResult<{ estimate: StoredEstimate }>>
  listEstimates(
    moduleKey: string,
    options?: { authHeaders?: AuthHeaders },
  ): Promise<SourceResult<{ estimates: EstimateListRow[] }>>
  /** The last input of this document that is stored; null when none of it is known to be. */
  storedInput?(document: string): Promise<number | null>
  /** Only with the kind `local-error`: what kept the store closed. */
  storageError?: string
}
