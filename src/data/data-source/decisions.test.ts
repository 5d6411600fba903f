/*
 * Checks the rules for saving, recovering, copying and sorting estimates as plain calls, with no
 * store, page or network. Tables drive the save outcomes and the fingerprint; the other tests
 * change one thing at a time in a small base value, so a failure points to one rule. Where a whole
 * estimate is needed, draftWith supplies it, and the expected results lean on its content, such as
 * a first room with a single line.
 */
import { expect, test } from 'vitest'
import { draftWith } from '../../../tests/phone-store.ts'
import {
  canonical,
  cloneRoomWithoutAttachments,
  compareEstimateOrders,
  draftFingerprint,
  draftShapeUsable,
  estimateOrderDateLabel,
  localDraftDecision,
  operationAvailable,
  saveOutcome,
} from './decisions.ts'

type Draft = ReturnType<typeof draftWith>

/**
 * The first row has a failed save and still expects "resave": a save asked for meanwhile outranks
 * the result of this one.
 */
const saves: [saveAgain: boolean, ok: boolean, editedDuringSave: boolean, outcome: string][] = [
  [true, false, false, 'resave'],
  [false, false, true, 'failed'],
  [false, true, true, 'still-dirty'],
  [false, true, false, 'saved'],
]
for (const [saveAgain, ok, editedDuringSave, outcome] of saves)
  test(`a save answered ${ok ? 'well' : 'badly'} is "${outcome}"`, () =>
    expect(saveOutcome({ ok, saveAgain, editedDuringSave })).toBe(outcome))

/**
 * With no changes this row counts as empty: its label is only blanks and its quantity is 0. Each
 * case then adds the one value under test.
 */
const blankLine = (changes: object) =>
  ({ label: ' ', quantity: 0, unitPriceKopecks: null, notes: '', ...changes }) as never

/**
 * Each change returns top-level fields that replace those of the draft; the flag tells whether the
 * fingerprint must differ afterwards.
 */
const changes: [what: string, change: (draft: Draft) => object, isInput: boolean][] = [
  ['the stored revision and totals', () => ({ revision: 9, summary: {}, number: 3 }), false],
  ['the currency', () => ({ currency: 'USD' }), false],
  ['blanks around a note', () => ({ notes: '  ' }), false],
  ['an empty row', () => ({ commonItems: [blankLine({ quantity: '0' })] }), false],
  [
    'a nameless row with a price of 0',
    () => ({ commonItems: [blankLine({ unitPriceKopecks: 0 })] }),
    true,
  ],
  ['a nameless row with a quantity', () => ({ commonItems: [blankLine({ quantity: 2 })] }), true],
  ['an advance', () => ({ advanceKopecks: 100 }), true],
  [
    'ids of lines and photos of a room',
    ({ rooms }) => ({
      rooms: rooms.map((room) => ({
        ...room,
        localPhotos: [{ id: 'p' }],
        items: room.items.map((item) => ({ ...item, id: 'other' })),
      })),
    }),
    false,
  ],
  [
    'a moved corner',
    ({ rooms }) => {
      // The corner moves in a deep copy. Moved in place, it would shift in the original draft too,
      // and the two fingerprints would agree.
      const copy = structuredClone(rooms)
      const corner = copy[0]?.measurement.vertices[2]
      if (corner) corner.xMm += 1
      return { rooms: copy }
    },
    true,
  ],
]
for (const [what, change, isInput] of changes)
  test(`${what} ${isInput ? 'is' : 'is not'} input of the employee`, () => {
    const draft = draftWith()
    const changed = { ...draft, ...change(draft) }
    expect(draftFingerprint(changed) !== draftFingerprint(draft)).toBe(isInput)
  })

test('an unsaved copy is dropped only when it holds nothing that the store lacks', () => {
  const stored = draftWith()
  const estimate = { ...stored, revision: 7 }
  const newer = { ...stored, notes: 'ключ у соседа' }
  const decide = (
    local: { revision: number; draft: object } | null,
    meaningful = true,
    isTypedOver = false,
  ) => localDraftDecision({ local, estimate, meaningful, isTypedOver })
  expect(decide(null)).toBe('none')
  expect(decide({ revision: 7, draft: newer }, false)).toBe('discard')
  // Revisions 5 and 7 differ, but the content is the same, so nothing is lost by dropping the
  // copy.
  expect(decide({ revision: 5, draft: stored })).toBe('discard')
  expect(decide({ revision: 7, draft: newer })).toBe('restore')
  expect(decide({ revision: 5, draft: newer })).toBe('restore-over-newer')
  expect(decide({ revision: 7, draft: newer }, true, true)).toBe('restore-over-newer')
  // Comparing this draft throws inside isSameDocument, which then answers false. A damaged copy is
  // therefore kept, not discarded as a duplicate.
  expect(decide({ revision: 7, draft: { rooms: 'damaged' } })).toBe('restore')
  // The mark is no part of draftFingerprint; only the comparison of whole documents sees it.
  const marked = { ...stored, customer: { ...stored.customer, sentToClient: true } }
  expect(decide({ revision: 7, draft: marked })).toBe('restore')
})

