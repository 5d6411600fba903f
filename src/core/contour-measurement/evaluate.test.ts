/*
 * Checks the way from a sketch and its typed numbers to a solved room, or to the refusal that a
 * measurer reads. Rooms are given as true corners in millimetres, turned into a sketch with a
 * matching record, and then spoiled in one place, so each expected number follows from the true
 * shape. Most tests go through the remembered entry, whose answers are shared by the whole run;
 * the test of the memory therefore counts its own inputs. The last tests feed in damaged and
 * oversized input.
 */
import { expect, test } from 'vitest'
import { evaluateMeasurement, measurementPreview } from './index.ts'
import { clearEdgeLength, setDiagonalLength, setEdgeLength } from './record.ts'
import { measuredRoom, randomRoom, type SampleRoom, seededRandom } from './sample-rooms.ts'
import type { ContourMeasurement, MeasurementEvaluation, SolvedContour } from './types.ts'

type Place = [x: number, y: number]

const RECTANGLE: Place[] = [
  [0, 0],
  [3000, 0],
  [3000, 2000],
  [0, 2000],
]
const L_SHAPE: Place[] = [
  [0, 0],
  [5000, 0],
  [5000, 2000],
  [3000, 2000],
  [3000, 4000],
  [0, 4000],
]
/**
 * No diagonals are measured here and all corners are confirmed as right, which sends these rooms
 * to the right-angled solver unless a test changes the record.
 */
const rectangle = measuredRoom(RECTANGLE, [], 'all')
const lShape = measuredRoom(L_SHAPE, [], 'all')

function evaluate({ points }: SampleRoom, record: ContourMeasurement): MeasurementEvaluation {
  return evaluateMeasurement(points, true, record)
}

/**
 * Throws the evaluation's own message, so a test that expected a shape fails with the reason for
 * the refusal. The record can differ from the room's own, which lets a test change a number and
 * keep the drawing.
 */
function solve(room: SampleRoom, record = room.record): SolvedContour {
  const { solved, message } = evaluate(room, record)
  if (!solved) throw new Error(message)
  return solved
}

function places({ points }: SolvedContour): Place[] {
  return points.map(({ xMm, yMm }) => [xMm, yMm])
}

// The factors 0.8 and 0.6 form a pure rotation, as 0.64 + 0.36 = 1, so the drawing is tilted but
// not distorted. The solved room must still come out along the axes with its first corner at zero.
test('an L-shaped room drawn askew comes out to the millimetre from four typed sides', () => {
  const tilted = {
    ...lShape,
    points: lShape.points.map(({ id, x, y }) => ({
      id,
      x: x * 0.8 - y * 0.6,
      y: x * 0.6 + y * 0.8,
    })),
  }
  // Each axis can do without one side: p1|p2 follows as 2000 + 3000 = 5000 from the sides
  // opposite, and p6|p1 as 2000 + 2000 = 4000.
  const record = clearEdgeLength(clearEdgeLength(lShape.record, 'p1', 'p2'), 'p6', 'p1')
  const solved = solve(tilted, record)
  expect(places(solved)).toEqual(L_SHAPE)
  expect(solved.edgeLengthsMm['p1|p2']).toEqual({ lengthMm: 5000, source: 'derived' })
  expect(solved.edgeLengthsMm['p2|p3']).toEqual({ lengthMm: 2000, source: 'measured' })
  expect(solved).toMatchObject({ areaMm2: 16e6, areaM2Display: 16, perimeterMDisplay: 18 })
  expect(solved).not.toHaveProperty('fitted')
})

test('a room drawn the other way round turns the other way', () => {
  const mirrored = measuredRoom(
    RECTANGLE.map(([x, y]): Place => [x, -y]),
    [],
    'all',
  )
  // Negating 0 gives -0, which toEqual tells apart from 0, hence the special case.
  expect(places(solve(mirrored))).toEqual(RECTANGLE.map(([x, y]) => [x, y === 0 ? 0 : -y]))
})

test('a centimetre of misclosure stays in the closing side', () => {
  const solved = solve(rectangle, setEdgeLength(rectangle.record, 'p3', 'p4', 3010))
  // The walk goes 3000 out and 3010 back, so p4 lands at x = -10 and the side p4|p1 leans by that
  // much. No typed length is altered.
  expect(places(solved)[3]).toEqual([-10, 2000])
  expect(solved.edgeLengthsMm['p3|p4']).toEqual({ lengthMm: 3010, source: 'measured' })
})

