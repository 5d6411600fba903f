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

const TEXT = {
  twoWalls: 'Нужны две стены привязки.',
  straightOnly: 'Привязать вырез можно только к прямой стене.',
  sameWall: 'Выберите две разные стены.',
  badDistance: 'Отступ от стены — число не меньше нуля.',
  parallel: 'Эти стены параллельны — выберите две стены под углом друг к другу.',
}

interface StraightWall {
  start: ContourVertex
  along: Direction
  /** Points into the room. */
  normal: Direction
}

export function cutoutAnchorWalls(vertices: unknown): number[] {
  if (!Array.isArray(vertices)) return []
  return [...vertices.keys()].filter((edgeIndex) => straightWall(vertices, edgeIndex))
}

export function wallDirectionDeg(vertices: readonly ContourVertex[], edgeIndex: number): number {
  const wall = straightWall(vertices, edgeIndex)
  if (!wall) return 0
  const degrees = (Math.atan2(wall.along.y, wall.along.x) * 180) / Math.PI
  return Math.round(degrees * 100) / 100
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
  const determinant = cross(firstWall.normal, secondWall.normal)
  if (Math.abs(determinant) < PARALLEL_SIN) throw new Error(TEXT.parallel)

  const firstReach = centreReachMm(firstWall, cutout, first.distanceMm)
  const secondReach = centreReachMm(secondWall, cutout, second.distanceMm)
  const x = firstReach * secondWall.normal.y - firstWall.normal.y * secondReach
  const y = firstWall.normal.x * secondReach - firstReach * secondWall.normal.x
  return { xMm: Math.round(x / determinant), yMm: Math.round(y / determinant) }
}

/**
 * Those that it stands before. Behind an inner corner the line of a wall runs on through the room, but
 * nobody can measure from there, and a hole may lie on its other side.
 */
export const wallsAroundCutout = (vertices: readonly ContourVertex[], cutout: Cutout): number[] =>
  cutoutAnchorWalls(vertices).filter((index) => {
    const wall = straightWall(vertices, index)
    if (!wall) return false
    const { start, along } = wall
    const alongMm = (cutout.xMm - start.xMm) * along.x + (cutout.yMm - start.yMm) * along.y
    const isBefore = alongMm >= 0 && alongMm <= distanceMm(start, vertexAt(vertices, index + 1))
    return isBefore && offsetFromWallMm(wall, cutout) > -1 // Places are rounded to millimetres.
  })

/** The one or two of the given walls from which the hole's place is shown, saved ones first. */
export function cutoutAnchorDistances(
  vertices: readonly ContourVertex[],
  cutout: Cutout,
  edgeIndexes = cutoutAnchorWalls(vertices),
): CutoutAnchor[] {
  const walls = edgeIndexes.flatMap((edgeIndex) => {
    const wall = straightWall(vertices, edgeIndex)
    return wall ? [{ ...wall, edgeIndex, distanceMm: offsetFromWallMm(wall, cutout) }] : []
  })
  const saved = (cutout.anchorEdgeIds ?? []).flatMap(
    (id) => walls.find((wall) => wall.start.id === id) ?? [],
  )
  const taken = [...new Set(saved)]
  const nearestFirst = walls
    .filter((wall) => !taken.includes(wall))
    .sort((one, other) => Math.abs(one.distanceMm) - Math.abs(other.distanceMm))
  for (const wall of nearestFirst) {
    const isAcross = taken.every(
      ({ normal }) => Math.abs(cross(normal, wall.normal)) >= PARALLEL_SIN,
    )
    if (taken.length < 2 && isAcross) taken.push(wall)
  }
  return taken.slice(0, 2).map(({ edgeIndex, distanceMm }) => ({ edgeIndex, distanceMm }))
}

function straightWall(vertices: readonly ContourVertex[], edgeIndex: number): StraightWall | null {
  const start = vertices[edgeIndex]
  if (!start || hasArc(start)) return null
  const end = vertexAt(vertices, edgeIndex + 1)
  if (!(distanceMm(start, end) > 0)) return null
  const along = direction(start, end)
  const orientation = contourOrientation(vertices)
  return { start, along, normal: { x: -along.y * orientation, y: along.x * orientation } }
}

function offsetFromWallMm({ start, normal }: StraightWall, cutout: Cutout): number {
  const centreMm = (cutout.xMm - start.xMm) * normal.x + (cutout.yMm - start.yMm) * normal.y
  return centreMm - cutoutSupportMm(cutout, normal)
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

function cross(one: Direction, other: Direction): number {
  return one.x * other.y - one.y * other.x
}
