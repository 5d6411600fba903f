/*
 * Exercises the outbox against a test store: work is queued, marked as sending, then settled with
 * an answer or a conflict, and the rows that remain are compared. Each test opens a store of its
 * own, so nothing carries over between them. The order matters, because an answer is taken only
 * for a row that is in 'sending' when it comes. Expectations read the tables themselves, mostly
 * outbox rows in the order of seq, along with the state stored on the estimate.
 */
import { expect, test } from 'vitest'
import { openTestStore } from '../../../../tests/phone-store.ts'
import { localId } from '../../ids.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { readStatus } from '../status.ts'
import {
  markOpApplied,
  markOpFailed,
  queueEstimateDelete,
  queueEstimateUpsert,
  queuePhotoDelete,
  queuePhotoUpload,
  recordConflict,
  refreshSyncState,
} from './index.ts'

const now = () => Date.UTC(2026, 4, 1)

/** An estimate "e" with a photo "p", neither of which was ever queued. */
async function openOutbox({ serverRevision = null as number | null } = {}) {
  const { store, db, rows } = await openTestStore({ idGen: localId })
  // A null server_revision means that the service has never had the estimate. The room "r" has to
  // be in the document, since refused photos are queued again only for rooms found there.
  await db.run(
    `INSERT INTO estimates (id, module_key, doc_json, created_at, updated_at, server_revision)
     VALUES ('e', 'm', '{"rooms":[{"id":"r"}]}', 't', 't', ?)`,
    [serverRevision],
  )
  // The digest must not be null: photos without one are passed over when refused uploads are
  // queued again.
  await db.run(
    `INSERT INTO attachments (id, estimate_id, room_id, kind, rel_path, created_at, sha256)
     VALUES ('p', 'e', 'r', 'photo', 'p.jpg', 't', 'digest')`,
  )
  let ids = 0
  // Every call uses up a number, even when the save folds into an older row and its key is never
  // stored. The tests count calls, not rows, to know which key a row has.
  const operation = () => {
    ids += 1
    return { estimateId: 'e', moduleKey: 'm', opId: `op-${ids}`, now }
  }
  const photo = () => ({ ...operation(), photoId: 'p', roomId: 'r', sha256: 'digest' })
  const save = (localVersion: number) => queueEstimateUpsert(db, { ...operation(), localVersion })
  const estimate = async () => (await rows("SELECT * FROM estimates WHERE id = 'e'"))[0]
  // Rows without a local version, such as photos and deletions, come out as pairs instead of
  // triples.
  const queue = async () =>
    (await rows('SELECT op, state, local_version FROM outbox ORDER BY seq')).map(
      ({ op, state, local_version }) => [op, state, ...(local_version ? [local_version] : [])],
    )
  return { store, db, rows, operation, photo, save, estimate, queue }
}

/**
 * Does by hand what a claim does to the state. first_sent_at is needed too: a deletion takes the
 * service to know the estimate only if a sending row has it set.
 */
const startSending = (db: DatabaseAdapter, opId: string) =>
  db.run("UPDATE outbox SET state = 'sending', first_sent_at = 't' WHERE op_id = ?", [opId])

test('saves pile up in the newest queued row only', async () => {
  const { db, photo, save, queue } = await openOutbox()
  for (const version of [1, 2, 3]) await save(version)
  expect(await queue()).toEqual([['estimate.upsert', 'queued', 3]])
  // The three saves took op-1 to op-3, though only op-1 was stored, so the photo gets op-4. It is
  // now the newest queued row, which keeps the next save out of the row before it.
  await queuePhotoUpload(db, photo())
  await save(4) // op-5
  await startSending(db, 'op-5')
  // The row of version 4 is already on its way and no longer counts as queued. The newest queued
  // row is the photo again, so version 5 gets its own row.
  await save(5)
  expect(await queue()).toEqual([
    ['estimate.upsert', 'queued', 3],
    ['photo.upload', 'queued'],
    ['estimate.upsert', 'sending', 4],
    ['estimate.upsert', 'queued', 5],
  ])
})