// The 20 mm are halved between the two opposite walls: 3000 grows to 3010 and 3020 shrinks to
// 3010. The delta is the fitted length minus the measured one, so its sign tells which way a
// number was moved.
test('two centimetres are spread over the walls and shown as corrections', () => {
  const { message, solved } = evaluate(rectangle, setEdgeLength(rectangle.record, 'p3', 'p4', 3020))
  expect(message).toBe('Форма рассчитана с поправками — проверьте их и примите явно.')
  expect(solved?.adjustments).toEqual([
    {
      kind: 'edge',
      key: 'p1|p2',
      ids: ['p1', 'p2'],
      measuredMm: 3000,
      fittedMm: 3010,
      deltaMm: 10,
    },
    {
      kind: 'edge',
      key: 'p3|p4',
      ids: ['p3', 'p4'],
      measuredMm: 3020,
      fittedMm: 3010,
      deltaMm: -10,
    },
  ])
  expect(solved?.edgeLengthsMm['p3|p4']).toEqual({
    lengthMm: 3010,
    source: 'adjusted',
    measuredMm: 3020,
  })
})

// Two opposite walls of 3000 and 3200 mm contradict each other, but nothing else in the record
// tells which is wrong. The answer therefore names both and gives the sum of each side of the
// axis.
test('twenty centimetres are a contradiction: without diagonals, between both walls', () => {
  const wrong = setEdgeLength(rectangle.record, 'p3', 'p4', 3200)
  expect(evaluate(rectangle, wrong)).toEqual({
    status: 'conflict',
    conflictKind: 'closure',
    message:
      'Введённые размеры не сходятся: расхождение 200 мм между сторонами p1|p2, p3|p4. Проверьте эти размеры.',
    conflictEdgeKeys: ['p1|p2', 'p3|p4'],
    discrepancyMm: 200,
    axisConflicts: [
      {
        discrepancyMm: 200,
        sideAKeys: ['p1|p2'],
        sideASumMm: 3000,
        sideBKeys: ['p3|p4'],
        sideBSumMm: 3200,
      },
    ],
  })
})

test('with both diagonals the wrong wall is named, with its likely length', () => {
  const measured = measuredRoom(
    RECTANGLE,
    [
      [1, 3],
      [2, 4],
    ],
    'all',
  )
  // The diagonals still belong to the 3000 mm room, so they speak against the changed wall and
  // yield the length it should have.
  const answer = evaluate(measured, setEdgeLength(measured.record, 'p3', 'p4', 3200))
  expect(answer).toMatchObject({
    conflictKind: 'suspect',
    conflictEdgeKeys: ['p3|p4'],
    suspect: { kind: 'edge', key: 'p3|p4', measuredMm: 3200, expectedMm: 3000 },
    message:
      'Похоже, ошибка в размере p3|p4: введено 3200 мм, по остальным размерам выходит ≈3000 мм.',
  })
})

test('a corner marked as right that is not is named', () => {
  const trapezium: Place[] = [
    [0, 0],
    [4000, 0],
    [4700, 3000],
    [0, 3000],
  ]
  // The last argument confirms corners by number, counted from 1. Corners 1 and 4 really are
  // right; at corner 3 the walls meet at atan(3000 / 700) ≈ 76.9°, the angle the answer must
  // propose.
  const room = measuredRoom(
    trapezium,
    [
      [1, 3],
      [2, 4],
    ],
    [1, 3, 4],
  )
  expect(evaluate(room, room.record)).toMatchObject({
    conflictKind: 'suspect-angle',
    conflictPointId: 'p3',
    suspect: { kind: 'angle', key: 'p3', expectedDeg: 76.9 },
  })
})

test('a diagonal of a square room: 4 mm off is the tape, 5 mm off goes to the fit', () => {
  const near = setDiagonalLength(rectangle.record, 'p1', 'p3', 3609)
  const off = setDiagonalLength(rectangle.record, 'p1', 'p3', 3611)
  expect(solve(rectangle, near)).not.toHaveProperty('fitted')
  expect(solve(rectangle, off).fitted).toBe(true)
})

/**
 * Brings p3 close to the line from p2 to p4, so the drawing hardly shows which way the contour
 * turns there.
 */
const straight = rectangle.points.map((point, i) => (i === 2 ? { ...point, x: 75, y: 52 } : point))
/**
 * Swapping the last two corners makes the sides p2|p4 and p3|p1 run along the rectangle's
 * diagonals, where they cross.
 */
const crossed = [0, 1, 3, 2].map((i) => rectangle.points[i] as SampleRoom['points'][number])
/**
 * In the second case only p5|p6 = 3000 is known along the axis, so 5000 and 2000 fit as well as
 * 6000 and 3000. In the third, p3|p4 comes out as 5000 − 4960 = 40 mm. The answers are worked out
 * while this table is built, before the tests run.
 */
