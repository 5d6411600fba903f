// Placing a hole the way it is measured on site: by the distance from two straight walls to its
// nearest edge. The hole keeps only its centre, so it stays put when a wall changes later.

import {
  contourOrientation,
  type Direction,
  direction,
  distanceMm,
  hasArc,
  vertexAt,
} from './contour.ts'
import { type CutoutForm, cutoutAxes } from './cutouts.ts'
import type { ContourVertex, Cutout, CutoutAnchor, Point } from './types.ts'

/** Two walls whose normals cross by less run side by side and fix no point. */
const PARALLEL_SIN = Math.sin((5 * Math.PI) / 180)
/** Places are kept in whole millimetres. */
const ROUNDING_MM = 1

const TEXT = {
  twoWalls: 'Нужны две стены привязки.',
  straightOnly: 'Привязать вырез можно только к прямой стене.',
  sameWall: 'Выберите две разные стены.',
  badDistance: 'Отступ от стены — число не меньше нуля.',
  parallel: 'Эти стены параллельны — выберите две стены под углом друг к другу.',
}

interface StraightWall {
  start: ContourVertex
  lengthMm: number
  along: Direction
  /** Points into the room. */
  normal: Direction
}

export function cutoutAnchorWalls(vertices: unknown): number[] {
  if (!Array.isArray(vertices)) return []
  return [...vertices.keys()].filter((edgeIndex) => straightWall(vertices, edgeIndex))
}

export function cutoutWallDistanceMm(
  vertices: readonly ContourVertex[],
  cutout: Cutout,
  edgeIndex: number,
): number | null {
  const wall = straightWall(vertices, edgeIndex)
  return wall && offsetFromWallMm(wall, cutout)
}

/** Throws a Russian sentence when the two offsets fix no place. */
export function cutoutCenterFromWalls(
  vertices: readonly ContourVertex[],
  cutout: CutoutForm,
  anchors: readonly CutoutAnchor[],
): Point {
  const [first, second] = Array.isArray(anchors) ? anchors : []
  if (!first || !second || anchors.length !== 2) throw new Error(TEXT.twoWalls)
  const firstWall = straightWall(vertices, first.edgeIndex)
  const secondWall = straightWall(vertices, second.edgeIndex)
  if (!firstWall || !secondWall) throw new Error(TEXT.straightOnly)
  if (first.edgeIndex === second.edgeIndex) throw new Error(TEXT.sameWall)
  if (![first, second].every((anchor) => isOffset(anchor.distanceMm)))
    throw new Error(TEXT.badDistance)
  if (areParallel(firstWall, secondWall)) throw new Error(TEXT.parallel)

  const determinant = cross(firstWall.normal, secondWall.normal)
  const firstReach = centreReachMm(firstWall, cutout, first.distanceMm)
  const secondReach = centreReachMm(secondWall, cutout, second.distanceMm)
  const x = firstReach * secondWall.normal.y - firstWall.normal.y * secondReach
  const y = firstWall.normal.x * secondReach - firstReach * secondWall.normal.x
  return { xMm: Math.round(x / determinant), yMm: Math.round(y / determinant) }
}

/**
 * The walls that tell where the hole is: two that cross, or one where none does. First come those that it was placed
 * from, then the nearest ones that it stands before, then the nearest others.
 */
export function cutoutAnchorDistances(
  vertices: readonly ContourVertex[],
  cutout: Cutout,
): CutoutAnchor[] {
  const own = cutout.anchorEdgeIds ?? []
  const walls = vertices.flatMap((_start, edgeIndex) => {
    const wall = straightWall(vertices, edgeIndex)
    if (!wall) return []
    const offsetMm = offsetFromWallMm(wall, cutout)
    // The line of a wall runs on past an inner corner: nobody can measure to a hole on its other side.
    if (offsetMm < -ROUNDING_MM) return []
    const asideMm = pastEndMm(wall, cutout)
    const place = own.indexOf(wall.start.id)
    const rank = place < 0 ? own.length + Math.sign(asideMm) : place
    return [
      { ...wall, edgeIndex, distanceMm: offsetMm, rank, awayMm: Math.hypot(offsetMm, asideMm) },
    ]
  })
  walls.sort((one, other) => one.rank - other.rank || one.awayMm - other.awayMm)
  const [first] = walls
  const second = walls.find((wall) => first && !areParallel(first, wall))
  return [first, second].flatMap((wall) =>
    wall ? [{ edgeIndex: wall.edgeIndex, distanceMm: wall.distanceMm }] : [],
  )
}

function straightWall(vertices: readonly ContourVertex[], edgeIndex: number): StraightWall | null {
  const start = vertices[edgeIndex]
  if (!start || hasArc(start)) return null
  const end = vertexAt(vertices, edgeIndex + 1)
  const lengthMm = distanceMm(start, end)
  if (!(lengthMm > 0)) return null
  const along = direction(start, end)
  const orientation = contourOrientation(vertices)
  return { start, lengthMm, along, normal: { x: -along.y * orientation, y: along.x * orientation } }
}

function offsetFromWallMm({ start, normal }: StraightWall, cutout: Cutout): number {
  const centreMm = (cutout.xMm - start.xMm) * normal.x + (cutout.yMm - start.yMm) * normal.y
  return centreMm - cutoutSupportMm(cutout, normal)
}

/** How far the middle of the hole lies beside the wall; 0: the hole stands before it. */
function pastEndMm({ start, lengthMm, along }: StraightWall, cutout: Cutout): number {
  const alongMm = (cutout.xMm - start.xMm) * along.x + (cutout.yMm - start.yMm) * along.y
  return Math.max(0, -alongMm, alongMm - lengthMm)
}

/** How far along the wall's normal the centre must lie for the asked offset. */
function centreReachMm(wall: StraightWall, cutout: CutoutForm, offsetMm: number): number {
  const { start, normal } = wall
  const wallMm = normal.x * start.xMm + normal.y * start.yMm
  return wallMm + offsetMm + cutoutSupportMm(cutout, normal)
}

/** How far the hole reaches from its centre in that direction. */
function cutoutSupportMm(cutout: CutoutForm, toward: Direction): number {
  const { width, height } = cutoutAxes(cutout)
  const alongWidth = (cutout.widthMm / 2) * (toward.x * width.x + toward.y * width.y)
  const alongHeight = (cutout.heightMm / 2) * (toward.x * height.x + toward.y * height.y)
  return cutout.shape === 'rect'
    ? Math.abs(alongWidth) + Math.abs(alongHeight)
    : Math.hypot(alongWidth, alongHeight)
}

function isOffset(value: unknown): boolean {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0
}

const areParallel = (one: StraightWall, other: StraightWall) =>
  Math.abs(cross(one.normal, other.normal)) < PARALLEL_SIN

function cross(one: Direction, other: Direction): number {
  return one.x * other.y - one.y * other.x
}
