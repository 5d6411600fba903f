// Where a picture is taken from in a room whose middle is no part of it: an L, a U. Knows no camera.

import {
  boxOf,
  dist,
  distanceToBoundary,
  isConvex,
  type Polygon,
  pointInPolygon,
  polygonEdges,
  segmentsCross,
} from '../../../core/room-spec/polygons.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import { middleOf } from '../../../core/room-walk.ts'

const GRID = 14
const ROOMY_M = 0.5
/** Of half the angle that a picture for the client shows across. */
const NARROWEST_COSINE = 0.78

export interface Sight {
  from: PlanPoint
  to: PlanPoint
}

/** The middle itself, or the nearest place that is not too near to a wall. */
export function middleInside(contour: Polygon): PlanPoint {
  const { minX, maxX, minZ, maxZ } = boxOf(contour)
  const middle = { x: (minX + maxX) / 2, z: (minZ + maxZ) / 2 }
  if (isConvex(contour) || isRoomy(middle, contour, ROOMY_M)) return middle
  const [nearest] = roomyPlaces(contour).sort(
    (one, other) => dist(one, middle) - dist(other, middle),
  )
  return nearest ?? middle
}

/** The usual one, unless a wall is in its way: then the one that shows most of the floor. */
export function clearSight(usual: Sight, contour: Polygon): Sight {
  const walls = polygonEdges(contour)
  const isClear = (from: PlanPoint, to: PlanPoint) =>
    !walls.some(([a, b]) => segmentsCross(from, to, a, b))
  if (pointInPolygon(usual.from, contour) && isClear(usual.from, usual.to)) return usual
  const places = roomyPlaces(contour)
  let [best, most] = [usual, 0]
  for (const from of places) {
    const seen = places.filter((place) => isClear(from, place))
    const sight = { from, to: middleOf(seen) }
    const shown = seen.filter((place) => isInPicture(sight, place)).length
    if (shown > most) [best, most] = [sight, shown]
  }
  return best
}

function isInPicture({ from, to }: Sight, place: PlanPoint): boolean {
  const along = (to.x - from.x) * (place.x - from.x) + (to.z - from.z) * (place.z - from.z)
  return along > NARROWEST_COSINE * dist(from, to) * dist(from, place)
}

const isRoomy = (place: PlanPoint, contour: Polygon, clearance: number) =>
  pointInPolygon(place, contour) && distanceToBoundary(place, contour) >= clearance

/** In a narrow room the middle of its width has to do. */
function roomyPlaces(contour: Polygon): PlanPoint[] {
  const { minX, maxX, minZ, maxZ } = boxOf(contour)
  const shares = Array.from({ length: GRID }, (_, index) => (index + 0.5) / GRID)
  const places = shares
    .flatMap((down) =>
      shares.map((right) => ({ x: minX + (maxX - minX) * right, z: minZ + (maxZ - minZ) * down })),
    )
    .filter((place) => pointInPolygon(place, contour))
  const widest = Math.max(...places.map((place) => distanceToBoundary(place, contour)))
  return places.filter((place) => isRoomy(place, contour, Math.min(ROOMY_M, 0.6 * widest)))
}
