/*
 * Checks that undoing changes of a room's shape puts the things in it back where they stood, and
 * its drawing too where nothing measured since would be lost. A furnished room goes through acts
 * that each replace the contour, by typing, cutting, drawing or dictating, and undoContourAction
 * then takes them back from the history kept under the room's id. Most checks look at holes, zones
 * and walls rather than at the contour, since those are tied to corners whose names change from
 * act to act.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMeasurement } from '../../../../core/contour-measurement/index.ts'
import { createSketch } from '../../../../core/contour-sketch/index.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { applyCornerNotch, uniqueIdPrefix } from '../../../../core/measurement-plan/index.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { emptyDraft } from '../../facts.ts'
import { type ContourSnapshot, state } from '../../state.ts'
import { applyDictation } from '../dictation.ts'
import { pipe, rectangle, roomOf } from '../sample-room.ts'
import { replaceContour } from './changed-shape.ts'
import { bringThingsBack, takeUndo } from './contour-history.ts'
import { takeDrawing } from './drawing.ts'
import { wallLengthMm } from './shape-forms.ts'
import { typedRectangle } from './typed-rectangle.ts'
import { undoContourAction } from './undo.ts'

beforeEach(() => {
  vi.stubGlobal('confirm', () => true)
  vi.stubGlobal('document', { getElementById: () => ({}) })
})
afterEach(() => {
  vi.unstubAllGlobals()
  state.roomUndo.clear()
  state.draft = null
})

/**
 * A room without a sketch opens an empty one and gets the sample drawing through `change`; a room
 * that has one gets its own drawing changed. The first call thus turns a typed 4200 mm room into a
 * drawn one of 4400 mm.
 */
function draw(room: EstimateRoom, change: (drawing: Drawing) => Drawing) {
  const { contourSketch, contourMeasurement } = room
  const opened = {
    sketch: contourSketch ?? createSketch(),
    measurement: contourMeasurement ?? createMeasurement(),
  }
  takeDrawing(room, opened, change(contourSketch ? opened : drawing))
}

const square = { rightAngle: true, confirmed: true } as const
const measured = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })
const drawing: Drawing = {
  sketch: {
    points: [
      { id: 'p1', x: 0, y: 0 },
      { id: 'p2', x: 44, y: 0 },
      { id: 'p3', x: 44, y: 30 },
      { id: 'p4', x: 0, y: 30 },
    ],
    closed: true,
    nextSeq: 5,
  },
  measurement: {
    edges: { 'p1|p2': measured(4400), 'p2|p3': measured(3000) },
    angles: { p1: square, p2: square, p3: square, p4: square },
    confirmed: true,
  },
}

/** A room that is drawn from scratch has other names for its corners. */
const fromScratch = (drawing: Drawing): Drawing =>
  JSON.parse(JSON.stringify(drawing).replace(/\b[pq](\d)/g, 'q$1'))

/**
 * The first point goes to the end: p2, p3, p4, p1. The lengths need no change, as they are kept by
 * the names of the corners and not by their order.
 */
const fromAnotherCorner = ({ sketch, measurement }: Drawing): Drawing => {
  const [first, ...others] = sketch.points
  return { sketch: { ...sketch, points: [...others, ...(first ? [first] : [])] }, measurement }
}

/**
 * Acts run in pairs, also twice in a row, so each has to work on whatever contour the one before
 * has left.
 */
const ACTS: Record<string, (room: EstimateRoom) => void> = {
  'typed length': (room) => {
    const size = { lengthMm: 4300, widthMm: 3000 }
    replaceContour(room, typedRectangle(room, size), 'rectangle')
  },
  'first corner cut out': (room) => {
    const { vertices } = room.measurement
    // A third of the first wall, 1400 mm of 4200, so the notch fits whatever length the wall has
    // by then. The prefix is made unique because a second notch may not repeat the ids of the
    // first.
    const alongNextMm = Math.round((wallLengthMm(vertices, 0) ?? 0) / 3)
    const notch = { alongPrevMm: 100, alongNextMm, idPrefix: uniqueIdPrefix(vertices) }
    replaceContour(room, applyCornerNotch(vertices, 0, notch))
  },
  drawing: (room) => draw(room, (present) => present),
  'new drawing': (room) => draw(room, fromScratch),
  'other first corner': (room) => draw(room, fromAnotherCorner),
  'dictated size': (room) =>
    applyDictation(room.id, [{ key: 'rectangle', value: { lengthMm: 5000, widthMm: 3500 } }]),
}
const found = { origin: 'manual', confirmed: true } as const
const size = { widthMm: 300, heightMm: 2000 }
const level = { ...found, id: 'lower', heightMm: 2500 }
const column = { ...found, ...size, id: 'column', type: 'column', attach: 'floor' } as const
const door = { ...found, ...size, id: 'door', type: 'door', sillMm: 0 } as const

