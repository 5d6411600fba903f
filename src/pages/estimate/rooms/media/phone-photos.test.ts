/*
 * Checks how photos get from a file or the camera into a room, and what becomes of those that
 * can't be stored yet. The data source, the file reader and the document are fakes, set up anew
 * before each test along with a draft of one room. The tests then shift a single condition, such
 * as a save under way, a slow file or a full room, and look at the room, the unstored files or the
 * status line.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../../tests/state-as-found.ts'
import { openRoom } from '../../../../core/estimate-model/sample.ts'
import { PHOTO_LIMITS } from '../../../../core/photo-limits.ts'
import type { RoomWithAttachments } from '../../../../data/data-source/contract.ts'
import { emptyDraft } from '../../facts.ts'
import { state } from '../../state.ts'
import { homeOf, noteStoredEstimate } from './file-home.ts'
import { addLocalPhoto, takeLocalPhotoWithCamera } from './phone-photos.ts'
import { dropUnstored, unstoredFiles } from './unstored-files.ts'

leaveAsFound(state)
// Unstored files outlive a test, as they are not part of the state. homeOf reads the open
// document, so this needs the state that the test has set.
afterEach(() => {
  unstoredFiles(homeOf(room.id)).forEach(dropUnstored)
  vi.unstubAllGlobals()
})

let room: RoomWithAttachments
let addPhoto: ReturnType<typeof vi.fn>

beforeEach(() => {
  class Reader {
    result = 'data:image/jpeg;base64,AAAA'
    onload = () => {}
    readAsDataURL(file?: Blob) {
      if (!file) throw new TypeError('No file')
      // Answers in a microtask, so a handler that is set just after the call is still in time.
      queueMicrotask(() => this.onload())
    }
  }
  vi.stubGlobal('FileReader', Reader)
  vi.stubGlobal('document', { getElementById: () => ({ textContent: '' }) })
  room = openRoom([])
  // The call is counted before this runs, so the first photo gets photo-1. The time comes back
  // unchanged, because the room sorts by it.
  addPhoto = vi.fn(async ({ addedAt }: { addedAt: string }) => ({
    ok: true,
    status: 200,
    data: { photo: { id: `photo-${addPhoto.mock.calls.length}`, addedAt } },
  }))
  Object.assign(state, {
    dataSource: { kind: 'local', addPhoto },
    inputDocument: 'document-1',
    draft: { ...emptyDraft(), rooms: [room] },
    savedRoomIds: new Set([room.id]),
  })
})

test('a photo is written while its room is still being saved', async () => {
  state.savedRoomIds.clear()
  Object.assign(state, { saving: true })
  const isAdded = addLocalPhoto(homeOf(room.id), new Blob(['picture']))
  // Has to happen while saving is still true: the write may not wait for the save.
  await expect.poll(() => addPhoto).toHaveBeenCalled()
  Object.assign(state, { saving: false })
  state.savedRoomIds.add(room.id)
  expect(await isAdded).toBe(true)
})

test('a photo that can’t be read yet holds up no other, and keeps its place among them', async () => {
  const home = homeOf(room.id)
  const finish: (() => void)[] = []
  class Reader {
    result = 'data:image/jpeg;base64,AAAA'
    onload = () => {}
    readAsDataURL() {
      finish.push(() => this.onload())
    }
  }
  vi.stubGlobal('FileReader', Reader)
  // Only the date is faked, so promises run as usual. Each photo takes its time when it is added,
  // which puts the slow one 1,000 ms ahead.
  vi.useFakeTimers({ toFake: ['Date'] })
  const isSlowAdded = addLocalPhoto(home, new Blob(['slow']))
  vi.advanceTimersByTime(1000)
  const isQuickAdded = addLocalPhoto(home, new Blob(['quick']))
  vi.useRealTimers()
  finish[1]?.()
  expect(await isQuickAdded).toBe(true)
  expect(room.localPhotos).toHaveLength(1)
  finish[0]?.()
  expect(await isSlowAdded).toBe(true)
  // The quick photo was stored first and is photo-1, yet the slow one stands before it, as it was
  // added earlier.
  expect(room.localPhotos?.map(({ id }) => id)).toEqual(['photo-2', 'photo-1'])
})

test('a camera that is closed without a word leaves no photo, and can be opened again', async () => {
  const home = homeOf(room.id)
  await takeLocalPhotoWithCamera(home, async () => undefined)
  expect([addPhoto.mock.calls, unstoredFiles(home)]).toEqual([[], []])
  // Would return at once if the closed camera had left its room marked as open.
  await takeLocalPhotoWithCamera(home, async () => new Blob(['picture']))
  expect(room.localPhotos).toHaveLength(1)
})

test('of two photos that come back to a room with one free place, the second waits', async () => {
  const others = Array.from({ length: PHOTO_LIMITS.inRoom - 1 }, (_, index) => ({ id: `${index}` }))
  Object.assign(room, { localPhotos: others })
  const home = homeOf(room.id)
  const addAgain = () => addLocalPhoto(home, new Blob(['picture']))
  // With a limit of 10, the room holds 9: the first photo takes the last place, and the second
  // counts 10 even while the first is still being written.
  expect(await Promise.all([addAgain(), addAgain()])).toEqual([true, false])
  expect(room.localPhotos).toHaveLength(PHOTO_LIMITS.inRoom)
  expect(unstoredFiles(home)).toHaveLength(1)
})

test('a photo that waits for the name of its order says so until the order is stored', async () => {
  const photoStatus = { textContent: '', checkVisibility: () => true }
  Object.assign(state, {
    dataSource: { ...state.dataSource, persistent: true },
    roomDom: new Map([[room.id, { photoStatus }]]),
  })
  state.savedRoomIds.clear()
  const home = homeOf(room.id)
  expect(await addLocalPhoto(home, new Blob(['picture']))).toBe(true)
  expect(photoStatus.textContent).toMatch(/^Сначала нужно сохранить смету/)
  // The save of another document must leave this photo's message as it is.
  noteStoredEstimate('another document', 'estimate-2')
  expect(photoStatus.textContent).toMatch(/^Сначала нужно сохранить смету/)
  // The document's id stays known to file-home after this test, so one added below would find
  // document-1 already stored.
  noteStoredEstimate(home.document, 'estimate-1')
  expect(photoStatus.textContent).toBe('Фото сохранено на телефоне.')
})
