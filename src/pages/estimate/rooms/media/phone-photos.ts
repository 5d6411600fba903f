// Takes photos on the phone and stores them there at once; the phone sends them on by itself.

import type { CaptureMetadata } from '../../../../core/capture-record.ts'
import { blobToDataUrl } from '../../../../data/base64.ts'
import type { LocalPhoto } from '../../../../data/data-source/contract.ts'
import { messageOf } from '../../../../widgets/failures.ts'
import { setSaveStatus } from '../../elements.ts'
import { state } from '../../state.ts'
import {
  addToRoom,
  removeFromRoom,
  reportPhotoStatus,
  storedEstimateOf,
  whyRoomNotSaved,
} from './attachments.ts'
import { keepUnstored } from './unstored-files.ts'

const TEXT = {
  saveFirst: 'Сначала нужно сохранить смету (укажите название объекта вверху).',
  saving: 'Сохраняю фото…',
  saved: 'Фото сохранено на телефоне.',
  unreadableFile: 'Не удалось прочитать файл.',
  notSaved: 'Не удалось сохранить фото.',
  opening: 'Открываю камеру…',
  notTaken: (reason: string) => `Снимок не получен: ${reason}`,
  notRemoved: 'Не удалось удалить фото.',
  photo: 'Фото',
}

interface PhotoOptions {
  capture?: CaptureMetadata | undefined
  /** A photo that was not stored is an error with the sentence to show; otherwise it waits here. */
  throwOnError?: boolean
}

/** False: the photo is not stored. */
export async function addLocalPhoto(
  roomId: string,
  file: Blob,
  { capture, throwOnError = false }: PhotoOptions = {},
): Promise<boolean> {
  const estimateId = await storedEstimateOf(roomId)
  if (estimateId === null) {
    const reason = whyRoomNotSaved(TEXT.saveFirst)
    reportPhotoStatus(roomId, reason)
    if (!throwOnError) keepPhoto(roomId, file, reason)
    return false
  }
  const error = await storePhoto(estimateId, roomId, file, capture)
  if (error === null) return true
  reportPhotoStatus(roomId, error)
  if (throwOnError) throw new Error(error)
  keepPhoto(roomId, file, error)
  return false
}

/** The camera's picture is nowhere else. */
function keepPhoto(roomId: string, file: Blob, error: string) {
  const name = file instanceof File ? file.name : TEXT.photo
  keepUnstored(roomId, { name, error, store: () => tryAgain(roomId, file) })
}

async function tryAgain(roomId: string, file: Blob): Promise<string | null> {
  const estimateId = await storedEstimateOf(roomId)
  if (estimateId === null) return whyRoomNotSaved(TEXT.saveFirst)
  return storePhoto(estimateId, roomId, file)
}

/** Null when it is stored. */
async function storePhoto(
  estimateId: string,
  roomId: string,
  file: Blob,
  capture?: CaptureMetadata,
): Promise<string | null> {
  reportPhotoStatus(roomId, TEXT.saving)
  const imageDataUrl = await blobToDataUrl(file).catch(() => null)
  if (imageDataUrl === null) return TEXT.unreadableFile
  const answer = await state.dataSource.addPhoto?.({
    estimateId,
    roomId,
    imageDataUrl,
    mime: file.type || 'image/jpeg',
    ...(capture && { capture: { ...capture } }),
  })
  const photo = answer?.data.photo as LocalPhoto | undefined
  if (!answer?.ok || !photo) return answer?.data.error || TEXT.notSaved
  addToRoom(roomId, 'localPhotos', photo)
  reportPhotoStatus(roomId, TEXT.saved)
  return null
}

// ---- The camera ----

/** Rooms whose camera is open: the phone would never answer the first of two calls. */
const cameraCaptureInFlight = new Set<string>()

export async function takeLocalPhotoWithCamera(
  roomId: string,
  takePhoto: () => Promise<Blob>,
): Promise<void> {
  if (cameraCaptureInFlight.has(roomId)) return
  cameraCaptureInFlight.add(roomId)
  reportPhotoStatus(roomId, TEXT.opening)
  try {
    const photo = await takePhoto().finally(() => cameraCaptureInFlight.delete(roomId))
    await addLocalPhoto(roomId, photo)
  } catch (reason) {
    reportPhotoStatus(roomId, TEXT.notTaken(messageOf(reason)))
  }
}

export async function removeLocalPhoto(roomId: string, { id: photoId }: LocalPhoto) {
  const answer = await state.dataSource.removePhoto?.({ photoId })
  if (answer?.ok) removeFromRoom(roomId, 'localPhotos', photoId)
  else setSaveStatus(answer?.data.error || TEXT.notRemoved)
}
