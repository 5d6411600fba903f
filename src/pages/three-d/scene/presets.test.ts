import { expect, test } from 'vitest'
import { projectPoint, viewOf } from '../../../core/camera-solve/projection.ts'
import {
  newProjectDesign,
  normaliseClientObstacle,
  rectangleContour,
} from '../../../core/three-d-project/index.ts'
import { cameraPreset } from './presets.ts'

const room = newProjectDesign()

test.each([1, 9 / 19, 16 / 9])(
  'the general view at %d shows the whole room, no smaller than it must',
  (aspect) => {
    const view = viewOf(cameraPreset('general', { room, aspect }), aspect)
    const corners = room.contour.flatMap(({ x, z }) =>
      [0, room.height].map((y) => projectPoint(view, { x, y, z })),
    )
    const farthest = Math.max(...corners.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]))
    expect(farthest).toBeCloseTo(1 / 1.08)
  },
)

test('the ceiling is seen from just above the floor, nearly upright', () => {
  const shift = (size: number) =>
    cameraPreset('ceiling', { room: { ...room, contour: rectangleContour(size, 2) }, aspect: 1 })
      .position[2]
  expect([shift(10), shift(2)]).toEqual([0.18, 0.08])
})

test.each([
  ['chair', { type: 'chair', width: 0.5, depth: 0.5, height: 0.5 }, 1.4, 0.85, 0.275],
  ['wardrobe', { type: 'wardrobe', width: 1, depth: 0.6, height: 2.4 }, 3.72, 2.5, 1.32],
])('detail of a %s', (_name, fields, away, height, looksAt) => {
  const item = normaliseClientObstacle(fields, () => 'id')
  const { position, target } = cameraPreset('detail', { room, item, aspect: 1 })
  expect(position).toEqual([away, height, away].map((value) => expect.closeTo(value)))
  expect(target[1]).toBeCloseTo(looksAt)
})

test('a client looks from the floor of the room', () => {
  const { position } = cameraPreset('general', { room, aspect: 1.6, isPresentation: true })
  expect(position).toEqual([0, expect.closeTo(1.728), expect.closeTo(1.8)])
})
