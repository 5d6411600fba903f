// From where the client first sees the room, and where to. The free floor's far end is best for most rooms, but
// beside a wardrobe half of the picture would be its door, and round a corner there is only a wall.

import type { Point3 } from '../../../core/catalog-model/types.ts'
import { itemCorners, type PlanItem } from '../../../core/plan-items.ts'
import {
  COSINE,
  isHidden,
  isInPicture,
  type Side,
  type Sight,
  shownOf,
} from '../../../core/room-sight.ts'
import type { PlanPoint } from '../../../core/room-spec/index.ts'
import {
  boxOf,
  dist,
  gridOver,
  isConvex,
  lerp,
  pointInPolygon,
  polygonEdges,
} from '../../../core/room-spec/polygons.ts'
import { middleOf, type Viewpoints } from '../../../core/room-walk.ts'
import type { Standing } from './lens.ts'

/** A wardrobe that is nearer than this hides the room; farther away it is a part of it. */
const NEAR_M = 1.5
/** The share of the picture's width that a near wardrobe may hide. */
const MOST_HIDDEN = 0.2
const STEPS_M = [-1.2, -0.9, -0.6, -0.3, 0, 0.3, 0.6, 0.9, 1.2]
/** Directions across the picture of an upright phone: metres aside for each metre ahead. */
const RAYS = Array.from({ length: 15 }, (_, index) => ((index - 7) / 7) * 0.6)
/** Places along each side of the room. Fewer to stand on than to look at: each is tried while the client waits. */
const GRID = { floor: 14, stands: 5 }

/** Shares of the visible floor at which a place or a direction counts as good enough beside a better one. */
const FULL = { enough: 0.8, nearly: 0.9, towards: 0.85 }

interface Surroundings {
  outline: readonly PlanPoint[]
  /** Furniture that reaches from below the eyes to above them. */
  tall: readonly PlanItem[]
  /** The largest one. */
  window: PlanPoint | null
  isSafe(point: Point3): boolean
}

/** From one end of the room towards its window; from the end beside the window, into the room. */
export function sightFromEnd(
  { from, opposite, centre }: Viewpoints,
  window: PlanPoint | null,
  { isOther }: Pick<Standing, 'isOther'>,
): Sight<Point3> {
  const isOppositeFarther = window !== null && dist(opposite, window) > dist(from, window)
  return {
    from: isOppositeFarther === isOther ? from : opposite,
    to: window && !isOther ? lerp(centre, window, 0.5) : centre,
  }
}

export function firstSight(wished: Sight<Point3>, room: Surroundings): Sight<Point3> {
  const { from, to } = isConvex(room.outline) ? wished : pastCorners(wished, room)
  return { from: besideFurniture({ from, to }, room), to }
}

function pastCorners(wished: Sight<Point3>, room: Surroundings): Sight<Point3> {
  const { outline } = room
  const floor = gridOver(boxOf(outline), GRID.floor).filter((place) =>
    pointInPolygon(place, outline),
  )
  const usual = { ...wished, to: clearerAim(wished, floor, polygonEdges(outline)) }
  return fullerSight(usual, wished.to, { ...room, floor }) ?? usual
}

/** Turns from a corner's wall, which may fill half the picture, to where a phone shows most floor. */
function clearerAim({ from, to }: Sight, floor: readonly PlanPoint[], walls: readonly Side[]) {
  const seen = floor.filter((place) => !isHidden(place, from, walls))
  if (seen.length >= FULL.nearly * floor.length) return to
  const shownTowards = (aim: PlanPoint) =>
    seen.filter((place) => isInPicture(place, { from, to: aim }, COSINE.upright))
  const most = seen
    .map(shownTowards)
    .reduce((best, next) => (next.length > best.length ? next : best), [])
  return shownTowards(to).length >= FULL.towards * most.length ? to : middleOf(most)
}

/** A sight from another place that shows much more floor; of several, the one farthest from the window. */
function fullerSight(
  usual: Sight<Point3>,
  to: PlanPoint,
  { floor, outline, window, isSafe }: Surroundings & { floor: readonly PlanPoint[] },
): Sight<Point3> | undefined {
  const walls = polygonEdges(outline)
  const shownFrom = (sight: Sight) => shownOf(floor, sight, walls).length
  const shown = shownFrom(usual)
  if (shown >= FULL.enough * floor.length) return undefined
  const sights = gridOver(boxOf(outline), GRID.stands)
    .map((place) => ({ from: { ...usual.from, ...place }, to }))
    .filter(({ from }) => isSafe(from) && !isHidden(to, from, walls))
    .map((sight) => ({ sight, shown: shownFrom(sight) }))
  const most = Math.max(0, ...sights.map((one) => one.shown))
  if (shown >= FULL.enough * most) return undefined
  const away = ({ sight }: { sight: Sight }) => dist(sight.from, window ?? to)
  return sights
    .filter((one) => one.shown >= FULL.nearly * most)
    .sort((one, other) => away(other) - away(one))[0]?.sight
}

function besideFurniture(
  { from: start, to }: Sight<Point3>,
  { outline, tall, isSafe }: Surroundings,
): Point3 {
  const sides = tall.flatMap((item) => polygonEdges(itemCorners(item)))
  const isClear = (from: Point3) => hiddenShare({ from, to }, sides) <= MOST_HIDDEN
  if (isClear(start)) return start
  const nearestFirst = (places: readonly PlanPoint[]) =>
    places
      .map((place) => ({ ...start, ...place }))
      .filter(isSafe)
      .sort((one, other) => dist(one, start) - dist(other, start))
  const around = STEPS_M.flatMap((x) => STEPS_M.map((z) => ({ x: start.x + x, z: start.z + z })))
  const clear = nearestFirst(around).find(isClear)
  if (clear) return clear
  // In a full room no place is clear: the one where furniture and walls hide least is taken.
  const near = [...sides, ...polygonEdges(outline)]
  const places = [start, ...nearestFirst(gridOver(boxOf(outline), GRID.floor))]
  const hidden = places.map((from) => hiddenShare({ from, to }, near))
  return places[hidden.indexOf(Math.min(...hidden))] ?? start
}

function hiddenShare({ from, to }: Sight, sides: readonly Side[]) {
  const away = dist(from, to) || 1
  const ahead = { x: (to.x - from.x) / away, z: (to.z - from.z) / away }
  const hidden = RAYS.filter((aside) => {
    const x = from.x + (ahead.x - ahead.z * aside) * NEAR_M
    const z = from.z + (ahead.z + ahead.x * aside) * NEAR_M
    return isHidden({ x, z }, from, sides)
  })
  return hidden.length / RAYS.length
}
