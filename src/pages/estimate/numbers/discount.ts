// A discount as it is typed and shown again, whether of one room or of the whole order.

import { kopecksToRubles, rublesToKopecks } from '../../../core/estimate-calculation/index.ts'
import type { EstimateDiscount } from '../../../core/estimate-calculation/types.ts'
import { plainNumber } from '../../../core/typed-number.ts'
import { currencyMark } from '../facts.ts'
import { parseDecimal } from './lengths.ts'

export type DiscountMode = 'none' | EstimateDiscount['type']

const TEXT = {
  amount: 'Сумма — это число, например 1500,50.',
  percent: 'Проценты — это число, например 7,5.',
}
const ROUBLES = ['руб.', 'руб', 'р.', 'р', '₽']

/** An impossible discount is not refused while it is typed: the calculation says what is wrong with it. */
export function typedDiscount(mode: DiscountMode, text: string): EstimateDiscount | null {
  if (mode === 'none') return null
  if (mode === 'percent') return { type: mode, percent: readPercent(text) ?? 0 }
  return { type: mode, kopecks: typedKopecks(text) }
}

/** A text that is no number counts as 0, and `faultOf` says what is wrong with it. */
export const typedKopecks = (text: string) => readKopecks(text) ?? 0

export function faultOf(mode: DiscountMode, text: string): string | null {
  if (mode === 'none') return null
  const value = mode === 'percent' ? readPercent(text) : readKopecks(text)
  return value === null ? TEXT[mode] : null
}

/** An empty field is a 0 that nobody has typed yet. */
const readPercent = (text: string) => (text.trim() ? parseDecimal(plainNumber(text, ['%'])) : 0)

function readKopecks(text: string): number | null {
  const mark = currencyMark()
  return rublesToKopecks(plainNumber(text, mark === '₽' ? ROUBLES : [mark]))
}

/** A discount of 0 was only chosen so far: its field stays empty. */
export function discountText(discount: EstimateDiscount | null): string {
  if (!discount) return ''
  return discount.type === 'percent' ? shownNumber(discount.percent) : rublesText(discount.kopecks)
}

export const rublesText = (kopecks: number) => shownNumber(kopecksToRubles(kopecks))

const shownNumber = (value: number) => (value ? String(value) : '')
