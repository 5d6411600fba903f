// How a walk moves the eye: each step asks the walk space, so that nobody leaves the room or looks out of a
// wardrobe.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import type { WalkSpace } from '../../../core/room-walk.ts'

export type WalkAction =
  'forward' | 'back' | 'left' | 'right' | 'turnLeft' | 'turnRight' | 'up' | 'down'

/** Where one stands, and a point that one looks at. */
export interface Eye {
  position: Point3
  target: Point3
}

/** Metres from the floor to the eye; a ceiling may be lower. */
export const EYE_HEIGHTS = { lowest: 0.3, highest: 3.5 }

const WALK_M_PER_S = 1.4
const RISE_M_PER_S = 0.8
const TURN_PER_S = 1.5
const LOOK_PER_PIXEL = 0.0035
const STEEPEST = 1.42

/** Where the eye is after these actions have been held for so many seconds. */
export function walked(
  space: WalkSpace,
  eye: Eye,
  actions: ReadonlySet<WalkAction>,
  seconds: number,
): Eye {
  const amount = (more: WalkAction, less: WalkAction) =>
    Number(actions.has(more)) - Number(actions.has(less))
  const [ahead, aside] = [amount('forward', 'back'), amount('right', 'left')]
  const rise = amount('up', 'down') * RISE_M_PER_S * seconds
  // Slantwise is no faster than straight on.
  const metres = (WALK_M_PER_S * seconds) / Math.max(1, Math.hypot(ahead, aside))
  const turnedEye = turned(eye, amount('turnLeft', 'turnRight') * TURN_PER_S * seconds)
  const forward = walkingDirection(turnedEye)
  const { x, y, z } = turnedEye.position
  const there = movedTo(space, turnedEye, {
    x: x + (forward.x * ahead - forward.z * aside) * metres,
    y,
    z: z + (forward.z * ahead + forward.x * aside) * metres,
  })
  return rise === 0 ? there : risen(space, there, there.position.y + rise)
}

/** Moves straight on, whichever way one looks up or down. */
export const walkedAhead = (space: WalkSpace, eye: Eye, metres: number): Eye =>
  movedTo(space, eye, {
    x: eye.position.x + walkingDirection(eye).x * metres,
    y: eye.position.y,
    z: eye.position.z + walkingDirection(eye).z * metres,
  })

export function risen(space: WalkSpace, eye: Eye, height: number): Eye {
  const { lowest, highest } = EYE_HEIGHTS
  return movedTo(space, eye, {
    ...eye.position,
    y: Math.min(highest, Math.max(lowest, height)),
  })
}

/** The gaze goes along. */
export function movedTo({ move }: Pick<WalkSpace, 'move'>, eye: Eye, wanted: Point3): Eye {
  const { position, target } = eye
  const there = move(position, wanted)
  return {
    position: there,
    target: {
      x: target.x + there.x - position.x,
      y: target.y + there.y - position.y,
      z: target.z + there.z - position.z,
    },
  }
}

/** Where one looks after a pointer was drawn over the room by so many pixels. */
export function lookedAround({ position, target }: Eye, pixelsX: number, pixelsY: number): Eye {
  const [x, y, z] = [target.x - position.x, target.y - position.y, target.z - position.z]
  const yaw = Math.atan2(-x, -z) - pixelsX * LOOK_PER_PIXEL
  const steep = Math.atan2(y, Math.hypot(x, z)) - pixelsY * LOOK_PER_PIXEL
  const pitch = Math.min(STEEPEST, Math.max(-STEEPEST, steep))
  return {
    position,
    target: {
      x: position.x - Math.sin(yaw) * Math.cos(pitch),
      y: position.y + Math.sin(pitch),
      z: position.z - Math.cos(yaw) * Math.cos(pitch),
    },
  }
}

function turned({ position, target }: Eye, angle: number): Eye {
  const [x, z] = [target.x - position.x, target.z - position.z]
  return {
    position,
    target: {
      x: position.x + x * Math.cos(angle) + z * Math.sin(angle),
      y: target.y,
      z: position.z - x * Math.sin(angle) + z * Math.cos(angle),
    },
  }
}

function walkingDirection({ position, target }: Eye): { x: number; z: number } {
  const [x, z] = [target.x - position.x, target.z - position.z]
  const length = Math.hypot(x, z)
  return length < 0.001 ? { x: 0, z: -1 } : { x: x / length, z: z / length }
}
