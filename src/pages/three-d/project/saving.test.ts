/*
 * Runs the saves of saving.ts against a simulated page and service, and checks which requests go
 * out, what becomes the open project and what stays unsaved or in the draft. A typical test edits,
 * starts a save without awaiting it, looks at the request through page.last(), answers it and only
 * then awaits the save, which cannot settle before its answer. page.listed is what the project
 * list shows when a save looks there after a refusal or a lost answer; such looks are not counted
 * in page.sent. The tests work on the shared state object, so the order of edits, presses, answers
 * and openings is what each of them is about.
 */
import { expect, test, vi } from 'vitest'
import { storedKeys } from '../../../../tests/memory-storage.ts'
import {
  DRAFT,
  ID,
  OTHER,
  project,
  useProjectPage,
} from '../../../../tests/three-d-project-page.ts'
import { lock } from '../activity.ts'
import { type Bridge, nothingStored, writableState as state } from '../state.ts'
import { loadProjects } from './arrival.ts'
import { keepDraft, readDraft } from './drafts.ts'
import { tellUnsaved } from './greeting.ts'
import { openProject, startNewProject } from './opening.ts'
import { edit, forgetProject, isDirty } from './record.ts'
import { saveDraftAside, saveProject, saveProjectAs } from './saving.ts'

/**
 * The expectations rest on the project that is open at the start: ID at revision 4, named «Новый
 * замер», 2.7 high. Hence a first save names 4 and is answered with 5.
 */
const page = useProjectPage()

/**
 * Stands for the camera position: the scene stubs return it from camera(), and atHand() compares
 * what that gives. Only a difference between two readings counts, so it need not be reset between
 * tests.
 */
let view = 1
function turnRoom() {
  view += 1
}
const choose = (selectedItemId: string) => void Object.assign(state.screen, { selectedItemId })

test('a save names the version it was made to, and the answer becomes the open project', async () => {
  edit({ name: 'Кухня' })
  // Writes a draft first; without one, the empty storage after the save would not show that the
  // save drops it.
  expect(keepDraft()).toBe(true)
  const saving = saveProject()
  // The request leaves within the call of saveProject(), before the test awaits anything, so it
  // can be read at once. Where the list is asked first, the tests have to poll page.sent instead.
  expect(page.last()).toMatchObject({ method: 'PUT', body: { expectedRevision: 4 } })
  await page.last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  await saving
  expect([state.stored.revision, isDirty()]).toEqual([5, false])
  expect(storedKeys(page.stored)).toEqual([])
  expect(page.said['project-status']).toBe('Проект сохранён · версия 5.')
  // The sentence about the saved version holds only until the next change: an edit must let the
  // notice of unsaved changes take its place.
  edit({ height: 3 })
  tellUnsaved()
  expect(page.said['project-status']).toBe('Есть несохранённые изменения.')
})

test('what is edited while the answer is on its way stays, unsaved and in the draft', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  // Comes after the request was built, so the answer covers the name but not the height.
  // takeSaved() then reports that the save was not whole, and the project is not shown afresh over
  // the edit.
  edit({ height: 3 })
  await page.last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  await saving
  expect(state.design).toMatchObject({ name: 'Кухня', height: 3 })
  expect(isDirty()).toBe(true)
  // takeDelivered() drops the old draft and keeps a new one, which now belongs to revision 5. The
  // next save names 5 as well; with 4 it would conflict with the save just made.
  expect(readDraft(ID)).toMatchObject({ revision: 5, project: { height: 3 } })
  const next = saveProject()
  expect(page.last().body).toMatchObject({ expectedRevision: 5, project: { height: 3 } })
  await page.last().answer(200, { project: project(ID, 6, { name: 'Кухня', height: 3 }) })
  await next
  expect(isDirty()).toBe(false)
})

