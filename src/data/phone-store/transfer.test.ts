/*
 * Copies the work of a store without sync into freshly migrated account databases, then opens a
 * store on the copy to see what arrived. Source and accounts share one file store, so only the
 * attachment root keeps their files apart. The marks in the two databases carry the state from one
 * transfer to the next, which is why the order of the calls matters.
 */
import { expect, test, vi } from 'vitest'
import type { memoryFiles } from '../../../platform/phone-shell/memory-files.ts'
import { memoryDatabase } from '../../../platform/phone-shell/sqlite.ts'
import { named, openTestStore } from '../../../tests/phone-store.ts'
import { migrateSchema } from './schema.ts'
import { transferLegacyWork } from './transfer.ts'

/**
 * btoa takes no Cyrillic, so each letter becomes an x first: six letters give the bytes of
 * "xxxxxx".
 */
const PICTURE = `data:image/jpeg;base64,${btoa('снимок'.replace(/./g, 'x'))}`

async function oldWork() {
  const old = await openTestStore({ sync: false, attachmentRoot: 'korvant-attachments' })
  const saved = await old.save(named('Иванов'))
  const estimateId = saved.data.estimate?.id ?? ''
  const photo = { estimateId, roomId: 'room-1', imageDataUrl: PICTURE }
  const kept = await old.store.addPhoto(photo)
  const dropped = await old.store.addPhoto(photo)
  await old.store.removePhoto({ photoId: dropped.data.photo?.id ?? '' })
  return { ...old, estimateId, photoId: kept.data.photo?.id ?? '' }
}

/**
 * The schema has to be there before the transfer, which also looks for known ids in
 * access_review_estimates. The store is opened only on demand, after the copying.
 */
async function account(old: Awaited<ReturnType<typeof oldWork>>, scope: string) {
  const targetDb = await memoryDatabase()
  await migrateSchema(targetDb)
  const request = {
    sourceDb: old.db,
    targetDb,
    sourceFiles: old.fileStore,
    targetFiles: old.fileStore,
    moduleKey: 'company',
    attachmentRoot: `files/accounts/${scope}/attachments`,
    targetScope: scope,
  }
  return { request, store: () => openTestStore({ db: targetDb, fileStore: old.fileStore }) }
}

test('old work is copied once, with its photos, into one account only, and so is what comes later', async () => {
  const old = await oldWork()
  const first = await account(old, 'account_a')
  expect(await transferLegacyWork(first.request)).toEqual({ alreadyCopied: false, count: 1 })
  expect(await transferLegacyWork(first.request)).toEqual({ alreadyCopied: true, count: 1 })

  const { store } = await first.store()
  const copy = (await store.loadEstimate(old.estimateId)).data.estimate
  expect(copy).toMatchObject({ customer: { name: 'Иванов' }, moduleKey: 'company' })
  expect(copy?.rooms[0]).toMatchObject({ localPhotos: [{ id: old.photoId }] })
  expect(await store.countLocalOnly('company')).toBe(1)
  const path = `files/accounts/account_a/attachments/${old.estimateId}/room-1/${old.photoId}.jpg`
  expect(await old.fileStore.read(path)).toBe(PICTURE.split(',')[1])

  const later = await old.save(named('Петров'))
  const photo = { estimateId: later.data.estimate?.id ?? '', roomId: 'room-1' }
  await old.store.addPhoto({ ...photo, imageDataUrl: PICTURE })
  // Neither the edit in the source nor the deletion in the account brings this estimate over
  // again, because its id is known there. Only the later one is copied, and the total in the mark
  // goes from 1 to 2.
  await old.save(named('Иванов, правка'), old.estimateId)
  await store.deleteEstimate(old.estimateId)
  expect(await transferLegacyWork(first.request)).toEqual({ alreadyCopied: false, count: 1 })
  expect(await transferLegacyWork(first.request)).toEqual({ alreadyCopied: true, count: 2 })
  expect(await store.listLocalOnly('company')).toMatchObject([{ name: 'Петров' }])
  expect(await store.countLocalOnly('company')).toBe(1)

  // The source is bound to account_a already, so even an empty second database is refused before
  // anything is copied.
  const second = await account(old, 'account_b')
  await expect(transferLegacyWork(second.request)).rejects.toThrow('уже выбрана для другого')
})

test('a file that cannot be copied leaves the account untouched, and the copy can be repeated', async () => {
  const old = await oldWork()
  const { request, store } = await account(old, 'account_a')
  const refusing = {
    ...old.fileStore,
    // The kept photo makes the transfer fail; for the removed one a missing file would be
    // tolerated.
    copyFrom: () => Promise.reject(new Error('no space')),
  } as ReturnType<typeof memoryFiles>
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await expect(transferLegacyWork({ ...request, targetFiles: refusing })).rejects.toThrow(
    'Копирование не завершено',
  )
  warnings.mockRestore()
  expect((await (await store()).store.listEstimates('company')).data.estimates).toEqual([])
  // The binding from the failed try names the same account, and the mark of copied work was not
  // kept, so this counts as a first copy.
  expect(await transferLegacyWork(request)).toEqual({ alreadyCopied: false, count: 1 })
})
