import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage, storedKeys } from '../../../../tests/memory-storage.ts'
import * as contourMeasurement from '../../../core/contour-measurement/index.ts'
import * as estimateCalculation from '../../../core/estimate-calculation/index.ts'
import { normaliseEstimate } from '../../../core/estimate-model/index.ts'
import { openRoom } from '../../../core/estimate-model/sample.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../../../core/estimate-model/types.ts'
import * as measurementPlan from '../../../core/measurement-plan/index.ts'
import * as roomSpec from '../../../core/room-spec/index.ts'
import type { SaveRequest, StoredEstimate } from '../../../data/data-source/contract.ts'
import { followers } from '../edits.ts'
import { emptyDraft } from '../facts.ts'
import { operations } from '../operations.ts'
import { openDraft, type PageDataSource, state } from '../state.ts'
import { startRevision } from './revision.ts'
import { retryFailedSave, saveAndSettle, saveNow, scheduleSave } from './saving.ts'

type Answer = Awaited<ReturnType<PageDataSource['saveEstimate']>>

/**
 * In the order of sending, so the last entry is the newest request. Each one carries its own
 * `answer`, and its save goes on running until that is called.
 */
let requests: (SaveRequest & { answer(answer: Answer): Promise<void> })[]
let copies: ReturnType<typeof memoryStorage>
let statusLine: { textContent: string }
/** What the indicator last said. */
let isShownSaving: boolean
/**
 * A shallow copy: nested objects are shared with `state`, which is why the setup below puts in a
 * new data source, draft and set of room ids for each test.
 */
const startingState = { ...state }

beforeEach(() => {
  vi.useFakeTimers()
  requests = []
  copies = memoryStorage()
  statusLine = { textContent: '' }
  const otherElement = { value: '', isConnected: true, remove() {} }
  vi.stubGlobal('document', {
    hidden: false,
    // Every id gives the same object, so loud and quiet messages land in one text and the later
    // one wins.
    getElementById: () => statusLine,
    querySelector: () => otherElement,
  })
  vi.stubGlobal('localStorage', copies)
  Object.assign(followers, {
    redraw: vi.fn(),
    // Keeps the flag as it was when the indicator was last told. If `state.saving` changed
    // afterwards without a call, the two differ at the end of the case.
    showProgress() {
      isShownSaving = state.saving
    },
  })
  Object.assign(operations, {
    followStoredEstimate: () => {},
    upsertCurrentEstimateOption: () => {},
    upsertOrdersCacheEntry: () => {},
    ordersCache: () => [],
  })
  startRevision(null)
  // These values let `reasonNotToSave` return null: storage is persistent, somebody is signed in
  // and the customer has a name. `moduleKey` and `inputDocument` come back in the expected keys of
  // the copies, as in `estimate-draft:demo:new:first`.
  Object.assign(state, startingState, {
    dataSource: { kind: 'web', persistent: true, saveEstimate: receive, listEstimates: noOrders },
    moduleKey: 'demo',
    inputDocument: 'first',
    employeeSessionActive: true,
    savedRoomIds: new Set(),
    draft: { ...emptyDraft(), customer: { ...emptyDraft().customer, name: 'Анна' } },
  })
})

afterEach(() => {
  // Timers still pending are dropped here, so an autosave or retry left by one test cannot fire in
  // the next. Counters inside saving.ts, such as `failures`, are not part of `state` and run on.
  vi.useRealTimers()
  vi.unstubAllGlobals()
  Object.assign(state, startingState)
})

const noOrders = async () => ({ ok: true, status: 200, data: { estimates: [] } })

function receive(request: SaveRequest) {
  return new Promise<Answer>((resolve) => {
    const answer = async (given: Answer) => {
      resolve(given)
      // Moves the clock by nothing but lets waiting promises run. When `answer` returns, the save
      // has ended and a further save sent by `saveAtOnce` is already in `requests`.
      await vi.advanceTimersByTimeAsync(0)
    }
    requests.push({ ...request, answer })
  })
}

/** Answers the last request as the service does it: with the document in its clean form. */
async function store(revision: number, change: (rooms: EstimateRoom[]) => void = () => {}) {
  const request = requests.at(-1)
  if (!request) throw new Error('Nothing was sent')
  const { value, error } = normaliseEstimate(
    request.draft,
    measurementPlan,
    estimateCalculation,
    contourMeasurement,
    roomSpec,
  )
  // A draft that the model rejects fails the test here, instead of looking like a save that never
  // ended.
  if (!value) throw new Error(error)
  // Runs after the clean-up and edits the rooms in place, so it plays a change made by the store
  // itself.
  change(value.rooms)
  const estimate: StoredEstimate = { ...value, id: 'e1', revision, number: 7 }
  await request.answer({ ok: true, status: 200, data: { estimate } })
}

