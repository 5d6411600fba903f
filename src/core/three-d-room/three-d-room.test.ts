/*
 * Checks the room functions on small examples whose results can mostly be worked out by hand, many
 * of them in a room of 4 by 3 metres. That room comes in two forms: `rectangle` gives plain points
 * in metres, while `room` sends corners in millimetres through `built` to get a measured room.
 * `intersectWithConvex` is imported straight from its own file because the index does not export
 * it. The floor pictures are compared with fixed shades, which hold because their random numbers
 * start from a constant seed.
 */
import { describe, expect, test } from 'vitest'
import { itemCorners, itemFitsPolygon, rotatedRectanglesOverlap } from '../plan-items.ts'
import { buildRoomSpec, ceilingPolygons, type PlanPoint } from '../room-spec/index.ts'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import { intersectWithConvex } from './cutouts.ts'
import {
  ceilingCutouts,
  ceilingEdges,
  dragPlane,
  findFreePlace,
  fittingCoverings,
  interiorAppearance,
  interiorFloorTexture,
  legacyProjectRoom,
  linkedProjectGeometry,
  mostLeaves,
  normaliseOpeningCoverings,
  pointOnDragPlane,
  specObstacleItems,
  wallsFacingCamera,
} from './index.ts'

const rectangle = (width: number, depth: number, x = 0, z = 0): PlanPoint[] => [
  { x, z },
  { x: x + width, z },
  { x: x + width, z: z + depth },
  { x, z: z + depth },
]
const fourByThree = vertices('0 0, 4000 0, 4000 3000, 0 3000')
const room = (more: object, points: unknown = fourByThree) =>
  built({ measurement: { mode: 'contour', vertices: points, heightMm: 2700 }, ...more })

describe('blinds of a window', () => {
  const openings = [
    { id: 'w', type: 'window', width: 1.2 },
    { id: 'narrow', type: 'window', width: 0.35 },
    { id: 'b', type: 'glass_door_balcony', width: 1.6 },
    { id: 'd', type: 'door', width: 0.9 },
  ]
  const roller = (openingId: unknown, leaves: unknown) => ({
    openingId,
    covering: 'roller',
    leaves,
  })
  // The 41 entries also repeat one window, yet the list error is expected, so the length has to be
  // judged before the repeats.
  const cases: [what: string, value: unknown, error: RegExp][] = [
    ['null', null, /ожидается список/],
    ['41 of them', Array(41).fill(roller('w', [0])), /ожидается список/],
    ['a window named twice', [roller('w', [0]), roller('w', [0])], /без повторов/],
    ['a door', [roller('d', [0])], /без повторов/],
    ['no record', [null], /без повторов/],
    ['nine leaves', [roller('b', Array(9).fill(0))], /1–8 створок/],
    ['lowered by more than all', [roller('w', [1.01])], /1–8 створок/],
    ['lowered by a text', [roller('w', ['0.5'])], /1–8 створок/],
    ['two leaves in 35 cm', [roller('narrow', [0, 0])], /слишком много створок/],
  ]
  test.each(cases)('%s: refused', (_what, value, error) =>
    expect(normaliseOpeningCoverings(value, openings).error).toMatch(error),
  )
  test('levels are kept to the hundredth, foreign fields are not', () => {
    // 0.425 goes up to 0.43, and `cloth` disappears. A missing value counts as an empty list,
    // although `null` is refused above.
    const given = [{ ...roller('b', [0.423, 0.425]), cloth: 'red' }]
    expect(normaliseOpeningCoverings(given, openings).value).toEqual([roller('b', [0.42, 0.43])])
    expect(normaliseOpeningCoverings(undefined, openings).value).toEqual([])
  })
  test('a narrower window loses leaves, a missing one its blinds', () => {
    // Five leaves fit into 1.2 m, where six are allowed; at 0.54 m only the first three levels
    // stay.
    const stored = [roller('w', [0, 0.1, 0.2, 0.3, 0.4]), roller('gone', [0]), null]
    const narrowed = [{ id: 'w', type: 'window', width: 0.54 }]
    expect(fittingCoverings(stored, openings)).toEqual([stored[0]])
    expect(fittingCoverings(stored, narrowed)).toEqual([roller('w', [0, 0.1, 0.2])])
  })
  test.each([
    [0.17, 0],
    [0.18, 1],
    [1.2, 6],
    [2, 8],
  ])('%d m hold up to %d leaves', (width, count) => expect(mostLeaves(width)).toBe(count))
})

