// A service that changes, breaks, or sits behind proxies, as the estimate page meets it: nobody's work is lost or
// doubled, nobody is asked about what nobody has typed, and with good answers all goes on.

import { expect, test, vi } from 'vitest'
import {
  direct,
  instead,
  type Line,
  loseAnswers,
  settle,
  typeAndSave,
  useEstimateOnService,
} from '../../../../tests/estimate-on-service.ts'
import { photoWith } from '../../../../tests/signed-in-phone.ts'
import { tersely } from '../../../../tests/terse-answers.ts'
import { lineWith } from '../../../core/estimate-model/sample.ts'
import type { Fields } from '../../../core/unknown-values.ts'
import type { StoredEstimate } from '../../../data/data-source/contract.ts'
import { isSameDocument } from '../../../data/data-source/fingerprint.ts'
import { emptyDraft } from '../facts.ts'
import { operations } from '../operations.ts'
import { openDraft, state } from '../state.ts'
import { readEstimate } from './revision.ts'

/**
 * The line of the page stands between it and the service: it gets the request and decides whether
 * answer is called, that is, whether the service sees the request at all.
 */
const page = useEstimateOnService()
const { elsewhere, storedNames } = page

/** A service may forget the keys of repeated requests. */
const forgetfully: Line = (answer) => {
  // Cleared before the request is handled, so a repeated key looks new, and the page cannot rely
  // on it to prevent a second estimate.
  page.service.answers.held.clear()
  return answer()
}
const memories: [what: string, line: Line][] = [
  ['a service that knows repeated requests', direct],
  ['a service that does not', forgetfully],
]

/**
 * Makes a new response at each call, since the body of a response can be read just once.
 */
const gateway = (status: number) => () => new Response('<h1>Шлюз</h1>', { status })

/**
 * After any of these the page cannot tell from the answer whether its request was carried out.
 */
const silences: [what: string, line: Line][] = [
  ['no answer', loseAnswers],
  ...[408, 500, 504, 520].map((status): [string, Line] => [
    `a gateway's ${status}`,
    instead(gateway(status)),
  ]),
  ["a guest network's own page", instead(gateway(200))],
  ['a success that names no estimate', instead(() => Response.json({}))],
  [
    'an estimate without its rooms',
    instead(async (answer) => {
      const { estimate } = await answer.json()
      // JSON has no undefined, so the rooms are missing from the text that the page gets.
      return Response.json({ estimate: { ...estimate, rooms: undefined } })
    }),
  ],
]

for (const [what, silence] of silences)
  for (const [memory, next] of memories) {
    test(`a new estimate is stored once after ${what}: ${memory}`, async () => {
      page.line = silence
      await typeAndSave('Дом на Лесной')
      expect(state).toMatchObject({ id: null, hasUnsaved: true })
      page.line = next
      // The name differs from the one sent before, so this is no plain repetition: the page has to
      // end up with one estimate under the new name, whether or not the first try was stored.
      await typeAndSave('Дом на Лесной, 4')
      expect(storedNames()).toEqual(['Дом на Лесной, 4'])
      expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    })

    test(`so is one that has only a name after ${what}: ${memory}`, async () => {
      state.draft = emptyDraft()
      page.line = silence
      await typeAndSave('Дом')
      page.line = next
      await typeAndSave('Дом на Лесной')
      expect(storedNames()).toEqual(['Дом на Лесной'])
      expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    })

    test(`a later save is no change by others after ${what}: ${memory}`, async () => {
      await typeAndSave('Дом')
      // Up to three versions may have been stored unheard, all from this page. It must know them
      // for its own, or the save of Дом 5 would end in a conflict.
      for (const name of ['Дом 2', 'Дом 3', 'Дом 4']) {
        page.line = silence
        await typeAndSave(name)
      }
      page.line = next
      await typeAndSave('Дом 5')
      expect(storedNames()).toEqual(['Дом 5'])
      expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    })
  }

for (const status of [0, 403, 404, 429, 500, 504, 520])
  for (const isNew of [true, false])
    test(`a text that always ends in ${status} gives way to its correction, new: ${isNew}`, async () => {
      if (!isNew) await typeAndSave('Дом')
      page.line = async (answer, { body }) => {
        // The filter looks at the text alone. For a blocked request answer is not called, so the
        // service has not seen it; a request without a body has no such text and passes.
        if (!String(body).includes('union select')) return answer()
        if (status === 0) throw new TypeError('Failed to fetch')
        return gateway(status)()
      }
      await typeAndSave('Дом union select')
      await typeAndSave('Дом у реки')
      // The correction may have to wait for a later try. The bound of five makes a page that gives
      // up fail the checks below instead of looping without end.
      for (let tries = 0; state.hasUnsaved && tries < 5; tries += 1) await settle()
      expect(storedNames()).toEqual(['Дом у реки'])
      expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    })

