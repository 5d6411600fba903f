/*
 * Checks the geometry of ceiling holes from size to place: area, perimeter, labels and SVG paths,
 * placing by offsets from two walls, and the rules on where holes may stand. Most cases build a
 * hole with one helper and set it in a shared 4 by 3 metre room; others use slanted, L-shaped,
 * bayed or curved rooms. Placing is tested as a round trip, in which the distances read from a
 * placed hole must lead back to its centre. Expected messages are the Russian sentences the user
 * reads, so rewording them breaks these tests.
 */
import { expect, test } from 'vitest'
import { buildCircle, buildRectangle, wallDirectionDeg } from './contour.ts'
import { validateCutouts } from './cutout-checks.ts'
import {
  cutoutAnchorDistances,
  cutoutCenterFromWalls,
  cutoutWallDistanceMm,
} from './cutout-placing.ts'
import {
  cutoutAreaMm2,
  cutoutOutline,
  cutoutPerimeterMm,
  cutoutSizeLabel,
  cutoutSvgPath,
} from './cutouts.ts'
import type { ContourVertex, Cutout } from './types.ts'

/**
 * Wall 0 lies on y = 0, wall 1 on x = 4000, wall 2 on y = 3000 and wall 3 on x = 0. Many expected
 * numbers below rest on this order.
 */
const rectangle = buildRectangle({ lengthMm: 4000, widthMm: 3000 })

/**
 * By default a circle of 200 mm in the middle of the rectangle, so a case names just what differs.
 */
function hole(fields: Partial<Cutout> = {}): Cutout {
  const base: Cutout = {
    id: 'c',
    shape: 'circle',
    label: '',
    xMm: 2000,
    yMm: 1500,
    widthMm: 200,
    heightMm: 200,
  }
  return { ...base, ...fields }
}

/**
 * The ellipse has half axes 300 and 150: its area is π · 300 · 150, and its perimeter comes from
 * the approximation with h = 1/9.
 */
const sizes: [cutout: Cutout, areaMm2: number, perimeterMm: number, label: string][] = [
  [hole(), 31415.93, 628.32, 'круг ⌀ 20 см'],
  [
    hole({ shape: 'rect', widthMm: 405, heightMm: 400 }),
    162000,
    1610,
    'прямоугольник 40,5 × 40 см',
  ],
  [
    hole({ shape: 'ellipse', widthMm: 600, heightMm: 300 }),
    141371.67,
    1453.27,
    'эллипс 60 × 30 см',
  ],
]
test.each(sizes)('size %#', (cutout, areaMm2, perimeterMm, label) => {
  expect(cutoutAreaMm2(cutout)).toBeCloseTo(areaMm2, 2)
  expect(cutoutPerimeterMm(cutout)).toBeCloseTo(perimeterMm, 2)
  expect(cutoutSizeLabel(cutout)).toBe(label)
})

test('metres are labelled with two decimals', () => {
  const box = hole({ shape: 'rect', widthMm: 400, heightMm: 400 })
  expect(cutoutSizeLabel(box, 'm')).toBe('прямоугольник 0,40 × 0,40 м')
})

// A quarter turn points the width along +y and the height along -x, so the corner at (-200, -100)
// on the hole's own axes lands at (100, -200).
test('a turned hole is drawn along its own axes', () => {
  const turned = { xMm: 0, yMm: 0, widthMm: 400, heightMm: 200, rotationDeg: 90 }
  expect(cutoutSvgPath(hole({ ...turned, shape: 'rect' }))).toBe(
    'M100 -200 L100 200 L-100 200 L-100 -200 Z',
  )
  expect(cutoutSvgPath(hole({ ...turned, shape: 'ellipse' }), (x) => x + 10)).toBe(
    'M10 200 A200 100 90 1 1 10 -200 A200 100 90 1 1 10 200 Z',
  )
  expect(cutoutOutline(hole(), 16)).toHaveLength(16)
})

