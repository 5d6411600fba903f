/*
 * Checks which right-angle marks survive a change of the outline, and what the measurement yields
 * with those that do. Nearly every test starts from one rectangular room with a new point, p5, in
 * the middle of its first wall. Some then type the lengths and compare area or status; the table
 * runs one action per row and compares the marked corners. Places in the sketch are in pixels of
 * 20 mm, while rooms are given in millimetres and typed lengths in centimetres.
 */
import { expect, test } from 'vitest'
import { evaluateMeasurement } from '../../core/contour-measurement/index.ts'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { enterMeasureMode, goToNextSide, markAllRight, toggleRightAngle } from './dimensions.ts'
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
  // The next number is 5, so the point inserted below becomes p5 and a further one p6. The order
  // along the outline is then p1, p5, p2, p3, p4.
  const state = openState({ points, closed: true, nextSeq: 5 }, record)
  insertOn(state, 0, 125)
  return state
}

/**
 * The fixed y of 0 suits only pieces of the first wall. After the first insertion, edge 0 runs
 * from p1 to p5 and edge 1 from p5 to p2.
 */
function insertOn(state: EditorState, edgeIndex: number, x: number) {
  state.selectedEdgeSelection = { edgeIndex, point: { x, y: 0 } }
  insertAtSelection(state)
}

/**
 * Lengths are typed in the order in which the editor offers the sides, so a caller lists them
 * along the outline.
 */
function measure(state: EditorState, ...lengthsCm: number[]) {
  enterMeasureMode(state)
  for (const lengthCm of lengthsCm) {
    state.typed.side = `${lengthCm}`
    goToNextSide(state)
  }
  const { points, closed } = presentSketch(state)
  return evaluateMeasurement(points, closed, presentMeasurement(state))
}

/**
 * Sorting makes the result independent of the order in which corners were marked.
 */
const marks = (state: EditorState) => Object.keys(presentMeasurement(state).angles).sort().join(' ')

/**
 * A point 30 pixels off the wall is well beyond the 8 that pass as a slip, so both pieces count as
 * slanted and p1 and p2 lose their marks.
 */
const pullOut = (state: EditorState) => dropPoint(state, 'p5', { x: 125, y: -30 })

// The room is 20 m² plus a triangle on the 500 cm wall. Two sides of 300 give a height of √(300² -
// 250²) ≈ 165.8 cm, hence 4.15 m² more; two of 252 give about 31.7 cm and 0.79 m².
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

test('a wall that is pulled slanted', () => {
  const state = withNewPoint()
  // Takes p5 out again. With p2 moved, the walls of 4 m and 5 m lie 4 m apart: (4 + 5) / 2 × 4 =
  // 18 m², and the slanted side is √(1² + 4²) ≈ 4.123 m.
  undo(state)
  dropPoint(state, 'p2', { x: 200, y: 0 })
  const { solved } = measure(state, 400, 412.3)
  expect(solved?.areaM2Display).toBe(18)
  expect(solved?.adjustments ?? []).toEqual([])
})

// Two sides over a known wall fix a triangle, but three can still lean to either side without
// changing length, so the shape stays open.
test('a bay of three sides needs a diagonal', () => {
  const state = withNewPoint()
  insertOn(state, 1, 175)
  dropPoint(state, 'p5', { x: 75, y: -30 })
  dropPoint(state, 'p6', { x: 175, y: -30 })
  expect(measure(state, 162, 200, 162).status).toBe('needs-diagonals')
})

test('marks that were stored without their drawing say nothing of the next one', () => {
  const { measurement } = withNewPoint().history.present
  // The new outline uses the ids p1 to p4 again, so the old marks would fit by name. Its corner at
  // 0,0 even happens to be right, and still must not be marked.
  const state = openState(undefined, measurement)
  toggleSnap(state)
  for (const [x, y] of [
    [0, 0],
    [200, 0],
    [260, 150],
    [0, 120],
  ] as const)
    addPointAt(state, { x, y })
  closeContour(state)
  expect(marks(state)).toBe('')
})

