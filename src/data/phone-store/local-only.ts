// Work that was never queued for the service, chiefly what was copied from the store without an
// account. It goes out only when the employee sends it.

import { sha256OfBase64 } from '../base64.ts'
import { messageOf } from '../failure-message.ts'
import { queueEstimateUpsert, queuePhotoUpload, refreshSyncState } from '../sync/outbox/index.ts'
import type { StoreContext } from './context.ts'
import { selectRow, selectRows } from './rows.ts'
import type { AttachmentRow, EstimateRow, LocalOnlyEntry } from './types.ts'

const TEXT = {
  unnamed: 'Без названия',
  chooseEstimates: 'Выберите сметы для отправки.',
  unreadablePhoto: (estimate: string, reason: string) =>
    `Фото сметы «${estimate}» не читается, поэтому ничего не отправлено. Снимите отметку с этой сметы или удалите фото. (${reason})`,
}

/** Only the phone has such an estimate, and no save queues it by itself. */
export const IS_PHONE_ONLY = `sync_state = 'local' AND server_revision IS NULL
  AND NOT EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id)`

type ListedEstimate = Pick<
  EstimateRow,
  'id' | 'customer_name' | 'updated_at' | 'server_number' | 'local_revision'
>
type SentPhoto = Pick<AttachmentRow, 'id' | 'estimate_id' | 'room_id' | 'rel_path' | 'sha256'>

const ESTIMATE_COLUMNS = 'id, customer_name, updated_at, server_number, local_revision'
const PHOTO_COLUMNS = 'id, estimate_id, room_id, rel_path, sha256'

/**
 * Counts things to send, not list entries: two estimates and three photos of a third, already sent
 * one make 5, while listLocalOnly shows 3 entries.
 */
export async function countLocalOnly(store: StoreContext, moduleKey: string): Promise<number> {
  const estimates = await phoneOnlyEstimates(store, moduleKey)
  return estimates.length + (await untrackedLocalPhotos(store, moduleKey)).length
}

export async function listLocalOnly(
  store: StoreContext,
  moduleKey: string,
): Promise<LocalOnlyEntry[]> {
  const estimates = await phoneOnlyEstimates(store, moduleKey)
  const photos = await untrackedLocalPhotos(store, moduleKey)
  // The set gives an estimate one entry however many photos it has. None is listed twice, because
  // untrackedLocalPhotos asks for a server revision or an outbox row, and IS_PHONE_ONLY excludes
  // both.
  for (const estimateId of new Set(photos.map(({ estimate_id }) => estimate_id))) {
    const estimate = await selectRow<ListedEstimate>(
      store.db,
      `SELECT ${ESTIMATE_COLUMNS} FROM estimates WHERE id = ?`,
      [estimateId],
    )
    if (estimate) estimates.push(estimate)
  }
  return estimates.map((estimate) => ({
    id: estimate.id,
    name: estimate.customer_name || TEXT.unnamed,
    updatedAt: estimate.updated_at,
    number: estimate.server_number,
  }))
}

/**
 * Without ids everything is sent; an empty list chooses nothing and gives 0. The result counts
 * estimates and separately queued photos, but not the photos that go along with their estimate.
 */
export async function enqueueLocalOnly(
  store: StoreContext,
  moduleKey: string,
  ids?: string[],
): Promise<number> {
  if (!store.sync) return 0
  if (ids !== undefined && !isTextList(ids)) throw new TypeError(TEXT.chooseEstimates)
  const isChosen = (id: string) => ids === undefined || ids.includes(id)
  // One transaction covers the whole choice, so a single unreadable photo undoes all that was
  // queued before it, as its message tells the employee. The helpers write through db directly:
  // asking for another transaction in here would wait for ever.
  const count = await store.transaction(async () => {
    const estimates = (await phoneOnlyEstimates(store, moduleKey)).filter(({ id }) => isChosen(id))
    for (const estimate of estimates) await queueWholeEstimate(store, moduleKey, estimate)
    const photos = await untrackedLocalPhotos(store, moduleKey)
    const chosenPhotos = photos.filter(({ estimate_id }) => isChosen(estimate_id))
    for (const photo of chosenPhotos) {
      await queuePhoto(store, moduleKey, photo)
      await refreshSyncState(store.db, photo.estimate_id)
    }
    return estimates.length + chosenPhotos.length
  })
  // Sending starts after the commit, when the queued rows are really stored, and not at all if
  // there were none.
  if (count > 0) store.notify({ bulk: true })
  return count
}

