// Every change of the drawing or of its numbers, as one step that can be undone. The functions only
// change the editor's record; the redraw after the action shows what came of it.

import {
  confirmAllRightAngles,
  confirmMeasurement,
  invalidateEdgesAtPoint,
  syncMeasurementToSketch,
} from '../../core/contour-measurement/index.ts'
import type { ContourMeasurement } from '../../core/contour-measurement/types.ts'
import {
  addPoint,
  closeOrthogonalSketch,
  closeSketch,
  deletePoint,
  insertPointOnEdge,
  movePoint,
  type Position,
  pushHistory,
  redoHistory,
  reopenSketch,
  undoHistory,
} from '../../core/contour-sketch/index.ts'
import type { ContourSketch } from '../../core/contour-sketch/types.ts'
import { keepTrueAngles } from './kept-angles.ts'
import { activeSide, indexOfSide, sideWithOtherLength, syncMeasureInput } from './sides.ts'
import { type Drawing, type EditorState, presentMeasurement, presentSketch } from './state.ts'

const TEXT = {
  closed: 'Контур замкнут.',
  closedWithoutSnap: 'Прямые углы отключены. Контур замкнут.',
  snapped: 'Угол выровнен под 90° относительно предыдущей стороны.',
  reopened: 'Контур открыт для дорисовки.',
  deleted: 'Точка удалена.',
  inserted: 'Точка добавлена на сторону.',
  confirmed: 'Замер подтверждён.',
}

export const RETRY_WITHOUT_SNAP = 'retry-without-snap'

function commit(state: EditorState, next: Drawing, statusMessage = '') {
  state.lastCloseFailureCode = null
  // An undone corner's id comes back with the next one, which may stand at any angle.
  const ids = presentSketch(state).points.map(({ id }) => id)
  state.snappedPointIds = new Set(ids.filter((id) => state.snappedPointIds.has(id)))
  state.history = pushHistory(state.history, next)
  forgetPreviews(state)
  clearSelection(state)
  if (statusMessage) state.statusMessage = statusMessage
}

/** Numbers stay only with the sides, corners and diagonals that the new sketch still has. */
export function commitSketch(state: EditorState, sketch: ContourSketch, statusMessage = '') {
  const { points, closed } = sketch
  const measurement = syncMeasurementToSketch(presentMeasurement(state), points, closed)
  commit(state, { sketch, measurement: keepTrueAngles(state, points, measurement) }, statusMessage)
}

/** Lengths measured from the moved point belong to the old drawing, and so does its right angle. */
export function commitMove(
  state: EditorState,
  sketch: ContourSketch,
  pointId: string,
  statusMessage = '',
) {
  state.snappedPointIds.delete(pointId)
  const { points, closed } = sketch
  const measurement = invalidateEdgesAtPoint(presentMeasurement(state), points, closed, pointId)
  commit(state, { sketch, measurement: keepTrueAngles(state, points, measurement) }, statusMessage)
}

/**
 * What is kept in case the page ends now, without half-typed numbers: of a 305 the 30 would count as measured. A step
 * takes back the confirmation; undone to the beginning, the drawing is again the one that was opened.
 */
export function drawingSoFar({ history }: EditorState): Drawing {
  const { past, present } = history
  if (past.length === 0) return present
  return { ...present, measurement: { ...present.measurement, confirmed: false } }
}

/** Whether anything was drawn or typed since the editor was opened. */
export const isChanged = ({ history, previewSketch, previewMeasurement }: EditorState) =>
  history.past.length > 0 || previewSketch !== null || previewMeasurement !== null

export function commitMeasurement(
  state: EditorState,
  measurement: ContourMeasurement,
  statusMessage = '',
) {
  commit(state, { sketch: presentSketch(state), measurement }, statusMessage)
}

export function undo(state: EditorState) {
  travel(state, undoHistory(state.history), 0)
}

export function redo(state: EditorState) {
  travel(state, redoHistory(state.history), 1)
}

/** Undoing a single length leads to its side, redoing it to the next one: there the measurer types on. */
function travel(state: EditorState, history: EditorState['history'], sidesOn: number) {
  const former = state.history.present
  const active = activeSide(state)
  state.history = history
  forgetPreviews(state)
  clearSelection(state)
  const changed = sideWithOtherLength(state, former)
  // Corners that came or went have changed the order of the sides, not what was being typed.
  const same = indexOfSide(presentSketch(state), active?.key) ?? state.measureActiveEdgeIndex
  state.measureActiveEdgeIndex = changed === null ? same : changed + sidesOn
  // A number that is no longer kept must not linger in the field: the next tap would keep it again.
  syncMeasureInput(state)
  // Whoever draws goes on beside the last corner: fitted anew, the next one would lie outside the screen.
  if (presentSketch(state).closed) state.wantsFit = true
  else state.wantsSight = true
}

