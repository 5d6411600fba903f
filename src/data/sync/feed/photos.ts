// Brings the service's photos to the phone and removes those that the service no longer has. A photo
// that only the phone has is never touched.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import { opId } from '../../ids.ts'
import { estimateRow, selectRows } from '../../phone-store/rows.ts'
import type { AttachmentRow, EstimateRow } from '../../phone-store/types.ts'
import { queuePhotosAgain, refreshSyncState } from '../outbox/index.ts'
import { hearAgain, isVersionFromBackup, seenVersions } from '../restored/seen-versions.ts'
import { integerOrNull, roomsOf, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { type Pass, readEstimate, uploadedPhotoIds } from './pass.ts'
import {
  type Download,
  fetchPhoto,
  isBeingDeleted,
  isUnderWay,
  removeFiles,
  type ServerPhoto,
} from './photo-download.ts'

type Unmatched = Pick<EstimateRow, 'id' | 'server_revision'>
/**
 * Must name the same columns as `PHOTO_COLUMNS`; the SQL is a plain string, so the compiler does
 * not notice a difference.
 */
type PhotoRow = Pick<
  AttachmentRow,
  'id' | 'room_id' | 'rel_path' | 'thumb_rel_path' | 'upload_state' | 'origin'
>

const PHOTO_COLUMNS = 'id, room_id, rel_path, thumb_rel_path, upload_state, origin'

/** An answer of the service. Fetching its photos may take minutes. */
interface Told {
  version: ServerEstimate
  /** Photos that the service had before it was asked. */
  uploadedBefore: Set<string>
  heardMs: number
}

/**
 * A failed estimate does not keep the others from being matched, and the last failure is the one
 * answered. A `stop` from reading an estimate ends the whole run at once.
 */
export async function matchPhotos(pass: Pass): Promise<SyncPassResult | null> {
  const { photos, session } = pass
  if (!photos || !session.fetchBinary) return null
  const download: Download = { ...pass, photos, fetchBinary: session.fetchBinary }
  // Comes before the loop, so that estimates which already agree drop out of `unmatched` and are
  // not gone through one by one.
  await markMatched(pass)
  let failure: SyncPassResult | null = null
  for (const estimate of await unmatched(pass)) {
    const listed = pass.list?.estimates.get(estimate.id)
    // The list serves only while it tells of the same revision as the phone's row. With 5 in the
    // list and 6 in the row, the estimate is read anew.
    const isCurrent = listed && integerOrNull(listed.revision) === estimate.server_revision
    // Must be read before the service is asked. A photo whose upload ended between the answer and
    // this look would otherwise count as known to the service, and its absence from the answer as
    // a removal.
    const uploadedBefore =
      (isCurrent && pass.list?.uploadedBefore) || (await uploadedPhotoIds(pass, estimate.id))
    const read = isCurrent ? { value: listed } : await readEstimate(pass, estimate.id)
    if (read.stop) return read.stop
    if (!read.value) continue
    const heardMs = (isCurrent && pass.list?.heardMs) || pass.now()
    const told = { version: read.value, uploadedBefore, heardMs }
    const result = await matchEstimate(download, estimate.id, told)
    failure = result ?? failure
  }
  return failure
}

/**
 * An estimate never checked counts as -1, so even revision 0 is behind. Estimates with any
 * conflict wait until it is settled.
 */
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
  // Comparing and marking share one transaction, so the revision that is copied below is the one
  // that was compared.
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
      // Equal counts and each stored id found on the service mean equal sets. With `a, b` here and
      // `a, c` there the counts agree, but `b` is not found. A photo not yet sent also makes the
      // sets differ, and the estimate goes through the loop.
      return stored.length === onService.size && stored.every((photoId) => onService.has(photoId))
    })
    if (matched.length === 0) return
    const ids = matched.map(({ id }) => id)
    await noteSeen(
      pass,
      ids.flatMap((id) => onPhone.get(id) ?? []),
    )
    // The ids travel as one JSON parameter, so their number does not run into SQLite's limit on
    // bound variables.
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

