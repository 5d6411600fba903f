// What is written on a plan on paper, and where each text stands as long as it covers nothing there.

import { arcInteriorPoints } from '../measurement-plan/contour.ts'
import { vertexLabel } from '../measurement-plan/index.ts'
import type { ContourEdge, ContourVertex, Point } from '../measurement-plan/types.ts'
import type { SchemeDiagonal } from '../room-diagonals.ts'
import { between, boundsOf, type Line } from './cover.ts'
import type { PlanText } from './places.ts'

export const ARC_SIGN = '⌒'
/** Chords in place of an arc: so many that none lies visibly beside it. */
const ARC_PARTS = 24
/** Turns from a corner's best place for its letter to the others that it may take. */
const LETTER_TURNS = [0, 0.25, -0.25, 0.5, -0.5, 0.75, -0.75].map((part) => part * Math.PI)
/** Where on its diagonal a length stands: in the middles of two that cross nobody knew whose is which. */
const ALONG_DIAGONAL = 0.35
export const HALF_DIGIT = 0.36

export type LengthText = (mm: number) => string

/** A part of the ceiling that hangs higher or lower than the rest. */
export interface PlanLevel {
  height: string
  boundary: readonly Point[]
  /** Where one sees its edge: not at a wall. */
  steps: readonly Line[]
}

/** Each letter stands where the two walls of its corner leave the most room, or beside that place. */
export const cornerLetters = (vertices: readonly Point[], size: number): PlanText[] =>
  vertices.map((corner, index) => {
    const before = directionTo(corner, vertices.at(index - 1))
    const after = directionTo(corner, vertices[(index + 1) % vertices.length])
    // In the middle of a straight wall both directions cancel out: the tiny addition decides.
    const away = Math.atan2(
      -before.y - after.y - 1e-6 * after.x,
      -before.x - after.x + 1e-6 * after.y,
    )
    const usual = LETTER_TURNS.map((turn) => ({
      xMm: corner.xMm + size * Math.cos(away + turn),
      yMm: corner.yMm + size * Math.sin(away + turn),
    }))
    return { of: 'corner', text: vertexLabel(index), beside: [corner], usual }
  })

function directionTo(from: Point, to: Point = from): { x: number; y: number } {
  const [x, y] = [to.xMm - from.xMm, to.yMm - from.yMm]
  const length = Math.hypot(x, y) || 1
  return { x: x / length, y: y / length }
}

/** A number may stand on any side of its hole: pipes come in pairs, and it would cover the other one. */
export const holeNumbers = (
  outlines: readonly (readonly Point[])[],
  size: number,
  gap: number,
): PlanText[] =>
  outlines.map((beside, index) => {
    const { middle, halfWidth, halfHeight } = boundsOf(beside)
    const aside = halfWidth + gap + HALF_DIGIT * size
    const above = halfHeight + gap + HALF_DIGIT * size
    const usual = [
      { xMm: middle.xMm, yMm: middle.yMm - above },
      { xMm: middle.xMm, yMm: middle.yMm + above },
      { xMm: middle.xMm - aside, yMm: middle.yMm },
      { xMm: middle.xMm + aside, yMm: middle.yMm },
    ]
    return { of: 'cutout', text: String(index + 1), beside, usual }
  })

/** Each height stands within its level: in the middle, or halfway from there to a corner. */
export const levelHeights = (levels: readonly PlanLevel[]): PlanText[] =>
  levels.map(({ height, boundary }) => {
    const { middle } = boundsOf(boundary)
    const usual = [middle, ...boundary.map((corner) => between(middle, corner, 0.5))]
    return { of: 'level', text: height, beside: [middle], usual }
  })

/** `beyond`: how far outside an arc its length stands. */
export function wallLength(
  { from, to, arc, lengthMm }: ContourEdge,
  lenText: LengthText,
  beyond: number,
): PlanText {
  if (!arc) {
    const usual = [between(from, to, 0.5)]
    return { of: 'wall', text: lenText(lengthMm), line: [from, to], usual }
  }
  const { midpoint, normal } = arc
  const usual = {
    xMm: midpoint.xMm + normal.x * beyond,
    yMm: midpoint.yMm + normal.y * beyond,
  }
  const points = arcInteriorPoints(arc, arc.thetaRad / ARC_PARTS)
  const line = [from, ...points, to]
  return { of: 'arc', text: `${ARC_SIGN} ${lenText(lengthMm)}`, line, usual: [usual] }
}

export function diagonalLength(
  { a, b, lengthMm }: SchemeDiagonal,
  vertices: readonly ContourVertex[],
  lenText: LengthText,
): PlanText[] {
  const [from, to] = [vertices[a], vertices[b]]
  if (!from || !to) return []
  const usual = [between(from, to, ALONG_DIAGONAL)]
  return [{ of: 'diagonal', text: lenText(lengthMm), line: [from, to], usual }]
}
