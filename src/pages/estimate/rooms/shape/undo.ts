// Takes back the last change of a room's shape, whichever form of the card made it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { vertexIndexById } from '../../../../core/measurement-plan/index.ts'
import { namesBefore } from '../../../../core/new-contour/corner-names.ts'
import { actionButton } from '../../../../widgets/parts.ts'
import { type ContourSnapshot, state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import { announceShape } from '../scheme.ts'
import { changedProduction } from '../settings.ts'
import { refreshAfterContour, writeSizeFields } from './changed-shape.ts'
import { moveAlong, takeNames, takeUndo } from './contour-history.ts'
import { clearRefusal } from './refusals.ts'
import { leaveSizeField } from './size-entry.ts'
import { isContourOfDrawing } from './solved-drawing.ts'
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
  leaveSizeField() // A finger presses before the field that it leaves has been heard of.
  const snapshot = takeUndo(room)
  if (!snapshot) {
    setSaveStatus(TEXT.nothingToUndo)
    return
  }
  bringBack(room, snapshot)
  revalidateMeasurement(room)
  clearRefusal()
  // The size fields would else keep what was typed for the contour that is gone.
  const dom = state.roomDom.get(room.id)
  if (dom) writeSizeFields(dom, room)
  refreshAfterContour(room)
  if (dom) announceShape(room)
}

function bringBack(
  room: EstimateRoom,
  { vertices, isUnmeasured, seamEdgeId, laterNames }: ContourSnapshot,
) {
  if (laterNames) takeNames(room, namesBefore(laterNames))
  const { measurement, contourMeasurement, production } = room
  const isWallBack = vertexIndexById(measurement.vertices, seamEdgeId) < 0
  moveAlong(room, vertices)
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
}
