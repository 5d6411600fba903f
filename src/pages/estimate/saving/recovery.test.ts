/*
 * Covers the local copies of unsaved input: under which key they are written, when they are
 * written or removed, and which of them are offered again. Each test runs on a fresh in-memory
 * storage and sets the shared `state` that the recovery code reads, so a case is mostly a choice
 * of `dataSource`, `id`, `inputDocument` and `hasUnsaved`. Browser locks, the document and the
 * window are stubbed where a test needs them, and the photo cases run against a real test store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage, storedKeys } from '../../../../tests/memory-storage.ts'
import { openTestStore } from '../../../../tests/phone-store.ts'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import type { InputMark } from '../../../data/data-source/contract.ts'
import { newEstimateId } from '../../../data/ids.ts'
import { emptyDraft } from '../facts.ts'
import { newRoom } from '../rooms/new-room.ts'
import { state } from '../state.ts'
import {
  allCopies,
  copiesOf,
  dropStoredCopies,
  hasEnded,
  type LocalDraftCopy,
  markTabAlive,
  storeCopy,
  writeLastEstimateId,
} from './copies.ts'
import { guardUnsavedInput } from './leaving.ts'
import { isDraftMeaningful, keepAside, leftInput, writeLocalDraft } from './recovery.ts'

let storage: ReturnType<typeof memoryStorage>
leaveAsFound(state)

const draftOf = (name: string) => ({
  ...emptyDraft(),
  customer: { ...emptyDraft().customer, name },
})

// These values make up the key of a copy: `demo`, `e1` and `first` give
// `estimate-draft:demo:e1:first`. An `id` of null puts `new` in place of the estimate's id.
beforeEach(() => {
  storage = memoryStorage()
  vi.stubGlobal('localStorage', storage)
  Object.assign(state, {
    moduleKey: 'demo',
    dataSource: { kind: 'web' },
    draft: draftOf('Анна'),
    id: 'e1',
    inputDocument: 'first',
  })
})

afterEach(() => void vi.unstubAllGlobals())

const anna = { id: 12, displayName: 'Анна', role: 'estimator' }

// The scope goes between the common prefix and the module key. An employee with id 12 gets
// `user:12:`, a phone account its `scopeKey`; the key `legacy` adds nothing, just like a web page
// without a user.
test.each([
  { who: 'an employee on the web', source: { kind: 'web' }, user: anna, scope: 'user:12:' },
  { who: 'nobody on the web', source: { kind: 'web' }, user: null, scope: '' },
  {
    who: 'an account on the phone',
    source: { kind: 'local', scopeKey: 'a7' },
    user: null,
    scope: 'a7:',
  },
  {
    who: 'a phone without an account',
    source: { kind: 'local', scopeKey: 'legacy' },
    user: null,
    scope: '',
  },
])('copies of $who never meet those of others', ({ source, user, scope }) => {
  Object.assign(state, { dataSource: source, companyUser: user })
  writeLocalDraft()
  // A new estimate has no id to tell it from another, so the input document at the end of the key
  // keeps such copies apart.
  Object.assign(state, { id: null, inputDocument: 'second' })
  writeLocalDraft()
  expect(storedKeys(storage)).toEqual([
    `estimate-draft:${scope}demo:e1:first`,
    `estimate-draft:${scope}demo:new:second`,
  ])
})

test('whatever a client dictated is worth keeping, an untouched estimate is not', () => {
  const { customer } = emptyDraft()
  expect(isDraftMeaningful({ ...emptyDraft(), notes: ' ' })).toBe(false)
  expect(isDraftMeaningful({ ...emptyDraft(), customer: { ...customer, phone: '+7' } })).toBe(true)
  expect(isDraftMeaningful({ ...emptyDraft(), notes: 'Домофон 12' })).toBe(true)
})

test('a damaged copy counts as absent and stays where it is', () => {
  // Three kinds of damage: text cut off in the middle, valid JSON that holds no copy, and a draft
  // that parses but has a number where a room belongs.
  for (const text of ['{"draft":', 'null', '{"draft":{"customer":{"name":"Анна"},"rooms":[1]}}']) {
    storage.setItem('estimate-draft:demo:e1', text)
    expect(copiesOf('e1')).toEqual([])
    expect(allCopies()).toEqual([])
    expect(storage.getItem('estimate-draft:demo:e1')).toBe(text)
  }
})

test('closed storage disturbs nobody', () => {
  // With no storage at all, the writes must pass silently and the read must give an empty list
  // instead of throwing.
  vi.stubGlobal('localStorage', undefined)
  writeLocalDraft()
  writeLastEstimateId('e1')
  expect(copiesOf('e1')).toEqual([])
})

// ---- What is offered ----

/** A copy written by another page, which the browser calls alive while it holds the lock of its tab. */
function copyOfOtherTab(name: string, { tab = 'gone', ...more }: Partial<LocalDraftCopy> = {}) {
  // The minute comes from the number of keys already stored, so each further copy is newer: the
  // first gets 08:00, the next 08:01. This gives a valid time for at most ten keys.
  const savedAt = `2026-05-04T08:0${storage.length}:00.000Z`
  const copy = { savedAt, revision: null, draft: draftOf(name), tab, ...more }
  storage.setItem(`estimate-draft:demo:new:${name}`, JSON.stringify(copy))
}