// The last two columns are the selected piece and the number of showPreset() calls after the
// answer. With nothing done, showOpened() clears the selection and sets the view once. In the
// other rows the person is at work, so both are left alone: a drag shows through isMoving(), the
// rest through atHand() differing from what it was at the press.
test.each<[since: string, act: () => unknown, chosen: string | null, views: number]>([
  ['has done nothing', () => {}, null, 1],
  ['holds the piece', () => lock('drag'), 'sofa', 0],
  ['has turned the room', () => turnRoom(), 'sofa', 0],
  ['has chosen another piece', () => choose('bed'), 'bed', 0],
  [
    'changes a light line',
    () => Object.assign(state.screen, { editingLightLineId: '1' }),
    'sofa',
    0,
  ],
])(
  'an answer takes nothing back from somebody who %s since the press',
  async (_, act, ...after) => {
    const showPreset = vi.fn()
    state.scene = { showPreset, followActivity() {}, camera: () => view } as never
    // Has to precede the save, which notes what is at hand when it starts; chosen later, the sofa
    // itself would count as work done since the press.
    choose('sofa')
    edit({ height: 3 })
    const saving = saveProject()
    const letGo = act()
    await page.last().answer(200, { project: project(ID, 5, { height: 3 }) })
    await saving
    // lock() returned the function that ends the drag. The drag must last beyond the answer,
    // because isMoving() is asked only then, and must end here so that the lock does not reach
    // into later tests.
    if (typeof letGo === 'function') letGo()
    const { selectedItemId } = state.screen
    expect([selectedItemId, showPreset.mock.calls.length, isDirty()]).toEqual([...after, false])
  },
)

test('who has pressed twice and gone on keeps the view after the second answer, too', async () => {
  const showPreset = vi.fn()
  state.scene = { showPreset, followActivity() {}, camera: () => view } as never
  edit({ height: 3 })
  const first = saveProject()
  edit({ height: 3.1 })
  const second = saveProject()
  // The second save is still waiting for the first, and starts when the room is already turned. It
  // therefore compares with what was at hand at its press, which saveProject() hands on as
  // atPress. Compared with its own start, nothing would have moved, and the view would be reset.
  turnRoom()
  await page.last().answer(200, { project: project(ID, 5, { height: 3 }) })
  await first
  await page.last().answer(200, { project: project(ID, 6, { height: 3.1 }) })
  await second
  expect([showPreset.mock.calls.length, page.sent.length, isDirty()]).toEqual([0, 2, false])
})

test('a colleague was faster: the edits, their draft and the old version stay', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  // The expectation is attached before the answer is given: a save that rejects while nobody
  // listens would be reported as an unhandled rejection.
  const refused = expect(saving).rejects.toThrow('Проект изменён.')
  await page.last().answer(409, { error: 'Проект изменён.' })
  await refused
  expect([state.design.name, state.stored.revision, isDirty()]).toEqual(['Кухня', 4, true])
  expect(keepDraft()).toBe(true)
  // The draft stays tied to revision 4, the version that the edits were made to, so it does not
  // pass for work on the colleague's version.
  expect(readDraft(ID)?.revision).toBe(4)
})

test('a browser that repeated the save by itself has it refused: the list shows that it is stored', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  // The list holds revision 5 with exactly what was sent. The 409 is then taken for the answer to
  // a repetition of a save that had arrived, and no second request goes out.
  page.listed = [project(ID, 5, page.last().body.project)]
  await page.last().answer(409, { error: 'Проект изменён.' })
  await saving
  expect([page.sent.length, state.stored.revision, isDirty()]).toEqual([1, 5, false])
  expect(page.said['project-status']).toBe('Проект сохранён · версия 5.')
})

test('lamps that only this page has laid out are not stored with a refused save', async () => {
  const saving = saveProject()
  // Here the listed version 5 lacks the six lamp positions that were sent, so the refused save
  // cannot be the one that made it. It goes out again over revision 5.
  page.listed = [project(ID, 5)]
  await page.last().answer(409)
  const { body, answer } = page.last()
  expect(body.expectedRevision).toBe(5)
  expect(body.project.fixturePositions).toHaveLength(6)
  await answer(200, { project: project(ID, 6, body.project) })
  await saving
  expect(page.said['project-status']).toBe('Проект сохранён · версия 6.')
})

