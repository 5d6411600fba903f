// What the service had when the phone's unsent edits began. As long as its version says the same, others have
// only added photos and pictures to the estimate, and the edits may go over it.

import type { Fields } from '../../../core/unknown-values.ts'
import { followUnknownFields } from '../../document-fields.ts'
import { dropMark, writeMark } from '../../phone-store/marks.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { AttachmentRow, DatabaseAdapter, EstimateRow } from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'
import {
  integerOrNull,
  isSameWork,
  localDocFromServer,
  photoIdsOf,
  roomsOf,
  type ServerEstimate,
} from '../server-document.ts'

const PREFIX = 'base:'
export const baseKey = (estimateId: string) => PREFIX + estimateId

/** Call it before a save replaces the document. Later edits are made over the same base. */
export async function keepBase(db: DatabaseAdapter, estimateId: string): Promise<void> {
  await db.run(
    `INSERT OR REPLACE INTO meta (key, value) SELECT ? || id, doc_json FROM estimates
     WHERE id = ? AND server_revision IS NOT NULL AND synced_local_version >= local_revision`,
    [PREFIX, estimateId],
  )
}

/** The phone's edits go over this version of the service. */
export const moveBase = (db: DatabaseAdapter, estimateId: string, document: object) =>
  writeMark(db, baseKey(estimateId), JSON.stringify(document))

/** A save has arrived: from now on its own document is the base. */
export async function dropBase(db: DatabaseAdapter, estimateId: string): Promise<void> {
  await dropMark(db, baseKey(estimateId))
}

async function baseOf(db: DatabaseAdapter, estimateId: string): Promise<string | null> {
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
  return base?.document ?? null
}

/**
 * Takes the revision of a version that has only got photos or pictures. False: it says something else, or a
 * photo has come into a room that was deleted here by somebody who never saw it.
 */
export async function followPhotosOnly(
  db: DatabaseAdapter,
  estimateId: string,
  version: ServerEstimate,
): Promise<boolean> {
  const base = await baseOf(db, estimateId)
  const revision = integerOrNull(version.revision)
  if (base === null || revision === null || !isSameWork(base, version)) return false
  if (await hasUnseenPhoto(db, estimateId, version)) return false
  await moveBase(db, estimateId, localDocFromServer(version))
  await db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [revision, estimateId])
  return true
}

/** Looks only into rooms that the phone's own version has no more. */
async function hasUnseenPhoto(
  db: DatabaseAdapter,
  estimateId: string,
  version: ServerEstimate,
): Promise<boolean> {
  const row = await selectRow<Pick<EstimateRow, 'doc_json'>>(
    db,
    'SELECT doc_json FROM estimates WHERE id = ?',
    [estimateId],
  )
  const kept = new Set(roomsOf(readRecord(row?.doc_json) ?? {}).map(({ id }) => id))
  const photos = photoIdsOf({ rooms: roomsOf(version).filter(({ id }) => !kept.has(id)) })
  if (photos.length === 0) return false
  // Photos that were removed here before their room was count as seen, too.
  const seen = await selectRows<Pick<AttachmentRow, 'id'>>(
    db,
    `SELECT id FROM attachments WHERE estimate_id = ?
     UNION ALL
     SELECT json_extract(payload_json, '$.photoId') FROM outbox
     WHERE estimate_id = ? AND op = 'photo.delete'`,
    [estimateId, estimateId],
  )
  return photos.some((photo) => !seen.some(({ id }) => id === photo))
}

/** Call it before a delivery, which goes out over the base. */
export async function followBase(
  db: DatabaseAdapter,
  estimateId: string,
  document: Fields,
): Promise<void> {
  const base = readRecord(await baseOf(db, estimateId))
  if (base) await followVersion(db, estimateId, document, base)
}

/**
 * Takes what only newer apps know as the service has it, since an open page may have stored an older state of it. No
 * page shows that, so the document's revision stays.
 */
export async function followVersion(
  db: DatabaseAdapter,
  estimateId: string,
  document: Fields,
  version: object,
): Promise<void> {
  const before = JSON.stringify(document)
  followUnknownFields(document, version)
  const text = JSON.stringify(document)
  if (text !== before)
    await db.run('UPDATE estimates SET doc_json = ? WHERE id = ?', [text, estimateId])
}
