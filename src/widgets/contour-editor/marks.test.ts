import { expect, test } from 'vitest'
import { setDiagonalLength } from '../../core/contour-measurement/index.ts'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { enterMeasureMode } from './dimensions.ts'
import { describeDrawing } from './marks.ts'
import { openState } from './state.ts'

test('a diagonal that is called wrong is red, though another one is chosen', () => {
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
  const state = openState(
    { points, closed: true, nextSeq: 5 },
    setDiagonalLength(record, 'p2', 'p4', 5600),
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
