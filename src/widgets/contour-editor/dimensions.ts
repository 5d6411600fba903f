// Typing the room's real sizes: side lengths one after another, diagonals, and the angle of the side
// drawn last. A number is kept as typed or refused with a reason; nothing is corrected in silence.

import {
  clearDiagonalLength,
  clearEdgeLength,
  presumeRightAnglesFromSketch,
  setDiagonalLength,
  setEdgeLength,
  setRightAngleConfirmed,
} from '../../core/contour-measurement/index.ts'
import type { ContourMeasurement } from '../../core/contour-measurement/types.ts'
import { setLastSegmentAngle } from '../../core/contour-sketch/index.ts'
import type { SketchPoint } from '../../core/contour-sketch/types.ts'
import { LENGTH_UNITS, metersToMm, parseLengthInput } from '../../core/measurement-plan/index.ts'
import type { LengthUnit } from '../../core/measurement-plan/types.ts'
import { getLengthUnit, lengthUnitHint, setLengthUnit } from '../length-unit.ts'
import {
  attempt,
  commitMeasurement,
  commitMove,
  forgetPreviews,
  forgetTypedLength,
  markAllAnglesRight,
  undo,
} from './edits.ts'
import {
  activeDiagonalParts,
  activeSide,
  firstUnmeasuredEdgeIndex,
  type Span,
  syncDiagonalInput,
  syncMeasureInput,
} from './sides.ts'
import { type EditorState, type Field, presentMeasurement, presentSketch } from './state.ts'

const TEXT = {
  noNumber: (hint: string) => `Не понял число. ${hint}`,
  noDiagonalNumber: (hint: string) => `Не понял число диагонали. ${hint}`,
  noAngle: 'Введите угол числом в градусах, например 90 или -15.',
  angleSet: (degrees: number) => `Угол стороны установлен: ${degrees}°.`,
  anglesPresumed:
    'Углы, нарисованные под 90°, отмечены прямыми (зелёные точки). ' +
    'Если какой-то угол не прямой — коснитесь его.',
}

const readMm = (text: string): number | null => {
  const meters = parseLengthInput(text, getLengthUnit())
  return meters === null ? null : metersToMm(meters)
}

function refuse(state: EditorState, field: Field, reason: string): false {
  state.statusMessage = reason
  state.refusedField = field
  return false
}

// --- Entering the mode

export function enterMeasureMode(state: EditorState) {
  if (!presentSketch(state).closed) return
  // The mode's button, pressed again in the middle of a number, must not lose it.
  if (state.previewMeasurement) keepNewlyTyped(state)
  state.mode = 'measure'
  if (isUnmeasured(state)) presumeRightAngles(state)
  state.measureActiveEdgeIndex = firstUnmeasuredEdgeIndex(state)
  syncMeasureInput(state)
  state.wantsFit = true
}

/** Once a length is typed or an angle chosen, a corner without a mark counts as a slanted one. */
function isUnmeasured(state: EditorState): boolean {
  const { edges, diagonals = {} } = presentMeasurement(state)
  return !state.hasChosenAngles && Object.keys({ ...edges, ...diagonals }).length === 0
}

function presumeRightAngles(state: EditorState) {
  const { points, closed } = presentSketch(state)
  const measurement = presentMeasurement(state)
  const presumed = presumeRightAnglesFromSketch(measurement, points, closed)
  if (presumed !== measurement) commitMeasurement(state, presumed, TEXT.anglesPresumed)
}

// --- Sides

/** Shows the room with the half-typed length. While somebody types, nothing is reported. */
export function typeSide(state: EditorState) {
  const side = activeSide(state)
  state.previewDiagonalKey = null
  state.previewMeasurement = side && previewLength(state, side, state.typed.side, setEdgeLength)
  state.wantsFit = true
}

/** Answers whether the caller may go on; otherwise the field says what is wrong. */
export function applyCurrentMeasureInput(state: EditorState): boolean {
  if (state.previewDiagonalKey && !applyDiagonalInput(state)) return false
  const side = activeSide(state)
  if (!side) return true
  if (state.typed.side.trim() === '') {
    clearSide(state, side)
    return true
  }
  const lengthMm = readMm(state.typed.side)
  if (lengthMm === null) return refuse(state, 'side', TEXT.noNumber(lengthUnitHint()))
  const { a, b, key } = side
  const answer = attempt(() => setEdgeLength(presentMeasurement(state), a.id, b.id, lengthMm))
  if ('error' in answer) return refuse(state, 'side', answer.error)
  state.skippedEdgeKeys.delete(key)
  commitMeasurement(state, answer.value)
  state.wantsFit = true
  return true
}

