// Adds and removes the photos and voice notes of the rooms: a file in the app's data directory and a
// row that names it. The file is written before its row and a photo's row goes before its file, so
// that no photo is ever shown without its picture.

import type { Fields } from '../../core/unknown-values.ts'
import { blobToBase64, dataUrlBase64, sha256OfBase64 } from '../base64.ts'
import {
  isEstimateTracked,
  queuePhotoDelete,
  queuePhotosAgain,
  queuePhotoUpload,
  refreshSyncState,
  roomIdsIn,
} from '../sync/outbox/index.ts'
import { addressOf, attachmentPlace } from './attachment-files.ts'
import { answered, guarded, type StoreContext } from './context.ts'
import { UPLOAD_STATE_LABELS } from './room-attachments.ts'
import { selectRow } from './rows.ts'
import type { AddedPhoto, AttachmentRow, EstimateRow, LocalRepository } from './types.ts'
import { readRecord, timeText } from './values.ts'

/**
 * Keeps the file store and the attachments table in step. The four add and remove calls run inside
 * guarded, which turns a thrown error into an answer with the matching sentence. Both adds hand a
 * row-writing callback to storeFile, which writes the file, runs the callback and answers the
 * address; hasLostRoom then looks whether the room still exists. A photo's row and its queue entry
 * share one transaction, and listeners are notified after it. Voice notes get a row but are not
 * queued.
 */
const TEXT = {
  photoNotSaved: (reason: string) => `Не удалось сохранить фото: ${reason}`,
  photoNotRemoved: (reason: string) => `Не удалось удалить фото: ${reason}`,
  noteNotSaved: (reason: string) => `Не удалось сохранить запись: ${reason}`,
  noteNotRemoved: (reason: string) => `Не удалось удалить запись: ${reason}`,
}

type AttachmentFile = Parameters<LocalRepository['writeAttachmentFile']>[0]

/**
 * Joins what the file needs with what the row needs, so that both are written from the same ids
 * and type.
 */
interface NewAttachment extends AttachmentFile {
  bytes: number
  addedAt: string
  capture?: Fields
}

export async function writeAttachmentFile(
  { fileStore, attachmentRoot }: StoreContext,
  file: AttachmentFile,
): Promise<string> {
  // Stands outside the try: an id that is not allowed as a name throws before a path exists, so
  // neither the write nor the removal below ever sees it.
  const place = attachmentPlace(attachmentRoot, file)
  try {
    return await fileStore.write({ ...place, base64: file.base64 })
  } catch (error) {
    // A full phone leaves half of the file behind.
    await fileStore.remove(`${place.dir}/${place.id}.${place.ext}`).catch(() => {})
    throw error
  }
}

/** A file that stays is removed by the clean-up of the next start. */
export async function removeAttachmentFile(
  { fileStore }: StoreContext,
  path: string,
): Promise<void> {
  // The failure is swallowed so that callers can go on: storeFile still throws its first error,
  // and a removal still answers ok.
  await fileStore.remove(path).catch(() => {})
}

/** Null when there is no such photo or no file: the sending then says so. */
export async function readAttachment(
  { db, fileStore }: StoreContext,
  photoId: string,
): ReturnType<LocalRepository['readAttachment']> {
  const photo = await selectRow<Pick<AttachmentRow, 'mime' | 'rel_path'>>(
    db,
    "SELECT mime, rel_path FROM attachments WHERE id = ? AND kind = 'photo'",
    [photoId],
  )
  // Without a row no file is read. The comparison with null on the next line matters, because an
  // empty file gives an empty string, which is still an answer.
  const base64 = photo && (await fileStore.read(photo.rel_path).catch(() => null))
  return photo && base64 !== null ? { mime: photo.mime, base64 } : null
}

