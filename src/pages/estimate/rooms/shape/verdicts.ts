// Judges a room: whether its contour, its cut-outs and what stands in it fit together, and what they
// measure. Runs after every change of a shape and whenever a document is opened.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { evaluateMeasurementGeometry } from '../../../../core/measurement-plan/index.ts'
import { validateRoomFeatures } from '../../../../core/room-spec/index.ts'
import { hasRoomFeatures } from '../../facts.ts'

const TEXT = {
  featuresUnchecked: 'Не удалось проверить уровни потолка, проёмы и препятствия.',
}

/** Judges the ceiling levels, openings and obstacles anew; they themselves are never touched. */
export function refreshFeaturesValidation(room: EstimateRoom): void {
  if (!hasRoomFeatures(room)) {
    delete room.featuresValidation
    return
  }
  try {
    const { status, error } = validateRoomFeatures(room)
    room.featuresValidation = { status, error: error ?? null }
  } catch (failure) {
    console.error(failure)
    room.featuresValidation = { status: 'invalid', error: TEXT.featuresUnchecked }
  }
}

/** Brings a room's verdicts and figures in line with its contour and its cut-outs. */
export function revalidateMeasurement(room: EstimateRoom): void {
  refreshFeaturesValidation(room)
  const { measurement } = room
  if (measurement.cutouts?.length === 0) delete measurement.cutouts
  delete measurement.cutoutsStatus
  delete measurement.cutoutsError
  const { vertices, cutouts } = measurement
  Object.assign(measurement, evaluateMeasurementGeometry(vertices, cutouts))
}