test("a save that the service refuses while it is still busy with it is no colleague's later", async () => {
  edit({ name: 'Кухня' })
  const refused = expect(saveProject()).rejects.toThrow('Не удалось сохранить проект.')
  const { body } = page.last()
  // The list still shows 4, the very version that the save named. Nobody has overtaken it, so the
  // refusal stays a plain failure.
  page.listed = [project(ID, 4)]
  await page.last().answer(409)
  await refused
  edit({ height: 3 })
  const saving = saveProject()
  // Now the first body turns up as revision 5. It is one's own work, so the height goes on top of
  // it instead of being refused as a conflict.
  page.listed = [project(ID, 5, body.project)]
  await page.last().answer(409)
  expect(page.last().body).toMatchObject({ expectedRevision: 5, project: { height: 3 } })
  await page.last().answer(200, { project: project(ID, 6, page.last().body.project) })
  await saving
  expect([state.design.name, state.stored.revision, isDirty()]).toEqual(['Кухня', 6, false])
})

test("a colleague's photos raise the version: the save follows them, and nobody is asked", async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  const referencePhotos: { filename: string; addedAt: string }[] = []
  // Each round refuses the save while the list has gained one photo: one photo makes revision 5,
  // two make 6. The repeated save must name that revision and carry the photos along, or it would
  // remove them.
  for (const filename of ['one.jpg', 'two.jpg']) {
    referencePhotos.push({ filename, addedAt: '' })
    const expectedRevision = 4 + referencePhotos.length
    // The array is copied because it grows in the next round, which would otherwise change this
    // listed version as well.
    page.listed = [project(ID, expectedRevision, { referencePhotos: [...referencePhotos] })]
    await page.last().answer(409, { error: 'Проект изменён.' })
    expect(page.last().body).toMatchObject({ expectedRevision, project: { referencePhotos } })
  }
  // Three different bodies need three keys. A key is used again only to ask for the answer to the
  // same request, as in the tests of lost answers.
  expect(new Set(page.sent.map(({ key }) => key)).size).toBe(3)
  await page.last().answer(200, { project: project(ID, 7, { name: 'Кухня', referencePhotos }) })
  await saving
  expect([page.sent.length, state.stored.revision, isDirty()]).toEqual([3, 7, false])
})

test("after a colleague's save the edits go into a variant of the version that is there now", async () => {
  edit({ name: 'Кухня' })
  // A changed height, unlike an added photo, is a real conflict: the save is not repeated, and the
  // open project stays at revision 4.
  page.listed = [project(ID, 5, { height: 3 })]
  const refused = expect(saveProject()).rejects.toThrow('Проект изменён.')
  await page.last().answer(409, { error: 'Проект изменён.' })
  await refused
  expect([page.sent.length, state.stored.revision]).toEqual([1, 4])

  const copying = saveProjectAs('Вариант')
  // A copy names the newest revision in the list, 5, and not the 4 that is open. When that is
  // refused too, copyProject() reloads the list and tries again with 6.
  expect(page.last().body.expectedRevision).toBe(5)
  page.listed = [project(ID, 6, { height: 3.1 })]
  await page.last().answer(409, { error: 'Проект изменён.' })
  expect(page.last().body.expectedRevision).toBe(6)
  await page.last().answer(201, { project: project(OTHER, 1, { name: 'Вариант' }) })
  await copying
  expect(state.stored.id).toBe(OTHER)
})

test('two presses on a new project make one project', async () => {
  state.page.bridge = { ...(state.page.bridge as Bridge) }
  state.stored = nothingStored()
  state.savedDesign = null
  // The second press waits for the first, finds nothing unsaved and returns without a request.
  // Side by side, both would find no id and both would send a POST.
  const presses = [saveProject(), saveProject()]
  expect(page.last().method).toBe('POST')
  await page.last().answer(201, { project: project(OTHER, 1) })
  await Promise.all(presses)
  expect([page.sent.length, state.stored.id]).toEqual([1, OTHER])
})

test('a lost answer is asked for again before newer edits go: no conflict with oneself', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  const failed = expect(saving).rejects.toThrow('Не удалось связаться с сервером.')
  await page.last().breakOff()
  await failed
  edit({ height: 3 })
  const again = saveProject()
  // The lost request goes out again first, with its old key and body and without the new height.
  // Had it arrived the first time, newer edits sent over revision 4 would conflict with it. Only
  // after its answer does storeEdits() go round again and send the height over 5.
  expect(page.sent).toHaveLength(2)
  expect([page.last().key, page.last().body]).toEqual([page.sent[0]?.key, page.sent[0]?.body])
  await page.last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  expect(page.last().body).toMatchObject({ expectedRevision: 5, project: { height: 3 } })
  await page.last().answer(200, { project: project(ID, 6, { name: 'Кухня', height: 3 }) })
  await again
  expect([state.stored.revision, isDirty()]).toEqual([6, false])
})

