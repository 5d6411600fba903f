// The solve runs on the screen's own thread, at a tap on "Рассчитать камеру".

import { expect, test } from 'vitest'
import { solveCameraFromReferencePoints } from './index.ts'
import { clicksOn, ROOM, type Shot, seenIn } from './sample-photo.ts'

/**
 * What the solve should take. The test fails only at ten times this, 50 ms, so that a slow machine
 * does not break it.
 */
const AIM_MS = 5

test('a camera from ten points', () => {
  const shot: Shot = {
    at: [0.4, 1.5, 0.4],
    yawDeg: 50,
    pitchDeg: 6,
    fovDeg: 65,
    widthPx: 900,
    heightPx: 675,
  }
  const correspondences = clicksOn(shot, seenIn(shot).slice(0, 10), false)
  expect(correspondences).toHaveLength(10)
  const times = Array.from({ length: 50 }, () => {
    const start = performance.now()
    solveCameraFromReferencePoints({ ...ROOM, correspondences, aspect: 4 / 3 })
    return performance.now() - start
  }).sort((one, other) => one - other)
  // The times are sorted from the shortest, so index 25 of 50 is the upper of the two middle ones.
  // NaN would fail the comparison below.
  const median = times[25] ?? Number.NaN
  console.log(`bench: a camera from ten points: ${median.toFixed(2)} ms (aim: ${AIM_MS} ms)`)
  expect(median).toBeLessThan(10 * AIM_MS)
})
