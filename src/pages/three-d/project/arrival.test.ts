/*
 * Plays out how a project reaches the page, by the address or from the list, while somebody is
 * already doing something there. In the test page, `listed` is what the service answers, `stored`
 * is the storage of the device, and `said` holds the last text of each place on the page. Most
 * tests start an opening without awaiting it, act in the gap, and only then await it, so the order
 * of their statements is what they test. The page begins with the project ID open; tests that need
 * an unsaved room call startNewProject() first.
 */
import { expect, test, vi } from 'vitest'
import {
  DRAFT,
  ID,
  OTHER,
  project,
  useProjectPage,
} from '../../../../tests/three-d-project-page.ts'
import { roomWith } from '../../../core/estimate-model/sample.ts'
import { buildRoomSpec } from '../../../core/room-spec/index.ts'
import { isLocked, isPageLocked, lock, setMode } from '../activity.ts'
import { operations } from '../operations.ts'
import type { EditorScene } from '../scene-port.ts'
import { type Bridge, state } from '../state.ts'
import { loadProjects, openFirstProject, openListed, openRequestedProject } from './arrival.ts'
import { tellUnsaved } from './greeting.ts'
import { startNewProject } from './opening.ts'
import { edit } from './record.ts'

const page = useProjectPage()
/**
 * Its estimateId equals the one that some tests put into the bridge, which makes the page belong
 * to that estimate.
 */
const SOURCE = { estimateId: 'estimate', roomId: 'room', roomName: 'Зал' }

test('while a chosen project is on its way the page says so, and nobody can begin anything else', async () => {
  page.listed = [project(ID, 4), project(OTHER, 1)]
  await loadProjects()
  // The draft forces openListed() to ask for the list again before it opens anything, and that
  // wait is what the test looks into.
  page.stored.setItem(DRAFT.replace(ID, OTHER), '{"revision":1,"project":{"height":3}}')
  const opening = openListed(OTHER)
  // Read before the await: the lock and the sentence must be there as soon as openListed() has
  // been called.
  expect([page.said['project-status'], isPageLocked()]).toEqual(['Открываем проект…', true])
  await opening
  expect([state.stored.id, isPageLocked()]).toEqual([OTHER, false])
})

test('who is about to save reads of unsaved edits in place of the greeting, and of nothing else', async () => {
  const sourceState = { status: 'changed', message: 'Замер изменился.' } as const
  const { spec: roomSpec } = buildRoomSpec(roomWith({}))
  const measured = { source: SOURCE, sourceState, roomSpec } as object
  // In a replacement text String.replace() reads "$&" as the match itself. The greeting has to
  // show the name just as it was typed.
  page.listed = [project(OTHER, 1, { name: '$& Зал', ...measured })]
  await loadProjects()
  const say = vi.spyOn(operations, 'say')
  const opening = openListed(OTHER)
  await expect.poll(() => page.sent).toHaveLength(1)
  // openListed() doesn't end before this request has its answer.
  await page.last().answer(409)
  await opening
  const readOn = () => {
    tellUnsaved()
    return page.said['project-status']
  }
  const greeting = /^Открыт проект «\$& Зал». Замер изменился/
  expect(readOn()).toMatch(greeting)
  const { height } = state.design
  edit({ height: 3 })
  expect(readOn()).toMatch(/^Есть несохранённые изменения. Замер изменился/)
  expect(say.mock.lastCall?.[2]).toBe('lasting')
  // With the old height back nothing is unsaved any more, and the greeting returns.
  edit({ height })
  expect(readOn()).toMatch(greeting)
  // Only the greeting may give way to the words about unsaved edits. A refusal standing in its
  // place has to survive them.
  page.said['project-status'] = 'Не удалось сохранить проект.'
  edit({ height: 3 })
  expect(readOn()).toBe('Не удалось сохранить проект.')
})

test('a list that was asked for before another project was opened does not talk over it', async () => {
  page.listed = [project(ID, 4), project(OTHER, 1, { name: 'Зал' })]
  await loadProjects()
  // Not awaited: this answer comes when the opening has already spoken, and loadProjects() tells
  // the length of the list only where nothing else is said.
  const late = loadProjects()
  await Promise.all([openListed(OTHER), late])
  expect(page.said['project-status']).toBe('Открыт проект «Зал».')
})

test('a project opens also where the service was restored from a backup older than its draft', async () => {
  page.listed = [project(ID, 4), project(OTHER, 3)]
  await loadProjects()
  // Revision 9 is ahead of the service's 3. With an old list that would stop the opening, but the
  // list has just been fetched anew, so the project opens. The draft fits neither the revision nor
  // the design and is set aside.
  page.stored.setItem(DRAFT.replace(ID, OTHER), '{"revision":9,"project":{"height":3}}')
  await openListed(OTHER)
  expect(state.stored.id).toBe(OTHER)
  expect(page.said['project-status']).toMatch(/^Проект изменён на сервере. Прежний черновик/)
})