test('a service that has forgotten the key shows by its project that the save had arrived', async () => {
  edit({ name: 'Кухня' })
  const failed = expect(saveProject()).rejects.toThrow('Не удалось связаться с сервером.')
  await page.last().breakOff()
  await failed
  edit({ height: 3 })
  page.listed = [project(ID, 5, { name: 'Кухня' })]
  const again = saveProject()
  // The repeated request is refused, yet the list shows its name as revision 5, so it counts as
  // stored. That makes three requests: the lost one, its repetition and the newer height.
  await page.last().answer(409, { error: 'Проект изменён.' })
  expect(page.last().body).toMatchObject({ expectedRevision: 5, project: { height: 3 } })
  await page.last().answer(200, { project: project(ID, 6, { name: 'Кухня', height: 3 }) })
  await again
  expect([page.sent.length, state.stored.revision, isDirty()]).toEqual([3, 6, false])
})

test('an answer never replaces the project that was opened meanwhile', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  openProject(project(OTHER, 1, { name: 'Зал' }))
  await page.last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  await saving
  expect([state.stored.id, state.design.name]).toEqual([OTHER, 'Зал'])
})

// isStored() compares designs with the name left out, so a typed name is no news, while a height
// of 3 against the stored 2.7 is. The question is asked before the variant opens; afterwards the
// comparison would be with the variant itself.
test.each([
  ['where nothing was unsaved', {}, ''],
  ['where only its name was typed', { name: 'Кухня' }, ''],
  ['with unsaved edits', { height: 3 }, ' Последние изменения есть только в этом варианте.'],
])('who saves a variant hears what the first project lacks: %s', async (_, change, news) => {
  edit(change)
  const copying = saveProjectAs('Вариант')
  await page.last().answer(201, { project: project(OTHER, 1, { ...change, name: 'Вариант' }) })
  await copying
  const text = 'Сохранён вариант «Вариант». Исходный проект сохранён отдельно.'
  expect(page.said['project-status']).toBe(`${text}${news}`)
})

test('a copy takes the unsaved edits along and becomes the open project', async () => {
  edit({ height: 3 })
  keepDraft()
  // The name is trimmed before it is measured: one letter remains, and two are required. Nothing
  // is sent.
  await expect(saveProjectAs(' К ')).rejects.toThrow('хотя бы два символа')
  const copying = saveProjectAs(' Вариант ')
  // This name is long enough; what refuses it is the lock that saveVariant() holds until the first
  // copy is finished.
  await expect(saveProjectAs('Ещё один')).rejects.toThrow('Сначала завершите')
  expect(page.last().body.project).toMatchObject({ name: 'Вариант', height: 3 })
  page.said['project-photo-status'] = 'Распознаю мебель на фото…' // Of the first project.
  await page.last().answer(201, { project: project(OTHER, 1, { name: 'Вариант', height: 3 }) })
  await copying
  expect([state.stored.id, isDirty(), storedKeys(page.stored)]).toEqual([OTHER, false, []])
  expect(page.said['project-photo-status']).toBe('')
})

test.each(['Кухня', 'К', ''])(
  'who goes on with an open project as a new one, "%s", keeps its measured room and its photos: it is a copy',
  async (name) => {
    edit({ height: 3, name })
    keepDraft()
    page.listed = [project(ID, 5)]
    await loadProjects()
    // The page lets go of the project but remembers its origin, and save() then takes the way of a
    // copy. It waives the shortest name there, which is why «К» and an empty name pass. The
    // revision 5 comes from the list loaded above.
    forgetProject()
    keepDraft()
    const saving = saveProject()
    expect(page.last().path).toMatch(`${ID}/copy`)
    expect(page.last().body).toMatchObject({ expectedRevision: 5, project: { height: 3, name } })
    await page.last().answer(201, { project: project(OTHER, 1, { height: 3, name }) })
    await saving
    expect([state.stored.id, isDirty(), storedKeys(page.stored)]).toEqual([OTHER, false, []])
    expect(state.design.name).toBe(name || 'Новый замер')
  },
)

