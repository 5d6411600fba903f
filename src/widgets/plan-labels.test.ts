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

test('beside a shallow niche each letter stands clear of the other corner, and each length of both', () => {
  const around: [number, number][] = [[0, 20]]
  const corner = (text: string, y: number) => ({
    ...letter(text, 0, y - 6),
    isFixed: false,
    around,
  })
  const dots = [0, 10].map((y) => ({ x: 0, y, reach: 2 }))
  const [upper, lower, depth] = partLabels(
    [corner('C', 0), corner('B', 10), length('25', 0, 5)],
    14,
    dots,
  )
  expect([upper, lower]).toEqual([[0, 0], around[0]])
  expect(depth?.[0]).not.toBe(0)
})
