/*
 * Checks how the text of a discount field becomes a discount, and when the field is marked. The
 * two go separate ways: an unreadable text still gives a discount of 0, while `faultOf` reports
 * it.
 */
import { expect, test } from 'vitest'
import type { EstimateDiscount } from '../../../core/estimate-calculation/types.ts'
import { faultOf, typedDiscount } from './discount.ts'

/**
 * Each row is the arguments of `typedDiscount` followed by its result. Amounts are in kopecks:
 * "1500,50" gives 150050.
 */
const discounts: [...Parameters<typeof typedDiscount>, EstimateDiscount | null][] = [
  ['amount', '1500,50', { type: 'amount', kopecks: 150_050 }],
  ['amount', '10 000', { type: 'amount', kopecks: 1_000_000 }],
  ['amount', '', { type: 'amount', kopecks: 0 }],
  ['amount', 'много', { type: 'amount', kopecks: 0 }],
  ['percent', '150', { type: 'percent', percent: 150 }], // the calculation refuses it
  ['percent', '7,5 %', { type: 'percent', percent: 7.5 }],
  ['amount', '5 000 ₽', { type: 'amount', kopecks: 500_000 }],
  ['amount', '5000р', { type: 'amount', kopecks: 500_000 }],
  ['none', '10', null],
]
test.each(discounts)('a discount of the type %s typed as "%s"', (type, text, discount) => {
  expect(typedDiscount(type, text)).toEqual(discount)
})

test('a text that is no number has its field marked; an empty one is still being typed', () => {
  expect(faultOf('amount', 'много')).toMatch(/это число/)
  expect(faultOf('amount', '5 000 %')).toMatch(/это число/)
  // Each mode strips its own marks only, so a rouble sign makes a percentage unreadable.
  expect(faultOf('percent', '10 ₽')).toMatch(/это число/)
  for (const text of ['', '10', '150']) expect(faultOf('percent', text)).toBeNull()
  // Without a discount the text is not read at all.
  expect(faultOf('none', 'много')).toBeNull()
})