test('edits beside which a colleague has gone on become a variant, and their draft goes', async () => {
  // A draft of revision 3 beside a project that is at 4: it was set aside and is saved as a
  // variant, not laid over the project.
  page.stored.setItem(`${DRAFT}:revision:3`, '{"revision":3,"project":{"name":"Кухня","height":3}}')
  const failed = expect(saveDraftAside()).rejects.toThrow('Не удалось')
  await page.last().breakOff()
  await failed
  // The draft is dropped only once the variant has been made and opened, so a broken connection
  // leaves it in place.
  expect(storedKeys(page.stored)).toHaveLength(1)
  const saving = saveDraftAside()
  await expect.poll(() => page.sent).toHaveLength(2) // The list was asked first, and has no such variant.
  expect([page.last().key, page.last().path]).toEqual([page.sent[0]?.key, page.sent[0]?.path])
  const { body } = page.last()
  expect(body).toMatchObject({
    project: { name: 'Кухня — черновик', height: 3 },
  })
  await page.last().answer(201, { project: project(OTHER, 1, body.project) })
  await saving
  expect([state.stored.id, isDirty(), storedKeys(page.stored)]).toEqual([OTHER, false, []])
})

test('a variant whose answer was lost is made once, and gets what was edited since', async () => {
  edit({ height: 3 })
  const failed = expect(saveProjectAs('Вариант')).rejects.toThrow('Не удалось')
  await page.last().answer(504)
  await failed
  edit({ height: 3.1 })
  const again = saveProjectAs('Вариант')
  await expect.poll(() => page.sent).toHaveLength(2) // The list was asked first, and has no such variant.
  // The second press repeats the first request, still with a height of 3, so that the variant is
  // made once. The 3.1 then follows as a PUT to the new variant.
  expect([page.last().key, page.last().body]).toEqual([page.sent[0]?.key, page.sent[0]?.body])
  await page.last().answer(201, { project: project(OTHER, 1, { name: 'Вариант', height: 3 }) })
  expect(page.last()).toMatchObject({ method: 'PUT', body: { project: { height: 3.1 } } })
  await page.last().answer(200, { project: project(OTHER, 2, { name: 'Вариант', height: 3.1 }) })
  await again
  expect([page.sent.length, state.stored.id, isDirty()]).toEqual([3, OTHER, false])
})

test('edits that somebody has left and declined since do not go out with the next save', async () => {
  edit({ name: 'Кухня' })
  const failed = expect(saveProject()).rejects.toThrow('Не удалось')
  await page.last().breakOff()
  await failed
  openProject(project(OTHER, 1))
  openProject(project(ID, 4))
  edit({ height: 3 })
  const saving = saveProject()
  // The lost request is not repeated here, unlike above: opening another project ended the visit
  // it belonged to. Its «Кухня» would otherwise come back into a project whose owner had let it
  // go.
  expect(page.last().body.project).toMatchObject({ name: 'Новый замер', height: 3 })
  await page.last().answer(200, { project: project(ID, 5, { height: 3 }) })
  await saving
  expect([page.sent.length, isDirty()]).toEqual([2, false])
})

test('a refusal names the project that it speaks of when another one is open by then', async () => {
  edit({ name: 'Кухня' })
  const refused = expect(saveProject()).rejects.toThrow(
    'Проект «Кухня»: Слишком большой. Правки остались в черновике',
  )
  openProject(project(OTHER, 1))
  await page.last().answer(413, { error: 'Слишком большой.' })
  await refused
})

test.each([false, true])(
  'what waits behind a lost save never goes into a project that was opened meanwhile (new: %s)',
  async (isNew) => {
    if (isNew) startNewProject()
    edit({ name: 'Кухня' })
    const failed = expect(saveProject()).rejects.toThrow('Не удалось')
    await page.last().answer(504)
    await failed
    edit({ height: 3 })
    const again = expect(saveProject()).rejects.toThrow('Проект «Кухня»: Не удалось')
    openProject(project(OTHER, 1, { name: 'Зал' }))
    // An existing project repeats its lost request at once, so that one is already under way and
    // needs an answer. For a new one the list is asked first; by the time it has answered another
    // project is open, and nothing more is sent.
    if (!isNew) await page.last().answer(504)
    await again
    expect([page.sent.length, state.stored.id, state.design.name]).toEqual([
      ...[isNew ? 1 : 2, OTHER, 'Зал'],
    ])
  },
)

