// Where furniture belongs in a room that was measured anew, before anybody looks whether it can stand there. What stood
// at a wall goes along with it, and what stood in one row stays together.

import type { ProjectItem } from '../furniture-shapes/index.ts'
import { rotatedRectanglesOverlap } from '../plan-items.ts'
import { dist, distanceToSegment, polygonEdges } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { onMillimetres } from './furniture-edits.ts'
import { AT_WALL_M, middleOfSide, SIDES } from './remeasured-furniture.ts'
import {
  degreesBetween,
  type Line,
  type Remeasured,
  type Turn,
  turnedPlace,
  wayOf,
} from './remeasured-room.ts'
import type { ProjectRoom } from './rules.ts'
import { normaliseDegrees } from './values.ts'

/** So near each other, pieces stand in one row. */
const IN_ROW_M = 0.02
/** Two walls make a corner where they meet at 30° or more. */
const CORNER = 0.5
/** A shorter way is the error of decimal numbers. */
const HAIR_M = 0.0001

interface Piece {
  item: ProjectItem
  /** Of the wall behind it, or of the whole room. */
  turn: Turn
  /** Along that wall; null: it stands free. */
  way: PlanPoint | null
  /** How far it has to go along that wall to stay in its corner; null: it stands in none. */
  toCornerM: number | null
}

export function besideWalls(
  before: ProjectRoom,
  after: ProjectRoom,
  room: Remeasured,
): ProjectItem[] {
  const pieces = before.obstacles.map((item) => pieceOf(item, wallsAt(item, before, room), room))
  const places = new Map<Piece, PlanPoint>()
  const waiting = [...pieces].sort((one, other) => looseness(one) - looseness(other))
  while (waiting.length > 0) {
    const inRow = waiting.findIndex((piece) => neighbourOf(piece, places))
    const [piece] = waiting.splice(Math.max(0, inRow), 1) as [Piece]
    places.set(piece, placeOf(piece, places))
  }
  return pieces.map((piece) => {
    const { item, turn } = piece
    const now = { ...item, ...places.get(piece) }
    if (turn.degrees === 0 && dist(item, now) < HAIR_M) return item
    return onMillimetres(after, {
      ...now,
      rotationY: normaliseDegrees(item.rotationY + turn.degrees),
    })
  })
}

/** A row stays in the corner that has gone least far; what stands free follows what stands at a wall. */
const looseness = ({ way, toCornerM }: Piece) =>
  toCornerM === null ? (way ? 1000 : 2000) : Math.abs(toCornerM)

type Places = ReadonlyMap<Piece, PlanPoint>

const neighbourOf = ({ item }: Piece, places: Places) =>
  [...places.keys()].find(({ item: { width, depth, ...other } }) =>
    rotatedRectanglesOverlap(item, {
      ...{ ...other, width: width + 2 * IN_ROW_M, depth: depth + 2 * IN_ROW_M },
    }),
  )

function placeOf(piece: Piece, places: Places): PlanPoint {
  const { item, turn, way, toCornerM } = piece
  const { x, z } = turnedPlace(item, turn)
  const neighbour = neighbourOf(piece, places)
  const beside = neighbour && places.get(neighbour)
  if (!neighbour || !beside) return way ? along({ x, z }, way, toCornerM ?? 0) : { x, z }
  // As far as the neighbour lies from where it would be if it had gone with this wall.
  const expected = turnedPlace(neighbour.item, turn)
  const [dx, dz] = [beside.x - expected.x, beside.z - expected.z]
  return way ? along({ x, z }, way, dx * way.x + dz * way.z) : { x: x + dx, z: z + dz }
}

const along = ({ x, z }: PlanPoint, way: PlanPoint, metres: number): PlanPoint => ({
  x: x + way.x * metres,
  z: z + way.z * metres,
})

// ---- At its walls ----

interface WallAt {
  side: PlanPoint
  from: Line
  to: Line
}

/** The one behind it first. */
function wallsAt(item: ProjectItem, { contour }: ProjectRoom, room: Remeasured): WallAt[] {
  const sides = polygonEdges(contour)
  return SIDES.flatMap((side) => {
    const place = middleOfSide(item, side)
    const away = sides.map(([a, b]) => distanceToSegment(place, a, b))
    const nearest = Math.min(...away)
    const wall = room.sides[away.indexOf(nearest)]
    if (!wall || nearest > AT_WALL_M) return []
    const now = turnedPlace(place, room.turn)
    const awayNow = wall.now.map(({ line: [a, b] }) => distanceToSegment(now, a, b))
    const to = wall.now[awayNow.indexOf(Math.min(...awayNow))]
    return to ? { side, from: wall.line, to: to.line } : []
  })
}

function pieceOf(item: ProjectItem, [behind, ...others]: WallAt[], room: Remeasured): Piece {
  if (!behind) return { item, turn: room.turn, way: null, toCornerM: null }
  const turn = turnOfWall(behind, room.turn)
  const way = wayOf(behind.to)
  const slant = ({ to }: WallAt) => besideLine([{ x: 0, z: 0 }, wayOf(to)], way).across
  const corner = others.find((wall) => Math.abs(slant(wall)) > CORNER)
  if (!corner) return { item, turn, way, toCornerM: null }
  const place = middleOfSide(item, corner.side)
  const [then, now] = [
    besideLine(corner.from, place).across,
    besideLine(corner.to, turnedPlace(place, turn)).across,
  ]
  return { item, turn, way, toCornerM: (then - now) / slant(corner) }
}

/** Across itself it has gone as far as it has, along itself only as far as both its ends. */
function turnOfWall({ from, to }: WallAt, room: Turn): Turn {
  const [start = 0, end = 0] = from.map((corner) => besideLine(to, turnedPlace(corner, room)).along)
  const [less = 0, more = 0] = [-start, dist(...to) - end].sort(
    (one, other) => Math.abs(one) - Math.abs(other),
  )
  const both = less * more > 0 ? less : 0
  return {
    degrees: degreesBetween(from, to),
    from: from[0],
    to: along(to[0], wayOf(to), start + both),
  }
}

/** How far along a line a place lies, and how far beside it. */
function besideLine(line: Line, { x, z }: PlanPoint) {
  const way = wayOf(line)
  const [dx, dz] = [x - line[0].x, z - line[0].z]
  return { along: dx * way.x + dz * way.z, across: dz * way.x - dx * way.z }
}
