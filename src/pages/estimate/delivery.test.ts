// Saves of the web page over the company's real service, with a line that loses answers.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createService,
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_MODULE,
  type Service,
} from '../../../platform/service/index.ts'
import { removeEstimates } from '../../../platform/service/test-client.ts'
import { memoryStorage } from '../../../tests/memory-storage.ts'
import { draftWith, photoWith } from '../../../tests/signed-in-phone.ts'
import { seededRandom } from '../../core/contour-measurement/sample-rooms.ts'
import { lineWith } from '../../core/estimate-model/sample.ts'
import type { EstimateDraft, EstimateItem, EstimateRoom } from '../../core/estimate-model/types.ts'
import type { StoredEstimate } from '../../data/data-source/contract.ts'
import { createWebDataSource } from '../../data/data-source/index.ts'
import { takeNewerVersion } from './newer-version.ts'
import { operations } from './operations.ts'
import { ownPartsBeside, reportRevision, startRevision } from './revision.ts'
import { cancelAutosave, saveNow, scheduleSave } from './saving.ts'
import { openDraft, state } from './state.ts'

/**
 * Replaced before each test by a service without estimates, so a list read from it holds what the
 * running test has stored.
 */
let service: Service
/**
 * The connection under test. `answer` is a thunk: the service carries the request out when a line
 * calls it, so a line that never calls it keeps the service from hearing anything.
 */
let line: (answer: () => Promise<Response>, request: RequestInit) => Promise<Response>
/**
 * A shallow copy, taken before any test runs. Members that a test mutates, such as the draft and
 * the set of room ids, therefore have to be made anew in beforeEach.
 */
const startingState = { ...state }
/**
 * Counted outside `state`, because afterEach puts the starting values back and would reset the
 * number to one that was already used.
 */
let { opened } = state
const direct: typeof line = (answer) => answer()

/** The service hears everything; the page hears nothing. */
const loseAnswers: typeof line = async (answer, { method }) => {
  // A write is carried out before its answer is lost; a read never reaches the service. Both then
  // fail with a TypeError, as fetch does when the network breaks.
  if (method !== 'GET') await answer()
  throw new TypeError('Failed to fetch')
}

beforeEach(async () => {
  service = await createService()
  removeEstimates(service)
  line = direct
  const element = { value: DEMO_ADMINISTRATOR_PASSWORD, textContent: '', remove() {} }
  vi.stubGlobal('document', {
    hidden: true,
    getElementById: () => element,
    querySelector: () => element,
  })
  vi.stubGlobal('localStorage', memoryStorage())
  // `line` is looked up at the moment of each request, which lets a test change the connection
  // between two saves without stubbing fetch again.
  vi.stubGlobal('fetch', (address: string, request: RequestInit) =>
    line(async () => service.app.request(address, request), request),
  )
  Object.assign(operations, {
    renderAll() {},
    renderParts() {},
    renderSyncStatus: async () => {},
    followStoredEstimate() {},
    upsertCurrentEstimateOption() {},
    upsertOrdersCacheEntry() {},
    ordersCache: () => [],
    offerInputOfDeleted: vi.fn(),
    // The one operation here that does real work. When ownPartsBeside returns null nothing is
    // taken over, and false tells the caller so.
    takeOthersWork(estimate: StoredEstimate) {
      const own = ownPartsBeside(estimate)
      if (own) takeNewerVersion(estimate, own)
      return own !== null
    },
  })
  startRevision(null)
  opened += 1 // What the test before has left unanswered is another document's.
  Object.assign(state, startingState, {
    dataSource: createWebDataSource(),
    moduleKey: DEMO_MODULE,
    inputDocument: 'first',
    opened,
    savedRoomIds: new Set(),
    draft: draftWith('Дом'),
  })
})

// Cancelling the autosave comes first: a timer left by scheduleSave could otherwise fire during
// the next test.
afterEach(() => {
  cancelAutosave()
  vi.unstubAllGlobals()
  Object.assign(state, startingState)
})

/**
 * Other edits made to the open draft beforehand go out with the same save. Settling saves at once
 * instead of waiting for the autosave timer.
 */
async function typeAndSave(name: string) {
  openDraft().customer.name = name
  scheduleSave()
  await settle()
}

