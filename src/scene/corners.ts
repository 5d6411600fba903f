// What stands out from a measured line is too short at a corner that stands into the room: between two such
// walls or bars a notch stays open. Their ends are moved on until the faces meet.

import type { PlanPoint } from '../core/room-spec/index.ts'
import { dist, leftNormal } from '../core/room-spec/polygons.ts'

interface Run {
  a: PlanPoint
  b: PlanPoint
  /** Roughly into the room. */
  inward?: PlanPoint | null
}

const SAME_POINT_M = 1e-6
const STRAIGHT = 0.001
/** Cosine between the faces of a wedge so sharp that its tip would reach far into the room. */
const SHARPEST = -0.7

/** `faceM`: from the line to the face that looks into the room. */
export function endsRoundCorners(run: Run, others: readonly Run[], faceM: number) {
  const end = (corner: PlanPoint, from: PlanPoint): PlanPoint => {
    const next = others.find((other) => other !== run && meets(other, corner))
    const length = dist(from, corner)
    if (!next?.inward || !run.inward || length < SAME_POINT_M) return corner
    const onward = { x: (corner.x - from.x) / length, z: (corner.z - from.z) / length }
    const [own, its] = [faceNormal(run), faceNormal(next)]
    const turn = { sin: dot(onward, its), cos: dot(own, its) }
    if (turn.sin < STRAIGHT || turn.cos < SHARPEST) return corner
    const reach = (faceM * turn.sin) / (1 + turn.cos)
    return { x: corner.x + onward.x * reach, z: corner.z + onward.z * reach }
  }
  return { a: end(run.a, run.b), b: end(run.b, run.a) }
}

const meets = ({ a, b }: Run, corner: PlanPoint) =>
  dist(a, corner) < SAME_POINT_M || dist(b, corner) < SAME_POINT_M

const dot = (one: PlanPoint, other: PlanPoint) => one.x * other.x + one.z * other.z

/** The pieces of an arc share one `inward`, but each has a face of its own. */
export function faceNormal({ a, b, inward }: Run): PlanPoint {
  const normal = leftNormal(a, b)
  return inward && dot(normal, inward) < 0 ? { x: -normal.x, z: -normal.z } : normal
}
