// What the phone's data source offers beyond the common contract.

import type {
  CompanyProfile,
  DataSource,
  ModuleRecord,
  PriceCatalog,
  SourceResult,
} from '../data-source/contract.ts'
import type { StoreChain } from './chain.ts'
import type { ConflictKind, DatabaseAdapter, SqlRow } from './rows.ts'

export type * from './rows.ts'

export interface AttachmentFileStore {
  write(file: { dir: string; id: string; ext: string; base64: string }): Promise<string>
  copyFrom(source: AttachmentFileStore, from: string, to: string): Promise<void>
  read(path: string): Promise<string>
  readUrl(path: string): Promise<string>
  remove(path: string): Promise<void>
  listDir(path: string): Promise<{ name: string; type: 'directory' | 'file' }[]>
}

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

/** The answer of adding one; the next load gives the whole entry. */
export type AddedVoiceNote = Pick<LocalPhoto, 'id' | 'mime' | 'bytes' | 'addedAt' | 'url'>
export type AddedPhoto = AddedVoiceNote &
  Pick<LocalPhoto, 'capture' | 'uploadState' | 'uploadLabel'>

export interface AfterSaveEvent {
  estimateId?: string
  deleted?: true
  bulk?: true
}

export interface SessionProfile {
  scopeKey: string
  user: { id: string | number; login?: string; displayName: string; role?: string }
  company: ModuleRecord & Record<string, unknown>
  moduleKey: string
}

export interface SessionStatus {
  authenticated: boolean
  reachable: boolean
  operations: { company: true; threeD: true }
  revoked: boolean
}

/** The employee's session as the pages use it. */
export interface NetworkSession {
  readonly profile: SessionProfile | null
  readonly status: SessionStatus
  readonly features: Record<string, unknown> | null
  readonly recoveryNotice: string
  send(
    path: string,
    options?: {
      method?: string
      body?: string
      headers?: Record<string, string>
      timeoutMs?: number
    },
  ): Promise<{ ok: boolean; status: number; data: Record<string, unknown> & { error?: string } }>
  request(path: string): Promise<unknown>
  login(form: { moduleKey: string; login: string; password: string }): Promise<SessionProfile>
  logout(): Promise<void>
  updateCompany(): Promise<unknown>
  cacheCompanyPrices(
    catalog: PriceCatalog,
    options?: { currency?: string; solutions?: unknown[] },
  ): Promise<unknown>
  cacheCompanyProfile(profile: CompanyProfile): Promise<unknown>
  subscribe(listener: () => void): () => void
}

export type SyncPassKind =
  | 'idle'
  | 'ok'
  | 'waiting'
  | 'offline'
  | 'unreachable'
  | 'auth'
  | 'forbidden'
  | 'error'
  | 'partial'
  | 'storage'

export interface SyncPassResult {
  kind: SyncPassKind
  message: string
  changed?: string[]
  counts?: { applied: number; conflict: number; own: number; photos: number }
}

export interface SyncSummary {
  counts: Record<string, number>
  deletionsPending: number
  accessReview: number
  lastPass: SyncPassResult
}

export interface SyncStatus {
  state: string
  serverRevision: number | null
  detail: string
  attachments: {
    photos: number
    uploaded: number
    failed: number
    localOnly: number
    audio: number
  }
}

export type ConflictAction = 'mine' | 'server' | 'copy'

export interface ConflictVersionSummary {
  customerName: string
  totalKopecks: number | null
  currency: string
  rooms: { name: string; areaM2: number | null; perimeterM: number | null; items: number }[]
  commonItems: number
}

export interface ConflictDescription {
  estimateId: string
  kind: ConflictKind
  message: string
  detectedAt: string
  serverRevision: number | null
  local: ConflictVersionSummary
  server: ConflictVersionSummary | null
  actions: { action: ConflictAction; label: string }[]
}

export type ConflictResolution =
  | { ok: true; copyId: string | null; deleted: boolean; error?: undefined }
  | { ok?: undefined; error: string; stale?: true }