test('a hole is placed by its offsets from two walls and shows them again', () => {
  const form = { shape: 'rect', widthMm: 400, heightMm: 200, rotationDeg: 0 } as const
  const anchors = [
    { edgeIndex: 0, distanceMm: 500 },
    { edgeIndex: 3, distanceMm: 300 },
  ]
  const center = cutoutCenterFromWalls(rectangle, form, anchors)
  // x is 300 from the left wall plus half the width, 200. y is 500 from the top wall plus half the
  // height, 100.
  expect(center).toEqual({ xMm: 500, yMm: 600 })
  // 'gone' matches no wall and is passed over, while A still ranks before D.
  const placed = hole({ ...form, ...center, anchorEdgeIds: ['A', 'gone', 'D'] })
  expect(cutoutAnchorDistances(rectangle, placed)).toEqual(anchors)
  // 4000 - 500 - 200, measured from the hole's edge and not from its centre.
  expect(cutoutWallDistanceMm(rectangle, placed, 1)).toBe(3300)
  expect([0, 1, 2, 3].map((edge) => wallDirectionDeg(rectangle, edge))).toEqual([0, 90, 180, -90])
})

test('offsets from slanted walls lead back to the same place, whichever way the room runs', () => {
  const attic: ContourVertex[] = [
    { id: 'A', xMm: 0, yMm: 0 },
    { id: 'B', xMm: 5000, yMm: 700 },
    { id: 'C', xMm: 4100, yMm: 3600 },
    { id: 'D', xMm: -300, yMm: 3000 },
  ]
  // Reversing the corners flips the contour's orientation. The normals must still point into the
  // room, or the offsets would change sign.
  for (const vertices of [attic, attic.toReversed()]) {
    const rotationDeg = wallDirectionDeg(vertices, 0)
    const placed = hole({ shape: 'ellipse', widthMm: 700, rotationDeg, xMm: 1900, yMm: 1700 })
    const anchors = cutoutAnchorDistances(vertices, placed)
    expect(anchors).toHaveLength(2)
    // The exact match holds because the distances come back unrounded and the centre is rounded to
    // whole millimetres.
    expect(cutoutCenterFromWalls(vertices, placed, anchors)).toEqual({ xMm: 1900, yMm: 1700 })
  }
})

test('without saved walls the nearest ones across each other are shown', () => {
  // Its edge is 300 from wall 0 and 900 from wall 1, the nearest wall that crosses it.
  const nearTop = hole({ xMm: 3000, yMm: 400 })
  expect(cutoutAnchorDistances(rectangle, nearTop).map((anchor) => anchor.edgeIndex)).toEqual([
    0, 1,
  ])
  const arc = { sagittaMm: 300, side: 'out' } as const
  // Walls 1 and 3 become curved. The straight ones left are parallel, so one distance is shown.
  const roundedEnds = rectangle.map((vertex, index) => (index % 2 ? { ...vertex, arc } : vertex))
  expect(cutoutAnchorDistances(roundedEnds, nearTop)).toEqual([{ edgeIndex: 0, distanceMm: 300 }])
  expect(cutoutAnchorDistances(buildCircle({ diameterMm: 3000 }), nearTop)).toEqual([])
})

/**
 * Corners get letters by position, and a wall goes by the letter of the corner it starts from.
 * There are ten letters, so a plan may have at most ten corners.
 */
const roomOf = (plan: string): ContourVertex[] =>
  plan.split(', ').map((corner, index) => {
    const [xMm = 0, yMm = 0] = corner.split(' ').map(Number)
    return { id: 'ABCDEFGHIJ'.charAt(index), xMm, yMm }
  })
/**
 * The inner corner is D at (2000, 2000). The lines of walls C and D run on past it into the room,
 * which the cases below make use of.
 */
const roomInL = roomOf('0 0, 5000 0, 5000 2000, 2000 2000, 2000 4000, 0 4000')
/** The line of its far wall H–I runs past a pipe in the bay at 10 cm. */
const roomWithBay = roomOf(
  '0 0, 1500 0, 2000 -700, 3000 -700, 3500 0, 5000 0, 5000 4000, 2600 4000, 2600 4300, 0 4300',
)

