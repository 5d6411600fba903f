/*
 * Runs whole rooms through `evaluateMeasurement` and checks the status, message, places or area
 * that come back. `measuredRoom` turns known corners into drawn points and a record of lengths;
 * its second argument lists diagonals and its third the corners marked as right, counted from 1 as
 * in `p1`. Most tests then disturb one side of that pair: either the drawing is bent, stretched or
 * shrunk while the record stays true, or a length is changed or cleared while the drawing stays.
 * Expected numbers therefore come from the true corners.
 */
import { expect, test } from 'vitest'
import { evaluateMeasurement } from './evaluate.ts'
import { clearDiagonalLength, clearEdgeLength, setEdgeLength } from './record.ts'
import { inCm, measuredRoom, pairsOf, type SampleRoom, seededRandom } from './sample-rooms.ts'
import type { ContourMeasurement } from './types.ts'

/**
 * Has to match `TEXT.solved` in mixed.ts word for word. A fitted room carries another message, so
 * this one shows that the corners were right as first placed.
 */
const STEP_BY_STEP = 'Форма с косыми углами рассчитана по сторонам и подтверждённым прямым углам.'

type Place = [x: number, y: number]

const TRAPEZIUM: Place[] = [
  [0, 0],
  [4000, 0],
  [4000, 3000],
  [0, 2000],
]
const BAY: Place[] = [
  [0, 0],
  [4000, 0],
  [4000, 3000],
  [2100, 4100],
  [0, 3000],
]
/** Two triangles joined by three lengths: the far one can only be placed as a whole. */
const GROUP: Place[] = [
  [0, 0],
  [4000, 0],
  [5000, 2500],
  [4600, 5200],
  [2300, 6100],
  [-700, 4100],
]
/**
 * Six sides and three diagonals are nine lengths, just what six corners need: twelve coordinates
 * less three for shifting and turning the whole. After p3, each of p4, p5 and p6 has only one
 * placed neighbour, so placing one by one stops there.
 */
const group = measuredRoom(GROUP, [
  [1, 3],
  [4, 6],
  [2, 5],
])

/**
 * The record is passed apart from the room, so a test can alter a length and keep the drawing.
 */
function evaluate({ points }: SampleRoom, record: ContourMeasurement) {
  return evaluateMeasurement(points, true, record)
}

/**
 * With right angles at p1 and p2 the walls lead to both neighbours. With p2 alone, p4 of the
 * trapezium comes from its distances to p1 and p3. The bay's tip comes from p3 and p5 and could
 * lie on either side of the line between them.
 */
const solvable: [what: string, room: SampleRoom, places: Place[]][] = [
  ['a slanted wall between two right angles', measuredRoom(TRAPEZIUM, [], [1, 2]), TRAPEZIUM],
  ['one right angle, the last corner from two sides', measuredRoom(TRAPEZIUM, [], [2]), TRAPEZIUM],
  ['a bay whose tip is placed as it is drawn', measuredRoom(BAY, [], [1, 2]), BAY],
]
for (const [what, room, places] of solvable)
  test(what, () => {
    const { message, solved } = evaluate(room, room.record)
    expect(message).toBe(STEP_BY_STEP)
    solved?.points.forEach(({ xMm, yMm }, index) => {
      const [x, y] = places[index] as Place
      // Places compare directly because p1 is solved at the origin with the first side along x, as
      // in the lists above. The 2 mm leave room for rounding.
      expect(Math.hypot(xMm - x, yMm - y)).toBeLessThan(2)
    })
    // Without a solution the loop above checks nothing, but `undefined` fails here.
    expect(solved?.sensitivity).toBeLessThan(8)
    expect(solved).toMatchObject({ unstable: false, unstablePointId: null })
  })

test('a bay drawn far too small for its first wall still stands out of the room', () => {
  const room = measuredRoom(BAY, [], [1, 2])
  // Scaled by its first wall, 400 to 4000, this drawing puts the tip at y 2050 and its neighbours
  // at 1500. The tip's two possible spots are y 4100 and 1900, and the nearer one is wrong. Only
  // the side of the line p3–p5 on which it is drawn gives 12 + 2.2 = 14.2 m² instead of 9.8.
  const drawn: Place[] = [
    [0, 0],
    [400, 0],
    [400, 150],
    [210, 205],
    [0, 150],
  ]
  const points = drawn.map(([x, y], index) => ({ id: `p${index + 1}`, x, y }))
  expect(evaluateMeasurement(points, true, room.record).solved?.areaM2Display).toBe(14.2)
})

/**
 * Coordinates are in centimetres. The first area is 4.04 × 3.29 = 13.29 m² plus a bay of 0.72 ×
 * (3.22 + 2.21) / 2 = 1.95 m².
 */
