// A room beside itself as it was measured before: where its walls are now, and how it lies on the plan.

import type { ContourVertex, Point } from '../../measurement-plan/types.ts'
import { MEASURED_AGAIN_MM, movesOfPlan } from '../../new-contour/moved-walls.ts'
import { wallPolyline } from '../../room-spec/index.ts'
import { toPlan } from '../../room-spec/outline.ts'
import { dist, distanceToBoundary, lerp, polygonEdges } from '../../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecWall } from '../../room-spec/types.ts'
import type { ProjectRoom } from '../rules.ts'
import { linesOf, namedAs, turnOnto } from './same-corners.ts'
import {
  LEAST_TURN_DEG,
  type Line,
  NO_TURN,
  runTheSameWay,
  type Turn,
  turnBetween,
  turnedPlace,
} from './turn.ts'

interface Wall {
  id: string
  line: Line
}

export interface FormerWall extends Wall {
  /** Two where the wall has got a corner in its middle; none where nobody could tell. */
  now: readonly Wall[]
}

export interface Remeasured {
  turn: Turn
  /** The wall behind each side of the former contour, and where that part of it is now. */
  sides: readonly FormerWall[]
  /** How far at most a corner of either measurement lies from the walls of the other. */
  differenceM: number
}

export function remeasured(
  { roomSpec: former }: ProjectRoom,
  { roomSpec: after }: ProjectRoom,
): Remeasured {
  // A room that is drawn in its project has no other measurement.
  if (!former || !after) return { turn: NO_TURN, sides: [], differenceM: 0 }
  const before = namedAs(after, former)
  const isSameWay = former.winding === after.winding
  const turn = isSameWay ? turnOfPlan(before, after) : straightened(turnOnto(after, former))
  const corners = before.vertices.map((corner) => turnedPlace(corner, turn))
  return {
    turn,
    sides: before.walls.flatMap((wall) => sidesOfWall(wall, before, after, turn)),
    differenceM: Math.max(
      ...corners.map((corner) => distanceToBoundary(corner, after.vertices)),
      ...after.vertices.map((corner) => distanceToBoundary(corner, corners)),
    ),
  }
}

// ---- The same walls ----

/** A straight wall has one side; an arc is drawn with many. */
function sidesOfWall(wall: SpecWall, before: RoomSpec, after: RoomSpec, turn: Turn): FormerWall[] {
  const [from, to] = lineOf(wall, before)
  const line: Line = [turnedPlace(from, turn), turnedPlace(to, turn)]
  const now = after.walls.filter((one) => {
    const kept = Number(one.id === wall.id) + Number(one.toVertexId === wall.toVertexId)
    return kept === 2 || (kept === 1 && runTheSameWay(line, lineOf(one, after, before)))
  })
  const linesNow = now.map(({ id, index }) => {
    const points = wallPolyline(after, index)
    return { id, points: before.winding === after.winding ? points : points.reverse() }
  })
  const sides = polygonEdges(wallPolyline(before, wall.index)).slice(0, -1)
  return sides.map((line, side) => ({
    id: wall.id,
    line,
    now: linesNow.map(({ id, points }) => ({
      id,
      line: [
        pointAlong(points, side / sides.length),
        pointAlong(points, (side + 1) / sides.length),
      ],
    })),
  }))
}

/** `share` of the way from its start: an arc may be drawn with more sides than before. */
function pointAlong(line: readonly PlanPoint[], share: number): PlanPoint {
  const place = share * (line.length - 1)
  const [from, to] = [line[Math.floor(place)], line[Math.ceil(place)]] as [PlanPoint, PlanPoint]
  return lerp(from, to, place % 1)
}

const lineOf = ({ index }: SpecWall, room: RoomSpec, other = room) =>
  linesOf(room, other)[index] as Line

// ---- The room on its plan ----

/**
 * The wall that is now the first one tells how the room is turned, or else the longest that has kept its length: of any
 * other nobody knows which end has stayed.
 */
function turnOfPlan(before: RoomSpec, after: RoomSpec): Turn {
  const moves = movesOfPlan(contourOf(before), contourOf(after), LEAST_TURN_DEG) ?? []
  const walls = moves.map(({ wallId, from, to }) => {
    const [then, now] = [lineAt(from), lineAt(to)]
    const isFirst = wallId === after.walls[0]?.id
    const changeM = Math.abs(dist(...now) - dist(...then))
    const weight = changeM * 1000 > MEASURED_AGAIN_MM ? -changeM : dist(...then)
    return { turn: turnBetween(then, now), weight: isFirst ? Number.POSITIVE_INFINITY : weight }
  })
  const [wall] = walls.sort((one, other) => other.weight - one.weight)
  return wall ? straightened(wall.turn) : NO_TURN
}

const straightened = (turn: Turn): Turn =>
  Math.abs(turn.degrees) < LEAST_TURN_DEG ? { ...turn, degrees: 0 } : turn

const contourOf = ({ vertices }: RoomSpec): ContourVertex[] =>
  vertices.map(({ id, x, z }) => ({ id, xMm: Math.round(x * 1000), yMm: Math.round(z * 1000) }))

const lineAt = ([from, to]: readonly [Point, Point]): Line => [toPlan(from), toPlan(to)]
