/*
 * Runs the control examples against the real modules, then against a calculation broken on
 * purpose, to show that the examples can fail and say why.
 */
import { expect, test } from 'vitest'
import * as contourMeasurementModule from './contour-measurement/index.ts'
import * as estimateCalculation from './estimate-calculation/index.ts'
import * as estimateModel from './estimate-model/index.ts'
import { runAllScenarios, scenarios } from './fixtures.ts'
import * as measurementPlan from './measurement-plan/index.ts'

const modules = { measurementPlan, estimateCalculation, estimateModel, contourMeasurementModule }

test('all seven control examples give the figures that are known beforehand', () => {
  const results = runAllScenarios(modules)
  expect(results.flatMap(({ fails }) => fails)).toEqual([])
  // Also pins the number of examples, which an empty list of failures would not reveal.
  expect(results.map(({ ok }) => ok)).toEqual(Array(7).fill(true))
})

test('a wrong calculation shows which figure differs, a refusal shows its reason', () => {
  const brokenCalculation = {
    ...estimateCalculation,
    // The first example then costs 1 × 100 000 kopecks instead of 12 × 100 000, while its area and
    // perimeter still pass.
    deriveLinkedQuantity: () => 1,
    // Refuses only the last example, the one with three lines.
    estimateAmountLimitError: (items: readonly unknown[]) =>
      items.length === 3 ? 'Нельзя.' : null,
  }
  const results = runAllScenarios({ ...modules, estimateCalculation: brokenCalculation })
  expect(results[0]).toEqual({
    name: scenarios[0]?.name,
    ok: false,
    fails: [
      'quantity = 1, ожидалось 12 м²',
      'subtotalKopecks = 100000, ожидалось 1 200 000 (12м²×1000₽)',
      'totalKopecks = 100000, ожидалось 1 200 000',
    ],
  })
  // The three lines are one in the kitchen and two on the balcony, so lines of a room that is left
  // out are passed on as well.
  expect(results[6]?.fails).toEqual(['normaliseEstimate вернул ошибку: Нельзя.'])
})
