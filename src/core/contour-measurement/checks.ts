// What both solvers share: turns read off the sketch, figures of a solved shape, and the checks
// that compare a solved shape with every typed number.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { measurementSummary, validateContour } from '../measurement-plan/index.ts'
import {
  angleAtVertexDeg,
  edgeKey,
  edgeKeyIds,
  isRightAngleConfirmed,
  sketchEdgePairs,
  withNeighbours,
} from './record.ts'
import type {
  ContourMeasurement,
  MeasurementEvaluation,
  SolvedContour,
  SolvedPoint,
} from './types.ts'

/** A typed length may be this far off the solved one: a tape is read to the centimetre. */
export const LENGTH_TOLERANCE_MM = 25

/** On a wall of 500 mm, about the shortest, 3° shift the end by about `LENGTH_TOLERANCE_MM`. */
const RIGHT_ANGLE_TOLERANCE_DEG = 3

/** Below this sine, about 8.6°, a drawn corner is too straight to tell left from right. */
const CLEAR_TURN_SINE = 0.15

const TEXT = {
  edge: (key: string) =>
    `Сторона ${key} не сходится с остальными размерами. Проверьте её или диагонали рядом с ней.`,
  diagonal: (key: string) =>
    `Диагональ ${key} не сходится с остальными размерами. Проверьте её или стороны.`,
  angle: (pointId: string, degrees: number) =>
    `Подтверждённый прямой угол в точке ${pointId} не сходится с остальными размерами ` +
    `(получилось ${degrees}°, а не 90°). Проверьте стороны/диагонали рядом с ней ` +
    'или снимите подтверждение прямого угла.',
}

export type Turn = 1 | -1

type Place = Pick<SketchPoint, 'x' | 'y'>

function turnSign([previous, vertex, next]: [Place, Place, Place], clearSine: number): Turn | null {
  const ux = vertex.x - previous.x
  const uy = vertex.y - previous.y
  const wx = next.x - vertex.x
  const wy = next.y - vertex.y
  const lengthU = Math.hypot(ux, uy)
  const lengthW = Math.hypot(wx, wy)
  if (!(lengthU >= 1e-9 && lengthW >= 1e-9)) return null
  const sine = (ux * wy - uy * wx) / (lengthU * lengthW)
  if (!(Math.abs(sine) >= clearSine)) return null
  return sine > 0 ? 1 : -1
}

export function turnSigns(points: readonly Place[], clearSine = CLEAR_TURN_SINE): (Turn | null)[] {
  return points.map((_, index) => turnSign(withNeighbours(points, index), clearSine))
}

export function normaliseAngleDeg(degrees: number): number {
  return ((degrees % 360) + 360) % 360
}

/** Rounds halves up, and answers a plain 0 where `Math.round` answers a negative one. */
export function roundWhole(value: number): number {
  return Math.round(value) + 0
}

export function solvedFigures(
  points: SolvedPoint[],
): Pick<SolvedContour, 'areaMm2' | 'perimeterMm' | 'areaM2Display' | 'perimeterMDisplay'> {
  const { areaMm2, perimeterMm, areaM2Display, perimeterMDisplay } = measurementSummary(points)
  return { areaMm2, perimeterMm, areaM2Display, perimeterMDisplay }
}

/** Numbers that agree may still give a shape that is no room, such as one that crosses itself. */
export function findContourFault(points: SolvedPoint[]): MeasurementEvaluation | null {
  const check = validateContour(points)
  return check.ok ? null : { status: 'invalid', message: check.error, code: check.code }
}

export function checkMeasuredEdges(
  solved: readonly SolvedPoint[],
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  toleranceMm = LENGTH_TOLERANCE_MM,
): MeasurementEvaluation | null {
  const distanceMm = distanceBetween(solved)
  for (const ids of sketchEdgePairs(points, true)) {
    const key = edgeKey(...ids)
    const typed = record.edges[key]
    if (!typed || Math.abs(distanceMm(...ids) - typed.lengthMm) <= toleranceMm) continue
    return lengthConflict('edge', key, ids)
  }
  return null
}

export function checkMeasuredDiagonals(
  solved: readonly SolvedPoint[],
  record: ContourMeasurement,
  toleranceMm = LENGTH_TOLERANCE_MM,
): MeasurementEvaluation | null {
  const distanceMm = distanceBetween(solved)
  for (const [key, typed] of Object.entries(record.diagonals ?? {})) {
    const ids = edgeKeyIds(key)
    if (Math.abs(distanceMm(...ids) - typed.lengthMm) <= toleranceMm) continue
    return lengthConflict('diagonal', key, ids)
  }
  return null
}

/** Tests every confirmed vertex, also those that the solver did not need to place the points. */
export function checkConfirmedRightAngles(
  solved: readonly SolvedPoint[],
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation | null {
  const byId = new Map(solved.map((point) => [point.id, point]))
  for (const [index, { id }] of points.entries()) {
    if (!isRightAngleConfirmed(record, id)) continue
    const [previous, vertex, next] = withNeighbours(points, index).map((point) =>
      byId.get(point.id),
    )
    if (!previous || !vertex || !next) continue
    const angleDeg = angleAtVertexDeg(previous, vertex, next)
    if (angleDeg === null || Math.abs(angleDeg - 90) <= RIGHT_ANGLE_TOLERANCE_DEG) continue
    return {
      status: 'conflict',
      conflictKind: 'angle',
      conflictPointId: id,
      message: TEXT.angle(id, Math.round(angleDeg)),
    }
  }
  return null
}

/** The distance to a point that was not solved is NaN, which is within no tolerance. */
function distanceBetween(solved: readonly SolvedPoint[]) {
  const byId = new Map(solved.map((point) => [point.id, point]))
  return (idA: string, idB: string) => {
    const a = byId.get(idA)
    const b = byId.get(idB)
    return a && b ? Math.hypot(a.xMm - b.xMm, a.yMm - b.yMm) : Number.NaN
  }
}

function lengthConflict(
  kind: 'edge' | 'diagonal',
  key: string,
  ids: [string, string],
): MeasurementEvaluation {
  return {
    status: 'conflict',
    conflictKind: kind,
    conflictEdgeIds: ids,
    message: TEXT[kind](key),
  }
}
