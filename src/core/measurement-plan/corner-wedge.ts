// One corner between two straight walls: its angle, and where its walls lead.

import {
  contourOrientation,
  crossProduct,
  type Direction,
  direction,
  distanceMm,
  hasArc,
  isFiniteInt,
  MIN_VERTICES,
  vertexAt,
} from './contour.ts'
import type { ContourVertex } from './types.ts'

/** Below it a vertex is a point on a wall, at which no corner can be worked. */
const COLLINEAR_SIN = Math.sin(Math.PI / 180)

const TEXT = {
  cornerOutside: 'Угол вне контура.',
  noCorners: 'У этого контура нет углов.',
  arcAtCorner: 'К этому углу примыкает дуга — выберите угол между двумя прямыми стенами.',
  zeroWall: 'У угла стена нулевой длины — проверьте контур.',
  notACorner: 'Эта точка стоит посреди прямой стены — это не угол.',
}

export interface CornerWedge {
  corner: ContourVertex
  prev: ContourVertex
  prevLen: number
  nextLen: number
  /** From the corner along its two walls. */
  dPrev: Direction
  dNext: Direction
  /** Between the two walls, at most half a turn. */
  angleRad: number
  /** False when the corner points into the room. */
  convex: boolean
}

/** Throws a Russian sentence when there is no such corner. */
export function cornerWedge(vertices: readonly ContourVertex[], cornerIndex: number): CornerWedge {
  const wedge = findCornerWedge(vertices, cornerIndex)
  if ('error' in wedge) throw new Error(wedge.error)
  return wedge
}

/** The room's inner angle: 90 at an ordinary corner, 270 at one that points into the room. */
export function cornerAngleDeg(
  vertices: readonly ContourVertex[],
  cornerIndex: number,
): number | null {
  const wedge = findCornerWedge(vertices, cornerIndex)
  if ('error' in wedge) return null
  const angleDeg = (wedge.angleRad * 180) / Math.PI
  return wedge.convex ? angleDeg : 360 - angleDeg
}

function findCornerWedge(
  vertices: readonly ContourVertex[],
  cornerIndex: number,
): CornerWedge | { error: string } {
  const corner = isFiniteInt(cornerIndex) ? vertices[cornerIndex] : undefined
  if (!corner) return { error: TEXT.cornerOutside }
  if (vertices.length < MIN_VERTICES) return { error: TEXT.noCorners }
  const prev = vertexAt(vertices, cornerIndex - 1)
  const next = vertexAt(vertices, cornerIndex + 1)
  if (hasArc(prev) || hasArc(corner)) return { error: TEXT.arcAtCorner }
  const prevLen = distanceMm(corner, prev)
  const nextLen = distanceMm(corner, next)
  if (prevLen === 0 || nextLen === 0) return { error: TEXT.zeroWall }
  const dPrev = direction(corner, prev)
  const dNext = direction(corner, next)
  const cross = dPrev.x * dNext.y - dPrev.y * dNext.x
  const dot = dPrev.x * dNext.x + dPrev.y * dNext.y
  if (Math.abs(cross) < COLLINEAR_SIN && dot < 0) return { error: TEXT.notACorner }
  const angleRad = Math.acos(Math.max(-1, Math.min(1, dot)))
  const convex = Math.sign(crossProduct(prev, corner, next)) === contourOrientation(vertices)
  return { corner, prev, prevLen, nextLen, dPrev, dNext, angleRad, convex }
}
