// Work that the service had once and has no more, as after a restored backup, or that it refused because
// it did not have the estimate. What the phone holds of it goes out again.

import { selectRow } from '../../phone-store/rows.ts'
import type { DatabaseAdapter, EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import type { Clock } from '../../phone-store/values.ts'
import { baseKey, keepBase } from './base.ts'
import { queuePhotosAgain } from './photos-again.ts'
import { queueEstimateUpsert } from './queue.ts'
import { hasConflict, isLocalVersionSynced, refreshSyncState } from './state.ts'

interface Options {
  now: Clock
  newOpId: () => string
}

/** To the service the estimate is a new one: a save over revision 0 makes it. */
export async function queueLostEstimate(
  db: DatabaseAdapter,
  { id, module_key: moduleKey, local_revision: localVersion }: EstimateRow,
  options: Options,
): Promise<void> {
  const { now, newOpId } = options
  await keepBase(db, id)
  await db.run('UPDATE estimates SET server_revision = 0, synced_local_version = 0 WHERE id = ?', [
    id,
  ])
  // Whichever version the employee chooses, the service has never seen it.
  await db.run(
    `UPDATE conflicts SET server_revision = 0,
       server_doc_json = json_set(server_doc_json, '$.unsent', json('true'))
     WHERE estimate_id = ? AND kind <> 'deleted_on_server' AND server_doc_json IS NOT NULL`,
    [id],
  )
  if (!(await hasConflict(db, id)))
    await queueEstimateUpsert(db, { estimateId: id, moduleKey, localVersion, opId: newOpId(), now })
  // Another phone may make it anew first, without the photos that only this one has.
  await queueLostPhotos(db, id, [], options)
}

/**
 * The service has the estimate after all, but not for this employee. Whatever of it had once arrived is no
 * unsent work any more.
 */
export async function takeAsSent(db: DatabaseAdapter, estimateId: string): Promise<void> {
  await db.run(
    `UPDATE estimates SET synced_local_version = local_revision
     WHERE id = ? AND doc_json = (SELECT value FROM meta WHERE key = ?)`,
    [estimateId, baseKey(estimateId)],
  )
  // A photo that came from the service was stored without its digest.
  await db.run(
    `UPDATE attachments SET upload_state = 'uploaded', upload_error = NULL
     WHERE estimate_id = ? AND kind = 'photo' AND (sha256 IS NULL OR id IN (
       SELECT json_extract(payload_json, '$.photoId') FROM outbox
       WHERE estimate_id = attachments.estimate_id AND op = 'photo.upload' AND state = 'applied'))`,
    [estimateId],
  )
}

/** Downloaded photos go out, too: perhaps no other phone has them. */
export async function queueLostPhotos(
  db: DatabaseAdapter,
  estimateId: string,
  onService: Iterable<string>,
  options: Options,
): Promise<void> {
  await db.run(
    `UPDATE attachments SET upload_state = 'queued', origin = 'local'
     WHERE estimate_id = ? AND kind = 'photo' AND deleted_at IS NULL
       AND (upload_state = 'uploaded' OR origin = 'server')
       AND id NOT IN (SELECT value FROM json_each(?))`,
    [estimateId, JSON.stringify([...onService])],
  )
  // The service may also have photos that the phone took for removed.
  await db.run('UPDATE estimates SET photos_checked_revision = NULL WHERE id = ?', [estimateId])
  await queuePhotosAgain(db, estimateId, options)
  await refreshSyncState(db, estimateId)
}

/** Sends again what was refused for want of the estimate: the service has it again, at the revision worked on here. */
export async function queueRefusedAgain(
  db: DatabaseAdapter,
  estimate: EstimateRow,
  { now, newOpId }: Options,
): Promise<void> {
  const { id: estimateId, module_key: moduleKey, local_revision: localVersion } = estimate
  const newest = await selectRow<Pick<OutboxRow, 'state' | 'last_status'>>(
    db,
    `SELECT state, last_status FROM outbox
     WHERE estimate_id = ? AND op = 'estimate.upsert' AND state <> 'cancelled'
     ORDER BY seq DESC LIMIT 1`,
    [estimateId],
  )
  const isRefused = newest?.state === 'failed' && newest.last_status === 404
  if (isRefused && !isLocalVersionSynced(estimate))
    await queueEstimateUpsert(db, { estimateId, moduleKey, localVersion, opId: newOpId(), now })
  await queuePhotosAgain(db, estimateId, { now, newOpId })
  await refreshSyncState(db, estimateId)
}
