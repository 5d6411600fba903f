/*
 * Checks where holes and ceiling levels end up when a room gets another contour. Contours before
 * and after are built from corners named by single letters, followWalls carries the things over,
 * and the outcome is compared with places worked out by hand, through hasOtherDistances, or as the
 * room that buildRoomSpec makes of it. Corners are matched by id, so the letters decide which
 * walls both contours share, and the first letter where the plan is counted from. A room p, q, r,
 * s of 5000 by 4000 mm is the usual start.
 */
import { expect, test } from 'vitest'
import {
  applyCornerNotch,
  applyEdgeFeature,
  buildRectangle,
  chamferCorner,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout } from '../measurement-plan/types.ts'
import { buildRoomSpec } from '../room-spec/index.ts'
import { hasOtherDistances } from './hole-distances.ts'
import { followWalls } from './moved-things.ts'

/**
 * Each corner takes the letter at its place. So 'qrsp' with 4000 by 5000 is the room 'pqrs' of
 * 5000 by 4000 counted from q: a quarter turn round, with p at 0, 5000.
 */
const named = (ids: string, lengthMm: number, widthMm: number): ContourVertex[] =>
  buildRectangle({ lengthMm, widthMm }).map((corner, index) => ({
    ...corner,
    id: ids[index] ?? '',
  }))

/**
 * Lies 700 mm from wall s–p and 400 mm from wall p–q, its two anchors. As the distances differ,
 * swapped axes would show.
 */
const box: Cutout = {
  id: 'box',
  shape: 'rect',
  label: 'Короб',
  xMm: 700,
  yMm: 400,
  widthMm: 400,
  heightMm: 200,
  rotationDeg: 0,
  anchorEdgeIds: ['p', 's'],
}
const level = { id: 'z', heightMm: 2500, origin: 'manual' as const, confirmed: true }
/**
 * The level joins a corner known by its id with a free point: only the free one has coordinates
 * that must be moved.
 */
const roomWith = (vertices: ContourVertex[]) => ({
  measurement: { vertices, cutouts: [box] },
  ceilingZones: [{ ...level, boundary: [{ vertexId: 'p' }, { id: 'k', xMm: 1000, yMm: 0 }] }],
})
const follow = (before: ContourVertex[], after: ContourVertex[]) =>
  followWalls(roomWith(before) as Parameters<typeof followWalls>[0], after)

const corner = (id: string, xMm: number, yMm: number) => ({ id, xMm, yMm })
const [q, r, s] = [corner('q', 5000, 0), corner('r', 5000, 4000), corner('s', 0, 4000)]
/** Counted from here, as every drawing from its first corner. */
const from = (xMm: number, yMm: number, ...corners: ContourVertex[]) =>
  corners.map((one) => ({ ...one, xMm: one.xMm - xMm, yMm: one.yMm - yMm }))

test.each<[how: string, after: ContourVertex[], place: [xMm: number, yMm: number, deg: number]]>([
  ['another first corner', named('qrsp', 4000, 5000), [400, 4300, -90]],
  [
    'a step in its first corner, which has gone along one wall',
    from(400, 0, corner('p', 400, 0), q, r, s, corner('x', 0, 200), corner('y', 400, 200)),
    [300, 400, 0],
  ],
  [
    'a step in its first corner, which has gone along the other',
    from(0, 200, corner('p', 0, 200), corner('x', 400, 200), corner('y', 400, 0), q, r, s),
    [700, 200, 0],
  ],
])('with %s a hole stays as far from its walls, and comes back', (_how, after, [x, y, deg]) => {
  // In the first case p goes to 0, 5000 and wall p–q turns by −90°, so 700, 400 becomes 0 + 400,
  // 5000 − 700. With a step, q, r and s all shift alike, by −400 across or −200 down, and the hole
  // with them.
  const before = named('pqrs', 5000, 4000)
  const things = follow(before, after)
  expect(things?.cutouts).toMatchObject([{ xMm: x, yMm: y, rotationDeg: deg }])
  const measurement = { vertices: after, cutouts: things?.cutouts }
  expect(hasOtherDistances(roomWith(before).measurement, measurement)).toBe(false)
  const room = { measurement } as Parameters<typeof followWalls>[0]
  // The way back must restore the whole box, so neither rounding nor turning may leave a
  // remainder.
  expect(followWalls(room, before)?.cutouts).toEqual([box])
})

test('a level of the ceiling goes along with the wall that is now the first', () => {
  const things = follow(named('pqrs', 5000, 4000), named('qrsp', 4000, 5000))
  // k lies 1000 mm along p–q, which now starts at 0, 5000 and runs up: 5000 − 1000 = 4000.
  expect(things?.ceilingZones?.[0]?.boundary).toEqual([
    { vertexId: 'p' },
    { id: 'k', xMm: 0, yMm: 4000 },
  ])
})

