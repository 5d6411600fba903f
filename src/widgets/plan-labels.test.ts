/*
 * Checks where `partLabels` puts the middles of labels on plans small enough to work out by hand.
 * A label is either a letter with a fixed list of places or a length with a line. The answers come
 * back in the order of the labels given, whatever order they are placed in, so each test picks its
 * own by position.
 */
import { expect, test } from 'vitest'
import { partLabels } from './plan-labels.ts'

const SIZE = 14
const at = (xMm: number, yMm: number) => ({ xMm, yMm })
const letter = (...places: ReturnType<typeof at>[]) => ({ halfWidth: 5, places })
const length = (from: ReturnType<typeof at>, to: ReturnType<typeof at>) => ({
  halfWidth: 8,
  line: { from, to },
})

test('the length of a short wall steps out from under the letters of its ends', () => {
  const ends = [letter(at(100, 92)), letter(at(100, 104))]
  const [, , short] = partLabels([...ends, length(at(100, 100), at(100, 112))], SIZE)
  expect(short?.xMm).not.toBe(100)
  const [, , long] = partLabels([...ends, length(at(100, 100), at(100, 300))], SIZE)
  expect(long).toEqual(at(100, 200))
})

const dots = [90, 100].map((y) => ({ middle: at(100, y), halfWidth: 2, halfHeight: 2 }))

test('beside a shallow niche each letter stands clear of the other corner, and each length of both', () => {
  // The second letter's first place, at 92, lies on the dot at 90, so it falls back to 114.
  const letters = [letter(at(100, 82)), letter(at(100, 92), at(100, 114))]
  const depth = length(at(100, 90), at(100, 100))
  const [upper, lower, beside] = partLabels([...letters, depth], SIZE, { dots })
  expect([upper, lower]).toEqual([at(100, 82), at(100, 114)])
  expect(Math.abs((beside?.xMm ?? 0) - 100)).toBeGreaterThan(2 + 8)
})

test('a length that steps aside does not lie on another wall, as if it were of that one', () => {
  const neighbours = [length(at(0, 100), at(100, 100)), length(at(100, 90), at(200, 90))]
  const depth = length(at(100, 90), at(100, 100))
  const [place] = partLabels([depth, ...neighbours], SIZE, { dots })
  const [x, y] = [place?.xMm ?? 0, place?.yMm ?? 0]
  expect(Math.abs(y - (x < 100 ? 100 : 90))).toBeGreaterThan(5)
})
