/*
 * Checks which fault findFirstIncompleteTarget reports first, where it scrolls, and whether the
 * marks on the room card and on its tab agree. Before each test a complete draft with one 4 × 3 m
 * room is put into the shared state, and a test then spoils one part of it. The page is replaced
 * by objects whose id is the selector they were asked for, so places in the DOM are compared as
 * strings. The two marks read state.localSummary, which a test has to compute again after changing
 * the draft. The later tests follow numbers that could not be read through reopening an estimate
 * and copying a room.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage, storedKeys } from '../../../tests/memory-storage.ts'
import { leaveAsFound } from '../../../tests/state-as-found.ts'
import type { EstimateDraft, EstimateItem, EstimateRoom } from '../../core/estimate-model/types.ts'
import { buildCircle } from '../../core/measurement-plan/index.ts'
import { cloneRoomWithoutAttachments } from '../../data/data-source/decisions.ts'
import { findFirstIncompleteTarget, hasUnfinishedWorks, isRoomUnfinished } from './completeness.ts'
import { emptyDraft } from './facts.ts'
import { advanceOf, discountOf, priceOf, quantityOf } from './numbers/places.ts'
import { copyTyped, keepUnread, noteTyped } from './numbers/typed.ts'
import type { RoomDom } from './rooms/room-dom.ts'
import { newRoom, rectangle, roomOf } from './rooms/sample-room.ts'
import { computeLocalSummary } from './rooms/summary.ts'
import { openDraft, state } from './state.ts'

leaveAsFound(state)

beforeEach(() => {
  // Returns itself as querySelector, so nested lookups work to any depth and the id keeps just the
  // last selector asked for.
  const query = (selector: string) => ({ id: selector, querySelector: query })
  vi.stubGlobal('document', {
    getElementById: (id: string) => ({ id: `#${id}`, querySelector: query }),
    querySelector: () => ({ value: 'percent' }),
  })
  // Needed because the code escapes a line's id before searching for its row.
  vi.stubGlobal('CSS', { escape: (text: string) => text })
  const part = (id: string) => ({ id, querySelector: query })
  const dom = {
    card: part('card'),
    lengthInput: part('length'),
    widthInput: part('width'),
    diameterInput: part('diameter'),
    // With no method chosen in the card, the size field follows from the room's own measurement.
    onlyChosenMethod: () => null,
    schemeContainer: part('plan'),
    itemsContainer: part('lines'),
    roomDiscountValueInput: part('room discount'),
  } as unknown as RoomDom
  // `line` is a const declared further down; this works because the hook runs after the whole
  // module has been evaluated.
  const room = roomOf(rectangle(4000, 3000), { items: [line('canvas')] })
  Object.assign(state, {
    dataSource: { kind: 'local' },
    draft: {
      ...emptyDraft(),
      customer: { ...emptyDraft().customer, name: 'Анна' },
      rooms: [room],
    },
    roomDom: new Map([['room', dom]]),
  })
})

afterEach(() => void vi.unstubAllGlobals())

const line = (id: string, changes: Partial<EstimateItem> = {}): EstimateItem => ({
  id,
  priceItemId: null,
  label: 'Полотно',
  unit: 'м²',
  quantity: 12,
  notes: '',
  quantitySource: 'manual',
  unitPriceKopecks: 50_000,
  ...changes,
})

/**
 * The canvas line comes to 12 × 50 000 = 600 000 kopecks, which is why an advance of 1e9 is too
 * large. The lamp has null for a price, not 0.
 */
const [canvas, priceless] = [line('canvas'), line('lamp', { unitPriceKopecks: null })]
/**
 * Gives a piece of a draft, not a bare room, so that it can be assigned straight over the open
 * draft.
 */
const room = (changes: Parameters<typeof roomOf>[1]) => ({
  rooms: [roomOf(rectangle(4000, 3000), { items: [canvas], ...changes })],
})
const PRICE = 'input[data-role="price"]'

/**
 * Each draft here is laid over the complete one, so parts it doesn't name stay in order. A null
 * field means there is a place to scroll to but no input to mark.
 */
