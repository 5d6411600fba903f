/*
 * Takes 10 cm off the width of a 4 m room and checks whether single lines of light are kept, cut,
 * moved or dropped.
 */
import { expect, test } from 'vitest'
import { relaidLines } from '../index.ts'

const room = (width: number) => ({
  contour: [
    { x: 0, z: 0 },
    { x: width, z: 0 },
    { x: width, z: 3 },
    { x: 0, z: 3 },
  ],
})

/**
 * The line in the wall comes to lie at 3.859: 3.9 less half its width of 8 cm and 1 mm for
 * rounding.
 */
const lines: [
  what: string,
  line: [x: number, z: number, length: number, angle: number],
  now: number[] | null,
][] = [
  ['from wall to wall gets shorter', [2, 1, 4, 0], [1.95, 1, 3.9]],
  ['that ends in the wall keeps its other end', [3, 1, 2, 0], [2.95, 1, 1.9]],
  ['in the wall moves out of it', [3.9, 1.5, 2, 90], [3.859, 1.5, 2]],
  ['of which hardly anything is left goes', [3.85, 1, 0.3, 0], null],
  ['inside the room stays', [1, 1, 1, 30], [1, 1, 1]],
]
test.each(lines)('a line of light %s', (_what, [x, z, length, angle], now) => {
  const [line] = relaidLines([{ id: 'line', x, z, length, angle }], room(4), room(3.9))
  expect(line ? [line.x, line.z, line.length] : null).toEqual(now)
})
