/*
 * Drives the photo queue through failed uploads and checks what it does next: which request key it
 * sends, whether leaving the page warns, and what a conflict changes. Each test sets `page.line`
 * to decide how the service answers, picks a photo and waits until it has failed. Browser events
 * are fired by calling the listeners that the queue registered. The queue lives as long as the
 * module, so each test dismisses its photos, which would otherwise count in the next one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  type Line,
  typeAndSave,
  useEstimateOnService,
} from '../../../../../tests/estimate-on-service.ts'
import { openDraft, state } from '../../state.ts'
import { homeOf } from './file-home.ts'
import {
  dismissQueueItem,
  enqueuePhotoFiles,
  type PhotoUploadQueueItem,
  retryQueueItem,
  waitingPhotos,
} from './upload-queue.ts'

const page = useEstimateOnService()

/**
 * Not cleared between tests: the queue registers its listeners once, with the first photo picked,
 * and later tests still need them.
 */
const listeners = new Map<string, (event: Event) => void>()
const listen = (name: string, listener: () => void) => listeners.set(name, listener)

let isFileGone: boolean

beforeEach(async () => {
  isFileGone = false
  class Writer {
    onmessage = (_: { data: Blob | null }) => {}
    postMessage(file: File) {
      // Answers within the call itself, so `onmessage` has to be set before a file is posted. Null
      // stands for a file that can't be read.
      this.onmessage({ data: isFileGone ? null : file })
    }
    terminate() {}
  }
  vi.stubGlobal('Worker', Writer)
  vi.stubGlobal('window', { addEventListener: listen })
  Object.assign(document, { addEventListener: listen })
  await typeAndSave('Дом')
})

const refusal = (status: number, error: string): Line => {
  return async () => Response.json({ error }, { status })
}
/**
 * Throws as `fetch` does without a connection, so the queue can't know whether the photo arrived.
 */
const unheard: Line = async () => {
  throw new TypeError('Failed to fetch')
}

/** Answers the photo once it has failed. */
async function pickPhoto(): Promise<PhotoUploadQueueItem> {
  const home = homeOf(openDraft().rooms[0]?.id ?? '')
  enqueuePhotoFiles(home, [new File(['picture'], 'photo.jpg')])
  const [item] = waitingPhotos(home)
  if (!item) throw new Error('No photo waits')
  await hasFailed(item)
  return item
}
const hasFailed = (item: PhotoUploadQueueItem) => expect.poll(() => item.status).toBe('error')

const isAskedBeforeLeaving = () => {
  // Without `cancelable`, `preventDefault` would have no effect and the result would be false
  // every time.
  const event = new Event('beforeunload', { cancelable: true })
  listeners.get('beforeunload')?.(event)
  return event.defaultPrevented
}

test('a refused photo is sent again as a new request, an unanswered one as the same', async () => {
  const keys: (string | undefined)[] = []
  const lines = [refusal(413, 'Фото слишком большое.'), unheard, unheard]
  page.line = async (answer, request) => {
    keys.push((request.headers as Record<string, string>)['Idempotency-Key'])
    return (lines.shift() ?? unheard)(answer, request)
  }
  const item = await pickPhoto()
  for (const _ of [1, 2]) {
    // The retry sets the status back to `queued` at once, so the wait below can't mistake the
    // previous failure for the new one.
    retryQueueItem(item)
    await hasFailed(item)
  }
  const [refused, sent, repeated] = keys
  expect(sent).not.toBe(refused)
  expect(repeated).toBe(sent)
  dismissQueueItem(item)
})

test('leaving warns of a photo that is still to be sent, and of no other', async () => {
  page.line = unheard
  const item = await pickPhoto()
  expect(isAskedBeforeLeaving()).toBe(true)
  const { rooms } = openDraft()
  // A photo whose room is gone no longer counts as unsent. The rooms are put back before the photo
  // is sent again.
  openDraft().rooms = []
  expect(isAskedBeforeLeaving()).toBe(false)
  openDraft().rooms = rooms
  page.line = refusal(413, 'Фото слишком большое.')
  listeners.get('focus')?.(new Event('focus'))
  await expect.poll(() => item.error).toBe('Фото слишком большое.')
  expect(isAskedBeforeLeaving()).toBe(false)
  dismissQueueItem(item)
  isFileGone = true
  const gone = await pickPhoto()
  expect(gone.error).toBe('Не удалось прочитать файл.')
  expect(isAskedBeforeLeaving()).toBe(false)
  dismissQueueItem(gone)
})

test('in a conflict a photo goes out, unless the service has its room no more', async () => {
  Object.assign(state, { conflict: true })
  const sent = vi.fn()
  page.line = async () => {
    sent()
    return Response.json({ error: 'Помещение не найдено.' }, { status: 404 })
  }
  const item = await pickPhoto()
  expect(sent).toHaveBeenCalledOnce()
  // `stored` means that the photo is tried again once its estimate has been stored, not when the
  // connection returns.
  expect(item).toMatchObject({ repeats: 'stored', error: expect.stringMatching('другой вкладке') })
  dismissQueueItem(item)
})
