// The phone's version as an estimate of its own, with its photos and voice notes.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import { selectRows } from '../../phone-store/rows.ts'
import type { AttachmentRow, EstimateRow } from '../../phone-store/types.ts'
import {
  queueEstimateUpsert,
  queuePhotoUpload,
  refreshSyncState,
  roomIdsIn,
} from '../outbox/index.ts'
import { customerNameOf } from '../server-document.ts'
import type { ConflictWork } from './work.ts'

const TEXT = { unnamed: 'Без названия', copy: ' (копия с телефона)' }

/** Inside the caller's transaction; answers the new estimate's id. */
export async function copyEstimate(
  work: ConflictWork,
  source: EstimateRow,
  time: string,
): Promise<string> {
  const { db, idGen, now } = work
  const estimateId = idGen('estimate')
  const { module_key: moduleKey } = source
  // Throws on text that is not JSON; refusalOf answers damagedHere to a copy of such a version.
  const document = JSON.parse(source.doc_json)
  // 'Мой дом' becomes 'Мой дом (копия с телефона)', and an empty name 'Без названия (копия с
  // телефона)'.
  const name = (customerNameOf(document) || TEXT.unnamed).trim() + TEXT.copy
  // A customer that is no plain record adds nothing to the spread, which leaves the name alone.
  const customer = { ...(isPlainRecord(document.customer) && document.customer), name }
  await db.run(
    `INSERT INTO estimates (id, module_key, local_revision, doc_json, customer_name, created_at,
       updated_at, sync_state) VALUES (?, ?, 1, ?, ?, ?, ?, 'pending')`,
    [estimateId, moduleKey, JSON.stringify({ ...document, customer }), name, time, time],
  )
  const opId = idGen('op')
  // localVersion 1 is the local_revision of the row just inserted; the two have to agree.
  await queueEstimateUpsert(db, { estimateId, moduleKey, localVersion: 1, opId, now })
  const attachments = await selectRows<AttachmentRow>(
    db,
    'SELECT * FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL ORDER BY created_at',
    [source.id],
  )
  // Rooms come from the phone's text, not the server's, so attachments whose room the service has
  // removed are copied too. Those whose room the phone's own text lacks stay behind.
  const roomIds = roomIdsIn(source.doc_json)
  for (const attachment of attachments.filter(({ room_id }) => roomIds.has(room_id)))
    await copyAttachment(work, attachment, { estimateId, moduleKey })
  // Runs after the estimate and its photos are queued, so that the state takes them into account.
  await refreshSyncState(db, estimateId)
  return estimateId
}

async function copyAttachment(
  { db, files, sha256, idGen, now }: ConflictWork,
  attachment: AttachmentRow,
  { estimateId, moduleKey }: { estimateId: string; moduleKey: string },
) {
  const { kind, room_id: roomId, mime, rel_path } = attachment
  const base64 = await files?.read(rel_path).catch(() => null) // a lost file stays lost
  // An unreadable or empty file skips this one attachment and the rest go on. A failing write
  // throws instead, which lets the caller's transaction undo the whole copy.
  if (!files || !base64) return
  const isPhoto = kind === 'photo'
  const id = idGen(isPhoto ? 'photo' : 'voice')
  const path = await files.write({ estimateId, roomId, id, mime: mime ?? '', base64 })
  const digest = isPhoto && sha256 ? await sha256(base64) : null
  await db.run(
    `INSERT INTO attachments (id, estimate_id, room_id, kind, rel_path, mime, bytes, width, height,
       created_at, sha256) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      id,
      estimateId,
      roomId,
      kind,
      path,
      mime,
      attachment.bytes,
      attachment.width,
      attachment.height,
      attachment.created_at,
      digest,
    ],
  )
  // Voice notes, and photos when no sha256 is at hand, have their row and file on the phone but no
  // queued upload.
  if (digest === null) return
  const photo = { photoId: id, roomId, sha256: digest }
  await queuePhotoUpload(db, { estimateId, moduleKey, opId: idGen('op'), now, ...photo })
}
