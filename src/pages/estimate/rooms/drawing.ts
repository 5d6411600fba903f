// Between a room and the editor in which its contour is drawn with a finger. The drawing is always
// kept; only a confirmed, closed and solved one becomes the contour that the client pays for.

import { createMeasurement, evaluateMeasurement } from '../../../core/contour-measurement/index.ts'
import type { ContourMeasurement } from '../../../core/contour-measurement/types.ts'
import { createSketch } from '../../../core/contour-sketch/index.ts'
import type { ContourSketch } from '../../../core/contour-sketch/types.ts'
import { carrySeamOver } from '../../../core/estimate-model/index.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { isLegacyLetterRename } from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { openContourEditor } from '../../../widgets/contour-editor/index.ts'
import { roomById } from '../facts.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { afterGeometryChange, renderSketchStatus } from './geometry.ts'
import type { RoomDom } from './room-dom.ts'
import { revalidateMeasurement } from './rooms.ts'

export interface Drawing {
  sketch: ContourSketch
  measurement: ContourMeasurement
}

/** `onCancel` runs when the editor is left without saving. */
export function openRoomSketchEditor(
  room: EstimateRoom,
  record: RoomDom,
  onCancel: () => void,
): void {
  openContourEditor({
    title: `Черновой чертёж — ${room.name || 'помещение'}`,
    initialSketch: room.contourSketch ?? createSketch(),
    initialMeasurement: room.contourMeasurement ?? createMeasurement(),
    onCancel,
    onSave: (drawing: Drawing) => takeDrawing(room, record, drawing),
  })
}

/** An autosave may have replaced the room and its card while the editor was open. */
function takeDrawing(openedRoom: EstimateRoom, openedRecord: RoomDom, drawing: Drawing) {
  const room = roomById(openedRoom.id) ?? openedRoom
  const record = state.roomDom.get(room.id) ?? openedRecord
  room.contourSketch = drawing.sketch
  room.contourMeasurement = drawing.measurement
  const vertices = solvedContour(drawing)
  if (vertices) {
    const { production, measurement } = room
    room.production = carrySeamOver(production, measurement.vertices, vertices, {
      isLegacyLetterRename,
    })
    Object.assign(room.measurement, { vertices, mode: 'contour' })
    room.activeMeasurementSource = 'sketch'
    revalidateMeasurement(room)
  }
  renderSketchStatus(record, room)
  if (vertices) afterGeometryChange(room)
  else operations.scheduleSave()
}

/** The corners of a drawing that may be billed, or null. */
export function solvedContour({ sketch, measurement }: Drawing): ContourVertex[] | null {
  if (measurement.confirmed !== true || sketch.closed !== true) return null
  const { status, solved } = evaluateMeasurement(sketch.points, sketch.closed, measurement)
  if (status !== 'solved' || !solved) return null
  return solved.points.map(({ id, xMm, yMm }) => ({ id, xMm, yMm }))
}

/** Whether the room's confirmed drawing gives just the contour that the room has. */
export function isContourOfDrawing(room: EstimateRoom): boolean {
  const { contourSketch: sketch, contourMeasurement, measurement } = room
  const drawn =
    sketch && contourMeasurement && solvedContour({ sketch, measurement: contourMeasurement })
  const { vertices } = measurement
  return (
    drawn?.length === vertices.length &&
    drawn.every(({ id, xMm, yMm }, index) => {
      const corner = vertices[index]
      return corner?.id === id && corner.xMm === xMm && corner.yMm === yMm && !corner.arc
    })
  )
}
