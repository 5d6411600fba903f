// Brings every control, the summary bar and the status line in line with the editor's record.

import type { MeasurementEvaluation } from '../../core/contour-measurement/types.ts'
import {
  canRedo,
  canUndo,
  lastSegmentAngleDeg,
  pointLabel,
} from '../../core/contour-sketch/index.ts'
import { measurementSummary, UNIT_FACTS } from '../../core/measurement-plan/index.ts'
import { el } from '../dom.ts'
import { getLengthUnit, lengthUnitHint } from '../length-unit.ts'
import { markInvalid, setText } from '../parts.ts'
import { RETRY_WITHOUT_SNAP } from './edits.ts'
import type { Layout } from './layout.ts'
import { needsDiagonal } from './messages.ts'
import {
  activeSide,
  diagonalLabel,
  diagonalPointPairs,
  diagonalValue,
  measureEdgeCount,
  syncDiagonalInput,
} from './sides.ts'
import {
  type EditorState,
  presentMeasurement,
  presentSketch,
  type Shape,
  shownMeasurement,
} from './state.ts'
import { decimalComma, describeStatus, formatErrorPercent, largestErrorPercent } from './status.ts'

const TEXT = {
  closeFirst: 'Сначала замкните контур',
  snap: { on: 'Прямые углы: вкл', off: 'Прямые углы: выкл' },
  // The letter is that of the last point placed, where the next segment will start.
  nextCorner: (letter: string) =>
    `Следующий тап зафиксирует угол в точке ${letter} под 90°. Если тут угол НЕ 90° (например, ` +
    'обход ниши) — сначала выключите «Прямые углы».',
  anyCorner:
    'Если в этом углу НЕ 90° (например, обход ниши) — сначала выключите «Прямые углы», иначе тап ' +
    'всё равно снаппится к прямому углу.',
  side: (letters: string, number: number, count: number) =>
    `Сторона ${letters} · ${number} из ${count}`,
  sideLength: (letters: string) => `Длина стороны ${letters}`,
  confirm: { plain: 'Подтвердить замер', adjusted: 'Принять поправки и подтвердить' },
  diagonals: (count: number) =>
    count > 0 ? `Диагонали · введено ${count}` : 'Диагонали (нужны, только если формы не хватает)',
  unit: (name: string) => `Единицы: ${name}`,
  nextUnit: { cm: 'Переключить на метры', m: 'Переключить на сантиметры' },
}

/**
 * Runs from the state to the page, but also writes back to the state: the shown angle, the chosen
 * diagonal and the mark that diagonals were offered. The order matters at the end, because
 * nextStep reads the `hidden` flags that the calls before it have just set.
 */
export function refreshControls(layout: Layout, state: EditorState, shape: Shape) {
  refreshModes(layout, state)
  refreshDrawing(layout, state)
  refreshSelection(layout, state)
  layout.measureRow.hidden = state.mode !== 'measure'
  // In the other modes these controls keep their old content, which nobody sees as their row is
  // hidden. They are brought up to date on the first refresh after measuring begins.
  if (state.mode === 'measure') {
    refreshSidePanel(layout, state)
    refreshDiagonals(layout, state)
    offerDiagonals(layout, state, shape)
    refreshConfirmation(layout, state, shape)
    refreshUnit(layout)
  }
  layout.undo.disabled = !canUndo(state.history)
  layout.redo.disabled = !canRedo(state.history)
  updateSummaryBar(layout, shape.evaluation)
  setText(layout.status, describeStatus(state, shape))
  refreshRefusals(layout, state)
  markNextStep(layout, nextStep(layout, state, shape))
}

/** Only the step that is left to take stands out. */
function markNextStep({ overlay }: Layout, next: HTMLElement) {
  const former = overlay.querySelector('.is-next')
  // An unchanged step leaves the classes alone; on the first call there is no former one to clear.
  if (former === next) return
  former?.classList.remove('is-next')
  next.classList.add('is-next')
}

function nextStep(layout: Layout, state: EditorState, { evaluation }: Shape): HTMLElement {
  const { sketch, measurement } = state.history.present
  const { mode, previewSketch, previewDiagonalKey, previewMeasurement } = state
  // The first match wins, so the order of the checks is the order of urgency. A visible offer to
  // retry or to insert a point goes before everything else, then comes closing the contour, then
  // whatever is half typed, and after that confirming and saving.
  const offered = [layout.statusAction, layout.insertPoint].find(({ hidden }) => !hidden)
  if (offered) return offered
  if (!sketch.closed)
    return previewSketch && !layout.angleRow.hidden ? layout.applyAngle : layout.close
  // Checked before previewMeasurement, so that a diagonal being typed leads to its own button even
  // when both are set.
  if (previewDiagonalKey) return layout.saveDiagonal
  if (previewMeasurement) return layout.next
  if (measurement.confirmed) return layout.save
  if (mode !== 'measure') return layout.measureMode
  if (evaluation?.solved) return layout.confirm
  // Reached while the room is unsolved: a missing diagonal is asked for if the evaluation needs
  // one, otherwise the next side. Without an evaluation it is the next side too.
  return evaluation && needsDiagonal(evaluation, { sketch, measurement })
    ? layout.saveDiagonal
    : layout.next
}

