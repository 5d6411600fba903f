// Takes back the last change of a room's shape, whichever form of the card made it.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { setSaveStatus } from '../elements.ts'
import { state } from '../state.ts'
import { takeUndo } from './contour-history.ts'
import { refreshAfterContour, writeRectangleFields } from './geometry.ts'
import { clearRefusal } from './parts.ts'
import { revalidateMeasurement } from './rooms.ts'

const NOTHING_TO_UNDO = 'Нет изменений контура для отмены.'

export function undoContourAction(room: EstimateRoom): void {
  const snapshot = takeUndo(room)
  if (!snapshot) {
    setSaveStatus(NOTHING_TO_UNDO)
    return
  }
  const { vertices, unmeasured } = snapshot
  Object.assign(room.measurement, { vertices, mode: unmeasured ? 'rectangle' : 'contour' })
  // The 3 × 3 m of a new room would be billed, had the undo confirmed them.
  room.dimensionsConfirmed = !unmeasured
  room.activeMeasurementSource = unmeasured
    ? (unmeasured.activeMeasurementSource ?? 'sketch')
    : 'legacy'
  revalidateMeasurement(room)
  clearRefusal()
  // Length and width would else keep what was typed for the contour that is gone.
  const dom = state.roomDom.get(room.id)
  if (dom) writeRectangleFields(dom, room)
  refreshAfterContour(room)
}
