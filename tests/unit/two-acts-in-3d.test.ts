// Two things that somebody does in the 3D editor, the second while the first one waits for the service, on the page's
// own code and the real service. Whatever becomes of the answers, the page then shows what is open, the service
// holds what was called stored, nothing of one room stands in another, and nobody hears of a colleague.
//
// ALL_ACTS=1 lets each act meet every other one, in every order; PART=1/4 plays a fourth of that.

import { afterAll, afterEach, describe, expect, test, vi } from 'vitest'
import { ORDERS, type Order } from './project-simulation/line.ts'
import { newPhoto, newPiece, openStage, type Stage, settled } from './project-simulation/stage.ts'

afterEach(() => {
  // Stubbed globals would otherwise outlive the test and reach the next one.
  vi.unstubAllGlobals()
})
// The next file in this worker gets a page that nobody has used.
afterAll(() => void vi.resetModules())

// ---- The acts ----

let names = 0
/**
 * The counter runs on through all tests and no name comes twice, so doubles() can take a repeated
 * name for a project that was stored twice.
 */
const newName = (kind: string) => `${kind} ${++names}`

/**
 * Builds a new array instead of pushing into the old one; 'save and undo' relies on this, as it
 * keeps the former array to go back to.
 */
const furnish = ({ state, edit }: Stage) =>
  edit({ obstacles: [...state.design.obstacles, newPiece()] })

const firstPhoto = ({ state }: Stage) => state.stored.referencePhotos[0]?.filename ?? ''

/**
 * Each act does what its button needs beforehand and returns the promise of the page's own method,
 * without waiting for it. The keys serve as the names in the table and in the test titles.
 */
const ACTS = {
  save(stage: Stage) {
    furnish(stage)
    return stage.saveProject()
  },
  'save and undo'(stage: Stage) {
    const { obstacles } = stage.state.design
    furnish(stage)
    const saving = stage.saveProject()
    // The furniture goes back while the save is still under way, so what is being stored and what
    // the page shows differ when the answer comes.
    stage.edit({ obstacles })
    return saving
  },
  'save a variant': (stage: Stage) => stage.saveProjectAs(newName('Вариант')),
  'save a new room'(stage: Stage) {
    stage.startNewProject()
    stage.edit({ name: newName('Новая'), obstacles: [newPiece()] })
    return stage.saveProject()
  },
  update: (stage: Stage) => stage.syncFromEstimate(),
  publish: (stage: Stage) => stage.publishProjectSheet(),
  'ask for the list': (stage: Stage) => stage.loadProjects(),
  'open another': (stage: Stage) => stage.openListed(stage.hall),
  'open a draft'(stage: Stage) {
    const { hall, stored, state } = stage
    const project = state.screen.projects.find(({ id }) => id === hall)
    // The draft carries the revision of the listed project but a height of its own, 2.5, so it
    // counts as work on that very version.
    const draft = { revision: project?.revision, project: { ...project, height: 2.5 } }
    stored.setItem(`3d-draft:anna:${hall}`, JSON.stringify(draft))
    return stage.openListed(hall)
  },
  'look for news': (stage: Stage) => stage.takeNewerVersion(),
  'look for photos': (stage: Stage) => stage.takeNewPhotos(),
  'add photos'(stage: Stage) {
    stage.picker.files = [newPhoto(), newPhoto()]
    return stage.uploadPhotos()
  },
  'remove a photo': (stage: Stage) =>
    stage.removePhoto(stage.state.stored.referencePhotos[1]?.filename ?? ''),
  'tell the wall': (stage: Stage) =>
    stage.savePhotoView(firstPhoto(stage), { kind: 'wall', from: 'A', to: 'B' }),
  'order a picture'(stage: Stage) {
    stage.state.screen.photo = firstPhoto(stage)
    return stage.createPhotoRender()
  },
  'choose a picture': (stage: Stage) =>
    stage.approvePhotoRender(stage.state.stored.photoRenders[0]?.id ?? ''),
  analyse: (stage: Stage) => stage.analyzeProjectPhotos(),
  'place the furniture': (stage: Stage) => stage.placeFurnitureList(),
  'make a frame'(stage: Stage) {
    stage.state.screen.photo = firstPhoto(stage)
    return stage.createMeasuredPhotoOverlay()
  },
  'remove a frame': (stage: Stage) =>
    stage.deleteMeasurementOverlay(stage.state.stored.measurementOverlays[0]?.id ?? ''),
  // The film is replaced by one that ends at once and reports two added photos.
  walk: (stage: Stage) => stage.walkRoom(async () => ({ added: 2, finished: true }), {}),
}

