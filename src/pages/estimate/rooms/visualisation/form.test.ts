import { afterEach, expect, test } from 'vitest'
import { state } from '../../state.ts'
import { ensureRoomVizUI } from './form.ts'

const { documentCount, id } = state
afterEach(() => void Object.assign(state, { documentCount, id }))

function install(id: string) {
  state.documentCount += 1
  state.id = id
}

test('what was chosen for a picture outlives a newer version of its estimate, but no other one', () => {
  install('first')
  const form = ensureRoomVizUI('room')
  form.generating = true
  install('first')
  expect(ensureRoomVizUI('room')).toBe(form)
  install('without rooms')
  install('first')
  expect(ensureRoomVizUI('room').generating).toBe(false)
})
