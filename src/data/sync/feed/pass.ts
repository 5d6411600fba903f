// What the steps of one pass share: the store, the service, and what the pass has changed so far.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import type { JsonAnswer, SyncSession } from '../../network-session/types.ts'
import type { StoreChain } from '../../phone-store/chain.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { DatabaseAdapter, LocalRepository } from '../../phone-store/types.ts'
import type { Clock } from '../../phone-store/values.ts'
import { receivedEstimate } from '../../received-estimate.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'

export interface PhotoFiles {
  /** Answers the path of the written file. */
  write: LocalRepository['writeAttachmentFile']
  remove(path: string): Promise<void>
}

export interface InboundSyncOptions {
  db: DatabaseAdapter
  transaction: StoreChain['transaction']
  session: SyncSession
  moduleKey: string
  photos?: PhotoFiles
  /** Estimates whose documents the phone could not read. */
  damaged?: () => string[]
  /** Told of changed estimates as soon as they are stored: their photos may take minutes. */
  afterEstimates?: () => void
  now?: Clock
}

export interface Pass extends InboundSyncOptions {
  now: Clock
  /** The employee has asked for it. */
  isForced: boolean
  changed: Set<string>
  counts: { applied: number; conflict: number; own: number; photos: number }
  /** Estimates that the service could not give whole. */
  incomplete: Set<string>
  /** Estimates that the feed has named since the last list was asked for: it may not know of their changes. */
  named: Set<string>
  /** Since the last list was asked for, something has spoken of a service restored from a backup. */
  isInDoubt: boolean
  /** Entries whose estimate has come in an older version: the newer one is waited for only once. */
  awaited: Set<number>
  /** By what is sought. One may take hundreds of requests: where a weak line breaks it off, the next pass goes on. */
  searches: Map<string, FeedSearch>
  /** The last list of this pass: what it brought needs no request of its own. */
  list: EstimateList | null
}

/** A search through the feed, from its end backwards, for what this phone has delivered. */
interface FeedSearch {
  /** The keys of deliveries, by the estimate and the revision that they have made. */
  sought: Map<string, string | undefined>
  /** All later entries have been looked at. */
  since: number
  /** Estimates in which somebody else has made such a revision. */
  replaced: Set<string>
}

export interface EstimateList {
  estimates: Map<string, ServerEstimate>
  /** When the list began to come: the rest of it, the comparison and the photos may take minutes. */
  heardMs: number
  latestSeq: number
  accessPolicyVersion: unknown
  /** Photos that the service had before it made the list. */
  uploadedBefore: Set<string>
}

export type Read<Value> = { value: Value; stop?: undefined } | { stop: SyncPassResult }

const TEXT = {
  signIn: 'Нужен вход, чтобы получить изменения с сервера.',
  forbidden: 'Нет доступа к изменениям этой компании.',
  status: (status: number) => `Сервер не отдал изменения (HTTP ${status}). Повторим позже.`,
  offline: 'Нет сети — изменения с сервера придут после подключения.',
  unreachable: 'Сервер недоступен — изменения с сервера получим позже.',
}

export const UNREACHABLE: SyncPassResult = { kind: 'unreachable', message: TEXT.unreachable }

export function feedFailure({ status }: Pick<JsonAnswer, 'status'>): SyncPassResult {
  if (status === 401) return { kind: 'auth', message: TEXT.signIn }
  if (status === 403) return { kind: 'forbidden', message: TEXT.forbidden }
  return { kind: 'unreachable', message: TEXT.status(status) }
}

export function thrownFailure(error: unknown): SyncPassResult {
  const { code } = error as { code?: unknown }
  if (code === 'login_required') return { kind: 'auth', message: TEXT.signIn }
  return code === 'offline' ? { kind: 'offline', message: TEXT.offline } : UNREACHABLE
}

export function estimatePath(estimateId: string): string {
  return `/api/admin/estimates/${encodeURIComponent(estimateId)}`
}

/** Null: the service has no such estimate any more, or can't give all of it, and the phone keeps its own. */
export async function readEstimate(
  { session }: Pass,
  estimateId: string,
): Promise<Read<ServerEstimate | null> & { isDamaged?: boolean }> {
  const answer = await session.send(estimatePath(estimateId))
  if (answer.status === 404) return { value: null }
  if (answer.status !== 200) return { stop: feedFailure(answer) }
  const { estimate } = answer.data
  if (!isPlainRecord(estimate)) return { stop: UNREACHABLE }
  const value = receivedEstimate(estimate, { id: estimateId })
  return value ? { value } : { value, isDamaged: true }
}

/** An answer without a proper list must never pass for an empty one: the phone deletes what it lacks. */
export async function readList(pass: Pass): Promise<Read<EstimateList>> {
  const uploadedBefore = await uploadedPhotoIds(pass)
  const path = `/api/admin/estimates?module=${encodeURIComponent(pass.moduleKey)}`
  let heardMs = pass.now()
  const onAnswer = () => {
    heardMs = pass.now()
  }
  const answer = await pass.session.send(path, { onAnswer })
  if (answer.status !== 200) return { stop: feedFailure(answer) }
  const { accessPolicyVersion } = answer.data
  const estimates = answer.data.estimates ?? ((await hasNone(pass)) ? [] : null)
  const latestSeq = integerOrNull(answer.data.latestSeq)
  if (!Array.isArray(estimates) || !estimates.every(isIdentified) || latestSeq === null)
    return { stop: UNREACHABLE }
  pass.list = {
    estimates: new Map(estimates.map((estimate) => [estimate.id, estimate])),
    heardMs,
    latestSeq,
    accessPolicyVersion,
    uploadedBefore,
  }
  return { value: pass.list }
}

/** Whether the phone has no estimate of the service: then a list that was left out may count as empty. */
async function hasNone({ db, moduleKey }: Pass): Promise<boolean> {
  const sql = `SELECT 1 AS found FROM estimates
    WHERE module_key = ? AND server_revision IS NOT NULL AND deleted_at IS NULL`
  return (await selectRow(db, sql, [moduleKey])) === null
}

export async function uploadedPhotoIds({ db }: Pass, estimateId?: string): Promise<Set<string>> {
  const photos = await selectRows<{ id: string }>(
    db,
    `SELECT id FROM attachments WHERE kind = 'photo'
       AND (origin = 'server' OR upload_state = 'uploaded')
       ${estimateId === undefined ? '' : 'AND estimate_id = ?'}`,
    estimateId === undefined ? [] : [estimateId],
  )
  return new Set(photos.map(({ id }) => id))
}

function isIdentified(estimate: unknown): estimate is ServerEstimate & { id: string } {
  return isPlainRecord(estimate) && typeof estimate.id === 'string' && estimate.id !== ''
}
