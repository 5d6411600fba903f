/*
 * Checks the Russian size lines of a room by using them as a reader would. The first test rebuilds
 * each contour from its printed lengths, so a missing or wrong length shows as a misplaced corner:
 * printedLengths turns the text back into numbers, and nextCorner finds an order in which corners
 * can be placed. The second reads from the cut-out's row where the hole lies. The third gives
 * shapeWarnings a contour together with its typed measurements and looks at the first warning.
 */
import { expect, test } from 'vitest'
import {
  inCm,
  measuredRoom,
  pairsOf,
  type SampleRoom,
} from '../../../src/core/contour-measurement/sample-rooms.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../src/core/estimate-model/types.ts'
import { contourOrientation, vertexLabel } from '../../../src/core/measurement-plan/index.ts'
import type { ContourVertex, Point } from '../../../src/core/measurement-plan/types.ts'
import { cutout, vertices } from '../../../src/core/room-spec/sample-rooms.ts'
import { cuttingSizes, shapeWarnings } from './workshop.ts'

const rooms: [what: string, plan: string, arcs?: Parameters<typeof vertices>[1]][] = [
  ['a slanted room', '0 0, 4200 150, 4950 2100, 3105 3900, -207 3207'],
  ['a bay', '0 0, 1203 0, 1654 -708, 2957 -711, 3402 0, 4605 0, 4605 3817, 0 3817'],
  [
    'a room with a ledge, counted the other way round',
    '0 0, 0 4005, 5000 4005, 5000 0, 2203 0, 2203 120, 2000 120, 2000 0',
  ],
  ['a room with a curved wall', '0 0, 4000 0, 3900 3000, 0 3000', { 1: [603, 'out'] }],
]

test.each(rooms)('%s can be cut by its printed lengths alone', (_what, plan, arcs) => {
  const room = vertices(plan, arcs) as ContourVertex[]
  const lengthMm = printedLengths(room)
  // The first wall lies as on the plan, which also shows the side of each further corner.
  const corners: (Point | undefined)[] = room.slice(0, 2)
  for (let found = 2; found < room.length; found += 1) {
    const [corner, a, b] = nextCorner(room.length, corners, lengthMm)
    // Two lengths fit two points, one on either side of the line from a to b. A corner named
    // between a and b is taken to lie on the other side than one named before or after both. The
    // orientation turns this round for rooms counted the other way.
    const side = contourOrientation(room) * (a < corner && corner < b ? -1 : 1)
    const [from, to] = [corners[a], corners[b]] as [Point, Point]
    const [toA, toB, base] = [lengthMm(corner, a), lengthMm(corner, b), lengthMm(a, b)]
    // By the law of cosines, how far along the line from a the corner lies. With toA 3000, toB
    // 5000 and base 4000 this is 0, so the corner stands square to the line at a, and 3000 aside.
    const along = (toA ** 2 - toB ** 2 + base ** 2) / (2 * base)
    const aside = side * Math.sqrt(toA ** 2 - along ** 2)
    const [x, y] = [(to.xMm - from.xMm) / base, (to.yMm - from.yMm) / base]
    corners[corner] = {
      xMm: from.xMm + along * x - aside * y,
      yMm: from.yMm + along * y + aside * x,
    }
  }
  const errors = room.map(({ xMm, yMm }, index) =>
    Math.hypot(xMm - (corners[index]?.xMm ?? 0), yMm - (corners[index]?.yMm ?? 0)),
  )
  // Lengths that form no triangle give NaN, which fails here too.
  expect(Math.max(...errors)).toBeLessThan(3)
})

const L_SHAPE = '0 0, 5000 0, 5000 2500, 3000 2500, 3000 4000, 0 4000'
const ROUND = '0 2000, 4000 2000'
const arcs = { 0: [2000, 'out'], 1: [2000, 'out'] } as const
const pipe = cutout('circle', '300 300', '120 × 120')
/**
 * Distances run to the hole's edge: a pipe of 120 mm at 300 300 leaves 300 - 60 = 240 mm, told as
 * 24 см. In the second case the line of CD passes closer than DE and EF do to the centre's far
 * side, but that wall ends at x = 3000, so it is not named.
 */
