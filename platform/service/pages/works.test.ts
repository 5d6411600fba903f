/*
 * Renders one estimate line through worksToDo and checks that a unit beginning with a digit gets a
 * multiplication sign after the quantity, and other units none.
 */
import { expect, test } from 'vitest'
import { lineWith } from '../../../src/core/estimate-model/sample.ts'
import { worksToDo } from './works.ts'

test.each([
  ['шт.', '2 шт.'],
  ['100 м', '2 × 100 м'], // "2 100 м" would be two kilometres.
])('two of "%s" are written "%s"', (unit, written) => {
  const line = { id: 'line', priceItemId: null, notes: '', ...lineWith({}) }
  const works = worksToDo([{ ...line, unit, quantity: 2, quantitySource: 'manual' }])
  expect(String(works).replaceAll('\u00A0', ' ')).toContain(`<span>${written}</span>`)
})
