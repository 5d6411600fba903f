// What a 3D project has from a room of an estimate: its measured geometry and its photos. The estimate
// itself is never changed here.

import type { EstimateRoom } from '../../../src/core/estimate-model/types.ts'
import type { RoomSpec } from '../../../src/core/room-spec/types.ts'
import {
  newProjectDesign,
  PROJECT_LIMITS,
  type ProjectDesign,
  relabelledView,
  SPOT_CHOICES,
} from '../../../src/core/three-d-project/index.ts'
import { type Checked, cutText, isPlainRecord } from '../../../src/core/unknown-values.ts'
import { namedFinish, namesShadowGap } from '../ceiling-words.ts'
import { refuse, type Service, textIn } from '../http.ts'
import type { EstimateRecord, ProjectPhoto, ThreeDProjectRecord } from '../state.ts'
import { withLamps } from '../three-d/lamps.ts'
import { findRoom, mountOf, takeRoom } from '../three-d/measured-room.ts'
import {
  changeProject,
  newProject,
  outdated,
  photoFilename,
  projectAnswer,
  visibleProject,
} from '../three-d/projects.ts'
import { fitDesign } from '../three-d/remeasured-design.ts'
import { unknownPhotos, withReturnedPhotos } from '../three-d/returned-photos.ts'
import { mediaOf, visibleEstimate } from './estimates.ts'
import { PROJECTS } from './three-d-projects.ts'

const TEXT = {
  noRoom: 'Помещения нет в сохранённой смете. Откройте смету заново.',
  measuredAnew: 'Смета изменилась, пока открывался 3D-проект. Откройте его ещё раз.',
  notLinked: 'Этот проект не связан со сметой.',
  noProject: 'Проект не найден. Откройте его заново.',
  checkPhoto: 'Замер изменился: проверьте, совпадает ли комната с фото.',
}

/** "Точечный светильник", "Монтаж LED-светильника"; not what is only made for one: "Закладная под светильник". */
const LAMP =
  /^((установка|монтаж|подключение|и) )*(([a-z\d]+|[а-яё]+(ый|ий|ой|ого|его|ые|ие|ых|их))[ -])*светильник/i
/**
 * Takes "шт" and "шт." in either case and nothing longer. A lamp sold by the metre, "4 м", is
 * thereby not counted.
 */
const PIECES = /^шт\.?$/i

/**
 * The first route makes a room's project or finds it, the second fits it to a new measurement, and
 * the third brings over photos that were added to the room since.
 */
