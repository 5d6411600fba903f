// Queues what the service has to learn. All of it runs inside the caller's transaction, so a change
// and its sending are stored together or not at all.

import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type {
  AttachmentRow,
  DatabaseAdapter,
  OutboxOperation,
  OutboxRow,
} from '../../phone-store/types.ts'
import { type Clock, readRecord, timeText } from '../../phone-store/values.ts'
import { cancelRows } from './cancelling.ts'

interface QueuedOperation {
  estimateId: string
  moduleKey: string
  opId: string
  now: Clock
}

interface QueuedPhoto extends QueuedOperation {
  photoId: string
  roomId: string
}

/**
 * Saves that pile up before a delivery go out as one. Only the newest queued row may take a save in:
 * whatever was queued after an older row was meant to follow it.
 */
export async function queueEstimateUpsert(
  db: DatabaseAdapter,
  operation: QueuedOperation & { localVersion: number },
): Promise<{ opId: string | null; collapsed: boolean }> {
  const { estimateId, localVersion, opId, now } = operation
  const newest = await selectRow<Pick<OutboxRow, 'seq' | 'op'>>(
    db,
    `SELECT seq, op FROM outbox WHERE estimate_id = ? AND state = 'queued'
     ORDER BY seq DESC LIMIT 1`,
    [estimateId],
  )
  if (newest?.op === 'estimate.upsert') {
    await db.run('UPDATE outbox SET local_version = ?, updated_at = ? WHERE seq = ?', [
      localVersion,
      timeText(now),
      newest.seq,
    ])
    return { opId: null, collapsed: true }
  }
  await insertOperation(db, 'estimate.upsert', operation, { localVersion })
  return { opId, collapsed: false }
}

/** Answers false when the service has never had the estimate, so that nothing needs to be sent. */
export async function queueEstimateDelete(
  db: DatabaseAdapter,
  operation: QueuedOperation,
): Promise<boolean> {
  const { estimateId, now } = operation
  const known = await selectRow(
    db,
    `SELECT 1 AS known FROM estimates WHERE id = ? AND server_revision IS NOT NULL
     UNION ALL
     SELECT 1 FROM outbox
     WHERE estimate_id = ? AND state = 'sending' AND first_sent_at IS NOT NULL
     LIMIT 1`,
    [estimateId, estimateId],
  )
  await cancelRows(db, estimateId, { now, op: known ? 'photo.upload' : '%' })
  if (!known) return false
  await insertOperation(db, 'estimate.delete', operation)
  return true
}

export async function queuePhotoUpload(
  db: DatabaseAdapter,
  operation: QueuedPhoto & { sha256: string | null },
): Promise<void> {
  const { photoId, roomId, sha256 } = operation
  const photo = await selectRow<Pick<AttachmentRow, 'capture_json'>>(
    db,
    'SELECT capture_json FROM attachments WHERE id = ?',
    [photoId],
  )
  const capture = readRecord(photo?.capture_json)
  await insertOperation(db, 'photo.upload', operation, {
    payload: { photoId, roomId, sha256, ...(capture && { capture }) },
  })
  await db.run("UPDATE attachments SET upload_state = 'queued', upload_error = NULL WHERE id = ?", [
    photoId,
  ])
}

/** Call it while the photo's row still exists. Answers whether the service has to be told. */
export async function queuePhotoDelete(
  db: DatabaseAdapter,
  operation: QueuedPhoto,
): Promise<boolean> {
  const { estimateId, photoId, roomId, now } = operation
  const uploads = await selectRows<Pick<OutboxRow, 'state'>>(
    db,
    `SELECT state FROM outbox
     WHERE estimate_id = ? AND op = 'photo.upload' AND state IN ('queued', 'sending', 'applied')
       AND json_extract(payload_json, '$.photoId') = ?`,
    [estimateId, photoId],
  )
  const photo = await selectRow<Pick<AttachmentRow, 'origin'>>(
    db,
    'SELECT origin FROM attachments WHERE id = ?',
    [photoId],
  )
  await cancelRows(db, estimateId, {
    now,
    op: 'photo.upload',
    states: ['queued', 'failed'],
    photoId,
  })
  const serviceMayHaveIt =
    photo?.origin === 'server' || uploads.some(({ state }) => state !== 'queued')
  if (!serviceMayHaveIt) return false
  await insertOperation(db, 'photo.delete', operation, { payload: { photoId, roomId } })
  return true
}

async function insertOperation(
  db: DatabaseAdapter,
  op: OutboxOperation,
  { estimateId, moduleKey, opId, now }: QueuedOperation,
  { payload, localVersion }: { payload?: object; localVersion?: number } = {},
): Promise<void> {
  const time = timeText(now)
  await db.run(
    `INSERT INTO outbox (op_id, estimate_id, module_key, op, payload_json, local_version, state,
       created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, 'queued', ?, ?)`,
    [
      opId,
      estimateId,
      moduleKey,
      op,
      payload ? JSON.stringify(payload) : null,
      localVersion ?? null,
      time,
      time,
    ],
  )
}