type Act = keyof typeof ACTS

/** Acts for which nobody presses a button: they begin while the page is locked, too. */
const NEWS: readonly Act[] = ['look for news', 'look for photos']

// ---- The play ----

async function drain({ line, state }: Stage) {
  // The page must run on first, or its next request would not be in line yet. Each round then lets
  // one waiting thing proceed, and the loop ends when nothing is left in line and the AI is no
  // longer at work.
  do await settled()
  while ((await line.proceed()) || state.access.isAiAtWork)
}

async function openKitchen(isBrief = false): Promise<Stage> {
  const stage = await openStage(isBrief)
  const opening = stage.loadProjects()
  // The line has to be drained before the opening is awaited, since the list arrives only through
  // it. What was heard meanwhile is then cleared, so that the verdict judges the acts alone.
  await drain(stage)
  await opening
  stage.heard.length = 0
  return stage
}

/** Begins an act; answers whether its button could be pressed. */
async function begin(stage: Stage, name: Act, ended: string[]): Promise<boolean> {
  // A locked page counts as a button that can't be pressed: the act is left out, and play() does
  // not expect an ending for it.
  if (!NEWS.includes(name) && stage.isPageLocked()) return false
  // Not awaited, as the second act has to begin while this one is open. Success leaves an empty
  // text and a plain Error its message. Any other error, such as a TypeError, leaves its stack,
  // whose " at " play() recognises as a fault.
  void ACTS[name](stage).then(
    () => ended.push(''),
    (error: Error) => ended.push(error.constructor === Error ? error.message : `${error.stack}`),
  )
  await settled()
  return true
}

/** The second act begins once so many answers of the first have come. Answers what is wrong afterwards. */
async function play(
  acts: readonly [Act, Act],
  order: Order,
  answers: number,
  isBrief: boolean,
): Promise<string[]> {
  const stage = await openKitchen(isBrief)
  const { bridge } = stage.state.page
  // Somebody walks through the room of an estimate; a new room can only be begun elsewhere.
  if (bridge && !acts.includes('walk')) bridge.source = {} as typeof bridge.source
  // Taken before the acts, so that furniture which later turns up in another project can be traced
  // to its first room.
  const homes = homesOf(stage)
  const ended: string[] = []
  stage.line.follow(order)
  // Counts the acts that really began, 0 to 2. Fewer endings than that after the drain mean that
  // somebody still waits.
  let begun = Number(await begin(stage, acts[0], ended))
  // With 0 answers the second act begins while the first request is still in line; with 1, after
  // one step of the line.
  for (let count = 0; count < answers; count += 1) {
    await stage.line.proceed()
    await settled()
  }
  begun += Number(await begin(stage, acts[1], ended))
  await drain(stage)
  // The checks below send requests of their own, which must not suffer from the order under test.
  stage.line.follow('in turn')

  const { locks } = stage.state.work
  // Refusals in plain words are allowed. Faults are messages that speak of a change made elsewhere
  // or on the server, since nobody else is at work here, and stacks of unexpected errors.
  const faults = [
    ...[...stage.heard, ...ended].filter((text) => /в другом месте|на сервере| at /.test(text)),
    ...[...locks].map((lock) => `the page stays locked: ${lock}`),
    ...(ended.length < begun ? ['somebody waits for ever'] : []),
  ]
  // Changes of which nobody has heard are there at the next look.
  if (ORDERS.indexOf(order) > 2) await finish(stage, stage.takeNewerVersion())
  // Compared before the last save, which could otherwise bring page and service together and hide
  // what the acts left behind.
  faults.push(...partsBehind(stage))
  // The last save has to leave nothing unsaved and must not alter the design: a save that succeeds
  // by swapping the room for another version is a fault, too.
  const design = stage.signatureOf(stage.state.design)
  if (stage.isWorkUnsaved()) await finish(stage, stage.saveProject())
  if (stage.isWorkUnsaved() || stage.signatureOf(stage.state.design) !== design)
    faults.push(`what is on the page can't be saved: ${stage.said['project-status']}`)
  return [...faults, ...strangers(stage, homes), ...doubles(stage), ...otherPictures(stage)]
}

