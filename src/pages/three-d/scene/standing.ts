// Where a picture is taken from in a room whose middle is no place to stand: an L, a triangle, one with a column.
// Knows no camera.

import { itemCorners, type PlanItem, pointInOrNearItem } from '../../../core/plan-items.ts'
import { isHidden, middleInSight, type Sight, shownOf } from '../../../core/room-sight.ts'
import {
  areaOf,
  boxOf,
  centreOf,
  distanceToBoundary,
  EPS,
  gridOver,
  isConvex,
  lerp,
  nearestFirst,
  type Polygon,
  pointInPolygon,
  polygonEdges,
} from '../../../core/room-spec/polygons.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import type { ProjectRoom } from '../../../core/three-d-project/index.ts'

const GRID = 14
/** A picture that shows less than this share of the floor that could be seen is taken from elsewhere. */
const MUCH_LESS = 0.7
const ROOMY_M = 0.5
/** From the wall to the middle. */
const STEPS = 50
/** The camera would look through a wall that is any nearer. */
export const NEAR_M = 0.15

/**
 * The middle itself, or the nearest place that is not too near to a wall or a column. `cameraAt` answers where the
 * camera stands that looks at a place.
 */
export function middleInside(
  room: Room,
  cameraAt: (place: PlanPoint) => PlanPoint = (place) => place,
): PlanPoint {
  const { contour } = room
  const middle = centreOf(boxOf(contour))
  const isUsual = isConvex(contour) && columnsOf(room).length === 0
  const cameraSpace = (place: PlanPoint) => spaceAt(cameraAt(place), room)
  // Behind the middle of a rectangle the camera has its place; a slanted wall may leave it none.
  const isInside = (place: PlanPoint) => isRectangle(contour) || cameraSpace(place) >= NEAR_M
  if ((isUsual || spaceAt(middle, room) >= ROOMY_M) && isInside(middle)) return middle
  const nearest = nearestFirst(roomyPlaces(room), middle).find(isInside)
  if (nearest) return nearest
  const [farthestInside] = placesIn(room)
    .map(({ place }) => ({ place, space: cameraSpace(place) }))
    .sort((one, other) => other.space - one.space)
  return farthestInside?.place ?? middle
}

/** The usual sight, unless a wall or a column is in its way, or another one shows much more of the floor. */
export function clearSight({ from: stand, to }: Sight, room: Room): Sight {
  const usual = { from: offTheWall(stand, to, room), to }
  const walls = [room.contour, ...columnsOf(room)].flatMap(polygonEdges)
  const space = spaceAt(usual.from, room)
  const isInside = isRectangle(room.contour) ? space > 0 : space >= NEAR_M
  const isUsable = isInside && !isHidden(usual.to, usual.from, walls)
  if (isUsable && isConvex(room.contour) && !room.tallPieces?.length) return usual
  const places = roomyPlaces(room)
  let [best, most] = [usual, isUsable ? shownOf(places, usual, walls).length / MUCH_LESS : 0]
  for (const from of places) {
    const sight = { from, to: middleInSight(places, from, walls) ?? usual.to }
    const shown = shownOf(places, sight, walls).length
    if (shown > most) [best, most] = [sight, shown]
  }
  return best
}

/** A wall that stands a little askew asks for one more step into the room, not for another picture. */
function offTheWall(from: PlanPoint, to: PlanPoint, room: Room): PlanPoint {
  if (isRectangle(room.contour) || spaceAt(from, room) === 0) return from
  const steps = Array.from({ length: STEPS }, (_, step) => lerp(from, to, step / STEPS))
  return steps.find((place) => spaceAt(place, room) >= NEAR_M) ?? from
}

export const isBehind = (place: PlanPoint, from: PlanPoint, piece: PlanItem): boolean =>
  isHidden(place, from, polygonEdges(itemCorners(piece)))

/** Whether the piece hides so much floor that the picture shows little else. At a wall it has no floor behind it. */
export function hidesFloor(piece: PlanItem, sight: Sight, room: Room): boolean {
  const walls = [room.contour, ...columnsOf(room)].flatMap(polygonEdges)
  const floor = gridOver(boxOf(room.contour), GRID).filter(
    (place) => pointInPolygon(place, room.contour) && !pointInOrNearItem(place, piece),
  )
  const shown = shownOf(floor, sight, walls)
  const left = shown.filter((place) => !isBehind(place, sight.from, piece))
  return left.length < MUCH_LESS * shown.length
}

type Room = Pick<ProjectRoom, 'contour' | 'roomSpec'> & {
  /** Furniture that a picture has to go round as it does round a measured column. */
  tallPieces?: readonly PlanItem[]
}

/** Only along the axes, as each measured rectangle is. */
const isRectangle = (contour: Polygon) => {
  const { minX, maxX, minZ, maxZ } = boxOf(contour)
  return (maxX - minX) * (maxZ - minZ) - areaOf(contour) < EPS
}

const columnsOf = ({ roomSpec, tallPieces = [] }: Room): Polygon[] => [
  ...(roomSpec?.obstacles ?? [])
    .filter(({ attach }) => attach === 'floor')
    .map(({ corners }) => corners),
  ...tallPieces.map(itemCorners),
]

/**
 * Metres to the nearest wall; a column hides more of a picture, and counts as half as far. 0: nobody can stand
 * here.
 */
function spaceAt(place: PlanPoint, room: Room): number {
  const columns = columnsOf(room)
  if (!pointInPolygon(place, room.contour) || columns.some((one) => pointInPolygon(place, one)))
    return 0
  return Math.min(
    distanceToBoundary(place, room.contour),
    ...columns.map((column) => distanceToBoundary(place, column) / 2),
  )
}

/** In a narrow room the middle of its width has to do. */
function roomyPlaces(room: Room): PlanPoint[] {
  const places = placesIn(room)
  const widest = Math.max(...places.map(({ space }) => space))
  return places.flatMap(({ place, space }) =>
    space >= Math.min(ROOMY_M, 0.6 * widest) ? [place] : [],
  )
}

const placesIn = (room: Room) =>
  gridOver(boxOf(room.contour), GRID)
    .map((place) => ({ place, space: spaceAt(place, room) }))
    .filter(({ space }) => space > 0)
