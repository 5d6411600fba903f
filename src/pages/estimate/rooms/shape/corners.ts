// The corner operations of a room card: cut a corner off, round it, remove it, add a point. All is
// typed in numbers, so a confirmed measurement stays confirmed.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  circleDiameterMm,
  contourOperationBlockReason,
  cornerAngleDeg,
  vertexLabel,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { el, wrapField } from '../../../../widgets/dom.ts'
import {
  actionButton,
  fieldRow,
  fillSelect,
  markChosen,
  numberField,
  setCaption,
  setText,
} from '../../../../widgets/parts.ts'
import { isUnmeasuredRoom } from '../../facts.ts'
import { lenLabel } from '../../numbers/lengths.ts'
import { setSaveStatus } from '../../status-lines.ts'
import type { ShapeForm } from '../room-dom.ts'
import { replaceContour } from './changed-shape.ts'
import { renderCornerOptions, renderWallAnchorOptions } from './choices.ts'
import {
  type CornerMode,
  type CornerOperationForm,
  renderCornerOperationPreview,
} from './corner-preview.ts'
import { createUndoButton, undoContourAction } from './undo.ts'

/**
 * The order matters beyond the look: makeBlock builds one button for each entry, and wire pairs
 * buttons with modes by position in this same array.
 */
export const CORNER_OPERATION_MODES: { value: CornerMode; label: string }[] = [
  { value: 'chamfer', label: 'Срезать угол' },
  { value: 'fillet', label: 'Скруглить угол' },
  { value: 'remove', label: 'Удалить угол' },
  { value: 'point', label: 'Добавить точку' },
]

const HINT: Record<CornerMode, string> = {
  chamfer: 'Срез — прямая стена вместо угла. Катеты отмеряются от угла по каждой стене.',
  fillet:
    'Скругление — дуга, касающаяся обеих стен. Длина дуги войдёт в «= длина дуг». В «= число углов» оба конца дуги считаются углами (там стыкуется профиль): прямой угол со скруглением даёт 2 вместо 1.',
  remove: 'Соседние углы соединятся прямой стеной.',
  point:
    'Точка делит стену на две — площадь не меняется. От неё потом можно сделать вырез или срез.',
}

const TEXT = {
  title: '+ Углы: срезать, скруглить, удалить, добавить точку',
  twoLegs: 'Два катета',
  legAndAngle: 'Катет и угол',
  apply: 'Применить',
  applied: 'Изменение угла применено. Чтобы продолжить, снова откройте «Углы».',
  refused: 'Операция с углом не применена — проверьте значения в предпросмотре.',
}

/**
 * Builds the elements, joins them with the two button choices into one ui object, attaches the
 * events and draws the first state. That ui object is shared by all the handlers and is changed in
 * place, so it must never be replaced by a copy.
 */
export function createCornerOperationsBlock(room: EstimateRoom): ShapeForm {
  const parts = makeBlock(room)
  const ui: CornerOperationForm = {
    mode: 'chamfer',
    chamferBy: 'legs',
    ...parts.controls,
    // The closure names ui before the constant is set, which works because it is called only after
    // the object exists.
    refresh: () => refresh(room, ui, parts),
  }
  wire(room, ui, parts)
  ui.refresh()
  return {
    block: parts.block,
    ui,
    // Mode and way of cutting are not field values, so they are handed out and put back apart from
    // the fields. choose only stores them; the form shows them after the next update or refresh.
    chosen: () => ({ mode: ui.mode, chamferBy: ui.chamferBy }),
    choose: (chosen) => void Object.assign(ui, chosen),
  }
}

/** False when the form asks for nothing that can be done; the room is then as it was. */
export function applyCornerOperationAction(room: EstimateRoom, ui: CornerOperationForm): boolean {
  // Asked again at the press: an operation would confirm sizes that nobody measured.
  const reason = contourOperationBlockReason(room)
  // The refresh brings the block in line with the reason just found, hiding the rows of a form
  // that may have been drawn while the room still allowed the operation.
  if (reason) {
    setSaveStatus(reason)
    ui.refresh()
    return false
  }
  // The contour is worked out afresh from the fields as they stand now, not kept from the last
  // preview, so what is applied matches what is typed.
  const answer = renderCornerOperationPreview(room, ui)
  if (!answer) {
    setSaveStatus(TEXT.refused)
    return false
  }
  // Left in place, the numbers would ask for the same cut again on the changed contour. Setting a
  // value from code fires no input event, so these lines do not redraw the preview.
  for (const input of numberInputs(ui)) input.value = ''
  replaceContour(room, answer.vertices)
  return true
}

/**
 * Every field in which a number is typed. A new one has to be added here, or its text survives an
 * applied operation.
 */
const numberInputs = (ui: CornerOperationForm) => [
  ui.alongPrevInput,
  ui.alongNextInput,
  ui.legInput,
  ui.angleInput,
  ui.radiusInput,
  ui.pointDistanceInput,
]

