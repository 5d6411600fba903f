// The seams of a ceiling run along a wall, which is known by the corner where it begins. A niche or a cut in that
// corner leaves the rest of the wall behind another one.

import { wallDirectionDeg } from '../measurement-plan/index.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { sharedWalls } from './moved-walls.ts'

/** A slanted wall that is measured again turns by less. */
const OTHER_WAY_DEG = 5

type Contour = readonly ContourVertex[]

/** Where that wall begins, or what is left of it, once `after` has taken the place of `before`; −1: it has gone. */
export function seamWallIn(after: Contour, before: Contour, wall: number): number {
  const endOf = (contour: Contour, index: number) => contour[(index + 1) % contour.length]?.id
  const atStart = after.findIndex(({ id }) => id === before[wall]?.id)
  const atEnd = after.findIndex((_corner, index) => endOf(after, index) === endOf(before, wall))
  if (atStart === atEnd || before[wall]?.arc) return atStart

  const [shared] = sharedWalls(before, after)
  const formerDeg = wallDirectionDeg(before, wall) + (shared?.turnDeg ?? 0)
  const offDeg = (index: number) => {
    if (!after[index] || after[index].arc) return 180
    const degrees = Math.abs(Math.round(wallDirectionDeg(after, index) - formerDeg)) % 360
    return Math.min(degrees, 360 - degrees)
  }
  const rest = offDeg(atEnd) < offDeg(atStart) ? atEnd : atStart
  if (offDeg(rest) < OTHER_WAY_DEG) return rest
  // No seam runs along an arc, but the wall may become straight again.
  return after[atStart]?.arc ? atStart : -1
}
