import { PerspectiveCamera } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { expect, test } from 'vitest'
import { glide } from './orbit.ts'

test.each([
  ['beside the room', 5],
  ['right above it', 0.001],
])('a turn %s fades away without a jump at its end, and leaves nothing over', (_where, aside) => {
  const camera = new PerspectiveCamera()
  camera.position.set(0, 8, aside)
  const orbit = new OrbitControls(camera, null)
  orbit.enableDamping = true
  orbit.dampingFactor = 0.1
  orbit.rotateLeft(1)
  let before = 0
  do before = orbit.getAzimuthalAngle()
  while (glide(orbit))
  expect(orbit.getAzimuthalAngle()).toBeCloseTo(-1, 9)
  expect(Math.abs(orbit.getAzimuthalAngle() - before)).toBeLessThan(0.003)
})
