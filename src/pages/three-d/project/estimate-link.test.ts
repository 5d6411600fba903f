/*
 * Plays the traffic between an opened 3D project and the estimate it was measured from: notices of
 * a new measurement, the update that syncFromEstimate asks for, and the saves that follow it.
 * Where requests are expected, a test starts the call without awaiting it, answers page.last() one
 * request at a time, and only then awaits the call, which cannot finish earlier. page.listed
 * stands for what the service holds, and has to be set before the answer that makes the page look
 * there.
 */
import { expect, test } from 'vitest'
import { ID, OTHER, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { roomWith } from '../../../core/estimate-model/sample.ts'
import { buildRoomSpec } from '../../../core/room-spec/index.ts'
import { built, vertices } from '../../../core/room-spec/sample-rooms.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { linkedProjectGeometry } from '../../../core/three-d-room/index.ts'
import { setMode } from '../activity.ts'
import { state } from '../state.ts'
import { loadProjects } from './arrival.ts'
import { followOthers } from './client-choices.ts'
import { showEstimateLink, syncFromEstimate } from './estimate-link.ts'
import { asked } from './questions.ts'
import { edit, take } from './record.ts'
import { saveProject, saveProjectAs } from './saving.ts'

const page = useProjectPage()

const { spec: roomSpec } = buildRoomSpec(roomWith({}))

const measured = (revision: number, fields: Partial<ThreeDProject> = {}) =>
  project(ID, revision, {
    source: { estimateId: 'estimate', roomId: 'room', roomName: 'Зал' },
    roomSpec,
    ...fields,
  } as object)

async function openMeasured(fields: object) {
  page.listed = [measured(4, fields)]
  state.page.pendingProjectId = ID
  await loadProjects()
  // Opening a measured project also asks for the estimate's photos. The refusal settles that
  // request, and emptying page.sent lets the tests count from their own first request.
  expect(page.last().path).toContain('photos-from-estimate')
  await page.last().answer(409)
  page.sent = []
  return page.said['project-status']
}

test('who opens a room that was measured anew is told at once', async () => {
  const message = 'Замер изменился.'
  expect(await openMeasured({ sourceState: { status: 'changed', message } })).toBe(
    'Открыт проект «Новый замер». Замер изменился. Кнопка «Обновить 3D из сметы»: ⋮ → «Сохранить проект».',
  )
  const copying = saveProjectAs('Вариант')
  const variant = measured(1, { id: OTHER, name: 'Вариант', sourceState: state.stored.sourceState })
  await page.last().answer(201, { project: variant })
  await copying
  expect(page.said['project-status']).toMatch(
    /^Сохранён вариант «Вариант».* Замер изменился. Кнопка/,
  )
  // The message is still there, but the status is 'ok': the status decides whether it is shown,
  // not the text.
  expect(await openMeasured({ sourceState: { status: 'ok', message } })).not.toContain(message)
})

test('the notice of another measurement goes once the estimate agrees with the room again', async () => {
  const said = await openMeasured({
    sourceState: { status: 'changed', message: 'Замер изменился.' },
  })
  const line = document.getElementById('project-status') as HTMLElement
  // Marks the line by hand as one that stays. showEstimateLink leaves it while the status is
  // 'changed' and empties it once the list has brought 'ok', although the version is 4 both times.
  line.dataset.kind = 'lasting'
  showEstimateLink()
  expect(page.said['project-status']).toBe(said)
  page.listed = [measured(4, { sourceState: { status: 'ok', message: '' } })]
  await loadProjects()
  showEstimateLink()
  expect(page.said['project-status']).toBe('')
})

test('whoever opens a sheet that tells of the estimate hears that the room was measured anew since', async () => {
  const sheets = new EventTarget()
  // followOthers listens on document, so its addEventListener is redirected to a target on which
  // the test can dispatch. This has to happen before followOthers runs.
  Object.assign(document, { addEventListener: sheets.addEventListener.bind(sheets) })
  followOthers()
  for (const sheet of ['presentation-opened', 'saving-opened']) {
    // Opening anew with 'ok' keeps the second sheet from passing on the 'changed' that the first
    // one left behind.
    await openMeasured({ sourceState: { status: 'ok', message: '' } })
    page.listed = [measured(4, { sourceState: { status: 'changed', message: '' } })]
    sheets.dispatchEvent(new Event(sheet))
    // The handler does not wait for the list it asks for, so the state has to be polled.
    await expect.poll(() => state.stored.sourceState?.status, { message: sheet }).toBe('changed')
  }
})

test('what the client has chosen since the room was opened comes with the next list', async () => {
  await openMeasured({})
  const clientSelections = [{ variantName: 'Звёзды' }] as ThreeDProject['clientSelections']
  // The version is still 4: a choice arrives without raising it, so an equal version must not keep
  // the list's news out.
  page.listed = [measured(4, { clientSelections })]
  await loadProjects()
  expect(state.stored.clientSelections).toEqual(clientSelections)
})

// The second answer has status 200 but a project with an empty contour, so it counts as little as
// the timeout.
test.each([
  ['lost', 504, undefined],
  ['torn', 200, { project: { id: ID, revision: 5, contour: [] } }],
])('an update whose answer was %s is asked for again at once', async (_, status, body) => {
  await openMeasured({})
  const updating = syncFromEstimate()
  expect(page.said['project-status']).toBe('Обновляем размеры из сметы…')
  await page.last().answer(status, body)
  // Key and body are the same, so that the service can recognise the repeat and need not update
  // twice.
  expect([page.last().key, page.last().body]).toEqual([page.sent[0]?.key, page.sent[0]?.body])
  const removed = { lightLines: 2, fixtureLayout: true }
  await page.last().answer(200, { project: measured(5, { height: 2.6 }), removed })
  await updating
  expect(page.said['project-status']).toBe(
    'Размеры обновлены из сметы · версия 5. Не поместилось в новый контур — световых линий убрано: 2, светильники разложены заново.',
  )
  edit({ name: 'Кухня' })
  // The unsaved name holds the update back: the call ends without a request, and the count stays
  // at two.
  await syncFromEstimate()
  expect(page.sent).toHaveLength(2)
})

test('clicks on a photo that have no camera yet stay on their corners', async () => {
  const room = (plan: string, names: string) => {
    const corners = vertices(plan, {}, names)
    const spec = built({ measurement: { mode: 'contour', vertices: corners } })
    return { ...linkedProjectGeometry(spec), roomSpec: spec }
  }
  await openMeasured(room('0 0, 4000 0, 0 3000', 'abc'))
  setMode('photo')
  const point = { x: 0.5, y: 0.5 }
  // Corners count from 0, so floor-corner-1 is b at 4000 0. The new plan puts n between a and b,
  // which makes b floor-corner-2: the click has to follow the corner, not the number.
  state.screen.referencePoints = [{ targetId: 'floor-corner-1', point }]
  const updating = syncFromEstimate()
  const more = room('0 0, 2000 0, 4000 0, 0 3000', 'anbc')
  await page.last().answer(200, { project: measured(5, more) })
  await updating
  expect(state.screen.referencePoints).toEqual([{ targetId: 'floor-corner-2', point }])
  // Leaves photo mode, so that the next tests do not begin in it.
  setMode('orbit')
})

test('a service that has forgotten the key of a lost update shows by its project that it was carried out', async () => {
  await openMeasured({ sourceState: { status: 'changed', message: '' } })
  const updating = syncFromEstimate()
  await page.last().breakOff()
  // Version 5 is in the list before the repeat gets its 409, so the page can find the update there
  // and take it instead of reporting the refusal.
  page.listed = [measured(5, { height: 2.6 })]
  await page.last().answer(409, { error: 'Проект изменён в другом месте.' })
  await updating
  expect([page.sent.length, state.stored.revision, state.design.height]).toEqual([2, 5, 2.6])
  expect(page.said['project-status']).toBe('Размеры обновлены из сметы · версия 5.')
})

test('an update that was carried out unheard comes with the next save, below what was edited since', async () => {
  await openMeasured({})
  // The expectation is attached before the requests break off, so the rejection has a handler when
  // it comes. It takes two breaks, since the first one only leads to a repeat.
  const failed = expect(syncFromEstimate()).rejects.toThrow('Не удалось связаться с сервером.')
  await page.last().breakOff()
  await page.last().breakOff()
  await failed
  edit({ name: 'Кухня' })
  const saving = saveProject()
  page.listed = [measured(5, { material: 'satin' })]
  await page.last().answer(409)
  // The refused save makes the page ask for the lost update again, under its old key. That is the
  // fourth request, after two updates and the save.
  expect(page.last().key).toBe(page.sent[0]?.key)
  await page.last().answer(200, { project: measured(5, { material: 'satin' }) })
  // The save goes out anew against version 5 instead of 4, with the material from the update and
  // the name typed here.
  expect(page.last().body).toMatchObject({
    expectedRevision: 5,
    project: { name: 'Кухня', material: 'satin' },
  })
  await page.last().answer(200, { project: measured(6, { name: 'Кухня', material: 'satin' }) })
  await saving
  expect(page.said['project-status']).toBe(
    'Проект сохранён · версия 6. Размеры обновлены из сметы.',
  )
})

test("a colleague's furniture outlives the save after an update of which nobody has heard", async () => {
  await openMeasured({})
  const failed = expect(syncFromEstimate()).rejects.toThrow('Не удалось связаться с сервером.')
  await page.last().breakOff()
  await page.last().breakOff()
  await failed
  const saving = saveProject()
  const obstacles = [{ id: OTHER, type: 'sofa', x: 0, z: 0 }]
  // Two versions above the opened one: the unheard update made 5, and the colleague's save made 6.
  page.listed = [measured(6, { obstacles } as object)]
  await page.last().answer(409)
  // The first 409 refused the save and this one refuses the repeated update, so the newer project
  // has to come from the list.
  await page.last().answer(409)
  const { body, answer } = page.last()
  await answer(200, { project: measured(7, body.project) })
  await saving
  // The page opened version 4 without this sofa. Sending its old furniture along with
  // expectedRevision 6 would be accepted and delete the colleague's.
  expect(body).toMatchObject({ expectedRevision: 6, project: { obstacles } })
  expect(page.said['project-status']).toBe(
    'Проект сохранён · версия 7. Размеры обновлены из сметы.',
  )
})

test('an answer that is given again brings no photo list back from before', async () => {
  await openMeasured({})
  const failed = expect(syncFromEstimate()).rejects.toThrow('Не удалось связаться с сервером.')
  await page.last().breakOff()
  await page.last().breakOff()
  await failed
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  take(asked(), measured(6, { height: 2.6, referencePhotos }))
  const again = syncFromEstimate()
  // The repeated answer shows the project as it was at version 5, before the photo. The page is
  // already at 6, so the empty list must not replace the newer one.
  await page.last().answer(200, { project: measured(5, { height: 2.6, referencePhotos: [] }) })
  await again
  expect([state.design.height, state.stored.referencePhotos]).toEqual([2.6, referencePhotos])
})

test('an update that never gets through holds up no save', async () => {
  await openMeasured({})
  const failed = expect(syncFromEstimate()).rejects.toThrow('Не удалось обновить из сметы.')
  await page.last().answer(504)
  await page.last().answer(504)
  await failed
  edit({ name: 'Кухня' })
  const saving = saveProject()
  // The save is accepted at once, so the update is not asked for again: two tries and one save
  // make three requests, and the status says nothing of the estimate.
  await page.last().answer(200, { project: measured(5, { name: 'Кухня' }) })
  await saving
  expect([page.sent.length, page.said['project-status']]).toEqual([
    3,
    'Проект сохранён · версия 5.',
  ])
})
