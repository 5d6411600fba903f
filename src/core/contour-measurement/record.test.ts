/*
 * Checks the functions that edit a measurement record, mostly on one L-shaped room of six corners.
 * Lengths and right angles are set, cleared, presumed from the drawing and dropped when the sketch
 * changes. Two things are watched throughout: which entries survive, and whether the record still
 * counts as confirmed. Where toBe is used, the very same object must come back, not merely an
 * equal one.
 */
import { expect, test } from 'vitest'
import type { SketchPoint } from '../contour-sketch/types.ts'
import {
  clearDiagonalLength,
  clearEdgeLength,
  confirmAllRightAngles,
  confirmMeasurement,
  createMeasurement,
  edgeKey,
  invalidateEdgesAtPoint,
  presumeRightAnglesFromSketch,
  setDiagonalLength,
  setEdgeLength,
  setRightAngleConfirmed,
  sketchRightAngleVertexIds,
  syncMeasurementToSketch,
} from './record.ts'
import { measuredRoom } from './sample-rooms.ts'

/**
 * Written out here instead of built from the limits, so that changing a limit or a wording in
 * record.ts fails these tests.
 */
const WHOLE = 'Длина стороны должна быть целым числом миллиметров.'
const RANGE = 'Длина стороны должна быть от 50 мм до 500 м.'
const DIAGONAL = 'Диагональ должна быть от 50 мм до 500 м.'

/**
 * The fourth corner points inward. The diagonals are given by corner number from 1, and are stored
 * as p1|p3 and p2|p4.
 */
const lShape = measuredRoom(
  [
    [0, 0],
    [5000, 0],
    [5000, 2000],
    [3000, 2000],
    [3000, 4000],
    [0, 4000],
  ],
  [
    [1, 3],
    [2, 4],
  ],
)
/**
 * Six corners, not four: the L as drawn, with all its angles right.
 */
const square = lShape.points
const confirmed = confirmMeasurement(lShape.record)
const mark = { rightAngle: true, confirmed: true }

test('keys sort ids as text, whichever way the wall is walked', () => {
  // As text "p10" comes before "p2", because "1" sorts before "2".
  expect([edgeKey('p2', 'p10'), edgeKey('p10', 'p2')]).toEqual(['p10|p2', 'p10|p2'])
})

/**
 * For a side, whole millimetres are checked before the range, so NaN gets the first message. A
 * diagonal has one message for both.
 */
const lengths: [mm: number, edgeError: string | null, diagonalError: string | null][] = [
  [50, null, null],
  [500_000, null, null],
  [49, RANGE, DIAGONAL],
  [500_001, RANGE, DIAGONAL],
  [250.5, WHOLE, DIAGONAL],
  [Number.NaN, WHOLE, DIAGONAL],
]
for (const [mm, edgeError, diagonalError] of lengths)
  test(`a typed length of ${mm} mm`, () => {
    const setEdge = () => setEdgeLength(confirmed, 'p2', 'p1', mm)
    const setDiagonal = () => setDiagonalLength(confirmed, 'p4', 'p1', mm)
    if (edgeError) expect(setEdge).toThrow(edgeError)
    else expect(setEdge()).toMatchObject({ edges: { 'p1|p2': { lengthMm: mm } }, confirmed: false })
    if (diagonalError) expect(setDiagonal).toThrow(diagonalError)
    else expect(setDiagonal().diagonals?.['p1|p4']).toEqual({ lengthMm: mm, source: 'measured' })
  })

test('clearing a length', () => {
  // p1|p3 is a diagonal, so there is no side to clear and the confirmation stays. Clearing a
  // diagonal withdraws it even when none was stored, as the p1 to p5 case shows.
  expect(clearEdgeLength(confirmed, 'p1', 'p3')).toBe(confirmed)
  const cleared = clearEdgeLength(confirmed, 'p2', 'p1')
  expect([Object.keys(cleared.edges).length, cleared.confirmed]).toEqual([5, false])
  expect(clearDiagonalLength(confirmed, 'p1', 'p5')).toEqual({ ...confirmed, confirmed: false })
  expect(Object.keys(clearDiagonalLength(confirmed, 'p3', 'p1').diagonals ?? {})).toEqual(['p2|p4'])
})

test('a point may be called __proto__', () => {
  const points: SketchPoint[] = square.map((point, i) =>
    i ? point : { ...point, id: '__proto__' },
  )
  const marked = confirmAllRightAngles(createMeasurement(), points)
  expect(Object.keys(marked.angles)).toContain('__proto__')
  expect(JSON.parse(JSON.stringify(marked))).toStrictEqual(marked)
  // The id must become an own entry; if it had replaced the prototype, the mark would be missing
  // from the keys.
  expect(Object.getPrototypeOf(marked.angles)).toBe(Object.prototype)
  expect(Object.keys(setRightAngleConfirmed(marked, '__proto__', false).angles)).toHaveLength(5)
  const one = setRightAngleConfirmed(createMeasurement(), '__proto__', true)
  expect(Object.entries(one.angles)).toEqual([['__proto__', mark]])
})

