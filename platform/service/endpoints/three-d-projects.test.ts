/*
 * Drives the routes of 3D projects through one running service, as the page would: saving by
 * revision, making a project from a room, and fitting it to a new measurement. Tests that change a
 * room work on an order of their own, made from the demo flat, since records stay for the tests
 * that follow. Most rules are given as tables, with what is sent on one side and what the project
 * shall hold on the other. The last tables send broken designs and tell which are refused and
 * which are cleaned.
 */
import { expect, test } from 'vitest'
import { lineWith } from '../../../src/core/estimate-model/sample.ts'
import { newProjectDesign, readProjectDesign } from '../../../src/core/three-d-project/index.ts'
import { createService } from '../index.ts'
import { MODULE, signIn, withDepth } from '../test-client.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const anna = await signIn(service, 'anna')

const PROJECTS = '/api/admin/three-d-projects'
const FLAT = 'estimate-demo-flat'
const id = () => crypto.randomUUID()

/**
 * The changes come last, so that a row can replace the name or a default of the design.
 */
const design = (changes: object = {}) => ({ ...newProjectDesign(), name: 'Проект', ...changes })
const create = (project: object | null) =>
  owner('POST', PROJECTS, withDepth({ moduleKey: MODULE, project }))
const fromEstimate = (fields: object) => owner('POST', `${PROJECTS}/from-estimate`, fields)

/** An order of its own, so that no test measures another one's room. */
async function orderWithRoom() {
  // The demo flat is sent as a new estimate, which gives it an id and a revision of its own.
  const { body } = await owner('GET', `/api/admin/estimates/${FLAT}`)
  const created = await owner('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: body.estimate,
  })
  const path = `/api/admin/estimates/${created.body.estimate.id}`
  const estimateId = created.body.estimate.id
  return {
    estimateId,
    /** Changes the bedroom as the page would, and saves. */
    async measure(change: (room: typeof body, estimate: typeof body) => void) {
      // Read anew for each change. Saving raises the revision, and a test that measures twice
      // would otherwise send an old one.
      const { estimate } = (await owner('GET', path)).body
      // The callback changes the estimate in place and returns nothing. It gets the whole estimate
      // as well, for what lies outside the room, such as the customer's name.
      change(
        estimate.rooms.find((room: { id: string }) => room.id === 'bedroom'),
        estimate,
      )
      const saved = await owner('PUT', path, {
        moduleKey: MODULE,
        expectedRevision: estimate.revision,
        estimate,
      })
      // Checked here, so that a change the service refuses fails at once and not later as a
      // puzzling result in 3D.
      expect(saved.status).toBe(200)
    },
  }
}

test('a project is kept as it was sent, by revision, and seen only by those who may', async () => {
  const window = { id: id(), type: 'window', wallIndex: 0, offset: 2, width: 1.2, height: 1.2 }
  const sent = design({
    openings: [{ ...window, sill: 0.9 }],
    openingCoverings: [{ openingId: window.id, covering: 'roller', leaves: [0.5] }],
    obstacles: [{ type: 'sofa', x: 1, z: 1 }],
    protectionMasks: [
      { sourceFilename: 'a.jpg', regions: [{ points: [0, 0.1, 0.2].map((x) => ({ x, y: x })) }] },
    ],
  })
  const created = await create(sent)
  expect(created.status).toBe(201)
  const { project } = created.body
  // The sofa was sent without a size and comes back with a width of 2.2: the later obstacles
  // replace those of sent in what is expected.
  expect(project).toMatchObject({ ...sent, obstacles: [{ type: 'sofa', width: 2.2 }], revision: 1 })
  // The page sends back what it was given. So an answer, with its revision and other extra fields,
  // has to be readable as a design without losing anything.
  expect(readProjectDesign(project, id).value).toMatchObject(sent)

  const path = `${PROJECTS}/${project.id}`
  // Names no revision unless a test adds one; the third save below depends on that.
  const save = (fields: object) => owner('PUT', path, { moduleKey: MODULE, project, ...fields })
  expect((await save({ expectedRevision: 1 })).body.project.revision).toBe(2)
  // The save before made it 2, so 1 is now outdated. The refused save makes no version, which is
  // why the next one gives 3.
  expect((await save({ expectedRevision: 1 })).status).toBe(409)
  expect((await save({ project: { ...project, name: 'Новый' } })).body.project).toMatchObject({
    name: 'Новый',
    revision: 3,
  })
  // A project that she may not see answers like one that does not exist.
  expect((await anna('PUT', path, { moduleKey: MODULE, project })).status).toBe(404)
  const list = async (who: typeof owner) =>
    (await who('GET', `${PROJECTS}?module=${MODULE}`)).body.projects.map(
      (entry: { id: string }) => entry.id,
    )
  expect(await list(owner)).toContain(project.id)
  expect(await list(anna)).not.toContain(project.id)
})

