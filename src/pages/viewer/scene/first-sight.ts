// From where the client first sees the room, and where to. The free floor's far end is best for most rooms, but
// beside a wardrobe half of the picture would be its door, and round a corner there is only a wall.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import { itemCorners, type PlanItem } from '../../../core/plan-items.ts'
import type { PlanPoint } from '../../../core/room-spec/index.ts'
import {
  boxOf,
  dist,
  gridOver,
  isConvex,
  pointInPolygon,
  polygonEdges,
  segmentsCross,
} from '../../../core/room-spec/polygons.ts'
import { middleOf } from '../../../core/room-walk.ts'

/** Farther away they are a part of the room. */
const NEAR_M = { wardrobe: 1.5, corner: 2.5 }
/** Of the picture's width: by a wardrobe, and by a corner more than with another gaze. */
const MOST_HIDDEN = { byWardrobe: 0.2, byCorner: 0.1 }
const STEPS_M = [-1.2, -0.9, -0.6, -0.3, 0, 0.3, 0.6, 0.9, 1.2]
/** What an upright phone shows across: metres aside for each metre ahead. */
const RAYS = Array.from({ length: 15 }, (_, index) => ((index - 7) / 7) * 0.6)
const GRID = 14

interface Surroundings {
  outline: readonly PlanPoint[]
  /** All that stands before the eyes. */
  tall: readonly PlanItem[]
  isSafe(point: Point3): boolean
}

interface Sight<Place = Point3> {
  from: Place
  to: PlanPoint
}
type Side = [PlanPoint, PlanPoint]

export function firstSight(wished: Sight, { outline, tall, isSafe }: Surroundings): Sight {
  const to = isConvex(outline) ? wished.to : pastCorners(wished, outline)
  return { from: besideFurniture({ ...wished, to }, { tall, isSafe }), to }
}

/** Where a corner of the room hides much of it: the middle of the floor that one sees from here. */
function pastCorners({ from, to }: Sight, outline: readonly PlanPoint[]): PlanPoint {
  const walls = polygonEdges(outline)
  const seen = gridOver(boxOf(outline), GRID).filter(
    (place) => pointInPolygon(place, outline) && !isHidden(from, place, walls),
  )
  if (seen.length === 0) return to
  const middle = middleOf(seen)
  const hiddenWith = (aim: PlanPoint) => hiddenShare({ from, to: aim }, walls, NEAR_M.corner)
  return hiddenWith(to) > hiddenWith(middle) + MOST_HIDDEN.byCorner ? middle : to
}

function besideFurniture(
  { from: start, to }: Sight,
  { tall, isSafe }: Pick<Surroundings, 'tall' | 'isSafe'>,
): Point3 {
  const sides = tall.flatMap((item) => polygonEdges(itemCorners(item)))
  const isClear = (from: Point3) =>
    hiddenShare({ from, to }, sides, NEAR_M.wardrobe) <= MOST_HIDDEN.byWardrobe
  if (isClear(start)) return start
  const places = STEPS_M.flatMap((x) =>
    STEPS_M.map((z) => ({ ...start, x: start.x + x, z: start.z + z })),
  )
  return (
    places
      .filter(isSafe)
      .sort((one, other) => dist(one, start) - dist(other, start))
      .find(isClear) ?? start
  )
}

const isHidden = (from: PlanPoint, place: PlanPoint, sides: readonly Side[]) =>
  sides.some(([a, b]) => segmentsCross(from, place, a, b))

function hiddenShare({ from, to }: Sight<PlanPoint>, sides: readonly Side[], near: number) {
  const away = dist(from, to) || 1
  const ahead = { x: (to.x - from.x) / away, z: (to.z - from.z) / away }
  const hidden = RAYS.filter((aside) => {
    const x = from.x + (ahead.x - ahead.z * aside) * near
    const z = from.z + (ahead.z + ahead.x * aside) * near
    return isHidden(from, { x, z }, sides)
  })
  return hidden.length / RAYS.length
}
