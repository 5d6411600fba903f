// Pictures of a 3D project's ceiling on its photos, and the one that is chosen for the client. Painting
// takes a while, so it happens before the change that stores it.

import { CEILING_PRESETS, schemeOfProject } from '../../../src/core/design-commands/index.ts'
import { pointInPolygon } from '../../../src/core/plan-items.ts'
import {
  ceilingLevels,
  ceilingText,
  type PhotoPoint,
  type ProjectDesign,
} from '../../../src/core/three-d-project/index.ts'
import { type CeilingLook, findSolution } from '../ai/ceiling-look.ts'
import { paintFrame } from '../ai/paint-frame.ts'
import { roomView } from '../ai/photo-camera.ts'
import { repaintCeiling } from '../ai/repaint-ceiling.ts'
import { createFairTurns } from '../fair-turns.ts'
import { type Call, refuse, type Service, textIn } from '../http.ts'
import { pictureAnswer, smaller } from '../images.ts'
import { newToken } from '../secrets.ts'
import {
  findModule,
  type ProjectPhoto,
  type StoredRender,
  type ThreeDProjectRecord,
} from '../state.ts'
import { fixtureOf } from '../three-d/lamps.ts'
import { changeProject, projectAnswer, visibleProject } from '../three-d/projects.ts'
import { PREVIEW_SIZE } from './three-d-photos.ts'
import { PROJECTS } from './three-d-projects.ts'

/**
 * Followed by a random token, this is the whole address of a picture. The address is stored with
 * the picture and is what it is found by.
 */
const PICTURES = '/api/photo-render-pictures'

const TEXT = {
  closed: 'ИИ-визуализация для этой компании не подключена.',
  noPhoto: 'Фото не найдено. Выберите другое.',
  noPreset: 'Такого решения потолка больше нет. Выберите другое.',
  noOverlay: 'Проверочный кадр удалён. Выберите другой или подготовьте новый.',
  staleOverlay: 'Замер изменился после этого кадра. Подготовьте новый проверочный кадр.',
  running: 'Этот вариант уже создаётся. Повторите через минуту, чтобы получить его.',
  noCeiling:
    'Демо, без ИИ: на фото не нашлось потолка. Если фото совмещено с комнатой, проверьте ракурс 3D.',
  noRender: 'Вариант не найден. Откройте проект заново.',
}

/**
 * A stored picture without what is known only once it is painted. The painting itself waits in
 * paint(), so an order can be refused before any of that work, and null from it means that no
 * ceiling was found.
 */
type Order = Omit<StoredRender, 'id' | 'url' | 'requestId' | 'file'> & {
  paint(): Promise<Buffer | null>
}

export function addThreeDRenders(service: Service) {
  const { app, state, records, files, change, now } = service
  const inTurn = createFairTurns()
  // The orders being painted now, by project and request. This is held in memory only, and each
  // name is taken out again when its order ends, whether it succeeds or fails.
  const running = new Set<string>()

  app.post(`${PROJECTS}/:id/photo-renders`, async (call) => {
    const record = visibleProject(call, service)
    if (record instanceof Response) return record
    // A project whose module isn't found is refused here as well.
    if (!findModule(state, record.moduleKey)?.aiAllowed) return refuse(call, 403, TEXT.closed)
    const requestId = textIn(call.get('body'), 'requestId') || crypto.randomUUID()
    // Looked up before the order is read, so whoever lost the first answer still gets the picture,
    // even if its frame has gone stale since.
    const isMade = record.photoRenders.some((render) => render.requestId === requestId)
    if (isMade) return call.json({ project: projectAnswer(record, service), repeated: true })
    // The project's id is part of the name, so equal request ids in two projects don't hold each
    // other up.
    const name = `${record.id} ${requestId}`
    if (running.has(name)) return refuse(call, 409, TEXT.running)
    const order = readOrder(call, service, record)
    if (order instanceof Response) return order
    // Nothing is awaited between the check above and this line, so two equal orders that arrive
    // together can't both pass.
    running.add(name)
    try {
      // The await matters: without it the finally would free the name while the picture is still
      // being painted.
      return await carryOut(call, requestId, order, record)
    } finally {
      running.delete(name)
    }
  })

  async function carryOut(
    call: Call,
    requestId: string,
    { paint, ...fields }: Order,
    { moduleKey }: ThreeDProjectRecord,
  ) {
    const painted = await inTurn(moduleKey, paint)
    // Leaves before a file is written or the project is changed, so a failed order doesn't raise
    // the revision.
    if (!painted) return refuse(call, 400, TEXT.noCeiling)
    const file = await files.write(painted)
    return change(() => {
      // Read again, because the record from the start of the order may be old by now. Building on
      // it would drop pictures that were stored during the painting, and the photo itself may have
      // been deleted.
      const current = visibleProject(call, service)
      if (current instanceof Response) return current
      if (!current.photos.some(({ filename }) => filename === fields.sourceFilename))
        return refuse(call, 404, TEXT.noPhoto)
      const render: StoredRender = {
        id: crypto.randomUUID(),
        url: `${PICTURES}/${newToken()}`,
        ...fields,
        requestId,
        file,
      }
      // The newest comes first.
      const photoRenders = [render, ...current.photoRenders]
      const project = changeProject(service, current, { photoRenders })
      return call.json({ project: projectAnswer(project, service), repeated: false })
    })
  }

  app.post(`${PROJECTS}/:id/photo-renders/:renderId/approve`, (call) =>
    change(() => {
      const record = visibleProject(call, service)
      if (record instanceof Response) return record
      const chosen = record.photoRenders.find(({ id }) => id === call.req.param('renderId'))
      if (!chosen) return refuse(call, 404, TEXT.noRender)
      // A picture that is already chosen keeps its date, and the project its revision.
      if (chosen.approvedAt) return call.json({ project: projectAnswer(record, service) })
      // Takes the mark off every picture and puts it back on one, so there are never two chosen
      // ones for a release to pick from.
      const photoRenders = record.photoRenders.map(({ approvedAt: _last, ...render }) =>
        render.id === chosen.id ? { ...render, approvedAt: now().toISOString() } : render,
      )
      const project = changeProject(service, record, { photoRenders })
      return call.json({ project: projectAnswer(project, service) })
    }),
  )

  app.get(`${PICTURES}/:token`, async (call) => {
    // The full address is put together again and compared with the stored one. No sign-in is asked
    // for.
    const url = `${PICTURES}/${call.req.param('token')}`
    const render = records
      .list('three-d-projects')
      .flatMap(({ photoRenders }) => photoRenders)
      .find((one) => one.url === url)
    if (!render) return refuse(call, 404, TEXT.noRender)
    return pictureAnswer(await files.read(render.file), 'image/jpeg')
  })
}

