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

const GRID = 20
const ROOMY_M = 0.5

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

/** The usual one, unless a wall is in its way: then the longest one that there is. */
export function clearSight(usual: Sight, contour: Polygon): Sight {
  const walls = polygonEdges(contour)
  const isClear = ({ from, to }: Sight) => !walls.some(([a, b]) => segmentsCross(from, to, a, b))
  if (pointInPolygon(usual.from, contour) && isClear(usual)) return usual
  let [longest, length] = [usual, 0]
  // Row by row: one looks towards the smaller z, as usual.
  roomyPlaces(contour).forEach((to, index, places) => {
    for (const from of places.slice(index + 1)) {
      if (dist(from, to) <= length || !isClear({ from, to })) continue
      ;[longest, length] = [{ from, to }, dist(from, to)]
    }
  })
  return longest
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
