/*
 * Exercises the sketch module through its index: drawing and snapping points, closing, editing,
 * hit-testing, fitting the view and the undo history. Most tests build a sketch from bare
 * coordinates, call one or two operations and compare the returned sketch, since operations return
 * a result instead of changing their input. Where nothing has to change, `toBe` checks that the
 * very same object comes back. Coordinates that pass through trigonometry or division are compared
 * with a tolerance. Refusals are matched by a part of their Russian text, so rewording a message
 * can break a test.
 */
import { expect, test } from 'vitest'
import {
  addPoint,
  type ContourSketch,
  clampScale,
  closeOrthogonalSketch,
  closeSketch,
  computeFitTransform,
  createHistory,
  createSketch,
  deletePoint,
  findNearestEdge,
  findNearestPointIndex,
  insertPointOnEdge,
  lastSegmentAngleDeg,
  movePoint,
  pointLabel,
  pushHistory,
  redoHistory,
  reopenSketch,
  setLastSegmentAngle,
  snapRightAngle,
  undoHistory,
} from './index.ts'

type Place = [x: number, y: number]

/**
 * Ids run p1, p2, … in order and `nextSeq` is one past the last, just as if the points had been
 * added one by one.
 */
const drawn = (places: Place[], closed = false): ContourSketch => ({
  points: places.map(([x, y], index) => ({ id: `p${index + 1}`, x, y })),
  closed,
  nextSeq: places.length + 1,
})
const places = (sketch: ContourSketch) => sketch.points.map(({ x, y }) => [x, y])
const ids = (sketch: ContourSketch) => sketch.points.map((point) => point.id)

/**
 * One level side of 100 from the origin, so a right turn at its end keeps x at 100. The square
 * adds two corners to it, and its fourth side exists only when closed.
 */
const CORNER: Place[] = [
  [0, 0],
  [100, 0],
]
const SQUARE: Place[] = [...CORNER, [100, 100], [0, 100]]

test('letters name the points by their place', () => {
  // The places where the letters get longer: 26 single letters end at index 25, and 26 · 26 pairs
  // end at 701.
  expect([0, 25, 26, 27, 701, 702].map(pointLabel)).toEqual(['A', 'Z', 'AA', 'AB', 'ZZ', 'AAA'])
})

test('the first two points stay under the finger, the third turns by 90°', () => {
  const first = addPoint(createSketch(), { x: 0, y: 0 })
  expect(first).toEqual({
    sketch: { points: [{ id: 'p1', x: 0, y: 0 }], closed: false, nextSeq: 2 },
    snapped: false,
  })
  // Even with `perpendicularOnly` the second point stays put, as there is no earlier side to turn
  // from.
  const second = addPoint(first.sketch, { x: 100, y: 3 }, { perpendicularOnly: true })
  expect([second.snapped, second.sketch.points[1]]).toEqual([false, { id: 'p2', x: 100, y: 3 }])

  // The finger's side of the line decides between up and down, and its distance from the previous
  // point, √(20² + 50²) ≈ 53.85, becomes the length of the side.
  for (const side of [1, -1]) {
    const third = addPoint(drawn(CORNER), { x: 120, y: 50 * side }, { perpendicularOnly: true })
    expect(third.snapped).toBe(true)
    expect(third.sketch.points[2]?.x).toBe(100)
    expect(third.sketch.points[2]?.y).toBeCloseTo(side * Math.hypot(20, 50), 9)
  }
  expect(addPoint(drawn(CORNER), { x: 120, y: 50 }, { snap: false }).snapped).toBe(false)
})

test('a tap near a right angle or a straight run snaps, a slanted one does not', () => {
  // Seen from (100, 0) the taps turn by about 87.1°, 78.7° and 1.7°. The default threshold is 6°,
  // so the middle one, 11.3° off, stays where it was tapped. Snapped ones keep their distance from
  // the previous point.
  const cases: [tap: Place, snapped: boolean, x: number, y: number][] = [
    [[105, 100], true, 100, Math.hypot(5, 100)],
    [[120, 100], false, 120, 100],
    [[200, 3], true, 100 + Math.hypot(100, 3), 0],
  ]
  for (const [[x, y], snapped, endX, endY] of cases) {
    const answer = snapRightAngle({ x: 0, y: 0 }, { x: 100, y: 0 }, { x, y })
    expect(answer.snapped).toBe(snapped)
    expect(answer.point.x).toBeCloseTo(endX, 9)
    expect(answer.point.y).toBeCloseTo(endY, 9)
  }
})

