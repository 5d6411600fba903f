// What the service's answer to a delivery changes on the phone.

import { opId } from '../../ids.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type {
  AttachmentRow,
  DatabaseAdapter,
  EstimateRow,
  OutboxRow,
} from '../../phone-store/types.ts'
import { type Clock, readRecord, timeText } from '../../phone-store/values.ts'
import { queuePhotoUpload } from './queue.ts'
import { refreshSyncState } from './state.ts'

interface Confirmation {
  status?: number
  revision?: unknown
  now: Clock
  newOpId?: () => string
}

/**
 * The service confirmed a delivery, by its answer or through its feed of changes. Answers false when
 * the row is no longer being sent, so that the second confirmation changes nothing.
 */
export async function markOpApplied(
  db: DatabaseAdapter,
  op: Pick<OutboxRow, 'op_id'>,
  { status = 200, revision, now, newOpId = opId }: Confirmation,
): Promise<boolean> {
  const row = await sendingRow(db, op)
  if (!row) return false
  await db.run(
    `UPDATE outbox SET state = 'applied', last_status = ?, last_error = NULL, updated_at = ?
     WHERE seq = ?`,
    [status, timeText(now), row.seq],
  )
  if (row.op === 'photo.upload') await setUploadState(db, row.photo_id, 'uploaded', null)
  const estimate = await selectRow<Pick<EstimateRow, 'server_revision'>>(
    db,
    'SELECT server_revision FROM estimates WHERE id = ?',
    [row.estimate_id],
  )
  const known = estimate?.server_revision ?? 0
  // A photo raises the revision by one. A wider gap holds somebody else's edits, which the feed of
  // changes has yet to bring.
  const adopted =
    Number.isInteger(revision) && (row.op.startsWith('estimate.') || revision === known + 1)
  if (adopted) {
    await db.run(
      `UPDATE estimates SET server_revision = max(ifnull(server_revision, 0), ?),
         synced_local_version = max(synced_local_version, ?) WHERE id = ?`,
      [revision as number, row.local_version ?? 0, row.estimate_id],
    )
  }
  if (row.op === 'estimate.upsert' && estimate?.server_revision === null) {
    await queueRefusedPhotosAgain(db, row, { now, newOpId })
  }
  await refreshSyncState(db, row.estimate_id)
  return true
}

/**
 * The service refused a delivery for good. A refused deletion brings the estimate back: otherwise it
 * would be gone from the phone and live on for everybody else, with nobody told.
 */
export async function markOpFailed(
  db: DatabaseAdapter,
  op: Pick<OutboxRow, 'op_id'>,
  { status, message, now }: { status: number; message: string; now: Clock },
): Promise<boolean> {
  const row = await sendingRow(db, op)
  if (!row) return false
  await db.run(
    `UPDATE outbox SET state = 'failed', last_status = ?, last_error = ?, updated_at = ?
     WHERE seq = ?`,
    [status, message, timeText(now), row.seq],
  )
  if (row.op === 'photo.upload') await setUploadState(db, row.photo_id, 'failed', message)
  if (row.op === 'estimate.delete') {
    await db.run('UPDATE estimates SET deleted_at = NULL WHERE id = ?', [row.estimate_id])
  }
  await refreshSyncState(db, row.estimate_id)
  return true
}

type SendingRow = Pick<OutboxRow, 'seq' | 'op' | 'estimate_id' | 'module_key' | 'local_version'> & {
  photo_id: string | null
}

/** Found by its key: a row that was queued again under another key is another delivery. */
function sendingRow(
  db: DatabaseAdapter,
  { op_id }: Pick<OutboxRow, 'op_id'>,
): Promise<SendingRow | null> {
  return selectRow(
    db,
    `SELECT seq, op, estimate_id, module_key, local_version,
       CASE WHEN op LIKE 'photo.%' THEN json_extract(payload_json, '$.photoId') END AS photo_id
     FROM outbox WHERE op_id = ? AND state = 'sending'`,
    [op_id],
  )
}

/**
 * Photos of an estimate that the service had refused were refused too, as belonging to nothing. Now
 * that the service has the estimate, they go out again.
 */
async function queueRefusedPhotosAgain(
  db: DatabaseAdapter,
  { estimate_id: estimateId, module_key: moduleKey }: SendingRow,
  { now, newOpId }: { now: Clock; newOpId: () => string },
): Promise<void> {
  const photos = await selectRows<Pick<AttachmentRow, 'id' | 'room_id' | 'sha256'>>(
    db,
    `SELECT id, room_id, sha256 FROM attachments
     WHERE estimate_id = ? AND kind = 'photo' AND deleted_at IS NULL AND upload_state = 'failed'
       AND sha256 IS NOT NULL
       AND id IN (SELECT json_extract(payload_json, '$.photoId') FROM outbox
         WHERE estimate_id = ? AND op = 'photo.upload' AND state = 'failed' AND last_status = 404)
     ORDER BY created_at`,
    [estimateId, estimateId],
  )
  if (photos.length === 0) return
  const roomIds = await storedRoomIds(db, estimateId)
  for (const { id: photoId, room_id: roomId, sha256 } of photos) {
    if (!roomIds.has(roomId)) continue
    await db.run(
      `UPDATE outbox SET state = 'cancelled', updated_at = ?
       WHERE estimate_id = ? AND op = 'photo.upload' AND state = 'failed'
         AND json_extract(payload_json, '$.photoId') = ?`,
      [timeText(now), estimateId, photoId],
    )
    const photo = { photoId, roomId, sha256, opId: newOpId() }
    await queuePhotoUpload(db, { estimateId, moduleKey, now, ...photo })
  }
}

async function storedRoomIds(db: DatabaseAdapter, estimateId: string): Promise<Set<unknown>> {
  const estimate = await selectRow<Pick<EstimateRow, 'doc_json'>>(
    db,
    'SELECT doc_json FROM estimates WHERE id = ?',
    [estimateId],
  )
  const rooms = readRecord(estimate?.doc_json)?.rooms
  return new Set(Array.isArray(rooms) ? rooms.map((room) => room?.id) : [])
}

async function setUploadState(
  db: DatabaseAdapter,
  photoId: string | null,
  state: AttachmentRow['upload_state'],
  error: string | null,
): Promise<void> {
  await db.run('UPDATE attachments SET upload_state = ?, upload_error = ? WHERE id = ?', [
    state,
    error,
    photoId,
  ])
}
