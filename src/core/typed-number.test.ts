import { expect, test } from 'vitest'
import { plainNumber } from './typed-number.ts'

const ROUBLES = ['руб.', 'р', '₽']

const numbers: [typed: string, digits: string][] = [
  [' 1 680 ', '1680'],
  ['1\u00A0000\u202F000,50', '1000000,50'], // as this program and others write them
  ['1, 5', '1,5'],
  ['7,', '7'],
  ['5 000 ₽', '5000'],
  ['5000Р', '5000'],
  ['5000 руб.', '5000'],
  // These texts are no numbers, and become none.
  ['2 шт', '2 шт'],
  ['10%', '10%'],
  ['₽ 500', '₽500'],
  ['1,5,', '1,5,'],
]
test.each(numbers)('"%s" typed in a field for roubles reads "%s"', (typed, digits) => {
  expect(plainNumber(typed, ROUBLES)).toBe(digits)
})
