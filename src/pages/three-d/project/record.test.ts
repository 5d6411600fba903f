/*
 * Checks what opening, editing and saving a project, and the service's answers, do to the shared
 * `state`. A test opens a record with `takeProject`, then makes edits or hands in answers together
 * with an `asked()` question, and at last reads `state.stored` or `state.design`. Edits and
 * answers call the page's operations, so these are replaced before the first of them. The tests at
 * the start are about versions and photos, the later ones about lamps that make way and about the
 * light that a strip brings along.
 */
import { describe, expect, test } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { silentOperations } from '../../../../tests/three-d-project-page.ts'
import { roomWith } from '../../../core/estimate-model/sample.ts'
import type { ProjectItem } from '../../../core/furniture-shapes/types.ts'
import { built, cutout } from '../../../core/room-spec/sample-rooms.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import { newProjectDesign, normaliseClientObstacle } from '../../../core/three-d-project/index.ts'
import type {
  PhotoAlignment,
  PhotoRender,
  ProjectDesign,
  ThreeDProject,
} from '../../../core/three-d-project/types.ts'
import { operations } from '../operations.ts'
import { type CatalogFixture, state } from '../state.ts'
import { asked } from './questions.ts'
import { edit, take, takeNewProject, takeProject, takeSaved } from './record.ts'

// The tests write to one module-wide `state`, so what one of them opens or edits would otherwise
// reach the next.
leaveAsFound(state)

/** As a room's first project lies in the service: nobody has placed its lamps yet. */
const stored = (revision: number, fields: Partial<ThreeDProject> = {}) =>
  ({
    ...newProjectDesign(),
    referencePhotos: [],
    id: '00000000-0000-4000-8000-000000000001',
    revision,
    updatedAt: '',
    ...fields,
  }) as ThreeDProject

// Version 2 has the design that was last saved, so `ownDesignIn` recognises it and the page may
// call itself version 2.
test('an answer brings its version along unless a colleague has changed the room', () => {
  Object.assign(operations, silentOperations({}))
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  takeProject(stored(1))
  take(asked(), stored(2, { referencePhotos }))
  expect(state.stored).toMatchObject({ revision: 2, referencePhotos })
  // A height of 3 is nobody's design here, so the number stays at 2, and a later save can't pass
  // for one made on version 4. The photos are no part of that decision: the empty list is taken
  // all the same.
  take(asked(), stored(4, { height: 3 }))
  expect(state.stored).toMatchObject({ revision: 2, referencePhotos: [] })
})

// Both records have the same design; only the fingerprint of the measured room tells them apart.
// Were the version taken without the room, the page would say 2 and still show the room without
// its pipe.
test('a new pipe comes with its version, not after it, though it leaves the design as it was', () => {
  Object.assign(operations, silentOperations({}))
  const source = { estimateId: 'estimate', roomId: 'room', roomName: 'Кухня' }
  const { measurement } = roomWith({})
  const withPipes = (...cutouts: object[]) => {
    const roomSpec = built(roomWith({ measurement: { ...measurement, cutouts } }))
    return { source, roomSpec, spots: 0 }
  }
  takeProject(stored(1, withPipes()))
  take(asked(), stored(2, withPipes(cutout('circle', '500 500', '100 × 100'))))
  expect(state.stored).toMatchObject({ revision: 1, roomSpec: { cutouts: [] } })
})

test('an answer that was overtaken on its way brings neither an old version nor old photos back', () => {
  Object.assign(operations, silentOperations({}))
  const one = { filename: 'one.jpg', addedAt: '' }
  const two = { filename: 'two.jpg', addedAt: '' }
  const render = { id: 'render' } as PhotoRender
  takeProject(stored(1))
  // All three questions are made before any answer comes in, and the answers then arrive in
  // reverse. The one with version 4 sets the mark: 3 and 2 are below it, so neither the number nor
  // the parts that were noted with version 4 may fall back.
  const [first, second, third] = [asked(), asked(), asked()]
  take(third, stored(4, { photoRenders: [render], referencePhotos: [one, two] }))
  take(second, stored(3, { referencePhotos: [one, two] }))
  take(first, stored(2, { referencePhotos: [one] }))
  expect(state.stored).toMatchObject({
    revision: 4,
    referencePhotos: [one, two],
    photoRenders: [render],
  })
})

