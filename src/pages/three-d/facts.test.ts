/*
 * Checks that roubles are the default and lose their fraction, while dollars keep their cents.
 */
import { expect, test } from 'vitest'
import { formatPrice } from './facts.ts'

test.each([
  [1450.4, undefined, '1 450 ₽'],
  [12.5, 'USD', '12,50 $'],
  [4_850_000, 'UZS', '4 850 000 UZS'],
])('a lamp of %d in %s costs %s', (price, currency, text) =>
  expect(formatPrice(price, currency).replaceAll('\u00A0', ' ')).toBe(text),
)
