// What one sees of a room's floor: past a corner there is only a wall. Knows no camera and no furniture.

import { dist, segmentsCross } from './room-spec/polygons.ts'
import type { PlanPoint } from './room-spec/types.ts'
import { middleOf } from './room-walk.ts'

export type Side = [from: PlanPoint, to: PlanPoint]

export interface Sight<Place extends PlanPoint = PlanPoint> {
  from: Place
  to: PlanPoint
}

/** Cosine of half the angle that a picture shows across, on a laptop and on an upright phone. */
export const COSINE = { wide: 0.78, upright: 0.86 }

export const isHidden = (place: PlanPoint, from: PlanPoint, sides: readonly Side[]): boolean =>
  sides.some(([a, b]) => segmentsCross(from, place, a, b))

/** The middle of the floor that can be seen from there; undefined when none of it can. */
export function middleInSight(
  floor: readonly PlanPoint[],
  from: PlanPoint,
  walls: readonly Side[],
): PlanPoint | undefined {
  const seen = floor.filter((place) => !isHidden(place, from, walls))
  return seen.length > 0 ? middleOf(seen) : undefined
}

/** `floor`: places spread evenly over it. Answers those in the picture. */
export const shownOf = (
  floor: readonly PlanPoint[],
  sight: Sight,
  walls: readonly Side[],
): PlanPoint[] =>
  floor.filter(
    (place) => isInPicture(place, sight, COSINE.wide) && !isHidden(place, sight.from, walls),
  )

export function isInPicture(place: PlanPoint, { from, to }: Sight, cosine: number): boolean {
  const along = (to.x - from.x) * (place.x - from.x) + (to.z - from.z) * (place.z - from.z)
  return along > cosine * dist(from, to) * dist(from, place)
}