export function addThreeDFromEstimate(service: Service) {
  const { app, records, now } = service

  app.post(`${PROJECTS}/from-estimate`, (call) => {
    const { roomId, expectedEstimateRevision } = call.get('body')
    const estimate = visibleEstimate(call, service, { id: textIn(call.get('body'), 'estimateId') })
    if (estimate instanceof Response) return estimate
    // A page that sends no revision, or null, is not held to one: the estimate's own revision is
    // then compared with itself.
    if ((expectedEstimateRevision ?? estimate.revision) !== estimate.revision)
      return refuse(call, 409, TEXT.measuredAnew)
    const room = estimate.document.rooms.find(({ id }) => id === roomId)
    if (!room) return refuse(call, 404, TEXT.noRoom)
    // A room has one project of its own. Copies carry the same source, so they have to be skipped,
    // or a variant could be opened in place of the first project.
    const known = records
      .list('three-d-projects')
      .find(
        (record) =>
          record.room?.source.estimateId === estimate.id &&
          record.room.source.roomId === room.id &&
          !record.room.isCopy,
      )
    // The known project is answered as it is, with 200 and without being measured again. Taking
    // over a new measurement is left to the sync below.
    if (known) return call.json({ project: projectAnswer(known, service) })
    const { value: project, error } = projectOfRoom(estimate, room.id, now())
    if (error !== undefined) return refuse(call, 400, error)
    records.put('three-d-projects', project)
    return call.json({ project: projectAnswer(project, service) }, 201)
  })

  app.post(`${PROJECTS}/:id/sync-from-estimate`, (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    const conflict = outdated(call, record)
    if (conflict) return conflict
    if (!record.room) return refuse(call, 400, TEXT.notLinked)
    const room = findRoom(records, record.room.source)
    if (!room) return refuse(call, 404, TEXT.noRoom)
    // An error ends the sync before anything is stored. A lowered ceiling that no longer fits into
    // the room, for one, leaves the project on its former measurement.
    const { value: measured, error } = takeRoom(room, record.design.openings)
    if (error !== undefined) return refuse(call, 400, error)
    const { roomSpec: before, source } = record.room
    // The old measurement goes in beside the new one. What had to be dropped comes back as removed
    // and is sent to the page with the project.
    const { design, removed } = fitDesign(record.design, before, measured)
    // Equal fingerprints mean that the measurement is the same, for instance when the room was
    // merely renamed. The warnings on photos and the stale marks on frames are then not added:
    // spreading false adds no field.
    const isSame = before.source.fingerprint === measured.roomSpec.source.fingerprint
    // Photo hints name walls by their corners, so they are relabelled in the same change. With a
    // corner added between A and B, a hint for B–C has to become C–D.
    const project = changeProject(service, record, {
      design,
      room: {
        ...record.room,
        source: { ...source, roomName: room.name },
        roomSpec: measured.roomSpec,
      },
      photos: record.photos.map((photo) => withViewNow(photo, before, measured.roomSpec)),
      ...(!isSame && toBeChecked(record)),
    })
    return call.json({ project: projectAnswer(project, service), removed })
  })

  // The page takes 404 for a service that does not know this address yet.
  app.post(`${PROJECTS}/:id/photos-from-estimate`, async (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response)
      return record.status === 404 ? refuse(call, 409, TEXT.noProject) : record
    const conflict = outdated(call, record)
    if (conflict) return conflict
    if (!record.room) return refuse(call, 409, TEXT.notLinked)
    const { estimateId, roomId } = record.room.source
    const estimate = records.find('estimates', estimateId)
    // The estimate may be there while its room is gone. Both cases answer 409, in keeping with the
    // rule on 404 above.
    if (!estimate || !findRoom(records, record.room.source)) return refuse(call, 409, TEXT.noRoom)
    // This step comes before new photos are looked for. A photo that was deleted in the estimate
    // and sent again under another id would otherwise be added as a second one.
    const known = await withReturnedPhotos(service, record, mediaOf(estimate, roomId).photos)
    const photos = withRoomPhotos(known, estimate, roomId)
    // withRoomPhotos only appends, so a longer list means something new. Without it the project is
    // answered as known and gets no new version, which lets the page ask repeatedly.
    const project =
      photos.length > known.photos.length ? changeProject(service, known, { photos }) : known
    return call.json({ project: projectAnswer(project, service) })
  })
}

/** The first 3D project of a room, with its photos. */
export function projectOfRoom(
  estimate: EstimateRecord,
  roomId: string,
  now: Date,
): Checked<ThreeDProjectRecord> {
  const room = estimate.document.rooms.find(({ id }) => id === roomId)
  if (!room) return { error: TEXT.noRoom }
  // No earlier openings are handed over, unlike in the sync: a new project has none.
  const measured = takeRoom(room)
  if (measured.error !== undefined) return measured
  const { roomSpec, geometry } = measured.value
  const { id: estimateId, moduleKey, createdBy } = estimate
  const empty = newProjectDesign()
  // With both the room's and the customer's name blank, nameFor returns an empty string and the
  // name of a new design stays.
  const name = nameFor(room, estimate) || empty.name
  // The order of the spreads matters: the defaults come first, and the room's geometry and words
  // replace them. canvasFor and lampsFor return an empty object when they find nothing clear,
  // which leaves the default in place. withLamps comes last, as it needs the number of spots and
  // the measured room.
  const project = newProject({
    moduleKey,
    createdBy,
    updatedAt: now.toISOString(),
    design: withLamps(
      {
        ...empty,
        name,
        ...geometry,
        profileStyle: profileFor(room),
        ...canvasFor(room),
        ...lampsFor(room),
      },
      roomSpec,
    ),
    room: { source: { estimateId, roomId, roomName: room.name }, roomSpec, isCopy: false },
  })
  // The photos follow in a second step, because withRoomPhotos compares with the photos of an
  // existing project.
  return { value: { ...project, photos: withRoomPhotos(project, estimate, roomId) } }
}

