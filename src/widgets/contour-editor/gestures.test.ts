/*
 * Plays scripted finger movements against an editor state and compares one line of text, made of
 * corners, closing and view, with the expected end. Each case has a function that builds its
 * starting state and a list of steps; play hands the steps to the handlers, which change that
 * state in place, and describe reads the result back. Because of that, a new state is built for
 * every run. The last test looks at stored side lengths instead, which the text leaves out.
 */
import { expect, test } from 'vitest'
import { setEdgeLength } from '../../core/contour-measurement/index.ts'
import { closeContour, commitMeasurement, startEditing, toggleSnap } from './edits.ts'
import {
  type Finger,
  onPointerCancel,
  onPointerDown,
  onPointerMove,
  onPointerUp,
} from './gestures.ts'
import { type EditorState, openState, presentMeasurement, presentSketch } from './state.ts'
import { zoomAround } from './view.ts'

/**
 * The wheel is no finger gesture: it doubles the scale around its place and leaves the gesture
 * under way as it is, so a case can turn it in the middle of a pan.
 */
const HANDLERS = {
  down: onPointerDown,
  move: onPointerMove,
  up: onPointerUp,
  cancel: onPointerCancel,
  wheel: (state: EditorState, { at }: Finger) => zoomAround(state, at, 2),
}
/**
 * A step without a time happens at 0, the moment of the press, and so is quick enough for a tap.
 * Only the cases about duration give one: 600 still counts, 601 does not.
 */
type Step = [kind: keyof typeof HANDLERS, finger: number, x: number, y: number, timeMs?: number]

function play(state: EditorState, steps: Step[]) {
  for (const [kind, id, x, y, timeMs = 0] of steps)
    HANDLERS[kind](state, { id, at: { x, y }, timeMs })
}

/** Three corners of a square, drawn without right angles at one screen pixel to the unit. */
function drawing() {
  // With right angles on, a tapped corner may land elsewhere than under the finger, and the cases
  // compare exact coordinates.
  const state = openState()
  toggleSnap(state)
  const corners = [
    [0, 0],
    [200, 0],
    [200, 200],
  ] as const
  // The corners lie 200 pixels apart, far outside the 26 that close the outline and the 8 that
  // ignore a repeated tap, so each tap adds one.
  for (const [x, y] of corners)
    play(state, [
      ['down', 1, x, y],
      ['up', 1, x, y],
    ])
  return state
}

/** The drawn square, closed and with its first side measured, while corners are being moved. */
function editing() {
  const state = drawing()
  closeContour(state)
  // This is the one length that the last test counts; it belongs to the side from 0,0 to 200,0.
  commitMeasurement(state, setEdgeLength(presentMeasurement(state), 'p1', 'p2', 3000))
  startEditing(state)
  return state
}

/** Corners, the view, and whether the outline is closed: all that a finger can change. */
function describe(state: EditorState): string {
  // This is the stored sketch: a corner under a moving finger still shows its old place here,
  // until the finger is lifted and the corner dropped.
  const { points, closed } = presentSketch(state)
  const corners = points.map(({ x, y }) => `${x},${y}`).join(' ')
  const { scale, offsetX, offsetY } = state
  return `${corners}${closed ? ' closed' : ''} | ${scale} ${offsetX},${offsetY}`
}

const START = '0,0 200,0 200,200'
/**
 * Screen places are sketch places times scale plus offset. The pan with the wheel holds sketch
 * point 50,300, so at scale 2 with the finger at 70,300 the offset is 70 - 100 = -30 and 300 - 600
 * = -300. The pinch grows from 100 to 200 pixels, giving scale 2, and its middle moves from
 * 150,100 to 200,100, giving -100,-100.
 */