test('a deletion goes out only when the service may have the estimate', async () => {
  const unknown = await openOutbox()
  await unknown.save(1)
  expect(await queueEstimateDelete(unknown.db, unknown.operation())).toBe(false)
  expect(await unknown.queue()).toEqual([['estimate.upsert', 'cancelled', 1]])
  // A cancelled row is neither active nor failed, and without a server revision the estimate
  // cannot count as synced, which leaves 'local'.
  expect(await refreshSyncState(unknown.db, 'e')).toBe('local')

  const onItsWay = await openOutbox()
  await onItsWay.save(1)
  await startSending(onItsWay.db, 'op-1')
  await queuePhotoUpload(onItsWay.db, onItsWay.photo())
  // The save on its way may have reached the service, so the deletion must follow it although
  // server_revision is still null. Only the waiting photo is cancelled.
  expect(await queueEstimateDelete(onItsWay.db, onItsWay.operation())).toBe(true)
  expect(await onItsWay.queue()).toEqual([
    ['estimate.upsert', 'sending', 1],
    ['photo.upload', 'cancelled'],
    ['estimate.delete', 'queued'],
  ])
})

test('a deleted photo is taken back from the queue, or from the service', async () => {
  const { db, photo, queue } = await openOutbox()
  await queuePhotoUpload(db, photo())
  expect(await queuePhotoDelete(db, photo())).toBe(false)
  await queuePhotoUpload(db, photo()) // op-3
  await startSending(db, 'op-3')
  // An upload that was sent may have arrived, so its row stays and a deletion is queued behind it.
  // The first upload was still queued, and cancelling it was enough.
  expect(await queuePhotoDelete(db, photo())).toBe(true)
  expect((await queue()).map(([, state]) => state)).toEqual(['cancelled', 'sending', 'queued'])
})

test('a confirmation counts once, and only for the delivery that it answers', async () => {
  const { db, save, estimate } = await openOutbox()
  await save(1)
  await startSending(db, 'op-1')
  const confirm = (opId: string) => markOpApplied(db, { op_id: opId }, { revision: 4, now })
  expect(await confirm('op-0')).toBe(false)
  expect(await confirm('op-1')).toBe(true)
  expect(await estimate()).toMatchObject({
    server_revision: 4,
    synced_local_version: 1,
    sync_state: 'synced',
  })
  // The row is 'applied' by now, and the lookup by key takes only rows in 'sending'.
  expect(await confirm('op-1')).toBe(false)
})

test('of all documents sent, the queue keeps the last one only', async () => {
  const { db, save, photo, rows } = await openOutbox()
  await queuePhotoUpload(db, photo())
  for (const version of [1, 2, 3]) {
    await save(version)
    // The photo took op-1, so version 1 goes out as op-2 and version 3 as op-4. The photo stays
    // queued throughout, so no save folds into another.
    const opId = `op-${version + 1}`
    // Queueing a save stores no payload, so the test writes the body itself.
    await db.run('UPDATE outbox SET payload_json = ? WHERE op_id = ?', [`{"v":${version}}`, opId])
    await startSending(db, opId)
    await markOpApplied(db, { op_id: opId }, { revision: version, now })
  }
  const payloads = await rows('SELECT payload_json FROM outbox ORDER BY seq')
  expect(payloads.map(({ payload_json }) => payload_json)).toEqual([
    expect.stringContaining('"photoId":"p"'),
    null,
    null,
    '{"v":3}',
  ])
})

const photoConfirmations: [confirmed: number, stored: number][] = [
  [6, 6], // one ahead: the photo itself
  [7, 5], // two ahead: somebody else's edit is still to come
]
for (const [confirmed, stored] of photoConfirmations)
  test(`a photo confirmed at revision ${confirmed} over 5 leaves ${stored}`, async () => {
    const { db, photo, rows, estimate } = await openOutbox({ serverRevision: 5 })
    await queuePhotoUpload(db, photo())
    await startSending(db, 'op-1')
    await markOpApplied(db, { op_id: 'op-1' }, { revision: confirmed, now })
    // The known revision is 5, so 6 is adopted as 5 + 1, while 7 is not and 5 stays. The photo
    // counts as uploaded either way.
    expect((await estimate())?.server_revision).toBe(stored)
    expect(await rows('SELECT upload_state FROM attachments')).toEqual([
      { upload_state: 'uploaded' },
    ])
  })

