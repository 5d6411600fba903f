/*
 * Checks when `roomSchemeDiagonals` answers with measured lengths, with one calculated diagonal or
 * with nothing. The first two tests share a drawn room of six corners and change only copies of
 * it, so their order doesn't matter. The last one uses a rectangle without a sketch.
 */
import { expect, test } from 'vitest'
import { buildRectangle } from './measurement-plan/index.ts'
import { roomSchemeDiagonals } from './room-diagonals.ts'

const lShape = [
  { id: 'p1', xMm: 0, yMm: 0 },
  { id: 'p2', xMm: 5000, yMm: 0 },
  { id: 'p3', xMm: 5000, yMm: 3000 },
  { id: 'p4', xMm: 2000, yMm: 3000 },
  { id: 'p5', xMm: 2000, yMm: 4000 },
  { id: 'p6', xMm: 0, yMm: 4000 },
]
/**
 * Stored in whole millimetres: from p2 to p4 it is 3000 across and 3000 down, so 4243.
 */
const measured = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })

/** A room drawn in the editor, with diagonals and non-diagonals among its typed lengths. */
const drawnRoom = {
  activeMeasurementSource: 'sketch' as 'sketch' | 'legacy',
  measurement: { vertices: lShape, validationStatus: 'ok' },
  contourSketch: {
    points: lShape.map(({ id, xMm, yMm }) => ({ id, x: xMm, y: yMm })),
    closed: true,
    nextSeq: 7,
  },
  contourMeasurement: {
    edges: {},
    angles: {},
    confirmed: true,
    diagonals: {
      'p2|p4': measured(4243),
      'p1|p4': measured(3606),
      'p1|p6': measured(4000), // the first and the last point are neighbours
      'p3|p4': measured(3000),
      'p3|p9': measured(1000), // its point is gone
      'p1|p3': measured(0),
    },
  },
}

test('a drawn room shows just the diagonals that were measured', () => {
  // The order counts: p2|p4 is stored first but comes second, as the answer is sorted by `a`, then
  // `b`.
  expect(roomSchemeDiagonals(drawnRoom)).toEqual([
    { a: 0, b: 3, lengthMm: 3606, source: 'measured' },
    { a: 1, b: 3, lengthMm: 4243, source: 'measured' },
  ])
})

test('lengths of another drawing never land on this contour', () => {
  // Still six corners, but each id has moved on by one, so only the comparison of ids can tell the
  // contours apart.
  const redrawn = lShape.map((vertex, index) => ({ ...vertex, id: `p${index + 2}` }))
  const measurement = { ...drawnRoom.measurement, vertices: redrawn }
  expect(roomSchemeDiagonals({ ...drawnRoom, measurement })).toEqual([])
  expect(roomSchemeDiagonals({ ...drawnRoom, activeMeasurementSource: 'legacy' })).toEqual([])
})

test('a plain room of four corners has one reference diagonal while its contour is correct', () => {
  // Sides of 3000 and 4000 give a diagonal of exactly 5000, so rounding plays no part.
  const vertices = buildRectangle({ lengthMm: 3000, widthMm: 4000 })
  const diagonal = { a: 0, b: 2, lengthMm: 5000, source: 'calculated' }
  expect(roomSchemeDiagonals({ measurement: { vertices, validationStatus: 'ok' } })).toEqual([
    diagonal,
  ])
  expect(
    roomSchemeDiagonals({ measurement: { vertices, validationStatus: 'self_intersecting' } }),
  ).toEqual([])
  expect(roomSchemeDiagonals(null)).toEqual([])
})
