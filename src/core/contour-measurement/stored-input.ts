// Reads what a phone may have stored damaged, so that the solvers meet only what could be typed or
// drawn. Sound input passes as it is.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { fieldsOf } from '../unknown-values.ts'
import type { ContourMeasurement, MeasuredLength } from './types.ts'

/** No points at all when one of them cannot be read: a shape with a lost corner is another room. */
export function readablePoints(points: unknown): readonly SketchPoint[] {
  return Array.isArray(points) && points.every(isSketchPoint) ? points : []
}

/** Leaves out lengths and angles that cannot be used; those sides then count as not measured. */
export function readableMeasurement(record: unknown): ContourMeasurement {
  const stored = fieldsOf(record)
  return {
    edges: keepUsable(stored.edges, isMeasuredLength),
    angles: keepUsable(stored.angles, isConfirmedAngle),
    diagonals: keepUsable(stored.diagonals, isMeasuredLength),
    confirmed: stored.confirmed === true,
  }
}

function keepUsable<T>(map: unknown, isUsable: (entry: unknown) => entry is T): Record<string, T> {
  const usable = Object.entries(fieldsOf(map)).filter((entry): entry is [string, T] =>
    isUsable(entry[1]),
  )
  return Object.fromEntries(usable)
}

function isSketchPoint(value: unknown): value is SketchPoint {
  const { id, x, y } = fieldsOf(value)
  return typeof id === 'string' && Number.isFinite(x) && Number.isFinite(y)
}

function isMeasuredLength(value: unknown): value is MeasuredLength {
  const { lengthMm } = fieldsOf(value)
  return typeof lengthMm === 'number' && Number.isFinite(lengthMm) && lengthMm > 0
}

function isConfirmedAngle(value: unknown): value is ContourMeasurement['angles'][string] {
  const { rightAngle, confirmed } = fieldsOf(value)
  return rightAngle === true && confirmed === true
}