test('closing with right angles moves only the last point', () => {
  const skewed = drawn([...CORNER, [100, 50], [10, 50]])
  const answer = closeOrthogonalSketch(skewed)
  expect(answer.ok && places(answer.sketch)).toEqual([...CORNER, [100, 50], [0, 50]])
  expect(answer.ok && answer.sketch.closed).toBe(true)
  // The sketch passed in must keep its old last point, or undo snapshots holding it would change
  // too.
  expect(skewed.points[3]).toEqual({ id: 'p4', x: 10, y: 50 })

  const closed = drawn(SQUARE, true)
  expect(closeOrthogonalSketch(closed)).toEqual({ ok: true, sketch: closed })
})

test('a drawing that cannot close with right angles says whether a plain close may help', () => {
  // A missing third entry means the answer carries no code: with three points, or with an empty
  // side, no plain close is suggested.
  const cases: [sketch: Place[], error: string, code?: string][] = [
    [SQUARE.slice(0, 3), 'минимум 4 точки'],
    [[...SQUARE, [0, 50]], 'чётное число', 'retry-without-snap'],
    [[...CORNER, [120, 50], [0, 50]], 'отличный от 90°', 'retry-without-snap'],
    // The outline comes back onto the line of its first side.
    [[...CORNER, [100, 50], [50, 50], [50, 0], [20, 0]], 'нулевую длину'],
  ]
  for (const [sketch, error, code] of cases)
    expect(closeOrthogonalSketch(drawn(sketch))).toEqual({
      ok: false,
      error: expect.stringContaining(error),
      ...(code && { code }),
    })
})

test('a closed outline takes new points only on its sides and can be opened again', () => {
  expect(closeSketch(drawn(CORNER))).toEqual({
    ok: false,
    error: 'Нужно минимум 3 точки, чтобы замкнуть контур.',
  })
  const closed = drawn(SQUARE, true)
  const again = closeSketch(closed)
  expect(again.ok && again.sketch).toBe(closed)
  expect(() => addPoint(closed, { x: 1, y: 1 })).toThrow('Контур уже замкнут')
  // Side 3 runs from p4 back to p1, so the new point goes to the end of the list. The open square
  // below has only sides 0 to 2.
  expect(ids(insertPointOnEdge(closed, 3, { x: 0, y: 50 }))).toEqual(['p1', 'p2', 'p3', 'p4', 'p5'])
  const open = reopenSketch(closed)
  expect(open).toEqual({ ...closed, closed: false })
  expect(reopenSketch(open)).toBe(open)
  expect(() => insertPointOnEdge(open, 3, { x: 0, y: 50 })).toThrow('Такой стороны')
})

test('ids stay with their points and are never given twice', () => {
  const triangle = drawn(SQUARE.slice(0, 3), true)
  const opened = deletePoint(triangle, 'p3')
  // Two points cannot stay closed, so the outline opens. `nextSeq` remains 4 although p3 is gone,
  // which is why the next point is p4.
  expect(opened).toEqual({ ...drawn(CORNER), nextSeq: 4 })
  expect(ids(addPoint(opened, { x: 5, y: 90 }).sketch)).toEqual(['p1', 'p2', 'p4'])
  expect(places(movePoint(triangle, 'p2', { x: 70, y: 7 }))[1]).toEqual([70, 7])
  expect(() => movePoint(triangle, 'p9', { x: 0, y: 0 })).toThrow('Точка p9 не найдена')
  expect(() => deletePoint(triangle, 'p9')).toThrow('Точка p9 не найдена')
})

test('a damaged number for the next id neither repeats an id nor hangs', () => {
  // From 2 the search steps over p2 and p3 to 4. The others are unusable and start at the count
  // plus one, also 4; the string fails because '3' + 3 gives '33', not an integer.
  for (const nextSeq of [2, 0, Number.NaN, Number.MAX_SAFE_INTEGER, '3' as unknown as number]) {
    const damaged = { ...drawn([...CORNER, [100, 50]]), nextSeq }
    const { sketch } = addPoint(damaged, { x: 0, y: 50 })
    expect([ids(sketch), sketch.nextSeq]).toEqual([['p1', 'p2', 'p3', 'p4'], 5])
  }
})

test('the 65th point is refused, drawn or inserted', () => {
  const full = drawn(Array.from({ length: 64 }, (_, index): Place => [index * 10, index % 2]))
  const refusal = 'В чертеже не может быть больше 64 точек.'
  expect(() => addPoint(full, { x: 0, y: 90 })).toThrow(refusal)
  expect(() => insertPointOnEdge(full, 0, { x: 5, y: 0 })).toThrow(refusal)
})

