// The block of a room's photos on the service: the pictures, what is on its way there, and the button
// that picks more.

import type { RoomPhoto } from '../../../../data/data-source/contract.ts'
import { requestService } from '../../../../data/service-request.ts'
import { el } from '../../../../widgets/dom.ts'
import { createKeptList } from '../../../../widgets/kept-list.ts'
import { setText } from '../../../../widgets/parts.ts'
import { authHeaders, networkFeaturesAvailable } from '../../session.ts'
import { state } from '../../state.ts'
import { saveStatusText, setQuietStatus, setSaveStatus } from '../../status-lines.ts'
import {
  type EstimateAnswer,
  MAX_ROOM_PHOTOS,
  mediaPath,
  ROOM_IS_FULL,
  refreshRoomPhotos,
  roomWithAttachments,
  takeRouteAnswer,
} from './attachments.ts'
import { estimateIdOf, type FileHome, homeOf, roomAt } from './file-home.ts'
import { createFileRow, removeButton } from './photo-parts.ts'
import { showServicePicture } from './service-picture.ts'
import {
  dismissQueueItem,
  enqueuePhotoFiles,
  freePhotoPlaces,
  type PhotoUploadQueueItem,
  processRoomQueue,
  retryQueueItem,
  waitingPhotos,
} from './upload-queue.ts'

/**
 * Keep this in step with the formats that `TEXT.count` names to the user.
 */
const ACCEPTED = 'image/jpeg,image/png,image/webp'

/**
 * `queued` and `uploading` are also statuses of a queue item: `createQueueRow` looks them up by
 * that name, so the keys can't be renamed alone.
 */
const TEXT = {
  onlyOnWeb:
    'Фото для AI-визуализации требуют подключения к серверу — доступно в веб-версии. Здесь используйте «Фото и заметки (на телефоне)» ниже.',
  photo: 'Фото помещения',
  noThumb: 'Не удалось загрузить миниатюру',
  add: '📷 Добавить фото',
  count: (count: number) =>
    `Фото: ${count} из ${MAX_ROOM_PHOTOS} · JPG, PNG или WebP, HEIC не поддерживается.`,
  queued: 'В очереди…',
  uploading: 'Загрузка и подготовка…',
  failed: 'Ошибка загрузки',
  askToDelete: 'Удалить это фото?',
  deleted: 'Фото удалено.',
  notDeleted: (reason: string) => `Не удалось удалить фото: ${reason.replace(/\.$/, '')}.`,
  refused: 'ошибка сервера',
  noConnection: 'нет соединения с сервером',
}

/**
 * Without the network feature it returns a hint with an empty `refresh`, so the caller can treat
 * both results alike.
 */
export function createServerPhotos(roomId: string) {
  if (!networkFeaturesAvailable('photos'))
    return { element: el('p', { className: 'hint' }, TEXT.onlyOnWeb), refresh() {} }

  const home = homeOf(roomId)
  const grid = el('div', { className: 'estimate-photo-grid' })
  const queue = el('div', { className: 'estimate-photo-queue' })
  const picker = el('input', {
    type: 'file',
    className: 'estimate-photo-input',
    accept: ACCEPTED,
    multiple: true,
  })
  const pickButton = el(
    'label',
    { className: 'secondary-button estimate-photo-pick' },
    TEXT.add,
    picker,
  )
  const limit = el('p', { className: 'hint estimate-photo-limit', ariaLive: 'polite' })
  const showPhotos = createKeptList<RoomPhoto>(
    grid,
    ({ id }) => id,
    (photo) => createPhotoCell(home, photo),
  )
  // A waiting photo is keyed by its `localId`, as it has no id from the service yet.
  const showQueue = createKeptList<PhotoUploadQueueItem>(
    queue,
    (item) => item.localId,
    createQueueRow,
  )

  function refresh() {
    const photos = roomWithAttachments(roomId)?.photos ?? []
    // Photos on their way take places, too, while the text below counts the stored ones. With a
    // limit of 8, 5 stored and 3 queued hide the button. The number can fall below zero, hence the
    // comparison.
    const isFull = freePhotoPlaces(home) <= 0
    showPhotos(photos)
    const waiting = waitingPhotos(home)
    // Only failures are read aloud: the number of photos tells of the rest, without a flood of single steps.
    queue.ariaLive = waiting.some(({ status }) => status === 'error') ? 'polite' : 'off'
    showQueue(waiting)
    pickButton.hidden = isFull
    setText(limit, isFull ? ROOM_IS_FULL : TEXT.count(photos.length))
    // The queue redraws the room as it works, which can lead back here. `processRoomQueue` returns
    // at once for a room that is already being sent, so this doesn't start a second run.
    void processRoomQueue(home) // Photos that waited for a sign-in go on.
  }

  picker.addEventListener('change', () => {
    // The files are copied into an array first, because clearing the input's value empties its own
    // list.
    const files = [...(picker.files ?? [])]
    picker.value = '' // The same file may be picked again.
    if (files.length > 0) enqueuePhotoFiles(home, files)
  })
  refresh()
  const addRow = el('div', { className: 'estimate-photo-add-row' }, pickButton, limit)
  return { element: el('div', { className: 'estimate-photo-block' }, grid, queue, addRow), refresh }
}

