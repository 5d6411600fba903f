// Brings the service's photos to the phone and removes those that the service no longer has. A photo
// that only the phone has is never touched.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import { opId } from '../../ids.ts'
import type { BinaryAnswer } from '../../network-session/types.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { AttachmentRow, EstimateRow } from '../../phone-store/types.ts'
import { messageOf, timeText } from '../../phone-store/values.ts'
import { transferTimeoutMs } from '../../transfer-time.ts'
import { queuePhotosAgain, refreshSyncState } from '../outbox/index.ts'
import { integerOrNull, roomsOf, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { estimatePath, type Pass, type PhotoFiles, readEstimate, uploadedPhotoIds } from './pass.ts'
import { estimateRow } from './versions.ts'

type Unmatched = Pick<EstimateRow, 'id' | 'server_revision'>
type PhotoRow = Pick<
  AttachmentRow,
  'id' | 'room_id' | 'rel_path' | 'thumb_rel_path' | 'upload_state' | 'origin'
>

interface ServerPhoto extends Record<string, unknown> {
  id: string
  roomId: string
}

interface Download extends Pass {
  photos: PhotoFiles
  fetchBinary: NonNullable<Pass['session']['fetchBinary']>
}

const MIME = 'image/jpeg'
const PHOTO_COLUMNS = 'id, room_id, rel_path, thumb_rel_path, upload_state, origin'

const TEXT = {
  notStored: (error: string) =>
    `Фото с сервера не сохранено на телефоне: ${error}. Освободите место — повторим при следующей синхронизации.`,
}

export async function matchPhotos(pass: Pass): Promise<SyncPassResult | null> {
  const { photos, session } = pass
  if (!photos || !session.fetchBinary) return null
  const download: Download = { ...pass, photos, fetchBinary: session.fetchBinary }
  await markMatched(pass)
  let failure: SyncPassResult | null = null
  for (const estimate of await unmatched(pass)) {
    const listed = pass.list?.estimates.get(estimate.id)
    const isCurrent = listed && integerOrNull(listed.revision) === estimate.server_revision
    const uploadedBefore =
      (isCurrent && pass.list?.uploadedBefore) || (await uploadedPhotoIds(pass, estimate.id))
    const read = isCurrent ? { value: listed } : await readEstimate(pass, estimate.id)
    if (read.stop) return read.stop
    if (!read.value) continue
    const result = await matchEstimate(download, estimate.id, read.value, uploadedBefore)
    failure = result ?? failure
  }
  return failure
}

function unmatched({ db, moduleKey }: Pass): Promise<Unmatched[]> {
  return selectRows(
    db,
    `SELECT id, server_revision FROM estimates
     WHERE module_key = ? AND deleted_at IS NULL AND server_revision IS NOT NULL
       AND ifnull(photos_checked_revision, -1) < server_revision
       AND id NOT IN (SELECT estimate_id FROM conflicts)`,
    [moduleKey],
  )
}

/** After the first synchronisation nearly all estimates agree, which needs no look at each of them. */
async function markMatched(pass: Pass): Promise<void> {
  const { db, list, transaction } = pass
  if (!list) return
  await transaction(async () => {
    const rows = await selectRows<{ id: string; estimate_id: string }>(
      db,
      "SELECT id, estimate_id FROM attachments WHERE kind = 'photo'",
    )
    const onPhone = new Map<string, string[]>()
    for (const { id, estimate_id } of rows)
      onPhone.set(estimate_id, [...(onPhone.get(estimate_id) ?? []), id])
    const matched = (await unmatched(pass)).filter(({ id, server_revision }) => {
      const version = list.estimates.get(id)
      if (!version || version.revision !== server_revision) return false
      const onService = new Set(photosOf(version).map((photo) => photo.id))
      const stored = onPhone.get(id) ?? []
      return stored.length === onService.size && stored.every((photoId) => onService.has(photoId))
    })
    if (matched.length === 0) return
    const ids = matched.map(({ id }) => id)
    await noteSeen(
      pass,
      ids.flatMap((id) => onPhone.get(id) ?? []),
    )
    await db.run(
      `UPDATE estimates SET photos_checked_revision = server_revision
       WHERE id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(ids)],
    )
  })
}

/** From now on a photo that the service no longer shows was removed there. */
function noteSeen({ db }: Pass, photoIds: Iterable<string>): Promise<void> {
  return db.run(
    `UPDATE attachments SET origin = 'server'
     WHERE origin = 'local' AND upload_state = 'uploaded' AND id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...photoIds])],
  )
}

function photosOf(version: ServerEstimate): ServerPhoto[] {
  return roomsOf(version).flatMap(({ id: roomId, photos }) =>
    (Array.isArray(photos) ? photos : [])
      .filter((photo) => isPlainRecord(photo) && typeof photo.id === 'string')
      .map((photo) => ({ ...photo, roomId: String(roomId) })),
  )
}

