/*
 * Runs each row as a test of its own through `readPriceKopecks`, in roubles unless the row names a
 * currency.
 */
import { expect, test } from 'vitest'
import { readPriceKopecks } from './price-list.ts'

/**
 * `null` marks an empty text, `undefined` a refused one; 10000000 still passes, one kopeck more
 * doesn't.
 */
const cases: [typed: string, kopecks: number | null | undefined, currency?: string][] = [
  ['711,55', 71_155],
  ['711.5', 71_150],
  ['1 500', 150_000],
  ['1 500,5 ₽', 150_050],
  ['12 000 UZS', 1_200_000, 'UZS'],
  ['700 ₽', undefined, 'KZT'], // another company's money
  ['0', 0],
  ['', null],
  ['10000000', 1_000_000_000],
  ['10000000,01', undefined],
  ['711,555', undefined],
  ['1,500.50', undefined],
  ['-5', undefined],
]
for (const [typed, kopecks, currency = 'RUB'] of cases)
  test(`"${typed}" typed as a price in ${currency}`, () =>
    expect(readPriceKopecks(typed, currency)).toBe(kopecks))
