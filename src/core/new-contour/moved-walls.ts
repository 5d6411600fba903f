// Where the walls of a room lie on the plan once its contour is another one, for all that goes along with them.

import {
  contourEdges,
  cutoutWallDistanceMm,
  isLegacyLetterRename,
  MIN_EDGE_MM,
  wallDirectionDeg,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Point } from '../measurement-plan/types.ts'
import { pointAsHole } from './as-holes.ts'

/** By so much lengths differ that are measured a second time. */
export const MEASURED_AGAIN_MM = 30
/** A slanted wall that is measured again turns by less. */
const OTHER_WAY_DEG = 5

/** How far a wall that both contours have was shifted and turned. */
export interface Move {
  wallId: string
  from: [Point, Point]
  to: [Point, Point]
  turnDeg: number
}

/**
 * Where on the plan the walls of a room lie now, by which things follow them. Null: things stay, whatever the walls have
 * done; none: no wall is left that would tell.
 */
export function movesOfPlan(
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
  leastTurnDeg = OTHER_WAY_DEG,
): Move[] | null {
  if (isLegacyLetterRename(before, after)) return null
  const walls = sharedWalls(before, after)
  // In 3D, which names a narrower limit, one wall moves all furniture: there only what is certain counts.
  if (isFirstSetAnew(before, after, leastTurnDeg < OTHER_WAY_DEG))
    return walls.filter(({ from }) => !from.some((corner) => corner === before[0]))
  // A niche may have parted the first wall: the contour is counted from the same corner all the same.
  const isFirstWallKept =
    !before[0]?.arc === !after[0]?.arc &&
    [0, 1].every((corner) => before[corner]?.id === after[corner]?.id)
  const isInPlace = ({ from, to, turnDeg }: Move) =>
    Math.abs(turnDeg) <= leastTurnDeg &&
    from.some(({ xMm, yMm }, end) => xMm === to[end]?.xMm && yMm === to[end]?.yMm)
  return isFirstWallKept || walls.some(isInPlace) ? null : walls
}

/**
 * The first corner always lies at the same place. Where it alone was set anew, as for a step in that corner, all others
 * have moved by one and the same way; where a length was corrected, a corner beside the first has stayed. With both a step
 * and a corrected length, it is likely where most have moved the same way and none has stayed.
 */
function isFirstSetAnew(
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
  isCertain: boolean,
): boolean {
  const ways = before.slice(1).flatMap(({ id, xMm, yMm }) => {
    const now = after.find((corner) => corner.id === id)
    return now ? [{ xMm: now.xMm - xMm, yMm: now.yMm - yMm }] : []
  })
  const [way] = ways
  const hasNeighbours = (contour: typeof before, other: typeof before) =>
    [1, -1].every((place) => other.some(({ id }) => id === contour.at(place)?.id))
  const hasMoved = ({ xMm, yMm }: Point) => Math.hypot(xMm, yMm) >= MIN_EDGE_MM
  const isLike = (one: Point) => (other: Point) =>
    Math.hypot(other.xMm - one.xMm, other.yMm - one.yMm) <= MEASURED_AGAIN_MM
  const isLikely =
    !hasNeighbours(after, before) &&
    ways.every(hasMoved) &&
    ways.some((one) => ways.filter(isLike(one)).length > ways.length / 2)
  return (
    way !== undefined &&
    ways.length > 1 &&
    (hasNeighbours(before, after) || hasNeighbours(after, before)) &&
    hasMoved(way) &&
    (ways.every(isLike(way)) || (isLikely && !isCertain))
  )
}

/** Whether a corner that both contours have lies elsewhere now. A niche in a wall moves none. */
export const hasMovedCorners = (
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
): boolean =>
  before.some(({ id, xMm, yMm }) => {
    const now = after.find((corner) => corner.id === id)
    return now && (now.xMm !== xMm || now.yMm !== yMm)
  })

export function sharedWalls(
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
): Move[] {
  const endOf = (vertices: readonly ContourVertex[], index: number) =>
    vertices[(index + 1) % vertices.length]
  return before.flatMap((from, index) => {
    const end = endOf(before, index)
    const place = after.findIndex(({ id }) => id === from.id)
    const to = after[place]
    const toEnd = endOf(after, place)
    if (!end || !to || toEnd?.id !== end.id || from.arc || to.arc) return []
    const turnDeg = halfTurn(wallDirectionDeg(after, place) - wallDirectionDeg(before, index))
    return [{ wallId: from.id, from: [from, end], to: [to, toEnd], turnDeg }]
  })
}

/** Where a wall of `before`, or what is left of it, begins in `after`; −1: it has gone. */
export function wallIn(
  after: readonly ContourVertex[],
  before: readonly ContourVertex[],
  wall: number,
): number {
  const endOf = (contour: readonly ContourVertex[], index: number) =>
    contour[(index + 1) % contour.length]?.id
  const atStart = after.findIndex(({ id }) => id === before[wall]?.id)
  const atEnd = after.findIndex((_corner, index) => endOf(after, index) === endOf(before, wall))
  if (atStart === atEnd || before[wall]?.arc) return atStart

  const [shared] = sharedWalls(before, after)
  const formerDeg = wallDirectionDeg(before, wall) + (shared?.turnDeg ?? 0)
  const offDeg = (index: number) =>
    !after[index] || after[index].arc
      ? 180
      : Math.abs(halfTurn(Math.round(wallDirectionDeg(after, index) - formerDeg)))
  const [rest = -1, other = -1] = [atStart, atEnd].filter((index) => offDeg(index) < OTHER_WAY_DEG)
  // A step's side runs the same way beside the wall. What is left of the wall is mostly longer, and lies about as far from
  // the other corners as before.
  const missMm = (piece: number) => {
    const shiftsMm = before.map((corner) => {
      const now = after.find(({ id }) => id === corner.id)
      return now ? Math.abs(distanceMm(after, piece, now) - distanceMm(before, wall, corner)) : 0
    })
    const lengthMm = contourEdges(after)[piece]?.lengthMm ?? 0
    return shiftsMm.reduce((sum, shiftMm) => sum + shiftMm) - lengthMm
  }
  const start = after[other]
  const isBeside = start && Math.abs(distanceMm(after, rest, start)) > MEASURED_AGAIN_MM
  if (isBeside && missMm(other) < missMm(rest)) return other
  if (rest >= 0) return rest
  // A wall that has become an arc still counts, though nothing lies along it: it may become straight again.
  return after[atStart]?.arc ? atStart : -1
}

const distanceMm = (contour: readonly ContourVertex[], wall: number, corner: ContourVertex) =>
  cutoutWallDistanceMm(contour, pointAsHole('', corner), wall) ?? 0

/** From −180 to 180, as the directions of walls. */
export const halfTurn = (degrees: number) => degrees - 360 * Math.round(degrees / 360)
