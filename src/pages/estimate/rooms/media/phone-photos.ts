// Takes photos on the phone and stores them there at once; the phone sends them on by itself.

import type { CaptureMetadata } from '../../../../core/capture/record.ts'
import { blobToDataUrl } from '../../../../data/base64.ts'
import type { LocalPhoto } from '../../../../data/data-source/contract.ts'
import { messageOf } from '../../../../widgets/failures.ts'
import { state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import {
  addToRoom,
  bringRoomBack,
  correctPhotoStatus,
  MAX_ROOM_PHOTOS,
  ROOM_IS_FULL,
  removeFromRoom,
  reportPhotoStatus,
  storedEstimateOf,
  whyRoomNotSaved,
} from './attachments.ts'
import {
  estimateIdOf,
  type FileHome,
  isSameHome,
  onceStored,
  phoneEstimateIdOf,
  roomAt,
  startMaking,
} from './file-home.ts'
import { removeFile } from './removed-files.ts'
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
  removed: 'Фото удалено',
  photo: 'Фото',
}

interface NewPhoto {
  home: FileHome
  file: Blob
  capture: CaptureMetadata | undefined
  addedAt: string
}

interface PhotoOptions {
  capture?: CaptureMetadata | undefined
  /** When a photo that comes back was first taken: its room shows the photos in this order. */
  addedAt?: string
  /** Throws the sentence to show when the photo is not stored; otherwise the photo waits here. */
  throwOnError?: boolean
}

/** False: the photo is not stored. */
export async function addLocalPhoto(
  home: FileHome,
  file: Blob,
  { capture, addedAt = new Date().toISOString(), throwOnError = false }: PhotoOptions = {},
): Promise<boolean> {
  const stopMaking = startMaking(home)
  const photo = { home, file, capture, addedAt }
  const error = await storePhoto(photo).finally(stopMaking)
  if (error === null) return true
  reportPhotoStatus(home, error)
  if (throwOnError) throw new Error(error)
  // The picture may exist nowhere else: it waits here until it is stored.
  const name = file instanceof File ? file.name : TEXT.photo
  keepUnstored({ home, name, error, store: () => storePhoto(photo) })
  return false
}

/**
 * Null when the photo is stored. That waits neither for the estimate's name nor for a save: until it is written, the
 * photo is lost with the app.
 */
async function storePhoto(photo: NewPhoto): Promise<string | null> {
  const { home } = photo
  reportPhotoStatus(home, TEXT.saving)
  underWay.set(photo, 'read')
  const error = await writePhoto(photo).finally(() => underWay.delete(photo))
  if (error !== null) return error
  await storedEstimateOf(home)
  if (estimateIdOf(home) === null) reportUntilStored(home, whyRoomNotSaved(TEXT.saveFirst))
  else reportPhotoStatus(home, photosUnderWay(home).length > 0 ? TEXT.saving : TEXT.saved)
  return null
}

function reportUntilStored(home: FileHome, reason: string) {
  reportPhotoStatus(home, reason)
  onceStored(home, () => correctPhotoStatus(home, reason, TEXT.saved))
}

/** The step that each new photo is at. None waits for another: a file may lie in a cloud that doesn't answer. */
const underWay = new Map<NewPhoto, 'read' | 'written'>()

const photosUnderWay = (home: FileHome) =>
  [...underWay].filter(([photo]) => isSameHome(photo.home, home))

async function writePhoto(photo: NewPhoto): Promise<string | null> {
  const { home, file, capture, addedAt } = photo
  const imageDataUrl = await blobToDataUrl(file).catch(() => null)
  if (imageDataUrl === null) return TEXT.unreadableFile
  const { localPhotos = [] } = roomAt(home) ?? {}
  // Two photos that come back at once must not both take the last free place.
  const coming = photosUnderWay(home).filter(([, step]) => step === 'written')
  if (localPhotos.length + coming.length >= MAX_ROOM_PHOTOS) return ROOM_IS_FULL
  underWay.set(photo, 'written')
  const answer = await state.dataSource.addPhoto?.({
    estimateId: phoneEstimateIdOf(home),
    roomId: home.roomId,
    imageDataUrl,
    mime: file.type || 'image/jpeg',
    addedAt,
    ...(capture && { capture: { ...capture } }),
  })
  const stored = answer?.data.photo as LocalPhoto | undefined
  if (!answer?.ok || !stored) return answer?.data.error || TEXT.notSaved
  addToRoom(home, 'localPhotos', stored)
  if (answer.data.isRoomGone) bringRoomBack(home)
  return null
}

// ---- The camera ----

/** Rooms whose camera is open: the phone would never answer the first of two calls. */
const cameraCaptureInFlight = new Set<string>()

export async function takeLocalPhotoWithCamera(
  home: FileHome,
  takePhoto: () => Promise<Blob | undefined>,
): Promise<void> {
  const { roomId } = home
  if (cameraCaptureInFlight.has(roomId)) return
  cameraCaptureInFlight.add(roomId)
  const stopMaking = startMaking(home)
  reportPhotoStatus(home, TEXT.opening)
  try {
    const photo = await takePhoto().finally(() => cameraCaptureInFlight.delete(roomId))
    // Some cameras answer nothing when they are closed.
    if (photo) await addLocalPhoto(home, photo)
    else reportPhotoStatus(home, '')
  } catch (reason) {
    reportPhotoStatus(home, TEXT.notTaken(messageOf(reason)))
  } finally {
    stopMaking()
  }
}

export const removeLocalPhoto = (home: FileHome, photo: LocalPhoto) =>
  removeFile(home, photo, {
    text: TEXT.removed,
    async remove() {
      const answer = await state.dataSource.removePhoto?.({ photoId: photo.id })
      if (answer?.ok) {
        removeFromRoom(home, 'localPhotos', photo.id)
        reportPhotoStatus(home, '') // The line may still say that the photo was stored.
      } else setSaveStatus(answer?.data.error || TEXT.notRemoved)
      return answer?.ok === true
    },
    storeAgain: (content) =>
      addLocalPhoto(home, content, {
        capture: photo.capture as CaptureMetadata | undefined,
        addedAt: photo.addedAt,
      }),
  })