/**
 * Without an error text the data stays empty, and that matters: `isCutOff` takes a 502 without a
 * text for a lost connection, but a 503 with one for a refusal.
 */
const refuse = (status: number, error?: string) =>
  requests.at(-1)?.answer({ ok: false, status, data: error ? { error } : {} })

function type(name: string) {
  openDraft().customer.name = name
  scheduleSave()
}

/**
 * The default equals `AUTOSAVE_MS`, so a bare `pause()` is just long enough for the last edit to
 * go out.
 */
const pause = (ms = 800) => vi.advanceTimersByTimeAsync(ms)

/**
 * Put into `state` during a save, this makes the running save one of a document no longer open,
 * and its answer goes to `endStaleSave`.
 */
const otherDocument = { opened: 1, inputDocument: 'second', id: 'e2', revision: 5 }

const cases: {
  what: string
  /** What happens while the first request runs, and its answer. */
  meanwhile: () => unknown
  expected: {
    requests: number
    status: string
    unsaved: boolean
    copies: string[]
    revision: number | null
  }
}[] = [
  {
    what: 'nothing is typed during the save',
    meanwhile: () => store(1),
    expected: {
      requests: 1,
      status: 'Сохранено · версия 1',
      unsaved: false,
      copies: [],
      revision: 1,
    },
  },
  {
    what: 'typing during the save is sent at once',
    // Only 400 ms follow before the check, less than the autosave wait, so the second request must
    // come from `saveAtOnce`. The copy's key has changed from `new` to `e1` because the first
    // answer brought the id.
    meanwhile: async () => {
      type('Анна П.')
      await store(1)
    },
    expected: {
      requests: 2,
      status: 'Сохраняю…',
      unsaved: true,
      copies: ['estimate-draft:demo:e1:first'],
      revision: 1,
    },
  },
  {
    what: 'saves asked for during a save become one more',
    meanwhile: async () => {
      // Each call finds a save running, sets the same flag and returns false at once. A flag does
      // not count, so three calls make one further save.
      await Promise.all([saveNow(), saveNow(), saveNow()])
      await store(1)
    },
    expected: {
      requests: 2,
      status: 'Сохраняю…',
      unsaved: true,
      copies: ['estimate-draft:demo:e1:first'],
      revision: 1,
    },
  },
  {
    what: 'a conflict stops saving and keeps the copy',
    meanwhile: async () => {
      // This 409 brings no estimate, so there is no id to take and the copy stays under `new`.
      // Typing afterwards only reaches `remindOfConflict`, which sets no timer.
      await refuse(409)
      type('Анна П.')
      await pause(5000)
    },
    expected: {
      requests: 1,
      status:
        'Смета изменена в другой вкладке/устройстве. Обновите страницу, чтобы открыть свежую версию (несохранённые правки в этой вкладке будут потеряны).',
      unsaved: true,
      copies: ['estimate-draft:demo:new:first'],
      revision: null,
    },
  },
  {
    what: 'a failure waits for the next edit',
    meanwhile: async () => {
      await refuse(400, 'Проверьте валюту сметы.')
      await pause(5000)
    },
    expected: {
      requests: 1,
      status: 'Не удалось сохранить: Проверьте валюту сметы.',
      unsaved: true,
      copies: ['estimate-draft:demo:new:first'],
      revision: null,
    },
  },
  {
    what: 'a failure during which a save was asked for is retried once',
    meanwhile: async () => {
      await saveNow()
      await refuse(500)
      // After a failure the further save waits the usual 800 ms; only a stored save, or one that
      // met another version, is followed at once. The 5000 ms after the second failure stay below
      // `RETRY_MS`.
      await pause()
      await refuse(500)
      await pause(5000)
    },
    expected: {
      requests: 2,
      status: 'Не удалось сохранить: ошибка.',
      unsaved: true,
      copies: ['estimate-draft:demo:new:first'],
      revision: null,
    },
  },
  {
    what: 'an answer for another document leaves the open one alone',
    meanwhile: async () => {
      Object.assign(state, { ...otherDocument, hasUnsaved: false })
      statusLine.textContent = 'Открыто · версия 5'
      await store(1)
      await pause(5000)
    },
    expected: {
      requests: 1,
      status: 'Открыто · версия 5',
      unsaved: false,
      copies: [],
      revision: 5,
    },
  },
  {
    what: 'what was typed in another document meanwhile is saved afterwards',
    meanwhile: async () => {
      Object.assign(state, otherDocument)
      type('Борис')
      // The autosave fires in this time but finds the first request still running, so nothing goes
      // out. The stale answer then restarts the 800 ms wait, hence the further pause.
      await pause(5000)
      await store(1)
      await pause()
    },
    expected: {
      requests: 2,
      status: 'Сохраняю…',
      unsaved: true,
      copies: ['estimate-draft:demo:e2:second'],
      revision: 5,
    },
  },
]