async function settle() {
  await saveNow()
  // A save can still be running, or be due again, when saveNow returns. Each round yields to the
  // event loop so that it can proceed. A timer that is merely scheduled is not waited for.
  while (state.saving || state.resavePending) await new Promise((resolve) => setImmediate(resolve))
}

/** Somebody else, or this person's own photos. */
const elsewhere = async (method: string, path: string, body?: object) => {
  // Calls the service directly, past the stubbed fetch, so a faulty line does not touch it. It
  // needs `state.id`, hence an estimate whose creation the page has heard of.
  const headers = {
    'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
    'Content-Type': 'application/json',
  }
  const request = { method, headers, ...(body && { body: JSON.stringify(body) }) }
  const response = await service.app.request(`/api/admin/estimates/${state.id}${path}`, request)
  // The message is evaluated on success too, and a body can be read once, so the text comes from a
  // clone and the original stays readable for the return.
  expect(response.ok, await response.clone().text()).toBe(true)
  return response.json()
}

/**
 * One name per stored estimate: comparing with a list of one name also proves that no second
 * estimate was created.
 */
const storedNames = () =>
  service.records.list('estimates').map(({ document }) => document.customer.name)

/** A service may forget the keys of repeated requests. */
const forgetfully: typeof line = (answer, request) => {
  service.state.answers = []
  // When this function is itself the line, calling `line` would recurse without end.
  return line === forgetfully ? direct(answer, request) : line(answer, request)
}

/** The service carries the request out; what comes back tells nothing of it. */
const instead =
  (spoiled: (answer: Response) => Promise<Response> | Response): typeof line =>
  async (answer, { method }) => {
    const response = await answer()
    return method === 'GET' ? response : spoiled(response)
  }

/**
 * In each case the service has stored the write and the page can't tell. The order matters: the
 * test of two people takes the second entry by its index.
 */
const silences: [what: string, line: typeof line][] = [
  ['no answer', loseAnswers],
  ['a gateway that gave up', instead(() => new Response('<h1>502</h1>', { status: 502 }))],
  ["a guest network's own page", instead(() => new Response('<h1>Wi-Fi</h1>'))],
  ['a success that names no estimate', instead(() => Response.json({}))],
  [
    'an estimate without one of its lists',
    instead(async (answer) => {
      const { estimate } = await answer.json()
      // JSON drops a member that is undefined, so the list is absent from the answer, not null.
      return Response.json({ estimate: { ...estimate, commonItems: undefined } })
    }),
  ],
]

for (const [what, silence] of silences)
  for (const [memory, next] of [
    ['a service that knows repeated requests', direct],
    ['a service that does not', forgetfully],
  ] as const) {
    test(`a new estimate is stored once after ${what}: ${memory}`, async () => {
      line = silence
      await typeAndSave('Дом на Лесной')
      // The service has the estimate by now, but the page knows no id for it. The draft shares its
      // random part ids with the stored one, which is how deliver can recognise it in the list and
      // save over revision 1.
      expect(state).toMatchObject({ id: null, hasUnsaved: true })
      line = next
      await typeAndSave('Дом на Лесной, 4')
      expect(storedNames()).toEqual(['Дом на Лесной, 4'])
      expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    })

    test(`a later save is no change by others after ${what}: ${memory}`, async () => {
      await typeAndSave('Дом')
      // This save arrives unheard, so the store is one revision ahead of the page when the next
      // one goes out. That lead must not pass for a colleague's change.
      line = silence
      await typeAndSave('Дом 2')
      line = next
      await typeAndSave('Дом 3')
      expect(storedNames()).toEqual(['Дом 3'])
      expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    })
  }

test('after a failure of the service newer input goes out at once', async () => {
  await typeAndSave('Дом')
  line = async () => Response.json({}, { status: 500 })
  await typeAndSave('Дом 2')
  const sent: unknown[] = []
  line = async (answer, { body }) => {
    // Reads the body of whatever goes out, so a repeated 'Дом 2' would show up in the list before
    // 'Дом 3'.
    sent.push(JSON.parse(String(body)).estimate.customer.name)
    return answer()
  }
  await typeAndSave('Дом 3')
  expect([sent, storedNames()]).toEqual([['Дом 3'], ['Дом 3']])
})