test('a new estimate that was found is not sent again as it began', async () => {
  page.line = instead(gateway(500))
  await typeAndSave('Дом')
  await typeAndSave('Дом 2')
  const sent: unknown[] = []
  page.line = async (answer, { body }) => {
    // Requests without a body are not recorded. The set has to hold just the latest name: neither
    // Дом nor Дом 2 may go out again.
    if (body) sent.push(JSON.parse(String(body)).estimate.customer.name)
    return answer()
  }
  await typeAndSave('Дом 3')
  expect(new Set(sent)).toEqual(new Set(['Дом 3']))
  expect(storedNames()).toEqual(['Дом 3'])
})

test('left and taken up again, a creation that nobody has heard of goes out as it was', async () => {
  const keys: (string | null)[] = []
  page.line = async (answer, { method, headers }) => {
    if (method !== 'POST') return answer()
    // The first creation fails before the service sees it, the second goes through. Both have to
    // carry the same key, for the page cannot know that the first was lost, and a service that had
    // got it would otherwise store two estimates.
    keys.push(new Headers(headers).get('Idempotency-Key'))
    if (keys.length > 1) return answer()
    throw new TypeError('Failed to fetch')
  }
  await typeAndSave('Дом')
  state.opened += 1
  await typeAndSave('Дом 2')
  expect(new Set(keys).size).toBe(1)
  expect(storedNames()).toEqual(['Дом 2'])
})

test("a proxy's 404 page keeps no new estimate from being looked for again", async () => {
  page.line = loseAnswers
  await typeAndSave('Дом')
  // Does not ask the service at all, so the 404 says nothing about whether the estimate exists.
  page.line = async () => gateway(404)()
  await settle()
  expect(state.saveTimer).not.toBeNull()
  page.line = direct
  await settle()
  expect(storedNames()).toEqual(['Дом'])
})

test("a proxy's 404 page calls nothing deleted or changed", async () => {
  await typeAndSave('Дом')
  page.line = async () => gateway(404)()
  await typeAndSave('Дом 2')
  expect(state).toMatchObject({ conflict: false, hasUnsaved: true })
  expect(operations.offerInputOfDeleted).not.toHaveBeenCalled()
  page.line = direct
  await settle()
  expect(storedNames()).toEqual(['Дом 2'])
})

test('a save that was put off goes out by itself, with what was typed since', async () => {
  // Just these two are faked; setImmediate stays real, because the waiting below needs it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    await typeAndSave('Дом')
    const tries: number[] = []
    let passedS = 0
    page.line = async () => {
      tries.push(passedS)
      return Response.json({ error: 'Слишком много запросов' }, { status: 429 })
    }
    await typeAndSave('Дом 2')
    for (; passedS < 900; passedS += 15) {
      await vi.advanceTimersByTimeAsync(15_000)
      // Lets the running save finish while the faked clock stands still, so that its next timer is
      // set before the clock moves on.
      while (state.saving) await new Promise((resolve) => setImmediate(resolve))
    }
    // Seconds are counted in steps of 15, so both zeros lie within the first step. From then on
    // the pauses are 30, 60, 120 and 240 s, and then 300 rather than 480.
    expect(tries).toEqual([0, 0, 30, 90, 210, 450, 750])
    page.line = direct
    // The last try came at 750, and with a pause of 300 s the next is due near 1050. The loop
    // ended at 900, so 300 s more lead past it.
    await vi.advanceTimersByTimeAsync(300_000)
    while (state.saving) await new Promise((resolve) => setImmediate(resolve))
    expect(storedNames()).toEqual(['Дом 2'])
  } finally {
    vi.useRealTimers()
  }
})

const fewWords: [leftOut: string, line: Line][] = [
  ['what is empty', async (answer, request) => tersely(await answer(), request)],
  [
    'what was sent',
    instead(async (answer) => {
      const { id, revision, rooms } = (await answer.json()).estimate
      return Response.json({ estimate: { id, revision, rooms } })
    }),
  ],
]
test.each(fewWords)(
  'a service that leaves out %s is understood from the first letter on',
  async (_, line) => {
    page.line = line
    // Taken before the draft is emptied, for the second step puts this room back.
    const [room] = openDraft().rooms
    const blank = lineWith({ label: '', quantity: 0, unitPriceKopecks: null })
    state.draft = emptyDraft()
    const steps: [name: string, edit: () => unknown][] = [
      ['Дом', () => {}],
      ['Дом 2', () => openDraft().rooms.push({ ...room, items: [] } as never)],
      ['Дом 3', () => openDraft().commonItems.push(lineWith({ id: 'line' }) as never)],
      ['Дом 4', () => openDraft().commonItems.pop()],
      ['Дом 5', () => openDraft().commonItems.push(blank as never)],
    ]
    for (const [name, edit] of steps) {
      edit()
      await typeAndSave(name)
      expect(state, name).toMatchObject({ conflict: false, hasUnsaved: false })
      expect(storedNames()).toEqual([name])
      const { estimate } = (await readEstimate(state.id ?? '')).data
      // This answer came over the same line, as short as the others, and still has to count as the
      // whole document.
      expect(isSameDocument(estimate, openDraft()), name).toBe(true)
    }
  },
)