test.each<
  [string, ContourVertex[], place: [xMm: number, yMm: number], saved: string, walls: string]
>([
  ['off an inner corner, from its walls in their order', roomInL, [1500, 1500], 'CD', 'CD'],
  ['the other way round', roomInL, [1500, 1500], 'DC', 'DC'],
  [
    'now behind the line of one: the other, and the nearest across',
    roomInL,
    [1500, 2600],
    'CD',
    'DE',
  ],
  ['from walls that run side by side since', rectangle, [2000, 400], 'AC', 'AB'],
  ['in a bay, before one wall: its neighbour too', roomWithBay, [2400, -450], '', 'CB'],
  [
    'beyond the end of the nearest line: walls that it stands before',
    roomInL,
    [1800, 1700],
    '',
    'AF',
  ],
  ['from walls that have gone', roomInL, [1800, 1700], 'XY', 'AF'],
])('a hole %s', (_what, vertices, [xMm, yMm], saved, walls) => {
  // Spreading the string gives one wall id per letter, and an empty string gives no saved walls.
  const pipe = hole({ xMm, yMm, anchorEdgeIds: [...saved] })
  const anchors = cutoutAnchorDistances(vertices, pipe)
  expect(anchors.map(({ edgeIndex }) => vertices[edgeIndex]?.id).join('')).toBe(walls)
  // The form does the same with another diameter: the hole grows away from both walls.
  const wider = { ...pipe, widthMm: 210, heightMm: 210 }
  // The wider hole keeps the same distances to its edge, so its centre has to move.
  const grown = { ...wider, ...cutoutCenterFromWalls(vertices, wider, anchors) }
  for (const { edgeIndex } of anchors) {
    // A hole of zero size reaches nowhere, so this is the distance of the centre itself. The
    // radius grows from 100 to 105, hence the 5; the margin of 1 covers rounding of the centre.
    const reach = (cutout: Cutout) =>
      cutoutWallDistanceMm(vertices, { ...cutout, widthMm: 0, heightMm: 0 }, edgeIndex) ?? 0
    expect(Math.abs(reach(grown) - reach(pipe) - 5)).toBeLessThan(1)
  }
})

/**
 * The order of the checks matters here: walls 0 and 2 with -1 are also parallel, yet the bad
 * distance is told first. Edge 7 does not exist and gets the same answer as a curved wall.
 */
const badAnchors: [anchors: [edgeIndex: number, distanceMm: number][], text: string][] = [
  [[[0, 100]], 'Нужны две стены привязки.'],
  [
    [
      [0, 100],
      [7, 100],
    ],
    'только к прямой стене',
  ],
  [
    [
      [0, 100],
      [0, 100],
    ],
    'Выберите две разные стены.',
  ],
  [
    [
      [0, -1],
      [2, 100],
    ],
    'число не меньше нуля',
  ],
  [
    [
      [0, 100],
      [2, 100],
    ],
    'Эти стены параллельны',
  ],
]
test.each(badAnchors)('no place from walls %j', (anchors, text) => {
  const list = anchors.map(([edgeIndex, distanceMm]) => ({ edgeIndex, distanceMm }))
  // toThrow with a string looks for a part of the message, so fragments are enough.
  expect(() => cutoutCenterFromWalls(rectangle, hole(), list)).toThrow(text)
})

/**
 * A null code means the holes pass. At y = 102 the grown radius of 101 leaves 1 mm to the wall; at
 * 101 it touches, which counts as meeting. Likewise, centres 202 apart touch and 203 do not. The
 * 21 nulls show that the count is checked before the shapes.
 */
