// Between a room and the editor in which its contour is drawn with a finger. The drawing is always
// kept; only a confirmed, closed and solved one becomes the contour that the client pays for.

import { createMeasurement } from '../../../../core/contour-measurement/index.ts'
import { createSketch } from '../../../../core/contour-sketch/index.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { isLegacyLetterRename } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { namesIn, namesInDrawing } from '../../../../core/new-contour/corner-names.ts'
import { openContourEditor } from '../../../../widgets/contour-editor/index.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { showNotice } from '../../../../widgets/notices.ts'
import { edited } from '../../edits.ts'
import { hasStartSizes, roomById } from '../../facts.ts'
import { type OpenDrawing, state } from '../../state.ts'
import type { RoomDom } from '../room-dom.ts'
import { afterGeometryChange, refreshAfterContour } from './changed-shape.ts'
import { giveContour, nameCorners, pushUndo } from './contour-history.ts'
import { judgeDrawing } from './finished-drawing.ts'
import { checkPlaces, leaveOtherPlaces } from './places-to-check.ts'
import {
  isSameContour,
  isSameDrawing,
  solveDrawing,
  solvedContour,
  toVertex,
} from './solved-drawing.ts'
import { formerNames } from './typed-rectangle.ts'
import { revalidateMeasurement } from './verdicts.ts'

const TEXT = {
  formerStays: 'По чертежу форма не рассчитана: в смете остаётся прежний замер.',
}

let openEditor: ReturnType<typeof openContourEditor> | undefined

/** While somebody draws, nothing may replace the open estimate: the drawing belongs to one of its rooms. */
export const isDrawing = () => openEditor !== undefined

/** For an estimate that gives way to another: its safety copy holds the drawing, whose room is gone from the page. */
export const closeDrawing = () => openEditor?.close()

/**
 * `onCancel` runs when the editor is left without saving, with the card as it is by then: a save or
 * another length unit may have built it anew.
 */
export function openRoomSketchEditor(
  room: EstimateRoom,
  record: RoomDom,
  onCancel: (present: RoomDom) => void,
): void {
  leaveOtherPlaces(room)
  const opened: Drawing = {
    sketch: room.contourSketch ?? createSketch(),
    measurement: room.contourMeasurement ?? createMeasurement(),
  }
  openEditor = openContourEditor({
    title: `Черновой чертёж — ${room.name || 'помещение'}`,
    initialSketch: opened.sketch,
    initialMeasurement: opened.measurement,
    onChange: (drawing: Drawing) => keepDrawing({ roomId: room.id, ...drawing }),
    onCancel: () => {
      openEditor = undefined
      keepDrawing(null)
      onCancel(state.roomDom.get(room.id) ?? record)
    },
    onSave: (drawing: Drawing) => {
      openEditor = undefined
      state.openDrawing = null
      takeDrawing(room, opened, drawing)
    },
  })
}

/** The app may be ended in the middle of a drawing: the safety copy holds each step of it. */
function keepDrawing(drawing: OpenDrawing | null) {
  state.openDrawing = drawing
  edited('aside')
}

/**
 * "Готово": `opened` is the drawing as the editor began with it. An autosave may have replaced the room
 * meanwhile.
 */
export function takeDrawing(openedRoom: EstimateRoom, opened: Drawing, drawing: Drawing) {
  const room = roomById(openedRoom.id) ?? openedRoom
  const solved = solveDrawing(drawing)
  const verdict = solved && judgeDrawing(room, { opened, drawing, solved })
  // A drawing that was confirmed may lack lengths by now, and the service refuses a document with such a one.
  const confirmed = verdict === 'taken' || verdict === 'left'
  const kept = { ...drawing, measurement: { ...drawing.measurement, confirmed } }
  room.contourSketch = kept.sketch
  room.contourMeasurement = kept.measurement
  if (solved && verdict === 'taken') {
    takeContour(room, { before: opened, after: kept }, solved.points.map(toVertex))
    afterGeometryChange(room)
  } else {
    // Who refuses a drawing keeps the sizes that the room has: the next "Готово" asks again, even if it is confirmed.
    if (verdict === 'refused' && drawing.measurement.confirmed && !hasStartSizes(room))
      room.activeMeasurementSource = 'legacy'
    refreshAfterContour(room)
  }
  // Whoever has just corrected a length believes that the price has followed.
  const isCorrected = !hasStartSizes(room) && !isSameDrawing(opened, drawing)
  if (solved === null && isCorrected) showNotice(TEXT.formerStays)
}

function takeContour(
  room: EstimateRoom,
  drawings: { before: Drawing; after: Drawing },
  vertices: ContourVertex[],
) {
  pushUndo(room)
  const names = drawnNames(room.measurement.vertices, drawings.before, vertices)
  if (names) nameCorners(room, names)
  giveContour(room, vertices, 'contour', { drawings })
  checkPlaces(room)
  room.activeMeasurementSource = 'sketch'
  revalidateMeasurement(room)
}

/** What the drawing calls the corners of a contour that was typed in numbers. */
function drawnNames(typed: readonly ContourVertex[], opened: Drawing, drawn: ContourVertex[]) {
  const redrawn = namesInDrawing(drawn, typed)
  if (redrawn) return redrawn
  if (isLegacyLetterRename(typed, drawn) || isSameContour(typed, drawn))
    return namesIn(drawn, typed)
  // A rectangle that is drawn for the first time is the typed one, measured again.
  return formerNames(solvedContour(opened) ?? drawn, typed)
}