/** A thumbnail that did not come is asked for again with the next redraw. */
export function createThumb(roomId: string, photoId: string, missing: string) {
  const image = el('img', { className: 'estimate-photo-thumb', loading: 'lazy', alt: TEXT.photo })
  const address = mediaPath(state.id ?? '', roomId, 'photos', photoId, 'thumb')
  // Set by a failed load and cleared once `refresh` has asked again, so redraws during that new
  // request don't start more of them. Another failure sets it once more.
  let isMissing = false
  image.addEventListener('load', () => {
    // An earlier failure has put its message into `alt`; a picture that comes after all gets its
    // description back.
    image.alt = TEXT.photo
  })
  image.addEventListener('error', () => {
    isMissing = true
    image.alt = missing
  })
  void showServicePicture(image, address)
  const refresh = () => {
    if (isMissing) void showServicePicture(image, address)
    isMissing = false
  }
  return { image, refresh }
}

function createPhotoCell(home: FileHome, photo: RoomPhoto) {
  const { image, refresh } = createThumb(home.roomId, photo.id, TEXT.noThumb)
  const button = removeButton(() => void deleteRoomPhoto(home, photo))
  return { element: el('div', { className: 'estimate-photo-cell' }, image, button), refresh }
}

/**
 * The buttons hold on to this very item. That works because the queue changes its items in place
 * instead of replacing them.
 */
function createQueueRow(item: PhotoUploadQueueItem) {
  const { element, show } = createFileRow(item.file.name, {
    retry: () => retryQueueItem(item),
    dismiss: () => dismissQueueItem(item),
  })
  const refresh = ({ status, error }: PhotoUploadQueueItem) =>
    show(status, status === 'error' ? error || TEXT.failed : TEXT[status])
  return { element, refresh }
}

/**
 * Ids of photos whose deletion has no answer yet. A second click on one neither asks nor sends
 * again.
 */
const photosBeingDeleted = new Set<string>()
/** The last message about a photo that could not be deleted. */
let lastFailure = ''

async function deleteRoomPhoto(home: FileHome, { id: photoId }: RoomPhoto) {
  const estimateId = estimateIdOf(home)
  // The question comes last, so nobody is asked about a deletion that could not be sent anyway.
  if (estimateId === null || photosBeingDeleted.has(photoId) || !confirm(TEXT.askToDelete)) return
  photosBeingDeleted.add(photoId)
  const answer = await requestService<{ estimate: EstimateAnswer }>(
    mediaPath(estimateId, home.roomId, 'photos', photoId),
    { method: 'DELETE', headers: authHeaders() },
  )
  photosBeingDeleted.delete(photoId)
  const { status, data } = answer
  const isTaken = takeRouteAnswer(estimateId, answer, 'photos')
  // The photo is gone: a colleague was faster, or an earlier answer was lost. A proxy's own 404 gives no reason.
  const isGone = status === 404 && data.error
  if (!isTaken && !isGone) {
    // Status 0 is read as a missing connection. Otherwise the service's own reason comes first,
    // with a general one if it gave none.
    lastFailure = TEXT.notDeleted(status === 0 ? TEXT.noConnection : data.error || TEXT.refused)
    return setSaveStatus(lastFailure)
  }
  // The line is replaced only while it still shows the failure of an earlier deletion, so news
  // from elsewhere on the page is not overwritten.
  if (lastFailure && saveStatusText() === lastFailure) setQuietStatus(TEXT.deleted)
  // An answer that was taken needs nothing more here. If the photo was gone already, no estimate
  // was taken over, so it is removed from the room by hand.
  if (!isTaken) dropPhoto(home, photoId)
}

function dropPhoto(home: FileHome, photoId: string) {
  const room = roomAt(home)
  if (!room) return
  // A new array is assigned instead of changing the old one, and a room without a list gets an
  // empty one.
  room.photos = room.photos?.filter(({ id }) => id !== photoId) ?? []
  refreshRoomPhotos(home.roomId)
}
