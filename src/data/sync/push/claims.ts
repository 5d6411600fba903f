// Outbox rows on their way: claimed before the request, settled after the answer, each in one
// transaction. A repeated delivery carries the same key and the same body, so it has one effect.

import type { StoreChain } from '../../phone-store/chain.ts'
import { storedDocumentProblem } from '../../phone-store/document-problem.ts'
import { estimateRow, selectRow, selectRows } from '../../phone-store/rows.ts'
import type { DatabaseAdapter, EstimateRow, OutboxRow, SqlValue } from '../../phone-store/types.ts'
import { type Clock, readRecord, timeText } from '../../phone-store/values.ts'
import {
  cancelRows,
  followBase,
  hasConflict,
  isDeletedHere,
  markOpApplied,
  markOpFailed,
  refreshSyncState,
  roomIdsIn,
  setUploadState,
} from '../outbox/index.ts'
import { rememberVersions, seenVersions } from '../restored/seen-versions.ts'
import { rememberSent } from '../restored/unnamed-deliveries.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import { type Answer, revisionIn } from './outcomes.ts'

export const RETRY_MS = 5000
const REFUSED_ACCESS_MS = 30_000

const TEXT = {
  unreadable: 'Смета на телефоне повреждена, отправить её нельзя. Данные на телефоне не изменены.',
}

export interface RowWork {
  db: DatabaseAdapter
  transaction: StoreChain['transaction']
  now: Clock
  newOpId: () => string
  maxBackoffMs: number
}

/** Rows that wait for the employee's choice are no reason to ask the service. */
export const DELIVERABLE = `(state = 'sending' OR (state = 'queued'
  AND NOT EXISTS (SELECT 1 FROM conflicts WHERE estimate_id = outbox.estimate_id)))`

/** Photos need their room on the service, and a deletion ends everything. */
const RANK = { 'estimate.upsert': 1, 'photo.upload': 2, 'photo.delete': 2, 'estimate.delete': 3 }

/**
 * The row to deliver next. A photo whose delivery failed and is not due yet lets a save pass: what
 * the employee typed must not wait for a picture that the service cannot take.
 */
export async function nextOpFor(
  { db }: Pick<RowWork, 'db'>,
  estimateId: string,
  isDue: (row: OutboxRow) => boolean,
): Promise<OutboxRow | null> {
  const rows = await selectRows<OutboxRow>(
    db,
    `SELECT * FROM outbox WHERE estimate_id = ? AND state IN ('queued', 'sending') ORDER BY seq`,
    [estimateId],
  )
  const rank = ({ state, op }: OutboxRow) => (state === 'sending' ? 0 : RANK[op])
  const [first, ...others] = rows.sort((a, b) => rank(a) - rank(b) || a.seq - b.seq)
  if (!first) return null
  if (!first.op.startsWith('photo.') || first.state !== 'sending' || isDue(first)) return first
  return others.find((row) => row.op === 'estimate.upsert' && isDue(row)) ?? first
}

/** Fixes what a waiting row sends, and answers the row; null where nothing is left to send. */
export function claimOp(work: RowWork, { seq }: OutboxRow): Promise<OutboxRow | null> {
  const { db, transaction, now } = work
  return transaction(async () => {
    const row = await rowAt(db, seq)
    if (row?.state !== 'queued') return row?.state === 'sending' ? row : null
    // The employee may have been asked since this row was chosen.
    if (await hasConflict(db, row.estimate_id)) return null
    const estimate = await estimateRow(db, row.estimate_id)
    if (!estimate) return settle(work, row, { state: 'cancelled' })
    const end = endWithoutSending(row, estimate)
    if (end) {
      await settle(work, row, { state: end })
      await refreshSyncState(db, row.estimate_id)
      return null
    }
    const base = estimate.server_revision ?? 0
    const claim = { state: 'sending', base_revision: base, first_sent_at: timeText(now) }
    if (row.op.startsWith('photo.')) {
      await settle(work, row, claim)
      if (row.op === 'photo.upload') await setUploadState(db, photoIdOf(row), 'uploading')
      return rowAt(db, seq)
    }
    const payload = payloadOf(row, estimate, base)
    if (payload?.estimate) await followBase(db, estimate.id, payload.estimate)
    await settle(work, row, {
      ...claim,
      payload_json: payload && JSON.stringify(payload),
      local_version: estimate.local_revision,
    })
    if (payload) return rowAt(db, seq)
    await markOpFailed(db, row, { status: 0, message: TEXT.unreadable, now })
    return null
  })
}

