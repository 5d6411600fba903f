import { expect, test } from 'vitest'
import { setDiagonalLength } from '../../core/contour-measurement/index.ts'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { enterMeasureMode } from './dimensions.ts'
import { addPointAt, toggleSnap, undo } from './edits.ts'
import { describeDrawing } from './marks.ts'
import { openState } from './state.ts'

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
  const isMeasured = ([key]: [string, unknown]) => !unmeasured.includes(key)
  const edges = Object.fromEntries(Object.entries(record.edges).filter(isMeasured))
  const state = openState(
    { points, closed: true, nextSeq: 5 },
    setDiagonalLength({ ...record, edges }, 'p2', 'p4', 5600),
  )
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

test('a corner drawn without right angles has no mark of one, though an undone one had stood there', () => {
  const state = openState()
  addPointAt(state, { x: 0, y: 0 })
  addPointAt(state, { x: 100, y: 0 })
  const thirdCorner = () => {
    addPointAt(state, { x: 130, y: 80 })
    return describeDrawing(state)
      .at(-1)
      ?.children?.some(({ key }) => key === 'square')
  }
  expect(thirdCorner()).toBe(true)
  undo(state)
  toggleSnap(state)
  expect(thirdCorner()).toBe(false)
})
