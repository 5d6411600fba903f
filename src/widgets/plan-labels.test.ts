import { expect, test } from 'vitest'
import { partLabels } from './plan-labels.ts'

const letter = (text: string, x: number, y: number) => ({ text, x, y, isFixed: true })
const length = (text: string, x: number, y: number) => ({ text, x, y, isFixed: false })

test('the length of a short wall steps out from under the letters of its ends', () => {
  const niche = [letter('B', 0, 0), letter('A', 0, 12), letter('C', 200, 0)]
  const [x, y] = partLabels([length('40', 0, 6), ...niche], 14)[0] ?? []
  expect([Math.sign(x ?? 0), y]).toEqual([-1, 0])
  expect(partLabels([length('400', 100, 6), ...niche], 14)).toEqual(Array(4).fill([0, 0]))
})
