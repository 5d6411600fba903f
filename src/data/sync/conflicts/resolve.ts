// Carries out the employee's choice in one transaction: the estimate, its sending, the archive and a
// copy with its files change together or not at all.

import type { Fields } from '../../../core/unknown-values.ts'
import { estimateRow, selectRow } from '../../phone-store/rows.ts'
import type { ConflictRow, DatabaseAdapter, EstimateRow } from '../../phone-store/types.ts'
import { readRecord, timeText } from '../../phone-store/values.ts'
import {
  cancelRows,
  moveBase,
  queueEstimateDelete,
  queueEstimateUpsert,
  queuePhotosAgain,
  refreshSyncState,
} from '../outbox/index.ts'
import { customerNameOf } from '../server-document.ts'
import type { ConflictAction, ConflictDescription, ConflictResolution } from '../types.ts'
import { copyEstimate } from './copy.ts'
import { readConflict, refusalOf, serverDocumentOf } from './describe.ts'
import type { ConflictWork } from './work.ts'

const TEXT = {
  solved: 'Конфликт уже решён.',
  stale:
    'Версия на сервере изменилась, пока был открыт выбор. Посмотрите обновлённое сравнение и выберите снова.',
}

/**
 * What the steps of one choice share. The estimate is the row as read before any write, so its
 * local_revision is still the old number.
 */
interface Choice {
  conflict: ConflictRow
  estimate: EstimateRow
  /** Null when the service deleted the estimate. */
  server: Fields | null
  /** What the next delivery expects the service to have. */
  revision: number
  time: string
}

/**
 * Opens no transaction itself, so the caller has to provide one. Refusals return before the first
 * write and leave everything as it was.
 */
export async function resolveConflict(
  work: ConflictWork,
  estimateId: string,
  action: ConflictAction,
  expected?: Pick<ConflictDescription, 'detectedAt' | 'serverRevision' | 'kind'>,
): Promise<ConflictResolution> {
  const { db } = work
  const conflict = await readConflict(db, estimateId)
  const estimate = await estimateRow(db, estimateId)
  if (!conflict || !estimate) return { error: TEXT.solved }
  const { kind, detected_at, server_revision } = conflict
  // A call without `expected` ends as stale too, because undefined equals no stored time.
  const isShown =
    expected?.detectedAt === detected_at &&
    expected.serverRevision === server_revision &&
    expected.kind === kind
  if (!isShown) return { error: TEXT.stale, stale: true }
  const isDeletedThere = kind === 'deleted_on_server'
  const server = isDeletedThere ? null : serverDocumentOf(conflict)
  const local = readRecord(estimate.doc_json) ?? null
  const refusal = refusalOf(action, conflict, { local, server })
  if (refusal) return { error: refusal }

  const revision = await revisionToFollow(db, conflict, estimate)
  const choice: Choice = { conflict, estimate, server, revision, time: timeText(work.now) }
  // This has to come before carryOut, which queues new estimate operations that the same pattern
  // would match. Photo operations don't match it and stay.
  await cancelRows(db, estimateId, {
    now: work.now,
    op: 'estimate.%',
    states: ['queued', 'failed', 'conflict'],
  })
  const copyId = await carryOut(work, action, choice)
  const newOpId = () => work.idGen('op')
  await queuePhotosAgain(db, estimateId, { now: work.now, newOpId, isEveryone: true })
  await refreshSyncState(db, estimateId)
  // Keeping the phone's side of a rejected deletion means deleting the estimate after all, so the
  // caller is told that it is gone.
  const deleted = isDeletedThere || (action === 'mine' && kind === 'delete_rejected')
  return { ok: true, copyId, deleted }
}

/**
 * A larger revision of the phone counts only where a delivery since the conflict has made it. Otherwise the service has
 * lost it, and would refuse it for ever.
 */
async function revisionToFollow(
  db: DatabaseAdapter,
  { server_revision, detected_at }: ConflictRow,
  estimate: EstimateRow,
): Promise<number> {
  // With 5 in the conflict and 7 on the phone, the answer is 7 if an operation was applied at or
  // after the detection, otherwise 5. With 4 on the phone it is 5 without a query. A missing
  // revision counts as 0.
  const [found, known] = [server_revision ?? 0, estimate.server_revision ?? 0]
  if (known <= found) return found
  const delivered = await selectRow(
    db,
    `SELECT 1 AS found FROM outbox WHERE estimate_id = ? AND state = 'applied' AND updated_at >= ?`,
    [estimate.id, detected_at],
  )
  return delivered ? known : found
}

