// Gives up deliveries that the service need not or cannot get any more. Their rows stay as history.

import type { DatabaseAdapter, OutboxOperation, OutboxRow } from '../../phone-store/types.ts'
import { type Clock, timeText } from '../../phone-store/values.ts'

const CANCEL = "UPDATE outbox SET state = 'cancelled', updated_at = ?"

interface Cancelled {
  now: Clock
  /** A pattern of SQL. */
  op?: OutboxOperation | 'estimate.%' | 'photo.%' | '%'
  states?: OutboxRow['state'][]
  photoId?: string
}

/** Gives up what waits to be sent of an estimate, or only a part of that, or rows in other states. */
export function cancelRows(
  db: DatabaseAdapter,
  estimateId: string,
  { now, op = '%', states = ['queued'], photoId }: Cancelled,
): Promise<void> {
  const ofPhoto = photoId === undefined ? '' : "AND json_extract(payload_json, '$.photoId') = ?"
  return db.run(
    `${CANCEL} WHERE estimate_id = ? AND op LIKE ?
       AND state IN (SELECT value FROM json_each(?)) ${ofPhoto}`,
    [
      timeText(now),
      estimateId,
      op,
      JSON.stringify(states),
      ...(photoId === undefined ? [] : [photoId]),
    ],
  )
}

export const cancelRow = (db: DatabaseAdapter, seq: number, now: Clock): Promise<void> =>
  db.run(`${CANCEL} WHERE seq = ?`, [timeText(now), seq])
