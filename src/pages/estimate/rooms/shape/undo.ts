// Takes back the last change of a room's shape, whichever form of the card made it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { vertexIndexById } from '../../../../core/measurement-plan/index.ts'
import { actionButton } from '../../../../widgets/parts.ts'
import { type ContourSnapshot, state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import { announceShape } from '../scheme.ts'
import { changedProduction } from '../settings.ts'
import { refreshAfterContour, writeSizeFields } from './changed-shape.ts'
import { bringThingsBack, takeUndo } from './contour-history.ts'
import { askToCheckPlaces } from './places-to-check.ts'
import { clearRefusal } from './refusals.ts'
import { isContourOfDrawing, isSameDrawing } from './solved-drawing.ts'
import { revalidateMeasurement } from './verdicts.ts'

const TEXT = {
  undo: 'Отменить последнее изменение контура',
  nothingToUndo: 'Нет изменений контура для отмены.',
}

/** For the forms that change the shape; `undo` is undoContourAction with the form's room. */
export function createUndoButton(undo: () => void) {
  const button = actionButton(TEXT.undo, 'text-button')
  button.addEventListener('click', undo)
  return button
}

export function undoContourAction(room: EstimateRoom): void {
  const snapshot = takeUndo(room)
  if (!snapshot) {
    setSaveStatus(TEXT.nothingToUndo)
    return
  }
  const isToCheck = bringBack(room, snapshot)
  revalidateMeasurement(room)
  clearRefusal()
  // The size fields would else keep what was typed for the contour that is gone.
  const dom = state.roomDom.get(room.id)
  if (dom) writeSizeFields(dom, room)
  refreshAfterContour(room)
  if (isToCheck) askToCheckPlaces()
  else if (dom) announceShape(room)
}

/** True: somebody has to look at the holes. */
function bringBack(room: EstimateRoom, snapshot: ContourSnapshot): boolean {
  const { vertices, isUnmeasured, seamEdgeId, drawings } = snapshot
  const isToCheck = bringThingsBack(room, snapshot)
  if (drawings) bringDrawingBack(room, drawings)
  const { measurement, contourMeasurement, production } = room
  const isWallBack = vertexIndexById(measurement.vertices, seamEdgeId) < 0
  Object.assign(measurement, { vertices, mode: isUnmeasured ? 'rectangle' : 'contour' })
  const seamEdgeIndex = vertexIndexById(vertices, seamEdgeId)
  if (isWallBack && seamEdgeIndex >= 0 && !production?.seamEdgeId)
    room.production = changedProduction(room, 'seamEdgeIndex', seamEdgeIndex)

  // The 3 × 3 m of a new room would be billed, had the undo confirmed them.
  room.dimensionsConfirmed = !isUnmeasured
  // The service bills a confirmed drawing, whatever contour it is sent along with.
  if (isUnmeasured && contourMeasurement?.confirmed)
    room.contourMeasurement = { ...contourMeasurement, confirmed: false }
  room.activeMeasurementSource = isUnmeasured || isContourOfDrawing(room) ? 'sketch' : 'legacy'
  return isToCheck
}

/**
 * A length that was taken back would else come again with the next one that is corrected. A drawing made anew stays:
 * it is more than a correction, and nothing could bring it back.
 */
function bringDrawingBack(
  room: EstimateRoom,
  { before, after }: NonNullable<ContourSnapshot['drawings']>,
) {
  const { contourSketch: sketch, contourMeasurement: measurement } = room
  const isUntouched = sketch && measurement && isSameDrawing({ sketch, measurement }, after)
  const ids = new Set(after.sketch.points.map(({ id }) => id))
  const isCorrected = before.sketch.points.some(({ id }) => ids.has(id))
  if (!isUntouched || !isCorrected || !before.measurement.confirmed) return
  room.contourSketch = before.sketch
  room.contourMeasurement = before.measurement
}
