// A room that lies otherwise on its plan, with all that was placed in it: a new measurement may be counted from another
// corner.

import { turned } from '../../plan-items.ts'
import { dist } from '../../room-spec/polygons.ts'
import type { PlanPoint } from '../../room-spec/types.ts'
import { toDegrees } from '../../vectors.ts'
import { normaliseDegrees } from '../values.ts'

export type Line = readonly [from: PlanPoint, to: PlanPoint]

/** A turn about `from`, which lies at `to` now; degrees as the scene turns things. */
export interface Turn {
  degrees: number
  from: PlanPoint
  to: PlanPoint
}

/** Leaves every place as it is, to the last digit. */
export const NO_TURN: Turn = { degrees: 0, from: { x: 0, z: 0 }, to: { x: 0, z: 0 } }

/** A smaller turn is an error of measuring: what stands straight stays so. */
export const LEAST_TURN_DEG = 2
/** Up to 14° a wall still runs the same way. */
const SAME_WAY_COS = 0.97

/** Lays a wall on the one that it is now. */
export const turnBetween = (from: Line, to: Line): Turn => ({
  degrees: degreesBetween(from, to),
  from: from[0],
  to: to[0],
})

export function turnedPlace({ x, z }: PlanPoint, { degrees, from, to }: Turn): PlanPoint {
  const place = turned({ x: x - from.x, z: z - from.z }, degrees)
  return { x: to.x + place.x, z: to.z + place.z }
}

export const turnedAngle = (angle: number, { degrees }: Turn): number =>
  normaliseDegrees(Math.abs(degrees) < LEAST_TURN_DEG ? angle : angle + degrees)

// ---- Lines ----

/** The direction of a line, of length 1. */
export const wayOf = ([a, b]: Line): PlanPoint => ({
  x: (b.x - a.x) / dist(a, b),
  z: (b.z - a.z) / dist(a, b),
})

export function runTheSameWay(one: Line, other: Line): boolean {
  const [way, otherWay] = [wayOf(one), wayOf(other)]
  return way.x * otherWay.x + way.z * otherWay.z > SAME_WAY_COS
}

const degreesOf = ([a, b]: Line) => toDegrees(Math.atan2(a.z - b.z, b.x - a.x))

/** From −180 to 180. */
export function degreesBetween(from: Line, to: Line): number {
  const degrees = degreesOf(to) - degreesOf(from)
  return degrees - 360 * Math.round(degrees / 360)
}