async function finish(stage: Stage, work: Promise<unknown>) {
  // The catch is attached before the drain, so a refusal that comes meanwhile is not reported as
  // unhandled. Callers learn nothing of it from here and must look at the state of the page.
  const ending = work.catch(() => {}) // What is left undone shows in the verdict.
  await drain(stage)
  await ending
}

// ---- The verdict ----

const projectsOf = ({ service }: Stage) => service.records.list('three-d-projects')

/**
 * The order counts: the same furniture in another sequence gives another text.
 */
const idsOf = (things: readonly { id: string }[]) => things.map(({ id }) => id).join()

/** Whatever the open project has on the service, and not on the page. */
function partsBehind(stage: Stage): string[] {
  const { stored, design } = stage.state
  const record = projectsOf(stage).find(({ id }) => id === stored.id)
  // A project that the service doesn't hold has nothing to be compared with.
  if (!record) return []
  const { photos, photoRenders, measurementOverlays, photoAnalysis, revision } = record
  // Each entry pairs the page's value with the service's, in that order, and both are compared as
  // JSON. Furniture is left out while the page has unsaved edits, because it may rightly differ
  // then.
  const parts: Record<string, [page: unknown, service: unknown]> = {
    revision: [stored.revision, revision],
    height: [design.height, record.design.height],
    photos: [
      stored.referencePhotos.map(({ filename, view }) => [filename, view]),
      photos.map(({ filename, view }) => [filename, view]),
    ],
    pictures: [
      stored.photoRenders.map(({ id, approvedAt }) => [id, approvedAt]),
      photoRenders.map(({ id, approvedAt }) => [id, approvedAt]),
    ],
    frames: [
      stored.measurementOverlays.map(({ id, stale }) => [id, stale]),
      measurementOverlays.map(({ id, stale }) => [id, stale]),
    ],
    analysis: [stored.photoAnalysis, photoAnalysis].map(
      (analysis) => analysis && [analysis.model, analysis.editedAt],
    ) as [unknown, unknown],
    ...(!stage.isDirty() && {
      furniture: [idsOf(design.obstacles), idsOf(record.design.obstacles)],
    }),
  }
  return Object.entries(parts)
    .filter(([, [page, service]]) => JSON.stringify(page) !== JSON.stringify(service))
    .map(([name, values]) => `${name}: ${JSON.stringify(values)}`)
}

/**
 * Maps each piece of furniture to its project. Pieces added later are missing from the map, and
 * strangers() takes them to be at home wherever they stand.
 */
const homesOf = (stage: Stage) =>
  new Map(
    projectsOf(stage).flatMap(({ id, design }) => design.obstacles.map((one) => [one.id, id])),
  )

/** Furniture of one room in another; only a variant shares it. */
const strangers = (stage: Stage, homes: ReadonlyMap<string, string>) =>
  projectsOf(stage)
    .filter(({ design }) => !design.name.startsWith('Вариант'))
    .filter(({ id, design }) => design.obstacles.some((one) => (homes.get(one.id) ?? id) !== id))
    .map(({ design }) => `${design.name} has furniture of another room`)

const doubles = (stage: Stage) =>
  projectsOf(stage)
    .map(({ design }) => design.name)
    .filter((name, index, all) => all.indexOf(name) !== index)
    .map((name) => `${name} is there twice`)

