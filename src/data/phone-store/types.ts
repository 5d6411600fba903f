// What the phone's data source offers beyond the common contract.

import type { ThreeDProject } from '../../core/three-d-project/types.ts'
import type {
  DataSource,
  LocalPhoto,
  ModuleRecord,
  RoomAttachments,
  SourceResult,
} from '../data-source/contract.ts'
import type { NetworkSession } from '../network-session/types.ts'
import type {
  ConflictAction,
  ConflictDescription,
  ConflictResolution,
  SyncFacade,
} from '../sync/types.ts'
import type { StoreChain } from './chain.ts'
import type { DatabaseAdapter } from './rows.ts'

export type * from './rows.ts'

export interface AttachmentFileStore {
  write(file: { dir: string; id: string; ext: string; base64: string }): Promise<string>
  copyFrom(source: AttachmentFileStore, from: string, to: string): Promise<void>
  read(path: string): Promise<string>
  readUrl(path: string): Promise<string>
  remove(path: string): Promise<void>
  listDir(path: string): Promise<{ name: string; type: 'directory' | 'file' }[]>
}

/** What adding a voice note answers; the next load gives the whole entry. */
type AddedVoiceNote = Pick<LocalPhoto, 'id' | 'mime' | 'bytes' | 'addedAt' | 'url'>
export type AddedPhoto = AddedVoiceNote &
  Pick<LocalPhoto, 'capture' | 'uploadState' | 'uploadLabel'>

interface LostRoom {
  /** The stored estimate lacks the room of the file: nobody sees it until the room is stored again. */
  isRoomGone?: true
}

export type FilesByRoom = ReadonlyMap<
  string,
  Pick<RoomAttachments, 'localPhotos' | 'localVoiceNotes'>
>

export interface AfterSaveEvent {
  estimateId?: string
  deleted?: true
  bulk?: true
}

export interface MountConflictPanelOptions {
  estimateId: string
  /** Receives the panel as its first child. */
  host: HTMLElement
  /** False: the last input could not be stored, so nothing may be resolved. */
  beforeResolve?: () => Promise<boolean>
  onResolved?: (result: Extract<ConflictResolution, { ok: true }>) => Promise<void> | void
  /** Called after each choice, whatever came of it. */
  afterChoice?: () => void
}

/** An estimate that never left the phone, or holds photos that never did. */
export interface LocalOnlyEntry {
  id: string
  name: string
  updatedAt: string
  /** Null when the service never numbered it. */
  number: number | null
}

/** The store of one account on the phone. What answers a `SourceResult` never rejects. */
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
  /** Ids that the order list marks as damaged; it knows them once it has been read. */
  damagedEstimates(): string[]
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
    /** Its place among the room's photos; now, when absent. */
    addedAt?: string
  }): Promise<SourceResult<{ photo: AddedPhoto } & LostRoom>>
  removePhoto(request: { photoId: string }): Promise<SourceResult>
  addVoiceNote(request: {
    estimateId: string
    roomId: string
    blob: Blob
    mime?: string
  }): Promise<SourceResult<{ note: AddedVoiceNote } & LostRoom>>
  removeVoiceNote(request: { noteId: string }): Promise<SourceResult>
  /** The files of new estimates that were never stored, by the ids of `newEstimateId`. */
  draftFiles(): Promise<SourceResult<{ drafts: ReadonlyMap<string, FilesByRoom> }>>
  /** Deletes the files of a new estimate that was never stored, and that nobody wants any more. */
  dropFiles(estimateId: string): Promise<SourceResult>
}

interface RoomProjectRequest {
  estimateId: string
  roomId: string
  /** Whether the measurement on screen is still the one that was saved when the call began. */
  unchanged?: () => boolean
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
  /** Rejects with a sentence for the employee. */
  openRoomProject(request: RoomProjectRequest): Promise<ThreeDProject>
}
