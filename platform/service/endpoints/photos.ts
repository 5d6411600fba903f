// Photos of rooms: kept as they were sent, with a small copy for lists, and open to members only.

import { readCaptureRecord } from '../../../src/core/capture/record.ts'
import { PHOTO_LIMITS } from '../../../src/core/photo-limits.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import {
  drawInTurn,
  isPhotoTooLarge,
  PHOTO_TOO_LARGE,
  type Photo,
  type Picture,
  pictureAnswer,
  readPicture,
  smaller,
} from '../images.ts'
import { hashOf } from '../secrets.ts'
import type { EstimateRecord, StoredPhoto } from '../state.ts'
import {
  answerOf,
  changeEstimate,
  ID_PATTERN,
  mediaOf,
  visibleEstimate,
  withMedia,
} from './estimates.ts'

const THUMB_SIZE = { width: 480, height: 480 }
const ROOM = '/api/admin/estimates/:id/rooms/:roomId'

/** The shorter side in pixels, and how many times longer the other may be; panoramas are within it. */
const LEAST_SIDE = 16
/**
 * At the least side of 16 the other may reach 320 pixels.
 */
const LONGEST = 20

const TEXT = {
  noRoom: 'Помещения нет в сохранённой смете. Откройте смету заново.',
  noPhoto: 'Фото не найдено. Откройте смету заново.',
  badId: 'Неверный идентификатор фото.',
  idReused: 'Под этим идентификатором уже есть другое фото.',
  tooMany: `В помещении может быть не больше ${PHOTO_LIMITS.inRoom} фото.`,
  notImage: 'Фото не читается. Подходят файлы JPEG, PNG и WebP.',
  badShape: 'Фото слишком маленькое или слишком узкое. Выберите другое.',
  cutOff: 'Фото пришло не целиком. Отправьте его ещё раз.',
}

/** Reads the photo before the change that stores it, so that nobody's save waits for the small copy. */
export function addPhotoReading(service: Service) {
  const { app } = service
  // The result has three states for addPhoto: undefined means that nothing was read, null that
  // there is no usable photo, and otherwise it is the photo. This handler must therefore run
  // before the one that stores.
  app.post(`${ROOM}/photos`, async (call, next) => {
    // A refusal is not answered here: the request goes on, and addPhoto checks the estimate again
    // and answers itself.
    const record = visibleEstimate(call, service)
    if (!(record instanceof Response))
      call.set('photo', await drawInTurn(record.moduleKey, () => readSentPhoto(call)))
    return next()
  })
}

const sentPhoto = (call: Call) => textIn(call.get('body'), 'imageDataUrl')
/**
 * Too large a photo is not decoded at all. Its null looks like an unreadable file, so addPhoto has
 * to ask about the size first.
 */
const readSentPhoto = (call: Call) =>
  isPhotoTooLarge(sentPhoto(call)) ? null : readPhoto(sentPhoto(call))

export function addPhotos(service: Service) {
  const { app, files, now } = service

  app.post(`${ROOM}/photos`, (call) => addPhoto(call, service))

  app.delete(`${ROOM}/photos/:photoId`, (call) => {
    const found = findPhoto(call)
    if (found instanceof Response) return found
    const { record, media, photo } = found
    // The comparison is by identity, which works because findPhoto took the photo from this same
    // list. The id is remembered so that a late upload from a phone does not bring the photo back.
    const changes = {
      photos: media.photos.filter((entry) => entry !== photo),
      removedPhotoIds: [...media.removedPhotoIds, photo.id],
    }
    const next = changeEstimate(call, service, record, withMedia(record, media.roomId, changes))
    return call.json({ estimate: answerOf(next, now()) })
  })

  app.get(`${ROOM}/photos/:photoId/full`, async (call) => {
    const found = findPhoto(call)
    if (found instanceof Response) return found
    return pictureAnswer(await files.read(found.photo.file), found.photo.type)
  })

  app.get(`${ROOM}/photos/:photoId/thumb`, async (call) => {
    const found = findPhoto(call)
    if (found instanceof Response) return found
    // Small copies are made as JPEG whatever the original was, so the type is fixed here, while
    // the full picture uses its stored type.
    return pictureAnswer(await files.read(found.photo.thumbFile), 'image/jpeg')
  })

  // Looks in the media of the room and does not require the room in the document. The estimate's
  // visibility is checked first, so a refusal there says nothing about the photo.
  function findPhoto(call: Call) {
    const record = visibleEstimate(call, service)
    if (record instanceof Response) return record
    const media = mediaOf(record, call.req.param('roomId') ?? '')
    const photo = media.photos.find(({ id }) => id === call.req.param('photoId'))
    return photo ? { record, media, photo } : refuse(call, 404, TEXT.noPhoto)
  }
}

