/*
 * Checks that a damped turn ends exactly where it was heading and that a stopped one stays put.
 * `turned` queues a turn of one radian without playing a frame; the tests then play the frames
 * themselves by calling `glide` until it answers false.
 */
import { PerspectiveCamera } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { expect, test } from 'vitest'
import { glide, halt } from './orbit.ts'

/** A camera's controls that a hand has just let go of. */
function turned(aside: number) {
  const camera = new PerspectiveCamera()
  camera.position.set(0, 8, aside)
  const orbit = new OrbitControls(camera, null)
  orbit.enableDamping = true
  orbit.dampingFactor = 0.1
  orbit.rotateLeft(1)
  return orbit
}

test.each([
  ['beside the room', 5],
  ['right above it', 0.001],
])('a turn %s fades away without a jump at its end, and leaves nothing over', (_where, aside) => {
  const orbit = turned(aside)
  let before = 0
  // Ends up as the angle ahead of the last `glide`, the call that makes the whole rest of the way
  // in one step.
  do before = orbit.getAzimuthalAngle()
  while (glide(orbit))
  expect(orbit.getAzimuthalAngle()).toBeCloseTo(-1, 9)
  expect(Math.abs(orbit.getAzimuthalAngle() - before)).toBeLessThan(0.003)
})

test('a turn that is stopped on its way goes nowhere any more', () => {
  const orbit = turned(5)
  for (let frame = 0; frame < 3; frame += 1) glide(orbit)
  const place = orbit.object.position.toArray()
  halt(orbit)
  expect(glide(orbit)).toBe(false)
  for (const [axis, metres] of orbit.object.position.toArray().entries())
    expect(metres).toBeCloseTo(place[axis] ?? Number.NaN, 9)
})
