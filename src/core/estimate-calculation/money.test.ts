/*
 * Checks the rounding, reading and writing of money against written answers. Tables pair an input
 * with its expected output, and the product routine is also compared with a BigInt calculation
 * over 3000 repeatable inputs. Rounding a quantity and reading roubles both go through that
 * routine, so an error there can show in several groups at once.
 */
import { describe, expect, test } from 'vitest'
import {
  catalogPriceForCurrency,
  ESTIMATE_CURRENCIES,
  estimateCurrencyLabel,
  formatMoney,
  formatQuantity,
  formatRubles,
  multiplyRounded,
  roundQuantity,
  rublesToKopecks,
  validEstimateCurrency,
} from './index.ts'

describe('a product is rounded half up on the written number', () => {
  // Rows with many digits, such as 1e21, leave the short path and need BigInt. The rows with a
  // negative or fractional factor take the plain Math.round branch, where -4.5 gives -4.
  const cases: [decimal: number, integer: number, shift: number, result: number][] = [
    [0.145, 100, 0, 15], // the machine's product is 14.499999999999998
    [1.005, 100, 0, 101],
    [2.5, 333, 0, 833],
    [12.5, 999, 2, 125],
    [10, 2_000_000, 2, 200_000],
    [33.333, 1000, 2, 333],
    [0.000_000_5, 1_000_000, 0, 1],
    [0.000_000_499_999_999_9, 1_000_000, 0, 0],
    [5e-324, 1_000_000_000, 0, 0],
    [999_999.999_999_999_9, 1_000_000_000, 0, 999_999_999_999_999.9],
    [1e21, 3, 0, 3e21],
    [-4.5, 1, 0, -4], // an unsaved negative price follows the machine's product
    [4.5, -1, 0, -4],
    [2, 0.25, 0, 1],
  ]
  test.each(cases)('%d × %d / 10^%d', (decimal, integer, shift, result) => {
    // The expected value is rounded too, so that the row written as 999_999_999_999_999.9 stands
    // for 1e15.
    expect(multiplyRounded(decimal, integer, shift)).toBe(Math.round(result))
  })

  test('and never depends on the size of the number', () => {
    // Digits and places chosen first, so the exact answer is known without any floating point.
    let seed = 7
    const next = (limit: number) => {
      // A fixed seed repeats the same inputs on every run. The product stays below 2^53, so the
      // generator itself loses no digits.
      seed = (seed * 48_271) % 2_147_483_647
      return seed % limit
    }
    for (let round = 0; round < 3000; round += 1) {
      const places = next(9)
      // At most 15 digits result, so the parsed number prints back as the same decimal. The
      // factors of five make exact halves far more frequent.
      const digits = BigInt(next(2_000_000_000)) * 5n ** BigInt(next(8))
      const price = next(next(2) ? 1_000_000_001 : 100_000)
      const shift = next(3)
      const decimal = Number(`${digits}e-${places}`)
      const divisor = 10n ** BigInt(places + shift)
      // Adding half the divisor before truncation rounds a half up: 2.5 × 333 gives (16650 + 10) /
      // 20 = 833.
      const exact = (2n * digits * BigInt(price) + divisor) / (2n * divisor)
      expect(multiplyRounded(decimal, price, shift), `${decimal} × ${price}`).toBe(Number(exact))
    }
  })
})

test('quantities keep hundredths', () => {
  const rounded = [1.005, 1.015, 8.325, 20.155, 0.1 + 0.2].map(roundQuantity)
  expect(rounded).toEqual([1.01, 1.02, 8.33, 20.16, 0.3])
})

// 2.545 becomes 2.55 and then 2.6; rounding it once would give 2.5.
test.each([
  [2.55, 1, '2.6'], // the machine's number lies below 2.55
  [2.545, 1, '2.6'],
  [18.8, 2, '18.80'],
] as const)('%d m² with %d decimals: %s', (area, decimals, text) =>
  expect(formatQuantity(area, decimals)).toBe(text),
)

// Only the first comma becomes a point, so "1,000.50" turns into "1.000.50" and is not a number.
// 1e308 is finite, but its kopecks overflow to Infinity and give null.
test.each<[typed: string | number, kopecks: number | null]>([
  ['12,5', 1250],
  [' 12.345 ', 1235],
  ['', 0],
  ['1 000', null],
  ['1,000.50', null],
  ['abc', null],
  ['Infinity', null],
  [1e308, null],
  [-12.345, -1234],
  [-0.125, -12],
])('"%s" roubles in kopecks', (typed, kopecks) => {
  expect(rublesToKopecks(typed)).toBe(kopecks)
})

// The last row is past the safe integers, where ordinary number text would switch to an exponent.
test.each([
  [0, '0'],
  [5, '0,05'],
  [100, '1'],
  [1_250_000, '12\u00A0500'],
  [1_250_050, '12\u00A0500,50'],
  [1_234_567_890_12, '1\u00A0234\u00A0567\u00A0890,12'],
  [-150, '\u22121,50'],
  [Number.NaN, '—'],
  [100 * 2 ** 70, '1\u00A0180\u00A0591\u00A0620\u00A0717\u00A0411\u00A0303\u00A0424'],
])('%d kopecks are shown as "%s"', (kopecks, text) => {
  expect(formatMoney(kopecks)).toBe(text)
})

test('the machine form has two decimals and no groups', () => {
  expect([1_250_000, -5].map(formatRubles)).toEqual(['12500.00', '-0.05'])
})

test('a currency is one of the listed codes, written exactly', () => {
  expect(ESTIMATE_CURRENCIES).toHaveLength(12)
  expect(['RUB', 'rub', '', null].map(validEstimateCurrency)).toEqual([true, false, false, false])
  // BYN has no sign and shows its code, while an unlisted value falls back to the rouble sign.
  const labels = ['RUB', 'USD', 'EUR', 'KZT', 'BYN', 'rub', undefined].map(estimateCurrencyLabel)
  expect(labels).toEqual(['₽', '$', '€', '₸', 'BYN', '₽', '₽'])
})

test('a catalogue price counts only in its own currency', () => {
  const item = { unitPriceKopecks: 500 }
  expect(catalogPriceForCurrency(item)).toBe(500)
  expect(catalogPriceForCurrency(item, 'KZT')).toBeNull()
  // Matching currencies without a price still give null, not undefined.
  expect(catalogPriceForCurrency({}, 'KZT', 'KZT')).toBeNull()
})
