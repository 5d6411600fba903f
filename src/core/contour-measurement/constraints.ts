// Every typed number as one equation of the fit: how far a shape misses it, and which way its points
// would have to move.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { roundWhole, type Turn, turnSigns } from './checks.ts'
import {
  angleAtVertexDeg,
  edgeKey,
  edgeKeyIds,
  isRightAngleConfirmed,
  sketchEdgePairs,
  withNeighbours,
} from './record.ts'
import type { ContourMeasurement, SolvedPoint } from './types.ts'

/** Corrections of a length from here on are shown to the measurer; less is the tape's own error. */
export const FIT_REPORT_MM = 5

/**
 * A right angle outweighs a length. On long walls the fit would otherwise turn a wall by 0.3° unseen
 * rather than correct a length by centimetres, and it is the angle that the measurer vouched for.
 */
const RIGHT_ANGLE_STIFFNESS = 5

export interface XY {
  x: number
  y: number
}

interface LengthConstraint {
  kind: 'edge' | 'diagonal'
  key: string
  ids: [string, string]
  /** Places of the two points in the sketch. */
  i: number
  j: number
  lengthMm: number
}

interface RightAngleConstraint {
  kind: 'angle'
  key: string
  ids: [string]
  /** Places of the previous point, the vertex and the next point. */
  p: number
  v: number
  q: number
  /** Which way the drawing turns here, or null where it does not show it. */
  turn: Turn | null
}

export type FitConstraint = LengthConstraint | RightAngleConstraint

/** Sides in walk order, then diagonals as they were typed, then right angles in walk order. */
export function collectFitConstraints(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): FitConstraint[] {
  const placeOf = new Map(points.map((point, index) => [point.id, index]))
  const lengths = (
    kind: LengthConstraint['kind'],
    ids: [string, string],
    key: string,
    lengthMm: number | undefined,
  ): FitConstraint[] => {
    const i = placeOf.get(ids[0])
    const j = placeOf.get(ids[1])
    if (lengthMm === undefined || i === undefined || j === undefined) return []
    return [{ kind, key, ids, i, j, lengthMm }]
  }
  const sides = sketchEdgePairs(points, true).flatMap((ids) => {
    const key = edgeKey(...ids)
    return lengths('edge', ids, key, record.edges[key]?.lengthMm)
  })
  const diagonals = Object.entries(record.diagonals ?? {}).flatMap(([key, { lengthMm }]) =>
    lengths('diagonal', edgeKeyIds(key), key, lengthMm),
  )
  const places = points.map((_, index) => index)
  const turns = turnSigns(points)
  const angles = points.flatMap(({ id }, index): FitConstraint[] => {
    if (!isRightAngleConfirmed(record, id)) return []
    const [p, v, q] = withNeighbours(places, index)
    return [{ kind: 'angle', key: id, ids: [id], p, v, q, turn: turns[index] ?? null }]
  })
  return [...sides, ...diagonals, ...angles]
}

/** Places of the points that a constraint ties together, in the order of their derivatives. */
export function constrainedPoints(constraint: FitConstraint): number[] {
  return constraint.kind === 'angle'
    ? [constraint.p, constraint.v, constraint.q]
    : [constraint.i, constraint.j]
}

/** Room for the derivatives of one constraint: x and y of up to three points. */
export const DERIVATIVES_PER_CONSTRAINT = 6

/**
 * How far the shape misses each constraint, in millimetres. `coordinates` holds x0, y0, x1, y1, …
 * Given room in `derivatives`, fills in how each miss changes with its points.
 */
export function fitResiduals(
  coordinates: ArrayLike<number>,
  constraints: readonly FitConstraint[],
  derivatives?: Float64Array,
): Float64Array {
  const residuals = new Float64Array(constraints.length)
  for (let index = 0; index < constraints.length; index++) {
    const constraint = constraints[index] as FitConstraint
    const slot = index * DERIVATIVES_PER_CONSTRAINT
    residuals[index] =
      constraint.kind === 'angle'
        ? rightAngleResidual(coordinates, constraint, derivatives, slot)
        : lengthResidual(coordinates, constraint, derivatives, slot)
  }
  return residuals
}

