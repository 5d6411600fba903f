/*
 * Checks the plan geometry of furniture and light lines, in metres on the x and z axes, with items
 * given by their centre, size and turn in degrees. An L-shaped room tries what a rectangle cannot
 * show: the notch and the inner corner. Most cases sit on a limit or a millimetre past it, because
 * touching a wall is allowed and touching another item is no overlap. The last test covers which
 * items count for the ceiling.
 */
import { describe, expect, test } from 'vitest'
import {
  itemCorners,
  itemFitsPolygon,
  lightLineEndpoints,
  lightLineFootprint,
  pointInOrNearItem,
  pointInPolygon,
  rotatedRectanglesOverlap,
} from './plan-items.ts'
import { affectsCeilingPlan, itemReachesCeiling } from './room-rules.ts'

/**
 * Four by four, less the quarter beyond x = 2 and z = 2; the inner corner is at (2, 2).
 */
const lShape = [
  { x: 0, z: 0 },
  { x: 4, z: 0 },
  { x: 4, z: 2 },
  { x: 2, z: 2 },
  { x: 2, z: 4 },
  { x: 0, z: 4 },
]
/**
 * Given by its centre, so it covers 0 to 2 on both axes.
 */
const square = { x: 1, z: 1, width: 2, depth: 2 }

test('corners of a turned item follow the turn of the scene', () => {
  const corners = itemCorners({ x: 0, z: 0, width: 2, depth: 1, rotationY: 90 })
  const expected = [
    [-0.5, 1],
    [-0.5, -1],
    [0.5, -1],
    [0.5, 1],
  ]
  // Corners are compared by index, so their order counts too. The comparison is approximate
  // because the cosine of 90° does not come out as exactly 0.
  corners.forEach(({ x, z }, index) => {
    expect(x).toBeCloseTo(expected[index]?.[0] ?? Number.NaN, 9)
    expect(z).toBeCloseTo(expected[index]?.[1] ?? Number.NaN, 9)
  })
})

describe('a point in the room', () => {
  const cases: [where: string, x: number, z: number, isInside: boolean][] = [
    ['at a corner', 4, 2, true],
    ['on a wall', 2, 3, true],
    ['a millimetre outside a wall', 2.001, 3, false],
    ['level with two corners', 1, 2, true],
    ['in the notch', 3, 3, false],
  ]
  test.each(cases)('%s', (_where, x, z, isInside) =>
    expect(pointInPolygon({ x, z }, lShape)).toBe(isInside),
  )
})

describe('an item in the room', () => {
  test('fits along a wall', () => {
    expect(itemFitsPolygon({ x: 1, z: 0.3, width: 2, depth: 0.6 }, lShape)).toBe(true)
  })
  test('does not cut across the inner corner, though its own corners are inside', () => {
    // Centred on the inner corner, with its ends near (3.13, 0.87) and (0.87, 3.13). Both lie in
    // the arms of the L while the middle sticks into the notch, so testing corners alone would let
    // it through.
    const shelf = { x: 2, z: 2, width: 3.2, depth: 0.1, rotationY: 45 }
    expect(itemCorners(shelf).every((corner) => pointInPolygon(corner, lShape))).toBe(true)
    expect(itemFitsPolygon(shelf, lShape)).toBe(false)
  })
})

describe('two items', () => {
  const cases: [how: string, other: Parameters<typeof itemCorners>[0], overlap: boolean][] = [
    ['share a side', { ...square, x: 3 }, false],
    ['share a corner', { ...square, x: 3, z: 3 }, false],
    ['stand a millimetre in each other', { ...square, x: 2.999 }, true],
    [
      'stand apart, though their upright boxes meet',
      { ...square, x: 3, z: 3, rotationY: 45 },
      false,
    ],
  ]
  test.each(cases)('%s', (_how, other, overlap) => {
    expect(rotatedRectanglesOverlap(square, other)).toBe(overlap)
    // The answer must not depend on which item comes first.
    expect(rotatedRectanglesOverlap(other, square)).toBe(overlap)
  })
})

test('a light line runs along its own axis, from start to end', () => {
  const [start, end] = lightLineEndpoints({ x: 1, z: 2, length: 2, angle: 90 })
  expect([start.x, start.z, end.x, end.z].map((value) => Number(value.toFixed(9)))).toEqual([
    1, 3, 1, 1,
  ])
  // The footprint has the shape of an item, with the angle as its turn, so the item functions can
  // take it.
  expect(lightLineFootprint({ x: 1, z: 2, length: 1.5, angle: 30 })).toEqual({
    x: 1,
    z: 2,
    width: 1.5,
    depth: 0.08,
    rotationY: 30,
  })
})

test('near an item counts up to the clearance', () => {
  // The square ends at x = 2, so the point is 0.3 away; the extra 0.0001 keeps rounding from
  // deciding the case.
  expect(pointInOrNearItem({ x: 2.3, z: 1 }, square, 0.3001)).toBe(true)
  expect(pointInOrNearItem({ x: 2.3, z: 1 }, square, 0.2)).toBe(false)
})

test('furniture within three centimetres of the ceiling reaches it', () => {
  expect(itemReachesCeiling({ height: 2.67 }, 2.7)).toBe(true)
  expect(itemReachesCeiling({ height: 2.66 }, 2.7)).toBe(false)
  expect(itemReachesCeiling({ height: 1, elevation: 1.67 }, 2.7)).toBe(true)
  // The type matters besides the height: a low box counts, while a sofa as high as the room does
  // not.
  expect(affectsCeilingPlan({ type: 'box', height: 0.1 }, 2.7)).toBe(true)
  expect(affectsCeilingPlan({ type: 'sofa', height: 2.7 }, 2.7)).toBe(false)
})
