// Photos that are older than their estimate: an estimate is stored once it has a name, a photo at once. They
// lie under the id that the estimate will get.

import { queuePhotosAgain } from '../sync/outbox/index.ts'
import { removeAttachmentFile } from './attachments.ts'
import { answered, guarded, type StoreContext } from './context.ts'
import { attachmentsByRoom, selectAttachments } from './room-attachments.ts'
import { selectRows } from './rows.ts'
import type { AttachmentRow, FilesByRoom, LocalRepository } from './types.ts'

const TEXT = {
  notRead: (reason: string) => `Не удалось прочитать фото черновика: ${reason}`,
  notDropped: (reason: string) => `Не удалось удалить фото черновика: ${reason}`,
}

/**
 * Any row in estimates counts, even one marked as deleted, so the photos of a deleted estimate are
 * not taken for those of a draft.
 */
const HAS_NO_ESTIMATE = 'estimate_id NOT IN (SELECT id FROM estimates)'
const OF_DRAFT = `estimate_id = ? AND ${HAS_NO_ESTIMATE}`

/** Inside the transaction that stores the estimate for the first time. */
export async function queueDraftPhotos(
  { db, sync, idGen, now }: StoreContext,
  estimateId: string,
): Promise<void> {
  const newOpId = () => idGen('op')
  // Without an account nothing is queued. The photos need no moving either way, because they
  // already lie under the estimate's id.
  if (sync) await queuePhotosAgain(db, estimateId, { now, newOpId, isEveryone: true })
}

export function draftFiles(store: StoreContext): ReturnType<LocalRepository['draftFiles']> {
  return guarded(TEXT.notRead, async () => {
    const drafts = await selectRows<Pick<AttachmentRow, 'estimate_id'>>(
      store.db,
      `SELECT DISTINCT estimate_id FROM attachments WHERE ${HAS_NO_ESTIMATE}`,
    )
    // The outer key is the estimate's id, the inner one the room's.
    const files = new Map<string, FilesByRoom>()
    for (const { estimate_id: id } of drafts)
      files.set(id, await attachmentsByRoom(store, await selectAttachments(store, id)))
    return answered({ drafts: files })
  })
}

export function dropFiles(
  store: StoreContext,
  estimateId: string,
): ReturnType<LocalRepository['dropFiles']> {
  return guarded(TEXT.notDropped, async () => {
    // The paths are read and the rows deleted under the same condition in one transaction, so no
    // save can store the estimate in between. If it has been stored already, nothing matches and
    // its photos stay.
    const dropped = await store.transaction(async () => {
      const rows = await selectRows<Pick<AttachmentRow, 'rel_path'>>(
        store.db,
        `SELECT rel_path FROM attachments WHERE ${OF_DRAFT}`,
        [estimateId],
      )
      await store.db.run(`DELETE FROM attachments WHERE ${OF_DRAFT}`, [estimateId])
      return rows
    })
    // Files are removed only after the commit; a rollback would otherwise bring back rows whose
    // files are gone.
    for (const { rel_path } of dropped) await removeAttachmentFile(store, rel_path)
    return answered({})
  })
}
