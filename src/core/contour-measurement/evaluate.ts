// The one way from a sketch and its typed numbers to a room's shape, or to what stands in its way.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { MAX_VERTICES } from '../measurement-plan/index.ts'
import { findContourFault } from './checks.ts'
import { evaluateMixedMeasurement } from './mixed.ts'
import { isRightAngleConfirmed } from './record.ts'
import { evaluateRightAngledMeasurement } from './right-angles.ts'
import { readableMeasurement, readablePoints } from './stored-input.ts'
import type { ContourMeasurement, MeasurementEvaluation } from './types.ts'

const TEXT = { open: 'Контур ещё не замкнут — сначала завершите набросок.' }

const EVALUATION_CACHE_SIZE = 64

// The editor asks at every redraw, and one answer may cost hundreds of fits.
const cache = new Map<string, MeasurementEvaluation>()

/** The same input gives the very same record: callers must not change it. */
export function evaluateMeasurement(
  points: readonly SketchPoint[],
  closed: boolean,
  record: ContourMeasurement,
): MeasurementEvaluation {
  const key = describeInput(points, closed, record)
  const known = cache.get(key)
  if (known) return known
  const evaluation = evaluateMeasurementUncached(points, closed, record)
  const [oldest] = cache.keys()
  if (cache.size >= EVALUATION_CACHE_SIZE && oldest !== undefined) cache.delete(oldest)
  cache.set(key, evaluation)
  return evaluation
}

export function evaluateMeasurementUncached(
  storedPoints: readonly SketchPoint[],
  closed: boolean,
  storedRecord: ContourMeasurement,
): MeasurementEvaluation {
  const points = readablePoints(storedPoints)
  if (!closed || points.length < 3) return { status: 'draft-open', message: TEXT.open }
  if (points.length > MAX_VERTICES) {
    // A room with too many corners is refused in the end anyway, but solving it first could take minutes.
    const fault = findContourFault(points.map(({ id }) => ({ id, xMm: 0, yMm: 0 })))
    if (fault) return fault
  }
  const record = readableMeasurement(storedRecord)
  return points.every(({ id }) => isRightAngleConfirmed(record, id))
    ? evaluateRightAngledMeasurement(points, record)
    : evaluateMixedMeasurement(points, record)
}

/** All that the answer depends on; whether the measurer confirmed the record is not part of it. */
function describeInput(
  points: readonly SketchPoint[],
  closed: boolean,
  record: ContourMeasurement | null,
): string {
  const places = readablePoints(points).map(({ id, x, y }) => [id, x, y])
  return JSON.stringify([
    places,
    Boolean(closed),
    record?.edges,
    record?.angles,
    record?.diagonals ?? {},
  ])
}