function letTabLive(living: string) {
  const request = async (name: string, options: unknown, use?: () => unknown) => {
    // A lock that is still held shows up as a request that times out, which is how a living tab is
    // told from one that has gone.
    if (name === living) throw new DOMException('still held', 'TimeoutError')
    // When the callback comes second, without options, it is not run and the request simply
    // resolves.
    if (typeof options !== 'function') return use?.()
  }
  vi.stubGlobal('navigator', { locks: { request } })
}

const offeredNames = async () => (await leftInput(null)).map(({ copy }) => copy.draft.customer.name)

test('several new estimates wait side by side, but for those that a living tab works on', async () => {
  letTabLive('neighbour')
  markTabAlive()
  copyOfOtherTab('Лесная')
  copyOfOtherTab('Соседняя вкладка', { tab: 'neighbour' })
  copyOfOtherTab('Садовая')
  copyOfOtherTab('')
  Object.assign(state, { id: null })
  writeLocalDraft()
  // The newest comes first. Left out are the neighbour's copy, the one with an empty name, and the
  // copy of the document that is still open in this editor.
  expect(await offeredNames()).toEqual(['Садовая', 'Лесная'])
  state.inputDocument = 'second' // Another document has taken the editor.
  expect(await offeredNames()).toEqual(['Анна', 'Садовая', 'Лесная'])
  // The living tab's copy is passed over but must stay stored, since that tab still relies on it.
  expect(storedKeys(storage)).toContain('estimate-draft:demo:new:Соседняя вкладка')
})

test('a page that is long in closing leaves its input for later', async () => {
  let close = () => {}
  const isClosed = new Promise<void>((resolve) => {
    // The executor runs at once, so `close` is already the resolver by the time the test calls it.
    close = resolve
  })
  const request = async (name: string, options: { signal?: AbortSignal }, use: () => void) => {
    // A request with a signal gives up on the closing page; one without a signal waits until
    // `close` is called. The first serves the quick look of `leftInput`, the second the patient
    // wait of `hasEnded`.
    if (name === 'closing' && options.signal) throw new DOMException('still held', 'TimeoutError')
    if (name === 'closing') await isClosed
    use()
  }
  vi.stubGlobal('navigator', { locks: { request } })
  copyOfOtherTab('старее')
  copyOfOtherTab('закрывается', { tab: 'closing' })
  Object.assign(state, { id: null })
  const keptAnEye: string[] = []
  await leftInput(null, ({ copy }) => keptAnEye.push(copy.draft.customer.name))
  expect(keptAnEye).toEqual(['закрывается'])
  // The promise is taken before `close()` and awaited after it, so the wait really begins while
  // the lock is held.
  const isLeft = hasEnded('closing')
  close()
  expect(await isLeft).toBe(true)
})