test('photos refused together with their estimate go out once the service has it', async () => {
  const { db, photo, save, queue, estimate } = await openOutbox()
  await save(1)
  await queuePhotoUpload(db, photo())
  // The photo's 404 matters: only uploads refused with that status are queued again when the
  // estimate is first confirmed. After the first refusal the photo still waits, so the state turns
  // to 'error' only after the second.
  for (const [opId, status] of [
    ['op-1', 400],
    ['op-2', 404],
  ] as const) {
    await startSending(db, opId)
    await markOpFailed(db, { op_id: opId }, { status, message: 'Отказ', now })
  }
  expect((await estimate())?.sync_state).toBe('error')
  await save(2)
  await startSending(db, 'op-3')
  // server_revision was null until this answer, which is what sets off the search for refused
  // photos. The old upload row is cancelled and a new one queued, hence 'pending' below.
  await markOpApplied(db, { op_id: 'op-3' }, { revision: 1, now })
  expect((await queue()).map(([op, state]) => `${op} ${state}`)).toEqual([
    'estimate.upsert failed',
    'photo.upload cancelled',
    'estimate.upsert applied',
    'photo.upload queued',
  ])
  expect((await estimate())?.sync_state).toBe('pending')
})

/** The service has the estimate and a photo "q"; it has refused the photo "p". */
async function openWithRefusedPhoto() {
  const opened = await openOutbox({ serverRevision: 5 })
  const { db, photo } = opened
  await db.run(
    `INSERT INTO attachments (id, estimate_id, room_id, kind, rel_path, created_at, upload_state,
       origin) VALUES ('q', 'e', 'r', 'photo', 'q.jpg', 't', 'uploaded', 'server')`,
  )
  // Makes the estimate itself count as synced, so that an error can come only from the photo.
  await db.run('UPDATE estimates SET synced_local_version = local_revision')
  await queuePhotoUpload(db, photo())
  await startSending(db, 'op-1')
  await markOpFailed(db, { op_id: 'op-1' }, { status: 400, message: 'Мест нет', now })
  return opened
}

test('a photo that its room had no place for goes out once there is one', async () => {
  const { store, queue } = await openWithRefusedPhoto()
  // For a freed room, queuePhotosAgain takes its failed photos whatever their status, so the 400
  // does not keep "p" back. "q" came from the service, so its removal has to be sent although this
  // phone never uploaded it.
  await store.removePhoto({ photoId: 'q' })
  expect((await queue()).map(([op, state]) => `${op} ${state}`)).toEqual([
    'photo.upload cancelled',
    'photo.delete queued',
    'photo.upload queued',
  ])
})

test('a refused photo that was removed, or whose room was, holds nothing up', async () => {
  const removed = await openWithRefusedPhoto()
  expect(await readStatus(removed.db, 'e')).toMatchObject({ state: 'error' })
  // The service refused "p", so no deletion is queued that would leave the estimate pending. With
  // the failed upload cancelled, only "q" is counted.
  await removed.store.removePhoto({ photoId: 'p' })
  expect(await readStatus(removed.db, 'e')).toMatchObject({
    state: 'synced',
    attachments: { photos: 1, uploaded: 1, failed: 0 },
  })
  const { db } = await openWithRefusedPhoto()
  // Both photos belong to the room "r", so neither counts once the document lacks it, though their
  // rows remain.
  await db.run(`UPDATE estimates SET doc_json = '{"rooms":[]}'`)
  expect((await readStatus(db, 'e'))?.attachments).toMatchObject({ photos: 0, failed: 0 })
})

test('a conflict brings a deleted estimate back and keeps the refused deletion in mind', async () => {
  const { db, operation, rows, estimate, queue } = await openOutbox({ serverRevision: 5 })
  // Queueing a deletion does not mark the estimate as deleted, so the test sets the mark itself.
  await db.run("UPDATE estimates SET deleted_at = 't'")
  await queueEstimateDelete(db, operation())
  const conflict = { estimateId: 'e', opId: 'op-1', now }
  await recordConflict(db, {
    ...conflict,
    kind: 'delete_rejected',
    server: { revision: 6, notes: 'их правка' },
    message: 'Удаление не выполнено.',
  })
  expect(await estimate()).toMatchObject({ deleted_at: null, sync_state: 'conflict' })
  expect(await queue()).toEqual([['estimate.delete', 'cancelled']])
  // The next report could not fetch the version: the known one is what the employee chooses from.
  const second = { ...conflict, kind: 'revision', server: null, message: 'Изменена.' } as const
  await recordConflict(db, second)
  // The second report adds no row, and the first kind and message stay along with revision 6.
  expect(await rows('SELECT kind, message, server_revision FROM conflicts')).toEqual([
    { kind: 'delete_rejected', message: 'Удаление не выполнено.', server_revision: 6 },
  ])
})
