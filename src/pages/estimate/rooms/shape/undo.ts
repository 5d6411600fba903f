// Takes back the last change of a room's shape, whichever form of the card made it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { withdrawQuestion } from '../../../../widgets/notices.ts'
import { actionButton } from '../../../../widgets/parts.ts'
import { sizeOf } from '../../numbers/places.ts'
import { takeUnread } from '../../numbers/typed.ts'
import { type ContourSnapshot, state } from '../../state.ts'
import { setSaveStatus } from '../../status-lines.ts'
import { announceShape } from '../scheme.ts'
import { refreshAfterContour, writeSizeFields } from './changed-shape.ts'
import { bringThingsBack, takeUndo } from './contour-history.ts'
import { askToCheckPlaces } from './places-to-check.ts'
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
  // The size fields would else keep what was typed for the contour that is gone.
  const dom = state.roomDom.get(room.id)
  if (dom) writeSizeFields(dom, room)
  refreshAfterContour(room)
  const { fault } = snapshot
  // The field that was left for this button has yet to vouch for its number.
  if (dom && fault)
    setTimeout(() => {
      const { name, value } = sizeOf(room, fault.field)
      takeUnread([[name, { text: dom[fault.field].value, value, reason: fault.reason }]])
      refreshAfterContour(room)
    })
  if (isToCheck) {
    askToCheckPlaces(room)
    return
  }
  withdrawQuestion()
  if (dom) announceShape(room)
}

/** True: somebody has to look at the holes. */
function bringBack(room: EstimateRoom, snapshot: ContourSnapshot): boolean {
  const { before, isUnmeasured, isDraft, drawings } = snapshot
  const { vertices } = before.measurement
  const isToCheck = bringThingsBack(room, snapshot)
  const isDrawingBack = drawings !== undefined && bringDrawingBack(room, drawings)
  Object.assign(room.measurement, { vertices, mode: isUnmeasured ? 'rectangle' : 'contour' })

  const isDrawn = isContourOfDrawing(room)
  if (isUnmeasured || (drawings && !isDrawingBack && !isDrawn)) withdrawDrawing(room)
  room.activeMeasurementSource = isUnmeasured || isDrawn ? 'sketch' : 'legacy'
  // The 3 × 3 m of a new room would be billed, had the undo confirmed them.
  room.dimensionsConfirmed = !isUnmeasured && (!isDraft || isDrawn)
  return isToCheck
}

/** The room no longer has the drawing's contour: "Готово" asks again, and the service can't bill the drawing. */
function withdrawDrawing(room: EstimateRoom) {
  const { contourMeasurement } = room
  if (contourMeasurement?.confirmed)
    room.contourMeasurement = { ...contourMeasurement, confirmed: false }
}

/**
 * A length that was taken back would else come again with the next one that is corrected. A drawing in which more was
 * measured since stays: nothing could bring that back.
 */
function bringDrawingBack(
  room: EstimateRoom,
  { before, after }: NonNullable<ContourSnapshot['drawings']>,
): boolean {
  const { contourSketch: sketch, contourMeasurement: measurement } = room
  const isUntouched = sketch && measurement && isSameDrawing({ sketch, measurement }, after)
  const known = measuredIn(before)
  const isOnlyCorrected = Object.keys(measuredIn(after)).every((key) => key in known)
  if (!isUntouched || !isOnlyCorrected || !before.measurement.confirmed) return false
  room.contourSketch = before.sketch
  room.contourMeasurement = before.measurement
  return true
}

const measuredIn = ({ measurement: { edges, diagonals } }: Drawing) => ({ ...edges, ...diagonals })
