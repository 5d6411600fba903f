/*
 * Checks that a rectangle typed or dictated over a drawn room keeps what stands at its walls, and
 * that undo or the drawing itself brings the former corners back. A drawing is solved into a
 * furnished room, the room is changed through the size field, dictation or takeDrawing, and the
 * outcome is compared with a copy from before. Typed corners are called A to D and drawn ones p1
 * to p4, so some checks compare places and labels, others the names themselves. Undo steps pile up
 * in the shared state under the room's id, so it has to be emptied between tests.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMeasurement } from '../../../../core/contour-measurement/index.ts'
import { createSketch } from '../../../../core/contour-sketch/index.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { applyEdgeFeature, buildCircle } from '../../../../core/measurement-plan/index.ts'
import { buildRoomSpec } from '../../../../core/room-spec/index.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { emptyDraft } from '../../facts.ts'
import { state } from '../../state.ts'
import { applyDictation } from '../dictation.ts'
import type { RoomDom } from '../room-dom.ts'
import { pipe, roomOf } from '../sample-room.ts'
import { rectangleTexts, replaceContour } from './changed-shape.ts'
import { takeDrawing } from './drawing.ts'
import { forgetEnteredContour, wireSizeField } from './size-entry.ts'
import { solvedContour } from './solved-drawing.ts'
import { undoContourAction } from './undo.ts'

// Every confirm is answered with yes and every element looked up by id is a bare object, so no
// page is needed.
beforeEach(() => {
  vi.stubGlobal('confirm', () => true)
  vi.stubGlobal('document', { getElementById: () => ({}) })
})
// Clones of a room share its id, so undo steps left behind would be taken back by the next test.
afterEach(() => {
  vi.unstubAllGlobals()
  state.roomUndo.clear()
  state.draft = null
})

const square = { rightAngle: true, confirmed: true } as const
const measured = (lengthMm: number) => ({ lengthMm, source: 'measured' as const })

/** 4,20 × 3 m; the first side that the finger drew is the length. */
const drawn = (down: 1 | -1): Drawing => ({
  sketch: {
    points: [
      { id: 'p1', x: 0, y: 0 },
      { id: 'p2', x: 42, y: 0 },
      { id: 'p3', x: 42, y: 30 * down },
      { id: 'p4', x: 0, y: 30 * down },
    ],
    closed: true,
    nextSeq: 5,
  },
  measurement: {
    edges: { 'p1|p2': measured(4200), 'p2|p3': measured(3000) },
    angles: { p1: square, p2: square, p3: square, p4: square },
    confirmed: true,
  },
})

/** With a seam, a window, a door, a hole and a lower ceiling at its walls. */
function roomWith(drawing: Drawing, down: 1 | -1): EstimateRoom {
  // Half of the room is lowered: the zone runs from p1 to 1500 mm along the first wall and back to
  // p4, 1500 × 3000 mm. Points with coordinates of their own need the sign of `down`, or they
  // would lie outside a room drawn upwards.
  const found = { origin: 'manual', confirmed: true } as const
  const opening = { ...found, widthMm: 900, heightMm: 1400, sillMm: 0 }
  const farEnd = { id: 'c', xMm: 1500, yMm: 3000 * down }
  return roomOf(solvedContour(drawing) ?? [], {
    activeMeasurementSource: 'sketch',
    contourSketch: drawing.sketch,
    contourMeasurement: drawing.measurement,
    production: { canvasWidthCm: 320, mount: null, seamEdgeIndex: 1, seamEdgeId: 'p2' },
    cutouts: [pipe({ yMm: 500 * down, anchorEdgeIds: ['p1', 'p4'] })],
    openings: [
      { ...opening, id: 'window', type: 'window', wallId: 'p1', centered: true },
      { ...opening, id: 'door', type: 'door', wallId: 'p3', fromVertexId: 'p4', offsetMm: 100 },
    ],
    ceilingZones: [
      {
        ...found,
        id: 'lower',
        heightMm: 2500,
        boundary: [{ vertexId: 'p1' }, { id: 'b', xMm: 1500, yMm: 0 }, farEnd, { vertexId: 'p4' }],
      },
    ],
  })
}