test('what the phone has stored is not offered, though its copy has outlived the app', async () => {
  const input = (seq: number): InputMark => ({ document: 'd', seq })
  copyOfOtherTab('сохранено', { input: input(7) })
  copyOfOtherTab('введено позже', { input: input(8) })
  copyOfOtherTab('с открытым чертежом', { input: input(7), hasDrawing: true })
  // The store has document `d` up to edit 7. A copy at 7 holds nothing new and one at 8 does; the
  // third is also at 7 but is offered because of its open drawing.
  const storedInput = async (document: string) => (document === 'd' ? 7 : null)
  Object.assign(state, { dataSource: { kind: 'local', storedInput } })
  expect(await offeredNames()).toEqual(['с открытым чертежом', 'введено позже'])
})

// Photos from `before` are dated minute 1, the copy minute 2 and those from `since` minute 3. A
// photographed room absent from the copy therefore counts as taken out if its photo is older, and
// as added later if it is newer. In the second case hall is dropped, kitchen is already there, and
// the two photos of bath bring back one room.
test.each<{
  what: string
  /** The rooms of the copy that had reached the disk, if any had. */
  copied?: string[]
  /** The rooms that were photographed before it was written, and since. */
  before?: string[]
  since?: string[]
  offered: string[]
}>([
  {
    what: 'without a copy each photographed room comes back',
    before: ['kitchen'],
    since: ['bath'],
    offered: ['kitchen', 'bath'],
  },
  {
    what: 'a copy gets the room that was added since, and none that was taken out before',
    copied: ['kitchen'],
    before: ['hall'],
    since: ['kitchen', 'bath', 'bath'],
    offered: ['kitchen', 'bath'],
  },
  {
    what: 'an empty copy is not dropped with the photos of a later room',
    copied: [],
    before: ['kitchen'],
    since: ['bath'],
    offered: ['bath'],
  },
  {
    what: 'an empty copy goes with the photos of the room that was taken out',
    copied: [],
    before: ['kitchen'],
    offered: [],
  },
])('after a sudden end $what', async ({ copied, before = [], since = [], offered }) => {
  const { store, rows } = await openTestStore()
  const dataSource = { ...store, kind: 'local' }
  Object.assign(state, { dataSource, id: null })
  const document = 'document-1'
  // The estimate's id is derived from the input document, which lets photos find a copy that was
  // stored without an id.
  const estimateId = newEstimateId(document)
  const imageDataUrl = 'data:image/jpeg;base64,AAAA'
  const timeAt = (minute: number) => `2026-05-04T08:0${minute}:00.000Z`
  for (const roomId of before)
    await store.addPhoto({ estimateId, roomId, imageDataUrl, addedAt: timeAt(1) })
  for (const roomId of since)
    await store.addPhoto({ estimateId, roomId, imageDataUrl, addedAt: timeAt(3) })
  if (copied) {
    const draft = { ...emptyDraft(), rooms: copied.map((id, index) => newRoom(index + 1, id)) }
    storeCopy(null, { document, seq: 5 }, { savedAt: timeAt(2), revision: null, draft })
  }
  const left = await leftInput(null)
  expect(left.flatMap(({ copy }) => copy.draft.rooms.map(({ id }) => id))).toEqual(offered)
  // If anything is offered, every photo stays, even that of a room taken out: the second case
  // keeps 1 + 3 = 4. If nothing is offered, the photos go as well.
  const photos = offered.length > 0 ? before.length + since.length : 0
  expect(await rows('SELECT id FROM attachments')).toHaveLength(photos)
})

test('a copy that is written while the phone looks for photos keeps its input', async () => {
  const { store } = await openTestStore()
  const document = 'document-1'
  const keep = (notes: string) => {
    const draft = { ...emptyDraft(), notes }
    storeCopy(null, { document, seq: 1 }, { savedAt: '2026-05-04', revision: null, draft })
  }
  const photo = { estimateId: newEstimateId(document), roomId: 'bath' }
  await store.addPhoto({ ...photo, imageDataUrl: 'data:image/jpeg;base64,AAAA' })
  keep('старое')
  // Writes a newer copy after the files were read but before `leftInput` gets them. A result built
  // on the copy read earlier would bring back the old notes.
  const draftFiles = async () => {
    const files = await store.draftFiles()
    keep('введено позже')
    return files
  }
  Object.assign(state, { dataSource: { ...store, kind: 'local', draftFiles }, id: null })
  const [left] = await leftInput(null)
  expect(left?.copy.draft).toMatchObject({ notes: 'введено позже', rooms: [{ id: 'bath' }] })
})