type Corners = [xMm: number, yMm: number][]
/**
 * Two levels that meet at x = 2000 and together fill the 5000 by 4000 room from fromMm downwards.
 */
const halves = (fromMm: number): Corners[] => [
  [
    [0, fromMm],
    [2000, fromMm],
    [2000, 4000],
    [0, 4000],
  ],
  [
    [2000, fromMm],
    [5000, fromMm],
    [5000, 4000],
    [2000, 4000],
  ],
]
const withStrip: Corners[] = [
  [
    [0, 0],
    [5000, 0],
    [5000, 800],
    [0, 800],
  ],
  ...halves(800),
]
const askew = [
  [5003, 41],
  [4871, 4102],
  [-67, 3989],
] as const
/**
 * p is kept apart so that the same corners can also be listed from q, with p last.
 */
const [p, ...others] = [
  corner('p', 0, 0),
  ...askew.map(([x, y], index) => corner('qrs'[index] ?? '', x, y)),
]

test.each<[what: string, levels: Corners[], after: ContourVertex[]]>([
  ['shorter', withStrip, named('pqrs', 4800, 3900)],
  ['longer, and counted from another corner', withStrip, named('qrsp', 4100, 5200)],
  ['askew', halves(0), [p, ...others]],
  ['askew, and counted from another corner', halves(0), from(5003, 41, ...others, p)],
])('levels that cover a room go on covering it: %s', (_what, levels, after) => {
  const ceilingZones = levels.map((corners, index) => ({
    ...level,
    id: `z${index}`,
    heightMm: 2400 + 50 * index,
    boundary: corners.map(([xMm, yMm], end) => ({ id: `k${end}`, xMm, yMm })),
  }))
  const measurement = { vertices: named('pqrs', 5000, 4000) }
  const room = { measurement, ceilingZones } as Parameters<typeof followWalls>[0]
  // Were the result null, the spread would add no levels and the room would stay uncovered.
  const { spec, error } = buildRoomSpec({
    measurement: { vertices: after },
    ...followWalls(room, after),
  })
  expect(error).toBeUndefined()
  // Each level is far larger than this, so the first zone is what they leave over: a gap of 0.05
  // or more fails.
  expect(spec?.ceilingZones[0]?.area).toBeCloseTo(0, 1)
})

test('a level that runs across a room between two slanted walls stays straight when they move', () => {
  const slanted = (lengthMm: number) => [
    ...[corner('p', 0, 0), corner('q', lengthMm, 0)],
    ...[corner('r', lengthMm + 400, 3000), corner('s', -300, 3000)],
  ]
  // All four corners lie on the slanted walls, to the millimetre: at y = 1000 the left wall is at
  // −300 · 1000 / 3000 = −100, the right one at 4000 + 400 / 3 ≈ 4133.
  const boundary = [corner('a', -100, 1000), corner('b', 4133, 1000), corner('c', 4187, 1400)]
  const ceilingZones = [{ ...level, boundary: [...boundary, corner('d', -140, 1400)] }]
  const room = { measurement: { vertices: slanted(4000) }, ceilingZones }
  const things = followWalls(room as Parameters<typeof followWalls>[0], slanted(4200))
  // A point turned into a reference to a corner would give false here and fail the comparison.
  const places = things?.ceilingZones?.[0]?.boundary.map((point) => 'xMm' in point && point.yMm)
  expect(places).toEqual([1000, 1000, 1400, 1400])
})

test('a level whose corner was cut off keeps its form when the plan is counted from another corner', () => {
  const legs = { alongPrevMm: 300, alongNextMm: 300 }
  const [first, ...rest] = chamferCorner(named('pqrs', 5000, 4000), 2, legs)
  const free = (xMm: number) => [
    ...[{ vertexId: 'r' }, { vertexId: 's' }],
    ...[corner('k', xMm, 3500), corner('l', xMm + 5000, 3500)],
  ]
  const measurement = { vertices: [first, ...rest] }
  const room = { measurement, ceilingZones: [{ ...level, boundary: free(0) }] }
  // Counted from q without a turn, so everything just shifts by −5000, and the free points must
  // keep their distance of 5000 from each other.
  const after = from(5000, 0, ...rest, first as ContourVertex)
  const things = followWalls(room as Parameters<typeof followWalls>[0], after)
  expect(things?.ceilingZones?.[0]?.boundary).toEqual(free(-5000))
})

test('while the contour is counted from the same corner, a hole keeps its place whatever the walls do', () => {
  const before = named('pqrs', 5000, 4000)
  const niche = { offsetFromStartMm: 0, widthMm: 900, depthMm: 300, kind: 'bump' } as const
  const cut = { alongPrevMm: 300, alongNextMm: 300 }
  const notched = [0, 3].map((corner) => applyCornerNotch(before, corner, cut))
  // The niche or step is in the contour before and gone in the one after, which is also 200 mm
  // shorter.
  for (const room of [before, applyEdgeFeature(before, 0, niche), ...notched])
    expect(follow(room, named('pqrs', 4800, 4000))?.cutouts).toEqual([box])
})

