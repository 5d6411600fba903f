// Fetches one of the service's photos with its thumbnail, and stores both on the phone.

import { messageOf } from '../../failure-message.ts'
import type { BinaryAnswer } from '../../network-session/types.ts'
import { estimateRow, selectRow } from '../../phone-store/rows.ts'
import type { AttachmentRow } from '../../phone-store/types.ts'
import { timeText } from '../../phone-store/values.ts'
import { transferTimeoutMs } from '../../transfer-time.ts'
import { integerOrNull } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { estimatePath, type Pass, type PhotoFiles } from './pass.ts'

/**
 * Just the two ids are typed. Fields such as `bytes`, `width` or `addedAt` stay unknown and are
 * checked where they are used, because they come straight from the service's answer.
 */
export interface ServerPhoto extends Record<string, unknown> {
  id: string
  roomId: string
}

/**
 * `matchPhotos` builds this after it has found both abilities present, so nothing below has to ask
 * again whether photos can be fetched or stored.
 */
export interface Download extends Pass {
  photos: PhotoFiles
  fetchBinary: NonNullable<Pass['session']['fetchBinary']>
}

const MIME = 'image/jpeg'

const TEXT = {
  notStored: (error: string) =>
    `Фото с сервера не сохранено на телефоне: ${error}. Освободите место — повторим при следующей синхронизации.`,
}

/**
 * 'done' means that nothing is left to do for this photo, even if no row was added because the
 * estimate or the photo went away meanwhile. 'missing' leaves it to a later pass, and an object is
 * a storage failure to report. Throws when the service stops answering.
 */
export async function fetchPhoto(
  download: Download,
  estimateId: string,
  photo: ServerPhoto,
): Promise<'done' | 'missing' | SyncPassResult> {
  const { photos } = download
  const { id, roomId } = photo
  const path = `${estimatePath(estimateId)}/rooms/${encodeURIComponent(roomId)}/photos/${encodeURIComponent(id)}`
  const full = await fetchFile(download, `${path}/full`, integerOrNull(photo.bytes) ?? 0)
  // The thumbnail is asked for once the full picture is there. A thumbnail that did not get
  // through (null) makes the photo 'missing' before anything is written; one that the service
  // refused (`ok` false) does not, and the photo is stored without it.
  const thumb = full?.ok ? await fetchFile(download, `${path}/thumb`) : null
  if (!full?.ok || !thumb) return 'missing'
  // Order matters: `insertPhoto` takes the first path for the picture and the second for the
  // thumbnail.
  const written: string[] = []
  const write = async (fileId: string, base64: string) => {
    const file = { estimateId, roomId, id: fileId, mime: MIME, base64 }
    written.push(await photos.write(file))
  }
  try {
    await write(id, full.base64)
    if (thumb.ok) await write(`${id}-thumb`, thumb.base64)
  } catch (error) {
    // If the thumbnail fails to write, the full picture is already on the phone with no row to
    // name it, so it goes too.
    await removeFiles(photos, written)
    return { kind: 'storage', message: TEXT.notStored(messageOf(error)) }
  }
  // Files come first and the row second, so a row is not added for a picture that failed to write.
  // Whatever the row turns out not to need is removed afterwards.
  const unused = await insertPhoto(download, estimateId, photo, written)
  await removeFiles(photos, unused)
  return 'done'
}

/**
 * Null: the picture did not get through and is left for a later pass. When the service does not answer
 * at all, the others would only take as long to fail.
 */
async function fetchFile(
  { fetchBinary, session }: Download,
  path: string,
  bytes = 0,
): Promise<BinaryAnswer | null> {
  try {
    // The `await` is needed here: without it a rejected download would leave the function past the
    // `catch`.
    return await fetchBinary(path, { timeoutMs: transferTimeoutMs(bytes) })
  } catch (error) {
    const isAnswering = await session.request('/api/mobile/ping').then(
      () => true,
      () => false,
    )
    if (!isAnswering) throw error
    console.warn('[sync] Фото с сервера не загружено', path, error)
    return null
  }
}

/** Answers the written files that no row uses. */
function insertPhoto(
  pass: Pass,
  estimateId: string,
  photo: ServerPhoto,
  [path = '', thumbPath = null]: (string | null)[],
): Promise<string[]> {
  const { db, transaction, now, changed, counts } = pass
  const written = [path, thumbPath].filter((file) => file !== null)
  return transaction(async () => {
    const existing = await selectRow<Pick<AttachmentRow, 'rel_path' | 'thumb_rel_path'>>(
      db,
      'SELECT rel_path, thumb_rel_path FROM attachments WHERE id = ?',
      [photo.id],
    )
    // A row may have appeared during the download. Files that it names must stay: if it names `a`
    // and no thumbnail, and `a` and `b` were written, just `b` is answered for removal.
    if (existing)
      return written.filter((file) => ![existing.rel_path, existing.thumb_rel_path].includes(file))
    const estimate = await estimateRow(db, estimateId)
    // Checked again inside the transaction, since the estimate or the photo may have been deleted
    // while the files were on their way.
    if (!estimate || estimate.deleted_at || (await isBeingDeleted(pass, photo.id))) return written
    const { id, roomId, addedAt, capture } = photo
    // Origin 'server' matters later: `finish` deletes such a photo when the service stops listing
    // it, instead of sending it again.
    await db.run(
      `INSERT INTO attachments (id, estimate_id, room_id, kind, rel_path, mime, bytes, width,
         height, created_at, upload_state, origin, thumb_rel_path, capture_json)
       VALUES (?, ?, ?, 'photo', ?, ?, ?, ?, ?, ?, 'uploaded', 'server', ?, ?)`,
      [
        id,
        estimateId,
        roomId,
        path,
        MIME,
        integerOrNull(photo.bytes),
        integerOrNull(photo.width),
        integerOrNull(photo.height),
        typeof addedAt === 'string' ? addedAt : timeText(now),
        thumbPath,
        capture ? JSON.stringify(capture) : null,
      ],
    )
    counts.photos += 1
    changed.add(estimateId)
    return []
  })
}

export const isBeingDeleted = (pass: Pass, photoId: string) =>
  isUnderWay(pass, photoId, 'photo.delete')

/** `op` may be a pattern; without it, whatever is done to the photo. */
export async function isUnderWay({ db }: Pass, photoId: string, op = 'photo.%'): Promise<boolean> {
  const operation = await selectRow(
    db,
    `SELECT 1 AS found FROM outbox WHERE op LIKE ? AND state IN ('queued', 'sending')
       AND json_extract(payload_json, '$.photoId') = ?`,
    [op, photoId],
  )
  return operation !== null
}

export async function removeFiles(photos: PhotoFiles, paths: string[]) {
  for (const path of paths) await photos.remove(path)
}