/** What is painted is the saved project, as it is now. */
function readOrder(call: Call, { files }: Service, project: ThreeDProjectRecord): Order | Response {
  const { photos, measurementOverlays } = project
  const { sourceFilename, overlayId, ceilingPresetId } = call.get('body')
  const photo = photos.find(({ filename }) => filename === sourceFilename)
  if (!photo) return refuse(call, 404, TEXT.noPhoto)
  const preset = CEILING_PRESETS.find(({ id }) => id === ceilingPresetId)
  // No preset at all is fine and means the project's own ceiling. An unknown one is refused and
  // not quietly replaced by that. The frame below is treated the same way.
  if (ceilingPresetId !== undefined && !preset) return refuse(call, 404, TEXT.noPreset)
  // The frame must belong to the chosen photo, or its pixels would be compared with another
  // picture.
  const overlay = measurementOverlays.find(
    (one) => one.id === overlayId && one.sourceFilename === photo.filename,
  )
  if (overlayId !== undefined && !overlay) return refuse(call, 404, TEXT.noOverlay)
  if (overlay?.stale) return refuse(call, 409, TEXT.staleOverlay)
  // On a frame only the canvas is painted anew; its lamps are those that it was drawn with.
  const design = { ...project.design, ...overlay?.light }

  // A preset "classic" is looked up as "ceiling-classic". If that gives no look, the project's own
  // is used.
  const look = (preset && findSolution(`ceiling-${preset.id}`, [])?.look) ?? lookOf(design)
  // The protected regions of this photo only, as one list. Those of other photos would cover the
  // wrong places.
  const kept = design.protectionMasks
    .filter((mask) => mask.sourceFilename === photo.filename)
    .flatMap(({ regions }) => regions)
  const fixture = preset ? undefined : fixtureOf(design)
  return {
    sourceFilename: photo.filename,
    ...(fixture && { fixtureName: fixture.name }),
    ...(preset && { ceilingPreset: { id: preset.id } }),
    usedMeasurementOverlay: overlay !== undefined,
    ...(overlay && { measurementOverlayId: overlay.id }),
    measurementOverlayFixtureFallback: overlay?.fixtureFallback ?? false,
    orderedFor: ceilingText(design),
    // Runs when the order's turn comes, and the files are read only then.
    async paint() {
      const bytes = await files.read(photo.file)
      if (!overlay)
        return repaintCeiling(bytes, look, { kept, measured: measuredCeiling(project, photo) })
      // The page has drawn on the preview, so it is compared with the same.
      const preview = await smaller(bytes, 'jpeg', PREVIEW_SIZE)
      // If there is no smaller version, the photo itself is taken.
      return paintFrame(preview ?? bytes, await files.read(overlay.file), look, kept)
    },
  }
}

/** Tells whether one looks at a ceiling of the room through a point of the photo, once it is matched. */
function measuredCeiling(
  { design, room }: ThreeDProjectRecord,
  { filename }: Pick<ProjectPhoto, 'filename'>,
) {
  const alignment = design.photoAlignments.find((one) => one.sourceFilename === filename)
  // With no camera matched to the photo there is nothing to test against, and the ceiling is
  // looked for without the room's help.
  if (!alignment) return
  const levels = ceilingLevels({ ...design, roomSpec: room?.roomSpec })
  // The camera depends on the picture's proportions, so it is set up once for a picture, and the
  // function inside is then asked for single points.
  return (aspect: number) => {
    const { position, rayAt } = roomView(alignment.camera, aspect, false)
    return (point: PhotoPoint): boolean => {
      const ray = rayAt(point)
      return levels.some(({ height, polygons }) => {
        // How many lengths of the ray lead up to the ceiling's level. From a height of 1.6 to 2.7
        // with ray.y 0.5 it is 2.2, so a ray.x of 0.25 moves the place by 0.55.
        const away = (height - position.y) / ray.y
        const place = { x: position.x + ray.x * away, z: position.z + ray.z * away }
        // Level and falling rays never count. For a level ray the division above gives no usable
        // place, and this check stops before the polygons are asked.
        return ray.y > 0 && polygons.some((polygon) => pointInPolygon(place, polygon))
      })
    }
  }
}

const PLAIN_SHEET = '#fafafa'
const WARM_LIGHT = 3000

/**
 * The look when no preset gives one. Finish, scheme and shadow gap come from the project, while
 * colour and light are the same for every project.
 */
function lookOf(design: ProjectDesign): CeilingLook {
  const hasShadowGap = design.profileStyle === 'shadow'
  const scheme = schemeOfProject(design)
  const { material: finish } = design
  return { color: PLAIN_SHEET, finish, scheme, hasShadowGap, temperature: WARM_LIGHT }
}