const checks: [what: string, cutouts: unknown[], code: string | null, index?: number][] = [
  ['none', [], null],
  ['2 mm from a wall', [hole({ yMm: 102 })], null],
  ['1 mm from a wall', [hole({ yMm: 101 })], 'cutout_outside', 0],
  ['outside the room', [hole(), hole({ xMm: 9000 })], 'cutout_outside', 1],
  ['around the whole room', [hole({ widthMm: 9000, heightMm: 9000 })], 'cutout_outside', 0],
  ['3 mm between two', [hole(), hole({ xMm: 2203 })], null],
  ['2 mm between two', [hole(), hole({ xMm: 2202 })], 'cutouts_overlap', 1],
  ['one inside another', [hole({ widthMm: 900, heightMm: 900 }), hole()], 'cutouts_overlap', 1],
  ['21 of them', Array(21).fill(null), 'too_many_cutouts', 20],
  ['no record', [null], 'invalid_cutout', 0],
  ['an oval circle', [hole({ heightMm: 300 })], 'invalid_cutout', 0],
  ['a turn given as text', [{ ...hole(), rotationDeg: '45' }], 'invalid_cutout', 0],
  ['a size of 9 mm', [hole({ shape: 'rect', widthMm: 9 })], 'invalid_cutout', 0],
  [
    'the first hole outside is told before a later bad one',
    [hole({ yMm: 0 }), hole({ heightMm: 300 })],
    'cutout_outside',
    0,
  ],
]
test.each(checks)('holes: %s', (_, cutouts, code, index) => {
  const check = validateCutouts(rectangle, cutouts as Cutout[])
  expect(check).toMatchObject(code === null ? { ok: true } : { ok: false, code, index })
})

test('messages name the holes', () => {
  const pipe = hole({ label: 'Труба' })
  // Both holes stand in the same place. The unlabelled one is named by its position, counted from
  // 1.
  expect(validateCutouts(rectangle, [pipe, hole()])).toMatchObject({
    error: 'Вырезы «Труба» и «Вырез 2» пересекаются или касаются.',
  })
  // A height of 1 also makes the circle oval, but the size is checked first.
  expect(validateCutouts(rectangle, [hole({ ...pipe, heightMm: 1 })])).toMatchObject({
    error: 'Труба: Вырез: размер — целое число миллиметров, не меньше 10 мм.',
  })
})

test('a curved wall keeps its distance all along', () => {
  const round = buildCircle({ diameterMm: 3000 })
  // `gapMm` is the space between the hole's edge and the wall before the centre is rounded. The
  // circle's centre is taken as (1500, 0).
  const passes = (gapMm: number, angle: number) => {
    const reachMm = 1500 - 100 - gapMm
    const xMm = Math.round(1500 + reachMm * Math.cos(angle))
    const yMm = Math.round(reachMm * Math.sin(angle))
    return validateCutouts(round, [hole({ xMm, yMm })]).ok
  }
  // A hundred steps of 0.0628 rad go nearly once around, so holes face the polygon's corners as
  // well as its sides.
  const angles = Array.from({ length: 100 }, (_, index) => index * 0.0628)
  expect(angles.filter((angle) => passes(0, angle))).toEqual([])
  // 4 mm covers the clearance of 1, the polygon's slack of 0.5 and the rounding of the centre.
  expect(angles.filter((angle) => !passes(4, angle))).toEqual([])
})

test('a wall that bulges into the room may not reach through the side of a hole', () => {
  // Every corner of the box stands inside the room; only the middle of its side meets the wall.
  const bulging = rectangle.map((vertex, index) =>
    index === 0 ? { ...vertex, arc: { sagittaMm: 600, side: 'in' as const } } : vertex,
  )
  const box = hole({ shape: 'rect', widthMm: 3000, heightMm: 400 })
  // The wall reaches down to y = 600 in the middle. At 798 the grown box starts at 597 and is cut;
  // at 803 it starts at 602, beyond the polygon's slack of 0.5.
  expect(validateCutouts(bulging, [{ ...box, yMm: 798 }]).ok).toBe(false)
  expect(validateCutouts(bulging, [{ ...box, yMm: 803 }]).ok).toBe(true)
})