function refreshModes({ drawMode, editMode, measureMode }: Layout, { mode, history }: EditorState) {
  const { sketch } = history.present
  for (const [chip, itsMode] of [
    [drawMode, 'draw'],
    [editMode, 'edit'],
    [measureMode, 'measure'],
  ] as const) {
    chip.classList.toggle('is-active', mode === itsMode)
    chip.ariaPressed = String(mode === itsMode)
  }
  // Sides can be measured on a closed contour alone, so the chip is disabled until then and its
  // title tells why.
  measureMode.disabled = !sketch.closed
  measureMode.title = sketch.closed ? '' : TEXT.closeFirst
}

function refreshDrawing(layout: Layout, state: EditorState) {
  const { points, closed } = presentSketch(state)
  const { snapEnabled } = state
  const isDrawing = state.mode === 'draw'
  layout.actionRow.hidden = state.mode === 'measure'
  layout.firstSteps.hidden = !isDrawing || points.length > 0
  layout.snap.hidden = !isDrawing
  layout.snap.classList.toggle('is-active', snapEnabled)
  layout.snap.ariaPressed = String(snapEnabled)
  setText(layout.snap, snapEnabled ? TEXT.snap.on : TEXT.snap.off)
  layout.snapHint.hidden = !isDrawing || !snapEnabled
  // A right angle can be settled at the last point once a segment leads to it, so from two points
  // on the hint names that point. With three points placed it is the one at index 2.
  const settlesCorner = points.length >= 2 && !closed
  setText(
    layout.snapHint,
    settlesCorner ? TEXT.nextCorner(pointLabel(points.length - 1)) : TEXT.anyCorner,
  )
  layout.close.hidden = !isDrawing || closed
  // A contour of right angles needs at least four corners, any other three. With three points the
  // button is therefore disabled while snapping is on and enabled once it is off.
  layout.close.disabled = points.length < (snapEnabled ? 4 : 3)
  layout.reopen.hidden = !isDrawing || !closed
  const canRetry = state.lastCloseFailureCode === RETRY_WITHOUT_SNAP
  // The offer stands while the last attempt to close failed with this very code and snapping is
  // still on; turning it off, closing or leaving the drawing mode takes the offer away.
  layout.statusAction.hidden = !isDrawing || closed || !snapEnabled || !canRetry
  // Three points make two segments, the least that has an angle between them. With snapping on
  // there is no angle to type.
  layout.angleRow.hidden = !isDrawing || closed || snapEnabled || points.length < 3
  // Has to follow the line above, since refreshAngle looks at whether the row is hidden.
  refreshAngle(layout, state)
}

function refreshAngle({ angleRow, angleInput }: Layout, state: EditorState) {
  // A typed angle must not be overwritten by the drawn one, so nothing happens while the field has
  // the focus or a preview of the typed angle is shown.
  if (angleRow.hidden || state.previewSketch || document.activeElement === angleInput) return
  const degrees = lastSegmentAngleDeg(presentSketch(state))
  // Rounded to a tenth of a degree: 87.46 becomes 874.6, then 875, then 87.5. With null the former
  // text stays.
  if (degrees !== null) state.typed.angle = decimalComma(Math.round(degrees * 10) / 10)
}

function refreshSelection({ deletePoint, insertPoint, editHint }: Layout, state: EditorState) {
  const isEditing = state.mode === 'edit'
  deletePoint.hidden = !isEditing || state.selectedPointId === null
  insertPoint.hidden = !isEditing || state.selectedEdgeSelection === null
  // Reads the two flags set just above, so it must stay last: the hint shows while editing with
  // neither a point nor an edge selected.
  editHint.hidden = !isEditing || !deletePoint.hidden || !insertPoint.hidden
}

function refreshSidePanel({ sidePanel, sideLabel, sideInput }: Layout, state: EditorState) {
  const side = activeSide(state)
  const count = measureEdgeCount(presentSketch(state))
  sidePanel.hidden = !side
  // The index counts from zero, the label from one. Without an active side the text is emptied and
  // the panel hidden.
  setText(sideLabel, side ? TEXT.side(side.label, state.measureActiveEdgeIndex + 1, count) : '')
  sideInput.ariaLabel = TEXT.sideLength(side?.label ?? '')
}

