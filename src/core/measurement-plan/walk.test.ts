/*
 * Checks how a dictated walk becomes a closed contour, with its niches and bumps, and how contours
 * are divided by diagonals. Small builders turn short tuples into walls and cut-outs with usual
 * values filled in, and most walk tests vary one shared rectangle of 4000 by 3000 mm. Expected
 * coordinates, areas and ids are worked out by hand from that rectangle, whose 12e6 mm² is the
 * base of the area checks. Refusals are matched by fragments of the Russian messages.
 */
import { expect, test } from 'vitest'
import {
  buildWalkedContour,
  type ContourVertex,
  contourAreaMm2,
  cuttingDiagonals,
  triangulationDiagonals,
  type WalkedCutout,
  type WalkedWall,
} from './index.ts'

type Wall = [lengthMm: number, turnAfterDeg?: number, direction?: 'left' | 'right']

/**
 * The last wall gets a default turn as well, but the walk stops before reading it.
 */
const walls = (...list: Wall[]): WalkedWall[] =>
  list.map(([lengthMm, turnAfterDeg = 90, turnAfterDirection = 'right']) => ({
    lengthMm,
    turnAfterDeg,
    turnAfterDirection,
  }))
const niche = (
  wallIndex: number,
  offsetFromStartMm: number | null,
  widthMm = 1000,
): WalkedCutout => ({
  wallIndex,
  offsetFromStartMm,
  widthMm,
  depthMm: 500,
})
const outline = (vertices: ContourVertex[]) =>
  vertices.map(({ id, xMm, yMm }) => `${id} ${xMm} ${yMm}`)
const ROOM = walls([4000], [3000], [4000], [3000])

test('a walk of right turns runs clockwise on the plan, left turns mirror it', () => {
  expect(buildWalkedContour({ walls: ROOM })).toEqual([
    { id: 'w1', xMm: 0, yMm: 0 },
    { id: 'w2', xMm: 4000, yMm: 0 },
    { id: 'w3', xMm: 4000, yMm: 3000 },
    { id: 'w4', xMm: 0, yMm: 3000 },
  ])
  const left = walls([4000, 90, 'left'], [3000, 90, 'left'], [4000, 90, 'left'], [3000])
  expect(outline(buildWalkedContour({ walls: left }))[2]).toBe('w3 4000 -3000')
})

test('the walk may miss its start by 50 mm', () => {
  // The last wall runs back towards the start, so 2960 leaves a gap of 40 mm, while 2950 and 3050
  // leave 50, the largest still accepted. The end point is never added as a corner, hence four
  // vertices.
  for (const last of [2960, 2950, 3050])
    expect(buildWalkedContour({ walls: [...ROOM.slice(0, 3), ...walls([last])] })).toHaveLength(4)
  const short = [...ROOM.slice(0, 3), ...walls([2940])]
  expect(() => buildWalkedContour({ walls: short })).toThrow('не хватает 60 мм до начальной точки')
})

test('a niche without an offset stands in the middle of its wall', () => {
  const room = buildWalkedContour({ walls: ROOM, cutouts: [niche(0, null)] })
  // An id holds the wall number from one, the cut-out's place in the list from zero, and the
  // point's number. The offset is (4000 − 1000) / 2 = 1500.
  expect(outline(room).slice(1, 5)).toEqual([
    'wc1_01 1500 0',
    'wc1_02 1500 500',
    'wc1_03 2500 500',
    'wc1_04 2500 0',
  ])
  expect(contourAreaMm2(room)).toBe(11.5e6)
})

test('niches of one wall fit in whichever order they were dictated', () => {
  // Two niches take away 0.5e6 each and the bump gives 0.5e6 back: 12e6 − 1e6 + 0.5e6 = 11.5e6.
  const cutouts = [niche(0, 500), niche(0, 2000), { ...niche(2, 0), kind: 'bump' as const }]
  const room = buildWalkedContour({ walls: ROOM, cutouts })
  expect(room.map(({ xMm, yMm }) => `${xMm} ${yMm}`).slice(1, 9)).toEqual([
    '500 0',
    '500 500',
    '1500 500',
    '1500 0',
    '2000 0',
    '2000 500',
    '3000 500',
    '3000 0',
  ])
  // Both niches of the first wall share the wall number, so only their place in the list keeps
  // their ids apart.
  expect(new Set(room.map(({ id }) => id)).size).toBe(room.length)
  expect(contourAreaMm2(room)).toBe(11.5e6)
})