const cases: [name: string, begin: () => EditorState, steps: Step[], end: string][] = [
  [
    'a press that slips 8 pixels sets a corner where it began',
    drawing,
    [
      ['down', 1, 50, 300],
      ['move', 1, 58, 300],
      ['up', 1, 58, 300, 600],
    ],
    `${START} 50,300 | 1 0,0`,
  ],
  [
    'a press that moves 9 pixels moves the view',
    drawing,
    [
      ['down', 1, 50, 300],
      ['move', 1, 59, 300],
      ['up', 1, 59, 300],
    ],
    `${START} | 1 9,0`,
  ],
  [
    'what a pan holds stays under the finger, also when the wheel turns meanwhile',
    drawing,
    [
      ['down', 1, 50, 300],
      ['move', 1, 60, 300],
      ['wheel', 1, 60, 300],
      ['move', 1, 70, 300],
      ['up', 1, 70, 300],
    ],
    `${START} | 2 -30,-300`,
  ],
  [
    'a press held too long does nothing',
    drawing,
    [
      ['down', 1, 50, 300],
      ['up', 1, 50, 300, 601],
    ],
    `${START} | 1 0,0`,
  ],
  [
    'a tap 26 pixels from the first corner closes the outline',
    drawing,
    [
      ['down', 1, 0, 26],
      ['up', 1, 0, 26],
    ],
    `${START} closed | 1 0,0`,
  ],
  [
    'a tap 27 pixels from it sets a corner',
    drawing,
    [
      ['down', 1, 0, 27],
      ['up', 1, 0, 27],
    ],
    `${START} 0,27 | 1 0,0`,
  ],
  [
    'a second tap on the last corner sets none',
    drawing,
    [
      ['down', 1, 205, 204],
      ['up', 1, 205, 204],
    ],
    `${START} | 1 0,0`,
  ],
  [
    'two fingers spread and wander: what lay between them stays there; the last one left is idle',
    drawing,
    [
      ['down', 1, 100, 100],
      ['down', 2, 200, 100],
      ['move', 2, 300, 100],
      ['up', 1, 100, 100],
      ['move', 2, 400, 400],
      ['up', 2, 400, 400],
    ],
    `${START} | 2 -100,-100`,
  ],
  [
    'a third finger changes nothing, and two of the three go on',
    drawing,
    [
      ['down', 1, 100, 100],
      ['down', 2, 200, 100],
      ['down', 3, 300, 300],
      ['move', 3, 350, 350],
      ['up', 3, 350, 350],
      ['move', 2, 300, 100],
    ],
    `${START} | 2 -100,-100`,
  ],
  [
    'a corner is dragged',
    editing,
    [
      ['down', 1, 210, 190],
      ['move', 1, 250, 250],
      ['up', 1, 250, 250],
    ],
    '0,0 200,0 250,250 closed | 1 0,0',
  ],
  [
    'a second finger leaves a dragged corner where it was',
    editing,
    [
      ['down', 1, 200, 200],
      ['move', 1, 250, 250],
      ['down', 2, 300, 300],
      ['up', 2, 300, 300],
      ['up', 1, 250, 250],
    ],
    `${START} closed | 1 0,0`,
  ],
  [
    'so does the system when it takes the finger away',
    editing,
    [
      ['down', 1, 200, 200],
      ['move', 1, 250, 250],
      ['cancel', 1, 250, 250],
      ['up', 1, 250, 250],
    ],
    `${START} closed | 1 0,0`,
  ],
]
for (const [name, begin, steps, end] of cases)
  test(name, () => {
    const state = begin()
    play(state, steps)
    expect(describe(state)).toBe(end)
  })

test('a moved corner takes the lengths of its own sides with it, and no others', () => {
  // The corner at 200,200 is no end of the measured side, so its length stays; the one at 200,0
  // is, so moving it leaves none.
  for (const [x, y, kept] of [
    [200, 200, 1],
    [200, 0, 0],
  ] as const) {
    const state = editing()
    play(state, [
      ['down', 1, x, y],
      ['move', 1, x, y + 50],
      ['up', 1, x, y + 50],
    ])
    expect(Object.keys(presentMeasurement(state).edges)).toHaveLength(kept)
  }
})
