// Between a room and the editor in which its contour is drawn with a finger. The drawing is always
// kept; only a confirmed, closed and solved one becomes the contour that the client pays for.

import { createMeasurement } from '../../../../core/contour-measurement/index.ts'
import type { SolvedContour } from '../../../../core/contour-measurement/types.ts'
import { createSketch } from '../../../../core/contour-sketch/index.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  isLegacyLetterRename,
  measurementSummary,
  vertexIndexById,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { namesIn } from '../../../../core/new-contour/corner-names.ts'
import { hasOtherDistances } from '../../../../core/new-contour/hole-distances.ts'
import { openContourEditor } from '../../../../widgets/contour-editor/index.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'
import { showNotice } from '../../../../widgets/notices.ts'
import { hasStartSizes, roomById } from '../../facts.ts'
import { fixed2 } from '../../numbers/lengths.ts'
import { operations } from '../../operations.ts'
import { type OpenDrawing, state } from '../../state.ts'
import type { RoomDom } from '../room-dom.ts'
import { afterGeometryChange, refreshAfterContour } from './changed-shape.ts'
import { moveAlong, nameCorners, pushUndo } from './contour-history.ts'
import { askToCheckPlaces } from './places-to-check.ts'
import { isSameDrawing, solveDrawing, solvedContour, toVertex } from './solved-drawing.ts'
import { formerNames } from './typed-rectangle.ts'
import { revalidateMeasurement } from './verdicts.ts'

const TEXT = {
  askToTake: (areaM2: number) =>
    `Размеры рассчитаны, но замер не подтверждён. Взять его в смету? Площадь — ${fixed2(areaM2)} м².`,
  askForArea: (drawnM2: number, billedM2: number) =>
    `По чертежу площадь — ${fixed2(drawnM2)} м², а в смете стоит ${fixed2(billedM2)} м². Взять в смету площадь по чертежу?`,
  formerStays: 'По чертежу форма не рассчитана: в смете остаётся прежний замер.',
}

let openEditor: ReturnType<typeof openContourEditor> | undefined

/** What is drawn belongs to a room of the open estimate, which nothing else may replace meanwhile. */
export const isDrawing = () => openEditor !== undefined

/** Another document has taken the editor: what was drawn has its copy, and no room any more. */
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
  operations.keepOpenDrawing()
}

/**
 * "Готово": `opened` is the drawing as the editor began with it. An autosave may have replaced the room
 * meanwhile.
 */
export function takeDrawing(openedRoom: EstimateRoom, opened: Drawing, drawing: Drawing) {
  const room = roomById(openedRoom.id) ?? openedRoom
  const solved = solveDrawing(drawing)
  const isTaken = solved !== null && isWanted(room, opened, drawing, solved)
  // Lengths may be missing again since it was confirmed, and the service refuses such a document.
  const confirmed = isTaken || (drawing.measurement.confirmed === true && solved !== null)
  const kept = { ...drawing, measurement: { ...drawing.measurement, confirmed } }
  room.contourSketch = kept.sketch
  room.contourMeasurement = kept.measurement
  if (isTaken) takeContour(room, { before: opened, after: kept }, solved.points.map(toVertex))
  if (isTaken) afterGeometryChange(room)
  else refreshAfterContour(room)
  // Whoever has just corrected a length believes that the price has followed.
  const isCorrected = !hasStartSizes(room) && !isSameDrawing(opened, drawing)
  if (solved === null && isCorrected) showNotice(TEXT.formerStays)
}

function isWanted(room: EstimateRoom, opened: Drawing, drawing: Drawing, solved: SolvedContour) {
  const { confirmed } = drawing.measurement
  if (confirmed && !isSameDrawing(opened, drawing)) return true
  if (confirmed && room.dimensionsConfirmed !== false) return isOtherAreaWanted(room, solved)
  return confirm(TEXT.askToTake(solved.areaM2Display))
}

/**
 * The same drawing may give another area than the one it gave an earlier version, or sizes typed later have
 * taken its place. A contour that has only got a niche or an arc since stays.
 */
function isOtherAreaWanted(room: EstimateRoom, { points, areaM2Display: drawnM2 }: SolvedContour) {
  const { vertices } = room.measurement
  const { areaM2Display: billedM2 } = measurementSummary(vertices)
  const isOther =
    room.activeMeasurementSource === 'sketch' ? drawnM2 !== billedM2 : isReplaced(points, vertices)
  return isOther && confirm(TEXT.askForArea(drawnM2, billedM2))
}

/** No corner of the drawing is left. The same contour typed in numbers only has other names. */
const isReplaced = (drawn: readonly ContourVertex[], present: readonly ContourVertex[]) =>
  !drawn.some(({ id }) => vertexIndexById(present, id) >= 0) &&
  !isLegacyLetterRename(present, drawn)

function takeContour(
  room: EstimateRoom,
  drawings: { before: Drawing; after: Drawing },
  vertices: ContourVertex[],
) {
  const { measurement } = room
  pushUndo(room)
  const names = drawnNames(measurement.vertices, drawings.before, vertices)
  if (names) nameCorners(room, names)
  const before = { ...measurement }
  const isKnownRoom = moveAlong(room, vertices, drawings)
  Object.assign(measurement, { vertices, mode: 'contour' })
  if (!isKnownRoom || hasOtherDistances(before, measurement)) askToCheckPlaces()
  room.activeMeasurementSource = 'sketch'
  revalidateMeasurement(room)
}

/** What the drawing calls the corners of a contour that was typed in numbers. */
function drawnNames(typed: readonly ContourVertex[], opened: Drawing, drawn: ContourVertex[]) {
  if (isLegacyLetterRename(typed, drawn)) return namesIn(drawn, typed)
  const before = solvedContour(opened)
  return before && formerNames(before, typed)
}