test('a room has one project, with the measured geometry and the room’s photos', async () => {
  const { estimateId } = await orderWithRoom()
  const room = { estimateId, roomId: 'bedroom' }
  // The order was made just now and stands at revision 1, so 7 is a measurement that the page
  // cannot have seen.
  expect((await fromEstimate({ ...room, expectedEstimateRevision: 7 })).status).toBe(409)
  expect((await fromEstimate({ ...room, roomId: 'gone' })).status).toBe(404)
  const first = await fromEstimate({ ...room, expectedEstimateRevision: 1 })
  expect(first.status).toBe(201)
  const { project } = first.body
  expect(project).toMatchObject({
    name: 'Спальня · Квартира Соколовых',
    source: { ...room, roomName: 'Спальня' },
    sourceState: { status: 'ok' },
    height: 2.7,
    openings: [{ sourceId: 'window', type: 'window' }, { sourceId: 'balcony' }],
  })
  // The copy is sent with an empty contour, no openings and a height of 5. None of this may be
  // taken over: the measured geometry belongs to the room.
  const copied = await owner('POST', `${PROJECTS}/${project.id}/copy`, {
    expectedRevision: 1,
    project: { ...project, name: 'Вариант', contour: [], openings: [], height: 5 },
  })
  expect(copied.status).toBe(201)
  const { contour, height, openings, source, referencePhotos } = project
  expect(copied.body.project).toMatchObject({ contour, height, openings, source, referencePhotos })
  // Asked after the copy was made, on purpose. The room still leads to the first project,
  // unchanged down to its revision, and not to the variant.
  expect(await fromEstimate(room)).toMatchObject({ status: 200, body: first.body })
})

test.each([
  ['harpoon', 'standard'],
  ['shadow', 'shadow'],
])(
  'a room that the workshop gets with %s begins with that profile in 3D, and hears of a later one',
  async (mount, style) => {
    const { estimateId, measure } = await orderWithRoom()
    // The whole production is set, so that nothing from the demo flat decides the profile.
    await measure((room) => {
      room.production = { canvasWidthCm: null, mount, seamEdgeIndex: null }
    })
    const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
    expect(project.profileStyle).toBe(style)
    // The project's profile and the one that the estimate asks for are told apart. Here they
    // agree, because the project has just been made.
    expect(project.sourceState.mount.profileStyle).toBe(style)
    await measure((room) => {
      room.production = { canvasWidthCm: null, mount: 'clip', seamEdgeIndex: null }
    })
    // The project exists already and keeps its profile. The new mounting shows in sourceState
    // alone, whose status stays "ok" because nothing was measured anew.
    const { body } = await fromEstimate({ estimateId, roomId: 'bedroom' })
    expect(body.project).toMatchObject({
      profileStyle: style,
      sourceState: { status: 'ok', mount: { name: 'Клипса', profileStyle: 'standard' } },
    })
  },
)

