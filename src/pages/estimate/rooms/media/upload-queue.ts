// Picked photos on their way to the service, one after another in each room. They go on when another
// estimate is opened, and each arrives once, however often it has to be sent.

import { localId, opId } from '../../../../data/ids.ts'
import { requestService } from '../../../../data/service-request.ts'
import { setSaveStatus } from '../../elements.ts'
import { authHeaders, signedInAs } from '../../session.ts'
import {
  type EstimateAnswer,
  isDiscarded,
  MAX_ROOM_PHOTOS,
  mediaPath,
  refreshRoomPhotos,
  roomWithAttachments,
  storedEstimateOf,
  takeRouteAnswer,
  whyRoomNotSaved,
} from './attachments.ts'
import { photoRequestBody } from './photo-body.ts'

export interface PhotoUploadQueueItem {
  localId: string
  file: File
  status: 'queued' | 'uploading' | 'error'
  error: string | null
  /** The service has refused it; anything else may change with the connection. */
  isRefused: boolean
  /** The same until the service has answered, so that it takes the photo once. */
  requestKey: string
  /** Who has picked it. */
  owner: string
}

const TEXT = {
  tooMany: (room: string, count: number) =>
    `«${room}»: лимит ${MAX_ROOM_PHOTOS} фото на помещение — не добавлено файлов: ${count}.`,
  saveFirst: 'Сначала нужно сохранить смету (укажите название объекта).',
  notStored: 'Не удалось сохранить фото.',
}

const roomUploadQueues = new Map<string, PhotoUploadQueueItem[]>()
const roomQueueRunning = new Set<string>()

/** What the person at this page has picked for a room. */
export const waitingPhotos = (roomId: string): readonly PhotoUploadQueueItem[] =>
  (roomUploadQueues.get(roomId) ?? []).filter(({ owner }) => owner === signedInAs())

/** Failed files take no place: others may be picked instead of them. */
export function freePhotoPlaces(roomId: string): number {
  const stored = roomWithAttachments(roomId)?.photos?.length ?? 0
  const coming = waitingPhotos(roomId).filter(({ status }) => status !== 'error')
  return MAX_ROOM_PHOTOS - stored - coming.length
}

export function enqueuePhotoFiles(roomId: string, files: readonly File[]) {
  watchConnection()
  const added = files.slice(0, Math.max(0, freePhotoPlaces(roomId)))
  const owner = signedInAs()
  const items = added.map(
    (file): PhotoUploadQueueItem => ({
      localId: localId('photo-queue'),
      file,
      status: 'queued',
      error: null,
      isRefused: false,
      requestKey: opId(),
      owner,
    }),
  )
  roomUploadQueues.set(roomId, [...(roomUploadQueues.get(roomId) ?? []), ...items])
  refreshRoomPhotos(roomId)
  const skipped = files.length - added.length
  const room = roomWithAttachments(roomId)
  if (skipped > 0 && room) setSaveStatus(TEXT.tooMany(room.name, skipped))
  void processRoomQueue(roomId)
}

export function retryQueueItem(roomId: string, item: PhotoUploadQueueItem) {
  Object.assign(item, { status: 'queued', error: null })
  refreshRoomPhotos(roomId)
  void processRoomQueue(roomId)
}

export function dismissQueueItem(roomId: string, item: PhotoUploadQueueItem) {
  const rest = roomUploadQueues.get(roomId)?.filter((entry) => entry !== item) ?? []
  if (rest.length > 0) roomUploadQueues.set(roomId, rest)
  else roomUploadQueues.delete(roomId)
  refreshRoomPhotos(roomId)
}

/** Does nothing while it runs already, or when nothing waits. */
export async function processRoomQueue(roomId: string): Promise<void> {
  if (roomQueueRunning.has(roomId)) return
  roomQueueRunning.add(roomId)
  try {
    for (let item = nextItem(roomId); item; item = nextItem(roomId)) {
      Object.assign(item, { status: 'uploading', error: null, isRefused: false })
      refreshRoomPhotos(roomId)
      await upload(roomId, item)
    }
  } finally {
    roomQueueRunning.delete(roomId)
  }
}

/** Nobody sends photos in another person's name, or to a room that is gone. */
function nextItem(roomId: string): PhotoUploadQueueItem | undefined {
  if (isDiscarded(roomId)) roomUploadQueues.delete(roomId)
  return waitingPhotos(roomId).find(({ status }) => status === 'queued')
}

async function upload(roomId: string, item: PhotoUploadQueueItem) {
  try {
    const estimateId = await storedEstimateOf(roomId)
    if (estimateId === null) throw new Error(whyRoomNotSaved(TEXT.saveFirst))
    const body = await photoRequestBody(item.file)
    const { ok, status, data } = await requestService<{ estimate: EstimateAnswer }>(
      mediaPath(estimateId, roomId, 'photos'),
      { method: 'POST', headers: authHeaders(), body, idempotencyKey: item.requestKey },
    )
    item.isRefused = !ok && status !== 0
    // A gateway that gave up waiting cannot say whether the photo has arrived.
    if (status !== 0 && status < 500) item.requestKey = opId()
    if (!ok || !data.estimate) throw new Error(data.error || TEXT.notStored)
    takeRouteAnswer(data.estimate, 'photos')
    dismissQueueItem(roomId, item)
  } catch (error) {
    Object.assign(item, { status: 'error', error: (error as Error).message || TEXT.notStored })
    refreshRoomPhotos(roomId)
  }
}

// ---- The connection, and the end of the page ----

let isWatching = false

function watchConnection() {
  if (isWatching) return
  isWatching = true
  window.addEventListener('online', () => {
    for (const [roomId, items] of roomUploadQueues)
      for (const item of items)
        if (item.status === 'error' && !item.isRefused) retryQueueItem(roomId, item)
  })
  // The files are known to this page only.
  window.addEventListener('beforeunload', (event) => {
    const isComing = ({ status }: PhotoUploadQueueItem) => status !== 'error'
    if ([...roomUploadQueues.keys()].flatMap(waitingPhotos).some(isComing)) event.preventDefault()
  })
}
