// A room beside itself as it was measured before: which walls are the same ones, and where they are now. It may be
// counted from another corner: then it lies turned on the plan, with all that was placed in it.

import { turned } from '../../plan-items.ts'
import { wallPolyline } from '../../room-spec/index.ts'
import {
  dist,
  distanceToBoundary,
  lerp,
  nearestFirst,
  polygonEdges,
} from '../../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecWall } from '../../room-spec/types.ts'
import { toDegrees } from '../../vectors.ts'
import type { ProjectRoom } from '../rules.ts'

export type Line = readonly [from: PlanPoint, to: PlanPoint]

/** About `from`, which lies at `to` now; degrees as the scene turns things. */
export interface Turn {
  degrees: number
  from: PlanPoint
  to: PlanPoint
}

interface Wall {
  id: string
  line: Line
}

export interface FormerWall extends Wall {
  /** Two where it has got a corner in its middle; none where nobody could tell. */
  now: readonly Wall[]
}

export interface Remeasured {
  turn: Turn
  /** The wall behind each side of the former contour, and where that part of it is now. */
  sides: readonly FormerWall[]
  /** How far at most a corner of either measurement lies from the walls of the other. */
  differenceM: number
}

/** Leaves every place as it is, to the last digit. */
export const NO_TURN: Turn = { degrees: 0, from: { x: 0, z: 0 }, to: { x: 0, z: 0 } }

/** Up to 14° a wall that has kept one of its corners is still the same. */
const SAME_WAY_COS = 0.97

export function remeasured(
  { roomSpec: former }: ProjectRoom,
  { roomSpec: after }: ProjectRoom,
): Remeasured {
  // A room that is drawn in its project has no other measurement.
  if (!former || !after) return { turn: NO_TURN, sides: [], differenceM: 0 }
  const before = namedAs(after, former)
  const turn = turnBetween(before, after)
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

/**
 * A rectangle that is typed in numbers has other names for its corners than the drawn one before it. They are the same
 * corners as long as each is the nearest to where it was.
 */
export function namedAs(after: RoomSpec, before: RoomSpec): RoomSpec {
  const ids = after.vertices.map(({ id }) => id)
  const isNamedAnew =
    before.vertices.length === ids.length &&
    before.vertices.every(
      (corner, index) =>
        !ids.includes(corner.id) &&
        nearestFirst(after.vertices, corner)[0] === after.vertices[index],
    )
  if (!isNamedAnew) return before
  return {
    ...before,
    vertices: before.vertices.map((corner, index) => ({ ...corner, id: ids[index] ?? corner.id })),
    walls: before.walls.map((wall, index) => {
      const { id, fromVertexId, toVertexId } = after.walls[index] ?? wall
      return { ...wall, id, fromVertexId, toVertexId }
    }),
  }
}

/** One for a straight wall; an arc is drawn with many. */
function sidesOfWall(wall: SpecWall, before: RoomSpec, after: RoomSpec, turn: Turn): FormerWall[] {
  const [from, to] = lineOf(wall, before)
  const way = wayOf([turnedPlace(from, turn), turnedPlace(to, turn)])
  const now = after.walls.filter((one) => {
    const { x, z } = wayOf(lineOf(one, after))
    const kept = Number(one.id === wall.id) + Number(one.toVertexId === wall.toVertexId)
    return kept === 2 || (kept === 1 && way.x * x + way.z * z > SAME_WAY_COS)
  })
  const linesNow = now.map(({ id, index }) => ({ id, points: wallPolyline(after, index) }))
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

// ---- The room turned on the plan ----

/** As long as its first wall is the same, or any wall lies where it was, the room does, too. */
function turnBetween(before: RoomSpec, after: RoomSpec): Turn {
  const shared = before.walls.flatMap((wall) => {
    const now = after.walls.find(
      ({ id, toVertexId }) => id === wall.id && toVertexId === wall.toVertexId,
    )
    const isFirst = wall.index === 0 && now?.index === 0
    return now ? { from: lineOf(wall, before), to: lineOf(now, after), isFirst } : []
  })
  const isInPlace = shared.some(
    ({ from, to, isFirst }) =>
      isFirst ||
      (degreesBetween(from, to) === 0 &&
        (dist(from[0], to[0]) === 0 || dist(from[1], to[1]) === 0)),
  )
  const [longest] = shared.sort((one, other) => dist(...other.from) - dist(...one.from))
  if (!longest || isInPlace) return NO_TURN
  const { from, to } = longest
  return { degrees: degreesBetween(from, to), from: from[0], to: to[0] }
}

export function turnedPlace({ x, z }: PlanPoint, { degrees, from, to }: Turn): PlanPoint {
  const place = turned({ x: x - from.x, z: z - from.z }, degrees)
  return { x: to.x + place.x, z: to.z + place.z }
}

// ---- Lines ----

const lineOf = ({ index }: SpecWall, { vertices }: RoomSpec) =>
  polygonEdges(vertices)[index] as Line

/** Of length 1. */
export const wayOf = ([a, b]: Line): PlanPoint => ({
  x: (b.x - a.x) / dist(a, b),
  z: (b.z - a.z) / dist(a, b),
})

const degreesOf = ([a, b]: Line) => toDegrees(Math.atan2(a.z - b.z, b.x - a.x))

export const degreesBetween = (from: Line, to: Line) => degreesOf(to) - degreesOf(from)