/** The state of a row that has nothing to tell the service any more; null where it has to be sent. */
function endWithoutSending(row: OutboxRow, estimate: EstimateRow): 'applied' | 'cancelled' | null {
  // What the service never had needs no deletion there.
  if (row.op === 'estimate.delete' && estimate.server_revision === null) return 'applied'
  return isOfLostRoom(row, estimate) ? 'cancelled' : null
}

/** A photo whose room was deleted: nothing there could take it. It goes out when the room comes back. */
function isOfLostRoom({ op, payload_json }: OutboxRow, { doc_json }: EstimateRow): boolean {
  return op === 'photo.upload' && !roomIdsIn(doc_json).has(readRecord(payload_json)?.roomId)
}

function payloadOf({ op }: OutboxRow, { module_key, doc_json }: EstimateRow, base: number) {
  if (op === 'estimate.delete') return { expectedRevision: base }
  const estimate = readRecord(doc_json)
  const isSound = estimate && storedDocumentProblem(estimate) === null
  return isSound ? { moduleKey: module_key, expectedRevision: base, estimate } : null
}

export interface Failure {
  status: number
  message: string
}

/** The same delivery again later: the service may have carried it out without our hearing of it. */
export function scheduleRetry(work: RowWork, row: OutboxRow, failure: Failure): Promise<void> {
  return whileSending(work, row, async (current) => {
    const { status, message } = failure
    await settle(work, current, {
      attempts: current.attempts + 1,
      next_attempt_at: later(work, RETRY_MS * 2 ** Math.min(current.attempts, 10)),
      last_error: message,
      last_status: status,
    })
    if (row.op === 'photo.upload') await setUploadState(work.db, photoIdOf(row), 'queued', message)
  })
}

/** The service refused access and did nothing: the next delivery is a new one, with newer content. */
export function queueUnderNewKey(work: RowWork, row: OutboxRow, failure: Failure): Promise<void> {
  return whileSending(work, row, (current) => {
    const delayMs = REFUSED_ACCESS_MS * 2 ** Math.min(current.attempts, 4)
    return queueAgain(work, current, failure, delayMs)
  })
}

/**
 * Under the same key the service repeats its old refusal, though the estimate or the room may have come since.
 */
export function sendAnew(work: RowWork, row: OutboxRow, status: number): Promise<void> {
  return whileSending(work, row, (current) => queueAgain(work, current, { status, message: '' }, 0))
}

export async function queueAgain(work: RowWork, row: OutboxRow, failure: Failure, delayMs: number) {
  await settle(work, row, {
    op_id: work.newOpId(),
    state: 'queued',
    first_sent_at: null,
    base_revision: null,
    payload_json: row.op.startsWith('photo.') ? row.payload_json : null,
    attempts: row.attempts + 1,
    next_attempt_at: delayMs > 0 ? later(work, delayMs) : null,
    last_error: failure.message,
    last_status: failure.status,
  })
  await refreshSyncState(work.db, row.estimate_id)
}

/** Takes over what the service answers to a delivery that it has carried out, now or at an earlier attempt. */
export function completeOp(
  work: RowWork,
  row: OutboxRow,
  answer: Answer,
  isRepeated: boolean,
): Promise<void> {
  const { db, transaction, now, newOpId } = work
  const { status, data } = answer
  if (row.op === 'photo.upload' && data.deleted) return completeRemovedPhoto(work, row, status)
  const revision = revisionAfter(row, answer)
  return transaction(async () => {
    const isNews = revision !== null && !(await isReadOf(db, row, revision))
    if (!(await markOpApplied(db, row, { status, revision, now, newOpId }))) return
    const estimate = data.estimate as ServerEstimate | undefined
    if (isNews) {
      await rememberSent(db, { opId: row.op_id, isRepeated }, now)
      // A second server may go on listing for a while what this one has deleted.
      const deleted = { id: row.estimate_id, revision, updatedAt: null }
      const version = row.op === 'estimate.delete' ? deleted : { id: row.estimate_id, ...estimate }
      const delivery = { opId: row.op_id, isUnnamed: true }
      await rememberVersions(db, [version], now(), delivery)
    }
    const number = integerOrNull(estimate?.number)
    if (number === null) return
    await db.run('UPDATE estimates SET server_number = ? WHERE id = ?', [number, row.estimate_id])
  })
}