test('what was refused while nobody heard it does not hold up its correction', async () => {
  await typeAndSave('Дом')
  line = loseAnswers
  openDraft().currency = 'такой валюты нет'
  await typeAndSave('Дом 2')
  line = direct
  openDraft().currency = 'RUB'
  await typeAndSave('Дом 3')
  // Settling leaves a timer pending, which it does not wait for; the next saveNow sends the
  // correction without waiting for it.
  expect(state.saveTimer).not.toBeNull()
  await saveNow()
  expect(storedNames()).toEqual(['Дом 3'])
})

const photo = { imageDataUrl: `data:image/jpeg;base64,${photoWith('')}` }

test('a photo that arrives beside a save, unheard, stops nothing', async () => {
  await typeAndSave('Дом')
  await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  await typeAndSave('Дом с фото')
  expect(storedNames()).toEqual(['Дом с фото'])
  // Creation makes revision 1 and the photo 2. The save expects 1, is answered 409, finds that
  // only a photo came between, and is repeated over 2, which gives 3.
  expect(state).toMatchObject({ revision: 3, conflict: false, hasUnsaved: false })
})

test('nor does one whose estimate can not be read just then', async () => {
  await typeAndSave('Дом')
  await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  // The save gets its 409, but reading the present version fails. saveOver then returns that
  // failed read instead of the conflict, so the input stays unsaved and can be tried again.
  line = async (answer, { method }) =>
    method === 'GET' ? new Response('<h1>502</h1>', { status: 502 }) : answer()
  await typeAndSave('Дом с фото')
  expect(state).toMatchObject({ conflict: false, hasUnsaved: true })
  line = direct
  await typeAndSave('Дом с двумя фото')
  expect(storedNames()).toEqual(['Дом с двумя фото'])
  expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
})

test("a colleague's change is met as a conflict, with a photo after it too", async () => {
  await typeAndSave('Дом')
  const { estimate } = await elsewhere('GET', '')
  const change = { moduleKey: DEMO_MODULE, expectedRevision: 1 }
  Object.assign(estimate.customer, { name: 'Наш дом' })
  await elsewhere('PUT', '', { ...change, estimate })
  const own = await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  // The photo's answer carries revision 3, while revision 2 was the colleague's. Learning the
  // newer number must not hide the change in between, or the save would overwrite it.
  reportRevision(own.estimate)
  await typeAndSave('Мой дом')
  expect(storedNames()).toEqual(['Наш дом'])
  expect(state).toMatchObject({ conflict: true, hasUnsaved: true })
})

test('an estimate that a colleague deletes is called deleted, and its input is offered', async () => {
  await typeAndSave('Дом')
  await elsewhere('DELETE', '?expectedRevision=1')
  await typeAndSave('Мой дом')
  expect(operations.offerInputOfDeleted).toHaveBeenCalledExactlyOnceWith(state.id)
})

// ---- What the answers hold ----

/** Each member of the records inside a value, but for the places in its lists. */
function membersOf(value: unknown, path: string[] = []): string[][] {
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, inner]) => {
    const isList = Array.isArray(value)
    // The first element stands for its whole list. A room's id gives the path estimate, rooms, 0,
    // id, while the index 0 is no member of its own.
    if (isList && name !== '0') return []
    return [...(isList ? [] : [[...path, name]]), ...membersOf(inner, [...path, name])]
  })
}

const changes: Record<string, (owner: Record<string, unknown>, name: string) => void> = {
  'left out': (owner, name) => Reflect.deleteProperty(owner, name),
  null: (owner, name) => Object.assign(owner, { [name]: null }),
  'of another type': (owner, name) =>
    Object.assign(owner, { [name]: typeof owner[name] === 'string' ? 7 : 'нет' }),
}