// --- Events and refreshing

function wire(room: EstimateRoom, ui: CornerOperationForm, parts: Parts) {
  const { block, modeButtons, legsButton, angleButton } = parts
  // Returns a handler for one choice: it writes the choice into ui first, then redraws, since
  // update reads the mode from ui.
  const choose = (choice: Partial<Pick<CornerOperationForm, 'mode' | 'chamferBy'>>) => () => {
    Object.assign(ui, choice)
    update(room, ui, parts)
  }
  for (const [index, { value }] of CORNER_OPERATION_MODES.entries())
    modeButtons[index]?.addEventListener('click', choose({ mode: value }))
  legsButton.addEventListener('click', choose({ chamferBy: 'legs' }))
  angleButton.addEventListener('click', choose({ chamferBy: 'angle' }))
  // Also sent when a card that was built anew has its choices back: the captions name the chosen corner.
  block.addEventListener('input', () => showForm(room, ui, parts))
  // Only selects need this. A text field also sends change when it is left, but its input event
  // has already redrawn the form by then.
  block.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLSelectElement) update(room, ui, parts)
  })
  ui.applyButton.addEventListener('click', () => {
    // On a refusal the block stays open, and the status line keeps the reason that
    // applyCornerOperationAction has put there.
    if (ui.applyButton.disabled || !applyCornerOperationAction(room, ui)) return
    block.open = false
    setSaveStatus(TEXT.applied)
  })
}

/** Brings the block in line with the room; while the room allows no operation, it says why. */
function refresh(room: EstimateRoom, ui: CornerOperationForm, parts: Parts) {
  const { block, rows } = parts
  // Both lists are refilled before update runs, because the captions and the preview read the
  // chosen corner and wall from them.
  renderCornerOptions(ui.cornerSelect, room)
  renderWallAnchorOptions(ui.pointWallSelect, room)
  // A contour recognised as a circle offers no corners to work on, so the whole block goes, not
  // just its rows.
  const isRound = circleDiameterMm(room.measurement.vertices) !== null
  block.hidden = isUnmeasuredRoom(room) || isRound
  const reason = contourOperationBlockReason(room)
  // All rows are switched together, and the blocked row is then set the opposite way, so that line
  // must come second. With no reason everything is shown for a moment, until update hides the rows
  // that the mode does not use.
  for (const row of Object.values(rows)) row.hidden = reason !== null
  rows.blocked.hidden = reason === null
  setText(rows.blocked, reason ?? '')
  // A blocked room skips update and with it the preview that would set the button, so the button
  // is disabled by hand.
  if (reason === null) update(room, ui, parts)
  else ui.applyButton.disabled = true
}

function update(room: EstimateRoom, ui: CornerOperationForm, parts: Parts) {
  const { rows, modeButtons, legsButton, angleButton } = parts
  const { mode, chamferBy } = ui
  // Buttons are matched by the mode in their dataset, so this loop does not depend on their order.
  for (const button of modeButtons) markChosen(button, button.dataset.mode === mode)
  markChosen(legsButton, chamferBy === 'legs')
  markChosen(angleButton, chamferBy === 'angle')
  // Each row is hidden or shown outright on every call, so nothing lingers from the previous mode.
  // 'fillet', for example, leaves the corner, its note and the radius; 'point' leaves the wall and
  // the distance.
  rows.ways.hidden = mode !== 'chamfer'
  rows.corner.hidden = rows.note.hidden = mode === 'point'
  rows.legs.hidden = mode !== 'chamfer' || chamferBy !== 'legs'
  rows.legAndAngle.hidden = rows.legSide.hidden = mode !== 'chamfer' || chamferBy !== 'angle'
  rows.radius.hidden = mode !== 'fillet'
  rows.wall.hidden = rows.distance.hidden = mode !== 'point'
  setText(rows.hint, HINT[mode])
  showForm(room, ui, parts)
}

function showForm(room: EstimateRoom, ui: CornerOperationForm, { rows }: Parts) {
  // Labels come first: they refill legSideSelect, whose value the preview then reads.
  refreshLabels(room, ui, rows.note)
  renderCornerOperationPreview(room, ui)
}

/** Legs are named by the corners that they run to. */
function refreshLabels({ measurement }: EstimateRoom, ui: CornerOperationForm, note: HTMLElement) {
  const { vertices } = measurement
  const count = vertices.length
  // The position in the list is taken as the vertex index, so the options have to stand in the
  // order of the vertices. With nothing chosen it is −1, no vertex is found, and the old captions
  // stay.
  const index = ui.cornerSelect.selectedIndex
  if (!vertices[index]) return
  // Adding count before the remainder keeps the index from going negative. In a room of four
  // corners, A (0) gives (0 − 1 + 4) % 4 = 3, which is D; after D, (3 + 1) % 4 returns to A.
  const previous = vertexLabel((index - 1 + count) % count)
  const next = vertexLabel((index + 1) % count)
  setCaption(ui.alongPrevInput, lenLabel(`Катет к ${previous}`))
  setCaption(ui.alongNextInput, lenLabel(`Катет к ${next}`))
  fillSelect(ui.legSideSelect, [
    { value: 'prev', text: `к ${previous}` },
    { value: 'next', text: `к ${next}` },
  ])
  setText(note, cornerNote(vertices, index))
}