// The rows name the ceiling, the label of a line and the profile expected. A gap in either text is
// enough, but "без теневого шва" speaks of one only to rule it out.
test.each([
  ['', 'Полотно', 'standard'],
  ['Матовый, теневой шов', 'Полотно', 'shadow'],
  ['', 'Профиль парящий', 'shadow'],
  ['Матовый без теневого шва', 'Полотно', 'standard'],
])(
  'without a mounting the words tell of a gap: "%s", "%s"',
  async (ceilingSelection, label, style) => {
    const { estimateId, measure } = await orderWithRoom()
    await measure((room) => {
      const production = { canvasWidthCm: null, mount: null, seamEdgeIndex: null }
      // The items are replaced by a single line and the mounting is null, so the two texts are the
      // only source left for the profile.
      Object.assign(room, { ceilingSelection, items: [lineWith({ label })], production })
    })
    const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
    expect(project.profileStyle).toBe(style)
  },
)

const long = (letters: number) => 'Ж'.repeat(letters)
// The first rows try when the order's name may stand alone: as the only room, and with the room's
// name ended. The others try the limit of 100. "Ванная · " takes 9, so 91 letters fill it exactly,
// while after 89 the last word is cut and has to go. The bath counts as two and would make 101
// after 99 letters, so it is dropped whole, not halved.
test.each<[room: string, order: string, called: string, isOnlyRoom?: boolean]>([
  ['Ванная', 'Дом Зиминых', 'Ванная · Дом Зиминых'],
  ['Кухня', 'Кухня, Марина Белова', 'Кухня, Марина Белова', true],
  ['Ванная', 'Ванная и кухня', 'Ванная · Ванная и кухня'],
  ['Зал', 'Залесский', 'Зал · Залесский'],
  ['Ванная', `${long(91)} Дом`, `Ванная · ${long(91)}`],
  ['Ванная', `${long(89)} Дом`, `Ванная · ${long(89)}`],
  [long(99), 'Дом', long(99)],
  [`${long(99)}🛁`, 'Дом', long(99)],
])(
  'the 3D project of "%s" in the order "%s" is called "%s"',
  async (room, order, called, isOnlyRoom) => {
    const { estimateId, measure } = await orderWithRoom()
    await measure((bedroom, estimate) => {
      bedroom.name = room
      estimate.customer.name = order
      // The other rooms are taken out of the order, as one room is what allows the order's name to
      // stand alone.
      if (isOnlyRoom) estimate.rooms = [bedroom]
    })
    const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
    expect(project.name).toBe(called)
  },
)

// "matte" is also what a project has when no finish is found. The row with two finishes and the
// one that is half glossy expect it for that reason: neither names one finish clearly.
test.each([
  ['Матовый белый, теневой шов', 'matte'],
  ['MSD Premium, САТИНОВОЕ белое', 'satin'],
  ['белый глянец', 'glossy'],
  ['материал: глян. белый', 'glossy'],
  ['сатин или глянец', 'matte'],
  ['полуглянцевый', 'matte'],
  ['', 'matte'],
])('a room with the ceiling "%s" begins with %s canvas in 3D', async (ceiling, material) => {
  const { estimateId, measure } = await orderWithRoom()
  await measure((room) => {
    room.ceilingSelection = ceiling
  })
  const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
  expect(project.material).toBe(material)
})

// Six is what a new project has, so the rows with 6 are those where no number is taken: lines that
// differ, a count of 0, one the editor does not offer, dismantling, or a lamp by the metre. In the
// third row 10 stands because the other two lines sell parts for lamps and not lamps.
test.each([
  ['4 шт. Светильник GX53', 4],
  ['8 шт. точечный светильник, 8 шт Установка точечного светильника, 10 м² Полотно', 8],
  ['10 шт. Подключение светильников, 4 шт. Закладная под светильник, 4 шт. Блок светильника', 10],
  ['8 шт. Монтаж и подключение LED-светильника', 8],
  ['4 шт. Светильник, 8 шт. Подключение люстры', 4],
  ['4 шт. Светильник, 8 шт. Установка светильника', 6],
  ['4 шт. Светильник, 0 шт. Установка светильника', 6],
  ['5 шт. Светильник', 6],
  ['0 шт. Светильник', 6],
  ['8 шт. Демонтаж светильника', 6],
  ['4 м Светильник линейный', 6],
])('a room that is sold "%s" begins with %i lamps in 3D', async (works, spots) => {
  const { estimateId, measure } = await orderWithRoom()
  await measure((room) => {
    // Reads each work as quantity, unit and label: "4 шт. Светильник GX53" gives 4, "шт." and
    // "Светильник GX53". Works are parted at a comma with a space, so a label must not contain
    // one.
    room.items = works.split(', ').map((work) => {
      const [quantity, unit, ...label] = work.split(' ')
      return lineWith({ label: label.join(' '), quantity: Number(quantity), unit })
    })
  })
  const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
  // The number and the places drawn have to agree, or the plan would show other lamps than the
  // project counts.
  expect([project.spots, project.fixturePositions.length]).toEqual([spots, spots])
})