// ---- When a copy is written and removed ----

test('an open drawing lies in the copy unconfirmed, whatever is saved meanwhile', () => {
  vi.stubGlobal('document', { hidden: true })
  const room = { id: 'r1', name: 'Кухня', items: [], measurement: { vertices: [] } }
  Object.assign(state.draft ?? {}, { rooms: [room] })
  const drawing = { sketch: { points: [1] }, measurement: { confirmed: true } }
  Object.assign(state, { openDrawing: { roomId: 'r1', ...drawing }, editSeq: 3 })
  keepAside()
  // The save reached edit 3, the same as the copy, yet the copy must survive: its drawing is not
  // part of what was saved.
  dropStoredCopies({ document: 'first', seq: 3 })
  expect(copiesOf('e1')[0]?.copy.draft.rooms[0]).toEqual({
    ...room,
    contourSketch: drawing.sketch,
    contourMeasurement: { confirmed: false },
  })
  // Identity is checked, not equality: the sketch goes into the copy and the open draft's room
  // stays untouched.
  expect(state.draft?.rooms[0]).toBe(room)
  // Without an open drawing there is nothing left to keep, so the next `keepAside` leaves no copy
  // behind.
  state.openDrawing = null
  keepAside()
  expect(copiesOf('e1')).toEqual([])
})

test('out of sight the save starts at once, and the field being typed in stays as it is', () => {
  const field = Object.assign(new EventTarget(), { blur: vi.fn() })
  const page = Object.assign(new EventTarget(), {
    hidden: true,
    activeElement: field,
    getElementById: () => ({}),
    querySelector: () => null,
  })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', new EventTarget())
  // The save never settles, so the copy is seen as it stands while the save is still running.
  const saveEstimate = vi.fn(() => new Promise(() => {}))
  Object.assign(state, {
    dataSource: { kind: 'local', persistent: true, saveEstimate },
    hasUnsaved: true,
    saveTimer: setTimeout(() => {}, 0),
  })
  guardUnsavedInput()
  page.dispatchEvent(new Event('visibilitychange'))
  expect(storedKeys(storage)).toEqual(['estimate-draft:demo:e1:first'])
  expect(field.blur).not.toHaveBeenCalled()
  // Nothing is awaited after the event, so the save has to start within the handler itself; a
  // hidden page may get no later turn.
  expect(saveEstimate).toHaveBeenCalledOnce()
})

test('unsaved input has its copy whenever the page goes', () => {
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: true }))
  vi.stubGlobal('window', new EventTarget())
  guardUnsavedInput()
  // The listeners are attached once, and clearing the storage before each event makes the count
  // speak for that event alone.
  const leavings: [EventTarget, string][] = [
    [document, 'visibilitychange'],
    [window, 'pagehide'],
    [window, 'beforeunload'],
  ]
  for (const [target, type] of leavings)
    for (const hasUnsaved of [true, false]) {
      Object.assign(state, { hasUnsaved })
      storage.clear()
      target.dispatchEvent(new Event(type))
      expect(storage.length, `${type}, unsaved: ${hasUnsaved}`).toBe(hasUnsaved ? 1 : 0)
    }
})

test('what only counts once its field is left is in the copy too', () => {
  const heightField = new EventTarget()
  // Stands for a field that hands over its typed text when asked. Nothing is unsaved until this
  // event arrives, so the guard must send it to the active element before it decides whether a
  // copy is needed.
  heightField.addEventListener('take-typed', () => Object.assign(state, { hasUnsaved: true }))
  vi.stubGlobal('document', Object.assign(new EventTarget(), { activeElement: heightField }))
  vi.stubGlobal('window', new EventTarget())
  guardUnsavedInput()
  window.dispatchEvent(new Event('pagehide'))
  expect(storage.length).toBe(1)
})
