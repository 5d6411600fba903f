/*
 * Exercises the measuring side of the contour editor through its state alone, with no page
 * involved. Each test opens a state on a sample room, enters measuring mode, and then plays the
 * user by setting `state.typed` and calling the matching function. The results are read from the
 * present sketch and measurement, so they show what was really entered and not what is just being
 * typed. Several tests mix in drawing edits and undo, because these share one history with the
 * lengths.
 */
import { expect, test } from 'vitest'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { insertPointOnEdge } from '../../core/contour-sketch/index.ts'
import {
  applyDiagonalInput,
  chooseSide,
  enterMeasureMode,
  goToNextSide,
  stepBack,
  toggleRightAngle,
  typeDiagonal,
  typeSide,
} from './dimensions.ts'
import {
  addPointAt,
  closeContour,
  commitSketch,
  deleteSelectedPoint,
  drawingSoFar,
  redo,
  reopenContour,
  undo,
} from './edits.ts'
import { activeSide } from './sides.ts'
import { openState, presentMeasurement, presentSketch } from './state.ts'

/** 5 m × 3 m, with all sides measured. */
function measuring() {
  const places: [number, number][] = [
    [0, 0],
    [5000, 0],
    [5000, 3000],
    [0, 3000],
  ]
  const { points, record } = measuredRoom(places, [], 'all')
  // The four points take the ids p1 to p4, so the next number is 5.
  const state = openState({ points, closed: true, nextSeq: 5 }, record)
  enterMeasureMode(state)
  return state
}
/** An L-shaped room of which nothing is measured yet. */
function unmeasured() {
  const { points } = measuredRoom([
    [0, 0],
    [6000, 0],
    [6000, 4000],
    [3000, 4000],
    [3000, 2000],
    [0, 2000],
  ])
  const state = openState({ points, closed: true, nextSeq: 7 })
  enterMeasureMode(state)
  return state
}

/**
 * Sides are keyed by the ids of their two corners, and a side without a length answers undefined.
 */
const lengthOf = (state: ReturnType<typeof measuring>, key: string) =>
  presentMeasurement(state).edges[key]?.lengthMm

test('the length in the field is the one that counts, whatever is typed next', () => {
  // Neither function concerns the side, yet turning to a diagonal must enter the 520 cm already
  // typed, kept as 5200 mm.
  for (const goOn of [typeDiagonal, applyDiagonalInput]) {
    const state = measuring()
    state.typed.side = '520'
    typeSide(state)
    state.typed.diagonal = '600'
    goOn(state)
    expect(lengthOf(state, 'p1|p2')).toBe(5200)
  }
})

test.each([
  ['a slip is taken back before it is entered', '600 ~4 < 400 ~602 < 300', [600, 400, 300]],
  ['a mistyped length is taken back and typed again', '60 < 600 400 300', [600, 400, 300]],
  ['one too many is taken back and brought again', '600 400 < < > 300 200', [600, 300, 200]],
  ['another side was chosen meanwhile', '600 400 @3 < 450 300', [600, 450, 300]],
  ['a step that changes no length', '600 . 400 < < 450 300', [600, 450, 300]],
])('the next number goes where the measurer means it: %s', (_name, acts, lengthsCm) => {
  const state = unmeasured()
  for (const act of acts.split(' ')) {
    if (act === '<') stepBack(state)
    else if (act === '>') redo(state)
    else if (act === '.') toggleRightAngle(state, 'p1')
    else if (act.startsWith('@')) chooseSide(state, Number(act.slice(1)))
    else {
      state.typed.side = act.replace('~', '')
      typeSide(state)
      if (!act.startsWith('~')) goToNextSide(state)
    }
  }
  const { edges } = presentMeasurement(state)
  expect(Object.values(edges).map(({ lengthMm }) => lengthMm / 10)).toEqual(lengthsCm)
  // The keys prove that the numbers landed on the first three sides in order, which the lengths
  // alone would not show.
  expect(Object.keys(edges)).toEqual(['p1|p2', 'p2|p3', 'p3|p4'])
})

test('a corner that is taken back moves no other side under the typing hand', () => {
  for (const lengthCm of ['', '600']) {
    const state = unmeasured()
    state.typed.side = lengthCm
    goToNextSide(state)
    commitSketch(state, insertPointOnEdge(presentSketch(state), 0, { x: 100, y: 0 }))
    // With a corner added on the first side, index 3 is the side from p3 to p4. Undoing removes
    // that corner and the same side moves to index 2, where it is called CD. Keeping the bare
    // index would jump to another side.
    chooseSide(state, 3)
    undo(state)
    expect(activeSide(state)?.label).toBe('CD')
  }
})

test('a corner unmarked by hand stays unmarked', () => {
  const places: [number, number][] = [
    [0, 0],
    [5000, 0],
    [5000, 3000],
    [0, 3000],
  ]
  const { points } = measuredRoom(places)
  const state = openState({ points, closed: true, nextSeq: 5 })
  enterMeasureMode(state)
  // Entering the mode marks the four square corners by itself; the toggles below then remove every
  // mark, and neither entering again nor reopening and closing the contour may restore them.
  expect(Object.keys(presentMeasurement(state).angles)).toHaveLength(4)
  for (const { id } of points) toggleRightAngle(state, id)
  enterMeasureMode(state)
  expect(presentMeasurement(state).angles).toEqual({})
  reopenContour(state)
  closeContour(state)
  enterMeasureMode(state)
  expect(presentMeasurement(state).angles).toEqual({})

  // A room opened with a record that holds no angles gets none added, though its corners are
  // square.
  const { record } = measuredRoom(places)
  const slanted = openState({ points, closed: true, nextSeq: 5 }, record)
  enterMeasureMode(slanted)
  expect(presentMeasurement(slanted).angles).toEqual({})
})

test('a mark that was touched on one outline takes none from the next', () => {
  const state = unmeasured()
  const marks = () => Object.keys(presentMeasurement(state).angles)
  toggleRightAngle(state, 'p1')
  // Removing every corner and drawing a new outline must forget the touched mark, so the new
  // corners are marked like those of a fresh room.
  for (const { id } of presentSketch(state).points) {
    state.selectedPointId = id
    deleteSelectedPoint(state)
  }
  for (const [x, y] of [
    [0, 0],
    [90, 0],
    [90, 60],
    [0, 60],
  ] as const)
    addPointAt(state, { x, y })
  closeContour(state)
  enterMeasureMode(state)
  expect(marks()).toHaveLength(4)
})

test('an unfinished drawing is kept without the number that is being typed, and is never confirmed', () => {
  const state = measuring()
  const opened = drawingSoFar(state)
  // 52 is the beginning of 520 and is merely previewed, so the kept drawing still equals the
  // opened one.
  state.typed.side = '52'
  typeSide(state)
  expect(drawingSoFar(state)).toEqual(opened)
  state.typed.side = '520'
  typeSide(state)
  // Turning to the diagonal enters the typed side, which is why 5200 mm is now kept and a single
  // undo leads back to the start.
  applyDiagonalInput(state)
  const { measurement } = drawingSoFar(state)
  expect(measurement.edges['p1|p2']?.lengthMm).toBe(5200)
  expect(measurement.confirmed).toBe(false)
  undo(state)
  expect(drawingSoFar(state)).toEqual(opened)
})
