/*
 * Follows an estimate from a single line to the client's remaining debt: line totals, quantities
 * taken from a room's figures, discounts, whole orders, the limit and the advance. Small tables
 * fix the boundaries of each step, and the order tests then check how the steps combine. Refusals
 * are compared by their full text, so rewording a message in the code means changing it here as
 * well.
 */
import { expect, test } from 'vitest'
import {
  computeDiscountKopecks,
  computeEstimateTotals,
  computeLineTotalKopecks,
  computeRemainder,
  deriveLinkedQuantity,
  estimateAmountLimitError,
  MAX_ESTIMATE_KOPECKS,
} from './index.ts'
import type { EstimateDiscount } from './types.ts'

// A price of zero gives a total of zero, while an unknown price gives null, so a free line stays
// distinct from an unpriced one.
test.each<[quantity: number, price: number | null, total: number | null]>([
  [1.005, 100, 101],
  [3.08, 50_000, 154_000],
  [0, 500, 0],
  [5, 0, 0],
  [5, null, null],
  [-1, 100, null],
  [Number.NaN, 100, null],
  [1, Number.POSITIVE_INFINITY, null],
])('%d at %s kopecks', (quantity, unitPriceKopecks, total) => {
  expect(computeLineTotalKopecks({ quantity, unitPriceKopecks })).toBe(total)
})

const figures = { areaMm2: 12_000_000, perimeterMm: 14_000, arcLengthMm: 0, cornerCount: 4 }

// The 'constructor' row proves that a name inherited by every object is not taken for a rule. For
// rounding up, 1 mm is forgiven: 20,001 mm gives 20, but 20,001.5 mm leaves 20.0005 m and gives
// 21. A missing corner count yields undefined, so the line keeps its quantity, whereas a
// fractional cutout count yields 0.
test.each<[source: string, changed: object | null, quantity: number | undefined]>([
  ['manual', {}, undefined],
  ['constructor', {}, undefined],
  ['area', null, undefined], // an invalid contour leaves the quantity that was there
  ['area', {}, 12],
  ['area', { areaMm2: 1_005_000 }, 1.01],
  ['perimeter', {}, 14],
  ['perimeter-ceil', { perimeterMm: 20_001 }, 20],
  ['perimeter-ceil', { perimeterMm: 20_001.5 }, 21],
  ['arcs', { arcLengthMm: 3079.37 }, 3.08],
  ['arcs', { arcLengthMm: undefined }, 0],
  ['corners', {}, 4],
  ['corners', { cornerCount: undefined }, undefined],
  ['cutouts', {}, 0],
  ['cutouts', { cutoutPerimeterMm: 628.32 }, 0.63],
  ['cutouts-count', { cutoutCount: 2 }, 2],
  ['cutouts-count', { cutoutCount: 1.5 }, 0],
])('quantity by %s of %o', (quantitySource, changed, quantity) => {
  // Null passes through as "no figures", while an empty object leaves the base figures as they
  // are. An explicit undefined overwrites its field, which imitates a stored record without it.
  const calculated = changed && { ...figures, ...changed }
  expect(deriveLinkedQuantity({ quantitySource, calculated })).toBe(quantity)
})

// The discounts are typed as unknown so that shapes outside the union can be tried. A discount
// equal to the base, 999, is accepted, and 12.5% of 999 is 124.875, rounded to 125.
test.each<[discount: unknown, kopecks: number, error: string | null]>([
  [null, 0, null],
  [{ type: null, kopecks: 5 }, 0, null],
  [{ type: 'amount', kopecks: 999 }, 999, null],
  [{ type: 'amount', kopecks: 1000 }, 0, 'Скидка не может быть больше подытога.'],
  [{ type: 'amount', kopecks: 1.5 }, 0, 'Скидка в рублях должна быть неотрицательным числом.'],
  [{ type: 'percent', percent: 12.5 }, 125, null],
  [{ type: 'percent', percent: 100.5 }, 0, 'Скидка в процентах должна быть от 0 до 100.'],
  [{ type: 'both' }, 0, 'Скидка задаётся либо в рублях, либо в процентах, не одновременно.'],
])('discount %o on 999 kopecks', (discount, discountKopecks, discountError) => {
  const result = computeDiscountKopecks(999, discount as EstimateDiscount)
  expect(result).toEqual({ discountKopecks, discountError })
})