/** Somebody has removed the photo since it arrived: the feed of changes has to match the photos again. */
function completeRemovedPhoto(
  { db, transaction, now, newOpId }: RowWork,
  row: OutboxRow,
  status: number,
): Promise<void> {
  return transaction(async () => {
    await markOpApplied(db, row, { status, now, newOpId })
    await db.run("UPDATE attachments SET origin = 'server' WHERE id = ?", [photoIdOf(row)])
    await db.run('UPDATE estimates SET photos_checked_revision = NULL WHERE id = ?', [
      row.estimate_id,
    ])
  })
}

/** The revision that a delivery has given its estimate; null where the answer doesn't tell. */
function revisionAfter({ op, base_revision }: OutboxRow, { status, data }: Answer): number | null {
  if (op === 'estimate.delete') return status === 404 ? null : (base_revision ?? 0) + 1
  // A photo that the service has already raises nothing: a newer revision is somebody's edit.
  return op === 'photo.upload' && status === 200 ? null : revisionIn(data)
}

/**
 * The phone has read this change in another way, since the first answer was lost: the feed need not name it any more.
 */
async function isReadOf(
  db: DatabaseAdapter,
  { op, estimate_id: id, base_revision: base, first_sent_at }: OutboxRow,
  revision: number,
): Promise<boolean> {
  // A list has lacked the estimate since: it counts as deleted, or is sent anew where it may have been lost.
  const isDeletion = op === 'estimate.delete'
  const gone = await selectRow(
    db,
    `SELECT 1 AS found FROM estimates WHERE id = ?
       AND (server_revision = 0 AND ? > 0 ${isDeletion ? '' : 'OR deleted_at IS NOT NULL'}
         OR id IN (SELECT estimate_id FROM conflicts WHERE kind = 'deleted_on_server'))`,
    [id, base],
  )
  if (gone && (isDeletion || !(await isDeletedHere(db, id)))) return true
  const seen = (await seenVersions(db, id)).get(id)
  const isSince = seen !== undefined && seen.heardMs >= Date.parse(String(first_sent_at))
  return isSince && Number(seen.revision) >= revision
}

export async function failOp(work: RowWork, row: OutboxRow, failure: Failure): Promise<void> {
  const { db, transaction, now } = work
  await transaction(async () => {
    const estimate = await estimateRow(db, row.estimate_id)
    await markOpFailed(db, row, { ...failure, now })
    if (failure.status !== 404 || !estimate) return
    // Without their estimate, photos would only be refused. They go out once the service has it for this employee.
    if (row.op === 'estimate.upsert')
      await cancelRows(db, row.estimate_id, { now, op: 'photo.upload' })
    // A photo whose room was deleted while it was on its way is no failure to tell of.
    else if (isOfLostRoom(row, estimate)) await settle(work, row, { state: 'cancelled' })
    else return
    await refreshSyncState(db, row.estimate_id)
  })
}

export function whileSending(
  { db, transaction }: RowWork,
  { seq, op_id }: OutboxRow,
  change: (current: OutboxRow) => Promise<void>,
): Promise<void> {
  return transaction(async () => {
    const current = await rowAt(db, seq)
    if (current?.state === 'sending' && current.op_id === op_id) await change(current)
  })
}

export function rowAt(db: DatabaseAdapter, seq: number): Promise<OutboxRow | null> {
  return selectRow(db, 'SELECT * FROM outbox WHERE seq = ?', [seq])
}

export async function settle(
  { db, now }: RowWork,
  { seq }: OutboxRow,
  fields: Partial<Record<keyof OutboxRow, SqlValue>>,
): Promise<null> {
  const names = Object.keys(fields).map((name) => `${name} = ?`)
  await db.run(`UPDATE outbox SET ${names.join(', ')}, updated_at = ? WHERE seq = ?`, [
    ...Object.values(fields),
    timeText(now),
    seq,
  ])
  return null
}

const photoIdOf = ({ payload_json }: OutboxRow): string | null =>
  JSON.parse(payload_json ?? '{}').photoId ?? null

function later({ now, maxBackoffMs }: RowWork, delayMs: number): string {
  return timeText(() => now() + Math.min(maxBackoffMs, delayMs))
}
