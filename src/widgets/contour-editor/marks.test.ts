/*
 * Checks the description of the drawing, which is plain data with keys, attributes and children,
 * so no page is needed. The tests build a state, bring it into the situation in question and pick
 * parts by key: the colours of diagonals, the places of wall lengths beside an inner corner, and
 * the squares that mark right corners.
 */
import { expect, test } from 'vitest'
import { setDiagonalLength } from '../../core/contour-measurement/index.ts'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { partLengths } from './crowded-lengths.ts'
import { applyDrawAngle, enterMeasureMode } from './dimensions.ts'
import { addPointAt, insertAtSelection, toggleSnap, undo } from './edits.ts'
import { describeDrawing } from './marks.ts'
import { type EditorState, openState, presentSketch } from './state.ts'
import { fitToView } from './view.ts'

test.each([
  ['is the only length that fits no other', ['p3|p4', 'p1|p4']],
  ['clashes with four measured sides', []],
])('a diagonal that %s is red, though another one is chosen', (_what, unmeasured) => {
  const { points, record } = measuredRoom(
    [
      [0, 0],
      [4000, 0],
      [4000, 3000],
      [0, 3000],
    ],
    [[2, 4]],
    'all',
  )
  // An edge is keyed by the ids of its two ends, so "p3|p4" names the side between them. The sides
  // listed in the row are left out of the record.
  const isMeasured = ([key]: [string, unknown]) => !unmeasured.includes(key)
  const edges = Object.fromEntries(Object.entries(record.edges).filter(isMeasured))
  // In a room of 4000 by 3000 the diagonal is 5000 long, so 5600 contradicts the rest.
  const state = openState(
    { points, closed: true, nextSeq: 5 },
    setDiagonalLength({ ...record, edges }, 'p2', 'p4', 5600),
  )
  // The choice counts corners from 0, so "0-2" is the diagonal from p1 to p3, not the faulty one.
  state.diagonalChoice = '0-2'
  enterMeasureMode(state)
  const colours = describeDrawing(state)
    .filter(({ key }) => key.startsWith('diagonal-'))
    .map(({ key, attributes }) => [key, attributes.stroke])
  expect(colours).toEqual([
    ['diagonal-p1|p3', '#7c49b5'],
    ['diagonal-p2|p4', '#d64545'],
  ])
})

test.each([
  { canvas: 'alone on the screen', height: 600, depthMm: 1200, onWalls: [] },
  { canvas: 'beside a keyboard', height: 200, depthMm: 1200, onWalls: ['length-p3|p4'] },
  // The upright wall is the longer one here, but a corner's letter stands on it.
  { canvas: 'where a letter is in the way', height: 200, depthMm: 1300, onWalls: ['length-p3|p4'] },
])('the lengths of an inner corner do not cover each other $canvas', (drawn) => {
  const { height, depthMm, onWalls } = drawn
  // The inner corner is p4, where a level wall of 1200 meets an upright one of depthMm.
  const { points, record } = measuredRoom(
    [
      [0, 0],
      [3600, 0],
      [3600, 2200],
      [2400, 2200],
      [2400, 2200 + depthMm],
      [0, 2200 + depthMm],
    ],
    [],
    'all',
  )
  const state = openState({ points, closed: true, nextSeq: 7 }, record)
  enterMeasureMode(state)
  // A height of 200 shrinks the room far more than 600 does, so the walls get too short on the
  // screen for both lengths. This has to run first, because the next line uses the scale.
  fitToView(state, { width: 360, height, covered: 0 })
  const lengths = partLengths(describeDrawing(state), state.scale).filter(({ wall }) => wall)
  expect(lengths.filter(({ beside }) => !beside).map(({ key }) => key)).toEqual(onWalls)
})

test.each<[string, (state: EditorState) => void]>([
  [
    'drawn without right angles',
    (state) => {
      // Switched off only now, so that the first attempt at this corner, made before the undo, was
      // still drawn at a right angle.
      toggleSnap(state)
      addPointAt(state, { x: 130, y: 80 })
    },
  ],
  [
    'put into a side',
    (state) => {
      state.selectedEdgeSelection = { edgeIndex: 0, point: { x: 50, y: 0 } }
      insertAtSelection(state)
    },
  ],
  [
    'turned to another angle',
    (state) => {
      // The point starts at a right angle again, and only the typed 120 turns it away.
      addPointAt(state, { x: 130, y: 80 })
      state.typed.angle = '120'
      applyDrawAngle(state)
    },
  ],
])('a corner %s has no mark of a right one, though an undone one had stood there', (_, goOn) => {
  const state = openState()
  const rightCorners = () =>
    describeDrawing(state).filter(({ children }) => children?.some(({ key }) => key === 'square'))
  addPointAt(state, { x: 0, y: 0 })
  addPointAt(state, { x: 100, y: 0 })
  addPointAt(state, { x: 130, y: 80 })
  // The tap at 130,80 is not square to the first side, but it is drawn at a right angle, so the
  // second corner has its mark before the undo.
  expect(rightCorners()).toHaveLength(1)
  undo(state)
  goOn(state)
  // Makes sure that the action did put a third point back; with two there would be no corner to
  // mark, and the last check would prove nothing.
  expect(presentSketch(state).points).toHaveLength(3)
  expect(rightCorners()).toEqual([])
})