/** The one sync object that the page and the account panel talk to. */
export interface SyncFacade {
  inbound: { run(): Promise<SyncPassResult>; readCursor(): Promise<SqlRow | null> }
  readonly lastChanged: string[]
  run(force?: boolean): Promise<SyncPassResult>
  subscribe(listener: () => void): () => void
  summary(): Promise<SyncSummary>
  statusFor(estimateId: string): Promise<SyncStatus | null>
  readonly lastPass: SyncPassResult
  readonly busy: boolean
  readonly activeEstimateId: string | null
  statusText(estimateId: string): Promise<string>
  engine: unknown
  /** Ping, send and read the changes feed. */
  check(force?: boolean): Promise<SyncPassResult>
}

export interface MountConflictPanelOptions {
  estimateId: string
  /** Receives the panel as its first child. */
  host: HTMLElement
  /** False: the last input could not be stored, so nothing may be resolved. */
  beforeResolve?: () => Promise<boolean>
  onResolved?: (result: Extract<ConflictResolution, { ok: true }>) => Promise<void> | void
}

/** An estimate that never left the phone, or holds photos that never did. */
export interface LocalOnlyEntry {
  id: string
  name: string
  updatedAt: string
  /** Null when the service never numbered it. */
  number: number | null
}

/** The store of one account on the phone. Its four kinds of answers never reject. */
export interface LocalRepository extends DataSource {
  kind: 'local'
  db: DatabaseAdapter
  /** Runs the task after every earlier one of this store. Not re-entrant. */
  exclusive: StoreChain['exclusive']
  /** The same, inside an immediate transaction. */
  transaction: StoreChain['transaction']
  syncEnabled: boolean
  idGen(prefix: string): string
  readAttachment(photoId: string): Promise<{ mime: string | null; base64: string } | null>
  writeAttachmentFile(file: {
    estimateId: string
    roomId: string
    id: string
    mime: string
    base64: string
  }): Promise<string>
  removeAttachmentFile(path: string): Promise<void>
  onAfterSave(listener: (event: AfterSaveEvent) => void): () => void
  schemaVersion(): Promise<number>
  /** Deletes the files that no row names, left behind by an app that was closed meanwhile. */
  reconcileOrphanAttachments(): Promise<{ removed: number }>
  cacheCompany(moduleKey: string, company: ModuleRecord): Promise<void>
  deleteEstimate(id: string): Promise<SourceResult<{ queued: boolean }>>
  countLocalOnly(moduleKey: string): Promise<number>
  listLocalOnly(moduleKey: string): Promise<LocalOnlyEntry[]>
  /** Without ids everything goes; answers how many estimates and photos were queued. */
  enqueueLocalOnly(moduleKey: string, ids?: string[]): Promise<number>
  addPhoto(request: {
    estimateId: string
    roomId: string
    imageDataUrl: string
    mime?: string
    capture?: Record<string, unknown>
  }): Promise<SourceResult<{ photo: AddedPhoto }>>
  removePhoto(request: { photoId: string }): Promise<SourceResult>
  addVoiceNote(request: {
    estimateId: string
    roomId: string
    blob: Blob
    mime?: string
  }): Promise<SourceResult<{ note: AddedVoiceNote }>>
  removeVoiceNote(request: { noteId: string }): Promise<SourceResult>
}

export interface PhoneDataSource extends LocalRepository {
  scopeKey: string
  moduleKey?: string
  /** Absent when no server address is configured. */
  networkSession?: NetworkSession
  sync?: SyncFacade
  getConflict?(estimateId: string): Promise<ConflictDescription | null>
  resolveConflict?(
    estimateId: string,
    action: ConflictAction,
    expected: Pick<ConflictDescription, 'detectedAt' | 'serverRevision' | 'kind'>,
  ): Promise<ConflictResolution>
  mountConflictPanel?(options: MountConflictPanelOptions): Promise<HTMLElement | null>
  mountSessionPanel(beforeSwitch: () => Promise<boolean>): unknown
  mountApplicationMenu(): unknown
  openRoomProject(options: Record<string, unknown>): Promise<unknown>
}
