// Furniture that stands in each other's way pushes itself apart: all pieces at once, each a little. Walls and fixed
// things push, too, but stay where they are.

import type { FurnitureItem, ProjectItem } from '../../furniture-shapes/index.ts'
import { toMillimetre } from '../../numbers.ts'
import {
  itemCorners,
  itemFitsPolygon,
  type PlanItem,
  rotatedRectanglesOverlap,
  turned,
} from '../../plan-items.ts'
import { dist, distanceToSegment, orientationOf, polygonEdges } from '../../room-spec/polygons.ts'
import type { PlanPoint } from '../../room-spec/types.ts'
import { toDegrees } from '../../vectors.ts'
import { type Line, wayOf } from './turn.ts'

export type Thing = FurnitureItem & { id: string }

interface Body {
  item: PlanItem
  /** Along the wall that it stands at, of length 1; null: it may go anywhere. */
  way: PlanPoint | null
}

export interface Piece extends Body {
  /** Where it belongs. */
  home: ProjectItem
  /** Where it stands. */
  item: ProjectItem
}

export interface Surroundings {
  contour: PlanPoint[]
  fixed: readonly Thing[]
  isInTheWay(one: Thing, other: Thing): boolean
}

/** After so many rounds in which the pushes get no less there is no room for all. */
const PATIENCE = 30
/** Each piece goes so much farther than it must: a long row comes to rest sooner. */
const EAGERNESS = 1.3

export function pushedApart(
  before: readonly Piece[],
  room: Surroundings,
  patience = PATIENCE,
): Piece[] {
  const pieces = before.map((piece) => ({ ...piece }))
  const walls = wallsOf(room.contour)
  let [leastM, rounds] = [Number.POSITIVE_INFINITY, patience]
  while (rounds > 0) {
    let pushedM = 0
    for (const [index, piece] of pieces.entries()) {
      for (const other of pieces.slice(index + 1))
        if (room.isInTheWay(piece.item, other.item)) pushedM += part(piece, other)
      for (const thing of room.fixed)
        if (room.isInTheWay(piece.item, thing)) pushedM += push(piece, wayOut(piece, thing))
    }
    for (const piece of pieces)
      if (!itemFitsPolygon(piece.item, room.contour)) pushedM += push(piece, wayBack(piece, walls))
    if (pushedM === 0) break
    rounds = pushedM < leastM * 0.95 ? patience : rounds - 1
    leastM = Math.min(leastM, pushedM)
  }
  return pieces
}

/** Both pieces go equally far: one that has to go a long way leaves most of it to the other. */
function part(one: Piece, other: Piece): number {
  const step = wayOut(one, other.item)
  const otherStep = wayOut(other, one.item, step)
  const [oneM, otherM] = [lengthOf(step), lengthOf(otherStep)]
  const share = EAGERNESS / (oneM + otherM)
  return push(one, step, share * otherM) + push(other, otherStep, share * oneM)
}

/** Pieces go by whole millimetres: if places were rounded at the end, they could stand in each other again. */
function push(piece: Piece, step: PlanPoint, share = 1): number {
  const { item } = piece
  const moved = (from: number, metres: number) =>
    toMillimetre(from + (Math.sign(metres) * Math.ceil(Math.abs(metres) * 1000 - 0.01)) / 1000)
  piece.item = { ...item, x: moved(item.x, step.x * share), z: moved(item.z, step.z * share) }
  return dist(item, piece.item)
}

// ---- Out of each other ----

const AXES: readonly PlanPoint[] = [
  { x: 1, z: 0 },
  { x: -1, z: 0 },
  { x: 0, z: 1 },
  { x: 0, z: -1 },
]
/** How far decimal numbers may be off. */
const ERROR = 1e-9
const NO_STEP: PlanPoint = { x: Number.POSITIVE_INFINITY, z: 0 }

/** The shortest step out of the other piece, but never the same way as that one goes. */
function wayOut({ item, way }: Body, other: PlanItem, otherStep?: PlanPoint): PlanPoint {
  const [corners, others] = [itemCorners(item), itemCorners(other)]
  const steps = [item, other].flatMap(({ rotationY }) =>
    AXES.map((axis) => {
      const towards = turned(axis, rotationY)
      return stepTowards(towards, farthest(others, towards) - nearest(corners, towards), way)
    }),
  )
  return shortest(otherStep ? steps.filter((step) => !(along(step, otherStep) > ERROR)) : steps)
}

export const overlapM = (item: PlanItem, other: PlanItem) =>
  lengthOf(wayOut({ item, way: null }, other))

/** A piece that can only go slantwise, along its wall, has to go farther; too far, where that hardly helps. */
function stepTowards(towards: PlanPoint, metres: number, way: PlanPoint | null): PlanPoint {
  if (!way) return { x: towards.x * metres, z: towards.z * metres }
  const slant = along(way, towards)
  if (Math.abs(slant) < 0.5) return NO_STEP
  return { x: (way.x * metres) / slant, z: (way.z * metres) / slant }
}

const along = (one: PlanPoint, other: PlanPoint) => one.x * other.x + one.z * other.z
const lengthOf = (step: PlanPoint) => Math.sqrt(along(step, step))
const farthest = (points: PlanPoint[], towards: PlanPoint) =>
  Math.max(...points.map((point) => along(point, towards)))
const nearest = (points: PlanPoint[], towards: PlanPoint) =>
  Math.min(...points.map((point) => along(point, towards)))
const shortest = (steps: PlanPoint[]) =>
  steps.reduce((least, step) => (lengthOf(step) < lengthOf(least) ? step : least))

// ---- Back into the room ----

interface Wall {
  line: Line
  inward: PlanPoint
  /** A strip along the wall, outside of the room. */
  block: PlanItem
}

/** Any thickness will do: only whether a piece reaches into the wall counts. */
const WALL_M = 0.01

function wallsOf(contour: PlanPoint[]): Wall[] {
  const winding = orientationOf(contour)
  return polygonEdges(contour).map((line) => {
    const [a, b] = line
    const { x, z } = wayOf(line)
    const inward = { x: -z * winding, z: x * winding }
    const block = {
      x: (a.x + b.x - inward.x * WALL_M) / 2,
      z: (a.z + b.z - inward.z * WALL_M) / 2,
      width: dist(a, b),
      depth: WALL_M,
      rotationY: toDegrees(Math.atan2(-z, x)),
    }
    return { line, inward, block }
  })
}

/**
 * The step out of the wall that a piece leaves soonest; what lies beyond all walls comes back through the nearest. A
 * piece goes along its own wall, unless half as far a way leads off that.
 */
function wayBack({ item, way }: Piece, walls: Wall[]): PlanPoint {
  const corners = itemCorners(item)
  const awayM = ({ line }: Wall) => distanceToSegment(item, ...line)
  const met = walls.filter(({ block }) => rotatedRectanglesOverlap(item, block))
  if (met.length === 0)
    met.push(walls.reduce((one, other) => (awayM(other) < awayM(one) ? other : one)))
  const stepBack = (itsWay: PlanPoint | null) =>
    shortest(
      met.map(({ line: [a], inward }) =>
        stepTowards(inward, along(a, inward) - nearest(corners, inward), itsWay),
      ),
    )
  const [alongWall, straight] = [stepBack(way), stepBack(null)]
  return lengthOf(alongWall) > 2 * lengthOf(straight) ? straight : alongWall
}
