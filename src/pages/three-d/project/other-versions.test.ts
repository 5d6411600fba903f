// What a service or a page of another version makes of a project: a record without one of its lists, and settings
// that only a newer page knows.

import { expect, test } from 'vitest'
import { ID, OTHER, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { built, opening, vertices } from '../../../core/room-spec/sample-rooms.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { linkedProjectGeometry } from '../../../core/three-d-room/index.ts'
import { state } from '../state.ts'
import { openListed } from './arrival.ts'
import { keepDraft, readDraft } from './drafts.ts'
import { reloadListQuietly } from './list.ts'
import { listed } from './listed.ts'
import { openProject } from './opening.ts'
import { asked } from './questions.ts'
import { designWith, edit, isDirty, take } from './record.ts'
import { saveProject } from './saving.ts'
import { takeNewerVersion } from './versions.ts'

const page = useProjectPage()

const sofa = { id: '00000000-0000-4000-8000-0000000000aa', type: 'sofa', x: 0, z: 0 }
const line = { id: '00000000-0000-4000-8000-0000000000bb', x: 0, z: 1, length: 1, angle: 0 }
/**
 * `fields` are laid on last, so a test can replace the sofa and the line as well as add to the
 * record.
 */
const furnished = (revision: number, fields: object = {}) =>
  project(ID, revision, { obstacles: [sofa], lightLines: [line], ...fields } as object)
/**
 * Leaves the key out instead of emptying it: an empty list says that the furniture was removed, a
 * missing one says nothing about it.
 */
const torn = ({ obstacles: _, ...rest }: ThreeDProject) => rest as ThreeDProject
const things = () => [state.design.obstacles.length, state.design.lightLines.length]

/** Answers what the page sends when it is saved now, and is answered with the same. */
async function sentBySaving() {
  // One more dot makes the name differ from the stored one each time, so there is something to
  // save whatever the test did before.
  edit({ name: `${state.design.name}.` })
  const saving = saveProject()
  const { body, answer } = page.last()
  // The answer is the sent design one version further: a page at version 8 hears of 9, and one
  // without a version hears of 1.
  await answer(200, {
    project: { ...body.project, id: ID, revision: 1 + (state.stored.revision ?? 0) },
  })
  await saving
  expect(isDirty()).toBe(false)
  return body.project
}

test('a save whose answer lacks the furniture brings its version only', async () => {
  openProject(furnished(4))
  // One answer is whole but for the furniture, the other has nothing beyond id and version. Both
  // have to move the page from 4 to 5 and leave the sofa and the line where they are.
  for (const answered of [torn(furnished(5, { name: 'Кухня' })), { id: ID, revision: 5 }]) {
    openProject(furnished(4))
    edit({ name: 'Кухня' })
    const saving = saveProject()
    await page.last().answer(200, { project: answered })
    await saving
    expect([state.stored.revision, state.design.name, isDirty()]).toEqual([5, 'Кухня', false])
    expect(things()).toEqual([1, 1])
    page.listed = []
  }
  // The sofa has to be in the next request too: a design sent without it would remove it from the
  // stored project.
  expect((await sentBySaving()).obstacles).toHaveLength(1)
})

test.each([
  ['its own', project(ID, 5, { name: 'Кухня' }), 5],
  ["a colleague's", project(ID, 6, { name: 'Зал' }), 4],
])(
  'after a save whose answer names no version, %s in the list is what the next one goes by',
  async (_whose, inList, expectedRevision) => {
    for (const answered of [
      { ...project(ID, 5, { name: 'Кухня' }), revision: undefined },
      { id: ID },
    ]) {
      // Drops what the round before left in the list, so that both answers start from the same
      // knowledge.
      state.screen.projects = []
      openProject(project(ID, 4))
      edit({ name: 'Кухня' })
      const saving = saveProject()
      // Set before the save is answered, because the page turns to the list once the answer has
      // named no version. A record with the saved name is the page's own work, and the next save
      // expects its version 5. One named differently is somebody else's: the page stays at 4, so
      // that the next save is refused instead of overwriting it.
      page.listed = [inList]
      await page.last().answer(200, { project: answered })
      await saving
      edit({ height: 3 })
      const next = saveProject().catch(() => {})
      expect(page.last().body).toMatchObject({ expectedRevision })
      await page.last().answer(409)
      await next
    }
  },
)

test('removed furniture stays away, and a date stays known, though the answer to the save leaves both out', async () => {
  const updatedAt = '2026-05-04T08:00:00Z'
  page.listed = [furnished(4, { updatedAt }), project(OTHER, 1)]
  await reloadListQuietly()
  openProject(furnished(4))
  edit({ obstacles: [] })
  const saving = saveProject()
  // The last known record, version 4, still has the sofa. Filling the gap from there would bring
  // back what was just removed, so the furniture has to come from what was saved, while the date,
  // which nobody edited, is carried over from the old record.
  await page.last().answer(200, { project: torn(furnished(5)) })
  await saving
  expect(listed()).toMatchObject({ revision: 5, updatedAt, obstacles: [] })
})

test('a list that is missing leaves a known project as it was; missing once more, it is empty', async () => {
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  const newer = furnished(5, { referencePhotos })
  for (const lost of ['obstacles', 'referencePhotos']) {
    const known = furnished(4, { referencePhotos })
    page.listed = [known, project(OTHER, 1)]
    state.screen.projects = []
    await reloadListQuietly()
    openProject(known)
    const torn = { ...newer, [lost]: undefined }
    page.listed = [torn, project(OTHER, 1)]
    // The newer record lacks a list that version 4 had, so version 4 opens, with all it had,
    // instead of a version 5 with a hole in it.
    await openListed(ID)
    expect(things()).toEqual([1, 1])
    expect(state.stored).toMatchObject({ revision: 4, referencePhotos })
    expect(() => openProject(torn)).toThrow('не целиком')
    // The answers to saves and photos may have been torn by themselves.
    take(asked(), torn)
    expect(listed()).toMatchObject({ obstacles: [sofa], referencePhotos })

    // Whoever takes the newer version gets it although the list is missing again, and the gap now
    // counts as empty. With `obstacles` lost the lengths are 0 and 1, with `referencePhotos` lost
    // they are 1 and 0.
    await takeNewerVersion()
    expect(state.stored.revision).toBe(5)
    expect(
      [state.design.obstacles, state.stored.referencePhotos].map(({ length }) => length),
    ).toEqual(lost === 'obstacles' ? [0, 1] : [1, 0])
  }
})

test.each([
  ['all were asked for', () => reloadListQuietly()],
  ['it was saved', () => sentBySaving()],
])(
  'furniture that a version had when %s is not gone from it, however often it is missing',
  async (_when, hear) => {
    page.listed = [furnished(8)]
    openProject(furnished(8))
    await hear()
    // The torn record bears the very version that was known whole: 8 after the reload, 9 after the
    // save. The same version can't have lost its furniture, so here repeated gaps never come to
    // mean an empty list.
    page.listed = [torn(furnished(state.stored.revision ?? 0))]
    for (const _ of ['once', 'again', 'and again']) await reloadListQuietly()
    await openListed(ID)
    expect(things()).toEqual([1, 1])
  },
)

test('what came torn at first is asked for once more, and then opens as it came', async () => {
  const id = '00000000-0000-4000-8000-000000000003'
  const whole = furnished(4, { id })
  for (const [then, shown] of [
    [whole, [1, 1]],
    [torn(whole), [0, 1]],
  ] as const) {
    // The torn record is what the page knows, `page.listed` is what asking again brings. If that
    // is whole, the sofa is there; if it is torn as well, the project opens without furniture but
    // keeps its light line.
    state.screen.projects = [torn(whole)]
    page.listed = [then]
    openProject(project(OTHER, 1))
    await openListed(id)
    expect(things()).toEqual(shown)
  }
})

test('settings that only a newer page knows go back as they came, until somebody changes them', async () => {
  const fixturePositions = Array.from({ length: 12 }, (_, x) => ({ x: x / 10, z: 0 }))
  const newer = {
    material: 'fabric',
    profileStyle: 'floating',
    spots: 12,
    fixturePositions,
    interior: { wall: 'brick', floor: 'oak' },
    obstacles: [{ ...sofa, type: 'aquarium' }],
  }
  openProject(furnished(4, newer))
  expect(state.design).toMatchObject({ material: 'matte', spots: 0, obstacles: [{ type: 'box' }] })
  expect(isDirty()).toBe(false)
  // Moving the box changes `x` alone; the item still has to be sent as an aquarium. The draft in
  // between has to give the same design back.
  edit({ obstacles: state.design.obstacles.map((item) => ({ ...item, x: 1 })) })
  keepDraft()
  expect(designWith(readDraft(ID)?.project)).toEqual(state.design)
  expect(await sentBySaving()).toMatchObject({
    ...newer,
    obstacles: [{ type: 'aquarium', x: 1 }],
  })

  edit({ material: 'satin', interior: { wall: 'white', floor: 'dark' } })
  // 'matte' was already shown in place of 'fabric', so the value alone doesn't tell a choice from
  // a fallback. After the step through 'satin' it is a choice and is sent as such. The wall was
  // set to what was shown anyway and goes back as 'brick', while the floor really changed.
  edit({ material: 'matte', spots: 4, fixturePositions: [] })
  const sent = await sentBySaving()
  expect(sent).toMatchObject({
    material: 'matte',
    spots: 4,
    profileStyle: 'floating',
    interior: { wall: 'brick', floor: 'dark' },
  })
  // Four spots need four positions, though the edit gave none and twelve had come from the newer
  // page.
  expect(sent.fixturePositions).toHaveLength(4)
})

// ---- A service that says only what it has to ----

const WINDOW = opening('window', 1000, 1200, 800, 1400)
const spec = built({
  measurement: {
    mode: 'contour',
    vertices: vertices('0 0, 4000 0, 4000 3000, 0 3000'),
    heightMm: 2700,
  },
  openings: [WINDOW],
})
/**
 * The blind hangs on the window by id, so a record that has blinds but no windows doesn't hold
 * together.
 */
const blinds = [{ openingId: WINDOW.id, covering: 'roller', leaves: [0.5] }]
const measured = (revision: number, fields: object = {}) =>
  project(ID, revision, {
    source: { estimateId: 'estimate', roomId: 'room', roomName: 'Зал' },
    roomSpec: spec,
    ...linkedProjectGeometry(spec),
    openingCoverings: blinds,
    ...fields,
  } as object)

test("windows under other names in each answer are no colleague's work", () => {
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  const matched = (clicks: string[]) => ({
    referencePhotos,
    photoAlignments: [
      {
        sourceFilename: 'one.jpg',
        camera: { position: [0, 1, 0], target: [1, 1, 1], fov: 60 },
        referencePoints: clicks.map((targetId) => ({ targetId, point: { x: 0, y: 0 } })),
      },
    ],
  })
  openProject(measured(4, matched(['corner-A', 'opening-window-0'])))
  const answered = measured(5, matched(['corner-A']))
  const [window] = answered.openings
  const renamed = { ...answered, openings: [{ ...window, id: OTHER }] } as ThreeDProject
  // Against the open version 4 the window has another id, and the click on it is missing from the
  // photo. Neither is a change to the project, so version 5 is taken.
  take(asked(), renamed)
  expect(state.stored.revision).toBe(5)
  // Blinds that are gone are a real difference: version 6 is not taken over the open design.
  take(asked(), { ...renamed, revision: 6, openingCoverings: [] })
  expect(state.stored.revision).toBe(5)
})

test('a measured room opens without its empty lists; without the windows of its blinds none of it is taken', () => {
  const { openings: _, steps: __, obstacles: ___, cutouts: ____, ...room } = spec
  openProject(project(OTHER, 1, { name: 'Зал' }))
  for (const torn of [
    measured(4, { roomSpec: room }),
    measured(4, { source: null, openings: null }),
  ])
    expect(() => openProject(torn)).toThrow('не целиком')
  // Both refusals came before anything was taken, so the other project is still open under its own
  // name.
  expect([state.stored.id, state.design.name]).toEqual([OTHER, 'Зал'])
  // Without blinds nothing refers to a window, and the lists missing from the room can be filled
  // in as empty.
  openProject(measured(4, { roomSpec: room, openings: [], openingCoverings: [] }))
  expect(state.stored).toMatchObject({ id: ID, roomSpec: { openings: [], cutouts: [] } })
})

test('only versions whose link works are shown, and of the pictures one is chosen', () => {
  // Keeps a missing status apart from one that is null. Both count as shown below; only
  // 'rendering' is held back.
  const release = (publicToken: string, status?: string | null) => ({
    publicToken,
    ...(status !== undefined && { status }),
  })
  const picture = (id: string, approvedAt?: string) => ({ id, ...(approvedAt && { approvedAt }) })
  const [may, june] = ['2026-05-04T08:00:00Z', '2026-06-01T11:00:00+03:00']
  openProject(
    project(ID, 5, {
      clientReleases: [
        release('broken', 'rendering'),
        release('whole', 'ready'),
        release('old'),
        release('brief', null),
      ],
      photoRenders: [picture('first', may), picture('second', june), picture('third')],
    } as object),
  )
  const { clientReleases, photoRenders } = state.stored
  expect(clientReleases.map(({ publicToken }) => publicToken)).toEqual(['whole', 'old', 'brief'])
  // Two pictures came approved; the one approved later keeps its mark, and the earlier one loses
  // it.
  expect(photoRenders.flatMap(({ id, approvedAt }) => (approvedAt ? [id] : []))).toEqual(['second'])
})

test('no projects may be no list, as long as none is known', async () => {
  Object.assign(page, { listed: undefined })
  expect(await reloadListQuietly()).toBe(true)
  page.listed = [project(ID, 4)]
  await reloadListQuietly()
  // `loadList` reads a missing list as empty only while it knows no project. With one known it
  // throws, the reload answers false, and the known project stays.
  Object.assign(page, { listed: undefined })
  expect(await reloadListQuietly()).toBe(false)
  expect(state.screen.projects).toHaveLength(1)
})
