import { expect, test } from 'vitest'
import {
  newProjectDesign,
  normaliseClientObstacle,
  rectangleContour,
} from '../../../core/three-d-project/index.ts'
import { layOver } from './remeasured.ts'

const INSIDE = 0
/** Within the former room, and behind a wall of the new one. */
const OUTSIDE = 2
/** The new wall runs through it. */
const IN_WALL = 1.5

const design = (width: number, things: Record<string, number>) => ({
  ...{ ...newProjectDesign(), contour: rectangleContour(width, 4) },
  obstacles: Object.entries(things).map(([id, x]) =>
    normaliseClientObstacle(
      { id, type: 'box', x, z: 0, width: 0.4, depth: 0.4, height: 1 },
      () => id,
    ),
  ),
  lightLines: Object.entries(things).map(([id, x]) => ({ id, x, z: 0, length: 0.6, angle: 0 })),
})

test('what was edited while a room got smaller stands as near as it can, and nothing comes back outside the walls', () => {
  const before = design(5, {
    removed: OUTSIDE,
    rescued: OUTSIDE,
    moved: 1,
    untouched: INSIDE,
    deleted: 1,
  })
  const updated = design(3, { moved: 1, untouched: INSIDE, deleted: 1 })
  const edited = {
    ...design(5, {
      removed: OUTSIDE,
      rescued: INSIDE,
      moved: OUTSIDE,
      untouched: INSIDE,
      added: OUTSIDE,
      pushed: IN_WALL,
    }),
    ...{ name: 'Кухня', height: 2.5 },
  }
  const { obstacles, lightLines, name, height, contour } = layOver(updated, before, edited)
  const kept = { rescued: INSIDE, moved: 1, untouched: INSIDE }
  const placesOf = (things: readonly { id: string; x: number }[]) =>
    Object.fromEntries(things.map(({ id, x }) => [id, x]))
  expect(placesOf(obstacles)).toEqual({ ...kept, pushed: 1.3 })
  expect(placesOf(lightLines)).toEqual({ ...kept, pushed: 1.35 })
  expect({ name, height, contour }).toEqual({
    name: 'Кухня',
    height: 2.7,
    contour: updated.contour,
  })
})