async function carryOut(
  work: ConflictWork,
  action: ConflictAction,
  choice: Choice,
): Promise<string | null> {
  const { conflict, estimate } = choice
  // Only this choice discards the service's document. The other two both adopt it, and 'copy'
  // first saves the phone's version as an estimate of its own.
  if (action === 'mine') {
    await archive(work, choice, {
      action,
      discarded: conflict.server_doc_json,
      kept: estimate.doc_json,
    })
    await keepMine(work, choice)
    return null
  }
  // The copy is made first because its id goes into the archive row.
  const copyId = action === 'copy' ? await copyEstimate(work, estimate, choice.time) : null
  await archive(work, choice, {
    action,
    discarded: estimate.doc_json,
    kept: conflict.server_doc_json,
    copyId,
  })
  await adoptServer(work, choice)
  await removeConflict(work, conflict)
  return copyId
}

/** The next delivery expects the revision that was shown, and so replaces exactly that version. */
async function keepMine(
  work: ConflictWork,
  { conflict, estimate, server, revision, time }: Choice,
) {
  const { db, idGen, now } = work
  const { id: estimateId, module_key: moduleKey } = estimate
  // The document stays the same but gets a new local revision, say 8 after 7, and the queued
  // upsert carries that number.
  const localVersion = estimate.local_revision + 1
  await db.run('UPDATE estimates SET server_revision = ?, local_revision = ? WHERE id = ?', [
    revision,
    localVersion,
    estimateId,
  ])
  await removeConflict(work, conflict)
  const operation = { estimateId, moduleKey, opId: idGen('op'), now }
  // For a rejected deletion, the phone's version is the deletion itself, so it is marked and
  // queued again. For other kinds the document is sent.
  if (conflict.kind !== 'delete_rejected') {
    // The base moves only to a document that the service has held: not after a deletion there, and
    // not to a version that was never sent.
    if (server && !isUnsent(conflict)) await moveBase(db, estimateId, server)
    await queueEstimateUpsert(db, { ...operation, localVersion })
    return
  }
  await db.run('UPDATE estimates SET deleted_at = ?, updated_at = ? WHERE id = ?', [
    time,
    time,
    estimateId,
  ])
  await queueEstimateDelete(db, operation)
}

/**
 * Puts the service's version in place of the phone's, or marks the estimate deleted where the
 * service has none.
 */
async function adoptServer(work: ConflictWork, choice: Choice) {
  const { db, idGen, now } = work
  const { conflict, estimate, server, revision, time } = choice
  if (!server) {
    // Somebody who still has the estimate may send it anew, and its revisions begin at 1 then.
    await db.run(
      `UPDATE estimates SET deleted_at = ?, updated_at = ?, server_revision = 0,
         photos_checked_revision = NULL WHERE id = ?`,
      [time, time, estimate.id],
    )
    // resolveConflict has cancelled only operations on the estimate itself, so those on its photos
    // are cancelled here.
    await cancelRows(db, estimate.id, { now, op: 'photo.%' })
    return
  }
  // SQL reads the old local_revision throughout the statement: from 7, both it and
  // synced_local_version become 8. For an unsent version the synced number stays behind, as that
  // document has yet to be delivered. Clearing deleted_at brings back an estimate that was deleted
  // on the phone.
  await db.run(
    `UPDATE estimates SET doc_json = ?, customer_name = ?, local_revision = local_revision + 1,
       synced_local_version = ${isUnsent(conflict) ? 'synced_local_version' : 'local_revision + 1'},
       server_revision = ?, deleted_at = NULL, updated_at = ? WHERE id = ?`,
    [JSON.stringify(server), customerNameOf(server), revision, time, estimate.id],
  )
  if (!isUnsent(conflict)) return
  const { id: estimateId, module_key: moduleKey } = estimate
  // The row was read before the UPDATE, so adding 1 gives the revision that is stored now.
  const localVersion = estimate.local_revision + 1
  await queueEstimateUpsert(db, { estimateId, moduleKey, localVersion, opId: idGen('op'), now })
}

/** The other version may never have reached the service: an editor with an older one had replaced it. */
const isUnsent = ({ server_doc_json }: ConflictRow): boolean =>
  readRecord(server_doc_json)?.unsent === true

/**
 * Stores the revision from the conflict, not the one revisionToFollow chose. Either document may
 * be null, and copy_estimate_id is null unless a copy was made.
 */
async function archive(
  { db }: ConflictWork,
  { conflict, time }: Choice,
  versions: {
    action: ConflictAction
    discarded: string | null
    kept: string | null
    copyId?: string | null
  },
) {
  await db.run(
    `INSERT INTO conflict_archive (estimate_id, kind, choice, discarded_doc_json, kept_doc_json,
       server_revision, copy_estimate_id, archived_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      conflict.estimate_id,
      conflict.kind,
      versions.action,
      versions.discarded,
      versions.kept,
      conflict.server_revision,
      versions.copyId ?? null,
      time,
    ],
  )
}

async function removeConflict({ db }: ConflictWork, { estimate_id }: ConflictRow) {
  await db.run('DELETE FROM conflicts WHERE estimate_id = ?', [estimate_id])
}