const line = (id: string, roomId: string | null, quantity: number, price: number | null) => ({
  id,
  roomId,
  quantity,
  unitPriceKopecks: price,
})

test('room discounts come off first, and an excluded room only shows its own figures', () => {
  // The balcony is excluded and carries both an unpriced lamp and a discount one kopeck above its
  // subtotal, so the test shows that neither affects the order.
  const totals = computeEstimateTotals({
    items: [
      line('sheet', 'kitchen', 12, 100_000),
      line('balcony sheet', 'balcony', 4, 100_000),
      line('lamp', 'balcony', 2, null),
      line('delivery', null, 1, 50_000),
    ],
    discount: { type: 'percent', percent: 10 },
    rooms: [
      { id: 'kitchen', discount: { type: 'amount', kopecks: 200_000 } },
      {
        id: 'balcony',
        includeInEstimate: false,
        discount: { type: 'amount', kopecks: 400_001 },
      },
    ],
  })
  // Counted lines give 1,200,000 + 50,000 = 1,250,000. The kitchen's 200,000 leaves 1,050,000, of
  // which 10% is 105,000, so 945,000 remains. Taking the percentage from the full subtotal would
  // give 125,000 instead.
  expect(totals).toMatchObject({
    subtotalKopecks: 1_250_000,
    roomsDiscountKopecks: 200_000,
    discountKopecks: 105_000,
    totalKopecks: 945_000,
    isComplete: true,
    missingPriceCount: 0,
  })
  expect(totals.lineResults[0]).toEqual({
    id: 'sheet',
    totalKopecks: 1_200_000,
    priceMissing: false,
  })
  expect(totals.lineResults[2]).toEqual({
    id: 'lamp',
    totalKopecks: null,
    priceMissing: true,
    excluded: true,
  })
  // The refused discount is recorded as zero with its reason, so the room's total equals its
  // subtotal.
  expect(totals.roomResults[1]).toEqual({
    id: 'balcony',
    includeInEstimate: false,
    subtotalKopecks: 400_000,
    discountKopecks: 0,
    discountError: 'Скидка на помещение не может быть больше суммы помещения.',
    totalKopecks: 400_000,
  })
})

test('a missing price or a refused discount of a counted room leaves the totals incomplete', () => {
  // The hall is not listed among the rooms, yet its line counts: a line is left out only when its
  // room is listed as excluded.
  const unpriced = computeEstimateTotals({ items: [line('lamp', 'hall', 1, null)] })
  expect(unpriced).toMatchObject({ isComplete: false, missingPriceCount: 1, totalKopecks: 0 })
  const refused = computeEstimateTotals({
    items: [line('lamp', 'hall', 1, 100)],
    rooms: [{ id: 'hall', discount: { type: 'amount', kopecks: 101 } }],
  })
  // The total still holds a usable figure, 100, so a caller has to read isComplete to learn that
  // it is not final.
  expect(refused).toMatchObject({ isComplete: false, totalKopecks: 100 })
})

test('the sum of the lines has a limit', () => {
  // The first line reaches the limit exactly, which is allowed, and the unpriced one adds nothing.
  // One more kopeck is then enough for the error.
  const lines = [
    { quantity: 1_000_000, unitPriceKopecks: MAX_ESTIMATE_KOPECKS / 1_000_000 },
    { quantity: 1_000_000, unitPriceKopecks: null },
  ]
  expect(estimateAmountLimitError(lines)).toBeNull()
  expect(estimateAmountLimitError([...lines, { quantity: 1, unitPriceKopecks: 1 }])).toBe(
    'Сумма строк сметы больше 100 млрд ₽ — проверьте количество и цены.',
  )
})

// An advance equal to the total leaves zero, which is a valid remainder; null is kept for refused
// advances.
test.each<[advance: number, remainder: number | null, error: string | null]>([
  [2_000_000, 0, null],
  [2_500_000, null, 'Аванс больше итоговой суммы — исправьте аванс или смету.'],
  [0.5, null, 'Аванс должен быть неотрицательным целым числом копеек.'],
  [-1, null, 'Аванс должен быть неотрицательным целым числом копеек.'],
])('advance of %d on 2 000 000', (advanceKopecks, remainderKopecks, error) => {
  const remainder = computeRemainder({ totalKopecks: 2_000_000, advanceKopecks })
  expect(remainder).toEqual({ remainderKopecks, error })
})