/** 4,20 × 3 m, the sizes typed in numbers. */
function furnishedRoom() {
  // The hole, the zone, the door and the seam each name corners or walls, while the column has
  // coordinates alone, so both ways of keeping a place are covered.
  const room = roomOf(rectangle(4200, 3000), {
    cutouts: [pipe({ anchorEdgeIds: ['A', 'D'] })],
    ceilingZones: [
      {
        ...level,
        boundary: [{ vertexId: 'A' }, { vertexId: 'B' }, { id: 'free', xMm: 500, yMm: 900 }],
      },
    ],
    obstacles: [{ ...column, xMm: 2000, yMm: 300, depthMm: 300, rotationDeg: 0 }],
    openings: [{ ...door, wallId: 'B', centered: true }],
    production: { canvasWidthCm: null, mount: null, seamEdgeIndex: 0, seamEdgeId: 'A' },
  })
  state.draft = { ...emptyDraft(), rooms: [room] }
  // One test builds several rooms, and afterEach doesn't run between them.
  state.roomUndo.clear()
  return room
}

/**
 * Cloned, so that later changes to the room can't alter the copy it is compared with.
 */
const thingsIn = ({ measurement, ceilingZones, obstacles, openings, production }: EstimateRoom) =>
  structuredClone([measurement.cutouts, ceilingZones, obstacles, openings, production])

test.each(Object.keys(ACTS))(
  '%s and any other act, both undone, leave all things in place',
  (one) => {
    for (const other of Object.keys(ACTS)) {
      const room = furnishedRoom()
      const before = thingsIn(room)
      ACTS[one]?.(room)
      ACTS[other]?.(room)
      // Undoes until the history is empty, so the test needn't know how many steps an act has
      // left.
      while (state.roomUndo.get(room.id)?.length) undoContourAction(room)
      // The title names only the first act; the message adds the second.
      expect(thingsIn(room), other).toEqual(before)
    }
  },
)

test('an undone drawing from another corner takes along what has come since', () => {
  const room = furnishedRoom()
  draw(room, (present) => present)
  draw(room, fromAnotherCorner)
  // The drawing is counted from the upper right corner now, and has turned to the left.
  const since = pipe({ id: 'since', xMm: 200, yMm: 700, anchorEdgeIds: ['p2', 'p3'] })
  // The first wall now runs down from p2, so x is the former y and y is counted leftwards from
  // 4400. The hole at (200, 700) therefore belongs at (4400 - 700, 200), which is (3700, 200),
  // after the undo.
  room.measurement.cutouts = [...(room.measurement.cutouts ?? []), since]
  undoContourAction(room)
  expect(room.measurement.cutouts).toMatchObject([pipe(), { id: 'since', xMm: 3700, yMm: 200 }])
})

/**
 * 5243 mm is the diagonal of 4300 × 3000, so it agrees with the corrected length.
 */
const withDiagonal = ({ sketch, measurement }: Drawing): Drawing => ({
  sketch,
  measurement: { ...measurement, diagonals: { 'p1|p3': measured(5243) } },
})

// The drawing goes back only if each length in it was already measured in the one before. The
// names q1 and q2, or the added diagonal p1|p3, are new there, so in those rows 4300 stays.
test.each<[string, (drawing: Drawing) => Drawing, lengthMm: number]>([
  ['a corrected length goes back in the drawing, too', (drawing) => drawing, 4400],
  ['a drawing made anew stays', fromScratch, 4300],
  ['a drawing stays in which a diagonal was measured as well', withDiagonal, 4300],
])('with an undone contour %s', (_name, redrawn, lengthMm) => {
  const room = furnishedRoom()
  draw(room, (present) => present)
  const { vertices } = room.measurement
  draw(room, (present) => {
    const { sketch, measurement } = redrawn(present)
    // The first key is the length of the room, p1|p2 or q1|q2.
    const [side = ''] = Object.keys(measurement.edges)
    const edges = { ...measurement.edges, [side]: measured(4300) }
    return { sketch, measurement: { ...measurement, edges } }
  })
  undoContourAction(room)
  expect(room.measurement.vertices).toEqual(vertices)
  const { edges = {}, confirmed } = room.contourMeasurement ?? {}
  expect(Object.values(edges)[0]).toEqual(measured(lengthMm))
  // "Готово" has to ask again about a drawing that the room no longer has.
  expect(confirmed).toBe(lengthMm === 4400)
})

// The undo moves wall B from 4300 back to 4200 mm, while walls A and D stay. A pipe at 4000 keeps
// its distance from A and D, but its 300 mm from B would no longer hold.
test.each([
  ['AD', false],
  ['BC', true],
])(
  'a pipe that was placed from %s after a corrected length has to be looked at: %s',
  (walls, isToCheck) => {
    const room = furnishedRoom()
    ACTS['typed length']?.(room)
    room.measurement.cutouts = [pipe({ xMm: 4000, anchorEdgeIds: [...walls] })]
    // Called directly, because undoContourAction doesn't return whether the holes need a look.
    const snapshot = takeUndo(room) as ContourSnapshot
    expect(bringThingsBack(room, snapshot)).toBe(isToCheck)
  },
)
