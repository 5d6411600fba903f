/*
 * Runs the camera's tour through a bare room of 6 by 5 metres with one column, without any
 * drawing. A stub camera writes each followed position back into the view, so every step starts
 * where the last one ended, and the snapshots that the tour reports gather in a list. One test
 * steps a tour to its end and measures its distance to walls and column; the other lowers the
 * ceiling on the way.
 */
import { expect, test } from 'vitest'
import type { Point3 } from '../../../core/catalog-model/types.ts'
import { built, vertices } from '../../../core/room-spec/sample-rooms.ts'
import type { TourSnapshot } from '../../../core/room-tour/index.ts'
import { createWalkSpace } from '../../../core/room-walk.ts'
import { createTour } from './tour.ts'

const spec = built({
  measurement: { heightMm: 2700, vertices: vertices('0 0, 6000 0, 6000 5000, 0 5000') },
})
const column = { minX: 2.6, maxX: 3.4, minZ: 0.6, maxZ: 3.4 }
const { minX, maxX, minZ, maxZ } = column

/** The client stands beside the column; the farthest free place lies behind it. */
function standing(from: Point3) {
  let drop = 0
  const walkSpace = createWalkSpace(spec, {
    // A getter, because the walk space is made once and the drop changes later, in the middle of a
    // tour.
    getDrop: () => drop,
    extraBlocks: [
      [
        { x: minX, z: minZ },
        { x: maxX, z: minZ },
        { x: maxX, z: maxZ },
        { x: minX, z: maxZ },
      ],
    ],
  })
  const view = { camera: { position: from } }
  const told: TourSnapshot[] = []
  const tour = createTour({
    view,
    bounds: spec.bounds,
    camera: {
      isInside: () => true,
      setView: () => {},
      stand: () => {},
      gaze: () => ({ yaw: 0, pitch: 0 }),
      // The tour reads this position again at each step; without the write, every segment would be
      // checked from the starting point.
      follow({ position }) {
        view.camera.position = position
      },
    },
    walkSpace: () => walkSpace,
    startClock: () => {},
    onChange: (next) => told.push(next),
  })
  return {
    tour,
    told,
    place: () => view.camera.position,
    lowerCeiling: (metres: number) => {
      drop = metres
    },
  }
}

test('the whole tour keeps off walls and column, and says when it is over', () => {
  const { tour, told, place } = standing({ x: 1, y: 1.5, z: 2 })
  expect(tour.start()).toBe(true)
  let way = 0
  let last = place()
  while (tour.advance(0.05)) {
    const { x, z } = place()
    way += Math.hypot(x - last.x, z - last.z)
    last = place()
    // Distance to a rectangle: an axis counts zero while the point lies within the column's span.
    // At x 2, z 2 it is hypot(0.6, 0) = 0.6 m.
    const besideColumn = Math.hypot(
      Math.max(0, minX - x, x - maxX),
      Math.max(0, minZ - z, z - maxZ),
    )
    const insideWalls = Math.min(x, 6 - x, z, 5 - z)
    if (Math.min(besideColumn, insideWalls) < 0.159) throw new Error(JSON.stringify(place()))
  }
  // A camera that never moved would pass the distance check too.
  expect(way).toBeGreaterThan(3)
  expect(told.at(-1)).toMatchObject({ state: 'finished', elapsed: 28 })
  expect(told.filter(({ state }) => state === 'finished')).toHaveLength(1)
})

test('a ceiling that comes down to the eyes ends the tour where it is', () => {
  const { tour, told, place, lowerCeiling } = standing({ x: 1, y: 1.5, z: 2 })
  tour.start()
  // 10 of the 28 seconds, so the tour is still under way.
  for (let step = 0; step < 100; step += 1) tour.advance(0.1)
  const stopped = place()
  // Leaves 2.7 − 1.3 = 1.4 m, less than the 1.5 m at which the eyes started.
  lowerCeiling(1.3)
  expect(tour.advance(0.1)).toBe(false)
  expect(told.at(-1)?.state).toBe('stopped')
  expect(tour.advance(0.1)).toBe(false)
  expect(place()).toEqual(stopped)
  expect(tour.start()).toBe(false)
})
