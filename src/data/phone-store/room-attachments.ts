// The photos and voice notes of an estimate as the pages show them, by room.

import type { LocalPhoto } from '../data-source/contract.ts'
import { addressOf } from './attachment-files.ts'
import type { StoreContext } from './context.ts'
import type { RoomFiles } from './documents.ts'
import { selectRows } from './rows.ts'
import type { AttachmentRow, UploadState } from './types.ts'
import { readRecord } from './values.ts'

/**
 * The Record type demands a label for each upload state, so a new state does not compile until it
 * has one here.
 */
export const UPLOAD_STATE_LABELS: Record<UploadState, string> = {
  local: 'только на телефоне',
  queued: 'ожидает отправки',
  uploading: 'отправляется',
  uploaded: 'на сервере',
  failed: 'не отправлено',
}

export function selectAttachments(
  { db }: Pick<StoreContext, 'db'>,
  estimateId: string,
): Promise<AttachmentRow[]> {
  // Photos added in the same instant share created_at; rowid then keeps them in a steady order.
  return selectRows(
    db,
    `SELECT * FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL
     ORDER BY created_at, rowid`,
    [estimateId],
  )
}

export async function attachmentsByRoom(
  store: Pick<StoreContext, 'fileStore' | 'sync'>,
  rows: readonly AttachmentRow[],
): Promise<Map<string, RoomFiles>> {
  // The addresses are looked up side by side, but Promise.all keeps the order of the rows, so
  // entries[index] belongs to the row at that index.
  const entries = await Promise.all(rows.map((row) => entryOf(store, row)))
  const rooms = new Map<string, RoomFiles>()
  for (const [index, { room_id, kind }] of rows.entries()) {
    // A room without attachments gets no entry in the map, so a caller must be ready for
    // undefined.
    const room = rooms.get(room_id) ?? { localPhotos: [], localVoiceNotes: [] }
    // Any kind other than 'audio' lands among the photos.
    const list = kind === 'audio' ? room.localVoiceNotes : room.localPhotos
    list.push(entries[index] as LocalPhoto)
    rooms.set(room_id, room)
  }
  return rooms
}

async function entryOf(
  { fileStore, sync }: Pick<StoreContext, 'fileStore' | 'sync'>,
  row: AttachmentRow,
): Promise<LocalPhoto> {
  // A capture text that is missing or unreadable drops the field and keeps the photo.
  const capture = row.kind === 'photo' ? readRecord(row.capture_json) : undefined
  // Voice notes never leave the phone.
  const uploadState = row.kind === 'audio' ? 'local' : row.upload_state
  // With sync, a failed photo shows 'не отправлено' and its error if one is stored. Without sync
  // the upload fields are absent altogether.
  return {
    id: row.id,
    mime: row.mime ?? '',
    ...(capture && { capture }),
    bytes: row.bytes,
    width: row.width,
    height: row.height,
    addedAt: row.created_at,
    url: await addressOf(fileStore, row.rel_path),
    ...(sync && {
      uploadState,
      uploadLabel: UPLOAD_STATE_LABELS[uploadState],
      ...(row.upload_error && { uploadError: row.upload_error }),
      origin: row.origin,
    }),
  }
}