test('a room measured anew keeps what fits and tells of the rest', async () => {
  const { estimateId, measure } = await orderWithRoom()
  const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
  const path = `${PROJECTS}/${project.id}`
  // The room is 4.1 m wide and becomes 3.5 m. This line ends at 1.5 and stays. The one around 3.4
  // reaches from 2.9 to 3.9 and is cut to 2.9–3.5, which gives x 3.2 and length 0.6. The one
  // around 3.8 begins at 3.55, beyond the new wall, and goes.
  const line = { id: id(), x: 1, z: 1.5, length: 1, angle: 0 }
  const alignment = {
    sourceFilename: 'a.jpg',
    camera: { position: [1, 1.5, 1], target: [2, 1, 2], fov: 60 },
  }
  const furnished = await owner('PUT', path, {
    moduleKey: MODULE,
    expectedRevision: 1,
    project: {
      ...project,
      lightLines: [line, { ...line, id: id(), x: 3.4 }, { ...line, id: id(), x: 3.8, length: 0.5 }],
      obstacles: [
        { type: 'chair', x: 1, z: 2 },
        { type: 'chair', x: 3.7, z: 2 },
        { type: 'shelf', x: 2, z: 1, width: 4 },
      ],
      fixturePositions: [{ x: 3.8, z: 1 }],
      curtainNiche: { wallIndex: 2, depth: 0.15, drop: 0.08 },
      openingCoverings: [
        { openingId: 'window', covering: 'roller', leaves: [0.5, 0.6, 0.7] },
        { openingId: 'balcony', covering: 'roller', leaves: [1] },
      ],
      photoAlignments: [alignment],
    },
  })
  expect(furnished.status).toBe(200)

  await measure((room) => {
    // Wall corners and the lowered ceiling are moved together. With the corners alone, the ceiling
    // would reach out of the room and the sync would be refused.
    for (const vertex of room.measurement.vertices) if (vertex.xMm === 4100) vertex.xMm = 3500
    for (const point of room.ceilingZones[0].boundary) if (point.xMm === 4100) point.xMm = 3500
    room.openings = room.openings
      .filter((opening: { id: string }) => opening.id === 'window')
      .map((opening: object) => ({ ...opening, widthMm: 400 }))
  })
  const list = await owner('GET', `${PROJECTS}?module=${MODULE}`)
  const listed = list.body.projects.find((entry: { id: string }) => entry.id === project.id)
  // The list tells of the new measurement, but the contour is still the old one: nothing moves
  // before the employee asks for it.
  expect(listed.sourceState).toMatchObject({ status: 'changed', message: /./ })
  expect(listed.contour).toEqual(project.contour)

  const sync = (expectedRevision: number | null) =>
    owner('POST', `${path}/sync-from-estimate`, { expectedRevision })
  // Saving the furniture made revision 2, so 1 is refused and leaves the project as it was for the
  // sync that follows.
  expect((await sync(1)).status).toBe(409)
  const { body } = await sync(2)
  // The shelf is 4 m wide and cannot stand in 3.5 m, so it is the obstacle removed. A lamp at 3.8
  // lies outside, and the whole layout of lamps is given up. The niche stays.
  expect(body.removed).toEqual({
    lightLines: 1,
    obstacles: 1,
    fixtureLayout: true,
    curtainNiche: false,
  })
  // The chair at 3.7 is moved in to 3.25 instead of being dropped. The window keeps its id, so its
  // covering still finds it, with two leaves instead of three at 400 mm. The covering of the
  // balcony goes with its opening.
  expect(body.project).toMatchObject({
    revision: 3,
    sourceState: { status: 'ok' },
    openings: [{ id: project.openings[0].id, sourceId: 'window' }],
    fixturePositions: [],
    lightLines: [line, { x: 3.2, length: 0.6 }],
    obstacles: [{ x: 1 }, { x: 3.25 }],
    openingCoverings: [{ openingId: 'window', leaves: [0.5, 0.6] }],
    photoAlignmentWarnings: { 'a.jpg': /Замер изменился/ },
  })
  // Everything fits by now, so a second sync on the same measurement removes nothing.
  const again = await sync(null)
  expect(again.body.removed.lightLines).toBe(0)

  // The cases build on each other, since each is saved before the next. A new name alone is no new
  // measurement and stays "ok". The last one gives the room another id, so the project finds it no
  // more.
  const cases: [status: string, change: (room: { dimensionsConfirmed: boolean }) => void][] = [
    ['ok', (room) => Object.assign(room, { name: 'Детская' })],
    ['unmeasured', (room) => Object.assign(room, { dimensionsConfirmed: false })],
    ['missing', (room) => Object.assign(room, { id: 'another-room' })],
  ]
  for (const [status, change] of cases) {
    await measure(change)
    const { projects } = (await owner('GET', `${PROJECTS}?module=${MODULE}`)).body
    const { source, sourceState } = projects.find(({ id }: typeof project) => id === project.id)
    expect(sourceState.status).toBe(status)
    // The list shows the room's present name without a sync. Once the room is missing there is
    // none to ask, so the name is not checked.
    if (status !== 'missing') expect(source.roomName).toBe('Детская')
  }
  expect((await sync(null)).status).toBe(404)
})