export function forgetPreviews(state: EditorState) {
  forgetTypedLength(state)
  state.previewSketch = null
}

export function forgetTypedLength(state: EditorState) {
  state.previewMeasurement = null
  state.previewDiagonalKey = null
}

export function clearSelection(state: EditorState) {
  state.selectedPointId = null
  state.selectedEdgeSelection = null
}

// --- Modes

export function startDrawing(state: EditorState) {
  state.mode = 'draw'
  forgetTypedLength(state)
  clearSelection(state)
  state.wantsFit = true
}

export function startEditing(state: EditorState) {
  state.mode = 'edit'
  forgetPreviews(state)
  state.wantsFit = true
}

export function toggleSnap(state: EditorState) {
  state.snapEnabled = !state.snapEnabled
  state.previewSketch = null
}

// --- The drawing

export function addPointAt(state: EditorState, at: Position) {
  const options = { snap: state.snapEnabled, perpendicularOnly: true }
  const answer = attempt(() => addPoint(presentSketch(state), at, options))
  if ('error' in answer) {
    state.statusMessage = answer.error
    return
  }
  const { sketch, snapped } = answer.value
  const newest = sketch.points.at(-1)
  commitSketch(state, sketch, snapped ? TEXT.snapped : '')
  if (snapped && newest) state.snappedPointIds.add(newest.id)
  // The next corner must land under the finger: the view stays as it is from here on.
  state.isFitted = false
}

export function closeContour(state: EditorState) {
  const close = state.snapEnabled ? closeOrthogonalSketch : closeSketch
  finishClosing(state, close(presentSketch(state)), TEXT.closed)
}

export function closeWithoutSnap(state: EditorState) {
  if (state.lastCloseFailureCode !== RETRY_WITHOUT_SNAP) return
  state.snapEnabled = false
  finishClosing(state, closeSketch(presentSketch(state)), TEXT.closedWithoutSnap)
}

function finishClosing(
  state: EditorState,
  answer: ReturnType<typeof closeSketch>,
  statusMessage: string,
) {
  if (!answer.ok) {
    state.lastCloseFailureCode = answer.code ?? null
    state.statusMessage = answer.error
    return
  }
  // Over the same corners as before, marks that somebody has removed stay removed.
  const former = state.history.past.findLast(({ sketch }) => sketch.closed)
  const { points } = answer.sketch
  if (JSON.stringify(former?.sketch.points) !== JSON.stringify(points))
    state.hasChosenAngles = false
  commitSketch(state, answer.sketch, statusMessage)
  state.wantsFit = true
}

export function reopenContour(state: EditorState) {
  commitSketch(state, reopenSketch(presentSketch(state)), TEXT.reopened)
}

export function deleteSelectedPoint(state: EditorState) {
  if (state.selectedPointId === null) return
  commitSketch(state, deletePoint(presentSketch(state), state.selectedPointId), TEXT.deleted)
}

export function insertAtSelection(state: EditorState) {
  const selection = state.selectedEdgeSelection
  if (!selection) return
  const { edgeIndex, point } = selection
  const answer = attempt(() => insertPointOnEdge(presentSketch(state), edgeIndex, point))
  if ('error' in answer) state.statusMessage = answer.error
  else commitSketch(state, answer.value, TEXT.inserted)
}

export function dropPoint(state: EditorState, pointId: string, at: Position) {
  commitMove(state, movePoint(presentSketch(state), pointId, at), pointId)
}

// --- The measurement

export function markAllAnglesRight(state: EditorState) {
  const { points } = presentSketch(state)
  commitMeasurement(state, confirmAllRightAngles(presentMeasurement(state), points))
  state.wantsFit = true
}

export function confirmResult(state: EditorState) {
  commitMeasurement(state, confirmMeasurement(presentMeasurement(state)), TEXT.confirmed)
}

export type Answer<Value> = { value: Value } | { error: string }

/** The drawing's rules refuse by throwing a sentence for the measurer. */
export function attempt<Value>(change: () => Value): Answer<Value> {
  try {
    return { value: change() }
  } catch (refusal) {
    return { error: (refusal as Error).message }
  }
}
