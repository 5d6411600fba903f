// A discount as it is typed and shown again, whether of one room or of the whole order.

import { kopecksToRubles, rublesToKopecks } from '../../core/estimate-calculation/index.ts'
import type { EstimateDiscount } from '../../core/estimate-calculation/types.ts'
import { parseDecimal } from './lengths.ts'

export type DiscountMode = 'none' | EstimateDiscount['type']

/** Never refused while it is typed; the calculation says what is wrong with it. */
export function typedDiscount(mode: DiscountMode, text: string): EstimateDiscount | null {
  if (mode === 'none') return null
  if (mode === 'percent') return { type: mode, percent: parseDecimal(text) ?? 0 }
  return { type: mode, kopecks: typedKopecks(text) }
}

/** People group digits: "10 000" is ten thousand. What is no number at all counts as nothing. */
export const typedKopecks = (text: string) =>
  rublesToKopecks(text.replace(/(?<=\d)\s+(?=\d)/g, '')) ?? 0

/** A discount of 0 is one that was only chosen so far. */
export function discountText(discount: EstimateDiscount | null): string {
  if (!discount) return ''
  return discount.type === 'percent' ? plainNumber(discount.percent) : rublesText(discount.kopecks)
}

export const rublesText = (kopecks: number) => plainNumber(kopecksToRubles(kopecks))

const plainNumber = (value: number) => (value ? String(value) : '')