export function toXY({ xMm, yMm }: SolvedPoint): XY {
  return { x: xMm, y: yMm }
}

export function toSolvedPoints(
  points: readonly SketchPoint[],
  spots: readonly XY[],
): SolvedPoint[] {
  return points.map(({ id }, index) => {
    const { x, y } = spots[index] as XY
    return { id, xMm: roundWhole(x), yMm: roundWhole(y) }
  })
}

export function flatCoordinates(points: readonly XY[]): Float64Array {
  return Float64Array.from(points.flatMap(({ x, y }) => [x, y]))
}

/** A right angle measures 90° to either side: only the turn tells a wall that was folded over. */
export function isTurnedAsDrawn(points: readonly XY[], constraint: FitConstraint): boolean {
  if (constraint.kind !== 'angle' || constraint.turn === null) return true
  const { p, v, q, turn } = constraint
  const [previous, vertex, next] = [points[p], points[v], points[q]] as [XY, XY, XY]
  const cross =
    (vertex.x - previous.x) * (next.y - vertex.y) - (vertex.y - previous.y) * (next.x - vertex.x)
  return cross * turn > 0
}

export function constraintAngleDeg(
  points: readonly XY[],
  { p, v, q }: RightAngleConstraint,
): number | null {
  const [previous, vertex, next] = [p, v, q].map((place) => {
    const { x, y } = points[place] as XY
    return { xMm: x, yMm: y }
  })
  return previous && vertex && next ? angleAtVertexDeg(previous, vertex, next) : null
}

// The two functions below run hundreds of thousands of times while a measurer types. Hence plain
// square roots (Math.hypot is many times slower) and results written into given arrays.

function lengthResidual(
  coordinates: ArrayLike<number>,
  { i, j, lengthMm }: LengthConstraint,
  derivatives: Float64Array | undefined,
  slot: number,
): number {
  const dx = at(coordinates, 2 * i) - at(coordinates, 2 * j)
  const dy = at(coordinates, 2 * i + 1) - at(coordinates, 2 * j + 1)
  const distanceMm = Math.sqrt(dx * dx + dy * dy) || 1e-9
  if (derivatives) {
    derivatives[slot] = dx / distanceMm
    derivatives[slot + 1] = dy / distanceMm
    derivatives[slot + 2] = -dx / distanceMm
    derivatives[slot + 3] = -dy / distanceMm
  }
  return distanceMm - lengthMm
}

/** About the sideways shift of a wall's end that the angle's error causes, times the stiffness. */
function rightAngleResidual(
  coordinates: ArrayLike<number>,
  { p, v, q }: RightAngleConstraint,
  derivatives: Float64Array | undefined,
  slot: number,
): number {
  const ux = at(coordinates, 2 * p) - at(coordinates, 2 * v)
  const uy = at(coordinates, 2 * p + 1) - at(coordinates, 2 * v + 1)
  const wx = at(coordinates, 2 * q) - at(coordinates, 2 * v)
  const wy = at(coordinates, 2 * q + 1) - at(coordinates, 2 * v + 1)
  const lengthU = Math.sqrt(ux * ux + uy * uy) || 1e-9
  const lengthW = Math.sqrt(wx * wx + wy * wy) || 1e-9
  const product = lengthU * lengthW
  const cosine = (ux * wx + uy * wy) / product
  const weight = ((lengthU + lengthW) / 2) * RIGHT_ANGLE_STIFFNESS
  if (derivatives) {
    // The weight counts as constant: near a right angle its own change adds almost nothing.
    const previousX = weight * (wx / product - (cosine * ux) / (lengthU * lengthU))
    const previousY = weight * (wy / product - (cosine * uy) / (lengthU * lengthU))
    const nextX = weight * (ux / product - (cosine * wx) / (lengthW * lengthW))
    const nextY = weight * (uy / product - (cosine * wy) / (lengthW * lengthW))
    derivatives[slot] = previousX
    derivatives[slot + 1] = previousY
    derivatives[slot + 2] = -previousX - nextX
    derivatives[slot + 3] = -previousY - nextY
    derivatives[slot + 4] = nextX
    derivatives[slot + 5] = nextY
  }
  return cosine * weight
}

function at(list: ArrayLike<number>, index: number): number {
  return list[index] as number
}