/** Where everything is for a 3D project and for the workshop. */
function placesIn(room: EstimateRoom) {
  // Walls are compared by index and label because their ids change from p1 to A when a size is
  // typed. The seam is -1 when no corner bears its id.
  const { spec, error } = buildRoomSpec(room)
  const { vertices, cutoutsStatus } = room.measurement
  return {
    error,
    cutoutsStatus,
    winding: spec?.winding,
    seam: vertices.findIndex(({ id }) => id === room.production?.seamEdgeId),
    openings: spec?.openings.map(({ id, wallLabel }) => `${id} ${wallLabel}`),
    lower: spec?.ceilingZones[1]?.area,
    hole: spec?.cutouts.map(({ x, z }) => [x, Math.abs(z)]),
  }
}

/** Enters the field of the length and types each text over the one before, letter by letter. */
function typeLengths(room: EstimateRoom, ...texts: string[]) {
  // Stands in for an input: it takes events, holds a value and ignores changes of class.
  const fieldOf = (value: string) =>
    Object.assign(new EventTarget(), { value, classList: { toggle() {} } })
  const [length = '', width = ''] = rectangleTexts(room)
  const lengthInput = fieldOf(length)
  const fields = { lengthInput, widthInput: fieldOf(width), diameterInput: fieldOf('') }
  const dom = { ...fields, room, confirmBadge: {}, refreshShapeForms() {} } as unknown as RoomDom
  // The third argument binds each action of the field to this room and this dom.
  wireSizeField(dom.lengthInput, 'lengthInput', (action) => () => action(room, dom))
  lengthInput.dispatchEvent(new Event('focus'))
  for (const text of texts)
    for (let end = 1; end <= text.length; end += 1) {
      // "430" arrives as "4", "43" and "430", so the room has to survive the unfinished lengths as
      // well.
      lengthInput.value = text.slice(0, end)
      lengthInput.dispatchEvent(new Event('input'))
    }
  // Ends this entry. A second call therefore counts as a length typed later, unlike two texts
  // given to one call.
  forgetEnteredContour(room.id)
}