test('a save over which the service breaks down gives way to its correction', async () => {
  edit({ name: 'Кухня' })
  const failed = expect(saveProject()).rejects.toThrow('Не удалось')
  await page.last().answer(504)
  await failed
  edit({ name: 'Зал' })
  const again = saveProject()
  expect(page.last().key).toBe(page.sent[0]?.key)
  edit({ height: 3 })
  await page.last().answer(500)
  // After the 500 the earlier request is given up and the corrected one takes its turn. Its body
  // was built at the second press, before the height was edited: it carries 2.7, and the 3 stays
  // unsaved.
  expect(page.last().body.project).toMatchObject({ name: 'Зал', height: 2.7 })
  await page.last().answer(200, { project: project(ID, 5, { name: 'Зал' }) })
  await again
  expect([page.sent.length, state.design.height, isDirty()]).toEqual([3, 3, true])
})

test.each([
  [500, 1],
  [524, 1],
  [524, 2],
])(
  'a new project that was stored under a %d is there once, a colleague may have added a photo: %d',
  async (status, revision) => {
    const made = `made under ${status}, ${revision}`
    startNewProject()
    edit({ name: 'Кухня' })
    const failed = expect(saveProject()).rejects.toThrow('Не удалось')
    await page.last().answer(status)
    await failed
    // The project in the list is recognised as the one whose answer was lost, even at revision 2.
    // The next save is therefore a PUT that names the listed revision, where another POST would
    // make a second project.
    page.listed = [project(made, revision, { name: 'Кухня' })]
    edit({ height: 3 })
    const again = saveProject()
    await expect.poll(() => page.sent).toHaveLength(2)
    expect(page.last()).toMatchObject({ method: 'PUT', body: { expectedRevision: revision } })
    await page
      .last()
      .answer(200, { project: project(made, revision + 1, { name: 'Кухня', height: 3 }) })
    await again
    expect([page.sent.length, state.stored.id, isDirty()]).toEqual([2, made, false])
  },
)

test('a variant that was made at the second try is not taken for the next one', async () => {
  const failed = expect(saveProjectAs('Первый')).rejects.toThrow('Не удалось')
  await page.last().answer(500)
  await failed
  const again = saveProjectAs('Первый')
  await expect.poll(() => page.sent).toHaveLength(2)
  const first = project('first variant', 1, { name: 'Первый' })
  // The list now holds a variant that the failed first try might have made. It belongs to the
  // second try, so «Второй» must be a copy of its own and not a PUT over it.
  page.listed = [project(ID, 4), first]
  await page.last().answer(201, { project: first })
  await again
  openProject(project(ID, 4))
  const next = saveProjectAs('Второй')
  expect(page.last()).toMatchObject({ method: 'POST', body: { project: { name: 'Второй' } } })
  await page.last().answer(201, { project: project('second variant', 1, { name: 'Второй' }) })
  await next
  expect([page.sent.length, state.stored.id]).toEqual([3, 'second variant'])
})

test('a second variant does not take the place of the first, whose answer was lost', async () => {
  page.listed = [project(ID, 4)]
  await loadProjects()
  const failed = expect(saveProjectAs('Первый')).rejects.toThrow('Не удалось')
  await page.last().answer(504)
  await failed
  const first = project('lost variant', 1, { name: 'Первый' })
  page.listed = [project(ID, 4), first]
  const next = saveProjectAs('Второй')
  expect(page.last()).toMatchObject({ method: 'POST', body: { project: { name: 'Второй' } } })
  await page.last().answer(201, { project: project('next variant', 1, { name: 'Второй' }) })
  await next
  expect([page.sent.length, state.stored.id]).toEqual([2, 'next variant'])

  openProject(project(ID, 4))
  // The lost variant is found in the list under the name that was asked for, and is opened without
  // another request. That is why this call can be awaited with no answer given, and the count
  // stays at 2.
  await saveProjectAs('Первый')
  expect([page.sent.length, state.stored.id, isDirty()]).toEqual([2, 'lost variant', false])
})
