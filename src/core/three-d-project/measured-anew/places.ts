// Where furniture belongs in a room that was measured anew, before anybody looks whether it can stand there. What stood
// at a wall goes along with it, and what stood in one row stays together.

import type { ProjectItem } from '../../furniture-shapes/index.ts'
import { type PlanItem, rotatedRectanglesOverlap, turned } from '../../plan-items.ts'
import {
  dist,
  distanceToBoundary,
  distanceToSegment,
  polygonEdges,
} from '../../room-spec/polygons.ts'
import type { PlanPoint } from '../../room-spec/types.ts'
import { onMillimetres } from '../furniture-edits.ts'
import type { ProjectRoom } from '../rules.ts'
import type { Remeasured } from './room.ts'
import { degreesBetween, type Line, type Turn, turnedAngle, turnedPlace, wayOf } from './turn.ts'

/** Furniture from photos stands a little off its wall. */
const NEAR_WALL_M = 0.05
/** Pieces so near each other stand in one row. */
const IN_ROW_M = 0.02
/** Two walls make a corner where they meet at 30° or more. */
const CORNER_SIN = 0.5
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
    const rotationY = turnedAngle(item.rotationY, turn)
    return onMillimetres(after, { ...now, rotationY })
  })
}

// ---- In its row ----

/** The least loose goes first: a row stays in the corner that has gone least far, free pieces follow those at walls. */
const looseness = ({ way, toCornerM }: Piece) =>
  toCornerM === null ? (way ? 1000 : 2000) : Math.abs(toCornerM)

type Places = ReadonlyMap<Piece, PlanPoint>

const neighbourOf = ({ item }: Piece, places: Places) =>
  [...places.keys()].find((other) =>
    rotatedRectanglesOverlap(item, widenedBy(IN_ROW_M, other.item)),
  )

/** The edge is added on all sides. */
const widenedBy = <Item extends PlanItem>(edgeM: number, item: Item): Item => ({
  ...item,
  width: item.width + 2 * edgeM,
  depth: item.depth + 2 * edgeM,
})

function placeOf(piece: Piece, places: Places): PlanPoint {
  const { item, turn, way, toCornerM } = piece
  const place = turnedPlace(item, turn)
  const neighbour = neighbourOf(piece, places)
  const beside = neighbour && places.get(neighbour)
  if (!beside) return way ? movedAlong(way, place, toCornerM ?? 0) : place
  // The piece goes as far as its neighbour lies from where that would be if it had gone with this wall.
  const expected = turnedPlace(neighbour.item, turn)
  const [dx, dz] = [beside.x - expected.x, beside.z - expected.z]
  return way
    ? movedAlong(way, place, dx * way.x + dz * way.z)
    : { x: place.x + dx, z: place.z + dz }
}

const movedAlong = (way: PlanPoint, { x, z }: PlanPoint, metres: number): PlanPoint => ({
  x: x + way.x * metres,
  z: z + way.z * metres,
})

// ---- At its walls ----

/** An item's sides by its own axes, the back first: in a corner it stays at the wall behind it. */
const SIDES: readonly PlanPoint[] = [
  { x: 0, z: 0.5 },
  { x: 0, z: -0.5 },
  { x: 0.5, z: 0 },
  { x: -0.5, z: 0 },
]

function middleOfSide(item: ProjectItem, side: PlanPoint): PlanPoint {
  const away = turned({ x: side.x * item.width, z: side.z * item.depth }, item.rotationY)
  return { x: item.x + away.x, z: item.z + away.z }
}

/** The direction of the wall that the item stood at before; null: it stood free. */
export function wayAlongWall(now: ProjectItem, { obstacles, contour }: ProjectRoom) {
  const item = obstacles.find(({ id }) => id === now.id)
  const side = SIDES.find(
    (one) => item && distanceToBoundary(middleOfSide(item, one), contour) <= NEAR_WALL_M,
  )
  return side ? turned({ x: 2 * side.z, z: 2 * side.x }, now.rotationY) : null
}

interface WallAt {
  side: PlanPoint
  from: Line
  to: Line
}

/** The walls that the item stands at, the one behind it first. */
function wallsAt(item: ProjectItem, { contour }: ProjectRoom, room: Remeasured): WallAt[] {
  const sides = polygonEdges(contour)
  return SIDES.flatMap((side) => {
    const place = middleOfSide(item, side)
    const { index, awayM } = nearestLine(place, sides)
    const wall = room.sides[index]
    if (!wall || awayM > NEAR_WALL_M) return []
    const linesNow = wall.now.map(({ line }) => line)
    const to = linesNow[nearestLine(turnedPlace(place, room.turn), linesNow).index]
    return to ? { side, from: wall.line, to } : []
  })
}

function nearestLine(place: PlanPoint, lines: readonly Line[]) {
  const away = lines.map(([a, b]) => distanceToSegment(place, a, b))
  const awayM = Math.min(...away)
  return { index: away.indexOf(awayM), awayM }
}

function pieceOf(item: ProjectItem, [behind, ...others]: WallAt[], room: Remeasured): Piece {
  if (!behind) return { item, turn: room.turn, way: null, toCornerM: null }
  const turn = turnOfWall(behind, room.turn)
  const way = wayOf(behind.to)
  const slant = ({ to }: WallAt) => besideLine([{ x: 0, z: 0 }, wayOf(to)], way).across
  const corner = others.find((wall) => Math.abs(slant(wall)) > CORNER_SIN)
  if (!corner) return { item, turn, way, toCornerM: null }
  const place = middleOfSide(item, corner.side)
  const then = besideLine(corner.from, place).across
  const now = besideLine(corner.to, turnedPlace(place, turn)).across
  return { item, turn, way, toCornerM: (then - now) / slant(corner) }
}

/** Across itself a wall takes things along as far as it has gone, along itself only as far as both its ends have. */
function turnOfWall({ from, to }: WallAt, room: Turn): Turn {
  const [start = 0, end = 0] = from.map((corner) => besideLine(to, turnedPlace(corner, room)).along)
  const [less = 0, more = 0] = [-start, dist(...to) - end].sort(
    (one, other) => Math.abs(one) - Math.abs(other),
  )
  const both = less * more > 0 ? less : 0
  return {
    degrees: degreesBetween(from, to),
    from: from[0],
    to: movedAlong(wayOf(to), to[0], start + both),
  }
}

/** How far along a line a place lies, and how far beside it. */
function besideLine(line: Line, { x, z }: PlanPoint) {
  const way = wayOf(line)
  const [dx, dz] = [x - line[0].x, z - line[0].z]
  return { along: dx * way.x + dz * way.z, across: dz * way.x - dx * way.z }
}