/**
 * Keeps what was typed before a step leads away from the field. An unchanged length is left alone: keeping it once more
 * would take back the measurement's confirmation, and the room would be a draft again.
 */
function keepNewlyTyped(state: EditorState) {
  if (state.previewDiagonalKey && !applyDiagonalInput(state)) return
  const side = activeSide(state)
  const keptMm = side && presentMeasurement(state).edges[side.key]?.lengthMm
  if (keptMm && readMm(state.typed.side) === keptMm) forgetTypedLength(state)
  else applyCurrentMeasureInput(state)
}

function clearSide(state: EditorState, { a, b }: Span) {
  const measurement = presentMeasurement(state)
  const cleared = clearEdgeLength(measurement, a.id, b.id)
  if (cleared !== measurement) commitMeasurement(state, cleared)
  forgetTypedLength(state)
  state.wantsFit = true
}

export function goToNextSide(state: EditorState) {
  if (applyCurrentMeasureInput(state)) advanceActiveEdge(state)
}

/** A length that the side already has stays; the drawing only shows that it was passed over. */
export function skipSide(state: EditorState) {
  const side = activeSide(state)
  if (side) state.skippedEdgeKeys.add(side.key)
  forgetTypedLength(state)
  advanceActiveEdge(state)
}

function advanceActiveEdge(state: EditorState) {
  state.measureActiveEdgeIndex += 1
  syncMeasureInput(state)
  state.focusWish = 'next-length'
}

/** A tap on another side keeps what was typed for the one before, or says why it cannot. */
export function chooseSide(state: EditorState, edgeIndex: number) {
  keepNewlyTyped(state)
  state.measureActiveEdgeIndex = edgeIndex
  syncMeasureInput(state)
  state.focusWish = 'side'
}

export function switchLengthUnit(state: EditorState) {
  keepNewlyTyped(state)
  const next = LENGTH_UNITS.indexOf(getLengthUnit()) + 1
  setLengthUnit(LENGTH_UNITS[next % LENGTH_UNITS.length] as LengthUnit)
}

/** An unfinished 2 meant as metres must never be read again as 2 centimetres. */
export function refillInNewUnit(state: EditorState) {
  // A refusal stays on the status line, but its advice on typing speaks of the new unit.
  for (const unit of LENGTH_UNITS)
    state.statusMessage = state.statusMessage.replace(lengthUnitHint(unit), lengthUnitHint())
  forgetTypedLength(state)
  syncMeasureInput(state)
  syncDiagonalInput(state)
}

// --- Right angles

export function toggleRightAngle(state: EditorState, pointId: string) {
  const measurement = presentMeasurement(state)
  const isRight = measurement.angles[pointId]?.confirmed === true
  const marked = setRightAngleConfirmed(measurement, pointId, !isRight)
  state.hasChosenAngles = true
  keepingTypedLength(state, () => commitMeasurement(state, marked))
}

export function markAllRight(state: EditorState) {
  state.hasChosenAngles = true
  keepingTypedLength(state, () => markAllAnglesRight(state))
}

/** Steps forget a half-typed length. When a corner is marked, it still stands in its field and still counts. */
function keepingTypedLength(state: EditorState, step: () => void) {
  const typeAgain = state.previewDiagonalKey ? typeDiagonal : typeSide
  const isTyping = state.previewMeasurement !== null
  step()
  if (!isTyping) return
  const { wantsFit } = state
  typeAgain(state)
  state.wantsFit = wantsFit
}

// --- Diagonals

/** The side's number still stands in its field, and the room is confirmed by what the fields show. */
function keepHalfTypedSide(state: EditorState) {
  if (state.previewMeasurement && !state.previewDiagonalKey) keepNewlyTyped(state)
}

export function typeDiagonal(state: EditorState) {
  keepHalfTypedSide(state)
  const diagonal = activeDiagonalParts(state)
  const preview =
    diagonal && previewLength(state, diagonal, state.typed.diagonal, setDiagonalLength)
  state.previewMeasurement = preview
  state.previewDiagonalKey = preview && diagonal ? diagonal.key : null
  state.wantsFit = true
}