test('the angle of the last side is measured from the side before it', () => {
  // Screen y grows downward, so a turn toward larger y is clockwise and positive.
  const cases: [last: Place, angleDeg: number][] = [
    [[100, 100], 90],
    [[100, -100], -90],
    [[50, 0], 180],
  ]
  for (const [last, angleDeg] of cases)
    expect(lastSegmentAngleDeg(drawn([...CORNER, last]))).toBe(angleDeg)
  // Slanted reversals differ from 180° in the last binary digit, on either side.
  for (let deg = 1; deg < 360; deg += 7) {
    const [x, y] = [Math.cos(deg) * 100, Math.sin(deg) * 100]
    // A reading of −180 would fail here, though it names the same direction.
    expect(
      lastSegmentAngleDeg(
        drawn([
          [0, 0],
          [x, y],
          [x / 3, y / 3],
        ]),
      ),
    ).toBeCloseTo(180, 6)
  }
  expect(lastSegmentAngleDeg(drawn(CORNER))).toBeNull()

  // The straight side of length 50 keeps its length and swings about (100, 0).
  const turned = setLastSegmentAngle(drawn([...CORNER, [150, 0]]), 90)
  expect(turned.points[2]?.x).toBeCloseTo(100, 9)
  expect(turned.points[2]?.y).toBeCloseTo(50, 9)
  expect(() => setLastSegmentAngle(drawn(CORNER), 90)).toThrow('начиная с третьей точки')
  expect(() => setLastSegmentAngle(drawn([...CORNER, [100, 0]]), 90)).toThrow('нулевой длины')
})

test('a finger finds the nearest point and side within its radius', () => {
  const open = drawn(SQUARE)
  // Both ends of the first side are exactly 50 away: the radius is inclusive, and a tie goes to
  // the lower index.
  expect(findNearestPointIndex(open, { x: 50, y: 0 }, 50)).toBe(0)
  expect(findNearestPointIndex(open, { x: 50, y: 0 }, 49)).toBeNull()
  expect(findNearestPointIndex(createSketch(), { x: 0, y: 0 }, 99)).toBeNull()
  // This tap lies on the missing fourth side; the nearest existing sides are 50 away.
  expect(findNearestEdge(open, { x: 0, y: 50 }, 10)).toBeNull()
  expect(findNearestEdge(drawn(SQUARE, true), { x: 3, y: 50 }, 10)).toEqual({
    edgeIndex: 3,
    point: { x: 0, y: 50 },
    distance: 3,
  })
  // Beyond the end of a side its nearest point is the corner itself, 5 away by the 3-4-5 triangle.
  expect(findNearestEdge(open, { x: -3, y: -4 }, 5)).toEqual({
    edgeIndex: 0,
    point: { x: 0, y: 0 },
    distance: 5,
  })
})

test('fitting centres the drawing inside the margin and survives empty drawings', () => {
  // Height is the tighter limit: (300 − 72) / 100 gives 2.28 against 3.28 for the width, so the
  // drawing fills 36 to 264 vertically and is centred horizontally.
  const fit = computeFitTransform(drawn(SQUARE), 400, 300, 36)
  const [top, bottom] = [0, 100].map((y) => y * fit.scale + fit.offsetY)
  expect(top).toBeCloseTo(36, 9)
  expect(bottom).toBeCloseTo(264, 9)
  expect(50 * fit.scale + fit.offsetX).toBeCloseTo(200, 9)

  // No points, no extent, no height, a width that would need a scale below the minimum, and a
  // coordinate that is not a number, each also on a canvas without size.
  const shapes: Place[][] = [
    [],
    [[7, 7]],
    CORNER,
    [
      [0, 0],
      [1e9, 0],
    ],
    [
      [Number.NaN, 0],
      [5, 5],
    ],
  ]
  for (const shape of shapes)
    for (const [width, height] of [
      [400, 300],
      [0, 0],
    ] as Place[]) {
      const { scale, offsetX, offsetY } = computeFitTransform(drawn(shape), width, height, 36)
      expect(clampScale(scale)).toBe(scale)
      expect([offsetX, offsetY].every(Number.isFinite)).toBe(true)
    }
  expect([clampScale(20), clampScale(0)]).toEqual([12, 0.001])
})

test('undo and redo walk the snapshots; a new action drops what was undone', () => {
  const fresh = createHistory('A')
  expect(undoHistory(fresh)).toBe(fresh)
  const undone = undoHistory(pushHistory(pushHistory(fresh, 'B'), 'C'))
  expect(undone).toEqual({ past: ['A'], present: 'B', future: ['C'] })
  const redone = redoHistory(undone)
  expect(redone).toEqual({ past: ['A', 'B'], present: 'C', future: [] })
  expect(redoHistory(redone)).toBe(redone)
  // Pushing onto `undone` after it was redone shows that redo left that history intact.
  expect(pushHistory(undone, 'D')).toEqual({ past: ['A', 'B'], present: 'D', future: [] })
})