function refreshDiagonals(layout: Layout, state: EditorState) {
  const { diagonalPanel, diagonalSelect, diagonalSummary, diagonalInput } = layout
  const pairs = diagonalPointPairs(presentSketch(state))
  // The pairs follow from the number of corners, so a list of the same length still holds.
  const isListed = pairs.length === diagonalSelect.options.length
  if (!isListed) {
    diagonalSelect.replaceChildren(
      ...pairs.map((pair) =>
        el('option', { value: diagonalValue(pair), textContent: diagonalLabel(pair) }),
      ),
    )
    // New options discard the earlier selection and the browser picks the first, so the state
    // takes over what the list now shows.
    state.diagonalChoice = diagonalSelect.value
  }
  const isTyping = document.activeElement === diagonalInput || state.previewDiagonalKey !== null
  // Syncing is held back while a diagonal is being typed or previewed, to leave the number alone.
  // A rebuilt list syncs regardless, because the choice itself has changed.
  if (!isListed || !isTyping) syncDiagonalInput(state)
  diagonalPanel.hidden = pairs.length === 0
  const typed = Object.keys(shownMeasurement(state).diagonals ?? {})
  setText(diagonalSummary, TEXT.diagonals(typed.length))
}

/** The status line asks for a diagonal: their list opens, but only once the last length is typed to its end. */
function offerDiagonals({ diagonalPanel }: Layout, state: EditorState, { evaluation }: Shape) {
  const room = { sketch: presentSketch(state), measurement: presentMeasurement(state) }
  // The list is opened by itself once; after that the flag leaves it as the user sets it, even if
  // a diagonal is still needed.
  if (state.hasSeenDiagonals || state.previewMeasurement) return
  if (!evaluation || !needsDiagonal(evaluation, room)) return
  state.hasSeenDiagonals = true
  diagonalPanel.open = true
}

function refreshConfirmation({ confirm }: Layout, state: EditorState, { evaluation }: Shape) {
  const { confirmed } = shownMeasurement(state)
  const solved = evaluation?.solved
  // Nothing can be confirmed while a typed value is just a preview, nor a second time once
  // confirmed.
  confirm.hidden = !solved || confirmed || state.previewMeasurement !== null
  // When solving had to adjust lengths, the button says that confirming accepts those corrections.
  setText(confirm, solved?.adjustments?.length ? TEXT.confirm.adjusted : TEXT.confirm.plain)
}

function refreshUnit({ unitToggle, unitHint, sideInput, diagonalInput }: Layout) {
  // The title is looked up by the current unit but names the other one: under `cm` it offers
  // metres.
  const unit = getLengthUnit()
  const { name } = UNIT_FACTS[unit]
  setText(unitToggle, TEXT.unit(name))
  unitToggle.title = TEXT.nextUnit[unit]
  setText(unitHint, lengthUnitHint(unit))
  sideInput.placeholder = `длина, ${name}`
  diagonalInput.placeholder = `диагональ, ${name}`
}

/** Hidden until the room is solved: a guess must not look like a figure. */
function updateSummaryBar(layout: Layout, evaluation: MeasurementEvaluation | null) {
  const solved = evaluation?.solved
  layout.summary.hidden = !solved
  // The old figures stay in the hidden bar and are replaced when it shows again.
  if (!solved) return
  const { areaM2Display, perimeterMDisplay, cornerCount } = measurementSummary(solved.points)
  const errorPercent = largestErrorPercent(solved.adjustments)
  const { area, perimeter, corners, error } = layout.summaryValues
  setText(area, `${decimalComma(areaM2Display)} м²`)
  setText(perimeter, `${decimalComma(perimeterMDisplay)} м`)
  setText(corners, String(cornerCount))
  setText(error, formatErrorPercent(errorPercent))
  // Strictly above one percent: an error of exactly 1 gives no warning, 1.2 does.
  layout.errorItem.classList.toggle('is-warning', errorPercent > 1)
}

/** A refused value says what is wrong beside its own field, where the eye is. */
function refreshRefusals(layout: Layout, { refusedField, statusMessage }: EditorState) {
  for (const [field, input, error] of [
    ['side', layout.sideInput, layout.sideError],
    ['diagonal', layout.diagonalInput, layout.diagonalError],
    ['angle', layout.angleInput, layout.angleError],
  ] as const) {
    // All three fields are visited on each refresh, so when the refusal moves or ends, the former
    // field loses its mark and text.
    const isRefused = refusedField === field
    markInvalid(input, isRefused)
    setText(error, isRefused ? statusMessage : '')
  }
}
