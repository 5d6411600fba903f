import { afterEach, expect, test } from 'vitest'
import { state } from '../../state.ts'
import { ensureRoomVizUI } from './form.ts'

const { opened } = state
afterEach(() => void Object.assign(state, { opened }))

test('what was chosen for a picture ends with its estimate', () => {
  const form = ensureRoomVizUI('room')
  form.generating = true
  expect(ensureRoomVizUI('room')).toBe(form)
  state.opened += 1
  expect(ensureRoomVizUI('room').generating).toBe(false)
})
