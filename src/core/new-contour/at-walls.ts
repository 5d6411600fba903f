// What lies on a wall stays on it when the room gets another contour. Two walls tell each place, by the distances that
// stand on the workshop's sheet.

import {
  cutoutAnchorDistances,
  cutoutAnchorWalls,
  cutoutCenterFromWalls,
  cutoutWallDistanceMm,
  wallDirectionDeg,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import { toPlan } from '../room-spec/outline.ts'
import {
  boxOf,
  centreOf,
  cross,
  dist,
  distanceToSegment,
  polygonEdges,
} from '../room-spec/polygons.ts'
import type { CeilingZone, PlanPoint } from '../room-spec/types.ts'
import { pointAsHole } from './as-holes.ts'
import { halfTurn, wallIn } from './moved-walls.ts'

type Contour = readonly ContourVertex[]
type Line = [from: PlanPoint, to: PlanPoint]
export type Place = Point & { rotationDeg: number }

/** A side of the room or of a level, with the wall that tells where it is. */
interface Side {
  line: Line
  wall: number
}

/** A column may be drawn so far beside the wall at which it stands. */
const AT_WALL_MM = 30
/** A corner of a level may lie so far beside its wall: it is kept in whole millimetres. */
const ON_LINE_M = 0.002
/** A second wall that is nearly parallel to the first tells a place along it ten times less exactly than a tape. */
const ACROSS_DEG = 40
/** A mistyped length may lay two walls side by side: they would place a thing anywhere. */
const LEAST_CROSSING_DEG = 6

/** Where a column stands that goes along with its wall. Null: it has none, or its walls cross no more. */
export function columnAtWall(column: Cutout, before: Contour, after: Contour): Place | null {
  const own = cutoutAnchorDistances(before, column).filter((wall) => wall.distanceMm <= AT_WALL_MM)
  const walls = own.map(({ edgeIndex }) => edgeIndex)
  return placeByWalls(column, wallsAt(column, walls, before), before, after)
}

/** Levels whose sides go along with their walls. Null in place of one that lies on none, or whose walls cross no more. */
export function levelsAtWalls(
  levels: readonly CeilingZone[],
  before: Contour,
  after: Contour,
): (CeilingZone | null)[] {
  const told: Side[] = polygonEdges(before.map(toPlan)).flatMap((line, wall) =>
    before[wall]?.arc ? [] : { line, wall },
  )
  return levels.map((level) => {
    const corners = level.boundary.flatMap((point) => {
      const place = 'xMm' in point ? point : before.find(({ id }) => id === point.vertexId)
      return place ? pointAsHole('', place) : []
    })
    const sides = toldSides(corners, told, before)
    told.push(...sides)
    const boundary = level.boundary.map((point, index) => {
      const corner = corners[index]
      if ('vertexId' in point || !corner) return point
      const walls = [sides.at(index - 1), sides[index]].flatMap((side) => side?.wall ?? [])
      const place = placeByWalls(corner, walls, before, after)
      return place && { id: point.id, xMm: place.xMm, yMm: place.yMm }
    })
    // Where the room has lost a corner of the level, that has fewer sides than points, and none tells whose they are.
    const isTold = sides.length === boundary.length && boundary.every((point) => point !== null)
    return isTold ? { ...level, boundary } : null
  })
}

/**
 * One wall tells a whole side of a level, also where another level shares it: told corner by corner, a step could run
 * askew. It is the one on which the side lies, or else the one along which it runs. None: the level lies on no wall.
 */
function toldSides(corners: readonly Cutout[], told: readonly Side[], contour: Contour): Side[] {
  const outline = corners.map(toPlan)
  const lines = polygonEdges(outline)
  const own = lines.map((line) => told.find((side) => liesOn(line, side.line))?.wall)
  const { x, z } = centreOf(boxOf(outline))
  const middle = pointAsHole('', { xMm: 1000 * x, yMm: 1000 * z })
  const ownWalls = own.filter((wall) => wall !== undefined)
  const walls = wallsAt(middle, ownWalls, contour)
  return lines.flatMap((line, index) => {
    const sideDeg = wallDirectionDeg(corners, index)
    const offDeg = (wall: number) => apartDeg(sideDeg, wallDirectionDeg(contour, wall))
    const [along] = walls.toSorted((one, other) => offDeg(one) - offDeg(other))
    const wall = own[index] ?? along
    return wall === undefined ? [] : { line, wall }
  })
}

/** Two walls that cross tell where a thing is: its own two, or its own and the next one at the nearer end. */
function wallsAt(hole: Cutout, own: readonly number[], contour: Contour): number[] {
  const [first] = own
  if (first === undefined) return []
  const [start = 0, end = 0] = [first, first + 1].map((corner) => {
    const vertex = contour[corner % contour.length]
    return vertex && dist(toPlan(vertex), toPlan(hole))
  })
  const next = (first + (start < end ? contour.length - 1 : 1)) % contour.length
  const firstDeg = wallDirectionDeg(contour, first)
  const across = own.find(
    (wall) => apartDeg(firstDeg, wallDirectionDeg(contour, wall)) > ACROSS_DEG,
  )
  return anchorsOf(hole, [first, across ?? next], contour).map(({ edgeIndex }) => edgeIndex)
}

/** The first two of these walls that cross and have the hole before them; else the nearest. */
const anchorsOf = (hole: Cutout, walls: readonly number[], contour: Contour) =>
  cutoutAnchorDistances(contour, {
    ...hole,
    anchorEdgeIds: walls.flatMap((wall) => contour[wall]?.id ?? []),
  })

/** Whether a level's side is in line with a wall or another level's side, and touches it. */
function liesOn(side: Line, line: Line): boolean {
  const isOnLine = side.every((end) => Math.abs(cross(...line, end)) < ON_LINE_M * dist(...line))
  const apartM = [
    ...side.map((end) => distanceToSegment(end, ...line)),
    distanceToSegment(line[0], ...side),
  ]
  return isOnLine && Math.min(...apartM) < ON_LINE_M
}

/**
 * The place that is as far as before from the first two of these walls that cross, and turned with the first. Null: there
 * are none, or they cross no more.
 */
function placeByWalls(
  hole: Cutout,
  walls: readonly number[],
  before: Contour,
  after: Contour,
): Place | null {
  if (walls.length === 0) return null
  const straight = cutoutAnchorWalls(after)
  const anchors = anchorsOf(hole, walls, before).flatMap(({ edgeIndex: wall, distanceMm }) => {
    const edgeIndex = wallIn(after, before, wall)
    const turnDeg = wallDirectionDeg(after, edgeIndex) - wallDirectionDeg(before, wall)
    return straight.includes(edgeIndex) ? { edgeIndex, distanceMm, turnDeg } : []
  })
  const [first, second] = anchors
  const [oneDeg = 0, otherDeg = 0] = anchors.map((wall) => wallDirectionDeg(after, wall.edgeIndex))
  if (!first || !second || apartDeg(oneDeg, otherDeg) < LEAST_CROSSING_DEG) return null

  const turned = { ...hole, rotationDeg: turnedDeg(hole, first.turnDeg) }
  const placeAt = (leastMm: number) => {
    const distances = anchors.map(({ edgeIndex, distanceMm }) => ({
      edgeIndex,
      distanceMm: Math.max(leastMm, distanceMm),
    }))
    return { ...turned, ...cutoutCenterFromWalls(after, turned, distances) }
  }
  // Beside a slanted wall a place may be rounded to the other side, and no ceiling could be built with it.
  const isOutside = (place: Cutout) =>
    anchors.some((wall) => (cutoutWallDistanceMm(after, place, wall.edgeIndex) ?? 0) < -0.0001)
  const place = placeAt(0)
  const { xMm, yMm, rotationDeg } = isOutside(place) ? placeAt(1) : place
  return { xMm: xMm + 0, yMm: yMm + 0, rotationDeg } // −0 is another number.
}

export function turnedDeg({ shape, rotationDeg }: Cutout, turnDeg: number): number {
  if (shape === 'circle') return 0
  const formerDeg = rotationDeg ?? 0
  return turnDeg === 0 ? formerDeg : Math.round(halfTurn(formerDeg + turnDeg) * 100) / 100
}

/** The angle between two lines, whichever way they run: from 0 to 90. */
const apartDeg = (one: number, other: number) => Math.abs(halfTurn(2 * (one - other))) / 2
