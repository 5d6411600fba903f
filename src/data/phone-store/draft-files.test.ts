import { expect, test } from 'vitest'
import { draftWith, openTestStore } from '../../../tests/phone-store.ts'
import { newEstimateId } from '../ids.ts'

const imageDataUrl = 'data:image/jpeg;base64,AAAA'
const [FIRST, SECOND] = ['document-1', 'document-2']

async function openWithDraftPhoto() {
  const opened = await openTestStore()
  const photoIn = (document: string) =>
    opened.store.addPhoto({ estimateId: newEstimateId(document), roomId: 'room-1', imageDataUrl })
  const { data } = await photoIn(FIRST)
  const save = (document: string) => {
    const request = { moduleKey: 'm', id: null, draft: draftWith(), expectedRevision: null }
    return opened.store.saveEstimate({ ...request, input: { document, seq: 1 } })
  }
  return { ...opened, photoIn, save, photoId: data.photo?.id }
}

test('the first save of an estimate takes the photos along that are older than its name', async () => {
  const { save, photoIn, photoId, rows } = await openWithDraftPhoto()
  const { estimate } = (await save(FIRST)).data
  expect(estimate?.rooms[0]?.localPhotos).toMatchObject([
    { id: photoId, uploadLabel: 'ожидает отправки' },
  ])
  // One that was on its way into the store during that save.
  expect((await photoIn(FIRST)).data.photo?.uploadState).toBe('queued')
  expect(await rows("SELECT estimate_id FROM outbox WHERE op = 'photo.upload'")).toEqual([
    { estimate_id: estimate?.id },
    { estimate_id: estimate?.id },
  ])
})

test('a new estimate that was stored without an answer is stored once', async () => {
  const { save, rows } = await openWithDraftPhoto()
  await save(FIRST)
  expect((await save(FIRST)).data.estimate?.revision).toBe(2)
  expect(await rows('SELECT id FROM estimates')).toHaveLength(1)
})

for (const isSavedFirst of [false, true])
  test(`photos follow the draft that was taken up again, stored ${isSavedFirst ? 'before' : 'after'} them`, async () => {
    const { store, save, photoId, rows } = await openWithDraftPhoto()
    const ids = { from: newEstimateId(FIRST), to: newEstimateId(SECOND) }
    if (isSavedFirst) await save(SECOND)
    const { files } = (await store.takeOverFiles(ids)).data
    expect(files?.get('room-1')?.localPhotos).toMatchObject([{ id: photoId }])
    if (!isSavedFirst) await save(SECOND)
    const uploads = await rows("SELECT estimate_id FROM outbox WHERE op = 'photo.upload'")
    expect(uploads).toEqual([{ estimate_id: ids.to }])
    // A stored estimate keeps its own.
    expect((await store.takeOverFiles({ from: ids.to, to: ids.from })).data.files?.size).toBe(0)
    await store.dropFiles(ids.to)
    expect((await store.loadEstimate(ids.to)).data.estimate?.rooms[0]?.localPhotos).toHaveLength(1)
  })

test('nothing is left of a draft that nobody wants', async () => {
  const { store, files, rows } = await openWithDraftPhoto()
  await store.dropFiles(newEstimateId(FIRST))
  expect([files.size, await rows('SELECT * FROM attachments')]).toEqual([0, []])
})