describe('an older project without an estimate', () => {
  const door = (id: string, offset: number, width = 0.8) => ({
    id,
    type: 'door',
    wallIndex: 0,
    offset,
    width,
    height: 2,
    sill: 0,
  })
  test('becomes a room of the estimate; what does not fit is named', () => {
    // Offsets name the middle of a door 0.8 wide, so 'a' covers 0.6 to 1.4 and 'touches a' starts
    // at 1.4. The one at 0.44 begins 0.04 from the corner, inside the free margin of 0.05.
    const openings = [
      door('a', 1),
      door('touches a', 1.8),
      door('in a', 1.2),
      door('too near the corner', 0.44),
      { ...door('no wall', 1), wallIndex: 9 },
      { ...door('broken', 3), sill: undefined },
    ]
    const answer = legacyProjectRoom({ contour: rectangle(4, 3), height: 2.7, openings })
    expect(answer.skippedOpenings).toEqual(['in a', 'too near the corner', 'no wall', 'broken'])
    // The room's offset runs to the near edge instead: 1 m less half of 0.8 gives 600 mm. Wall
    // number 0 is called `v1` here, not `v0` as in the measured rooms below.
    expect(answer.room.openings[0]).toMatchObject({ wallId: 'v1', offsetMm: 600, widthMm: 800 })
    expect(buildRoomSpec(answer.room).spec?.openings).toHaveLength(2)
    expect(legacyProjectRoom({ contour: null, height: 2.7, openings: 'x' }).room.openings).toEqual(
      [],
    )
  })
})

describe('a measured room in the plain form', () => {
  const opening = (id: string, type: string, offsetMm: number, wallId = 'v0') => ({
    id,
    type,
    wallId,
    offsetMm,
    widthMm: 900,
    heightMm: 2000,
    sillMm: 0,
  })
  test('openings keep their wall and middle', () => {
    const spec = room({
      openings: [
        opening('balcony', 'glass_door_balcony', 1000),
        opening('corner', 'door', 20, 'v1'),
      ],
    })
    // The middle is 1000 + 450 mm, so 1.45. The other door starts 20 mm from its corner, less than
    // the margin of 50, and is listed under its measured id. Passing `newId` makes the new id
    // predictable.
    const plain = linkedProjectGeometry(spec, { newId: () => 'new' })
    expect(plain.contour).toEqual(rectangle(4, 3))
    expect(plain.openings).toEqual([
      {
        id: 'new',
        sourceId: 'balcony',
        type: 'door',
        wallIndex: 0,
        offset: 1.45,
        width: 0.9,
        height: 2,
        sill: 0,
      },
    ])
    expect(plain.omittedOpenings).toEqual(['corner'])
  })
  test('one arc, and no wall number holds any more', () => {
    // A single bend is enough to drop the opening, as wall numbers no longer match the contour's
    // points.
    const bent = vertices('0 0, 4000 0, 4000 3000, 0 3000', { 2: [300, 'out'] })
    const spec = room({ openings: [opening('o', 'door', 1000)] }, bent)
    expect(linkedProjectGeometry(spec)).toMatchObject({ openings: [], omittedOpenings: ['o'] })
  })
})

