/*
 * Checks which way of measuring a room card opens with. Each case builds a room, may mark one size
 * as unread, and compares the method. A drawing outweighs typed rectangle sizes but not a circle,
 * and a marked size brings back the method that has its field.
 */
import { expect, test } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { createSketch } from '../../../core/contour-sketch/index.ts'
import { buildCircle } from '../../../core/measurement-plan/index.ts'
import { sizeOf } from '../numbers/places.ts'
import { takeUnread } from '../numbers/typed.ts'
import { state } from '../state.ts'
import { measurementMethodOf } from './card-measurement.ts'
import type { MeasurementMethod, SizeField } from './room-dom.ts'
import { newRoom, rectangle, roomOf } from './sample-room.ts'

leaveAsFound(state)

/**
 * A single point is enough to count as a drawing here, though it encloses no room.
 */
const contourSketch = { ...createSketch(), points: [{ id: 'p1', x: 0, y: 0 }] }
const kitchen = rectangle(5200, 3800)
const round = buildCircle({ diameterMm: 3000 })

const cases: [string, ReturnType<typeof roomOf>, MeasurementMethod, marked?: SizeField][] = [
  ['a new room', newRoom(), 'rectangle'],
  ['typed sizes', roomOf(kitchen), 'rectangle'],
  ['a round room', roomOf(round), 'circle'],
  ['a round room with an earlier drawing', roomOf(round, { contourSketch }), 'circle'],
  ['a drawn room', roomOf(kitchen, { activeMeasurementSource: 'sketch' }), 'draw'],
  ['typed sizes beside a drawing', roomOf(kitchen, { contourSketch }), 'draw'],
  ['a marked length', roomOf(kitchen, { contourSketch }), 'rectangle', 'lengthInput'],
  ['a marked width', roomOf(kitchen, { contourSketch }), 'rectangle', 'widthInput'],
  ['a marked diameter', roomOf(round, { contourSketch }), 'circle', 'diameterInput'],
]
test.each(cases)('%s opens on its own way of measuring', (_name, room, method, marked) => {
  state.opened += 1
  if (marked) {
    const { name, value } = sizeOf(room, marked)
    // Leaves "52" as text not yet accepted beside the stored value, as if 5200 were half typed.
    // The name from sizeOf ties it to the marked field.
    takeUnread([[name, { text: '52', value, reason: 'Число, возможно, не дописано.' }]])
  }
  expect(measurementMethodOf(room)).toBe(method)
})