/** The client's pictures show the room of the client's version. */
function otherPictures({ service, photographed, kitchen, hall }: Stage): string[] {
  // Releases without a detail frame are passed over: their pictures are not complete, so there is
  // nothing to judge.
  const whole = service.records
    .list('three-d-releases')
    .filter(({ projectId, frames }) => [kitchen, hall].includes(projectId) && frames.detail)
  // The furniture ids of the released scene must occur at least three times among the photographed
  // rooms. A release whose scene was photographed twice, or with other furniture, is reported.
  return whole.flatMap(({ scene }) =>
    photographed.filter((room) => room === idsOf(scene.obstacles)).length >= 3
      ? []
      : ['the pictures show another room'],
  )
}

// ---- The table ----

const meetings: [first: Act, second: Act, order: Order, answers?: number][] = [
  ['open a draft', 'publish', 'in turn'],
  ['tell the wall', 'save', 'in turn'],
  ['tell the wall', 'publish', 'in turn'],
  ['choose a picture', 'update', 'in turn'],
  ['order a picture', 'place the furniture', 'in turn'],
  ['remove a photo', 'make a frame', 'answered backwards'],
  ['save', 'remove a photo', 'answered backwards'],
  ['save', 'add photos', 'answered backwards'],
  ['save and undo', 'update', 'answered backwards'],
  ['save and undo', 'publish', 'a gateway gives up'],
  ['save and undo', 'add photos', 'the first answer lost'],
  ['make a frame', 'make a frame', 'answered backwards'],
  ['make a frame', 'remove a frame', 'answered backwards', 1],
  ['make a frame', 'save', 'the first answer lost'],
  ['place the furniture', 'publish', 'the later first'],
  ['walk', 'save', 'the later first'],
  ['save', 'open another', 'the first answer lost'],
  ['save', 'save a new room', 'in turn'],
  ['save a new room', 'save', 'a gateway gives up'],
  ['save a variant', 'look for news', 'a gateway gives up'],
  ['update', 'save', 'the first answer lost', 1],
  ['analyse', 'open a draft', 'the later first'],
]

const { ALL_ACTS, PART = '1/1' } = process.env
/**
 * '1/4' becomes part 1 of 4, which takes the entries 0, 4, 8 and so on. Dealing them out in turn
 * spreads every act over the parts, and the parts together cover the whole list without overlap.
 */
const [part = 1, parts = 1] = PART.split('/').map(Number)
const acts = Object.keys(ACTS) as Act[]
/**
 * Pairs an act with itself, too, and in both directions, since it matters which one is already
 * waiting.
 */
const all = acts
  .flatMap((first) => acts.map((second) => [first, second] as const))
  .filter((pair) => !pair.includes('walk') || !pair.includes('save a new room'))
  .flatMap((pair) =>
    ORDERS.flatMap((order) => [0, 1].map((after) => [...pair, order, after] as const)),
  )
  .filter((_, index) => index % parts === part - 1)

describe.each([
  ["our own company's service", false],
  ['one that says only what it has to', true],
])('%s', (_, isBrief) => {
  // Any text in ALL_ACTS that isn't empty switches to the full table, even '0'. Comparing with an
  // empty list makes a failing test print the faults themselves.
  for (const [first, second, order, answers = 0] of ALL_ACTS ? all : meetings)
    test(`${first}, then ${second}: ${order}, ${answers}`, async () =>
      expect(await play([first, second], order, answers, isBrief)).toEqual([]))
})

test('who orders a picture, leaves and comes back gets another one with the next order', async () => {
  const stage = await openKitchen()
  const { kitchen, hall, state, service } = stage
  // The kitchen has one picture to begin with, so the rounds must leave 2 and then 3, on the
  // service as well as on the page. A second order that merely got the first one's picture again
  // would stay at 2.
  for (const count of [2, 3]) {
    const ordering = ACTS['order a picture'](stage)
    await settled()
    await finish(stage, Promise.all([ordering, stage.openListed(hall)]))
    await finish(stage, stage.openListed(kitchen))
    const stored = service.records.find('three-d-projects', kitchen)
    expect([stored?.photoRenders.length, state.stored.photoRenders.length]).toEqual([count, count])
  }
})

