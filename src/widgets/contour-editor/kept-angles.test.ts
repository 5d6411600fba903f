import { expect, test } from 'vitest'
import { evaluateMeasurement } from '../../core/contour-measurement/index.ts'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { enterMeasureMode, goToNextSide, toggleRightAngle } from './dimensions.ts'
import {
  addPointAt,
  closeContour,
  deleteSelectedPoint,
  dropPoint,
  insertAtSelection,
  reopenContour,
  toggleSnap,
  undo,
} from './edits.ts'
import { type EditorState, openState, presentMeasurement, presentSketch } from './state.ts'

/** 5 m × 4 m with all sides measured and all corners marked, and a new point on its first wall, 250 px long. */
function withNewPoint(): EditorState {
  const places: [number, number][] = [
    [0, 0],
    [5000, 0],
    [5000, 4000],
    [0, 4000],
  ]
  const { points, record } = measuredRoom(places, [], 'all')
  const state = openState({ points, closed: true, nextSeq: 5 }, record)
  insertOn(state, 0, 125)
  return state
}

function insertOn(state: EditorState, edgeIndex: number, x: number) {
  state.selectedEdgeSelection = { edgeIndex, point: { x, y: 0 } }
  insertAtSelection(state)
}

function measure(state: EditorState, ...lengthsCm: number[]) {
  enterMeasureMode(state)
  for (const lengthCm of lengthsCm) {
    state.typed.side = `${lengthCm}`
    goToNextSide(state)
  }
  const { points, closed } = presentSketch(state)
  return evaluateMeasurement(points, closed, presentMeasurement(state))
}

const marks = (state: EditorState) => Object.keys(presentMeasurement(state).angles).sort().join(' ')

const pullOut = (state: EditorState) => dropPoint(state, 'p5', { x: 125, y: -30 })

test.each([
  [300, 24.15],
  [252, 20.79],
])('a wall that comes out in a point: two sides of %i cm', (sideCm, areaM2) => {
  const state = withNewPoint()
  pullOut(state)
  const { solved } = measure(state, sideCm, sideCm)
  expect(solved?.areaM2Display).toBe(areaM2)
  expect(solved?.adjustments ?? []).toEqual([])
})

test('a bay of three sides needs a diagonal', () => {
  const state = withNewPoint()
  insertOn(state, 1, 175)
  dropPoint(state, 'p5', { x: 75, y: -30 })
  dropPoint(state, 'p6', { x: 175, y: -30 })
  expect(measure(state, 162, 200, 162).status).toBe('needs-diagonals')
})

const ALL = 'p1 p2 p3 p4'
const cases: [what: string, act: (state: EditorState) => void, marked: string][] = [
  ['pulled out', pullOut, 'p3 p4'],
  [
    'pulled out after its sides were measured in the wall',
    (state) => {
      measure(state, 200, 300)
      pullOut(state)
    },
    'p3 p4',
  ],
  [
    'marked before it is pulled out, as for a square niche',
    (state) => {
      toggleRightAngle(state, 'p5')
      pullOut(state)
    },
    'p1 p2 p3 p4 p5',
  ],
  [
    'pulled out after the editor was opened again',
    (state) => {
      const { sketch, measurement } = state.history.present
      Object.assign(state, openState(sketch, measurement))
      pullOut(state)
    },
    'p3 p4',
  ],
  [
    'made by a removed corner into the end of a slanted wall',
    (state) => {
      state.selectedPointId = 'p2'
      deleteSelectedPoint(state)
    },
    'p1 p4',
  ],
  [
    'put into a wall that was moved before, and left there',
    (state) => {
      undo(state)
      dropPoint(state, 'p2', { x: 250, y: 60 })
      state.selectedEdgeSelection = { edgeIndex: 0, point: { x: 125, y: 30 } }
      insertAtSelection(state)
    },
    ALL,
  ],
  [
    'put back by a finger, and seen enlarged while another corner is moved',
    (state) => {
      dropPoint(state, 'p5', { x: 60, y: 5 })
      state.scale = 3
      dropPoint(state, 'p3', { x: 260, y: 200 })
    },
    ALL,
  ],
  ['moved along its wall by a finger', (state) => dropPoint(state, 'p5', { x: 60, y: 4 }), ALL],
  [
    'put back by a finger',
    (state) => {
      pullOut(state)
      dropPoint(state, 'p5', { x: 110, y: -4 })
    },
    ALL,
  ],
  [
    'pulled out and deleted',
    (state) => {
      pullOut(state)
      state.selectedPointId = 'p5'
      deleteSelectedPoint(state)
    },
    ALL,
  ],
  [
    'pulled out and taken back',
    (state) => {
      pullOut(state)
      undo(state)
    },
    ALL,
  ],
  [
    'put back beside a mark that somebody has taken away',
    (state) => {
      toggleRightAngle(state, 'p1')
      pullOut(state)
      dropPoint(state, 'p5', { x: 125, y: 0 })
    },
    'p2 p3 p4',
  ],
  [
    'left alone, while a former corner is moved',
    (state) => dropPoint(state, 'p2', { x: 250, y: 60 }),
    ALL,
  ],
  [
    'drawn at right angles in the place of a removed corner',
    (state) => {
      undo(state)
      state.selectedPointId = 'p4'
      deleteSelectedPoint(state)
      reopenContour(state)
      for (const [x, y] of [
        [100, 200],
        [100, 120],
        [0, 120],
      ] as const)
        addPointAt(state, { x, y })
      closeContour(state)
    },
    'p1 p2 p3',
  ],
  [
    'left alone, while the opened outline is drawn on without right angles',
    (state) => {
      toggleSnap(state)
      reopenContour(state)
      addPointAt(state, { x: -40, y: 100 })
      closeContour(state)
    },
    'p2 p3',
  ],
]
test.each(cases)('right angles beside a new point that is %s', (_what, act, marked) => {
  const state = withNewPoint()
  act(state)
  expect(marks(state)).toBe(marked)
})
