/*
 * Pins down how the plan geometry behaves at its tolerances, where splitting, clean-up, wall cuts
 * and the inside test could tip either way. The cases share a unit square, listed so that its
 * orientation is 1, and a wall 4 m long.
 */
import { expect, test } from 'vitest'
import { dedupe, splitByConvex } from './cutting.ts'
import { crossingParams, insideConvex, uniqueSorted } from './polygons.ts'
import type { PlanPoint } from './types.ts'

const at = (x: number, z: number): PlanPoint => ({ x, z })
const SQUARE = [at(0, 0), at(1, 0), at(1, 1), at(0, 1)]

test('a zone that covers a polygon takes all of it, one beside it nothing', () => {
  // Scaled to run from -1 to 2 both ways, so the unit square lies wholly within it.
  const covering = { boundary: SQUARE.map(({ x, z }) => at(3 * x - 1, 3 * z - 1)), orientation: 1 }
  const apart = { boundary: SQUARE.map(({ x, z }) => at(x + 5, z)), orientation: 1 }
  expect(splitByConvex(SQUARE, covering)).toEqual({ outside: [], inside: SQUARE })
  expect(splitByConvex(SQUARE, apart)).toEqual({ outside: [SQUARE], inside: null })
})

test('needless points go: repeats, straight runs and spikes', () => {
  const [a, b, c, d] = SQUARE as [PlanPoint, PlanPoint, PlanPoint, PlanPoint]
  // The closing `a` repeats the first point, so the comparison has to go round the end of the list
  // as well.
  expect(dedupe([a, a, at(0.5, 0), b, at(3, 0), b, c, at(0.7, 1), at(0.2, 1), d, a])).toEqual(
    SQUARE,
  )
  // Clipping leaves the two sides of a spike a rounding error apart.
  expect(dedupe([a, b, at(3, -1), at(1, 5e-10), c, d])).toEqual(SQUARE)
})

test('a wall is cut where a level touches it, but not at its own ends', () => {
  const [from, to] = [at(0, 0), at(4, 0)]
  expect(crossingParams(from, to, at(4, 0), at(4, 2))).toEqual([])
  // One metre along a wall of four is the share 0.25.
  expect(crossingParams(from, to, at(1, 0), at(1, 2))).toEqual([0.25])
  expect(crossingParams(from, to, at(2, -1), at(2, 1))).toEqual([0.5])
  expect(uniqueSorted([0.5, 0.30000005, 0.3])).toEqual([0, 0.3, 0.5, 1])
  // The cut lies within `EPS` of 1 and swallows it; the last value is then put back as exactly 1.
  expect(uniqueSorted([0.99999995])).toEqual([0, 1])
})

test('the tolerance lets a point slightly outside pass', () => {
  // The edge has length 1, so the cross product equals the distance: -1e-7 is above the limit of
  // -1e-6, and -1e-5 below it.
  expect(insideConvex(at(0.5, -1e-7), SQUARE, 1, -1e-6)).toBe(true)
  expect(insideConvex(at(0.5, -1e-5), SQUARE, 1, -1e-6)).toBe(false)
})