function phoneOnlyEstimates({ db }: StoreContext, moduleKey: string): Promise<ListedEstimate[]> {
  return selectRows(
    db,
    `SELECT ${ESTIMATE_COLUMNS} FROM estimates
     WHERE module_key = ? AND deleted_at IS NULL AND ${IS_PHONE_ONLY}
     ORDER BY created_at`,
    [moduleKey],
  )
}

/** Photos kept on the phone although their estimate is sent; the others travel with theirs. */
async function untrackedLocalPhotos(
  { db, sync }: StoreContext,
  moduleKey: string,
): Promise<SentPhoto[]> {
  // In a store without an account no photo is waiting for a service, so only estimates are counted
  // and listed there.
  if (!sync) return []
  return selectRows(
    db,
    `SELECT ${PHOTO_COLUMNS} FROM attachments
     WHERE kind = 'photo' AND deleted_at IS NULL AND upload_state = 'local' AND origin = 'local'
       AND estimate_id IN (
         SELECT id FROM estimates
         WHERE module_key = ? AND deleted_at IS NULL AND (server_revision IS NOT NULL
           OR EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id)))
     ORDER BY created_at`,
    [moduleKey],
  )
}

/**
 * Takes every photo of the estimate that is not deleted, whatever its upload state or origin,
 * unlike untrackedLocalPhotos. The estimate is queued before its photos, and the sync state is
 * refreshed last, when all of its operations are in place.
 */
async function queueWholeEstimate(
  store: StoreContext,
  moduleKey: string,
  { id: estimateId, local_revision: localVersion }: ListedEstimate,
): Promise<void> {
  const { db, now } = store
  const opId = store.idGen('op')
  await queueEstimateUpsert(db, { estimateId, moduleKey, localVersion, opId, now })
  const photos = await selectRows<SentPhoto>(
    db,
    `SELECT ${PHOTO_COLUMNS} FROM attachments
     WHERE estimate_id = ? AND kind = 'photo' AND deleted_at IS NULL ORDER BY created_at`,
    [estimateId],
  )
  for (const photo of photos) await queuePhoto(store, moduleKey, photo)
  await refreshSyncState(db, estimateId)
}

async function queuePhoto(store: StoreContext, moduleKey: string, photo: SentPhoto): Promise<void> {
  const { id: photoId, estimate_id: estimateId, room_id: roomId } = photo
  // The file is read only when the row has no digest yet.
  const sha256 = photo.sha256 ?? (await storeDigest(store, photo))
  const opId = store.idGen('op')
  const { now } = store
  await queuePhotoUpload(store.db, { estimateId, moduleKey, photoId, roomId, sha256, opId, now })
}

/**
 * Keeps the digest in the row, so that the file need not be read for it again. This runs inside
 * the transaction of enqueueLocalOnly, so a later failure there takes the stored digest back too.
 */
async function storeDigest({ db, fileStore }: StoreContext, photo: SentPhoto): Promise<string> {
  try {
    const sha256 = await sha256OfBase64(await fileStore.read(photo.rel_path))
    await db.run('UPDATE attachments SET sha256 = ? WHERE id = ?', [sha256, photo.id])
    return sha256
  } catch (error) {
    // The name is looked up only now, to tell the employee which estimate to leave out. The first
    // error stays attached as the cause.
    const estimate = await selectRow<Pick<EstimateRow, 'customer_name'>>(
      db,
      'SELECT customer_name FROM estimates WHERE id = ?',
      [photo.estimate_id],
    )
    const name = estimate?.customer_name || TEXT.unnamed
    throw new Error(TEXT.unreadablePhoto(name, messageOf(error)), { cause: error })
  }
}

/**
 * An empty list passes, since every holds for it.
 */
function isTextList(value: unknown): boolean {
  return Array.isArray(value) && value.every((id) => typeof id === 'string')
}
