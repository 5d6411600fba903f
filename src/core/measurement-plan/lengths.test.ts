/*
 * Feeds tables of typed and stored lengths through the parsers and formatters. Parsing gives
 * metres or null, formatting starts from millimetres, and the last test joins typing to storing.
 */
import { expect, test } from 'vitest'
import {
  formatLengthInput,
  formatLengthLabel,
  metersToMm,
  parseLengthInput,
  parseLengthMeters,
} from './lengths.ts'
import type { LengthUnit } from './types.ts'

/**
 * The expected value is in metres. Input is rounded to five decimals after the check for a
 * positive number, so 0,000004 gives 0 while 0,0 gives null.
 */
const typed: [raw: unknown, unit: LengthUnit, meters: number | null][] = [
  ['3,25', 'm', 3.25],
  ['3.25', 'm', 3.25],
  ['325', 'cm', 3.25],
  ['168 см', 'm', 1.68], // a written unit wins
  ['168см.', 'm', 1.68],
  ['1680 мм', 'cm', 1.68],
  ['1,68М', 'cm', 1.68],
  ['168 CM', 'm', 1.68],
  ['1\u00a0680 мм', 'm', 1.68], // blanks group digits
  [' 1 680 ', 'cm', 16.8],
  ['1, 5', 'm', 1.5],
  ['0,000004', 'm', 0],
  [168.5, 'cm', 1.685],
  ['0,0', 'm', null],
  ['-5', 'm', null],
  ['.5', 'm', null],
  ['5,', 'm', null],
  ['1,2,3', 'm', null],
  ['5 km', 'm', null],
  ['см 5', 'm', null],
  ['1e3', 'm', null],
  ['  ', 'm', null],
  ['9'.repeat(400), 'm', null], // no number at all once it is read
  [Number.POSITIVE_INFINITY, 'm', null],
  [0, 'm', null],
  [null, 'm', null],
  [true, 'm', null],
]
test.each(typed)('"%s" typed in %s', (raw, unit, meters) => {
  expect(parseLengthInput(raw, unit)).toBe(meters)
})

test('metres without a unit word', () => {
  // Unlike the parser above, this one refuses a unit word and blanks between digits. Plain numbers
  // pass as metres if they are positive.
  const answers = ['3,25', ' 2.5 ', '3,25 м', '1 680', '0', 4, -1].map(parseLengthMeters)
  expect(answers).toEqual([3.25, 2.5, null, null, null, 4, null])
})

/**
 * Inputs round to whole millimetres first, metre labels do not: 984.6 becomes 985 and 0,985 in the
 * field, but 0.9846 and so 0.98 on the label.
 */
const shown: [mm: number, inputCm: string, inputM: string, labelCm: string, labelM: string][] = [
  [1680, '168', '1,68', '168', '1.68 м'],
  [1685, '168,5', '1,685', '168,5', '1.69 м'],
  [984.6, '98,5', '0,985', '98,5', '0.98 м'],
  [1005, '100,5', '1,005', '100,5', '1.00 м'], // the double lies just below the half
  [125, '12,5', '0,125', '12,5', '0.13 м'],
  [2000, '200', '2', '200', '2.00 м'],
  [Number.NaN, '', '', '', ''],
]
// The rest parameter gathers the four expected texts, so the calls must keep the order of the
// table's columns.
test.each(shown)('%d mm is shown', (mm, ...texts) => {
  expect([
    formatLengthInput(mm, 'cm'),
    formatLengthInput(mm),
    formatLengthLabel(mm, 'cm'),
    formatLengthLabel(mm),
  ]).toEqual(texts)
})

test('typed centimetres become whole millimetres', () => {
  expect(metersToMm(parseLengthInput('168,5', 'cm') ?? 0)).toBe(1685)
})