test('two corrected lengths are no new first corner, neither in an L-shaped room nor with a niche', () => {
  const lShaped = (lengthMm: number, widthMm: number) => [
    ...named('pqr', lengthMm, widthMm).slice(0, 3),
    ...[corner('t', lengthMm - 2000, widthMm), corner('u', lengthMm - 2000, widthMm + 1500)],
    corner('s', 0, widthMm + 1500),
  ]
  const niche = { offsetFromStartMm: 500, widthMm: 900, depthMm: 300, kind: 'notch' } as const
  const withNiche = applyEdgeFeature(named('pqrs', 5100, 4100), 0, niche)
  // r, t and u all move by 100, 100, more than half of the five corners besides p. That still
  // makes no new first corner, because q and s remain the neighbours of p.
  expect(follow(lShaped(5000, 4000), lShaped(5100, 4100))?.cutouts).toEqual([box])
  // The niche parts p from q, so the first wall is no longer shared. Wall s–p tells instead: it
  // has not turned, and its end p has stayed.
  expect(follow(named('pqrs', 5000, 4000), withNiche)?.cutouts).toEqual([box])
})

test('a contour drawn from scratch does not tell where a hole belongs', () => {
  const [before, other] = [named('pqrs', 5000, 4000), named('wxyz', 5000, 4000)]
  expect(follow(before, other)).toBeNull()
  const empty = { measurement: { vertices: before } } as Parameters<typeof followWalls>[0]
  // With nothing to place, the contours are not even compared, so null would be wrong here.
  expect(followWalls(empty, other)).not.toBeNull()
})

/** With a step in corner q. The other walls are measured again, too: none lies exactly where it was. */
const withStep = [
  ...[corner('p', 0, 0), corner('x', 4500, 0), corner('y', 4500, 600)],
  ...[corner('q', 4998, 600), corner('r', 4998, 4002), corner('s', 2, 4002)],
]

test('a hole beside a new step keeps its place, though all walls were measured again', () => {
  const hole = { ...box, xMm: 4600, yMm: 900 }
  const room = { measurement: { vertices: named('pqrs', 5000, 4000), cutouts: [hole] } }
  // Wall s–p still ends at 0, 0 and turns by far less than 5°, so the hole stays. Gone along with
  // its nearest wall q–r, it would land at 4598, 1500, since q now lies 600 mm lower.
  expect(followWalls(room as Parameters<typeof followWalls>[0], withStep)?.cutouts).toEqual([hole])
})

test.each([
  ['nobody has measured otherwise', 'ps', named('pqrs', 5000, 4000), false],
  ['the wall opposite was 10 cm too short', 'ps', named('pqrs', 5100, 4000), false],
  ['the wall beside it was 10 cm too short', 'qr', named('pqrs', 5100, 4000), true],
  ['a step has taken a piece of the wall beside it', 'qr', withStep, false],
  ['the first corner was set anew', 'ps', named('qrsx', 4000, 5000), false],
  ['the first corner was set anew, 10 cm farther off', 'ps', named('qrsx', 4000, 5100), true],
  [
    'another corner is the first, and all walls were 10 cm too short',
    'qr',
    named('qrsp', 4100, 5100),
    true,
  ],
])('a hole at other distances from its walls is known: %s', (_what, walls, after, isOther) => {
  // The letters name the walls that count. Beside q and r the hole is 4300 and 3600 mm away, so a
  // room 100 mm longer makes the first 4400, while 700 and 400 beside p and s stay. In the case of
  // 5100 mm without p, the hole follows r–s to 400, 4300, which leaves 800 instead of 700 to the
  // wall from s.
  const hole = { ...box, anchorEdgeIds: [...walls] }
  const measurement = { vertices: named('pqrs', 5000, 4000), cutouts: [hole] }
  const room = { measurement } as unknown as Parameters<typeof followWalls>[0]
  const moved = { vertices: after, cutouts: followWalls(room, after)?.cutouts }
  expect(hasOtherDistances(measurement, moved)).toBe(isOther)
})

test('a hole at a wall that has got a niche in its corner is measured from the rest of that wall', () => {
  const niche = { offsetFromStartMm: 0, widthMm: 900, depthMm: 300, kind: 'bump' } as const
  const hole = { ...box, xMm: 3000, yMm: 3500, anchorEdgeIds: ['q', 'r'] }
  const roomOf = (lengthMm: number, widthMm: number) => ({
    vertices: applyEdgeFeature(named('pqrs', lengthMm, widthMm), 2, niche),
    cutouts: [hole],
  })
  // The niche takes the first 900 mm of the wall from r. The rest of it moves from y = 4000 to
  // 4100, so the hole is 600 instead of 500 mm away, while its distance from q–r stays 2000.
  expect(hasOtherDistances(roomOf(5000, 4000), roomOf(5000, 4100))).toBe(true)
})