const cases: [
  what: string,
  draft: Partial<EstimateDraft>,
  message: RegExp,
  place: string,
  field: string | null,
][] = [
  [
    'no name',
    { customer: { ...emptyDraft().customer, name: ' ' } },
    /имя клиента/,
    '#customer-name',
    '#customer-name',
  ],
  ['no rooms', { rooms: [] }, /хотя бы одно помещение/, '#add-room', null],
  [
    'every room switched off',
    room({ includeInEstimate: false }),
    /выключены/,
    '.estimate-room-include',
    'input[type="checkbox"]',
  ],
  ['a room nobody measured', { rooms: [newRoom()] }, /^«Кухня»: подтвердите/, 'card', 'length'],
  [
    'a room of 5.2 × 6 cm',
    { rooms: [roomOf(rectangle(52, 60), { items: [canvas] })] },
    /^«Кухня»: проверьте размеры/,
    'card',
    'length',
  ],
  [
    'a round room whose diameter nobody has finished',
    { rooms: [roomOf(buildCircle({ diameterMm: 3000 }), { dimensionsConfirmed: false })] },
    /^«Кухня»: подтвердите/,
    'card',
    'diameter',
  ],
  ['a room without lines', room({ items: [] }), /^«Кухня»: добавьте/, 'lines', null],
  [
    'a line without a price',
    room({ items: [canvas, priceless] }),
    /^«Кухня» · укажите цену для «Полотно»/,
    PRICE,
    PRICE,
  ],
  ['a common work without a price', { commonItems: [priceless] }, /^укажите цену/, PRICE, PRICE],
  ['too large an advance', { advanceKopecks: 1e9 }, /Аванс/, '#advance-amount', '#advance-amount'],
  [
    'a wrong room discount',
    room({ discount: { type: 'percent', percent: 200 } }),
    /^«Кухня»: Скидка/,
    'room discount',
    'room discount',
  ],
  [
    'a wrong order discount',
    { discount: { type: 'percent', percent: 101 } },
    /Скидка/,
    '#discount-percent',
    '#discount-percent',
  ],
  [
    'a total of zero',
    { discount: { type: 'percent', percent: 100 } },
    /Итог равен нулю/,
    '#summary-bar',
    null,
  ],
]
for (const [what, draft, message, place, field] of cases)
  test(`what keeps an estimate from the client: ${what}`, () => {
    // Replaces whole top-level parts: a case that gives `rooms` drops the room set up before the
    // test.
    Object.assign(openDraft(), draft)
    const target = findFirstIncompleteTarget()
    expect(target?.message).toMatch(message)
    expect([target?.scrollTarget?.id, target?.input?.id ?? null]).toEqual([place, field])
    // The room's card is marked when the room is to blame.
    state.localSummary = computeLocalSummary(openDraft())
    // Messages about a room open with its quoted name. A common work without a price, or all rooms
    // switched off, has no such prefix and must leave the card unmarked.
    const isInRoom = target?.message.startsWith('«Кухня»')
    expect(openDraft().rooms.some(isRoomUnfinished)).toBe(isInRoom)
  })

test('the tab "Смета" is marked as the room is, where something is missing there', () => {
  const isMarked = (more: Partial<EstimateRoom>) => {
    Object.assign(openDraft(), room(more))
    state.localSummary = computeLocalSummary(openDraft())
    return openDraft().rooms.some(hasUnfinishedWorks)
  }
  // Unconfirmed sizes are mended outside this tab, so they alone don't mark it, though the room
  // itself is unfinished.
  expect(isMarked({ dimensionsConfirmed: false, items: [canvas] })).toBe(false)
  expect(isMarked({ dimensionsConfirmed: false, items: [priceless] })).toBe(true)
  expect(isMarked({ items: [] })).toBe(true)
  // A switched-off room is left unmarked even with no lines at all.
  expect(isMarked({ includeInEstimate: false, items: [] })).toBe(false)
})

