// Frames that show the designed ceiling on a photo, drawn by the page. They belong to one measurement of
// the room; making or deleting one is no new version of the project.

import { ceilingText } from '../../../src/core/three-d-project/index.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import { pictureAnswer, readPicture } from '../images.ts'
import { hashOf } from '../secrets.ts'
import type { StoredOverlay, ThreeDProjectRecord } from '../state.ts'
import { outdated, projectAnswer, publicOverlay, visibleProject } from '../three-d/projects.ts'
import { PROJECTS } from './three-d-projects.ts'

/**
 * The longer side counts: 1920 passes, 1921 is refused.
 */
const MAX_SIDE = 1920

const TEXT = {
  noPhoto: 'Фото не найдено. Откройте проект заново.',
  noOverlay: 'Проверочный кадр не найден. Откройте проект заново.',
  badPicture: 'Проверочный кадр не читается. Подготовьте его заново.',
}

/**
 * Making a frame first looks for one that can be answered again, by request and then by content.
 * The record is put back with its revision as it was.
 */
export function addThreeDOverlays(service: Service) {
  const { app, records, files, now } = service
  const overlayPath = `${PROJECTS}/:id/measurement-overlays/:overlayId` as const

  app.post(`${PROJECTS}/:id/measurement-overlays`, async (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const body = call.get('body')
    const { measurementOverlays: overlays, photos } = record
    // A request without an id gets a random one, which matches no stored frame and so is never
    // taken for a repetition.
    const requestId = textIn(body, 'requestId') || crypto.randomUUID()
    // Asked before the revision is compared. A page that sends a request again because the answer
    // got lost receives its frame, even if the project has been saved since.
    const made = overlays.find((overlay) => overlay.requestId === requestId)
    if (made) return answerOf(call, record, made, true)
    const conflict = outdated(call, record)
    if (conflict) return conflict
    const sourceFilename = textIn(body, 'sourceFilename')
    if (!photos.some(({ filename }) => filename === sourceFilename))
      return refuse(call, 404, TEXT.noPhoto)
    const picture = await readPicture(textIn(body, 'imageDataUrl'))
    // An unreadable picture has no type and is refused by the first half, so the sizes are read
    // from a real picture.
    if (picture?.type !== 'image/png' || Math.max(picture.width, picture.height) > MAX_SIDE)
      return refuse(call, 400, TEXT.badPicture)
    const sha256 = hashOf(picture.bytes)
    const { design } = record
    const { fixtureId, spots, led, lightLines } = design
    // Compares by content for requests with a new id. The design with the frame's own light laid
    // over it has to give the same text as the design of today; equal picture bytes alone are not
    // enough. A stale frame belongs to an earlier measurement and is not used again.
    const same = overlays.find(
      (overlay) =>
        overlay.sha256 === sha256 &&
        overlay.sourceFilename === sourceFilename &&
        !overlay.stale &&
        // Other lamps may hang where the photo doesn't reach.
        ceilingText({ ...design, ...overlay.light }) === ceilingText(design),
    )
    if (same) return answerOf(call, record, same, true)
    // The light is stored as it is now, since later requests compare it with the design of their
    // time. fixtureFallback is true for the literal true alone; a text such as "true" gives false.
    const overlay: StoredOverlay = {
      id: crypto.randomUUID(),
      sourceFilename,
      createdAt: now().toISOString(),
      stale: false,
      fixtureFallback: body.fixtureFallback === true,
      light: { fixtureId, spots, led, lightLines },
      requestId,
      sha256,
      file: await files.write(picture.bytes),
    }
    const next = { ...record, measurementOverlays: [...overlays, overlay] }
    records.put('three-d-projects', next)
    return answerOf(call, next, overlay, false)
  })

  app.get(`${overlayPath}/image`, async (call) => {
    const found = findOverlay(call)
    if (found instanceof Response) return found
    return pictureAnswer(await files.read(found.overlay.file), 'image/png')
  })

  app.delete(overlayPath, (call) => {
    const found = findOverlay(call)
    if (found instanceof Response) return found
    const { record, overlay } = found
    // Comparing by identity works because findOverlay returns the frame together with the very
    // record that it was found in.
    const measurementOverlays = record.measurementOverlays.filter((one) => one !== overlay)
    const next = { ...record, measurementOverlays }
    records.put('three-d-projects', next)
    return call.json({ project: projectAnswer(next, service) })
  })

  // The flag tells the page whether the frame was there before this request or has just been made.
  function answerOf(
    call: Call,
    record: ThreeDProjectRecord,
    overlay: StoredOverlay,
    repeated: boolean,
  ) {
    const project = projectAnswer(record, service)
    return call.json({ project, overlay: publicOverlay(overlay), repeated })
  }

  // Returns either the refusal itself or the record with its frame. Callers have to check for a
  // Response before they use the rest.
  function findOverlay(call: Call) {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const overlay = record.measurementOverlays.find(({ id }) => id === call.req.param('overlayId'))
    return overlay ? { record, overlay } : refuse(call, 404, TEXT.noOverlay)
  }
}
