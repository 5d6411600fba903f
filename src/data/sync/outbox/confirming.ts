// What the service's answer to a delivery changes on the phone.

import { opId } from '../../ids.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type {
  AttachmentRow,
  DatabaseAdapter,
  EstimateRow,
  OutboxRow,
} from '../../phone-store/types.ts'
import { type Clock, timeText } from '../../phone-store/values.ts'
import { dropBase } from './base.ts'
import { queueLostPhotos } from './lost.ts'
import { queuePhotosAgain } from './photos-again.ts'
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
  if (row.op === 'photo.upload') await setUploadState(db, row.photo_id, 'uploaded')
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
  if (row.op === 'estimate.upsert') {
    await dropOlderDocuments(db, row)
    await dropBase(db, row.estimate_id)
    // An estimate that was made just now has no photos there, whatever an earlier one had.
    if (revision === 1) await queueLostPhotos(db, row.estimate_id, [], { now, newOpId })
    else await queuePhotosAgain(db, row.estimate_id, { now, newOpId })
  }
  await refreshSyncState(db, row.estimate_id)
  return true
}

/**
 * Every save carries the whole document, a hundred times while one flat is measured. The rows stay as
 * history; with their documents they would take a gigabyte a year.
 */
async function dropOlderDocuments(db: DatabaseAdapter, row: SendingRow): Promise<void> {
  await db.run(
    `UPDATE outbox SET payload_json = NULL
     WHERE estimate_id = ? AND state NOT IN ('queued', 'sending') AND seq < ?
       AND op = 'estimate.upsert' AND payload_json IS NOT NULL`,
    [row.estimate_id, row.seq],
  )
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

type SendingRow = Pick<OutboxRow, 'seq' | 'op' | 'estimate_id' | 'local_version'> & {
  photo_id: string | null
}

/** Found by its key: a row that was queued again under another key is another delivery. */
function sendingRow(
  db: DatabaseAdapter,
  { op_id }: Pick<OutboxRow, 'op_id'>,
): Promise<SendingRow | null> {
  return selectRow(
    db,
    `SELECT seq, op, estimate_id, local_version,
       CASE WHEN op LIKE 'photo.%' THEN json_extract(payload_json, '$.photoId') END AS photo_id
     FROM outbox WHERE op_id = ? AND state = 'sending'`,
    [op_id],
  )
}

export async function setUploadState(
  db: DatabaseAdapter,
  photoId: string | null,
  state: AttachmentRow['upload_state'],
  error: string | null = null,
): Promise<void> {
  await db.run('UPDATE attachments SET upload_state = ?, upload_error = ? WHERE id = ?', [
    state,
    error,
    photoId,
  ])
}
