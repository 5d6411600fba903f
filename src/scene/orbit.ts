// How the camera glides on after a hand has turned the room, and how it is stopped.

import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/** Radians in one frame: below this, all that is still to come is less than a pixel. */
const LAST_STEP = 3e-4

/**
 * Answers whether the camera still moves by itself. The last bit of its way, which nobody sees, is made at once: else
 * it would go on with the next touch, wherever that is.
 */
export function glide(orbit: OrbitControls): boolean {
  const { position, quaternion } = orbit.object
  const [lastPosition, lastQuaternion] = [position.clone(), quaternion.clone()]
  orbit.update()
  const way = position.distanceTo(lastPosition) / orbit.getDistance()
  if (Math.max(way, quaternion.angleTo(lastQuaternion)) > LAST_STEP) return true
  orbit.enableDamping = false
  orbit.update()
  orbit.enableDamping = true
  return false
}

/** The camera stays where it is, whatever the last gesture has left for it to go. */
export function halt(orbit: OrbitControls) {
  const { object, target } = orbit
  const [position, centre] = [object.position.clone(), target.clone()]
  orbit.enableDamping = false
  orbit.update() // This step uses up what is left of the gesture, and is then taken back.
  object.position.copy(position)
  target.copy(centre)
  orbit.update()
  orbit.enableDamping = true
}