const unfinished: [what: string, answer: MeasurementEvaluation, expected: object][] = [
  [
    'an open sketch',
    evaluateMeasurement(rectangle.points, false, rectangle.record),
    { status: 'draft-open', message: 'Контур ещё не замкнут — сначала завершите набросок.' },
  ],
  [
    'two sides missing along one axis',
    evaluate(lShape, clearEdgeLength(clearEdgeLength(lShape.record, 'p1', 'p2'), 'p3', 'p4')),
    {
      status: 'under-constrained',
      missingEdgeKeys: ['p1|p2', 'p3|p4'],
      message: 'Не хватает размеров, чтобы рассчитать форму. Измерьте ещё стороны: p1|p2, p3|p4.',
    },
  ],
  [
    'a missing side that comes out at 40 mm',
    evaluate(lShape, setEdgeLength(clearEdgeLength(lShape.record, 'p3', 'p4'), 'p5', 'p6', 4960)),
    {
      conflictKind: 'derived-too-short',
      derivedEdgeKey: 'p3|p4',
      conflictEdgeKeys: ['p1|p2', 'p5|p6', 'p3|p4'],
    },
  ],
  [
    'a corner drawn almost straight',
    evaluateMeasurement(straight, true, rectangle.record),
    { status: 'unsupported-skew' },
  ],
  [
    'a drawing that crosses itself',
    evaluateMeasurement(crossed, true, rectangle.record),
    { status: 'unsupported-skew' },
  ],
]
for (const [what, answer, expected] of unfinished)
  test(what, () => {
    expect(answer).toMatchObject(expected)
  })

test('the same input gives the very same record until 64 others came', () => {
  const ask = (lengthMm: number) =>
    evaluate(rectangle, setEdgeLength(rectangle.record, 'p1', 'p2', lengthMm))
  const first = ask(7000)
  // With the first input these 63 fill the 64 places, whatever earlier tests had left there.
  for (let other = 1; other < 64; other++) ask(7000 + other)
  expect(ask(7000)).toBe(first)
  // The entry that came in first is dropped, and reading it just before does not renew it. So this
  // 65th input pushes out 7000, which is then computed afresh as an equal but different object.
  ask(7064)
  expect(ask(7000)).not.toBe(first)
  expect(ask(7000)).toEqual(first)
})

test('nothing that is given is changed', () => {
  const room = randomRoom(3, { corners: 8, isSquare: false, spareDiagonals: 2, blunderMm: 400 })
  // A deep copy is needed: a second reference would change along with the room and hide the fault.
  const before = structuredClone(room)
  evaluate(room, room.record)
  measurementPreview(room.points, true, room.record)
  expect(room).toEqual(before)
})

test('whatever a phone has stored gets an answer in good time', () => {
  // The fixed seed makes the damage repeatable. All rooms draw from this one sequence, so a single
  // room run alone would be damaged differently.
  const random = seededRandom(1)
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T
  const junk = [
    null,
    undefined,
    '',
    'x',
    -5,
    0,
    1e-9,
    1e300,
    Number.NaN,
    Infinity,
    [],
    {},
    true,
    3000,
  ]
  // Replaces about 6 % of the values at every level, including the whole list or record, and
  // copies the rest instead of changing it.
  const damage = (value: unknown, depth: number): unknown => {
    if (random() < 0.06) return pick(junk)
    if (typeof value !== 'object' || value === null || depth > 4) return value
    if (Array.isArray(value)) return value.map((item) => damage(item, depth + 1))
    return Object.fromEntries(Object.entries(value).map(([k, v]) => [k, damage(v, depth + 1)]))
  }
  for (let seed = 0; seed < 400; seed++) {
    const room = randomRoom(seed, { corners: 6, isSquare: seed % 2 === 0, spareDiagonals: 2 })
    const points = damage(room.points, 0) as SampleRoom['points']
    const record = damage(room.record, 0) as ContourMeasurement
    // The memory's key is built from the raw input first, so that step has to survive the damage
    // as well. Any answer will do, as long as nothing throws and there is a text to show.
    expect(evaluateMeasurement(points, true, record).message).toBeTypeOf('string')
    measurementPreview(points, true, record)
  }
})

test('a sketch of thousands of points is refused, not solved', () => {
  const room = randomRoom(1, { corners: 3000, isSquare: false })
  // The code matters here: a first side drawn with zero length is also answered as invalid.
  expect(evaluate(room, room.record)).toMatchObject({ status: 'invalid', code: 'too_many_points' })
})