/** Each flat has a bathroom. An order of one room may be named after it already: "Кухня, Марина Белова". */
function nameFor({ name }: EstimateRoom, { document }: EstimateRecord): string {
  // The order's name stands alone if the estimate has one room, the name begins with that room,
  // and no letter or digit follows. "Кухня, …" goes on with a comma and passes. "Залесский" begins
  // with "Зал" but goes on with a letter, so it becomes "Зал · Залесский".
  const [room, order] = [name.trim(), document.customer.name.trim()]
  const isNamed =
    document.rooms.length === 1 &&
    order.startsWith(room) &&
    !/^[\p{L}\d]/u.test(order.slice(room.length))
  const whole = isNamed ? order : [room, order].filter(Boolean).join(' · ')
  if (whole.length <= PROJECT_LIMITS.nameLength) return whole
  // One letter more tells whether the last word has ended.
  const words = cutText(whole, PROJECT_LIMITS.nameLength + 1).replace(/[\s·]+\S*$/, '')
  // The second cut is for a name whose last word has no space before it to cut at. At a limit of
  // 100, "Ванная · " (9 letters) with a word of 91 and " Дом" is cut to 101, loses the trailing
  // space and keeps all 100. With a word of 89 the cut leaves " До", which is dropped, and 98
  // remain.
  return cutText(words, PROJECT_LIMITS.nameLength)
}

/** The installer has both papers: the project's must not name another profile than the estimate's. */
function profileFor(room: EstimateRoom): ProjectDesign['profileStyle'] {
  const words = [room.ceilingSelection, ...room.items.map(({ label }) => label)]
  const isNamed = words.some(namesShadowGap)
  // The mounting chosen for the workshop decides. The words on the ceiling and in the lines are
  // heard only where no mounting gives a profile.
  return mountOf(room)?.profileStyle ?? (isNamed ? 'shadow' : 'standard')
}

function canvasFor({ ceilingSelection }: EstimateRoom): Partial<Pick<ProjectDesign, 'material'>> {
  const material = namedFinish(ceilingSelection)
  // An empty object and not an undefined material: spread over the defaults, undefined would erase
  // the one that is there.
  return material ? { material } : {}
}

/** The estimate's number of lamps, if the editor offers it. None where lines differ: they may be two kinds of lamps. */
function lampsFor({ items }: EstimateRoom): Partial<Pick<ProjectDesign, 'spots'>> {
  // Unit and label must both fit, so an embedded part for a lamp or a lamp by the metre does not
  // count.
  const lamps = items.filter(({ label, unit }) => PIECES.test(unit) && LAMP.test(label))
  // Equal quantities fall together in the set: the lamp for 8 and its mounting for 8 give one
  // count of 8. Lines of 4 and 8 leave one in others, and no number is taken.
  const [count, ...others] = new Set(lamps.map(({ quantity }) => quantity))
  // No lamp lines give undefined and a quantity of 0 is falsy; neither is clear. A number the
  // editor does not offer, such as 5, is left out too.
  const isClear = count && others.length === 0 && SPOT_CHOICES.includes(count)
  return isClear ? { spots: count } : {}
}

function withRoomPhotos(
  project: ThreeDProjectRecord,
  estimate: EstimateRecord,
  roomId: string,
): ProjectPhoto[] {
  const { photos } = project
  // The estimate's id is stored with each photo. When the employee deletes the photo from the
  // project, that id is remembered, and it does not come over again.
  const added = unknownPhotos(project, mediaOf(estimate, roomId).photos).map(
    ({ id, type, file, addedAt, capture }) => ({
      filename: photoFilename(type),
      addedAt,
      type,
      file,
      estimatePhotoId: id,
      ...(isPlainRecord(capture) && { capture }),
    }),
  )
  // The project's own photos come first and are never cut, even if there are more than the limit.
  // With 7 photos, 3 new ones and a limit of 8, one is added.
  return [...photos, ...added].slice(0, Math.max(photos.length, PROJECT_LIMITS.photos))
}

function withViewNow(photo: ProjectPhoto, before: RoomSpec, after: RoomSpec): ProjectPhoto {
  return photo.view ? { ...photo, view: relabelledView(photo.view, before, after) } : photo
}

/** Marks whatever was matched to the room as it was measured before. */
const toBeChecked = ({ design, measurementOverlays }: ThreeDProjectRecord) => ({
  photoAlignmentWarnings: Object.fromEntries(
    design.photoAlignments.map(({ sourceFilename }) => [sourceFilename, TEXT.checkPhoto]),
  ),
  measurementOverlays: measurementOverlays.map((overlay) => ({ ...overlay, stale: true })),
})