/**
 * Rooms without a photo array give nothing, and entries without a text id are dropped. `roomId` is
 * set after the spread, so the room that holds the photo wins over a field of that name in the
 * photo.
 */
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
  told: Told,
): Promise<SyncPassResult | null> {
  const onService = photosOf(told.version)
  const onPhone = new Set((await photoRows(download, estimateId)).map(({ id }) => id))
  let failure: SyncPassResult | null = null
  let isComplete = true
  for (const photo of onService) {
    // A photo whose deletion is still on its way out is not brought back, and skipping it does not
    // make the match incomplete.
    if (onPhone.has(photo.id) || (await isBeingDeleted(download, photo.id))) continue
    const end = await fetchPhoto(download, estimateId, photo)
    if (end !== 'done') isComplete = false
    if (typeof end === 'object') failure = end
  }
  // Holds photos that failed to download as well: the service has them, so `finish` must not take
  // them for removed.
  const names = new Set(onService.map(({ id }) => id))
  await finish(download, estimateId, told, { names, isComplete })
  return failure
}

function photoRows({ db }: Pass, estimateId: string): Promise<PhotoRow[]> {
  const sql = `SELECT ${PHOTO_COLUMNS} FROM attachments WHERE estimate_id = ? AND kind = 'photo'`
  return selectRows(db, sql, [estimateId])
}

/**
 * Removes what the service no longer has and remembers that the photos were matched. A photo that
 * was still being uploaded when the service answered is no removed one. One that it took and never showed
 * may have been lost with a restored backup: it is sent once more, and the answer tells.
 */
async function finish(
  pass: Download,
  estimateId: string,
  { version, uploadedBefore, heardMs }: Told,
  known: { names: Set<string>; isComplete: boolean },
): Promise<void> {
  const { db, transaction, photos, changed, now } = pass
  const revision = integerOrNull(version.revision)
  const removed = await transaction(async () => {
    const estimate = await estimateRow(db, estimateId)
    // An answer older than the row proves nothing about removals: if it tells of revision 4 and
    // the phone is at 5 by now, nothing is touched and a later pass looks again.
    if (!estimate || revision === null || (estimate.server_revision ?? 0) > revision) return []
    // The answer that would have told the time of this version may have been lost.
    const seen = (await seenVersions(db, estimateId)).get(estimateId)
    if (estimate.server_revision === revision && !isVersionFromBackup(seen, version, heardMs))
      await hearAgain(db, version, heardMs)
    // Photos that were not sent yet are left out, since the service cannot be expected to show
    // them.
    const lacking = (await photoRows(pass, estimateId)).filter(
      ({ id, origin, upload_state }) =>
        !known.names.has(id) && (origin === 'server' || upload_state === 'uploaded'),
    )
    const settled: PhotoRow[] = []
    // A lacking photo is settled if it had been uploaded before the question and nothing is under
    // way for it. The others may just have crossed with the answer and are left for another pass.
    for (const photo of lacking)
      if (uploadedBefore.has(photo.id) && !(await isUnderWay(pass, photo.id))) settled.push(photo)
    const gone = settled.filter(({ origin }) => origin === 'server')
    for (const { id } of gone) await db.run('DELETE FROM attachments WHERE id = ?', [id])
    // These the service took but never showed. They go back to 'queued' before `queuePhotosAgain`
    // runs, and their rows and files stay.
    for (const { id, origin } of settled)
      if (origin === 'local')
        await db.run("UPDATE attachments SET upload_state = 'queued' WHERE id = ?", [id])
    // More settled than gone means that at least one local photo was set back to 'queued', such as
    // 3 settled with 2 gone.
    if (settled.length > gone.length) await queuePhotosAgain(db, estimateId, { now, newOpId: opId })
    await noteSeen(pass, known.names)
    for (const freedRoomId of new Set(gone.map(({ room_id }) => room_id)))
      await queuePhotosAgain(db, estimateId, { now, newOpId: opId, freedRoomId })
    if (settled.length > 0) await refreshSyncState(db, estimateId)
    // The revision is noted only when each download succeeded and no lacking photo is in doubt.
    // With 2 lacking and 1 settled the estimate stays behind, and `unmatched` finds it again.
    if (known.isComplete && settled.length === lacking.length)
      await db.run('UPDATE estimates SET photos_checked_revision = ? WHERE id = ?', [
        revision,
        estimateId,
      ])
    return gone
  })
  if (removed.length === 0) return
  changed.add(estimateId)
  // Files go after the transaction has ended: had it failed, the rows would still be there and
  // need them. A missing thumbnail becomes an empty array, which `flat` drops.
  await removeFiles(
    photos,
    removed.flatMap(({ rel_path, thumb_rel_path }) => [rel_path, thumb_rel_path ?? []].flat()),
  )
}