const unsteady: [
  what: string,
  corners: string,
  drawn: string,
  diagonals: string,
  rightAngles: number[],
  areaM2: number,
][] = [
  [
    'a bay',
    '0,329 0,0 404,0 404,329 365,329 315,401 94,401 43,329',
    '-37,320 -7,20 418,6 428,310 388,311 307,417 81,383 70,311',
    '2,7',
    [1, 2, 3, 4],
    15.25,
  ],
  [
    'an octagon',
    '110,0 320,0 440,80 440,230 390,300 90,300 0,220 0,40',
    '130,30 320,20 430,100 400,220 380,290 60,310 30,180 20,80',
    '3,8 4,7 2,5 1,5 3,5 3,7',
    [],
    11.97,
  ],
  [
    'a hall with two bays',
    '0,0 800,0 800,440 780,440 750,490 490,490 450,440 320,440 260,520 80,520 50,440 0,440',
    '40,-10 830,30 820,480 800,540 830,540 530,530 510,470 330,460 290,590 90,630 90,490 10,500',
    '2,10 1,7 1,11 1,9 2,6 8,10',
    [1, 2, 3, 12],
    38.48,
  ],
]
test.each(unsteady)('%s turns as an unsteady finger drew it', (_, corners, drawn, ...typed) => {
  const [diagonals, rightAngles, areaM2] = typed
  // Only the record is taken from the true corners and only the points from the drawing. They fit
  // together because both number their points alike.
  const { record } = measuredRoom(inCm(corners), pairsOf(diagonals), rightAngles)
  const { points } = measuredRoom(inCm(drawn))
  const { solved } = evaluateMeasurement(points, true, record)
  expect(solved?.areaM2Display).toBeCloseTo(areaM2, 1)
})

test('right lengths give the right area, however wide the room was drawn and whichever marks it has', () => {
  const random = seededRandom(5)
  const between = (from: number, to: number) => Math.round(from + random() * (to - from))
  const wrong: unknown[] = []
  for (let count = 0; count < 400; count += 1) {
    const [width, depth] = [between(2000, 6000), between(2000, 6000)]
    // Keeping 400 mm from the outer walls makes each of the six walls at least that long.
    const [x, y] = [between(400, width - 400), between(400, depth - 400)]
    const room: Place[] = [
      [0, 0],
      [width, 0],
      [width, y],
      [x, y],
      [x, depth],
      [0, depth],
    ]
    const first = between(0, 5)
    // Any corner may become p1, so the first wall, from which placing begins, varies too.
    const places = [...room.slice(first), ...room.slice(0, first)]
    // One to three right corners stay unmarked. The comparator draws from the same random
    // sequence, so the number of comparisons also affects the rooms that follow.
    const marks = [1, 2, 3, 4, 5, 6].sort(() => random() - 0.5).slice(0, between(3, 5))
    const { points, record } = measuredRoom(places, [], marks)
    const stretch = 1 + random() * 0.45
    const drawn = points.map((point) => ({ ...point, x: point.x * stretch }))
    const { solved } = evaluateMeasurement(drawn, true, record)
    // The full rectangle less the notch: 4000 × 4000 with x and y at 2000 gives 16 − 4 = 12 m².
    const areaMm2 = width * depth - (width - x) * (depth - y)
    // A room without a solution counts as area 0 and so lands in the list, which shows all
    // failures at once.
    if (Math.abs((solved?.areaMm2 ?? 0) / areaMm2 - 1) > 0.02)
      wrong.push({ places, marks, stretch })
  }
  expect(wrong).toEqual([])
})

test('a missing digit is no reason to fold the room over', () => {
  const room = measuredRoom(
    [
      [0, 0],
      [4000, 0],
      [4000, 2000],
      [2000, 2000],
      [2000, 4000],
      [0, 4000],
    ],
    [],
    [1, 3, 4, 6],
  )
  // The side is 4000 long, so 400 is the same number short of a zero.
  const answer = evaluate(room, setEdgeLength(room.record, 'p6', 'p1', 400))
  expect(answer).toMatchObject({ status: 'conflict' })
  // This also passes when no suspect is named; it only rules out blaming a right angle.
  expect(answer.suspect?.kind).not.toBe('angle')
})

test('sides come before diagonals', () => {
  // The right angle at p1 fixes p4 and the diagonal fixes p3, so all corners could be placed
  // without the cleared side. It is asked for all the same.
  const room = measuredRoom(TRAPEZIUM, [[1, 3]], [1])
  expect(evaluate(room, clearEdgeLength(room.record, 'p3', 'p4'))).toEqual({
    status: 'needs-diagonals',
    missingEdgeKeys: ['p3|p4'],
    message:
      'Сначала измерьте все стороны контура (осталось 1), потом при необходимости — диагонали.',
  })
})