test('only a copy with the shape of an estimate is usable', () => {
  const draft = draftWith()
  const [room] = draft.rooms
  const withMeasurement = (measurement: object) => ({ ...draft, rooms: [{ ...room, measurement }] })
  expect(draftShapeUsable(draft)).toBe(true)
  // Each entry breaks the shape in one place. The last shows that cutouts may be absent but not
  // null.
  const damaged = [
    null,
    [],
    { ...draft, customer: {} },
    { ...draft, commonItems: [null] },
    withMeasurement({}),
    withMeasurement({ vertices: [], cutouts: null }),
  ]
  expect(damaged.map(draftShapeUsable)).toEqual(damaged.map(() => false))
})

test('equal content has one stable form', () => {
  // Compared as text because toEqual ignores the order of keys. Both "c" and "a" shrink to null
  // and drop out, while an empty entry of a list, as in the next check, stays as null to hold its
  // place.
  expect(JSON.stringify(canonical({ c: { x: '' }, b: ' x ', a: [] }))).toBe('{"b":"x"}')
  expect(canonical([''])).toEqual([null])
  expect(canonical({ b: 1, a: { d: false, c: 0 } })).toEqual({ a: { c: 0, d: false }, b: 1 })
})

test('a copied room has its own lines and none of the photos', () => {
  const [room] = draftWith().rooms
  if (!room) throw new Error('The draft has no room')
  const source = { ...room, localPhotos: [{}], localVoiceNotes: [{}], photos: [{}] }
  let ids = 0
  // The counter shows the order of calls: the room takes its id first, then its line, hence
  // "room-1" and "item-2".
  const copy = cloneRoomWithoutAttachments(source, (prefix) => `${prefix}-${++ids}`)
  expect(copy).toEqual({
    ...room,
    id: 'room-1',
    name: 'Кухня (копия)',
    items: [{ ...room.items[0], id: 'item-2' }],
  })
  expect(cloneRoomWithoutAttachments({ ...source, name: '' }, String).name).toBe(
    'Помещение (копия)',
  )
})

test('orders stand by the day of the measurement, then by number, then by id', () => {
  const order = (id: string, date: string, number?: number) => ({ id, number, customer: { date } })
  // "2026-02-30" has the right pattern but is no real day, and "2026-1-05" lacks a digit, so both
  // count as undated. Without a number "a" and "b" rank as 0 and fall back to their ids.
  const orders = [
    order('undated 7', '2026-02-30', 7),
    order('b', '', undefined),
    order('a', '2026-1-05'),
    order('undated 12', '', 12),
    order('april', '2026-04-30', 99),
    order('may', '2026-05-01', 1),
  ]
  expect(orders.sort(compareEstimateOrders).map(({ id }) => id)).toEqual([
    'may',
    'april',
    'undated 12',
    'undated 7',
    'a',
    'b',
  ])
  // The sort above worked in place, so these are the first three in sorted order.
  expect(orders.slice(0, 3).map(estimateOrderDateLabel)).toEqual([
    'Замер: 01.05.2026',
    'Замер: 30.04.2026',
    'Дата замера не указана',
  ])
})

test('a network operation is offered only where it works', () => {
  const operations = { company: true, threeD: true } as const
  const session = { authenticated: true, reachable: true, operations }
  expect(operationAvailable('web', null, 'ai')).toBe(true)
  expect(operationAvailable('local', session, 'threeD')).toBe(true)
  expect(operationAvailable('local', session, 'ai')).toBe(false)
  expect(operationAvailable('local', { ...session, reachable: false }, 'threeD')).toBe(false)
  expect(operationAvailable('local', null, 'threeD')).toBe(false)
  // Even a full session opens nothing here: any kind other than "web" and "local" is refused
  // before the session is read.
  expect(operationAvailable('local-test', session, 'threeD')).toBe(false)
})