async function addPhoto(call: Call, service: Service): Promise<Response> {
  const { now } = service
  const body = call.get('body')
  const record = visibleEstimate(call, service, { deletedIsConflict: true })
  if (record instanceof Response) return record
  // Here the room must be in the saved document: one added on the page but not saved yet gets 404.
  const room = record.document.rooms.find(({ id }) => id === call.req.param('roomId'))
  if (!room) return refuse(call, 404, TEXT.noRoom)
  // Comes before the look at the photo read ahead, or a file that is too large would be reported
  // as unreadable.
  if (isPhotoTooLarge(sentPhoto(call))) return refuse(call, 400, PHOTO_TOO_LARGE)
  // Only undefined leads to a new reading. A null is a finished answer, and reading again would
  // repeat the work for the same refusal.
  const seen = call.get('photo')
  // Where the estimate itself came only in the meantime, its photo could not be read ahead.
  const picture = seen === undefined ? await readSentPhoto(call) : seen
  if (!picture) return refuse(call, 400, TEXT.notImage)
  if (!hasPhotoShape(picture)) return refuse(call, 400, TEXT.badShape)
  const sha256 = hashOf(picture.bytes)
  // The hash is optional. When sent, it must be that of the decoded bytes, so a photo cut off on
  // its way is caught even if it can still be read.
  if (body.sha256 !== undefined && body.sha256 !== sha256) return refuse(call, 400, TEXT.cutOff)

  const id = body.photoId === undefined ? crypto.randomUUID() : textIn(body, 'photoId')
  if (!ID_PATTERN.test(id)) return refuse(call, 400, TEXT.badId)
  // Asked before the limit is checked: when a room is full, a repeat of its last photo still gets
  // its answer instead of being told there are too many.
  const known = knownPhoto(call, record, room.id, { id, sha256 }, now())
  if (known) return known
  const { photos } = mediaOf(record, room.id)
  if (photos.length >= PHOTO_LIMITS.inRoom) return refuse(call, 400, TEXT.tooMany)
  const capture = readCaptureRecord(body.capture)
  // Both files are written before the estimate refers to them, so a failed write leaves no photo
  // without its file. The capture field is left out when there is no record.
  const photo = {
    id,
    ...(await storePhoto(service, picture)),
    sha256,
    addedAt: now().toISOString(),
    ...(capture && { capture }),
  }
  // Extends the list that was read before the files were written, so it is right only while no
  // other change of this estimate runs in between.
  const changes = { photos: [...photos, photo] }
  const next = changeEstimate(call, service, record, withMedia(record, room.id, changes))
  return call.json({ estimate: answerOf(next, now()) }, 201)
}

/** The answer for a photo that came before, under the phone's own id. */
function knownPhoto(
  call: Call,
  record: EstimateRecord,
  roomId: string,
  { id, sha256 }: Pick<StoredPhoto, 'id' | 'sha256'>,
  now: Date,
): Response | null {
  // All rooms are searched, since an id counts for the whole estimate. Removal is asked first and
  // wins whatever the bytes are: the phone hears that the photo was deleted, not an error.
  const removed = record.media.some(({ removedPhotoIds }) => removedPhotoIds.includes(id))
  if (removed) return call.json({ estimate: answerOf(record, now), deleted: true })
  const owner = record.media.find(({ photos }) => photos.some((photo) => photo.id === id))
  if (!owner) return null
  // The same bytes under the same id but in another room are no repeat and get 409, as do other
  // bytes in the same room.
  const isSame =
    owner.roomId === roomId &&
    owner.photos.some((photo) => photo.id === id && photo.sha256 === sha256)
  return isSame
    ? call.json({ estimate: answerOf(record, now) })
    : refuse(call, 409, TEXT.idReused, 'photo_id_reused')
}

export async function readPhoto(dataUrl: string): Promise<Photo | null> {
  const picture = await readPicture(dataUrl)
  // Without a small copy the whole photo counts as unreadable, so a stored photo has both files.
  const thumb = picture && (await smaller(picture.bytes, 'jpeg', THUMB_SIZE))
  return thumb && { ...picture, thumb }
}

/** No camera takes a stripe, and what looks for a ceiling in one takes for ever. */
export function hasPhotoShape({ width, height }: Pick<Picture, 'width' | 'height'>): boolean {
  // Sorting the sides first makes upright and lying pictures equal: 700 × 30 and 30 × 700 both
  // fail, as 700 is over 600, while 600 × 30 just passes.
  const [short, long] = [Math.min(width, height), Math.max(width, height)]
  return short >= LEAST_SIDE && long <= short * LONGEST
}

/**
 * In the result, bytes is the length and no longer the content. The id, hash and time are left to
 * the caller.
 */
export async function storePhoto({ files }: Pick<Service, 'files'>, photo: Photo) {
  const { bytes, type, width, height, thumb } = photo
  return {
    bytes: bytes.length,
    width,
    height,
    type,
    file: await files.write(bytes),
    thumbFile: await files.write(thumb),
  }
}