test('right angles drawn on the sketch are presumed once, the inward corner too', () => {
  const presumed = presumeRightAnglesFromSketch(lShape.record, square, true)
  expect(presumed.angles).toEqual(Object.fromEntries(square.map(({ id }) => [id, mark])))
  const chosen = setRightAngleConfirmed(lShape.record, 'p1', true)
  // Each point is sheared by its own factor, so no corner stays within the tolerance.
  const slanted = square.map((point, i) => ({ ...point, x: point.x + point.y * 0.1 * (i + 1) }))
  expect(presumeRightAnglesFromSketch(lShape.record, square, false)).toBe(lShape.record)
  expect(presumeRightAnglesFromSketch(confirmed, square, true)).toBe(confirmed)
  // A single mark set by hand is enough to stop any presuming.
  expect(presumeRightAnglesFromSketch(chosen, square, true)).toBe(chosen)
  expect(presumeRightAnglesFromSketch(lShape.record, slanted, true)).toBe(lShape.record)
})

test('a free hand that came near a right angle by chance has measured none', () => {
  // One unit over a side of 250 tilts it by about 0.23°. That is beyond the 0.05° for presuming at
  // p1 and p2, but within the 1° for asking.
  const byHand = square.map((point, i) => (i === 1 ? { ...point, y: point.y + 1 } : point))
  const { angles } = presumeRightAnglesFromSketch(lShape.record, byHand, true)
  expect(Object.keys(angles)).toEqual(['p3', 'p4', 'p5', 'p6'])
  // The corners may still have been meant as right angles, and the measurer is asked.
  expect(sketchRightAngleVertexIds(byHand)).toHaveLength(6)
})

test('an open sketch of three points is judged as a ring', () => {
  const corner = [
    { id: 'a', x: 0, y: 0 },
    { id: 'b', x: 10, y: 0 },
    { id: 'c', x: 0, y: 10 },
  ]
  expect(sketchRightAngleVertexIds(corner)).toEqual(['a'])
  // Two points have no corner to judge.
  expect(sketchRightAngleVertexIds(corner.slice(1))).toEqual([])
})

test('the record follows the sketch: what names no side, diagonal or point goes', () => {
  expect(syncMeasurementToSketch(confirmed, square, true)).toEqual(confirmed)

  // p7 lies in the middle of the side p1 to p2. The old length is dropped, not shared out between
  // the halves.
  const middle = { id: 'p7', x: 125, y: 0 }
  const inserted = [...square.slice(0, 1), middle, ...square.slice(1)]
  const split = syncMeasurementToSketch(confirmed, inserted, true)
  expect(split.edges).not.toHaveProperty(['p1|p2'])
  expect(split.diagonals).toEqual(confirmed.diagonals)
  expect(split.confirmed).toBe(false)

  // Without p2, the points p1 and p3 become neighbours. Their diagonal is now a side and is
  // dropped, and its length is not carried over to the edges.
  const without2 = square.filter(({ id }) => id !== 'p2')
  const joined = syncMeasurementToSketch(confirmAllRightAngles(confirmed, square), without2, true)
  expect(Object.keys(joined.edges)).toEqual(['p3|p4', 'p4|p5', 'p5|p6', 'p1|p6'])
  expect([joined.diagonals, Object.keys(joined.angles)]).toEqual([
    {},
    ['p1', 'p3', 'p4', 'p5', 'p6'],
  ])

  const reopened = syncMeasurementToSketch(confirmed, square, false)
  // In an open sketch p6 and p1 are no longer joined by a wall.
  expect(reopened.edges).not.toHaveProperty(['p1|p6'])
  // A record may lack the diagonals map; syncing adds an empty one.
  const { diagonals: _, ...older } = createMeasurement()
  expect(syncMeasurementToSketch(older, square, true).diagonals).toEqual({})
})

test('a moved point loses the lengths around it and keeps its right angle', () => {
  // Marking the corner withdrew the confirmation, so it is set again to see the move withdraw it.
  const marked = { ...setRightAngleConfirmed(confirmed, 'p1', true), confirmed: true }
  const moved = invalidateEdgesAtPoint(marked, square, true, 'p1')
  expect(Object.keys(moved.edges)).toEqual(['p2|p3', 'p3|p4', 'p4|p5', 'p5|p6'])
  expect(Object.keys(moved.diagonals ?? {})).toEqual(['p2|p4'])
  expect([moved.angles, moved.confirmed]).toEqual([{ p1: mark }, false])
  expect(invalidateEdgesAtPoint(moved, square, true, 'p1').confirmed).toBe(false)
  // With no lengths to lose nothing changes, and the confirmation stands.
  const bare = confirmMeasurement(createMeasurement())
  expect(invalidateEdgesAtPoint(bare, square, true, 'p1').confirmed).toBe(true)
})
