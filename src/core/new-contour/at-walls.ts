// What lies on a wall is placed by its distances from that and from another one: it then stays where they are in the
// contour that the room gets.

import {
  contourOutline,
  cutoutAnchorDistances,
  cutoutAnchorWalls,
  cutoutCenterFromWalls,
  cutoutOutline,
  cutoutWallDistanceMm,
  wallDirectionDeg,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import { toPlan } from '../room-spec/outline.ts'
import { distanceToSegment, insideOrOnBoundary } from '../room-spec/polygons.ts'
import { halfTurn, wallIn } from './moved-walls.ts'

type Contour = readonly ContourVertex[]
export type Place = Point & { rotationDeg: number }

/** A column may be drawn so far beside the wall at which it stands. */
const AT_WALL_MM = 30
/** Along a wall, one that is nearly parallel tells a place ten times less exactly than a tape. */
const ACROSS_DEG = 40
/** A mistyped length may lay two walls side by side: they would place a thing anywhere. */
export const LEAST_CROSSING_DEG = 6
/** What has not moved keeps its place: calculated anew, it might be rounded to the next one. */
const SAME_MM = 0.01
/** From a place in whole millimetres, the nearest first. */
const PLACES_AROUND = [-1, 0, 1]
  .flatMap((x) => [-1, 0, 1].map((y) => ({ x, y })))
  .sort((one, other) => Math.hypot(one.x, one.y) - Math.hypot(other.x, other.y))

/** The two walls of the column's corner, or its own and the nearest across. None: it stands at no wall. */
export function wallsOfColumn(column: Cutout, contour: Contour): number[] {
  const own = cutoutAnchorDistances(contour, column)
    .filter(({ distanceMm }) => distanceMm <= AT_WALL_MM)
    .map(({ edgeIndex }) => edgeIndex)
  return own.length === 1 ? [...own, ...wallAcross(contour, own[0], [column])] : own
}

/** Of the walls that run across that one, the nearest to any of these holes; all stand before it. */
export function wallAcross(
  contour: Contour,
  wall: number | undefined,
  holes: readonly Cutout[],
): number[] {
  const awayM = (index: number) => {
    const [start, end] = [contour[index], contour[(index + 1) % contour.length]]
    if (!start || !end) return Number.POSITIVE_INFINITY
    const line = [toPlan(start), toPlan(end)] as const
    return Math.min(...holes.map((hole) => distanceToSegment(toPlan(hole), ...line)))
  }
  const isBehind = (index: number) =>
    holes.some((hole) => (cutoutWallDistanceMm(contour, hole, index) ?? 0) < -1)
  return cutoutAnchorWalls(contour)
    .filter((index) => crossingDeg(contour, wall, index) >= ACROSS_DEG && !isBehind(index))
    .sort((one, other) => awayM(one) - awayM(other))
    .slice(0, 1)
}

/** As far from both walls as it was `before`, and turned with the first. Null: they don't cross any more. */
export function placeByWalls(
  hole: Cutout,
  walls: readonly (number | undefined)[],
  before: Contour,
  after: Contour,
): Place | null {
  const [first, second] = walls.map((wall = -1) => {
    const edgeIndex = wallIn(after, before, wall)
    const turnDeg = wallDirectionDeg(after, edgeIndex) - wallDirectionDeg(before, wall)
    return { edgeIndex, turnDeg, formerMm: cutoutWallDistanceMm(before, hole, wall) ?? 0 }
  })
  const isTold = crossingDeg(after, first?.edgeIndex, second?.edgeIndex) >= LEAST_CROSSING_DEG
  if (!first || !second || !isTold) return null
  const rotationDeg = turnedDeg(hole, first.turnDeg)
  const turned = { ...hole, rotationDeg }
  const isStill = [first, second].every(({ edgeIndex, formerMm }) => {
    const presentMm = cutoutWallDistanceMm(after, turned, edgeIndex) ?? Number.NaN
    return Math.abs(presentMm - formerMm) < SAME_MM
  })
  if (isStill) return { xMm: hole.xMm, yMm: hole.yMm, rotationDeg }
  const anchors = [first, second].map(({ edgeIndex, formerMm }) => ({
    edgeIndex,
    distanceMm: Math.max(0, formerMm), // A corner may have been rounded into its wall.
  }))
  const centre = cutoutCenterFromWalls(after, turned, anchors)
  return { ...roundedInto(after, { ...turned, ...centre }), rotationDeg }
}

export function turnedDeg({ shape, rotationDeg }: Cutout, turnDeg: number): number {
  if (shape === 'circle') return 0
  const formerDeg = rotationDeg ?? 0
  return turnDeg === 0 ? formerDeg : Math.round(halfTurn(formerDeg + turnDeg) * 100) / 100
}

/** From 0 to 90; 0 also where one of them has gone, or has become an arc. */
export function crossingDeg(contour: Contour, one = -1, other = -1): number {
  if ([one, other].some((wall) => !contour[wall] || contour[wall].arc)) return 0
  const apartDeg = wallDirectionDeg(contour, one) - wallDirectionDeg(contour, other)
  return Math.abs(halfTurn(2 * apartDeg)) / 2
}

/** A place beside a slanted wall may be rounded to its other side, and no ceiling could be built with it. */
function roundedInto(contour: Contour, hole: Cutout): Point {
  const room = contourOutline([...contour]).map(toPlan)
  const places = PLACES_AROUND.map(({ x, y }) => ({ xMm: hole.xMm + x, yMm: hole.yMm + y }))
  const isInside = (place: Point) =>
    cutoutOutline({ ...hole, ...place }).every((corner) => insideOrOnBoundary(toPlan(corner), room))
  const { xMm, yMm } = places.find(isInside) ?? hole
  return { xMm, yMm }
}
