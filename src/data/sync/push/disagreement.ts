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
 * Stops the estimate until the employee chooses. Not so when there is nothing to choose: both sides deleted
 * it or say the same, or the service refused a save only because of what the phone itself did meanwhile (a
 * photo whose answer never came, a choice already made) or of photos that others have added. The save then
 * goes out again, at once or later.
 */
export function blockOnConflict(
  work: RowWork,
  row: OutboxRow,
  { kind, message, server }: FoundConflict,
): Promise<'blocked' | 'next' | 'later'> {
  const { db, transaction, now } = work
  const { estimate_id: estimateId, op_id: opId } = row
  return transaction(async () => {
    const current = await rowAt(db, row.seq)
    if (current?.state !== 'sending' || current.op_id !== opId) return 'next'
    if (server) await rememberVersions(db, [server], now())
    const facts = await readFacts(db, current)
    if (kind === 'deleted_on_server' && facts?.deleted && (await isDeletedHere(db, estimateId))) {
      await cancelAll(work, estimateId)
      return 'next'
    }
    if (kind === 'revision' && server && !facts?.conflict && isArrived(current, server)) {
      await takeRevision(work, current, server)
      return 'next'
    }
    if (kind === 'revision' && server && facts && !facts.conflict) {
      if (await followPhotosOnly(db, estimateId, server)) {
        // Those that it lacks were removed, or lost when the service was restored: its answer will tell.
        await sendPhotosMissingThere(work, current, server)
        // Refused over the very revision that is shown: a second server answers, which lags behind.
        const moved = Number(server.revision !== current.base_revision)
        await repeatSave(work, current, { ...facts, moved })
        return moved ? 'next' : 'later'
      }
    }
    if (kind === 'revision' && facts && !facts.conflict && (facts.moved || facts.photo)) {
      await repeatSave(work, current, facts)
      return facts.moved ? 'next' : 'later'
    }
    await settle(work, current, { state: 'conflict', last_error: message })
    await recordConflict(db, { estimateId, opId, kind, server, message, now })
    // Restored from a backup: from here on the phone counts revisions as the service does now.
    const isFromBackup = server !== null && Number(server.revision) < (current.base_revision ?? 0)
    if (isFromBackup)
      await db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [
        integerOrNull(server.revision),
        estimateId,
      ])
    if (isFromBackup || current.base_revision === 0)
      await sendPhotosMissingThere(work, current, server)
    return 'blocked'
  })
}

/** Another phone may have sent the same: several held what a service restored from a backup has lost. */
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
  deleted: number
  conflict: number
  /** The phone knows a newer revision than the one that the row was sent on. */
  moved: number
  /** A photo is on its way, and may have raised the revision. */
  photo: number
  /** Nothing is left to save, or a newer save waits already. */
  settled: number
}

function readFacts(db: DatabaseAdapter, row: OutboxRow): Promise<Facts | null> {
  return selectRow<Facts & SqlRow>(
    db,
    `SELECT deleted_at IS NOT NULL AS deleted,
       EXISTS (SELECT 1 FROM conflicts WHERE estimate_id = estimates.id) AS conflict,
       ifnull(server_revision, 0) > ? AS moved,
       EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id
         AND op LIKE 'photo.%' AND state = 'sending') AS photo,
       (server_revision IS NOT NULL AND synced_local_version >= local_revision)
         OR EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id
           AND op = 'estimate.upsert' AND state = 'queued') AS settled
     FROM estimates WHERE id = ?`,
    [row.base_revision, row.estimate_id],
  )
}

async function repeatSave(work: RowWork, row: OutboxRow, { settled, moved }: Facts) {
  if (!settled) {
    const delayMs = moved ? 0 : RETRY_MS * 2 ** Math.min(row.attempts, 10)
    return queueAgain(work, row, { status: 409, message: '' }, delayMs)
  }
  await settle(work, row, { state: 'cancelled' })
  await refreshSyncState(work.db, row.estimate_id)
}

async function cancelAll({ db, now }: RowWork, estimateId: string) {
  await cancelRows(db, estimateId, { now, states: ['queued', 'sending'] })
  await refreshSyncState(db, estimateId)
}