describe('the ceiling', () => {
  const twoLevels = room({
    ceilingZones: [level('low', 2430, '0 0, 2000 0, 2000 3000, 0 3000')],
  })
  test('a wall under two levels gives two pieces', () => {
    const pieces = ceilingEdges(twoLevels).filter(({ wallId }) => wallId === 'v0')
    expect(pieces.map(({ height }) => height).sort()).toEqual([2.43, 2.7])
    // The low level ends at x = 2 and divides both 4 m walls: two pieces on each of them and one
    // on each short wall make six.
    expect(ceilingEdges(twoLevels)).toHaveLength(6)
  })
  test('a wardrobe cuts only the level that it reaches', () => {
    // The wardrobe spans x from 1.5 to 2.5, half of it under the low level: 0.5 × 0.6 gives the
    // 0.3 cut out. The box is as high but cuts nothing because of its type.
    const wardrobe = { type: 'wardrobe', x: 2, z: 1, width: 1, depth: 0.6, height: 2.43 }
    const { pieces, cutArea } = ceilingCutouts(ceilingPolygons(twoLevels), [
      wardrobe,
      { ...wardrobe, z: 2, type: 'box' },
    ])
    const holes = pieces.map(({ height, holes }) => [height, holes.length])
    expect(holes).toEqual([
      [2.7, 0],
      [2.43, 1],
    ])
    expect(cutArea).toBeCloseTo(0.3, 9)
  })
  const cuts: [how: string, convex: PlanPoint[], area: number][] = [
    ['overlapping', rectangle(2, 2, 1, 1), 1],
    ['overlapping, drawn the other way', rectangle(2, 2, 1, 1).reverse(), 1],
    ['touching along a side', rectangle(2, 2, 2, 0), 0],
    ['touching at a corner', rectangle(2, 2, 2, 2), 0],
  ]
  test.each(cuts)('common part of two squares, %s', (_how, convex, area) => {
    const common = intersectWithConvex(rectangle(2, 2), convex)
    expect(common).toHaveLength(area ? 4 : 0)
    if (area) expect(Math.min(...common.map(({ x }) => x))).toBe(1)
  })
  test('a measured column stands where it was measured', () => {
    const column = {
      id: 'c',
      type: 'column',
      attach: 'floor',
      xMm: 2000,
      yMm: 1500,
      widthMm: 600,
      depthMm: 300,
      heightMm: 2700,
      rotationDeg: 30,
    }
    const spec = room({ obstacles: [column] })
    const [item] = specObstacleItems(spec)
    expect(item).toMatchObject({ id: 'spec:c', fixed: true, type: 'wardrobe', rotationY: -30 })
    // Corners may come in another order, so each one only has to match some measured corner. A
    // turn with the wrong sign would fail here, since the column is 600 by 300.
    for (const { x, z } of item ? itemCorners(item) : [])
      expect(spec.obstacles[0]?.corners.some((p) => Math.hypot(p.x - x, p.z - z) < 1e-9)).toBe(true)
    expect(specObstacleItems(null)).toEqual([])
  })
})

test('finishes outside the table fall back; a name of every object is no finish', () => {
  expect(interiorAppearance({ wall: 'warm', floor: 'stone' })).toEqual({
    wall: { color: '#e9e1d7', roughness: 0.86 },
    floor: { color: '#b9b6ae', roughness: 0.72, kind: 'stone', tileMetres: 1.3 },
  })
  const standard = interiorAppearance(undefined)
  expect(standard.floor.color).toBe('#9f8c76')
  // Plain objects inherit these two names, so a lookup without the own-key check would find a
  // function instead of a finish.
  expect(interiorAppearance({ wall: 'constructor', floor: 'toString' })).toEqual(standard)
})

test('the grain of a wooden floor wanders along its boards', () => {
  // The second row, 128 pixels of four bytes; the first is all seam. The shades depend on how many
  // random draws come before them, so adding or moving a draw in the texture changes them.
  const second = interiorFloorTexture('wood').subarray(4 * 128, 8 * 128)
  const shades = [0, 16, 32, 48, 64, 80, 96, 112].map((x) => second[4 * x])
  expect(shades).toEqual([249, 249, 251, 248, 246, 249, 250, 251])
})

test.each([
  ['stone', 249],
  ['wood', 252],
])('the floor’s picture holds no light: %s', (kind, brightest) => {
  // Stone reaches at most 246 + 3 = 249, wood 3 more through its wave; 208 is the seam. Every
  // fourth byte is opacity and is left out.
  const data = interiorFloorTexture(kind)
  const shades = data.filter((_value, index) => index % 4 !== 3)
  expect([Math.min(...shades), Math.max(...shades)]).toEqual([208, brightest])
  expect(data.slice(0, 512).every((value, index) => value === (index % 4 === 3 ? 255 : 208))).toBe(
    true,
  )
})

