/*
 * Follows photos that are taken before their estimate exists: they are kept as a draft's, taken
 * over by the first save, or dropped. What ties them together is newEstimateId, which gives the
 * same id for the same document name, so photo and estimate meet without knowing of each other.
 * Each test starts with one photo already stored for the first document.
 */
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
    // Every save repeats id null and seq 1, as a page does that never got an answer. Only the
    // document name tells the store that it is the same estimate.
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
  // A second photo was still on its way into the store during that save.
  expect((await photoIn(FIRST)).data.photo?.uploadState).toBe('queued')
  // One upload was queued by the save, the other by addPhoto itself, since the estimate was stored
  // by then. Both must name the estimate.
  expect(await rows("SELECT estimate_id FROM outbox WHERE op = 'photo.upload'")).toEqual([
    { estimate_id: estimate?.id },
    { estimate_id: estimate?.id },
  ])
})

test('a new estimate that was stored without an answer is stored once', async () => {
  const { save, rows } = await openWithDraftPhoto()
  await save(FIRST)
  // Revision 2 shows that the repeated save updated the row of the first one.
  expect((await save(FIRST)).data.estimate?.revision).toBe(2)
  expect(await rows('SELECT id FROM estimates')).toHaveLength(1)
})

test('what others have made of a new estimate since its first save is asked about', async () => {
  const { save, db } = await openWithDraftPhoto()
  await save(FIRST)
  // Stands for a change that came from the service. The next save still expects no revision, so it
  // must end as a conflict and not overwrite that change.
  await db.run('UPDATE estimates SET server_revision = 2, local_revision = 2')
  expect((await save(FIRST)).data.estimate?.syncState).toBe('conflict')
})

test('photos are those of a draft until its estimate is stored', async () => {
  const { store, save, photoIn, photoId } = await openWithDraftPhoto()
  await photoIn(SECOND)
  const drafts = async () => (await store.draftFiles()).data.drafts ?? new Map()
  expect([...(await drafts()).keys()]).toEqual([FIRST, SECOND].map(newEstimateId))
  expect((await drafts()).get(newEstimateId(FIRST))?.get('room-1')).toMatchObject({
    localPhotos: [{ id: photoId }],
  })
  await save(FIRST)
  expect([...(await drafts()).keys()]).toEqual([newEstimateId(SECOND)])
  await store.dropFiles(newEstimateId(FIRST)) // A stored estimate keeps its photos.
  const { estimate } = (await store.loadEstimate(newEstimateId(FIRST))).data
  expect(estimate?.rooms[0]?.localPhotos).toHaveLength(1)
})

test('nothing is left of a draft that nobody wants', async () => {
  const { store, files, rows } = await openWithDraftPhoto()
  await store.dropFiles(newEstimateId(FIRST))
  // Both the file and its row have to go.
  expect([files.size, await rows('SELECT * FROM attachments')]).toEqual([0, []])
})
