// What the synchronisation tells the pages: the results of its passes, where each estimate stands, and
// the conflicts that wait for a choice.

import type { wholeInput } from '../data-source/fingerprint.ts'
import type { ConflictKind, SqlRow } from '../phone-store/rows.ts'

type SyncPassKind =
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
  /** Nothing but an update of the service ends this wait, so no timer asks for that. */
  isForUpdate?: true
  /** All is here but for these estimates, which the service could not give whole. */
  incomplete?: string[]
  changed?: string[]
  counts?: { applied: number; conflict: number; own: number; photos: number }
}

export interface SyncSummary {
  counts: Record<string, number>
  deletionsPending: number
  accessReview: number
  /** Also of estimates that count as sent, since a newer save has gone out after them. */
  photosRefused: number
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
    /** Why a photo was refused. */
    refusal?: string | undefined
  }
}

export type ConflictAction = 'mine' | 'server' | 'copy'

export interface ConflictVersionSummary {
  customerName: string
  /** Empty texts for what is not known. */
  customer: { phone: string; address: string; date: string; employee: string }
  totalKopecks: number | null
  advanceKopecks: number
  currency: string
  rooms: ConflictRoomSummary[]
  commonItems: number
  /** Of the order and its common works. */
  notes: string
}

interface ConflictRoomSummary {
  name: string
  areaM2: number | null
  perimeterM: number | null
  items: number
  /** Of the room and its works. */
  notes: string
}

type Places = ReturnType<typeof wholeInput>

/** "rooms" is their order. */
export type OrderPlace = keyof Places
export type RoomPlace = keyof Places['rooms'][number]

export interface ConflictDifferences {
  order: OrderPlace[]
  rooms: RoomDifference[]
}

/** Of a room that both versions have, or of one that only one has. */
export type RoomDifference =
  | { name: string; places: RoomPlace[]; onlyIn?: undefined }
  | { name: string; onlyIn: 'local' | 'server' }

export interface ConflictDescription {
  estimateId: string
  kind: ConflictKind
  message: string
  detectedAt: string
  serverRevision: number | null
  local: ConflictVersionSummary
  server: ConflictVersionSummary | null
  /** Null without a second version. */
  differences: ConflictDifferences | null
  actions: { action: ConflictAction; label: string }[]
}

export type ConflictResolution =
  | { ok: true; copyId: string | null; deleted: boolean; error?: undefined }
  | { ok?: undefined; error: string; stale?: true }

/** The one sync object that the page and the account panel talk to. */
export interface SyncFacade {
  inbound: {
    run(force?: boolean): Promise<SyncPassResult>
    readCursor(): Promise<SqlRow | null>
    /** Estimates that the service could not give whole: the phone lacks them, or their newest version. */
    readIncomplete(): Promise<string[]>
    readonly isRunning: boolean
  }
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
