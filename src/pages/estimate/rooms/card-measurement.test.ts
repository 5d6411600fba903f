import { expect, test } from 'vitest'
import { createSketch } from '../../../core/contour-sketch/index.ts'
import { buildCircle } from '../../../core/measurement-plan/index.ts'
import { measurementMethodOf } from './card-measurement.ts'
import type { MeasurementMethod } from './room-dom.ts'
import { newRoom, rectangle, roomOf } from './sample-room.ts'

const contourSketch = { ...createSketch(), points: [{ id: 'p1', x: 0, y: 0 }] }
const kitchen = rectangle(5200, 3800)
const round = buildCircle({ diameterMm: 3000 })

const cases: [string, ReturnType<typeof roomOf>, MeasurementMethod][] = [
  ['a new room', newRoom(), 'rectangle'],
  ['typed sizes', roomOf(kitchen), 'rectangle'],
  ['a round room', roomOf(round), 'circle'],
  ['a round room with an earlier drawing', roomOf(round, { contourSketch }), 'circle'],
  ['a drawn room', roomOf(kitchen, { activeMeasurementSource: 'sketch' }), 'draw'],
  ['typed sizes beside a drawing', roomOf(kitchen, { contourSketch }), 'draw'],
]
test.each(cases)('%s opens on its own way of measuring', (_name, room, method) => {
  expect(measurementMethodOf(room)).toBe(method)
})