test('until the project of the address has come, only the scene is covered', async () => {
  startNewProject()
  page.listed = [project(ID, 4, { name: 'Кухня' })]
  state.page.pendingProjectId = ID
  const opening = openFirstProject(Promise.resolve())
  // The cover hides the scene alone. No lock is taken, so the panels can still be used.
  expect([page.said['scene-cover'], isPageLocked()]).toEqual(['Открываем проект…', false])
  await opening
  expect([page.said['scene-cover'], state.stored.id]).toEqual(['', ID])
})

test('where nobody is signed in, the room of a new project stays, and the page says why', async () => {
  startNewProject()
  state.page.pendingProjectId = ID
  // Without a session the search returns at once and leaves the project wanted. That is how
  // openFirstProject() knows that it has to ask for a sign-in.
  state.page.bridge = { ...state.page.bridge, session: undefined } as typeof state.page.bridge
  const opening = openFirstProject(Promise.resolve())
  expect(page.said['scene-cover']).toBe('Открываем проект…')
  await opening
  expect(page.said).toMatchObject({
    'scene-cover': '',
    'project-status': 'Войдите, чтобы открыть проекты.',
  })
})

test('who walks while the project of the address comes sees it as a whole', async () => {
  const showPreset = vi.fn()
  state.scene = { followActivity() {}, showPreset } as unknown as EditorScene
  startNewProject()
  page.listed = [project(ID, 4)]
  state.page.pendingProjectId = ID
  const arriving = openRequestedProject()
  setMode('walk')
  // Forgets the calls made so far, so that only those caused by the arriving project are counted.
  showPreset.mockClear()
  await arriving
  setMode('orbit')
  expect([state.stored.id, showPreset.mock.calls]).toEqual([ID, [['general']]])
})

test('what is typed into a form keeps the project of the address back', async () => {
  startNewProject()
  page.listed = [project(ID, 4, { name: 'Кухня' })]
  state.page.pendingProjectId = ID
  const arriving = openRequestedProject()
  // Set after the search began: whether the room may be replaced is asked again once the list has
  // come.
  operations.isTypedInForm = () => true
  await arriving
  expect(state.stored.id).toBe(null)
  expect(page.said['project-status']).toContain('«Кухня» загружен. Его можно выбрать в списке')
})

/** A colleague has saved version 2 since the list came. */
test.each<[what: string, act: () => unknown, revision: number]>([
  [
    'the newer version opens for who taps a piece of furniture',
    () => Object.assign(state.screen, { selectedItemId: 'sofa' }),
    2,
  ],
  ['the newer version opens for who walks', () => setMode('walk'), 2],
  ['the older one stays for who changes something', () => edit({ height: 3 }), 1],
])('%s in a project just opened', async (_, act, revision) => {
  page.listed = [project(ID, 4), project(OTHER, 1)]
  await loadProjects()
  // The page keeps revision 1 in its list while the service now answers with 2.
  page.listed = [project(ID, 4), project(OTHER, 2, { material: 'satin' })]
  const opening = openListed(OTHER)
  // Without a draft openListed() enters the project before its first wait, so this already happens
  // in revision 1, while the newer one is being asked for.
  act()
  await opening
  setMode('orbit')
  expect([state.stored.id, state.stored.revision]).toEqual([OTHER, revision])
})

test('who chooses another project while the one of the address is asked for once more stays in it', async () => {
  startNewProject()
  // A project without its obstacles isn't whole, which makes the search ask for the list a second
  // time.
  const { obstacles: _, ...torn } = project(ID, 4)
  page.listed = [torn as ReturnType<typeof project>, project(OTHER, 1)]
  state.page.pendingProjectId = ID
  const arriving = openRequestedProject()
  // Steps on until the first list has arrived, so that the other project is chosen during the
  // second request.
  while (state.screen.projects.length === 0) await Promise.resolve()
  await Promise.all([arriving, openListed(OTHER)])
  expect(state.stored.id).toBe(OTHER)
})

