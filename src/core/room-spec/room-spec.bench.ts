/*
 * Times two computations on one crowded room: turning the stored room into a specification, and
 * cutting its ceiling into flat pieces. The room is plain data made once, and the second case gets
 * a specification built beforehand, so that cost stays out of its timing. Each case runs ten times
 * and is judged by its median.
 */
import { expect, test } from 'vitest'
import { buildRoomSpec, ceilingPolygons } from './index.ts'
import { built, cutout, level, places } from './sample-rooms.ts'

const AIM_MS = 50

/** Points of a regular polygon, as a plan text. */
function ring(count: number, radiusMm: number, [x, y] = [0, 0]): string {
  const corner = (index: number) => {
    const angle = (2 * Math.PI * index) / count
    return `${x + Math.round(radiusMm * Math.cos(angle))} ${y + Math.round(radiusMm * Math.sin(angle))}`
  }
  return Array.from({ length: count }, (_, index) => corner(index)).join(', ')
}

/**
 * Centred on 0, 0: 12 places in 4 columns, 2800 apart, run from -4200 to 4200 across and from
 * -2800 to 2800 down.
 */
const grid = (count: number, columns: number, stepMm: number) =>
  Array.from({ length: count }, (_, index): [number, number] => [
    ((index % columns) - (columns - 1) / 2) * stepMm,
    (Math.floor(index / columns) - (Math.ceil(count / columns) - 1) / 2) * stepMm,
  ])

/** As much of everything as one room may hold. */
const FULLEST_ROOM = {
  measurement: {
    heightMm: 2700,
    vertices: places(ring(64, 8000)).map((place, index) => ({ id: `v${index}`, ...place })),
    cutouts: grid(20, 5, 2000).map((place) => cutout('circle', place.join(' '), '300 × 300')),
  },
  ceilingZones: grid(12, 4, 2800).map((place, index) =>
    level(`z${index}`, 2500 + index, ring(16, 1300, place)),
  ),
  openings: Array.from({ length: 40 }, (_, index) => ({
    id: `o${index}`,
    type: 'door',
    wallId: `v${index}`,
    centered: true,
    widthMm: 500,
    heightMm: 2000,
  })),
  obstacles: grid(40, 8, 1000).map(([xMm, yMm], index) => ({
    id: `b${index}`,
    type: 'column',
    xMm,
    yMm,
    rotationDeg: index,
    widthMm: 300,
    depthMm: 200,
    heightMm: 2000,
  })),
}

/**
 * Throws when the room is refused, so no time is taken of a call that merely returns an error.
 */
const spec = built(FULLEST_ROOM)

test.each([
  ['the specification of the fullest room', () => buildRoomSpec(FULLEST_ROOM)],
  ['the ceiling pieces of the fullest room', () => ceilingPolygons(spec)],
])('%s', (what, work) => {
  const times = Array.from({ length: 10 }, () => {
    const start = performance.now()
    work()
    return performance.now() - start
  }).sort((one, other) => one - other)
  const median = times[5] ?? 0
  console.log(`bench: ${what}: ${median.toFixed(1)} ms (aim: ${AIM_MS} ms)`)
  // Fails only from 500 ms on; the aim itself is just printed.
  expect(median).toBeLessThan(10 * AIM_MS)
})