export function applyDiagonalInput(state: EditorState): boolean {
  keepHalfTypedSide(state)
  const diagonal = activeDiagonalParts(state)
  if (!diagonal) return true
  const { a, b, key } = diagonal
  const measurement = presentMeasurement(state)
  const keptMm = measurement.diagonals?.[key]?.lengthMm
  state.wantsFit = true
  if (state.typed.diagonal.trim() === '') {
    if (keptMm !== undefined) commitMeasurement(state, clearDiagonalLength(measurement, a.id, b.id))
    forgetPreviews(state)
    return true
  }
  const lengthMm = readMm(state.typed.diagonal)
  if (lengthMm === null) return refuse(state, 'diagonal', TEXT.noDiagonalNumber(lengthUnitHint()))
  if (lengthMm === keptMm) {
    forgetPreviews(state)
    return true
  }
  const answer = attempt(() => setDiagonalLength(measurement, a.id, b.id, lengthMm))
  if ('error' in answer) return refuse(state, 'diagonal', answer.error)
  commitMeasurement(state, answer.value)
  return true
}

/** The number typed so far goes to the pair for which it was typed. */
export function chooseDiagonal(state: EditorState, choice: string) {
  if (state.previewDiagonalKey && state.previewMeasurement)
    commitMeasurement(state, state.previewMeasurement)
  state.diagonalChoice = choice
  syncDiagonalInput(state)
}

// --- The angle of the last drawn side

/** Degrees, or null when the text is no number. */
const readDegrees = (text: string): number | null => {
  const degrees = Number(text.replace(',', '.'))
  return text.trim() !== '' && Number.isFinite(degrees) ? degrees : null
}

export function typeAngle(state: EditorState) {
  const sketch = presentSketch(state)
  const degrees = readDegrees(state.typed.angle)
  const answer = degrees === null ? null : attempt(() => setLastSegmentAngle(sketch, degrees))
  state.previewSketch = answer && 'value' in answer ? answer.value : null
  state.wantsFit = true
}

export function applyDrawAngle(state: EditorState): boolean {
  if (state.typed.angle.trim() === '') return true
  const degrees = readDegrees(state.typed.angle)
  if (degrees === null) return refuse(state, 'angle', TEXT.noAngle)
  const answer = attempt(() => setLastSegmentAngle(presentSketch(state), degrees))
  if ('error' in answer) return refuse(state, 'angle', answer.error)
  const turnedPoint = answer.value.points.at(-1) as SketchPoint
  commitMove(state, answer.value, turnedPoint.id, TEXT.angleSet(degrees))
  state.wantsFit = true
  return true
}

/** Half-typed values count when the drawing is handed over. Answers whether none was refused. */
export function applyPending(state: EditorState): boolean {
  return (
    (!state.previewSketch || applyDrawAngle(state)) &&
    (!state.previewDiagonalKey || applyDiagonalInput(state)) &&
    (!state.previewMeasurement || applyCurrentMeasureInput(state))
  )
}

/** A half-typed number is taken back alone: whoever has made a slip keeps what was entered before it. */
export function stepBack(state: EditorState) {
  if (!isHalfTyped(state)) {
    undo(state)
    return
  }
  forgetPreviews(state)
  syncMeasureInput(state)
  syncDiagonalInput(state)
  state.wantsFit = true
}

/** Also true for what is no length yet: the 4 of a 400 stands in its field alone. */
function isHalfTyped(state: EditorState): boolean {
  if (state.previewSketch || state.previewMeasurement) return true
  if (state.mode !== 'measure') return false
  const { typed } = state
  const { edges, diagonals = {} } = presentMeasurement(state)
  const isOther = (text: string, span: Span | null, kept: ContourMeasurement['edges']) =>
    span !== null && (text.trim() ? readMm(text) : undefined) !== kept[span.key]?.lengthMm
  return (
    isOther(typed.side, activeSide(state), edges) ||
    isOther(typed.diagonal, activeDiagonalParts(state), diagonals)
  )
}

/** The measurement with the typed length, or null when that is no length yet. */
function previewLength(
  state: EditorState,
  { a, b }: Span,
  text: string,
  setLength: typeof setEdgeLength,
): ContourMeasurement | null {
  const lengthMm = readMm(text)
  if (lengthMm === null) return null
  const answer = attempt(() => setLength(presentMeasurement(state), a.id, b.id, lengthMm))
  return 'value' in answer ? answer.value : null
}
