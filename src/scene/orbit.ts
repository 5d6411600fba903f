// A hand that circles the room, and what the camera does after it.

import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/**
 * Answers whether the camera still moves by itself. The last of its way is less than anybody sees, and is made at
 * once: else it would go on with the next touch, wherever that is.
 */
export function glide(orbit: OrbitControls): boolean {
  if (orbit.update()) return true
  orbit.enableDamping = false
  orbit.update()
  orbit.enableDamping = true
  return false
}
