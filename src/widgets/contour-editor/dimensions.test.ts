import { expect, test } from 'vitest'
import { measuredRoom } from '../../core/contour-measurement/sample-rooms.ts'
import {
  applyDiagonalInput,
  enterMeasureMode,
  toggleRightAngle,
  typeDiagonal,
  typeSide,
} from './dimensions.ts'
import { drawingSoFar, undo } from './edits.ts'
import { openState, presentMeasurement } from './state.ts'

/** 5 m × 3 m, with all sides measured. */
function measuring() {
  const places: [number, number][] = [
    [0, 0],
    [5000, 0],
    [5000, 3000],
    [0, 3000],
  ]
  const { points, record } = measuredRoom(places, [], 'all')
  const state = openState({ points, closed: true, nextSeq: 5 }, record)
  enterMeasureMode(state)
  return state
}
const lengthOf = (state: ReturnType<typeof measuring>, key: string) =>
  presentMeasurement(state).edges[key]?.lengthMm

test('the length in the field is the one that counts, whatever is typed next', () => {
  for (const goOn of [typeDiagonal, applyDiagonalInput]) {
    const state = measuring()
    state.typed.side = '520'
    typeSide(state)
    state.typed.diagonal = '600'
    goOn(state)
    expect(lengthOf(state, 'p1|p2')).toBe(5200)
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
  expect(Object.keys(presentMeasurement(state).angles)).toHaveLength(4)
  for (const { id } of points) toggleRightAngle(state, id)
  enterMeasureMode(state)
  expect(presentMeasurement(state).angles).toEqual({})

  const { record } = measuredRoom(places)
  const slanted = openState({ points, closed: true, nextSeq: 5 }, record)
  enterMeasureMode(slanted)
  expect(presentMeasurement(slanted).angles).toEqual({})
})

test('an unfinished drawing is kept without the number that is being typed, and is never confirmed', () => {
  const state = measuring()
  const opened = drawingSoFar(state)
  state.typed.side = '52'
  typeSide(state)
  expect(drawingSoFar(state)).toEqual(opened)
  state.typed.side = '520'
  typeSide(state)
  applyDiagonalInput(state)
  const { measurement } = drawingSoFar(state)
  expect(measurement.edges['p1|p2']?.lengthMm).toBe(5200)
  expect(measurement.confirmed).toBe(false)
  undo(state)
  expect(drawingSoFar(state)).toEqual(opened)
})
