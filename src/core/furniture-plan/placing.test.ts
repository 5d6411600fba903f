/*
 * Checks how rows from an analysis become placed furniture: beside doors, narrowed, in front of a
 * balcony or on the nearest free spot. Most cases build a small room from a line of corners and
 * openings, send rows through `placeAnalysisItems` and compare rounded positions. The expected
 * numbers follow from the gaps and limits in the placing code, so changing one of those constants
 * moves them. The rest test turns, replaced sizes and passages directly.
 */
import { describe, expect, test } from 'vitest'
import { itemCorners } from '../plan-items.ts'
import { furnitureDimensions, keepsPassagesClear, placeAnalysisItems } from './index.ts'
import { roundTurn } from './placing.ts'
import { room } from './sample-rooms.ts'
import type { AnalysisPlan } from './types.ts'

/**
 * Undefined when the row is refused, since refused rows leave no entry.
 */
const place = (row: object, plan: AnalysisPlan) => placeAnalysisItems([row], plan)[0]

/** From where to where a piece stands along the wall A–B, which runs along x. */
const stretch = (item: ReturnType<typeof place>) => {
  // A refused piece gives [Infinity, −Infinity], which matches no expected stretch.
  const along = item ? itemCorners(item).map(({ x }) => x) : []
  return [Math.min(...along), Math.max(...along)].map((x) => Number(x.toFixed(2)))
}

describe('a piece named at a wall', () => {
  // The first number of an opening is its middle: this door takes 2.05 to 2.95 of the wall.
  const hall = room('0 0, 6 0, 6 4, 0 4', ['door AB 2.5 0.9'])
  test('stands there with its back to it', () => {
    // z is half the depth plus the gap behind: 0.45 + 0.02. A front is its own −z, so facing into
    // this room takes a turn of 180.
    expect(place({ kind: 'sofa', wall: 'AB', along: 4.5 }, hall)).toMatchObject({
      type: 'sofa',
      label: 'Диван',
      wall: 'A–B',
      z: 0.47,
      rotationY: 180,
      fits: true,
    })
  })
  test('goes beside the door, on the nearer side', () => {
    // The centre keeps 0.6 + 0.02 + 0.03 = 0.65 from the door's edge: 2.05 − 0.65 = 1.4 on the
    // left, 2.95 + 0.65 = 3.6 on the right.
    expect(stretch(place({ kind: 'wardrobe', wall: 'AB', along: 2.3 }, hall))).toEqual([0.8, 2])
    expect(stretch(place({ kind: 'wardrobe', wall: 'AB', along: 2.7 }, hall))).toEqual([3, 4.2])
  })
  test('is made narrower, but never by half', () => {
    const narrow = room('0 0, 3 0, 3 4, 0 4', ['door AB 2.4 0.9'])
    const piece = (width: number) => place({ kind: 'shelf', wall: 'AB', width }, narrow)
    // The door begins at 1.95. At 2.2 the shelf doesn't fit beside it, but one narrowing to 2.2 ×
    // 0.85 = 1.87 does.
    expect(piece(2.2)).toMatchObject({ wall: 'A–B', width: 1.87, fits: true })
    // May shrink to 3.4 × 0.6 = 2.04 at most, still too wide for the 1.95 beside the door. The
    // proposal then keeps the width asked for.
    expect(piece(3.4)).toMatchObject({ wall: null, width: 3.4, fits: false })
  })
  test('leaves the way to the balcony, together with what stands there', () => {
    // The balcony takes 1.8 to 4.2. The wardrobe leaves 1.4 m of it free; a sofa at 4 would begin
    // at 3.2 and leave only 0.4, so it has to move.
    const lounge = room('0 0, 6 0, 6 4, 0 4', ['glass_door_balcony AB 3 2.4'])
    const items = placeAnalysisItems(
      [
        { kind: 'wardrobe', wall: 'AB', along: 2.2, width: 1.2 },
        { kind: 'sofa', wall: 'AB', along: 4, width: 1.6 },
      ],
      lounge,
    )
    const [wardrobe, sofa] = items.map(stretch)
    expect(wardrobe).toEqual([1.6, 2.8])
    expect((sofa?.[0] ?? 0) - (wardrobe?.[1] ?? 0)).toBeGreaterThanOrEqual(0.6)
  })
})