test('corners that only hold each other are placed together', () => {
  const { message, solved } = evaluate(group, group.record)
  expect(message).toBe('Форма рассчитана.')
  expect(solved).toMatchObject({ fitted: true, adjustments: [] })
  // The zeros stand in for a missing solution, which then misses p5 by some 6500 mm and fails.
  const { xMm = 0, yMm = 0 } = solved?.points[4] ?? {}
  expect(Math.hypot(xMm - 2300, yMm - 6100)).toBeLessThan(20)
  // Without this diagonal the far triangle hangs on two lengths and can swing, so all three of its
  // corners are reported.
  expect(evaluate(group, clearDiagonalLength(group.record, 'p2', 'p5'))).toEqual({
    status: 'needs-diagonals',
    missingPointIds: ['p4', 'p5', 'p6'],
    message:
      'Размеров не хватает, чтобы рассчитать 3 точки контура. Измерьте диагональ между любыми двумя точками рядом с ней — не обязательно от первой точки.',
  })
})

test('two lengths that do not meet are reported with the points they start from', () => {
  const room = measuredRoom(TRAPEZIUM, [[1, 3]])
  // The diagonal p1–p3 is 5000, but 4000 + 500 falls short of it.
  expect(evaluate(room, setEdgeLength(room.record, 'p2', 'p3', 500))).toEqual({
    status: 'conflict',
    conflictPointId: 'p3',
    conflictReferenceIds: ['p1', 'p2'],
    message:
      'Размеры вокруг одной из точек не сходятся в треугольник. Проверьте стороны и диагонали рядом с ней.',
  })
})

test('a side 1 cm off is corrected where the shape is held, and named where it is 30 cm off', () => {
  const room = measuredRoom(
    BAY,
    [
      [1, 3],
      [2, 5],
      [1, 4],
      [2, 4],
    ],
    [1, 2],
  )
  // The true side is √(2100² + 1100²) ≈ 2371. Nine lengths and two right angles exceed the seven
  // numbers that fix five corners, so the rest can expose a wrong one.
  const slightly = evaluate(room, setEdgeLength(room.record, 'p4', 'p5', 2371 + 12))
  expect(slightly.solved?.adjustments?.[0]).toMatchObject({ kind: 'edge', key: 'p4|p5' })
  expect(evaluate(room, setEdgeLength(room.record, 'p4', 'p5', 2371 + 300))).toMatchObject({
    conflictKind: 'suspect',
    suspect: { key: 'p4|p5', expectedMm: 2371 },
  })
})

test('no length is accused where another one explains the misfit as well', () => {
  const room = measuredRoom(
    [
      [0, 0],
      [2400, 0],
      [2400, 460],
      [5600, 60],
      [5240, -440],
      [7300, -440],
      [7300, -3200],
      [1420, -3200],
      [1420, -1100],
      [0, -1100],
    ],
    [[2, 9]],
    [1, 2, 6, 7, 8, 9, 10],
  )
  // A longer wall between p9 and p10 would do too, but the fit without it is slow to get there.
  const answer = evaluate(room, setEdgeLength(room.record, 'p1', 'p2', 1350))
  expect(answer).toMatchObject({ status: 'conflict', conflictPointId: 'p4' })
  expect(answer).not.toHaveProperty('suspect')
})

test('a marked corner drawn almost straight stops the walk only where it is needed', () => {
  const flat: Place[] = [
    [0, 0],
    [4000, 0],
    [4000, 3000],
    [2000, 3100],
    [0, 3000],
  ]
  // The walk from the first wall turns at p2 and p3 and then needs a direction at p4, which bends
  // by only about 6°. In the other room it ends at the unmarked p3, and p4 is reached by
  // distances.
  const onTheWay = measuredRoom(flat, [], [2, 3, 4])
  const elsewhere = measuredRoom(flat, [[1, 4]], [2, 4])
  expect(evaluate(onTheWay, onTheWay.record).status).toBe('unsupported-skew')
  expect(evaluate(elsewhere, elsewhere.record).status).not.toBe('unsupported-skew')
})

test('two first points in one spot', () => {
  const room = measuredRoom(TRAPEZIUM, [[1, 3]])
  // All lengths are still typed, but a first side of zero length gives the drawing neither scale
  // nor direction.
  const points = room.points.map((point, i) => (i === 1 ? { ...point, x: 0, y: 0 } : point))
  expect(evaluateMeasurement(points, true, room.record)).toEqual({
    status: 'invalid',
    message: 'Первая сторона черновика имеет нулевую длину.',
  })
})
