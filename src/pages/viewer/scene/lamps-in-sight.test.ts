/*
 * Tests seesLamps in one L-shaped room with a fixed camera, where only the lamps change from case
 * to case.
 */
import { PerspectiveCamera } from 'three'
import { expect, test } from 'vitest'
import { designRoom, type Fixture } from '../../../core/design-commands/index.ts'
import { built, vertices } from '../../../core/room-spec/sample-rooms.ts'
import { seesLamps } from './lamps-in-sight.ts'

const plan = vertices('0 0, 6000 0, 6000 2000, 2000 2000, 2000 5000, 0 5000')
const room = designRoom(built({ measurement: { vertices: plan, heightMm: 2700 } }))
const spot = (x: number, z: number): Fixture => ({ id: 'a', name: 'a', type: 'spot', x, z })
const line = (x: number, z: number, angle = 0): Fixture => ({
  id: 'b',
  name: 'b',
  type: 'line',
  x,
  z,
  angle,
  length: 2,
})

// The lamps hang 2.62 m up, 1.12 m above the eye, so a point enters the picture only from about
// 1.75 m ahead. The line that runs ahead has points at z 3.5, 3, 2.5, 2 and 1.5: just the last two
// pass, exactly enough.
test.each([
  ['a lamp before the visitor', [spot(1, 1)], true],
  ['one above the head', [spot(1, 4)], false],
  ['one of two', [spot(1, 4), spot(1, 1)], true],
  ['one round the corner', [spot(5, 1)], false],
  ['a line that runs ahead', [line(1, 2.5, 90)], true],
  ['a line behind the back', [line(1, 4.6)], false],
  ['only the far end of a line', [line(1, 3.6, 90)], false],
  ['a ceiling that shines itself', [], true],
])('%s', (_name, items, isSeen) => {
  const camera = new PerspectiveCamera(68, 0.9, 0.03, 80)
  camera.position.set(1, 1.5, 4) // Looks along −z.
  expect(seesLamps(camera, { items, drop: 0.08 }, room)).toBe(isSeen)
})