for (const { what, meanwhile, expected } of cases)
  test(what, async () => {
    type('Анна')
    await pause()
    await meanwhile()
    await pause(400) // The safety copy has been written by then.
    expect({
      requests: requests.length,
      status: statusLine.textContent,
      unsaved: state.hasUnsaved,
      copies: storedKeys(copies),
      revision: state.revision,
    }).toEqual(expected)
    expect(isShownSaving).toBe(state.saving)
  })

test('letters typed one by one make one request, made of the text at its start', async () => {
  for (const name of ['Б', 'Бо', 'Бор']) {
    type(name)
    // 300 ms is shorter than the autosave wait, so each letter cancels the timer of the one
    // before.
    await pause(300)
  }
  await pause()
  // Changes the draft while the request runs. The request holds a copy made through JSON, so it
  // still says 'Бор'.
  openDraft().customer.name = 'Борис'
  expect(requests.map(({ draft }) => draft.customer.name)).toEqual(['Бор'])
})

// After five failures in a row the growing wait is at least 15 s × 2^4 = 240 s. A sixth request
// within 15 s therefore needs an unanswered save or a failure marked `isUsual`.
test.each([
  { heard: 'nothing', status: 0, isRepeated: true },
  { heard: 'only a gateway', status: 502, isRepeated: true },
  { heard: 'a refusal', status: 503, error: 'Сервер занят.', isRepeated: false },
  { heard: 'that nobody is signed in', status: 401, error: 'Войдите.', isRepeated: true },
])(
  '15 s after its fifth try, which heard $heard, a save is repeated: $isRepeated',
  async (last) => {
    Object.assign(state, { id: 'e1', revision: 1 })
    type('Анна')
    await pause()
    for (let tries = 1; tries < 5; tries += 1) {
      await refuse(0)
      // Not awaited, since the call ends only when its request is answered. Four rounds after the
      // first request make five.
      void saveNow()
    }
    await refuse(last.status, last.error)
    await pause(15_000)
    expect(requests).toHaveLength(last.isRepeated ? 6 : 5)
  },
)

test('the further save carries the new revision, and who waits gets the last version', async () => {
  type('Анна')
  // Left pending on purpose: it cancels the autosave, saves at once and then looks every 100 ms
  // whether all saves have ended. The last pause lets it take that look.
  const isLevel = saveAndSettle()
  await pause(0)
  type('Анна П.')
  await store(1)
  expect(requests.at(-1)).toMatchObject({ id: 'e1', expectedRevision: 1 })
  await store(2)
  await pause(100)
  expect(await isLevel).toBe(true)
  expect(state.revision).toBe(2)
})

test("who waits for the store hears that somebody else's work has come along", async () => {
  Object.assign(state, { id: 'e1', revision: 1 })
  const estimate = { ...emptyDraft(), id: 'e1', revision: 2 }
  state.dataSource.loadEstimate = async () => ({ ok: true, status: 200, data: { estimate } })
  // Returning true ends the save as `beside`, and the input goes out again over revision 2. The
  // changed `versionsTaken` is why `saveAndSettle` answers false although revision 3 was stored.
  operations.takeOthersWork = () => Boolean(Object.assign(state, { revision: 2, versionsTaken: 1 }))
  type('Анна')
  await pause()
  const isLevel = saveAndSettle()
  await refuse(409)
  await store(3)
  await pause(100)
  expect([await isLevel, state.revision, state.hasUnsaved]).toEqual([false, 3, false])
})