test('a walk that waits for a save does not open over the next room', async () => {
  const stage = await openKitchen()
  const film = vi.fn(async () => ({}))
  // The unsaved piece makes the walk save first, and in that gap the other room is opened. The
  // film must then not be called at all.
  furnish(stage)
  const walking = stage.walkRoom(film, {})
  await finish(stage, Promise.all([walking, stage.openListed(stage.hall)]))
  expect([stage.state.stored.id, film.mock.calls.length]).toEqual([stage.hall, 0])
})

test('photos that are chosen while others are on their way stay chosen', async () => {
  const stage = await openKitchen()
  const sending = ACTS['add photos'](stage)
  // The picker gets its new choice once the upload has begun, so the end of that upload must not
  // clear it. The total of 5 is made of 2 photos from the start, 2 sent first and 1 sent
  // afterwards.
  Object.assign(stage.picker, { files: [newPhoto()], value: 'next.jpg' })
  await finish(stage, sending)
  expect([stage.picker.value, stage.photosToSend().length]).toEqual(['next.jpg', 1])
  await finish(stage, stage.uploadPhotos())
  expect([stage.picker.value, stage.state.stored.referencePhotos.length]).toEqual(['', 5])
})

test('a photo that has arrived after its project was left is not asked about in the next one', async () => {
  const stage = await openKitchen()
  stage.picker.files = [newPhoto()]
  Object.assign(stage.picker, { value: 'last.jpg' })
  const sending = stage.uploadPhotos()
  await finish(stage, Promise.all([sending, stage.openListed(stage.hall)]))
  // The picker must be empty although the upload ended in another project; a choice left there
  // would look like a photo meant for the hall.
  expect([stage.state.stored.id, stage.picker.value]).toEqual([stage.hall, ''])
})

test('an emptied list of furniture empties the room, though the service does not repeat it', async () => {
  const stage = await openKitchen(true)
  // The single chair is saved first, so that the service has furniture to remove and the room
  // can't be empty from the outset.
  stage.edit({ obstacles: [{ ...newPiece(), type: 'chair' }] })
  await finish(stage, stage.saveProject())
  await finish(stage, stage.placeFurnitureList())
  expect(stage.state.design.obstacles).toEqual([])
})

/** Updates the project from its estimate. Neither the answer nor that of the second try comes. */
async function updateUnheard(stage: Stage) {
  const updating = stage.syncFromEstimate().catch(() => {})
  // The order is set anew for each try, so that the answer to the repeated request is lost like
  // the first one.
  for (const _ of ['at first', 'asked again']) {
    stage.line.follow('the first answer lost')
    await settled()
    await stage.line.proceed()
  }
  await finish(stage, updating)
  // Makes sure that the page knows of the open update; without that the tests built on this would
  // prove nothing.
  expect(stage.isUpdateUnanswered()).toBe(true)
}

test('after an update of which nobody has heard the client gets the room as it was measured last', async () => {
  const stage = await openKitchen()
  await updateUnheard(stage)
  await finish(stage, stage.publishProjectSheet())
  expect(stage.said['project-status']).toContain('Версия для клиента зафиксирована')
  // 2.6 is the height that the update brings from the estimate, so the publishing has taken in the
  // unheard update first.
  expect(stage.state.design.height).toBe(2.6)
})

test.each<[act: Act, refusal: string]>([
  ['place the furniture', ''],
  // The frame was drawn of the former room.
  ['make a frame', 'Проект сохранён с другими правками. Подготовьте проверочный кадр ещё раз.'],
])('%s after an update of which nobody has heard: it is finished first', async (act, refusal) => {
  const stage = await openKitchen()
  await updateUnheard(stage)
  const ended: string[] = []
  await begin(stage, act, ended)
  await drain(stage)
  // An empty text means that the act succeeded. The frame is refused instead, yet in both cases
  // the update is finished: the page has the height 2.6, is unlocked and reports the new sizes.
  expect(ended).toEqual([refusal])
  expect([stage.state.design.height, stage.isPageLocked()]).toEqual([2.6, false])
  expect(stage.said['project-status']).toMatch(/^Размеры обновлены из сметы/)
})
