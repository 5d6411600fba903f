// The flat shades of a room's joints as one band. Each wall's strip ends square: on a curved wall they would
// overlap like pleats, in a sharp corner stick out of the room, and round an outward corner leave a wedge free,
// with edges like a fold.

import type { PlanPoint } from '../../core/room-spec/index.ts'
import { dist, lerp, pointInPolygon } from '../../core/room-spec/polygons.ts'
import type { Corner, ShadeStrip } from './index.ts'

/** Walls that turn by more than this make a corner. */
const GENTLE_TURN_RAD = Math.PI / 6
/** A wedge is drawn in such steps: fine enough to look round. */
const WEDGE_STEP_RAD = Math.PI / 10
const SAME_POINT_M = 0.01
/** The most of a wall's length by which its shade is cut at each end, so that the two never cross. */
const MOST_OF_WALL = 0.45
const BESIDE_WALL_M = 0.03
const SAME_DIRECTION_RAD = 0.02
/** How far from an outward corner the ceiling's shade is lighter. */
const LIGHTER_M = 0.5
const LIGHTER_STEP_M = 0.04

const isFlat = ({ kind }: ShadeStrip) => kind === 'floor' || kind === 'ceiling'

/** All strips of a room, upright ones unchanged. */
export function joinedShades(strips: readonly ShadeStrip[]): ShadeStrip[] {
  const joined = strips.map((one): ShadeStrip => ({ ...one, corners: [...one.corners] }))
  const wedges = joined.flatMap((one) => {
    const next = isFlat(one) && joined.find((other) => follows(one, other))
    return next ? join(one, next) : []
  })
  const outward = wedges
    .filter(({ kind }) => kind === 'ceiling')
    .map(({ corners: [tip] }) => onPlan(tip))
  return [
    ...joined.flatMap((one) => (one.kind === 'ceiling' ? lighterBeside(outward, one) : one)),
    ...wedges.filter(({ kind }) => kind === 'floor'),
  ]
}

/** Past an outward corner one sees the ceiling, but not the wall: on white its shade would be a smudge there. */
function lighterBeside(outward: readonly PlanPoint[], strip: ShadeStrip): ShadeStrip[] {
  const [start, end, farEnd, farStart] = strip.corners
  const count = Math.ceil(lengthOf(strip) / LIGHTER_STEP_M)
  const cuts = Array.from({ length: count + 1 }, (_, step) => {
    const joint = between(start, end, step / count)
    const away = Math.min(...outward.map((tip) => dist(tip, onPlan(joint))))
    // Right at the corner the shade is as light on the joint as it is elsewhere at its far end.
    const v = Math.max(0, 1 - away / LIGHTER_M)
    return { joint, far: between(farStart, farEnd, step / count), v }
  }).filter(({ v }, step, all) => v > 0 || all[step - 1]?.v !== 0 || all[step + 1]?.v !== 0)
  return cuts.slice(1).map((to, index) => {
    const from = cuts[index] ?? to
    return { ...strip, corners: [from.joint, to.joint, to.far, from.far], v: [from.v, to.v, 1, 1] }
  })
}

/** Turns the front of each shade into the room: from behind a wall, as on a turned plan, nobody sees it in the air. */
export function facingRoom(
  strips: readonly ShadeStrip[],
  outline: readonly PlanPoint[],
): ShadeStrip[] {
  return strips.map((one) => {
    const [a, b, c, d] = one.corners
    const [u, v] = [way(a, c), way(b, d)]
    const [up, across] = [c[1] - a[1], d[1] - b[1]]
    const isInFront = isFlat(one)
      ? u.z * v.x - u.x * v.z > 0 === (one.kind === 'floor')
      : pointInPolygon(
          inFrontOf(one, { x: up * v.z - u.z * across, z: u.x * across - up * v.x }),
          outline,
        )
    if (isInFront) return one
    const [va, vb, vc, vd] = one.v
    return { ...one, corners: [b, a, d, c], v: [vb, va, vd, vc] }
  })
}

function inFrontOf({ corners: [a, , c] }: ShadeStrip, normal: PlanPoint): PlanPoint {
  const share = BESIDE_WALL_M / Math.hypot(normal.x, normal.z)
  // An upright strip's first and third corner have its middle between them.
  return { x: (a[0] + c[0]) / 2 + normal.x * share, z: (a[2] + c[2]) / 2 + normal.z * share }
}

/** Whether the other strip begins on the joint where this one ends. */
function follows(one: ShadeStrip, other: ShadeStrip): boolean {
  const [, [x, y, z]] = one.corners
  const [start] = other.corners
  return (
    other !== one &&
    other.kind === one.kind &&
    Math.hypot(x - start[0], y - start[1], z - start[2]) <= SAME_POINT_M
  )
}

/** Fits the ends of two neighbouring shades together, and answers what has to be added between them. */
function join(one: ShadeStrip, next: ShadeStrip): ShadeStrip[] {
  const [, joint, end] = one.corners
  const [, ahead, , start] = next.corners
  const [from, to, onwards] = [end, start, ahead].map((corner) => way(joint, corner)) as [
    PlanPoint,
    PlanPoint,
    PlanPoint,
  ]
  const turn = Math.atan2(from.x * to.z - from.z * to.x, from.x * to.x + from.z * to.z)
  const isInward = onwards.x * from.x + onwards.z * from.z > 0
  // In a right angle each shade ends at the other wall by itself.
  const isSquare = Math.abs(Math.abs(turn) - Math.PI / 2) <= SAME_DIRECTION_RAD
  if ((isInward && !isSquare) || Math.abs(turn) < GENTLE_TURN_RAD) {
    const alongWalls = Math.hypot(from.x, from.z) * Math.tan(Math.abs(turn) / 2)
    const shorter = Math.min(lengthOf(one), lengthOf(next))
    const share = Math.min(1, (MOST_OF_WALL * shorter) / alongWalls) / (1 + Math.cos(turn))
    const common = beside(joint, { x: (from.x + to.x) * share, z: (from.z + to.z) * share })
    one.corners[2] = common
    next.corners[3] = common
    return []
  }
  return isInward ? [] : wedge(one.kind, joint, from, turn)
}

function wedge(kind: ShadeStrip['kind'], joint: Corner, from: PlanPoint, turn: number) {
  const count = Math.ceil(Math.abs(turn) / WEDGE_STEP_RAD)
  const rim = (step: number) => {
    const [cos, sin] = [Math.cos((turn * step) / count), Math.sin((turn * step) / count)]
    return beside(joint, { x: from.x * cos - from.z * sin, z: from.x * sin + from.z * cos })
  }
  return Array.from(
    { length: count },
    (_, step): ShadeStrip => ({
      kind,
      corners: [joint, joint, rim(step + 1), rim(step)],
      v: [0, 0, 1, 1],
    }),
  )
}

const lengthOf = ({ corners: [start, end] }: ShadeStrip) =>
  Math.hypot(end[0] - start[0], end[2] - start[2])
const way = (from: Corner, to: Corner): PlanPoint => ({ x: to[0] - from[0], z: to[2] - from[2] })
const onPlan = ([x, , z]: Corner): PlanPoint => ({ x, z })
const between = (from: Corner, to: Corner, share: number): Corner => {
  const { x, z } = lerp(onPlan(from), onPlan(to), share)
  return [x, from[1], z]
}
const beside = ([x, y, z]: Corner, by: PlanPoint): Corner => [x + by.x, y, z + by.z]
