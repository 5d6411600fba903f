// What stands in a room when that gets another contour: whatever lies on a wall stays on it. All else keeps its place
// on the plan, unless that is counted from another corner: then it goes along, or the hole for a pipe would be cut
// somewhere else.

import type { EstimateRoom } from '../estimate-model/types.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import { toPlan } from '../room-spec/outline.ts'
import { distanceToSegment } from '../room-spec/polygons.ts'
import type { CeilingZone, RoomObstacle } from '../room-spec/types.ts'
import { obstacleAsHole } from './as-holes.ts'
import { columnAtWall, levelsAtWalls, type Place, turnedDeg } from './at-walls.ts'
import { hasMovedCorners, type Move, movesOfPlan } from './moved-walls.ts'

/** Doors are not among them: they keep the name of their wall and their place on it. */
interface PlacedThings {
  cutouts?: Cutout[] | undefined
  ceilingZones?: CeilingZone[] | undefined
  obstacles?: RoomObstacle[] | undefined
}

export const hasPlacedThings = ({ measurement, ceilingZones, obstacles }: EstimateRoom) =>
  [measurement.cutouts, ceilingZones, obstacles].some((list) => list?.length)

/** Null: the contours share no wall that would tell where the things belong. */
export function followWalls(
  room: EstimateRoom,
  after: readonly ContourVertex[],
): PlacedThings | null {
  const { measurement, ceilingZones, obstacles } = room
  const { vertices: before, cutouts } = measurement
  const things = { cutouts, ceilingZones, obstacles }
  if (!hasPlacedThings(room)) return things
  const moves = movesOfPlan(before, after)
  if (moves?.length === 0) return null
  if (!hasMovedCorners(before, after)) return things
  const levels = levelsAtWalls(ceilingZones ?? [], before, after)
  return {
    cutouts: cutouts?.map((cutout) => ({ ...cutout, ...goneAlong(cutout, moves) })),
    obstacles: obstacles?.map((obstacle) => {
      const column = obstacleAsHole(obstacle)
      return { ...obstacle, ...(columnAtWall(column, before, after) ?? goneAlong(column, moves)) }
    }),
    ceilingZones: ceilingZones?.map((zone, index) => levels[index] ?? levelGoneAlong(zone, moves)),
  }
}

// --- A plan that is counted from another corner

/** Without moves a hole keeps its place: the plan is counted from the same corner as before. */
function goneAlong(hole: Cutout, moves: readonly Move[] | null): Partial<Place> {
  const move = moves && nearestWall(hole, moves)
  if (!move) return {}
  return { ...moved(hole, move), rotationDeg: turnedDeg(hole, move.turnDeg) }
}

/** A level keeps its form: all its free points go along with one wall. */
function levelGoneAlong(zone: CeilingZone, moves: readonly Move[] | null): CeilingZone {
  const place = zone.boundary.find((point) => 'xMm' in point)
  const move = moves && place && nearestWall(place, moves)
  if (!move) return zone
  const boundary = zone.boundary.map((point) =>
    'xMm' in point ? { ...point, ...moved(point, move) } : point,
  )
  return { ...zone, boundary }
}

const nearestWall = (place: Point, moves: readonly Move[]): Move | undefined =>
  [...moves].sort((one, other) => distanceMm(place, one) - distanceMm(place, other))[0]

const distanceMm = (place: Point, { from: [start, end] }: Move) =>
  1000 * distanceToSegment(toPlan(place), toPlan(start), toPlan(end))

function moved({ xMm, yMm }: Point, { from: [from], to: [to], turnDeg }: Move): Point {
  const angle = (turnDeg * Math.PI) / 180
  const [x, y] = [xMm - from.xMm, yMm - from.yMm]
  return {
    xMm: Math.round(to.xMm + x * Math.cos(angle) - y * Math.sin(angle)),
    yMm: Math.round(to.yMm + x * Math.sin(angle) + y * Math.cos(angle)),
  }
}
