/*
 * Tests the lens shift and its angle.
 */
import { expect, test } from 'vitest'
import { looksHigherBy, shiftUp, USUAL } from './lens.ts'

// 4.2 m gives 0.1 + 0.13 × 1.5 = 0.295; 6 m would give 0.529, but stops at 0.3.
test.each([
  [2.4, 0.1, 0],
  [2.7, 0.1, 0],
  [4.2, 0.295, 15],
  [6, 0.3, 15],
])('under a ceiling of %d m the picture shows %d more above', (ceiling, shift, degrees) => {
  expect(shiftUp(ceiling, USUAL)).toBeCloseTo(shift)
  expect((looksHigherBy(ceiling, USUAL) * 180) / Math.PI).toBeCloseTo(degrees, 0)
})
