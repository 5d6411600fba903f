// What the service had when the phone's unsent edits began. As long as its version says the same, others have
// only added photos and pictures to the estimate, and the edits may go over it.

import { dropMark } from '../../phone-store/marks.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { integerOrNull, isSameWork, type ServerEstimate } from '../server-document.ts'

const PREFIX = 'base:'
export const baseKey = (estimateId: string) => PREFIX + estimateId

/** Before a save takes the document's place. Later edits are made over the same base. */
export async function keepBase(db: DatabaseAdapter, estimateId: string): Promise<void> {
  await db.run(
    `INSERT OR REPLACE INTO meta (key, value) SELECT ? || id, doc_json FROM estimates
     WHERE id = ? AND server_revision IS NOT NULL AND synced_local_version >= local_revision`,
    [PREFIX, estimateId],
  )
}

/** A save has arrived: from now on its own document is the base. */
export async function dropBase(db: DatabaseAdapter, estimateId: string): Promise<void> {
  await dropMark(db, baseKey(estimateId))
}

/** Takes the revision of a version that has only got photos or pictures. False: it says something else. */
export async function followPhotosOnly(
  db: DatabaseAdapter,
  estimateId: string,
  version: ServerEstimate,
): Promise<boolean> {
  const base = await selectRow<{ document: string | null }>(
    db,
    `SELECT ifnull(
       (SELECT value FROM meta WHERE key = ?),
       (SELECT json_extract(payload_json, '$.estimate') FROM outbox
        WHERE estimate_id = ? AND op = 'estimate.upsert' AND state = 'applied'
          AND payload_json IS NOT NULL
        ORDER BY seq DESC LIMIT 1)) AS document`,
    [baseKey(estimateId), estimateId],
  )
  const revision = integerOrNull(version.revision)
  if (typeof base?.document !== 'string' || revision === null) return false
  if (!isSameWork(base.document, version)) return false
  await db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [revision, estimateId])
  return true
}