const ALL = 'p1 p2 p3 p4'
/**
 * In the second row the piece from p1 is about 31 pixels long, so only 31 / 7 ≈ 4.4 may pass as a
 * slip and the 7 cost p1 its mark. The piece to p2 is about 220 long, the limit there is 8, and p2
 * keeps its mark.
 */
const cases: [what: string, act: (state: EditorState) => void, marked: string][] = [
  ['pulled out', pullOut, 'p3 p4'],
  [
    'pulled out a little, close to a corner',
    (state) => dropPoint(state, 'p5', { x: 30, y: -7 }),
    'p2 p3 p4',
  ],
  [
    'pulled out, while somebody has called a slanted corner right',
    (state) => {
      // The wall from p2 to p3 now leans by 25 pixels. Marking it makes that lean the one to
      // compare with, so p3 keeps its mark while its walls run as they did then.
      dropPoint(state, 'p3', { x: 225, y: 200 })
      markAllRight(state)
      pullOut(state)
    },
    'p3 p4',
  ],
  [
    'pulled out after its sides were measured in the wall',
    (state) => {
      measure(state, 200, 300)
      pullOut(state)
    },
    'p3 p4',
  ],
  [
    'marked before it is pulled out',
    (state) => {
      toggleRightAngle(state, 'p5')
      pullOut(state)
    },
    'p3 p4',
  ],
  [
    'marked before the wall gets a step there',
    (state) => {
      // Moving p6 first leaves p2 with a slanted wall and no mark; the second drop straightens it
      // and the mark returns. The new corner p6 was never marked, so it gets none although it
      // looks right.
      toggleRightAngle(state, 'p5')
      insertOn(state, 1, 180)
      dropPoint(state, 'p6', { x: 123, y: -32 })
      dropPoint(state, 'p2', { x: 252, y: -30 })
    },
    'p1 p2 p3 p4 p5',
  ],
  [
    'one of two for an L, with the corner between them pulled inward',
    (state) => {
      state.selectedEdgeSelection = { edgeIndex: 2, point: { x: 250, y: 100 } }
      insertAtSelection(state)
      dropPoint(state, 'p2', { x: 128, y: 97 })
    },
    ALL,
  ],
  [
    'pulled out after the editor was opened again',
    (state) => {
      const { sketch, measurement } = state.history.present
      // The test goes on reading the object it passed in, so the reopened state is copied into it.
      // Its history starts with p5 already in the wall.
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
    'put into a slightly slanted wall, and left there',
    (state) => {
      undo(state)
      dropPoint(state, 'p2', { x: 250, y: 20 })
      // The piece from p1 to the new point misses the level by only 4 pixels and would pass as
      // straight. Measured as far as p2, the wall misses by 20, so p1 stays unmarked.
      state.selectedEdgeSelection = { edgeIndex: 0, point: { x: 50, y: 4 } }
      insertAtSelection(state)
    },
    'p3 p4',
  ],
  [
    'put back by a finger, and seen enlarged while another corner is moved',
    (state) => {
      dropPoint(state, 'p5', { x: 60, y: 5 })
      // The limit for a slip does not shrink with the zoom: p3 is 6 pixels off, within 8, though 8
      // / 3 would be too little.
      state.scale = 3
      dropPoint(state, 'p3', { x: 256, y: 200 })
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
      // Taking a mark away counts as the measurer's word, so putting p5 back restores p2 but not
      // p1.
      toggleRightAngle(state, 'p1')
      pullOut(state)
      dropPoint(state, 'p5', { x: 125, y: 0 })
    },
    'p2 p3 p4',
  ],
  [
    'left alone, while a former corner turns the wall beside it',
    (state) => dropPoint(state, 'p2', { x: 250, y: 60 }),
    'p1 p3 p4',
  ],
  [
    'drawn at right angles in the place of a removed corner',
    (state) => {
      // Without p4 the outline closes with a slant from p3 to p1, and both lose their marks. The
      // new walls run straight from them again and the marks return, while the new corners get
      // none.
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
