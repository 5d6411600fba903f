// The service has refused a delivery because its estimate is another one than the phone thought. Often
// there is nothing to choose, and nobody is asked.

import { selectRow } from '../../phone-store/rows.ts'
import type { ConflictKind, DatabaseAdapter, OutboxRow, SqlRow } from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'
import {
  cancelRows,
  followPhotosOnly,
  isDeletedHere,
  markOpApplied,
  queueLostPhotos,
  recordConflict,
  refreshSyncState,
} from '../outbox/index.ts'
import { rememberVersions } from '../restored/seen-versions.ts'
import { integerOrNull, isSameWork, photoIdsOf, type ServerEstimate } from '../server-document.ts'
import { queueAgain, RETRY_MS, type RowWork, rowAt, settle } from './claims.ts'

interface FoundConflict {
  kind: ConflictKind
  message: string
  server: ServerEstimate | null
}

/**
 * Deals with a delivery that the service refused over the version that it has. "blocked": the estimate waits until
 * the employee has chosen.
 */
export function blockOnConflict(
  work: RowWork,
  row: OutboxRow,
  found: FoundConflict,
): Promise<'blocked' | 'next' | 'later'> {
  const { db, transaction, now } = work
  return transaction(async () => {
    const current = await rowAt(db, row.seq)
    if (current?.state !== 'sending' || current.op_id !== row.op_id) return 'next'
    if (found.server) await rememberVersions(db, [found.server], now())
    const settled = await settleUnasked(work, current, found)
    if (settled) return settled
    await ask(work, current, found)
    return 'blocked'
  })
}

/**
 * Does what needs no choice: both sides deleted the estimate or say the same, or a save was refused only because of
 * what the phone itself did meanwhile (a photo whose answer never came, a choice already made) or of photos that
 * others have added. Such a save goes out again, at once or later. Null: the employee has to be asked.
 */
async function settleUnasked(
  work: RowWork,
  row: OutboxRow,
  { kind, server }: FoundConflict,
): Promise<'next' | 'later' | null> {
  const { db } = work
  const { estimate_id: estimateId, base_revision: base } = row
  const facts = await readFacts(db, row)
  if (kind === 'deleted_on_server' && facts?.isDeleted && (await isDeletedHere(db, estimateId))) {
    await cancelAll(work, estimateId)
    return 'next'
  }
  if (kind !== 'revision' || facts?.isInConflict) return null
  if (server && isArrived(row, server)) {
    await takeRevision(work, row, server)
    return 'next'
  }
  if (!facts) return null
  if (server && (await followPhotosOnly(db, estimateId, server))) {
    // Photos that the service lacks were removed, or lost when it was restored: its answer will tell.
    await sendPhotosMissingThere(work, row, server)
    // Refused over the very revision that is shown: a second server answers, which lags behind.
    return repeatSave(work, row, { ...facts, hasMoved: server.revision !== base })
  }
  return facts.hasMoved || facts.isSendingPhoto ? repeatSave(work, row, facts) : null
}

/** Keeps both versions, and stops the estimate until the employee has chosen one. */
async function ask(work: RowWork, row: OutboxRow, { kind, message, server }: FoundConflict) {
  const { db, now } = work
  const { estimate_id: estimateId, op_id: opId, base_revision: base } = row
  await settle(work, row, { state: 'conflict', last_error: message })
  await recordConflict(db, { estimateId, opId, kind, server, message, now })
  // From here on the phone counts revisions as the restored service does.
  const isFromBackup = server !== null && Number(server.revision) < (base ?? 0)
  if (isFromBackup)
    await db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [
      integerOrNull(server.revision),
      estimateId,
    ])
  if (isFromBackup || base === 0) await sendPhotosMissingThere(work, row, server)
}

/** The service has what the row brings: several phones held what it had lost, and another was the first to send it. */
function isArrived({ payload_json }: OutboxRow, server: ServerEstimate): boolean {
  return isSameWork(JSON.stringify(readRecord(payload_json)?.estimate), server)
}

async function takeRevision(work: RowWork, row: OutboxRow, server: ServerEstimate) {
  const { db, now, newOpId } = work
  const revision = integerOrNull(server.revision)
  await db.run('UPDATE estimates SET server_revision = ?, server_number = ? WHERE id = ?', [
    revision,
    integerOrNull(server.number),
    row.estimate_id,
  ])
  await markOpApplied(db, row, { revision, now, newOpId })
  const base = row.base_revision ?? 0
  if (base === 0 || (revision ?? 0) <= base) await sendPhotosMissingThere(work, row, server)
}

const sendPhotosMissingThere = (
  { db, now, newOpId }: RowWork,
  { estimate_id }: OutboxRow,
  server: ServerEstimate | null,
) => queueLostPhotos(db, estimate_id, server ? photoIdsOf(server) : [], { now, newOpId })

interface Facts {
  isDeleted: boolean
  isInConflict: boolean
  /** The phone knows a newer revision than the one that the row was sent on. */
  hasMoved: boolean
  /** A photo on its way may have raised the revision. */
  isSendingPhoto: boolean
  /** Nothing is left to save, or a newer save waits already. */
  isSaved: boolean
}

async function readFacts(db: DatabaseAdapter, row: OutboxRow): Promise<Facts | null> {
  const found = await selectRow<SqlRow>(
    db,
    `SELECT deleted_at IS NOT NULL AS deleted,
       EXISTS (SELECT 1 FROM conflicts WHERE estimate_id = estimates.id) AS conflict,
       ifnull(server_revision, 0) > ? AS moved,
       EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id
         AND op LIKE 'photo.%' AND state = 'sending') AS photo,
       (server_revision IS NOT NULL AND synced_local_version >= local_revision)
         OR EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id
           AND op = 'estimate.upsert' AND state = 'queued') AS saved
     FROM estimates WHERE id = ?`,
    [row.base_revision, row.estimate_id],
  )
  return (
    found && {
      isDeleted: found.deleted === 1,
      isInConflict: found.conflict === 1,
      hasMoved: found.moved === 1,
      isSendingPhoto: found.photo === 1,
      isSaved: found.saved === 1,
    }
  )
}

/** Sends the save anew, with what is stored by then. It has to wait where the phone knows no newer revision yet. */
async function repeatSave(
  work: RowWork,
  row: OutboxRow,
  { isSaved, hasMoved }: Facts,
): Promise<'next' | 'later'> {
  if (isSaved) {
    await settle(work, row, { state: 'cancelled' })
    await refreshSyncState(work.db, row.estimate_id)
  } else {
    const delayMs = hasMoved ? 0 : RETRY_MS * 2 ** Math.min(row.attempts, 10)
    await queueAgain(work, row, { status: 409, message: '' }, delayMs)
  }
  return hasMoved ? 'next' : 'later'
}

async function cancelAll({ db, now }: RowWork, estimateId: string) {
  await cancelRows(db, estimateId, { now, states: ['queued', 'sending'] })
  await refreshSyncState(db, estimateId)
}
