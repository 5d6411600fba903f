// The page stands still while the edges are drawn and the archive is written.

import { expect, test } from 'vitest'
import { edgeMap, PASS_FILES, zipStore } from './index.ts'

const AIM_MS = 600
const SIDE = 1920
const LARGE_PNG_BYTES = 6_000_000

/** Walls and boxes: large plain fields, with the noise of a real picture in the depth. */
function image(seed: number): Uint8ClampedArray {
  const pixels = new Uint8ClampedArray(SIDE * SIDE * 4)
  for (let pixel = 0; pixel < pixels.length; pixel += 4) {
    const field = ((pixel >> 9) * seed) % 200
    pixels.fill(field, pixel, pixel + 3)
    pixels[pixel + 3] = 255
  }
  return pixels
}

test('edges and archive of the largest export', () => {
  const images = { width: SIDE, height: SIDE, mask: image(3), depth: image(1), normal: image(7) }
  const times = Array.from({ length: 9 }, () => {
    const start = performance.now()
    const edges = edgeMap(images)
    const data = new Uint8Array(edges.buffer, 0, LARGE_PNG_BYTES)
    zipStore(PASS_FILES.map((name) => ({ name, data })))
    return performance.now() - start
  }).sort((one, other) => one - other)
  const median = times[4] ?? Number.NaN
  console.log(
    `bench: edges and archive at ${SIDE} × ${SIDE}: ${median.toFixed(0)} ms (aim: ${AIM_MS} ms)`,
  )
  expect(median).toBeLessThan(10 * AIM_MS)
})
