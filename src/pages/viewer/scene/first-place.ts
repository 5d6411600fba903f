// Where the client stands at first. The free floor's far end is best for most rooms, but beside a wardrobe half of
// the picture would be its door: a step aside shows the room.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import { itemCorners, type PlanItem } from '../../../core/plan-items.ts'
import type { PlanPoint } from '../../../core/room-spec/index.ts'
import { dist, polygonEdges, segmentsCross } from '../../../core/room-spec/polygons.ts'

/** Farther away a wardrobe is a part of the room. */
const NEAR_M = 1.5
const MOST_HIDDEN = 0.2
const STEPS_M = [-1.2, -0.9, -0.6, -0.3, 0, 0.3, 0.6, 0.9, 1.2]
/** What an upright phone shows across, as shares of its half. */
const RAYS = Array.from({ length: 15 }, (_, index) => (index - 7) / 7)
const HALF_WIDTH = 0.6

interface Surroundings {
  /** All that is higher than the eyes. */
  tall: readonly PlanItem[]
  isSafe(point: Point3): boolean
}

export function firstPlace(start: Point3, aim: PlanPoint, { tall, isSafe }: Surroundings): Point3 {
  const sides = tall.flatMap((item) => polygonEdges(itemCorners(item)))
  const hiddenFrom = (from: PlanPoint) => {
    const away = dist(from, aim) || 1
    const ahead = { x: (aim.x - from.x) / away, z: (aim.z - from.z) / away }
    const hidden = RAYS.filter((share) => {
      const aside = share * HALF_WIDTH
      const end = {
        x: from.x + (ahead.x - ahead.z * aside) * NEAR_M,
        z: from.z + (ahead.z + ahead.x * aside) * NEAR_M,
      }
      return sides.some(([a, b]) => segmentsCross(from, end, a, b))
    })
    return hidden.length / RAYS.length
  }
  if (hiddenFrom(start) <= MOST_HIDDEN) return start
  const places = STEPS_M.flatMap((x) =>
    STEPS_M.map((z) => ({ ...start, x: start.x + x, z: start.z + z })),
  )
    .filter(isSafe)
    .sort((one, other) => dist(one, start) - dist(other, start))
  return places.find((place) => hiddenFrom(place) <= MOST_HIDDEN) ?? start
}