// Each broken record spoils one thing: the type of a list, a missing list, a wall without its
// fields, an item that is no object, or the whole value. The sound one comes last and shows that
// the reader doesn't simply drop every analysis.
test('an analysis that nobody could draw is none: the rest of its project opens', () => {
  const whole = { furniture: [], items: [{ kind: 'sofa' }], walls: [] }
  const broken = [
    { furniture: 'диван' },
    { ...whole, walls: null },
    { ...whole, walls: [{}] },
    { ...whole, items: [3] },
    'нет',
  ]
  for (const photoAnalysis of [...broken, whole]) {
    takeProject(stored(1, { photoAnalysis } as object))
    expect(state.stored.photoAnalysis).toEqual(photoAnalysis === whole ? whole : undefined)
  }
})

test("a colleague's camera of a photo counts as an edit; a removed photo's does not", () => {
  Object.assign(operations, silentOperations({}))
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  const camera = (fov: number) =>
    [{ sourceFilename: 'one.jpg', camera: { fov } }] as unknown as PhotoAlignment[]
  takeProject(stored(1, { referencePhotos, photoAlignments: camera(50) }))
  // The camera belongs to a photo that is still there, so 60 instead of 50 makes it another design
  // and the version stays at 1.
  take(asked(), stored(3, { referencePhotos, photoAlignments: camera(60) }))
  expect(state.stored.revision).toBe(1)
  // `stored` gives an empty photo list here, so the photo has gone along with its camera. The
  // design still counts as the known one, though the saved one has a camera for that photo, and
  // version 4 is taken.
  take(asked(), stored(4, { photoAlignments: [] }))
  expect(state.stored.revision).toBe(4)
})

// The line is laid exactly on the first lamp, which then has to leave its place. In the second
// half the project is opened with a lamp already under the line: a change of the finish must not
// tidy that up, as only a new overlap moves lamps.
test('lamps make way for a line of light that is drawn over them, and for no other edit', () => {
  Object.assign(operations, { refresh: () => {} })
  takeProject(stored(1))
  const [lamp] = state.design.fixturePositions
  const line = { id: 'line', x: lamp?.x ?? 0, z: lamp?.z ?? 0, length: 0.6, angle: 0 }
  edit({ lightLines: [line] })
  expect(state.design.fixturePositions).not.toContainEqual(lamp)
  const fixturePositions = [lamp, { x: 2, z: 1 }, { x: 1, z: 1 }, { x: 0, z: 1 }] as PlanPoint[]
  takeProject(stored(1, { spots: 4, fixturePositions, lightLines: [line] }))
  edit({ material: 'glossy' })
  expect(state.design.fixturePositions).toEqual(fixturePositions)
})

/** The room is 2.5 m high: the usual wardrobe ends 10 cm under its ceiling. */
describe('a wardrobe under the lamps', () => {
  const newId = () => crypto.randomUUID()
  const thing = (type: string, place = {}) => normaliseClientObstacle({ type, ...place }, newId)
  // Gives (1, 1), (1, -1), (-1, 1) and (-1, -1), so `above` is the first and `free` the third.
  // There is a lamp over `free`, too, and a wardrobe that moves there meets it.
  const lamps = [1, -1].flatMap((x) => [1, -1].map((z) => ({ x, z })))
  const [above, , free] = lamps as [PlanPoint, PlanPoint, PlanPoint]
  const open = (...obstacles: ProjectItem[]) => {
    Object.assign(operations, silentOperations({}))
    takeProject(stored(1, { height: 2.5, spots: 4, fixturePositions: lamps, obstacles }))
  }
  const wardrobe = thing('wardrobe', above)

  // Each change ends with a wardrobe 10 cm under the ceiling, beneath a lamp. The last two start
  // with more room above it: 2.5 - 2 = 0.5 m, and 2.5 - 2.3 = 0.2 m before the ceiling comes down
  // to 2.4.
  test.each<[what: string, before: ProjectItem[], change: Partial<ProjectDesign>]>([
    ['that is put in', [], { obstacles: [wardrobe] }],
    ['that is moved', [wardrobe], { obstacles: [{ ...wardrobe, ...free }] }],
    ['that is made higher', [{ ...wardrobe, height: 2 }], { obstacles: [wardrobe] }],
    ['that the ceiling comes down to', [{ ...wardrobe, height: 2.3 }], { height: 2.4 }],
  ])('%s: they make way', (_what, before, change) => {
    open(...before)
    edit(change)
    const { fixturePositions } = state.design
    // Making way means hanging elsewhere; no lamp may be lost by it.
    expect(fixturePositions).toHaveLength(4)
    // The place is read after the edit, because in one of the cases the wardrobe has moved. A lamp
    // is clear of it when it is far enough away along either axis.
    const [{ x, z }] = state.design.obstacles as [ProjectItem]
    for (const lamp of fixturePositions)
      expect(Math.abs(lamp.x - x) >= 0.8 || Math.abs(lamp.z - z) >= 0.5).toBe(true)
  })
  // The edits follow one another on the same open project, so a lamp that moved in one step would
  // show in the next ones as well. In the third the wardrobe goes only from x = 1 to 1.1 and stays
  // under the lamp that it already stood under.
  test('that has always stood there moves none, whatever else is put in, moved or taken away', () => {
    open(wardrobe)
    const sofa = thing('sofa', free)
    for (const obstacles of [
      [wardrobe, sofa],
      [wardrobe, { ...sofa, x: 0 }],
      [{ ...wardrobe, x: above.x + 0.1 }],
      [],
    ]) {
      edit({ obstacles })
      expect(state.design.fixturePositions).toEqual(lamps)
    }
  })
})

