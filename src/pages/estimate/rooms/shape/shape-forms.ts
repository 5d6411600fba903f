// What the forms under "Усложнить форму" share: their pieces, and the way from typed numbers to the room's
// contour. A refused form leaves the room, its history and the fields as they were.

import { startMeasurement } from '../../../../core/estimate-model/index.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { applyCornerNotch, uniqueIdPrefix } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { el } from '../../../../widgets/dom.ts'
import { sentenceOf } from '../../../../widgets/failures.ts'
import { actionButton, fillSelect, markChosen, numberField } from '../../../../widgets/parts.ts'
import { hasStartSizes } from '../../facts.ts'
import { lenInput, lenLabel, parseLenMm } from '../../numbers/lengths.ts'
import { announceShape } from '../scheme.ts'
import { replaceContour } from './changed-shape.ts'
import { type Refusal, showRefusal } from './refusals.ts'
import { createUndoButton, undoContourAction } from './undo.ts'

const TEXT = {
  measureFirst:
    'Сначала введите и подтвердите размеры: длину и ширину или подтверждённый чертёж («Нарисовать»).',
  notchFailed: 'Не удалось добавить вырез.',
}

// --- Pieces

export const lengthField = (caption: string, placeholder = '') =>
  numberField(lenLabel(caption), placeholder)

/** An empty field's example: in the device's unit, or it would be typed as it stands; with a point, as on plans. */
export const example = (meters: string) => lenInput(Number(meters)).replace(',', '.')

export function formActions(room: EstimateRoom, addText: string, add: () => void, hasUndo = true) {
  const addButton = actionButton(addText, 'secondary-button')
  addButton.addEventListener('click', add)
  const bar = el('div', { className: 'estimate-action-row' }, addButton)
  if (hasUndo) bar.append(createUndoButton(() => undoContourAction(room)))
  return bar
}

export const titledForm = (title: string, ...content: Node[]) =>
  el('div', { className: 'estimate-room-shape-form' }, el('h4', { textContent: title }), ...content)

/** Buttons of which one is chosen; the choice stands in a hidden list, where the form's action reads it. */
export function createChoice(
  choices: { value: string; label: string; text?: string }[],
  choose?: (value: string) => void,
) {
  const select = el('select', { hidden: true })
  fillSelect(
    select,
    choices.map(({ value, label, text = label }) => ({ value, text })),
  )
  const buttons = choices.map(({ value, label }) => {
    const button = actionButton(label)
    button.addEventListener('click', () => (choose ?? show)(value))
    return button
  })
  const show = (value: string) => {
    select.value = value
    for (const [index, button] of buttons.entries())
      markChosen(button, choices[index]?.value === value)
  }
  select.addEventListener('change', () => (choose ?? show)(select.value))
  const choiceRow = el('div', { className: 'estimate-method-choices' }, ...buttons, select)
  return { choiceRow, select, buttons, show }
}

// --- From the form to the room

/** The contour that a form asks for, or what is wrong with the form. */
export type ContourPlan = { vertices: ContourVertex[]; error?: undefined } | Refusal

/** A new shape would confirm the 3 × 3 m that a new room starts with. */
export function refuseUnmeasured(room: EstimateRoom, near: HTMLElement | undefined): boolean {
  const isUnmeasured = hasStartSizes(room) || isDictatedIntoStartSizes(room)
  if (isUnmeasured) showRefusal({ error: TEXT.measureFirst, near })
  return isUnmeasured
}

/** A dictated notch or niche measures no side, and leaves at least three of the first corners where they were. */
function isDictatedIntoStartSizes({ dimensionsConfirmed, measurement }: EstimateRoom): boolean {
  const { vertices } = measurement
  const first = startMeasurement().vertices
  const kept = first.filter(({ xMm, yMm }) =>
    vertices.some((corner) => corner.xMm === xMm && corner.yMm === yMm),
  )
  // Typed 3 × 3 m have no other corners: they are only in doubt.
  return dimensionsConfirmed === false && vertices.length > first.length && kept.length >= 3
}

export function carryOut(room: EstimateRoom, plan: ContourPlan, inputs: HTMLInputElement[]) {
  if (refuseUnmeasured(room, inputs[0])) return
  if (plan.error !== undefined) {
    showRefusal(plan)
    return
  }
  replaceContour(room, plan.vertices)
  for (const input of inputs) input.value = ''
  // An impossible contour is kept, but the plan that says what is wrong with it may stand a screen above.
  const { validationError: error } = room.measurement
  if (error) showRefusal({ error, near: inputs[0] })
  else announceShape(room)
}

export function tryEdit(
  edit: () => ContourVertex[],
  fallback: string,
  near: HTMLElement,
): ContourPlan {
  try {
    return { vertices: edit() }
  } catch (failure) {
    return { error: sentenceOf(failure, fallback), near }
  }
}

interface NotchFields {
  corner: HTMLSelectElement
  alongPrev: HTMLInputElement
  alongNext: HTMLInputElement
  chooseCorner: string
  badLengths: string
}

/** The room with a corner cut out, for both forms that do so. */
export function planNotch({ measurement }: EstimateRoom, fields: NotchFields): ContourPlan {
  const { vertices } = measurement
  const cornerIndex = readIndex(fields.corner)
  const alongPrevMm = parseLenMm(fields.alongPrev.value)
  const alongNextMm = parseLenMm(fields.alongNext.value)
  if (!Number.isInteger(cornerIndex)) return { error: fields.chooseCorner, field: fields.corner }
  if (alongPrevMm === null || alongNextMm === null) {
    const field = alongPrevMm === null ? fields.alongPrev : fields.alongNext
    return { error: fields.badLengths, field }
  }
  const notch = { alongPrevMm, alongNextMm, idPrefix: uniqueIdPrefix(vertices, 'n') }
  const edit = () => applyCornerNotch(vertices, cornerIndex, notch)
  return tryEdit(edit, TEXT.notchFailed, fields.alongPrev)
}

// --- Reading the fields

export const readIndex = (select: HTMLSelectElement) => Number(select.value)

/** An empty list stands for the first wall: the geometry then says why that one does not do. */
export function readWallChoice({ value }: HTMLSelectElement) {
  const [index, sense] = value.split(':')
  return { edgeIndex: Number(index), isFromEnd: sense === 'b' }
}

export const featureKind = ({ value }: HTMLSelectElement): 'bump' | 'notch' =>
  value === 'bump' ? 'bump' : 'notch'

export function wallLengthMm(vertices: readonly ContourVertex[], edgeIndex: number): number | null {
  const from = vertices[edgeIndex]
  const to = vertices[(edgeIndex + 1) % vertices.length]
  return from && to ? Math.round(Math.hypot(to.xMm - from.xMm, to.yMm - from.yMm)) : null
}