test('a lowered ceiling that reaches out of the room as it is measured now is named by its height', async () => {
  const { estimateId, measure } = await orderWithRoom()
  const { project } = (await fromEstimate({ estimateId, roomId: 'bedroom' })).body
  // Only the corners move, and the lowered ceiling keeps its edge at 4100. That is the
  // contradiction the sync has to name.
  await measure(({ measurement }) => {
    for (const vertex of measurement.vertices) if (vertex.xMm === 4100) vertex.xMm = 3500
  })
  const sync = `${PROJECTS}/${project.id}/sync-from-estimate`
  // The message gives the height of the ceiling, so that the employee can tell which one to
  // correct in the estimate.
  expect(await owner('POST', sync, { expectedRevision: 1 })).toMatchObject({
    status: 400,
    body: {
      error:
        'Пониженный потолок 2,60 м не помещается в новый замер. Проверьте длины в смете; 3D пока остаётся по прежнему замеру.',
    },
  })
})

test('photos of the room come over once, and never with a 404', async () => {
  const { project } = (await fromEstimate({ estimateId: FLAT, roomId: 'living-room' })).body
  expect(project.referencePhotos).toHaveLength(1)
  const take = (projectId: string, expectedRevision: number) =>
    owner('POST', `${PROJECTS}/${projectId}/photos-from-estimate`, { expectedRevision })
  // There is nothing new to take, so the whole project is equal, its revision included.
  expect((await take(project.id, project.revision)).body.project).toEqual(project)

  const photos = `/api/admin/estimates/${FLAT}/rooms/living-room/photos`
  const stored = service.records.find('estimates', FLAT)
  const photo = stored?.media.find(({ roomId }) => roomId === 'living-room')?.photos[0]
  // Sends the room's own photo a second time under a new id. The first is still in the estimate,
  // so this is a further photo and not one that came back.
  const bytes = await service.files.read(photo?.file ?? '')
  const imageDataUrl = `data:image/jpeg;base64,${Buffer.from(bytes).toString('base64')}`
  const capture = { sessionId: 'walk-1', waypointId: 'corner-1' }
  expect((await owner('POST', photos, { imageDataUrl, capture })).status).toBe(201)

  const taken = (await take(project.id, project.revision)).body.project
  expect(taken.revision).toBe(project.revision + 1)
  // The first photo keeps its place, and the new one brings along where it was taken.
  expect(taken.referencePhotos).toMatchObject([project.referencePhotos[0], { capture }])
  // The photo taken over made a new version, so the old revision is outdated.
  expect((await take(project.id, project.revision)).status).toBe(409)
  // An unknown project answers 409 as well, because the page understands a 404 here as a service
  // without this address.
  expect((await take(id(), 1)).status).toBe(409)
})