export function addPhoto(
  store: StoreContext,
  request: Parameters<LocalRepository['addPhoto']>[0],
): ReturnType<LocalRepository['addPhoto']> {
  const { estimateId, roomId, imageDataUrl, mime = 'image/jpeg' } = request
  return guarded(TEXT.photoNotSaved, async () => {
    const base64 = dataUrlBase64(imageDataUrl)
    // The size is worked out from the length of the text, without decoding it: four characters
    // make 4 * 3 / 4 = 3 bytes.
    const photo: NewAttachment = {
      estimateId,
      roomId,
      id: store.idGen('photo'),
      mime,
      base64,
      bytes: Math.floor((base64.length * 3) / 4),
      addedAt: request.addedAt ?? timeText(),
      // Turned into text and back, so that this call answers the same as a later load.
      capture: readRecord(JSON.stringify(request.capture ?? null)),
    }
    // Set inside the callback, because storeFile passes back just the address.
    let queued = false
    const url = await storeFile(store, photo, async (path) => {
      // Hashed before the transaction opens, so that it holds the database no longer than its own
      // statements take. Without an account the hash is null.
      const sha256 = store.sync ? await sha256OfBase64(base64) : null
      queued = await store.transaction(() => insertPhoto(store, photo, path, sha256))
    })
    // Told after the transaction has ended, so a listener that looks into the queue finds the
    // upload there.
    if (queued) store.notify({ estimateId })
    // There are three cases: queued, local when there is an account but the estimate is not
    // tracked, and null without an account, which leaves state and label out of the answer.
    const uploadState = queued ? 'queued' : 'local'
    const isRoomGone = await hasLostRoom(store, request)
    return answered({
      photo: addedPhoto(photo, url, store.sync ? uploadState : null),
      ...(isRoomGone && { isRoomGone }),
    })
  })
}

export function removePhoto(
  store: StoreContext,
  { photoId }: { photoId: string },
): ReturnType<LocalRepository['removePhoto']> {
  return guarded(TEXT.photoNotRemoved, async () => {
    const photo = await selectRow<AttachmentRow>(
      store.db,
      "SELECT * FROM attachments WHERE id = ? AND kind = 'photo'",
      [photoId],
    )
    // A photo that is already gone counts as removed, so a repeated call does no harm.
    if (!photo) return answered({})
    // When this transaction fails, the error skips the lines below, and the photo keeps both its
    // row and its files.
    const queued = await store.transaction(() => deletePhoto(store, photo))
    await removeAttachmentFile(store, photo.rel_path)
    if (photo.thumb_rel_path) await removeAttachmentFile(store, photo.thumb_rel_path)
    if (queued) store.notify({ estimateId: photo.estimate_id })
    return answered({})
  })
}

export function addVoiceNote(
  store: StoreContext,
  request: Parameters<LocalRepository['addVoiceNote']>[0],
): ReturnType<LocalRepository['addVoiceNote']> {
  const { estimateId, roomId, blob } = request
  return guarded(TEXT.noteNotSaved, async () => {
    const id = store.idGen('voice')
    // The two || operators also pass over an empty string, which is what a Blob gives when its
    // type is unknown.
    const mime = request.mime || blob.type || 'audio/webm'
    const { size: bytes } = blob
    const addedAt = timeText()
    const base64 = await blobToBase64(blob)
    const note: NewAttachment = { estimateId, roomId, id, mime, base64, bytes, addedAt }
    // A note needs one insert and no queue entry, so exclusive is enough where a photo takes a
    // transaction. Its hash stays null.
    const url = await storeFile(store, note, (path) =>
      store.exclusive(() => insertAttachment(store, 'audio', note, path, null)),
    )
    const isRoomGone = await hasLostRoom(store, request)
    const added = { id, mime, bytes, addedAt, url }
    return answered({ note: added, ...(isRoomGone && { isRoomGone }) })
  })
}

export function removeVoiceNote(
  store: StoreContext,
  { noteId }: { noteId: string },
): ReturnType<LocalRepository['removeVoiceNote']> {
  const { db } = store
  return guarded(TEXT.noteNotRemoved, async () => {
    const note = await selectRow<Pick<AttachmentRow, 'rel_path'>>(
      db,
      "SELECT rel_path FROM attachments WHERE id = ? AND kind = 'audio'",
      [noteId],
    )
    // Here the file goes before the row, the other way round from a photo. If the delete then
    // fails, the row still names the note and the same call can be repeated.
    if (note) await removeAttachmentFile(store, note.rel_path)
    await store.exclusive(() =>
      db.run("DELETE FROM attachments WHERE id = ? AND kind = 'audio'", [noteId]),
    )
    return answered({})
  })
}

/**
 * Somebody else may have deleted the room or its estimate, and the page has yet to hear of that. A failure here is only
 * logged: the file is stored by now, and the employee would add it twice.
 */
async function hasLostRoom(
  { db }: StoreContext,
  { estimateId, roomId }: { estimateId: string; roomId: string },
): Promise<boolean> {
  const sql = 'SELECT doc_json, deleted_at FROM estimates WHERE id = ?'
  try {
    const estimate = await selectRow<Pick<EstimateRow, 'doc_json' | 'deleted_at'>>(db, sql, [
      estimateId,
    ])
    // An estimate without a row is not reported as lost. The answer is true for one marked as
    // deleted, or for one whose document no longer contains the room.
    if (!estimate) return false
    return estimate.deleted_at !== null || !roomIdsIn(estimate.doc_json).has(roomId)
  } catch (error) {
    console.warn('[phone-store] Помещение файла не прочитано', error)
    return false
  }
}