// With -1 the y of the far corners is negative. A typed 4300 × 3000 then has to put its third
// corner at (4300, -3000), which rectangleOver gets from the signs of the former walls.
describe.each([
  ['clockwise', 1],
  ['anticlockwise', -1],
] as const)('a rectangle drawn %s', (_way, down) => {
  const drawing = drawn(down)
  // Shared by the tests below, so each of them changes a clone.
  const before = roomWith(drawing, down)

  test('keeps all that stands at its walls while its length is corrected', () => {
    const room = structuredClone(before)
    typeLengths(room, '430')
    // 430 is read as centimetres: B stands at 0 + 4300 mm, counted from the former first corner.
    expect(room.measurement.vertices).toMatchObject([{ id: 'A' }, { id: 'B', xMm: 4300 }, {}, {}])
    // Without this, two rooms that both fail to give a spec could pass as equal.
    expect(placesIn(before).error).toBeUndefined()
    expect(placesIn(room)).toEqual(placesIn(before))
  })

  // Each row changes the length to 4300 mm and then brings the drawn 4200 mm back in its own way.
  // The check below is the same for all of them.
  test.each<[string, (room: EstimateRoom) => void]>([
    [
      'one undo',
      (room) => {
        typeLengths(room, '430')
        undoContourAction(room)
      },
    ],
    ['the former length, typed in the same field', (room) => typeLengths(room, '430', '420')],
    [
      'the former length, typed later',
      (room) => {
        typeLengths(room, '430')
        typeLengths(room, '420')
      },
    ],
    [
      '"Готово" in the drawing',
      (room) => {
        typeLengths(room, '430')
        takeDrawing(room, drawing, structuredClone(drawing))
      },
    ],
    [
      '"Готово" after a niche, too',
      (room) => {
        // The niche adds corners to the second wall, from 500 to 1100 mm, so the room is no longer
        // a plain rectangle. formerNames needs at least three of the corners A to D to recognise
        // it.
        typeLengths(room, '430')
        const { vertices } = room.measurement
        const niche = { offsetFromStartMm: 500, widthMm: 600, depthMm: 300, idPrefix: 'n' }
        replaceContour(room, applyEdgeFeature(vertices, 1, { ...niche, kind: 'bump' }))
        takeDrawing(room, drawing, structuredClone(drawing))
      },
    ],
    [
      'one undo of a dictated size',
      (room) => {
        // applyDictation gets only an id, so the room has to be in the draft.
        state.draft = { ...emptyDraft(), rooms: [room] }
        applyDictation(room.id, [{ key: 'rectangle', value: { lengthMm: 4300, widthMm: 3000 } }])
        expect(placesIn(room)).toMatchObject({ error: undefined, seam: 1 })
        undoContourAction(room)
      },
    ],
  ])('has its former corners back by %s', (_what, bringBack) => {
    const room = structuredClone(before)
    bringBack(room)
    // The whole room is compared, with the ids of corners and walls. Only the mode may differ, as
    // the way back sets it to 'contour'.
    expect(room).toEqual({ ...before, measurement: { ...before.measurement, mode: 'contour' } })
  })

  test('has its walls again when its sizes are dictated over a circle', () => {
    const room = structuredClone(before)
    // A circle has no length and width to run along, so typedRectangle falls back on the corners
    // of the confirmed drawing. The dictated 4200 × 3000 equals them, and the drawing becomes the
    // source again.
    replaceContour(room, buildCircle({ diameterMm: 3000 }))
    state.draft = { ...emptyDraft(), rooms: [room] }
    applyDictation(room.id, [{ key: 'rectangle', value: { lengthMm: 4200, widthMm: 3000 } }])
    // No wall of a circle could keep the seam.
    expect(placesIn(room)).toEqual({ ...placesIn(before), seam: -1 })
    expect(room.activeMeasurementSource).toBe('sketch')
  })

  test('goes back to the typed corners when "Готово" is undone', () => {
    const room = structuredClone(before)
    typeLengths(room, '430')
    const typed = structuredClone(room)
    takeDrawing(room, drawing, structuredClone(drawing))
    undoContourAction(room)
    expect(placesIn(room)).toEqual(placesIn(typed))
    // placesIn shows labels only; this also compares the wall ids that the openings hold.
    expect(room.openings).toEqual(typed.openings)
  })
})

test('walls that were typed before the room was drawn from another corner are no walls of the drawing', () => {
  const turned = drawn(1)
  // The same sketch with its sizes swapped. The typed 4300 × 3000 is 2500 mm away from 3000 × 4200
  // as it stands but only 100 mm when turned, so formerNames gives no names.
  turned.measurement.edges = { 'p1|p2': measured(3000), 'p2|p3': measured(4200) }
  const room = roomWith(drawn(1), 1)
  typeLengths(room, '430')
  const { openings } = room
  for (const opened of [{ sketch: createSketch(), measurement: createMeasurement() }, turned]) {
    takeDrawing(room, opened, turned)
    expect(room.openings).toEqual(openings)
    // Puts the typed corners back, so that the second drawing meets the same room as the first.
    undoContourAction(room)
  }
})

test.each([
  [0, 0],
  [0, 3000],
])('over a rectangle of %i × %i mm, as a foreign document may hold, a drawing is taken', (x, y) => {
  // The length is 0 in both rows, and Math.sign of such a wall is 0: it has no direction in which
  // a rectangle could run.
  const flat = [
    { id: 'A', xMm: 0, yMm: 0 },
    { id: 'B', xMm: x, yMm: 0 },
    { id: 'C', xMm: x, yMm: y },
    { id: 'D', xMm: 0, yMm: y },
  ]
  const room = roomOf(flat)
  takeDrawing(room, { sketch: createSketch(), measurement: createMeasurement() }, drawn(1))
  expect(room.measurement.vertices).toEqual(solvedContour(drawn(1)))
})
