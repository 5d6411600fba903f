/*
 * Checks that the form of a room's next picture lasts as long as the open estimate, and that
 * missing picture fields get defaults.
 */
import { afterEach, expect, test } from 'vitest'
import { state } from '../../state.ts'
import { ensureRoomVizUI, visualizationOf } from './form.ts'

const { opened, draft } = state
afterEach(() => void Object.assign(state, { opened, draft }))

test('what was chosen for a picture ends with its estimate', () => {
  const form = ensureRoomVizUI('room')
  form.generating = true
  expect(ensureRoomVizUI('room')).toBe(form)
  // Counting up stands for opening another estimate: the next request for a form empties the whole
  // store first.
  state.opened += 1
  expect(ensureRoomVizUI('room').generating).toBe(false)
})

test('a picture that the service has made and not chosen leaves none chosen', () => {
  const generations = [{ generationId: 'one', status: 'failed' }]
  Object.assign(state, { draft: { rooms: [{ id: 'room', visualization: { generations } }] } })
  expect(visualizationOf('room')).toMatchObject({ generations, selectedGenerationId: null })
})