/** Writes the file and then its row; when the row fails, the file goes too. Answers its address. */
async function storeFile(
  store: StoreContext,
  file: AttachmentFile,
  storeRow: (path: string) => Promise<void>,
): Promise<string> {
  // The path that the file store answers goes into the row and to addressOf; it is not put
  // together a second time here.
  const path = await writeAttachmentFile(store, file)
  try {
    await storeRow(path)
  } catch (error) {
    await removeAttachmentFile(store, path)
    throw error
  }
  // From here on a failure must not look like a failed save: addressOf answers an empty address
  // instead of throwing.
  return addressOf(store.fileStore, path)
}

/** Answers whether the upload was queued. */
async function insertPhoto(
  store: StoreContext,
  photo: NewAttachment,
  path: string,
  sha256: string | null,
): Promise<boolean> {
  const { db, now } = store
  const { id: photoId, estimateId, roomId } = photo
  // The row comes first and stays even when the estimate is not tracked; the photo is then kept on
  // the phone without a queue entry. An error further down rejects the callback of the surrounding
  // transaction, so the caller removes the file as well.
  await insertAttachment(store, 'photo', photo, path, sha256)
  if (!store.sync || !(await isEstimateTracked(db, estimateId))) return false
  const moduleKey = await moduleKeyOf(store, estimateId)
  const opId = store.idGen('op')
  await queuePhotoUpload(db, { estimateId, moduleKey, photoId, roomId, sha256, opId, now })
  await refreshSyncState(db, estimateId)
  return true
}

/** Answers whether the service has to be told. */
async function deletePhoto(store: StoreContext, photo: AttachmentRow): Promise<boolean> {
  const { db, sync, now } = store
  const { id: photoId, estimate_id: estimateId, room_id: roomId } = photo
  let queued = false
  if (sync && (await isEstimateTracked(db, estimateId))) {
    const moduleKey = await moduleKeyOf(store, estimateId)
    const opId = store.idGen('op')
    // The queue itself decides whether the service must hear of the deletion. That answer is
    // passed up and settles whether removePhoto notifies.
    queued = await queuePhotoDelete(db, { estimateId, moduleKey, photoId, roomId, opId, now })
  }
  await db.run('DELETE FROM attachments WHERE id = ?', [photoId])
  const newOpId = () => store.idGen('op')
  // Other photos of the estimate are queued again just when a deletion was queued, and after this
  // photo's row is gone. Ids come from a function, so that the queue can draw as many as it needs.
  if (queued) await queuePhotosAgain(db, estimateId, { now, newOpId, freedRoomId: roomId })
  if (sync) await refreshSyncState(db, estimateId)
  return queued
}

async function insertAttachment(
  { db }: StoreContext,
  kind: AttachmentRow['kind'],
  { id, estimateId, roomId, mime, bytes, addedAt, capture }: NewAttachment,
  path: string,
  sha256: string | null,
): Promise<void> {
  // A photo without a capture, like a voice note, gets an SQL null and not the text "null".
  const captureText = capture ? JSON.stringify(capture) : null
  // upload_state and thumb_rel_path are not named here, so a new row starts with the table's own
  // defaults for them.
  await db.run(
    `INSERT INTO attachments (id, estimate_id, room_id, kind, rel_path, mime, bytes, created_at,
       sha256, capture_json) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [id, estimateId, roomId, kind, path, mime, bytes, addedAt, sha256, captureText],
  )
}

async function moduleKeyOf({ db }: StoreContext, estimateId: string): Promise<string> {
  const estimate = await selectRow<{ module_key: string }>(
    db,
    'SELECT module_key FROM estimates WHERE id = ?',
    [estimateId],
  )
  // A missing estimate gives an empty key instead of an error, so the queueing goes on.
  return estimate?.module_key ?? ''
}

function addedPhoto(
  { id, mime, bytes, capture, addedAt }: NewAttachment,
  url: string,
  uploadState: 'queued' | 'local' | null,
): AddedPhoto {
  // Spreading null or undefined adds no key, so a photo without a capture or an upload state
  // simply lacks those fields.
  return {
    id,
    mime,
    bytes,
    ...(capture && { capture }),
    addedAt,
    url,
    ...(uploadState && { uploadState, uploadLabel: UPLOAD_STATE_LABELS[uploadState] }),
  }
}