describe('looking into the room from outside', () => {
  const outline = rectangle(4, 3)
  const walls = outline.map((a, index) => ({
    id: `w${index}`,
    a,
    b: outline[(index + 1) % 4] as PlanPoint,
  }))
  // Three centimetres are within the margin of 0.05, so no wall is hidden. The point (5, 4) lies 1
  // m beyond both the wall at x = 4 and the one at z = 3.
  const cases: [where: string, x: number, z: number, hidden: string[]][] = [
    ['inside', 2, 1, []],
    ['a metre in front of one wall', 2, -1, ['w0']],
    ['three centimetres outside', 2, -0.03, []],
    ['off a corner', 5, 4, ['w1', 'w2']],
  ]
  test.each(cases)('%s', (_where, x, z, hidden) => {
    expect(wallsFacingCamera(walls, outline, { x, z })).toEqual(hidden)
    expect(wallsFacingCamera(walls, [...outline].reverse(), { x, z })).not.toEqual(['w3'])
  })
})

describe('a free place', () => {
  const outline = rectangle(4, 3)
  const wardrobe = { width: 1.2, depth: 0.6 }

  test('in an empty room is its middle', () => {
    expect(findFreePlace(outline, { fits: () => true })).toEqual({ x: 2, z: 1.5, rotationY: 0 })
  })
  test('is a gap of just the item’s width, which no grid hits', () => {
    // The blocks end at 1.206 and begin at 2.407, leaving 1.201 for an item of 1.2: its centre
    // must lie between 1.806 and 1.807, which places rounded to centimetres miss.
    const standing = [
      { x: 0.603, z: 1.5, width: 1.206, depth: 3 },
      { x: 3.2035, z: 1.5, width: 1.593, depth: 3 },
    ]
    const fits = (place: PlanPoint & { rotationY: number }) => {
      const item = { ...wardrobe, ...place }
      return (
        itemFitsPolygon(item, outline) &&
        !standing.some((other) => rotatedRectanglesOverlap(item, other))
      )
    }
    const blocks = standing.map(itemCorners)
    // The standing clock keeps a slow machine from using up the time budget.
    const options = { fits, size: wardrobe, blocks, turns: [0], now: () => 0 }
    expect(findFreePlace(outline, { ...options, size: null })).toBeNull()
    const found = findFreePlace(outline, options)
    expect([1.806, 1.807]).toContain(found?.x)
  })
  test('turned only when nothing fits unturned', () => {
    const fits = ({ rotationY }: { rotationY: number }) => rotationY === 90
    expect(findFreePlace(outline, { fits })?.rotationY).toBe(90)
    expect(findFreePlace(outline, { fits: () => false, size: wardrobe })).toBeNull()
  })
})

describe('dragging', () => {
  const grabbed = { x: 0, y: 0, z: -2 }
  const down = (degrees: number) => ({
    x: 0,
    y: -Math.sin((degrees * Math.PI) / 180),
    z: -Math.cos((degrees * Math.PI) / 180),
  })
  test('runs on the floor, or upright under a flat look', () => {
    // What counts is the sine of the angle: 0.5 at 30° is above the limit of 0.2, while 0.087 at
    // 5° is below it and gives the upright plane.
    expect(dragPlane(down(30), grabbed).normal).toEqual({ x: 0, y: 1, z: 0 })
    expect(dragPlane(down(90), grabbed).normal).toEqual({ x: 0, y: 1, z: 0 })
    expect(dragPlane(down(5), grabbed).normal).toEqual({ x: 0, y: 0, z: -1 })
  })
  const floor = { normal: { x: 0, y: 1, z: 0 }, point: { x: 0, y: 0, z: 0 } }
  // From 1.5 m up at 30°, the floor is met 1.5 / tan 30° = 2.598 m ahead. Looking up would meet it
  // behind the eye, and 201 m exceeds the default reach of 200.
  const cases: [how: string, height: number, direction: ReturnType<typeof down>, x: boolean][] = [
    ['meets the floor', 1.5, down(30), true],
    ['runs along it', 1.5, down(0), false],
    ['looks up', 1.5, down(-30), false],
    ['meets it 201 m away', 201, down(90), false],
  ]
  test.each(cases)('a ray that %s', (_how, y, direction, meets) => {
    const point = pointOnDragPlane({ x: 0, y, z: 0 }, direction, floor)
    if (meets) expect(point?.z).toBeCloseTo(-2.598, 3)
    else expect(point).toBeNull()
  })
})
