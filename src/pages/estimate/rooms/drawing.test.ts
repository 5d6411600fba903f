/*
 * Checks which drawings count as a room's contour, and that the drawing, the confirmation and the
 * undo steps stay in agreement. One drawing of 5000 by 4000 mm serves all cases: first it goes
 * straight to the solver, then it is laid into rooms that are edited through the geometry
 * functions and read back through the service's normalising. Undo steps are kept in page state
 * outside the rooms, so they are cleared after each test.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { normaliseOneRoom } from '../../../core/estimate-model/sample.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { roomSchemeDiagonals } from '../../../core/room-diagonals.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { type Drawing, solvedContour } from './drawing.ts'
import { markDimensionsUnconfirmed, replaceContour } from './geometry.ts'
import type { RoomDom } from './room-dom.ts'
import { newRoom, rectangle, roomOf } from './sample-room.ts'
import { undoContourAction } from './undo.ts'

afterEach(() => state.roomUndo.clear())

const typed = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })
const square = { rightAngle: true, confirmed: true } as const
const points = [
  { id: 'p1', x: 0, y: 0 },
  { id: 'p2', x: 50, y: 0 },
  { id: 'p3', x: 50, y: 40 },
  { id: 'p4', x: 0, y: 40 },
]
/**
 * Two sides and four right angles are enough: the sides p3–p4 and p4–p1 follow as 5000 and 4000.
 * The sketch's own 50 by 40 are not millimetres and do not show up in the expected corners.
 */
const drawing: Drawing = {
  sketch: { points, closed: true, nextSeq: 5 },
  measurement: {
    edges: { 'p1|p2': typed(5000), 'p2|p3': typed(4000) },
    angles: { p1: square, p2: square, p3: square, p4: square },
    confirmed: true,
  },
}
const drawn = rectangle(5000, 4000).map((corner, index) => ({ ...corner, id: `p${index + 1}` }))

test('only a confirmed, closed and solved drawing is billed', () => {
  const { sketch, measurement } = drawing
  expect(solvedContour(drawing)).toEqual(drawn)
  // Each draft breaks one condition only. In the last one the side of 4000 is missing, so the
  // right angles leave the depth open.
  const drafts: Drawing[] = [
    { sketch, measurement: { ...measurement, confirmed: false } },
    { sketch: { ...sketch, closed: false }, measurement },
    { sketch, measurement: { ...measurement, edges: { 'p1|p2': typed(5000) } } },
  ]
  for (const draft of drafts) expect(solvedContour(draft)).toBeNull()
})

describe('a drawn room', () => {
  const { sketch: contourSketch, measurement } = drawing
  // √(5000² + 4000²) ≈ 6403, so the measured diagonal agrees with the sides.
  const diagonals = { 'p1|p3': typed(6403) }
  const drawn5x4: Partial<EstimateRoom> = {
    activeMeasurementSource: 'sketch',
    dimensionsConfirmed: true,
    contourSketch,
    contourMeasurement: { ...measurement, diagonals },
  }
  /** What the service bills: it solves a confirmed drawing anew. */
  const billed = (room: EstimateRoom) => {
    const { value } = normaliseOneRoom(room)
    return { isConfirmed: value?.dimensionsConfirmed, vertices: value?.measurement.vertices }
  }

  test('stays unconfirmed while a new size is typed, though it is saved meanwhile', () => {
    const room = roomOf(drawn, drawn5x4)
    const dom = { confirmBadge: {}, refreshCornerOperations() {} } as RoomDom
    Object.assign(operations, { recomputeAndRender() {}, scheduleSave() {} })
    markDimensionsUnconfirmed(room, dom)
    expect(billed(room)).toEqual({ isConfirmed: false, vertices: drawn })
  })

  test('gets its measured diagonals back by an undo', () => {
    const room = roomOf(drawn, drawn5x4)
    const shown = roomSchemeDiagonals(room)
    expect(shown).toMatchObject([{ source: 'measured' }])
    replaceContour(room, rectangle(4000, 4000))
    undoContourAction(room)
    expect(roomSchemeDiagonals(room)).toEqual(shown)
  })

  test('is not brought back by the service once it was undone', () => {
    const room = newRoom()
    replaceContour(room, rectangle(5000, 3000))
    replaceContour(room, rectangle(5200, 3000))
    Object.assign(room, drawn5x4)
    // Set directly, so no undo step is made: the first undo leads to 5000 by 3000, the second to
    // the starting 3000 by 3000. Were the drawing still in force, solving it anew would give 5000
    // by 4000 again.
    room.measurement.vertices = drawn
    undoContourAction(room)
    expect(billed(room)).toEqual({ isConfirmed: true, vertices: rectangle(5000, 3000) })
    undoContourAction(room)
    expect(billed(room)).toEqual({ isConfirmed: false, vertices: rectangle(3000, 3000) })
  })
})