const places: [what: string, plan: string, hole: typeof pipe, place: string][] = [
  ['near a corner', '0 0, 3000 0, 3000 3000, 0 3000', pipe, 'край от AB 24 см, край от DA 24 см'],
  [
    'behind the line of a wall that ends before it',
    L_SHAPE,
    cutout('circle', '2800 2800', '120 × 120'),
    'край от DE 14 см, край от EF 114 см',
  ],
  [
    'in a round room',
    ROUND,
    cutout('rect', '2000 2000', '300 × 200', 20),
    'центр от A 200 см, от B 200 см, 30 см под углом 20° к хорде AB',
  ],
  [
    'with its longer side across the nearest wall',
    L_SHAPE,
    cutout('rect', '250 2000', '450 × 400'),
    'край от FA 2,5 см, край от AB 180 см, 45 см вдоль AB',
  ],
  [
    'at a slanted wall',
    '0 0, 4000 0, 4000 2000, 2000 4000, 0 4000',
    cutout('rect', '2800 2800', '400 × 450', 45),
    'край от CD 8,3 см, край от AB 249,9 см, 45 см вдоль CD',
  ],
  [
    'that is turned, in a room counted the other way round',
    '0 0, 0 3000, 4000 3000, 4000 0',
    cutout('rect', '400 1500', '300 × 200', 70),
    'край от AB 25,5 см, край от BC 132,5 см, 30 см под углом 20° к AB',
  ],
  [
    'along a wall that its tape has made a little slanted',
    '0 0, 4200 0, 4212 3000, 8 3010',
    cutout('rect', '3800 2600', '450 × 400'),
    'край от BC 18,5 см, край от CD 20 см, 45 см вдоль CD',
  ],
  [
    'that is square, along a wall',
    L_SHAPE,
    cutout('rect', '250 2000', '400 × 400', 90),
    'край от FA 5 см, край от AB 180 см',
  ],
]
test.each(places)('a cut-out %s is found by its distances', (_what, plan, hole, place) => {
  const room = { vertices: vertices(plan, plan === ROUND ? arcs : {}), cutouts: [hole] }
  const sizes = cuttingSizes(room as RoomMeasurement).at(-1)?.[1]
  // Cut-outs come last among the rows. The piece before the first "см" is the hole's own size,
  // which is not compared here.
  expect(sizes?.replaceAll('\u00A0', ' ').split(' см, ').slice(1).join(' см, ')).toBe(place)
})

const needed = measuredRoom(inCm('0,0 400,0 450,250 0,300'), pairsOf('1,3'))
const twoRooms = measuredRoom(inCm('248,73 122,73 122,388 0,388 0,0 248,0'), [], [2, 3, 5])
const drawings: [what: string, room: SampleRoom, stretchMm: number, told: RegExp | undefined][] = [
  ['fits two rooms', twoRooms, 0, /^Форма определена ненадёжно: .* диагональ к углу [A-F]\.$/],
  ['fits two rooms, but is not the one that is cut', twoRooms, 300, undefined],
  ['has no number to check by', needed, 0, undefined],
]
test.each(drawings)('a drawing that %s', (_what, { points, record, corners }, stretchMm, told) => {
  // Widens the contour while the typed record stays as it was. A corner at x = 0 keeps its place;
  // if it moved as well, the room would only shift.
  const contour = corners.map(({ x, y }, index) => ({
    id: `p${index + 1}`,
    xMm: x && x + stretchMm,
    yMm: y,
  }))
  const room = {
    measurement: { vertices: contour },
    contourSketch: { points, closed: true, nextSeq: 9 },
    contourMeasurement: record,
  }
  const [warning] = shapeWarnings(room as EstimateRoom)
  if (told) expect(warning).toMatch(told)
  else expect(warning).toBeUndefined()
})

/** Answers the length between two corners, or 0 where the paper has none. */
function printedLengths(room: ContourVertex[]) {
  const rows = cuttingSizes({ vertices: room } as RoomMeasurement).map(([, sizes]) => sizes)
  // Reads "AB 420,3" as 4203 mm. A wall that curves outwards counts by its chord; the height of
  // its arc follows no pair of letters and is passed over.
  const found = rows
    .join(' · ')
    .matchAll(/([A-Z])\u2011?([A-Z])(?: наружу: хорда)?\s(\d+(?:,\d)?)/g)
  const lengths = new Map(
    Array.from(found, ([, from = '', to = '', cm = '']) => [
      from + to,
      10 * Number(cm.replace(',', '.')),
    ]),
  )
  // The wall that closes the contour is printed as DA, not AD, so both orders are tried.
  return (a: number, b: number) =>
    lengths.get(vertexLabel(a) + vertexLabel(b)) ??
    lengths.get(vertexLabel(b) + vertexLabel(a)) ??
    0
}

/** A corner that has a length to both ends of a known one. */
function nextCorner(
  count: number,
  corners: (Point | undefined)[],
  lengthMm: (a: number, b: number) => number,
): [corner: number, a: number, b: number] {
  // Corners 0 and 1 are given. The caller's test of the side relies on a being below b. A length
  // of 0 makes the product 0, so a pair counts only when all three lengths are printed.
  for (let corner = 2; corner < count; corner += 1)
    for (let b = 1; b < count && !corners[corner]; b += 1)
      for (let a = 0; a < b; a += 1)
        if (corners[a] && corners[b] && lengthMm(a, b) * lengthMm(corner, a) * lengthMm(corner, b))
          return [corner, a, b]
  throw new Error('the printed lengths leave a corner open')
}
