/*
 * Checks when a stored contour may stand in for a fresh solution of the same measurements. The
 * first group measures a room, distorts its drawing and confirms that the solver asks for
 * diagonals before it offers a stored shape. The second keeps a solved rectangle and types two of
 * its walls again, so that the old contour competes with a new solution. Both build contour ids
 * that match the sketch, since a mismatch alone would be refused.
 */
import { expect, test } from 'vitest'
import { evaluateMeasurement, isKeptContour, setEdgeLength } from './index.ts'
import { inCm, measuredRoom } from './sample-rooms.ts'

type Place = [x: number, y: number]

const BAY: Place[] = [
  [0, 0],
  [4200, 0],
  [4200, 3000],
  [3100, 3000],
  [3100, 3700],
  [1100, 3700],
  [1100, 3000],
  [0, 3000],
]
const T_SHAPE: Place[] = [
  [0, 0],
  [6000, 0],
  [6000, 2000],
  [4000, 2000],
  [4000, 5000],
  [2000, 5000],
  [2000, 2000],
  [0, 2000],
]
const U_SHAPE: Place[] = [
  [0, 0],
  [6400, 0],
  [6400, 4800],
  [4600, 4800],
  [4600, 2000],
  [1800, 2000],
  [1800, 4800],
  [0, 4800],
]
const TWO_BAYS: Place[] = [
  [0, 0],
  [5000, 0],
  [5000, 1000],
  [5600, 1000],
  [5600, 3000],
  [5000, 3000],
  [5000, 4000],
  [3500, 4000],
  [3500, 4700],
  [1500, 4700],
  [1500, 4000],
  [0, 4000],
]
/** The bay leans by 4°: no length is more than 16 mm off, and no marked corner turns. */
const LEANING_BAY: Place[] = BAY.with(4, [3048, 3698]).with(5, [1053, 3548]).with(6, [1106, 2850])

/**
 * Marks count corners from 1. The leaning bay turns only at corners 4, 7 and 8, none of them
 * marked, so the marks cannot rule it out.
 */
const rooms: [what: string, room: Place[], marks: number[], stored: Place[], isKept: boolean][] = [
  ['a bay', BAY, [1, 2, 3, 5, 6], BAY, true],
  ['a T-shaped room', T_SHAPE, [1, 2, 5, 6, 7], T_SHAPE, true],
  ['a U-shaped room', U_SHAPE, [1, 2, 5, 6, 8], U_SHAPE, true],
  ['two bays', TWO_BAYS, [1, 2, 3, 4, 5, 6, 8, 9, 10], TWO_BAYS, true],
  ['a bay that only fits the lengths', BAY, [1, 2, 3, 5, 6], LEANING_BAY, false],
]
test.each(rooms)('%s, three marks short and drawn too wide, once solved', (_, ...room) => {
  const [places, marks, stored, isKept] = room
  const { points, record } = measuredRoom(places, [], marks)
  // Widened after measuring: the record keeps the true lengths while the drawing has the wrong
  // proportions.
  const drawn = points.map((point) => ({ ...point, x: point.x * 1.2 }))
  const contour = stored.map(([xMm, yMm], index) => ({ id: `p${index + 1}`, xMm, yMm }))
  const sketch = { points: drawn, closed: true, nextSeq: 13 }
  // Makes sure the case has no solved shape to compare with; otherwise isKeptContour would decide
  // by another branch.
  expect(evaluateMeasurement(drawn, true, record).status).toBe('needs-diagonals')
  expect(isKeptContour(contour, sketch, record)).toBe(isKept)
})

test.each([
  ['typed again since', 5941, false],
  ['4 mm longer on the tape', 6004, true],
])('a contour that was solved before a wall of 6 m was %s', (_, lengthMm, isKept) => {
  const { points, record, corners } = measuredRoom(inCm('0,0 600,0 600,400 0,400'), [], 'all')
  const contour = corners.map(({ x, y }, index) => ({ id: `p${index + 1}`, xMm: x, yMm: y }))
  // Opposite walls change together, so the rectangle still closes with right angles. At 5941 the
  // stored contour is 59 mm off on both walls, at 6004 only 4 mm.
  const retyped = setEdgeLength(setEdgeLength(record, 'p1', 'p2', lengthMm), 'p3', 'p4', lengthMm)
  const sketch = { points, closed: true, nextSeq: 5 }
  expect(isKeptContour(contour, sketch, retyped)).toBe(isKept)
})