test('a piece of no wall takes the nearest free place', () => {
  const plan = room('0 0, 4 0, 4 3, 0 3')
  expect(place({ kind: 'coffee_table', x: 2, z: 1.5 }, plan)).toMatchObject({ x: 2, z: 1.5 })
  // Without x and z the search starts at the first corner. Turned by −90 the table needs 0.3 m in
  // x and 0.5 m in z on each side, and 0.35 and 0.55 are the first grid lines that allow it.
  expect(place({ kind: 'coffee_table', alignWall: 'BC' }, plan)).toMatchObject({
    x: 0.35,
    z: 0.55,
    rotationY: -90,
    wall: null,
    fits: true,
  })
})

test('names, sizes and kinds are made usable', () => {
  const plan = room('0 0, 4 0, 4 3, 0 3')
  // A negative width is raised to the smallest size, and the height is cut to just below the
  // ceiling. The other rows must vanish without an error, the inherited name "constructor" among
  // them.
  const [table, ...others] = placeAnalysisItems(
    [
      { kind: 'desk', label: ` ${'ы'.repeat(80)}`, width: -5, height: 9, x: 2, z: 2 },
      { kind: 'box' },
      { kind: 'constructor' },
      null,
    ],
    plan,
  )
  expect(others).toEqual([])
  expect(table).toMatchObject({ label: 'ы'.repeat(60), width: 0.3, depth: 0.6, height: 2.68 })
})

// `toBe` tells 0 from −0, so the last case also proves that no negative zero is stored.
test.each([
  [-180, 180],
  [540, 180],
  [190, -170],
  [-0.04, 0],
])('a turn of %d° is stored as %d°', (turn, stored) => expect(roundTurn(turn)).toBe(stored))

test('unlikely sizes are replaced, and said so', () => {
  const bed = { kind: 'bed', width: 1.6, depth: 3, height: 0.5 } as const
  const sizeWarning = 'Типовой размер: глубина вне диапазона вида.'
  expect(furnitureDimensions(bed)).toEqual({ width: 1.6, depth: 2, height: 0.5, sizeWarning })
  expect(furnitureDimensions({ ...bed, depth: 0 })).toMatchObject({ depth: 2, sizeWarning: '' })
  expect(furnitureDimensions({ kind: 'shelf', width: null }, 1.3).width).toBe(1.3)
})

test('an air conditioner hangs over the way, a wardrobe stands in it', () => {
  // This door spans 1.55 to 2.45, so the piece below stands in its way. Only the elevation differs
  // between the two checks, on either side of 2.1 m.
  const plan = room('0 0, 4 0, 4 3, 0 3', ['door AB 2 0.9'])
  const piece = { x: 2, z: 0.3, width: 0.9, depth: 0.3, rotationY: 0 }
  expect(keepsPassagesClear({ ...piece, elevation: 2.2 }, null, plan)).toBe(true)
  expect(keepsPassagesClear({ ...piece, elevation: 2.05 }, null, plan)).toBe(false)
})

// With a fixed step of 0.1 m these outlines would need an unbounded number of grid lines.
test('no outline, however wide or far away, keeps the search going for ever', () => {
  for (const contour of [
    '0 0, 1e300 0, 1e300 1e300, 0 1e300',
    '1e17 0, 1.1e17 0, 1.1e17 4, 1e17 4',
  ])
    expect(placeAnalysisItems([{ kind: 'sofa', x: -1, z: -1 }], room(contour))).toHaveLength(1)
})
