/*
 * Checks that wallIn finds a wall again, or what is left of it, after niches, steps, cut corners
 * and arcs have changed the contour. Each case alters the wall B–C of one rectangle and names the
 * point where the remaining piece must begin, or null where nothing of it is left.
 */
import { expect, test } from 'vitest'
import {
  applyCornerNotch,
  applyEdgeArc,
  applyEdgeFeature,
  buildRectangle,
  chamferCorner,
  removeCorner,
} from '../measurement-plan/index.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { wallIn } from './moved-walls.ts'

/**
 * B lies at 5000, 0 and C at 5000, 4000, so wall 1 runs down at x = 5000.
 */
const room = buildRectangle({ lengthMm: 5000, widthMm: 4000 })
const niche = { offsetFromStartMm: 0, widthMm: 900, depthMm: 300, kind: 'bump' } as const
const cut = { alongPrevMm: 400, alongNextMm: 400 }
const corner = (id: string, xMm: number, yMm: number) => ({ id, xMm, yMm })

// The seam runs along BC, downwards.
test.each<[string, ContourVertex[], from: [xMm: number, yMm: number] | null]>([
  ['a niche at its start', applyEdgeFeature(room, 1, niche), [5000, 900]],
  [
    'a niche further on',
    applyEdgeFeature(room, 1, { ...niche, offsetFromStartMm: 500 }),
    [5000, 0],
  ],
  ['a step in its first corner', applyCornerNotch(room, 1, cut), [5000, 400]],
  [
    'a step in its first corner, which begins there and takes more of the wall than it leaves',
    [
      ...room.slice(0, 1),
      corner('B', 4500, 0),
      corner('p', 4500, 2400),
      corner('q', 5000, 2400),
      ...room.slice(2),
    ],
    [5000, 2400],
  ],
  [
    'a step in its last corner, which ends there, and the room is 10 cm longer',
    [
      corner('A', 0, 0),
      corner('B', 5100, 0),
      corner('p', 5100, 3800),
      corner('q', 4950, 3800),
      corner('C', 4950, 4000),
      corner('D', 0, 4000),
    ],
    [5100, 0],
  ],
  ['its first corner cut off', chamferCorner(room, 1, cut), [5000, 400]],
  ['its last corner cut off', chamferCorner(room, 2, cut), [5000, 0]],
  [
    'an arc at its start',
    applyEdgeArc(room, 1, { chordMm: 900, sagittaMm: 90, side: 'in' }),
    [5000, 900],
  ],
  ['an arc all along it', applyEdgeArc(room, 1, { sagittaMm: 90, side: 'in' }), [5000, 0]],
  ['a niche all along it', applyEdgeFeature(room, 1, { ...niche, widthMm: 4000 }), null],
  ['no last corner', removeCorner(room, 2), null],
  [
    'a corner that was drawn to the side, in a room counted from C',
    [
      corner('C', 0, 0),
      corner('D', 5000, 0),
      corner('A', 5000, 4000),
      corner('B', 400, 4000),
      corner('p', 0, 3600),
    ],
    [0, 3600],
  ],
])('the seam stays with its wall: %s', (_what, after, from) => {
  // Neither length nor position is enough alone. The step of 2400 mm is longer than the 1600 left
  // of the wall, but lies 500 off its line; in the longer room the step's side is nearer to the
  // old line, 50 against 100, but only 200 long against 3800.
  const start = after[wallIn(after, room, 1)]
  // For −1 there is no such corner, which counts as null.
  expect(start ? [start.xMm, start.yMm] : null).toEqual(from)
})