describe('a strip of the catalogue', () => {
  // The strip stands first on purpose: a new project that simply took the first fixture would get
  // it.
  const catalog = ['led', 'spot'].map((id) => ({ id, category: id }) as CatalogFixture)
  const open = (fields: Partial<ThreeDProject>) => {
    Object.assign(operations, silentOperations({}))
    state.page = { ...state.page, catalog }
    takeProject(stored(1, fields))
  }

  test('gives no new project a light at its edge, though it stands first', () => {
    open({})
    takeNewProject()
    expect(state.design).toMatchObject({ fixtureId: 'spot', led: false })
  })
  // The new project keeps the fixture chosen last, here the strip. `takeNewProject` hands the new
  // design's own light setting to `forgetStrip`, and that is what the edge goes back to when
  // another lamp is chosen.
  test('takes its light along from a new project that has got it from the last one', () => {
    open({ fixtureId: 'led', led: true })
    takeNewProject()
    edit({ fixtureId: 'spot' })
    expect(state.design.led).toBe(false)
  })
  test('lights the edge of the ceiling when it is chosen', () => {
    open({ fixtureId: 'spot' })
    edit({ fixtureId: 'led' })
    expect(state.design.led).toBe(true)
  })
  // The change of finish in between shows that an unrelated edit doesn't end the trial. The edge
  // goes back to what it was before the strip, not simply to dark: in the last case it was lit and
  // stays lit.
  test.each<[led: boolean, chosen: string | null]>([
    [false, 'spot'],
    [false, null],
    [true, 'spot'],
  ])('that was only tried leaves the edge as it was: %s, then %s', (led, fixtureId) => {
    open({ fixtureId: 'spot', led })
    edit({ fixtureId: 'led' })
    edit({ material: 'glossy' })
    edit({ fixtureId })
    expect(state.design.led).toBe(led)
  })
  // Switching the light off takes the strip away as well. Switching it on brings the strip back
  // only if no other lamp has been chosen since; a chosen spot stays and the edge is lit beside
  // it.
  test.each<[since: string, change: Partial<ProjectDesign>, fixtureId: string]>([
    ['the finish', { material: 'glossy' }, 'led'],
    ['the lamp', { fixtureId: 'spot' }, 'spot'],
  ])(
    'that goes with its light comes back with it: %s was changed since',
    (_, change, fixtureId) => {
      open({ fixtureId: 'led', led: true })
      edit({ led: false })
      expect(state.design).toMatchObject({ fixtureId: null, led: false })
      edit(change)
      edit({ led: true })
      expect(state.design).toMatchObject({ fixtureId, led: true })
    },
  )
  // After the save the strip is both the saved and the opened lamp, so `takeProject` keeps the
  // memory of the trial if the id is the same, and the spot puts the light out. Another id drops
  // that memory, and the light counts as the project's own.
  test.each<[led: boolean, when: string, next: Partial<ThreeDProject>]>([
    [false, 'the room was measured anew', {}],
    [true, 'another project was opened', { id: '00000000-0000-4000-8000-000000000002' }],
  ])('that was tried and saved leaves its light (%s) after %s', (led, _, next) => {
    const tried = { fixtureId: 'led', led: true }
    open({ fixtureId: 'spot' })
    edit(tried)
    takeSaved(asked(), stored(2, tried))
    takeProject(stored(3, { ...tried, ...next }))
    edit({ fixtureId: 'spot' })
    expect(state.design.led).toBe(led)
  })
  // The id is the same here, but the trial was never saved: the saved lamp is still the spot when
  // the record with the strip is opened. The lamps differ, so the trial is forgotten and the light
  // stays.
  test('leaves its light in a project that was opened with it', () => {
    open({ fixtureId: 'spot' })
    edit({ fixtureId: 'led' })
    open({ fixtureId: 'led', led: true })
    edit({ fixtureId: 'spot' })
    expect(state.design.led).toBe(true)
  })
})
