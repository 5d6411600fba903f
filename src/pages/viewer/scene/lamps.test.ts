/*
 * Tests which places farthestApart keeps; they are compared as text, so their order counts too.
 */
import { expect, test } from 'vitest'
import { places } from '../../../core/room-spec/sample-rooms.ts'
import { farthestApart } from './lamps.ts'

// In the corridor only every second place keeps all six at least 2 apart.
test.each([
  ['six, however they hang', '0 0, 1 0, 2 0, 3 0, 9 0, 9 9', '0 0, 1 0, 2 0, 3 0, 9 0, 9 9'],
  [
    'a corridor',
    '0 0, 1 0, 2 0, 3 0, 4 0, 5 0, 6 0, 7 0, 8 0, 9 0, 10 0',
    '0 0, 2 0, 4 0, 6 0, 8 0, 10 0',
  ],
  ['two rows', '0 0, 2 0, 4 0, 6 0, 0 3, 2 3, 4 3, 6 3', '0 0, 2 0, 6 0, 0 3, 4 3, 6 3'],
])('light in all of %s', (_name, hung, lit) => {
  const lamps = places(hung).map(({ xMm, yMm }) => ({ x: xMm, z: yMm }))
  expect(
    farthestApart(lamps)
      .map(({ x, z }) => `${x} ${z}`)
      .join(', '),
  ).toBe(lit)
})