test('sizes that nobody has confirmed are asked for where no length stands yet', () => {
  // With 400 in the length and nothing in the width, the search moves on to the width.
  Object.assign(state.roomDom.get('room')?.lengthInput ?? {}, { value: '400' })
  Object.assign(openDraft(), room({ dimensionsConfirmed: false, items: [canvas] }))
  expect(findFirstIncompleteTarget()?.input?.id).toBe('width')
})

test('a complete estimate may go to the client, whatever its excluded rooms lack', () => {
  // Lacks confirmed sizes and a price at once; either would be reported if the room were included.
  const excluded = { ...newRoom(), id: 'other', includeInEstimate: false, items: [priceless] }
  openDraft().rooms.push(excluded)
  expect(findFirstIncompleteTarget()).toBeNull()
  state.localSummary = computeLocalSummary(openDraft())
  expect(openDraft().rooms.some(isRoomUnfinished)).toBe(false)
})

const field = { value: 'много', classList: { toggle() {} } } as unknown as HTMLInputElement

test('a number that could not be read keeps the total a draft, in whatever field it stands', () => {
  // Places are recognised by id, not by object: `canvas` and the bare room literal are different
  // objects from those in the draft.
  const places = [
    quantityOf(canvas),
    priceOf(canvas),
    discountOf({ id: 'room', discount: null }),
    discountOf(openDraft()),
    advanceOf(openDraft()),
  ]
  for (const place of places) {
    noteTyped(place, field, 'Это не число.')
    expect(computeLocalSummary(openDraft()).isComplete).toBe(false)
    expect(findFirstIncompleteTarget()?.message).toContain('Это не число.')
    // Takes the fault back, so that the next place is tested alone.
    noteTyped(place, field, null)
    expect(computeLocalSummary(openDraft()).isComplete).toBe(true)
  }
  noteTyped(advanceOf(openDraft()), field, 'Это не число.')
  // The draft stays the same, so it is the changed counter that makes the noted fault lapse.
  state.opened += 1 // another estimate was opened
  expect(findFirstIncompleteTarget()).toBeNull()
})

test('a number that nobody has mended is no 0 either when its estimate is opened again', () => {
  const storage = memoryStorage()
  vi.stubGlobal('localStorage', storage)
  // Raising `opened` along with the id is what counts as opening an estimate.
  const open = (id: string | null) => Object.assign(state, { id, opened: state.opened + 1 })
  const unread = line('canvas', { quantity: 0 })
  // Gives undefined when there is no target, so expecting false also demands one: a quantity of 0
  // makes the total 0 × 50 000 = 0, which is reported instead.
  const isMarked = () => findFirstIncompleteTarget()?.message.includes('Это не число.')
  Object.assign(openDraft(), room({ items: [unread] }))
  open(null)
  noteTyped(quantityOf(unread), field, 'Это не число.')
  // The id changes without raising `opened`, as the same estimate stays open while it gets its
  // first id.
  state.id = 'first'
  keepUnread() // The estimate is stored by now, and has its id.
  open('second')
  expect(isMarked()).toBe(false)
  noteTyped(quantityOf(unread), field, 'Это не число.')
  // Both estimates hold a line with the id "canvas", so each fault must come back under its own
  // estimate. Mending it there also has to clear what was stored.
  for (const id of ['first', 'second']) {
    open(id)
    expect(isMarked()).toBe(true)
    noteTyped(quantityOf(unread), field, null)
  }
  expect(storedKeys(storage)).toEqual([])
})

test('a number that could not be read is none in a copy of its room either', () => {
  const source = openDraft().rooms[0] as EstimateRoom
  const copy = cloneRoomWithoutAttachments(source, (kind) => `new ${kind}`)
  noteTyped(quantityOf(canvas), field, 'Это не число.')
  // Carries the fault over to the places of the copy; the source then leaves the draft, so the
  // message can come from the copy alone.
  copyTyped(source, copy)
  openDraft().rooms = [copy]
  expect(findFirstIncompleteTarget()?.message).toContain('Это не число.')
})