/**
 * The list holds one and the same object many times, which is enough since it is only sent.
 */
const many = (count: number, entry: unknown = {}) => Array(count).fill(entry)
/**
 * A covering for an opening "x". A new design has no such opening, so the row below is refused on
 * that account.
 */
const covering = (fields: object) => ({
  openingId: 'x',
  covering: 'roller',
  leaves: [1],
  ...fields,
})

// These designs cannot be repaired without losing what somebody drew, or are too large or too deep
// to read. Each must give a 400 with a message, and not a failure of the service.
test.each<[what: string, changes: object | null]>([
  ['no contour', { contour: 'square' }],
  ['a contour of texts', { contour: many(4, { x: 'left', z: 1 }) }],
  ['an endless contour', { contour: many(100_000, { x: 1, z: 1 }) }],
  ['21 pieces of furniture', { obstacles: many(21) }],
  ['13 openings', { openings: many(13) }],
  ['13 light lines', { lightLines: many(13) }],
  ['a covering of no opening', { openingCoverings: [covering({})] }],
  ['coverings as text', { openingCoverings: 'roller' }],
  ['a name for a template that fills the disk', { obstacles: [{ templateId: 'x'.repeat(2e6) }] }],
  ['a deep camera', { photoAlignments: [{ camera: 'DEEP' }] }],
  ['a deep number', { obstacles: [{ x: 'DEEP' }] }],
  ['nothing', null],
])('refused: %s', async (_what, changes) => {
  // Counted before and after, as a refusal must not leave half a project behind.
  const before = service.records.list('three-d-projects').length
  // null is passed on as the project itself; design(null) would make a whole default one of it.
  const { status, body } = await create(changes && design(changes))
  expect([status, typeof body.error]).toEqual([400, 'string'])
  expect(service.records.list('three-d-projects')).toHaveLength(before)
})

// Here the broken part is dropped or brought into range, and the project is still made. A height
// of 1e300 becomes 6 and -7 spots become 0. The revision sent as 99 is ignored, for the service
// counts its own.
test.each<[what: string, changes: object, kept: object]>([
  ['half a camera', { photoAlignments: [{ camera: { fov: 60 } }] }, { photoAlignments: [] }],
  ['regions of nothing', { protectionMasks: [{ regions: [3] }] }, { protectionMasks: [] }],
  ['wrong lists', { lightLines: {}, obstacles: 'sofa' }, { lightLines: [], obstacles: [] }],
  ['numbers beyond all rooms', { height: 1e300, spots: -7 }, { height: 6, spots: 0 }],
  ['fields of nobody', { owner: 'me', id: 'mine', revision: 99 }, { revision: 1 }],
])('cleaned: %s', async (_what, changes, kept) => {
  const { status, body } = await create(design(changes))
  expect(status).toBe(201)
  expect(body.project).toMatchObject(kept)
  expect(body.project).not.toHaveProperty('owner')
})

test('a load of requests for the list lets others be answered in between', async () => {
  const answered: string[] = []
  // The three requests start at once and are not awaited yet, so the order below is asked for
  // while they are still being worked on.
  const lists = Array.from({ length: 3 }, async () => {
    await owner('GET', `${PROJECTS}?module=${MODULE}`)
    answered.push('list')
  })
  await owner('GET', `/api/admin/estimates/${FLAT}`)
  answered.push('order')
  await Promise.all(lists)
  // A list must be the last one answered. If the lists held up the service until all three were
  // done, "order" would stand at the end.
  expect(answered.at(-1)).toBe('list')
})