/** A room of their own can't be saved there: it must not cost anybody the measured one. */
test.each<[what: string, touch: () => unknown]>([
  ['changes the room', () => edit({ height: 3 })],
  ['types into a form', () => (operations.isTypedInForm = () => true)],
  ['walks', () => setMode('walk')],
  ['holds a piece of furniture', () => lock('drag')],
  ['takes a picture', () => setTimeout(lock('capture'))],
])(
  'opened from an estimate the measured room comes, though somebody %s meanwhile',
  async (_, touch) => {
    Object.assign(state.page.bridge?.source ?? {}, { estimateId: 'estimate' })
    startNewProject()
    const source = { estimateId: 'estimate', roomId: 'room', roomName: 'Кухня' }
    page.listed = [project(ID, 4, { name: 'Кухня', source })]
    state.page.pendingProjectId = ID
    const arriving = openRequestedProject()
    touch()
    // Of these cases only the picture locks the page. Its lock is released by a timer, and the
    // search waits for that before it replaces the room.
    expect(isPageLocked()).toBe(isLocked('capture'))
    await arriving
    // The measured height of 2.7 wins over the 3 that was typed meanwhile.
    expect([state.stored.id, state.design.height]).toEqual([ID, 2.7])
    expect(page.said['project-status']).toBe('Открыт проект «Кухня».')
  },
)

test('a measured room is asked for until the line carries it, and nobody hears of each try', async () => {
  // Only the timers that space the tries are faked; promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { bridge } = state.page
  const { fetch } = bridge as Bridge
  Object.assign(bridge?.source ?? {}, { estimateId: 'estimate' })
  Object.assign(bridge ?? {}, { fetch: () => Promise.reject(new TypeError('Failed to fetch')) })
  startNewProject()
  state.page.pendingProjectId = ID
  // This try counts as asked for, so its failure is told. The later ones come from the timer and
  // stay silent.
  await openRequestedProject()
  expect(page.said['project-status']).toMatch('Не удалось связаться с сервером')
  edit({ height: 3 })
  page.said['project-status'] = ''
  // With 5 seconds between tries this covers several of them, each of which sets the timer for the
  // next.
  await vi.advanceTimersByTimeAsync(20_000)
  expect([state.stored.id, page.said['project-status']]).toEqual([null, ''])
  page.listed = [project(ID, 4, { source: SOURCE })]
  Object.assign(bridge ?? {}, { fetch })
  await vi.advanceTimersByTimeAsync(20_000)
  // Comes before the expectations, so that a failing one doesn't leave faked timers to the next
  // test.
  vi.useRealTimers()
  expect([state.stored.id, state.design.height]).toEqual([ID, 2.7])
})

test('a measured room that comes at a later try and cannot be opened is told of', async () => {
  Object.assign(state.page.bridge?.source ?? {}, { estimateId: 'estimate' })
  startNewProject()
  // The empty contour is what makes the project impossible to open.
  page.listed = [project(ID, 4, { source: SOURCE, contour: [] })]
  state.page.pendingProjectId = ID
  // Silence is meant for tries that will be repeated. Here the project has been found and is no
  // longer wanted, so nothing follows, and the failure has to be told even though nobody asked.
  await openRequestedProject({ isAsked: false })
  expect([state.stored.id, page.said['project-status']]).toEqual([null, expect.stringMatching(/./)])
})

test('a project that comes late leaves the room alone that was begun meanwhile', async () => {
  startNewProject()
  page.listed = [project(ID, 4, { name: 'Кухня' })]
  state.page.pendingProjectId = ID
  const arriving = openRequestedProject({ isAsked: false })
  expect(isPageLocked()).toBe(false)
  // Outside an estimate an unsaved edit is enough to keep the room. The project that arrives is
  // only announced.
  edit({ height: 3 })
  await arriving
  expect([state.stored.id, state.design.height]).toEqual([null, 3])
  expect(page.said['project-status']).toContain('«Кухня» загружен. Его можно выбрать в списке')
})

test.each([true, false])(
  'who presses for the list while the project of the address comes gets that project (first: %s)',
  async (isFirst) => {
    startNewProject()
    page.listed = [project(ID, 4, { name: 'Кухня' })]
    state.page.pendingProjectId = ID
    // Pressed first, loadProjects() itself begins the search, and openRequestedProject() leaves it
    // alone. Pressed second, it waits for the running search and then finds nothing wanted any
    // more. A second search would call the project missing.
    const pressed = isFirst && loadProjects()
    const arriving = openRequestedProject({ isAsked: false })
    await Promise.all([pressed || loadProjects(), arriving])
    expect([state.stored.id, page.said['project-status']]).toEqual([ID, 'Открыт проект «Кухня».'])
  },
)

test('an open project with unsaved edits stays when the one of the address comes after all', async () => {
  page.listed = [project(ID, 4), project(OTHER, 1, { name: 'Зал' })]
  state.page.pendingProjectId = OTHER
  // The edit belongs to the project ID, which is open from the start. loadProjects() then looks
  // for the wanted one, finds the page taken, and says where it can be chosen.
  edit({ height: 3 })
  await loadProjects()
  expect([state.stored.id, state.design.height]).toEqual([ID, 3])
  expect(page.said['project-status']).toContain('«Зал» загружен. Его можно выбрать в списке')
})