test('a niche at the end of the walk leaves the others on the walls they name', () => {
  // This niche ends in the walk's first corner, which it removes from the contour.
  const last = niche(3, 2000)
  // The niche on the last wall ends at 2000 + 1000 = 3000, the wall's full length, so w1 goes and
  // the first wall now starts at wc4_03, 500 mm along. The niche dictated at 1500 is applied 1000
  // mm from there and still lands at 1500.
  const cutouts = [last, niche(0, 1500), { ...niche(1, 500), kind: 'bump' as const }]
  expect(outline(buildWalkedContour({ walls: ROOM, cutouts }))).toEqual([
    'w2 4000 0',
    'wc2_21 4000 500',
    'wc2_22 4500 500',
    'wc2_23 4500 1500',
    'wc2_24 4000 1500',
    'w3 4000 3000',
    'w4 0 3000',
    'wc4_01 0 1000',
    'wc4_02 500 1000',
    'wc4_03 500 0',
    'wc1_11 1500 0',
    'wc1_12 1500 500',
    'wc1_13 2500 500',
    'wc1_14 2500 0',
  ])
  // An offset equal to the 500 mm already taken is allowed; 400 is refused below.
  const touching = buildWalkedContour({
    walls: ROOM,
    cutouts: [last, { ...niche(0, 500), depthMm: 700 }],
  })
  expect(contourAreaMm2(touching)).toBe(12e6 - 0.5e6 - 0.7e6)
  const refusal = 'не помещается на этой стороне'
  expect(() => buildWalkedContour({ walls: ROOM, cutouts: [last, niche(0, 400)] })).toThrow(refusal)
  // Equal offsets count as an overlap, since the nearer one would end at 300, past the other's
  // start at 0.
  expect(() =>
    buildWalkedContour({ walls: ROOM, cutouts: [niche(0, 0), niche(0, 0, 300)] }),
  ).toThrow(refusal)
})

test('a niche under a leaning last wall does not move those on the first wall', () => {
  // The last wall meets the first at 71.57°, so a depth of 500 takes 500 / sin 71.57° = 527 mm of
  // the first wall, not 500.
  const attic = walls([4000, 108.43], [3162, 71.57], [2000, 71.57], [3162])
  const room = buildWalkedContour({ walls: attic, cutouts: [niche(3, 2162), niche(0, 1500)] })
  expect(outline(room).slice(5, 7)).toEqual(['wc4_03 527 0', 'wc1_11 1500 0'])
})

test('the first fault of a walk is named with its wall', () => {
  const cutouts = Array.from({ length: 11 }, () => niche(0, 0, 50))
  // Some inputs hold two faults, which fixes the order of the checks: the open walk with eleven
  // cut-outs must report the gap, not the count.
  const cases: [input: Parameters<typeof buildWalkedContour>[0], sentence: string][] = [
    [undefined, 'минимум 3 стены'],
    [null, 'минимум 3 стены'],
    [{ walls: Array<WalkedWall>(25) }, 'максимум 24'],
    [{ walls: [...ROOM.slice(0, 2), null as unknown as WalkedWall] }, 'Стена №3: длина'],
    [{ walls: walls([4000, 180], [10]).concat(ROOM) }, 'После стены №1: угол'],
    [{ walls: [{ lengthMm: 4000, turnAfterDeg: 90 }, ...ROOM] }, 'После стены №1: не указано'],
    [{ walls: ROOM.slice(0, 3), cutouts }, 'Фигура не замкнулась'],
    [{ walls: ROOM, cutouts }, 'максимум 10'],
    [{ walls: ROOM, cutouts: [null as unknown as WalkedCutout] }, 'несуществующую стену'],
    [{ walls: ROOM, cutouts: [niche(4, 0)] }, 'несуществующую стену'],
    [{ walls: ROOM, cutouts: [niche(0, 0, 0)] }, 'widthMm должен быть'],
    [{ walls: ROOM, cutouts: [{ ...niche(0, 1000), depthMm: 3500 }] }, 'пересекает сам себя'],
  ]
  for (const [input, sentence] of cases) expect(() => buildWalkedContour(input)).toThrow(sentence)
})

test('diagonals divide a room into triangles', () => {
  const room = (...points: [number, number][]) =>
    points.map(([xMm, yMm], index) => ({ id: `p${index}`, xMm, yMm }))
  const lShape = room([0, 0], [5000, 0], [5000, 3000], [3000, 3000], [3000, 4000], [0, 4000])
  const square = room([0, 0], [3000, 0], [3000, 3000], [0, 3000])
  const curved = square.map((vertex) => ({
    ...vertex,
    arc: { sagittaMm: 300, side: 'out' as const },
  }))
  expect(triangulationDiagonals(square)).toEqual([[1, 3]])
  expect(triangulationDiagonals(lShape)).toEqual([
    [1, 5],
    [1, 3],
    [3, 5],
  ])
  // Reversing renumbers the corners, so only the count is compared: six corners need 6 − 3
  // diagonals in either direction.
  expect(triangulationDiagonals(lShape.toReversed())).toHaveLength(3)
  expect(triangulationDiagonals(square.slice(1))).toEqual([])
  expect(triangulationDiagonals(curved)).toEqual([])
})

test('no diagonal of a canvas runs through a further corner', () => {
  // Corners 2, 3, 6 and 7 all lie on y = 3000, so a line from 2 to 7 would pass through 3 and 6.
  const places = [
    [0, 0],
    [5000, 0],
    [5000, 3000],
    [3000, 3000],
    [3000, 3500],
    [2000, 3500],
    [2000, 3000],
    [0, 3000],
  ] as const
  const room = places.map(([xMm, yMm], index) => ({ id: `p${index}`, xMm, yMm }))
  const ends = cuttingDiagonals(room)
  expect(ends).toHaveLength(5)
  expect(ends).not.toContainEqual([2, 7])
})