export function cornerNote(vertices: readonly ContourVertex[], index: number): string {
  const angleDeg = cornerAngleDeg(vertices, index)
  // Without an angle there is nothing to say, and the empty string clears the note of the corner
  // shown before.
  if (angleDeg === null) return ''
  // Above 180° the corner points into the room, as the inner bend of an L-shaped room does with
  // 270°.
  const inward = angleDeg > 180 ? ' (угол внутрь помещения)' : ''
  return `Угол ${vertexLabel(index)}: ${Math.round(angleDeg)}°${inward}.`
}

// --- Elements. The view keeper finds the fields by their order, which is that of the rows.

type Parts = ReturnType<typeof makeBlock>

function makeBlock(room: EstimateRoom) {
  const { fields, rows: fieldRows } = makeFields()
  // The mode is written into the dataset, where update looks for it when it marks the chosen
  // button.
  const modeButtons = CORNER_OPERATION_MODES.map(({ value, label }) =>
    el('button', { type: 'button', textContent: label, dataset: { mode: value } }),
  )
  const legsButton = actionButton(TEXT.twoLegs)
  const angleButton = actionButton(TEXT.legAndAngle)
  const applyButton = actionButton(TEXT.apply, 'secondary-button')
  // With aria-live set to polite, a screen reader speaks the new preview once it is idle, without
  // moving the focus from the field being typed in.
  const preview = el('div', {
    className: 'estimate-corner-preview',
    attrs: { 'aria-live': 'polite' },
  })
  // Object.values yields these in the order written, so this literal is the layout of the block,
  // with the field rows entering where they are spread. The keys are what refresh and update use
  // to hide rows.
  const rows = {
    blocked: el('p', { className: 'hint estimate-corner-blocked' }),
    modes: el(
      'div',
      { className: 'estimate-method-choices estimate-corner-modes' },
      ...modeButtons,
    ),
    ways: el('div', { className: 'estimate-method-choices' }, legsButton, angleButton),
    ...fieldRows,
    hint: el('p', { className: 'hint' }),
    preview,
    actions: el(
      'div',
      { className: 'estimate-action-row' },
      applyButton,
      createUndoButton(() => undoContourAction(room)),
    ),
  }
  const block = el(
    'details',
    { className: 'estimate-room-feature estimate-room-corners' },
    el('summary', { textContent: TEXT.title }),
    ...Object.values(rows),
  )
  // Just what CornerOperationForm asks of the DOM. Rows and mode buttons stay in Parts, so code
  // holding only ui cannot reach them.
  const controls = { ...fields, preview, applyButton }
  return { block, rows, controls, modeButtons, legsButton, angleButton }
}

function makeFields() {
  // The selects start empty: refresh fills corners and walls, and refreshLabels fills the sides
  // once a corner is known.
  const [cornerSelect, legSideSelect, pointWallSelect] = [el('select'), el('select'), el('select')]
  // These captions are provisional. refreshLabels replaces the two leg captions with the names of
  // the neighbouring corners.
  const alongPrev = numberField(lenLabel('Катет к пред. углу'))
  const alongNext = numberField(lenLabel('Катет к след. углу'))
  const leg = numberField(lenLabel('Катет'))
  const angle = numberField('Угол среза к этой стене, °')
  const radius = numberField(lenLabel('Радиус'))
  const distance = numberField(lenLabel('Расстояние от угла'))
  // Each number field is split in two: its input goes to the form that is read, its wrap to the
  // row that is shown or hidden.
  return {
    fields: {
      cornerSelect,
      legSideSelect,
      pointWallSelect,
      alongPrevInput: alongPrev.input,
      alongNextInput: alongNext.input,
      legInput: leg.input,
      angleInput: angle.input,
      radiusInput: radius.input,
      pointDistanceInput: distance.input,
    },
    rows: {
      corner: wrapField('Угол', cornerSelect),
      note: el('p', { className: 'hint' }),
      legs: fieldRow(alongPrev.wrap, alongNext.wrap),
      legSide: wrapField('Катет по стене', legSideSelect),
      legAndAngle: fieldRow(leg.wrap, angle.wrap),
      radius: fieldRow(radius.wrap),
      wall: wrapField('Стена', pointWallSelect),
      distance: fieldRow(distance.wrap),
    },
  }
}
