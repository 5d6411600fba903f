// A hand that circles the room, and what the camera does after it.

import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/** Of a frame, in radians: all that is still to come is then less than a pixel. */
const LAST_STEP = 3e-4

/**
 * Answers whether the camera still moves by itself. The last of its way is less than anybody sees, and is made at
 * once: else it would go on with the next touch, wherever that is.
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
  orbit.update() // All that is left is gone with this step, which is then taken back.
  object.position.copy(position)
  target.copy(centre)
  orbit.update()
  orbit.enableDamping = true
}
