// The seams of a ceiling run along a wall, which is known by the corner where it begins. A niche or a cut in that
// corner leaves the rest of the wall behind another one.

import type { ContourVertex } from '../measurement-plan/types.ts'
import { wallIn } from './moved-walls.ts'

type Contour = readonly ContourVertex[]

/** Where that wall begins, or what is left of it, once `after` has taken the place of `before`; −1: it has gone. */
export function seamWallIn(after: Contour, before: Contour, wall: number): number {
  const rest = wallIn(after, before, wall)
  if (rest >= 0) return rest
  // No seam runs along an arc, but the wall may become straight again.
  return after.findIndex(({ id, arc }) => id === before[wall]?.id && arc)
}
