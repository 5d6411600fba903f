// Photos whose uploads were given up (with a deletion that never happened, or because the service did
// not have their estimate or room yet) go out again once there is something to add them to.

import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { AttachmentRow, DatabaseAdapter, EstimateRow } from '../../phone-store/types.ts'
import { type Clock, readRecord } from '../../phone-store/values.ts'
import { cancelRows } from './cancelling.ts'
import { queuePhotoUpload } from './queue.ts'

/**
 * What the service refused for the photo's own sake would only be refused again. Not so where the photo has counted
 * as uploaded since, and was lost.
 */
const GIVEN_UP = `upload_state <> 'local'
  AND (upload_state <> 'failed' OR id NOT IN (
    SELECT json_extract(payload_json, '$.photoId') FROM outbox
    WHERE estimate_id = attachments.estimate_id AND op = 'photo.upload'
      AND state = 'failed' AND last_status <> 404))`

const REFUSED_IN_ROOM = "upload_state = 'failed' AND room_id = ?"

interface Options {
  now: Clock
  newOpId: () => string
  /** All photos that are not on the service: the employee has decided so. */
  isEveryone?: boolean
  /** A place came free in this room, and the service may have refused a photo for want of one. */
  freedRoomId?: string
}

export async function queuePhotosAgain(
  db: DatabaseAdapter,
  estimateId: string,
  { now, newOpId, isEveryone = false, freedRoomId }: Options,
): Promise<void> {
  const wanted = freedRoomId === undefined ? GIVEN_UP : REFUSED_IN_ROOM
  const photos = await selectRows<Pick<AttachmentRow, 'id' | 'room_id' | 'sha256'>>(
    db,
    `SELECT id, room_id, sha256 FROM attachments
     WHERE estimate_id = ? AND kind = 'photo' AND deleted_at IS NULL
       AND upload_state <> 'uploaded' AND (sha256 IS NOT NULL OR upload_state <> 'local')
       AND id NOT IN (SELECT json_extract(payload_json, '$.photoId') FROM outbox
         WHERE estimate_id = attachments.estimate_id AND op = 'photo.upload'
           AND state IN ('queued', 'sending'))
       ${isEveryone ? '' : `AND ${wanted}`}
     ORDER BY created_at`,
    [estimateId, ...(freedRoomId === undefined ? [] : [freedRoomId])],
  )
  if (photos.length === 0) return
  const estimate = await selectRow<Pick<EstimateRow, 'module_key' | 'doc_json' | 'deleted_at'>>(
    db,
    'SELECT module_key, doc_json, deleted_at FROM estimates WHERE id = ?',
    [estimateId],
  )
  if (!estimate || estimate.deleted_at) return
  const roomIds = roomIdsIn(estimate.doc_json)
  for (const { id: photoId, room_id: roomId, sha256 } of photos) {
    // Also where its room is gone: a photo that nobody can send any more has not failed.
    await cancelRows(db, estimateId, { now, op: 'photo.upload', states: ['failed'], photoId })
    if (!roomIds.has(roomId)) continue
    const photo = { photoId, roomId, sha256, opId: newOpId() }
    await queuePhotoUpload(db, { estimateId, moduleKey: estimate.module_key, now, ...photo })
  }
}

/** Files of other rooms wait, unseen, for their room to come back. */
export function roomIdsIn(docJson: string): Set<unknown> {
  const rooms = readRecord(docJson)?.rooms
  return new Set(Array.isArray(rooms) ? rooms.map((room) => room?.id) : [])
}
