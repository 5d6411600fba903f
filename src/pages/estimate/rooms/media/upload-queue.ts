// Picked photos on their way to the service, one after another in each room. They go on when another
// estimate is opened, and each arrives once, however often it has to be sent.

import { localId, opId } from '../../../../data/ids.ts'
import {
  isServiceStatus,
  mayHaveArrived,
  requestService,
} from '../../../../data/service-request.ts'
import { lookAgain } from '../../begun-forms.ts'
import { progressed } from '../../edits.ts'
import { noteSentPhoto } from '../../saving/revision.ts'
import { authHeaders, isPersonKnown, signedInAs } from '../../session.ts'
import { state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import {
  type EstimateAnswer,
  isDiscarded,
  MAX_ROOM_PHOTOS,
  mediaPath,
  refreshRoomPhotos,
  storedEstimateOf,
  takeRouteAnswer,
  whyRoomNotSaved,
} from './attachments.ts'
import {
  estimateIdOf,
  type FileHome,
  isHomeOpen,
  isSameHome,
  onEstimateStored,
  roomAt,
} from './file-home.ts'
import { photoRequestBody } from './photo-body.ts'

export interface PhotoUploadQueueItem {
  localId: string
  home: FileHome
  file: File
  status: 'queued' | 'uploading' | 'error'
  error: string | null
  /**
   * What may help a failed photo: a connection, or its estimate being stored. Null: neither, since the service has
   * refused it, or its file can't be read.
   */
  repeats: 'online' | 'stored' | null
  /** Stays the same until the service has answered, so that it takes the photo once. */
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

function refreshPhotosAt(home: FileHome) {
  if (isHomeOpen(home)) refreshRoomPhotos(home.roomId)
  progressed() // The sync indicator counts the photos.
}

let queue: readonly PhotoUploadQueueItem[] = []
/** Rooms whose photos are being sent. */
let running: readonly FileHome[] = []

const isOwn = ({ owner }: PhotoUploadQueueItem) => owner === signedInAs()

/** What the person at this page has picked for a room. */
export const waitingPhotos = (home: FileHome): readonly PhotoUploadQueueItem[] =>
  queue.filter((item) => isOwn(item) && isSameHome(item.home, home))

const photosOnlyHere = () => queue.filter((item) => isOwn(item) && !isDiscarded(item.home))

const isRefused = ({ status, repeats }: PhotoUploadQueueItem) =>
  status === 'error' && repeats === null

/** How many would be lost with this page, which alone knows their files. */
export const countUnsentPhotos = () => photosOnlyHere().filter((item) => !isRefused(item)).length

/** The photos that the service lacks, in the rooms that count. */
export function missingPhotos(isCounted: (home: FileHome) => boolean) {
  const missing = photosOnlyHere().filter(({ home }) => isCounted(home))
  return {
    photos: missing.map(({ home }) => home),
    failed: missing.filter(isRefused).length,
    isSending: missing.some(({ status }) => status === 'uploading'),
  }
}

/** Failed files take no place: others may be picked instead of them. */
export function freePhotoPlaces(home: FileHome): number {
  const stored = roomAt(home)?.photos?.length ?? 0
  const coming = waitingPhotos(home).filter(({ status }) => status !== 'error')
  return MAX_ROOM_PHOTOS - stored - coming.length
}

export function enqueuePhotoFiles(home: FileHome, files: readonly File[]) {
  watchConnection()
  const added = files.slice(0, Math.max(0, freePhotoPlaces(home)))
  const items = added.map(
    (file): PhotoUploadQueueItem => ({
      localId: localId('photo-queue'),
      home,
      file,
      status: 'queued',
      error: null,
      repeats: 'online',
      requestKey: opId(),
      owner: signedInAs(),
    }),
  )
  queue = [...queue, ...items]
  refreshPhotosAt(home)
  const skipped = files.length - added.length
  const room = roomAt(home)
  if (skipped > 0 && room) setSaveStatus(TEXT.tooMany(room.name, skipped))
  void processRoomQueue(home)
}

export function retryQueueItem(item: PhotoUploadQueueItem) {
  Object.assign(item, { status: 'queued', error: null })
  refreshPhotosAt(item.home)
  void processRoomQueue(item.home)
}

export function dismissQueueItem(item: PhotoUploadQueueItem) {
  queue = queue.filter((entry) => entry !== item)
  refreshPhotosAt(item.home)
}

/** Does nothing while it runs already, or when nothing waits. */
export async function processRoomQueue(home: FileHome): Promise<void> {
  if (running.some((other) => isSameHome(other, home))) return
  running = [...running, home]
  try {
    for (let item = await nextItem(home); item; item = await nextItem(home)) {
      Object.assign(item, { status: 'uploading', error: null })
      refreshPhotosAt(home)
      await upload(item)
    }
  } finally {
    running = running.filter((other) => other !== home)
  }
}

/** Nobody sends photos in another person's name, or to a room that is gone. */
async function nextItem(home: FileHome): Promise<PhotoUploadQueueItem | undefined> {
  while (!isPersonKnown()) await lookAgain()
  if (isDiscarded(home)) queue = queue.filter((item) => !isSameHome(item.home, home))
  return waitingPhotos(home).find(({ status }) => status === 'queued')
}

async function upload(item: PhotoUploadQueueItem) {
  const { home } = item
  item.repeats = 'stored'
  try {
    const estimateId = (await storedEstimateOf(home)) ?? conflictingEstimateOf(home)
    if (estimateId === null) throw new Error(whyRoomNotSaved(TEXT.saveFirst))
    item.repeats = null
    const body = await photoRequestBody(item.file)
    item.repeats = 'online'
    if (isHomeOpen(home)) noteSentPhoto(home.roomId, item.file.size)
    const answer = await requestService<{ estimate: EstimateAnswer }>(
      mediaPath(estimateId, home.roomId, 'photos'),
      { method: 'POST', headers: authHeaders(), body, idempotencyKey: item.requestKey },
    )
    if (conflictingEstimateOf(home) !== null && isServiceStatus(answer, 404)) {
      Object.assign(item, { repeats: 'stored', requestKey: opId() })
      throw new Error(whyRoomNotSaved(TEXT.saveFirst))
    }
    // A gateway may have spoiled what the service has said.
    const isTaken = takeRouteAnswer(estimateId, answer, 'photos')
    const isSettled = answer.ok ? isTaken : !mayHaveArrived(answer, true)
    if (isSettled) Object.assign(item, { repeats: null, requestKey: opId() })
    if (!isTaken) throw new Error(answer.data.error || TEXT.notStored)
    dismissQueueItem(item)
  } catch (error) {
    Object.assign(item, { status: 'error', error: (error as Error).message || TEXT.notStored })
    refreshPhotosAt(home)
  }
}

/** In a conflict the service's version may have the room all the same: a photo takes nothing else along. */
const conflictingEstimateOf = (home: FileHome) =>
  state.conflict && isHomeOpen(home) ? estimateIdOf(home) : null

// ---- What sends failed photos again, and the end of the page ----

let isWatching = false

function watchConnection() {
  if (isWatching) return
  isWatching = true
  // The browser may not notice that a connection was dead, so coming back to the page counts, too.
  for (const name of ['online', 'focus'])
    window.addEventListener(name, () => repeatFailed('online'))
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) repeatFailed('online')
  })
  onEstimateStored(() => repeatFailed('stored'))
  window.addEventListener('beforeunload', (event) => {
    if (countUnsentPhotos() > 0) event.preventDefault()
  })
}

/** The photo that was on its way as somebody signed out was refused for that alone, and the others have waited since. */
export function sendPhotosOnceSignedIn() {
  repeatFailed('online')
  for (const { home } of queue.filter(isOwn)) void processRoomQueue(home)
}

function repeatFailed(change: 'online' | 'stored') {
  for (const item of queue.filter(isOwn))
    if (item.status === 'error' && item.repeats === change && estimateIdOf(item.home) !== null)
      retryQueueItem(item)
}