// ---- What only newer apps know ----

test('a newer app loses nothing to who types here, and disturbs nobody', async () => {
  const [room] = openDraft().rooms
  // Without an item ownersIn would give undefined as its fourth owner, and Object.assign throws on
  // that.
  Object.assign(room ?? {}, { items: [lineWith({ id: 'line' })] })
  await typeAndSave('Дом')
  /** What a newer service would keep for the newer app: the one of these tests knows no more than the page. */
  let newer: Fields[] = []
  const ownersIn = ({ customer, rooms }: StoredEstimate) =>
    [customer, rooms[0], rooms[0]?.items[0]] as unknown as Fields[]
  page.line = async (answer, { method, body }) => {
    const sent = method === 'PUT' ? JSON.parse(String(body)) : null
    const response = await answer()
    const data = await response.json()
    // The body has been read by now, so the answer is built anew with the status and headers it
    // had.
    if (!data.estimate) return Response.json(data, response)
    // Keeps what the page sent, as the newer service would: a layer that the page dropped becomes
    // undefined here, and the check of the layers fails.
    if (sent && response.ok)
      newer = [sent.estimate, ...ownersIn(sent.estimate)].map(({ layer }) => ({ layer }))
    const { estimate } = data
    for (const [index, owner] of [estimate, ...ownersIn(estimate)].entries())
      Object.assign(owner, newer[index])
    return Response.json({ estimate }, response)
  }
  const layers = () => newer.map(({ layer }) => layer)
  for (let count = 1; count <= 3; count += 1) {
    // Each photo changes what the newer app keeps, and the price was typed here before anybody heard of it.
    newer = Array.from({ length: 4 }, (_, index) => ({ layer: `${count}.${index}` }))
    const photo = { imageDataUrl: `data:image/jpeg;base64,${photoWith(String(count))}` }
    await elsewhere('POST', `/rooms/${room?.id}/photos`, photo)
    Object.assign(openDraft().rooms[0]?.items[0] ?? {}, { unitPriceKopecks: count })
    // The page last heard the layers of the round before. In round 2 it has to store its price
    // with 2.0 to 2.3, not with 1.0 to 1.3, so it must take up the newer version first.
    await typeAndSave(`Дом ${count}`)
    expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
    expect(layers()).toEqual([0, 1, 2, 3].map((index) => `${count}.${index}`))
    expect(storedNames()).toEqual([`Дом ${count}`])
  }
})

// ---- What the answers hold ----

/** The path of each member inside a value, with the first entry alone of each list. */
function membersOf(value: unknown, path: string[] = []): string[][] {
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, inner]) => {
    const isList = Array.isArray(value)
    if (isList && name !== '0') return []
    // The index in a list is a step of the path but no member itself: a list of rooms gives rooms
    // and rooms.0.id, not rooms.0.
    return [...(isList ? [] : [[...path, name]]), ...membersOf(inner, [...path, name])]
  })
}

const changes: Record<string, (owner: Record<string, unknown>, name: string) => void> = {
  'left out': (owner, name) => Reflect.deleteProperty(owner, name),
  null: (owner, name) => Object.assign(owner, { [name]: null }),
  'of another type': (owner, name) =>
    Object.assign(owner, { [name]: typeof owner[name] === 'string' ? 7 : 'нет' }),
}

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
  // A clone, so that later saves cannot change the snapshot they are compared with.
  const stored = () => structuredClone(page.service.records.list('estimates')[0]?.document)
  const whole = stored()
  for (const path of membersOf({ estimate }))
    for (const [how, change] of Object.entries(changes)) {
      page.line = instead(async (answer) => {
        const data = await answer.json()
        // Walks to the object that holds the member: estimate.rooms.0.id leads to the first room.
        // An answer without that object, such as an error, passes as it is.
        const owner = path.slice(0, -1).reduce((part, name) => part?.[name], data)
        if (owner) change(owner, path.at(-1) ?? '')
        return Response.json(data)
      })
      await typeAndSave('Дом 2')
      page.line = direct
      // The name goes back to the first one, so with good answers the stored document has to equal
      // the snapshot in full, and the next change starts from the same state.
      await typeAndSave('Дом')
      const what = `${path.join('.')} ${how}`
      expect(stored(), what).toEqual(whole)
      expect(state, what).toMatchObject({ conflict: false, hasUnsaved: false })
    }
})