async function matchEstimate(
  download: Download,
  estimateId: string,
  version: ServerEstimate,
  uploadedBefore: Set<string>,
): Promise<SyncPassResult | null> {
  const onService = photosOf(version)
  const onPhone = new Set((await photoRows(download, estimateId)).map(({ id }) => id))
  let failure: SyncPassResult | null = null
  let isComplete = true
  for (const photo of onService) {
    if (onPhone.has(photo.id) || (await isBeingDeleted(download, photo.id))) continue
    const end = await fetchPhoto(download, estimateId, photo)
    if (end !== 'done') isComplete = false
    if (typeof end === 'object') failure = end
  }
  const names = new Set(onService.map(({ id }) => id))
  await finish(download, estimateId, version, { names, uploadedBefore, isComplete })
  return failure
}

function photoRows({ db }: Pass, estimateId: string): Promise<PhotoRow[]> {
  const sql = `SELECT ${PHOTO_COLUMNS} FROM attachments WHERE estimate_id = ? AND kind = 'photo'`
  return selectRows(db, sql, [estimateId])
}

const isBeingDeleted = (pass: Pass, photoId: string) => isUnderWay(pass, photoId, 'photo.delete')

/** `op` may be a pattern; without it, whatever is done to the photo. */
async function isUnderWay({ db }: Pass, photoId: string, op = 'photo.%'): Promise<boolean> {
  const operation = await selectRow(
    db,
    `SELECT 1 AS found FROM outbox WHERE op LIKE ? AND state IN ('queued', 'sending')
       AND json_extract(payload_json, '$.photoId') = ?`,
    [op, photoId],
  )
  return operation !== null
}

async function fetchPhoto(
  download: Download,
  estimateId: string,
  photo: ServerPhoto,
): Promise<'done' | 'missing' | SyncPassResult> {
  const { photos } = download
  const { id, roomId } = photo
  const path = `${estimatePath(estimateId)}/rooms/${encodeURIComponent(roomId)}/photos/${encodeURIComponent(id)}`
  const full = await fetchFile(download, `${path}/full`, integerOrNull(photo.bytes) ?? 0)
  const thumb = full?.ok ? await fetchFile(download, `${path}/thumb`) : null
  if (!full?.ok || !thumb) return 'missing'
  const written: string[] = []
  const write = async (fileId: string, base64: string) => {
    const file = { estimateId, roomId, id: fileId, mime: MIME, base64 }
    written.push(await photos.write(file))
  }
  try {
    await write(id, full.base64)
    if (thumb.ok) await write(`${id}-thumb`, thumb.base64)
  } catch (error) {
    await removeFiles(photos, written)
    return { kind: 'storage', message: TEXT.notStored(messageOf(error)) }
  }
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
    const existing = await selectRow<PhotoRow>(
      db,
      `SELECT ${PHOTO_COLUMNS} FROM attachments WHERE id = ?`,
      [photo.id],
    )
    if (existing)
      return written.filter((file) => ![existing.rel_path, existing.thumb_rel_path].includes(file))
    const estimate = await estimateRow(pass, estimateId)
    if (!estimate || estimate.deleted_at || (await isBeingDeleted(pass, photo.id))) return written
    const { id, roomId, addedAt, capture } = photo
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

/**
 * Removes what the service no longer has and remembers that the photos were matched. A photo that
 * was still being uploaded when the service answered is no removed one. One that it took and never showed
 * may have been lost with a restored backup: it is sent once more, and the answer tells.
 */
async function finish(
  pass: Download,
  estimateId: string,
  version: ServerEstimate,
  known: { names: Set<string>; uploadedBefore: Set<string>; isComplete: boolean },
): Promise<void> {
  const { db, transaction, photos, changed, now } = pass
  const revision = integerOrNull(version.revision)
  const removed = await transaction(async () => {
    const estimate = await estimateRow(pass, estimateId)
    if (!estimate || revision === null || (estimate.server_revision ?? 0) > revision) return []
    const lacking = (await photoRows(pass, estimateId)).filter(
      ({ id, origin, upload_state }) =>
        !known.names.has(id) && (origin === 'server' || upload_state === 'uploaded'),
    )
    const settled: PhotoRow[] = []
    for (const photo of lacking)
      if (known.uploadedBefore.has(photo.id) && !(await isUnderWay(pass, photo.id)))
        settled.push(photo)
    const gone = settled.filter(({ origin }) => origin === 'server')
    for (const { id } of gone) await db.run('DELETE FROM attachments WHERE id = ?', [id])
    for (const { id, origin } of settled)
      if (origin === 'local')
        await db.run("UPDATE attachments SET upload_state = 'queued' WHERE id = ?", [id])
    if (settled.length > gone.length) await queuePhotosAgain(db, estimateId, { now, newOpId: opId })
    await noteSeen(pass, known.names)
    for (const freedRoomId of new Set(gone.map(({ room_id }) => room_id)))
      await queuePhotosAgain(db, estimateId, { now, newOpId: opId, freedRoomId })
    if (settled.length > 0) await refreshSyncState(db, estimateId)
    if (known.isComplete && settled.length === lacking.length)
      await db.run('UPDATE estimates SET photos_checked_revision = ? WHERE id = ?', [
        revision,
        estimateId,
      ])
    return gone
  })
  if (removed.length === 0) return
  changed.add(estimateId)
  await removeFiles(
    photos,
    removed.flatMap(({ rel_path, thumb_rel_path }) => [rel_path, thumb_rel_path ?? []].flat()),
  )
}

async function removeFiles(photos: PhotoFiles, paths: string[]) {
  for (const path of paths) await photos.remove(path)
}
