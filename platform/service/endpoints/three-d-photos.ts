// Photos of a 3D project: what the room's camera is matched to. They change at once, not with a save of
// the project, and each change makes a new version of it.

import { normalisePhotoView } from '../../../src/core/furniture-plan/index.ts'
import { PHOTO_LIMITS } from '../../../src/core/photo-limits.ts'
import { PROJECT_LIMITS } from '../../../src/core/three-d-project/index.ts'
import { fieldsOf } from '../../../src/core/unknown-values.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import {
  drawInTurn,
  isPhotoTooLarge,
  PHOTO_TOO_LARGE,
  pictureAnswer,
  readPicture,
  smaller,
} from '../images.ts'
import { changeProject, photoFilename, projectAnswer, visibleProject } from '../three-d/projects.ts'
import { hasPhotoShape } from './photos.ts'
import { PROJECTS } from './three-d-projects.ts'

/** No screen or frame needs a larger photo: eight as a phone takes them would fill its memory. */
export const PREVIEW_SIZE = { width: 1920, height: 1920 }

const TEXT = {
  noPhoto: 'Фото не найдено. Откройте проект заново.',
  tooMany: `В одном проекте можно хранить до ${PROJECT_LIMITS.photos} фото.`,
  badFile: `Подойдут JPG, PNG или WebP до ${PHOTO_LIMITS.megabytes} МБ каждое.`,
  badView: 'Подсказка к фото не читается. Выберите её заново.',
}

/**
 * Each route finds the project first and answers with all of it, so that the page has the new
 * revision for its next request. The preview is the exception: it answers with a picture and
 * changes nothing.
 */
export function addThreeDPhotos(service: Service) {
  const { app, files, now } = service
  const photoPath = `${PROJECTS}/:id/photos/:filename` as const

  app.post(`${PROJECTS}/:id/photos`, async (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    // The number is checked before the picture is decoded or a file written, so a full project
    // costs no work. With a limit of eight, the eighth photo passes and the ninth is refused.
    if (record.photos.length >= PROJECT_LIMITS.photos) return refuse(call, 400, TEXT.tooMany)
    const sent = textIn(call.get('body'), 'imageDataUrl')
    // Measured on the text as it was sent, before it is decoded into a picture.
    if (isPhotoTooLarge(sent)) return refuse(call, 400, PHOTO_TOO_LARGE)
    const picture = await readPicture(sent)
    if (!picture || !hasPhotoShape(picture)) return refuse(call, 400, TEXT.badFile)
    const { type, bytes } = picture
    // A hint that cannot be read is dropped here and the photo is kept without one. The route for
    // hints refuses the same value, since there it is all that was sent.
    const view = normalisePhotoView(fieldsOf(call.get('body').metadata).view)
    const photo = {
      filename: photoFilename(type),
      addedAt: now().toISOString(),
      ...(view && { view }),
      type,
      file: await files.write(bytes),
    }
    const changed = changeProject(service, record, { photos: [...record.photos, photo] })
    return call.json({ project: projectAnswer(changed, service) }, 201)
  })

  app.put(`${photoPath}/view`, (call) => {
    const found = findPhoto(call)
    if (found instanceof Response) return found
    const { record, photo } = found
    const sent = call.get('body').view
    const view = normalisePhotoView(sent)
    // null is the way to clear a hint. A value that gives no view and is not null, a missing field
    // included, is an error and not a wish to clear.
    if (!view && sent !== null) return refuse(call, 400, TEXT.badView)
    // The photo keeps its place in the list, and its file, date and link to the estimate stay.
    const photos = record.photos.map((one) => (one === photo ? { ...photo, view } : one))
    return call.json({
      project: projectAnswer(changeProject(service, record, { photos }), service),
    })
  })

  app.get(`${photoPath}/preview`, async (call) => {
    const found = findPhoto(call)
    if (found instanceof Response) return found
    const { type, file } = found.photo
    const bytes = await files.read(file)
    const preview = await drawInTurn(found.record.moduleKey, () =>
      smaller(bytes, 'jpeg', PREVIEW_SIZE),
    )
    // Where no smaller picture comes back, the stored bytes are sent with their own type. The page
    // gets a photo in either case.
    return preview
      ? pictureAnswer(new Uint8Array(preview), 'image/jpeg')
      : pictureAnswer(bytes, type)
  })

  // The design keeps the photo's camera and regions until the next save: they are the employee's.
  app.delete(photoPath, (call) => {
    const found = findPhoto(call)
    if (found instanceof Response) return found
    const { record, photo } = found
    // Renders and frames both name their photo by sourceFilename, so one test serves for the two
    // lists.
    const isOfAnother = ({ sourceFilename }: { sourceFilename: string }) =>
      sourceFilename !== photo.filename
    // The id is remembered in the same change that removes the photo. Without it, the next look at
    // the estimate would bring the photo back. One that was added to the project directly has no
    // such id and adds nothing to the list.
    const changed = changeProject(service, record, {
      photos: record.photos.filter((one) => one !== photo),
      removedEstimatePhotoIds: [
        ...record.removedEstimatePhotoIds,
        ...(photo.estimatePhotoId === undefined ? [] : [photo.estimatePhotoId]),
      ],
      photoRenders: record.photoRenders.filter(isOfAnother),
      measurementOverlays: record.measurementOverlays.filter(isOfAnother),
    })
    return call.json({ project: projectAnswer(changed, service) })
  })

  // Compares by name within the visible project, so a photo of another project is a 404. The photo
  // returned is the object in the record itself, which the callers rely on when they compare by
  // identity.
  function findPhoto(call: Call) {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const photo = record.photos.find(({ filename }) => filename === call.req.param('filename'))
    return photo ? { record, photo } : refuse(call, 404, TEXT.noPhoto)
  }
}
