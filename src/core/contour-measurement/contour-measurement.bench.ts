/*
 * Times the search for one blundered length in random rooms and holds the median against an aim
 * for each room size. The uncached entry is called, so each timing covers the full work.
 */
import { expect, test } from 'vitest'
import { evaluateMeasurementUncached } from './evaluate.ts'
import { randomRoom } from './sample-rooms.ts'

/** A whole search for the wrong measurement, as it runs while the measurer types. */
function medianSearchMs(corners: number): number {
  const times: number[] = []
  // Seeds go on until 15 rooms have ended in a conflict; rooms that end otherwise are not timed.
  for (let seed = 1; times.length < 15; seed++) {
    const { points, record } = randomRoom(seed, {
      corners,
      isSquare: seed % 2 === 0,
      spareDiagonals: corners / 4,
      tapeErrorMm: 5,
      blunderMm: 400,
    })
    const start = performance.now()
    const { status } = evaluateMeasurementUncached(points, true, record)
    if (status === 'conflict') times.push(performance.now() - start)
  }
  // Index 7 is the middle of 15 sorted times.
  return times.sort((a, b) => a - b)[7] ?? Number.POSITIVE_INFINITY
}

const aims: [corners: number, aimMs: number][] = [
  [24, 50],
  [64, 1500],
]
for (const [corners, aimMs] of aims)
  test(`the wrong measurement of a room with ${corners} corners`, () => {
    const ms = medianSearchMs(corners)
    console.log(
      `bench: wrong measurement among ${corners} corners: ${ms.toFixed(0)} ms (aim: ${aimMs} ms)`,
    )
    expect(ms).toBeLessThan(10 * aimMs)
  })