test('an older version, as a restored backup has it, never takes the place of the newer one here', async () => {
  Object.assign(state, { id: 'e1', revision: 5 })
  const estimate = { ...emptyDraft(), id: 'e1', revision: 3 }
  state.dataSource.loadEstimate = async () => ({ ok: true, status: 200, data: { estimate } })
  // It would accept the version if asked, so the conflict shows that revision 3 was turned down
  // against 5 before this call.
  operations.takeOthersWork = vi.fn(() => true)
  type('Анна')
  await pause()
  await refuse(409)
  expect(operations.takeOthersWork).not.toHaveBeenCalled()
  expect([state.conflict, state.revision, state.hasUnsaved]).toEqual([true, 5, true])
})

test('nothing is sent while another tab may have signed somebody else in', async () => {
  type('Анна')
  state.isSessionInDoubt = true
  await pause()
  expect([requests.length, state.hasUnsaved]).toEqual([0, true])
  state.isSessionInDoubt = false
  // Lifting the doubt sends nothing by itself; this call does. The request is out before `saveNow`
  // first waits, so the check needs no pause.
  retryFailedSave()
  expect(requests.length).toBe(1)
})

test.each<[text: string, change: () => unknown]>([
  [
    'Тестовый режим (без сети): изменения не сохраняются — постоянное хранение появится на этапе 2.',
    () => Object.assign(state.dataSource, { persistent: false }),
  ],
  ['Войдите, чтобы сохранить смету.', () => Object.assign(state, { employeeSessionActive: false })],
  [
    'Укажите название объекта или имя клиента, чтобы сохранить.',
    () => Object.assign(openDraft().customer, { name: '  ' }),
  ],
])('refuses with "%s"', async (text, change) => {
  change()
  expect(await saveNow()).toBe(false)
  expect([statusLine.textContent, requests.length]).toEqual([text, 0])
})

// ---- What the editor takes over from the stored form ----

const line = (id: string, label: string, more: Partial<EstimateItem> = {}): EstimateItem => ({
  id,
  priceItemId: null,
  label,
  unit: 'шт.',
  quantity: label ? 1 : 0,
  quantitySource: 'manual',
  unitPriceKopecks: null,
  notes: '',
  ...more,
})

/** As a room is added, before anybody has measured it. */
function newRoom(id: string, items: EstimateItem[] = []) {
  const vertices = measurementPlan.buildRectangle({ lengthMm: 3000, widthMm: 3000 })
  return openRoom(vertices, { id, name: id, items, dimensionsConfirmed: false })
}

async function saveRooms(rooms: EstimateRoom[], change?: (rooms: EstimateRoom[]) => void) {
  const draft: EstimateDraft = openDraft()
  draft.rooms = rooms
  scheduleSave()
  await pause()
  await store(1, change)
  // The object that was open before the save, so the tests see what was changed in place.
  return draft
}

test('a save that changes nothing leaves every card alone', async () => {
  // The space at the end and the nameless line must survive: the clean form that comes back is no
  // reason to touch what was typed.
  const typed = [line('a', 'Монтаж '), line('b', '')]
  const draft = await saveRooms([newRoom('r1', typed), newRoom('r2')])
  expect(followers.redraw).not.toHaveBeenCalled()
  expect(draft.rooms[0]?.items).toEqual(typed)
})

test('only the room that the store has changed is built anew, its nameless lines last', async () => {
  const untouched = newRoom('r1')
  // The nameless line comes first here, yet the first stored item is 'Полотно', which gets the 9.
  // The nameless one is put back behind it.
  const draft = await saveRooms(
    [untouched, newRoom('r2', [line('a', ''), line('b', 'Полотно')])],
    ([, second]) => Object.assign(second?.items[0] ?? {}, { quantity: 9 }),
  )
  expect(followers.redraw).toHaveBeenCalledExactlyOnceWith({
    roomIds: ['r2'],
    commonItems: false,
  })
  // The very same object, not an equal one: an unchanged room is not replaced.
  expect(draft.rooms[0]).toBe(untouched)
  expect(draft.rooms[1]?.items.map(({ label, quantity }) => [label, quantity])).toEqual([
    ['Полотно', 9],
    ['', 0],
  ])
})

test('a room that the store does not have leaves the document', async () => {
  const draft = await saveRooms([newRoom('r1'), newRoom('r2')], (rooms) => {
    rooms.pop()
    Object.assign(rooms[0] ?? {}, { dimensionsConfirmed: true })
  })
  expect(draft.rooms.map(({ id }) => id)).toEqual(['r1'])
  // When the set of rooms changes, the redraw names no rooms, although r1 was changed as well.
  expect(followers.redraw).toHaveBeenCalledExactlyOnceWith(undefined)
})