// The draft is filled first, because a list without elements would offer no members to spoil.
test('whatever member of an answer is spoiled, nothing is lost, and saving goes on', async () => {
  const [room] = openDraft().rooms
  const work = { ...lineWith({ id: 'line', priceItemId: 'canvas' }), notes: 'матовое' }
  Object.assign(room?.measurement ?? {}, { heightMm: 2700 })
  Object.assign(room ?? {}, {
    items: [work],
    notes: 'Люстра в углу',
    discount: { type: 'percent', percent: 5 },
  })
  Object.assign(openDraft(), { commonItems: [{ ...work, id: 'common' }], notes: 'Ключ у соседки' })
  await typeAndSave('Дом')
  const { summary: _, ...estimate } = (await elsewhere('GET', '')).estimate
  const stored = () => structuredClone(service.records.list('estimates')[0]?.document)
  const whole = stored()
  for (const path of membersOf({ estimate }))
    for (const [how, change] of Object.entries(changes)) {
      line = instead(async (answer) => {
        const data = await answer.json()
        // Walks to the record that holds the last name of the path. An answer without that record
        // passes unchanged.
        const owner = path.slice(0, -1).reduce((part, name) => part?.[name], data)
        if (owner) change(owner, path.at(-1) ?? '')
        return Response.json(data)
      })
      await typeAndSave('Дом 2')
      line = direct
      await typeAndSave('Дом')
      const what = `${path.join('.')} ${how}`
      // Each round ends with the name it began with, so the document must equal the first
      // snapshot, however many rounds have run over the same estimate.
      expect(stored(), what).toEqual(whole)
      expect(state, what).toMatchObject({ conflict: false, hasUnsaved: false })
    }
})

// ---- Two people at work ----

const priced = (id: string, unitPriceKopecks: number) =>
  lineWith({ id, unitPriceKopecks }) as unknown as EstimateItem
/**
 * Price 0 marks a room that nobody has worked in; the final comparison leaves such rooms out.
 */
const roomOf = (id: string) => ({
  ...(draftWith('Дом').rooms[0] as EstimateRoom),
  id,
  name: id,
  items: [priced(`line-${id}`, 0)],
})

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'day %i: who works in other rooms loses nothing, on whatever line',
  async (day) => {
    // Seeded by the day, so a failing sequence of choices can be repeated.
    const chance = seededRandom(day)
    const pick = <Choice>(choices: readonly Choice[]) =>
      choices[Math.floor(chance() * choices.length)] as Choice
    openDraft().rooms = ['mine', 'mine-too', 'theirs', 'theirs-too'].map(roomOf)
    await typeAndSave('Дом')
    const expected = new Map<string, number>()
    let count = 0
    const work = (draft: EstimateDraft, owner: 'mine' | 'theirs') => {
      count += 1
      // Filtered before a room is added, so the new one can be picked from the next deed on. The
      // prefix covers added rooms too, such as mine-3.
      const own = draft.rooms.filter(({ id }) => id.startsWith(owner))
      if (chance() < 0.15) draft.rooms.push(roomOf(`${owner}-${count}`))
      const { id, items } = pick(own)
      const [line] = items
      // The count is shared by both people and never repeats, so a price tells which deed set it
      // last.
      if (line) line.unitPriceKopecks = count
      expected.set(id, count)
    }
    const lines = [
      direct,
      direct,
      loseAnswers,
      silences[1]?.[1] ?? direct,
      async () => Response.json({}, { status: 500 }),
    ]
    for (let step = 0; step < 40; step += 1) {
      const deed = chance()
      if (deed < 0.4) {
        work(openDraft(), 'mine')
        scheduleSave()
      } else if (deed < 0.7) {
        line = pick(lines)
        await settle()
        line = direct
      } else if (deed < 0.9) {
        // Read immediately before the change, so the colleague's PUT expects the present revision
        // and is not refused as outdated.
        const { estimate } = await elsewhere('GET', '')
        work(estimate, 'theirs')
        const { revision: expectedRevision } = estimate
        await elsewhere('PUT', '', { moduleKey: DEMO_MODULE, expectedRevision, estimate })
      } else await elsewhere('POST', '/rooms/theirs/photos', photo).catch(() => {}) // The room may be full.
    }
    // The line is direct again, yet one pass may not be enough after an unheard save.
    for (let tries = 0; state.hasUnsaved && tries < 5; tries += 1) await settle()
    expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    const stored = service.records.list('estimates')[0]?.document.rooms ?? []
    const prices = stored.map(({ id, items }) => [id, items[0]?.unitPriceKopecks] as const)
    expect(prices.filter(([, price]) => price)).toEqual(expect.arrayContaining([...expected]))
    // The line before proves that no expected price is missing; the equal length proves that there
    // is none besides, such as a room stored twice.
    expect(prices.filter(([, price]) => price)).toHaveLength(expected.size)
  },
)
