// How wide the client's lens is in each view, and how far it is shifted up.

import { MathUtils } from 'three'
import { dist } from '../../../core/room-spec/polygons.ts'
import type { Viewpoints } from '../../../core/room-walk.ts'

/** Degrees. */
export const FIELD = { room: 68, ceiling: 76, top: 50 }
/** In a bathroom the usual lens shows only a wall. It gets wider the less one can step back, `from` … `to` metres. */
const CLOSE = { from: 2.5, to: 1, field: 88 }
/**
 * How far the picture is shifted up to show the ceiling, as a share of its height. A ceiling `above` so many metres
 * asks for more.
 */
const SHIFT_UP = { usual: 0.1, perMetre: 0.13, above: 2.7, most: 0.3 }

/** How the general view is taken. */
export interface Standing {
  /** From the other end of the room. */
  isOther: boolean
  /** The lens is shifted up as far as it goes. */
  isRaised: boolean
}
export const USUAL: Standing = { isOther: false, isRaised: false }
/** Tried in this order until the lamps are in sight. */
export const WAYS: readonly Standing[] = [
  USUAL,
  { isOther: true, isRaised: false },
  { isOther: false, isRaised: true },
  { isOther: true, isRaised: true },
]

export function roomField({ from, opposite }: Viewpoints): number {
  const away = MathUtils.clamp(dist(from, opposite), CLOSE.to, CLOSE.from)
  return MathUtils.mapLinear(away, CLOSE.from, CLOSE.to, FIELD.room, CLOSE.field)
}

export function shiftUp(ceiling: number, { isRaised }: Standing): number {
  const { usual, perMetre, above, most } = SHIFT_UP
  return isRaised ? most : Math.min(most, usual + perMetre * Math.max(0, ceiling - above))
}

/** In radians, how much higher than under a usual ceiling the shifted lens looks by itself. */
export function looksHigherBy(ceiling: number, standing: Standing): number {
  const shift = shiftUp(ceiling, standing) - SHIFT_UP.usual
  return Math.atan(2 * shift * Math.tan(MathUtils.degToRad(FIELD.room / 2)))
}
