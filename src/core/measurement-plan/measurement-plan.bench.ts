// The checks run on the screen's own thread after every edit: they must not be felt there.

import { expect, test } from 'vitest'
import {
  type ContourVertex,
  type Cutout,
  contourOutline,
  validateContour,
  validateCutouts,
} from './index.ts'

const AIM_MS = 20

/** 64 curved walls, by turns far out of the room and far into it. */
function roomOfArcs(): ContourVertex[] {
  // The distance between neighbouring corners: 2 × 10,000 × sin(π / 64) ≈ 981. Both sagittas, 1766
  // and 1373 mm, exceed half of it, so each arc is more than a semicircle.
  const chordMm = 981
  return Array.from({ length: 64 }, (_, index) => {
    const angle = (index * 2 * Math.PI) / 64
    return {
      id: `v${index}`,
      xMm: Math.round(10_000 * Math.cos(angle)),
      yMm: Math.round(10_000 * Math.sin(angle)),
      arc:
        index % 2 === 0
          ? { sagittaMm: Math.round(chordMm * 1.8), side: 'out' }
          : { sagittaMm: Math.round(chordMm * 1.4), side: 'in' },
    }
  })
}

/**
 * Five columns and four rows, 2000 mm apart. Turned by 30° an ellipse spans about 1808 by 1610 mm,
 * so neighbours stay clear of each other.
 */
function twentyHoles(): Cutout[] {
  return Array.from({ length: 20 }, (_, index) => ({
    id: `c${index}`,
    shape: 'ellipse',
    label: '',
    xMm: -4000 + 2000 * (index % 5),
    yMm: -3000 + 2000 * Math.floor(index / 5),
    widthMm: 1900,
    heightMm: 1500,
    rotationDeg: 30,
  }))
}

function medianMs(work: () => void): number {
  const times = Array.from({ length: 15 }, () => {
    const start = performance.now()
    work()
    return performance.now() - start
  })
  // The eighth of fifteen sorted times is the median, which a single slow run hardly moves. NaN
  // would fail the comparison with the limit.
  return times.sort((one, other) => one - other)[7] ?? Number.NaN
}

const room = roomOfArcs()
const cases: [what: string, work: () => { ok: boolean }][] = [
  [`contour of 64 arcs (${contourOutline(room).length} segments)`, () => validateContour(room)],
  ['20 cut-outs in a room of 64 arcs', () => validateCutouts(room, twentyHoles())],
]

test.each(cases)('%s', (what, work) => {
  // The result must be valid before it is timed: a check that stops at an early fault would do
  // less work.
  expect(work()).toEqual({ ok: true })
  const figure = medianMs(work)
  console.log(`bench: ${what}: ${figure.toFixed(1)} ms (aim: ${AIM_MS} ms)`)
  // The test fails only at ten times the aim, 200 ms, so that a slow machine does not break it;
  // the log shows the distance to the aim itself.
  expect(figure).toBeLessThan(AIM_MS * 10)
})
