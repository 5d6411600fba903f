/*
 * Pins down how typed prices and quantities become numbers, and how a line's quantity follows the
 * measured room. The rooms and price entries are built once and shared, so the tests only read
 * them. The global state is shared too: the draft is set before the first test, and the currency
 * changed midway stays changed until the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { QuantitySource } from '../../../../core/estimate-calculation/types.ts'
import type { EstimateItem } from '../../../../core/estimate-model/types.ts'
import { emptyDraft } from '../../facts.ts'
import { formatQtyForInput } from '../../numbers/lengths.ts'
import { state } from '../../state.ts'
import { rectangle, roomOf } from '../sample-room.ts'
import { updateRoomLinkedQuantities } from '../shape/changed-shape.ts'
import { revalidateMeasurement } from '../shape/verdicts.ts'
import { applyLinkedQuantity, typedPriceKopecks, typedQuantity } from './item-row.ts'
import { newItem } from './items.ts'

beforeAll(() => {
  state.draft = emptyDraft()
})
afterAll(() => void Object.assign(state, { draft: null, companyCurrency: 'RUB' }))

/**
 * Null means no price, while 0 is a real price. 1.005 * 100 is slightly below 100.5 in floating
 * point, so plain rounding would give 100 instead of 101.
 */
const prices: [typed: string, kopecks: number | null][] = [
  ['', null], // not known yet
  ['  ', null],
  ['0', 0], // free of charge
  ['1,005', 101],
  ['-5', -500], // refused by the save, not by the field
  ['1 000', null],
  ['сто', null],
]
test.each(prices)('"%s" as a price is %s kopecks', (typed, kopecks) => {
  expect(typedPriceKopecks(typed)).toBe(kopecks)
})

/**
 * Unlike a price, a quantity is never null here: unreadable text and negatives give 0, and the top
 * is 1,000,000. Spaces between thousands are accepted, no-break ones too.
 */
const quantities: [typed: string, quantity: number][] = [
  ['1,5', 1.5],
  ['1 000', 1000],
  ['1\u00A0000,5', 1000.5],
  ['-3', 0],
  ['1000001', 1_000_000],
  ['1.2.3', 0],
  ['2 шт', 0],
  ['', 0],
]
test.each(quantities)('"%s" as a quantity is %s', (typed, quantity) => {
  expect(typedQuantity(typed)).toBe(quantity)
})

// 1.005 is stored slightly below its written value, so toFixed(2) would give 1.00.
test('a quantity is shown rounded as it is written, as on the printed estimate', () => {
  expect([0.145, 1.005, 8.325, 2.5, 3].map(formatQtyForInput)).toEqual([
    '0.15',
    '1.01',
    '8.33',
    '2.5',
    '3',
  ])
})

/**
 * Sides in millimetres: 5 × 4.1 = 20.5 m², and 2 × (5 + 4.1) = 18.2 m around.
 */
const kitchen = roomOf(rectangle(5000, 4100))
const broken = roomOf(rectangle(5000, 4100).slice(0, 1))
revalidateMeasurement(broken)
const sheet = { id: 'sheet', label: 'Полотно', unit: 'м²', unitPriceKopecks: 45_000 }
const bySheetArea = { ...sheet, quantitySource: 'area' as const }

test('a line from the price list starts with the quantity that its source gives', () => {
  const quantityOf = (...line: Parameters<typeof newItem>) => newItem(...line).quantity
  expect(quantityOf(kitchen, bySheetArea)).toBe(20.5)
  // The line starts at 0 and a broken contour leaves that untouched; the default of 1 is for
  // manual entries only.
  expect(quantityOf(broken, bySheetArea)).toBe(0)
  expect(quantityOf(kitchen, sheet)).toBe(1)
  expect(newItem(null, bySheetArea)).toMatchObject({ quantity: 1, quantitySource: 'manual' })
  expect(newItem(kitchen, null)).toMatchObject({
    label: '',
    unit: 'шт.',
    quantity: 0,
    unitPriceKopecks: null,
    priceItemId: null,
  })
})

test('a price in another currency is left for the employee to type', () => {
  expect(newItem(kitchen, sheet).unitPriceKopecks).toBe(45_000)
  // Stays set for the tests below, where newItem would leave this price null.
  state.companyCurrency = 'KZT'
  expect(newItem(kitchen, sheet).unitPriceKopecks).toBeNull()
})

test('a linked quantity follows the contour, and stays while the contour is broken', () => {
  // 7 matches no measurement of the kitchen, so an untouched quantity is recognisable.
  const line = { quantity: 7, quantitySource: 'perimeter' as QuantitySource } as EstimateItem
  applyLinkedQuantity(line, broken.measurement.calculated)
  expect(line.quantity).toBe(7)
  applyLinkedQuantity(line, kitchen.measurement.calculated)
  expect(line.quantity).toBe(18.2)
})

test('after a change of shape every linked quantity follows, the perimeter like the area', () => {
  const sources = ['area', 'perimeter', 'perimeter-ceil', 'corners', 'manual'] as const
  const lines = sources.map((quantitySource) => ({ quantitySource, quantity: 7 }) as EstimateItem)
  // The copy shares the kitchen's measurement but has its own items, which are changed in place.
  const room = { ...kitchen, items: lines }
  updateRoomLinkedQuantities(room, { children: [] } as unknown as HTMLElement)
  expect(lines.map(({ quantity }) => quantity)).toEqual([20.5, 18.2, 19, 4, 7])
})
