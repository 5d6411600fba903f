// The tour is planned on the screen's own thread, at a tap on "Показать комнату".

import { expect, test } from 'vitest'
import { built, level, vertices } from '../room-spec/sample-rooms.ts'
import { createWalkSpace } from '../room-walk.ts'
import { planRoomTour } from './plan.ts'

/**
 * An aim to print beside the result, not the limit: the test fails only from ten times this, 1000
 * ms, so a slow machine alone seldom breaks it.
 */
const AIM_MS = 100

test('a tour of a large furnished room', () => {
  const spec = built({
    measurement: {
      heightMm: 2700,
      vertices: vertices('0 0, 12000 0, 12000 5000, 7000 5000, 7000 9000, 0 9000', {
        0: [1200, 'out'],
      }),
    },
    ceilingZones: [level('low', 2500, '3000 3000, 6000 3000, 6000 6000, 3000 6000')],
    obstacles: Array.from({ length: 20 }, (_, index) => ({
      id: `column ${index}`,
      type: 'column',
      xMm: 1000 + (index % 5) * 1250,
      yMm: 1000 + Math.floor(index / 5) * 2200,
      widthMm: 400,
      depthMm: 300,
      heightMm: 2000,
      rotationDeg: 15 * index,
    })),
  })
  const walk = createWalkSpace(spec)
  const start = walk.viewpoints()?.from
  if (!start) throw new Error('nowhere to stand')
  // The plan is made anew in each run, while the walk space and the start are made once and stay
  // outside the measured time.
  const times = Array.from({ length: 15 }, () => {
    const begun = performance.now()
    planRoomTour(walk, spec.bounds, start)
    return performance.now() - begun
  }).sort((one, other) => one - other)
  // Of fifteen sorted times, index 7 has seven on either side, so a few slow first runs don't
  // shift it. NaN would fail the check below.
  const median = times[7] ?? Number.NaN
  console.log(
    `bench: a tour of a large furnished room: ${median.toFixed(1)} ms (aim: ${AIM_MS} ms)`,
  )
  expect(median).toBeLessThan(10 * AIM_MS)
})
