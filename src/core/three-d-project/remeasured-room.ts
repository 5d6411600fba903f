// A room beside itself as it was measured before. It may be counted from another corner by now: then it lies turned on
// the plan, with all that was placed in it.

import { turned } from '../plan-items.ts'
import { dist } from '../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecWall } from '../room-spec/types.ts'
import { toDegrees } from '../vectors.ts'
import type { ProjectRoom } from './rules.ts'

/** About `from`, which lies at `to` now; degrees as the scene turns things. */
export interface Turn {
  degrees: number
  from: PlanPoint
  to: PlanPoint
}

export interface Remeasured {
  turn: Turn
}

type Line = readonly [from: PlanPoint, to: PlanPoint]
type Plan = Pick<ProjectRoom, 'roomSpec'>

/** Leaves every place as it is, to the last digit. */
export const NO_TURN: Turn = { degrees: 0, from: { x: 0, z: 0 }, to: { x: 0, z: 0 } }

/** A room that is drawn in its project has no other measurement. */
export const remeasured = ({ roomSpec: before }: Plan, { roomSpec: after }: Plan): Remeasured => ({
  turn: before && after ? turnBetween(before, after) : NO_TURN,
})

/** As long as its first wall is the same, or any wall lies where it was, the room does, too. */
function turnBetween(before: RoomSpec, after: RoomSpec): Turn {
  const shared = before.walls.flatMap((wall) => {
    const now = after.walls.find(
      ({ id, toVertexId }) => id === wall.id && toVertexId === wall.toVertexId,
    )
    const isFirst = wall.index === 0 && now?.index === 0
    return now ? { from: lineOf(before, wall), to: lineOf(after, now), isFirst } : []
  })
  const isInPlace = shared.some(
    ({ from, to, isFirst }) =>
      isFirst ||
      (degreesBetween(from, to) === 0 && [0, 1].some((end) => isSame(from[end], to[end]))),
  )
  const [longest] = shared.sort((one, other) => dist(...other.from) - dist(...one.from))
  if (!longest || isInPlace) return NO_TURN
  const { from, to } = longest
  return { degrees: degreesBetween(from, to), from: from[0], to: to[0] }
}

const isSame = (one?: PlanPoint, other?: PlanPoint) => one?.x === other?.x && one?.z === other?.z

const lineOf = ({ vertices }: RoomSpec, { index }: SpecWall) =>
  [vertices[index], vertices[(index + 1) % vertices.length]] as unknown as Line

const degreesOf = ([a, b]: Line) => toDegrees(Math.atan2(a.z - b.z, b.x - a.x))

const degreesBetween = (from: Line, to: Line) => degreesOf(to) - degreesOf(from)

export function turnedPlace({ x, z }: PlanPoint, { degrees, from, to }: Turn): PlanPoint {
  const place = turned({ x: x - from.x, z: z - from.z }, degrees)
  return { x: to.x + place.x, z: to.z + place.z }
}
