// The cut-outs of a room card: holes in the ceiling around pipes, columns and boxes, placed by their
// distance from two walls.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  cutoutAnchorDistances,
  cutoutAnchorWalls,
  MAX_CUTOUT_LABEL_LENGTH,
  vertexIndexById,
} from '../../../../core/measurement-plan/index.ts'
import type { Cutout, CutoutShape } from '../../../../core/measurement-plan/types.ts'
import { $, el, wrapField } from '../../../../widgets/dom.ts'
import {
  actionButton,
  fieldRow,
  fieldWrap,
  fillSelect,
  markChosen,
  numberField,
  setText,
} from '../../../../widgets/parts.ts'
import { isUnmeasuredRoom } from '../../facts.ts'
import { lenInputMm, lenLabel } from '../../numbers/lengths.ts'
import { setSaveStatus } from '../../status-lines.ts'
import type { ShapeForm } from '../room-dom.ts'
import { announceShape, cutoutLine, wallName } from '../scheme.ts'
import { afterCutoutsChange } from './changed-shape.ts'
import { type CutoutForm, cutoutGeometryInputs, renderCutoutPreview } from './cutout-preview.ts'

/** The soft hyphen lets the three buttons stand in one row on a phone. */
export const CUTOUT_SHAPE_CHOICES: { value: CutoutShape; label: string }[] = [
  { value: 'circle', label: 'Круг' },
  { value: 'rect', label: 'Прямо\u00ADугольник' },
  { value: 'ellipse', label: 'Эллипс' },
]

const TEXT = {
  title: '+ Вырезы: труба, колонна, короб',
  none: 'Вырезов пока нет.',
  edit: 'Изменить',
  remove: 'Удалить',
  newCutout: 'Новый вырез',
  changedCutout: (number: number) => `Изменить вырез ${number}`,
  add: 'Добавить вырез',
  save: 'Сохранить вырез',
  cancel: 'Отменить изменение',
  hint: 'Отступ — от стены до ближайшего края выреза. Площадь помещения уменьшится на площадь выреза; длина обхода — в позициях «= обход вырезов, м», число вырезов — «= число вырезов».',
  badContour: (fault: string) => `Сначала исправьте контур: ${fault}`,
  noStraightWalls:
    'Вырез привязывается к двум прямым стенам, а у этого помещения их нет (круглое помещение).',
  refused: 'Вырез не добавлен — проверьте значения в предпросмотре.',
}

/**
 * Joins the controls and the editing state into one `ui` object and fills it from the room before
 * returning. The handlers, the preview and the returned form share that object, so it is changed
 * in place; a replacement would leave the closures with a stale one.
 */
export function createCutoutsBlock(room: EstimateRoom): ShapeForm {
  const parts = makeBlock()
  const ui: CutoutForm = {
    shape: 'circle',
    ...NOT_EDITING,
    ...parts.controls,
    refresh: () => refresh(room, ui, parts),
  }
  wire(room, ui, parts)
  ui.refresh()
  return {
    block: parts.block,
    ui,
    // Hands on the state that no field holds. The snapshot and the first wall describe field
    // contents, so they make sense only if those fields are kept; otherwise the empty object makes
    // `choose` change nothing.
    chosen(areFieldsKept) {
      const { shape, editingId, editSnapshot, editWall1 } = ui
      return areFieldsKept ? { shape, editingId, editSnapshot, editWall1 } : {}
    },
    choose: (chosen) => void Object.assign(ui, chosen),
  }
}

/**
 * The three values are reset together. A null editWall1 cannot equal a select's value, which is a
 * string, so refillWalls then has no first wall to follow.
 */
const NOT_EDITING = { editingId: null, editSnapshot: null, editWall1: null }

// --- What the buttons do

function wire(room: EstimateRoom, ui: CutoutForm, parts: Parts) {
  const { block, shapeButtons, cancelButton } = parts
  for (const [index, { value }] of CUTOUT_SHAPE_CHOICES.entries())
    shapeButtons[index]?.addEventListener('click', () => {
      ui.shape = value
      update(room, ui, parts)
    })
  for (const type of ['input', 'change'])
    block.addEventListener(type, () => renderCutoutPreview(room, ui))
  ui.applyButton.addEventListener('click', () => storeCutout(room, ui))
  cancelButton.addEventListener('click', () => {
    clearForm(ui)
    update(room, ui, parts)
  })
  // One listener on the list serves rows that showList keeps replacing. A click beside the buttons
  // yields no id, so no cut-out is found and the handler stops.
  parts.list.addEventListener('click', ({ target }) => {
    const { edit, remove } = (target as HTMLElement).dataset
    const cutout = room.measurement.cutouts?.find(({ id }) => id === (edit ?? remove))
    if (!cutout) return
    if (edit) startEdit(room, ui, parts, cutout)
    else removeCutout(room, ui, parts, cutout)
  })
}

/**
 * Works the proposal out afresh at the click instead of relying on an earlier preview. Without
 * one, nothing is stored and the form is not cleared. `proposal.list` becomes the room's whole
 * list, so it has to hold the other cut-outs too.
 */
function storeCutout(room: EstimateRoom, ui: CutoutForm) {
  const proposal = renderCutoutPreview(room, ui)
  if (!proposal) {
    setSaveStatus(TEXT.refused)
    return
  }
  room.measurement.cutouts = proposal.list
  clearForm(ui)
  afterCutoutsChange(room)
  announceShape(room)
}

/**
 * `cutout` is the very object found in the room's list, so comparing by identity drops just that
 * one. An edit of another cut-out goes on, and update finds its new number by id: number 3 becomes
 * 2 when the first is removed.
 */
function removeCutout(room: EstimateRoom, ui: CutoutForm, parts: Parts, cutout: Cutout) {
  room.measurement.cutouts = room.measurement.cutouts?.filter((other) => other !== cutout)
  if (ui.editingId === cutout.id) clearForm(ui)
  afterCutoutsChange(room)
  $('summary', parts.block)?.focus() // The pressed button is gone.
}

/**
 * The order matters. Walls are refilled first, because a select takes only a value among its
 * options; then walls and distances are entered and parted; the snapshot comes after that, so that
 * it describes the form before the user touches it.
 */
function startEdit(room: EstimateRoom, ui: CutoutForm, parts: Parts, cutout: Cutout) {
  const { id, shape, label, widthMm, heightMm } = cutout
  clearForm(ui)
  Object.assign(ui, { editingId: id, shape })
  ui.labelInput.value = label
  if (shape === 'circle') ui.diameterInput.value = lenInputMm(widthMm)
  else {
    ui.widthInput.value = lenInputMm(widthMm)
    ui.depthInput.value = lenInputMm(heightMm)
  }
  refillWalls(room, ui, parts)
  const [first, second] = cutoutAnchorDistances(room.measurement.vertices, cutout)
  const fields = [
    { anchor: first, select: ui.wall1Select, input: ui.distance1Input },
    { anchor: second, select: ui.wall2Select, input: ui.distance2Input },
  ]
  for (const { anchor, select, input } of fields) {
    // Without an anchor the select keeps the wall that refillWalls left, and the distance stays
    // empty after clearForm.
    if (!anchor) continue
    select.value = String(anchor.edgeIndex)
    // A negative distance is shown as zero: -20 mm becomes 0.
    input.value = lenInputMm(Math.max(0, anchor.distanceMm))
  }
  partWalls(ui)
  ui.editSnapshot = cutoutGeometryInputs(ui)
  ui.editWall1 = ui.wall1Select.value
  parts.block.open = true
  update(room, ui, parts)
  ui.labelInput.focus()
}

/** The shape stays: the next hole is often of the same kind. */
function clearForm(ui: CutoutForm) {
  Object.assign(ui, NOT_EDITING)
  const { labelInput, diameterInput, widthInput, depthInput, distance1Input, distance2Input } = ui
  for (const input of [
    labelInput,
    diameterInput,
    widthInput,
    depthInput,
    distance1Input,
    distance2Input,
  ])
    input.value = ''
}

// --- Refreshing

/** Brings the block in line with the room; while it can take no cut-out, it says why. */
function refresh(room: EstimateRoom, ui: CutoutForm, parts: Parts) {
  parts.block.hidden = isUnmeasuredRoom(room)
  refillWalls(room, ui, parts)
  const reason = blockReason(room)
  parts.blocked.hidden = reason === null
  setText(parts.blocked, reason ?? '')
  // Must be set before the list is drawn: showList reads `form.hidden` to disable the edit
  // buttons.
  parts.form.hidden = reason !== null
  if (reason === null) {
    update(room, ui, parts)
    return
  }
  // While the form is blocked, update is skipped, but the list is still drawn, so existing
  // cut-outs can be seen and removed.
  ui.applyButton.disabled = true
  showList(room, ui, parts)
}

/**
 * Null means that the form can be used. A faulty contour is reported before the walls are counted.
 * With a single straight wall the second distance would have nothing to start from, so two are the
 * least.
 */
function blockReason({ measurement }: EstimateRoom): string | null {
  const { vertices, validationError } = measurement
  if (validationError !== null) return TEXT.badContour(validationError)
  return cutoutAnchorWalls(vertices).length < 2 ? TEXT.noStraightWalls : null
}

function update(room: EstimateRoom, ui: CutoutForm, parts: Parts) {
  const { cutouts = [] } = room.measurement
  // -1 stands both for a form that edits nothing and for an edited cut-out that has left the list.
  // The latter ends the edit, yet the typed values stay and become the draft of a new cut-out.
  const index = cutouts.findIndex(({ id }) => id === ui.editingId)
  if (index < 0) Object.assign(ui, NOT_EDITING)
  for (const button of parts.shapeButtons) markChosen(button, button.dataset.shape === ui.shape)
  const isCircle = ui.shape === 'circle'
  parts.diameterRow.hidden = !isCircle
  parts.sizeRow.hidden = isCircle
  setText(parts.formTitle, index < 0 ? TEXT.newCutout : TEXT.changedCutout(index + 1))
  setText(ui.applyButton, index < 0 ? TEXT.add : TEXT.save)
  parts.cancelButton.hidden = index < 0
  showList(room, ui, parts)
  renderCutoutPreview(room, ui)
}

function showList({ measurement }: EstimateRoom, ui: CutoutForm, parts: Parts) {
  const { cutouts = [], vertices } = measurement
  if (cutouts.length === 0) {
    parts.list.replaceChildren(el('p', { className: 'hint', textContent: TEXT.none }))
    return
  }
  const rows = cutouts.map((cutout, index) => {
    const edit = actionButton(TEXT.edit, 'text-button')
    const remove = actionButton(TEXT.remove, 'text-button')
    edit.dataset.edit = cutout.id
    edit.disabled = Boolean(parts.form.hidden)
    remove.dataset.remove = cutout.id
    const isEdited = cutout.id === ui.editingId
    const className = `estimate-cutout-row${isEdited ? ' is-active' : ''}`
    const text = cutoutLine(vertices, cutout, index, ' — ')
    return el('div', { className }, el('span', { textContent: text }), edit, remove)
  })
  parts.list.replaceChildren(...rows)
}

/**
 * Walls are numbered anew when a corner comes or goes; the form keeps to the walls that were measured
 * from. A form whose fields nobody touched counts as untouched afterwards too.
 */
function refillWalls({ measurement }: EstimateRoom, ui: CutoutForm, parts: Parts) {
  const { vertices } = measurement
  // Both comparisons are made before the selects are refilled, because new wall numbers change the
  // very values compared.
  const isUntouched = ui.editSnapshot === cutoutGeometryInputs(ui)
  const keepsWall1 = ui.editWall1 === ui.wall1Select.value
  const walls = cutoutAnchorWalls(vertices).map((edgeIndex) => ({
    value: String(edgeIndex),
    text: wallName(vertices, edgeIndex),
  }))
  for (const select of [ui.wall1Select, ui.wall2Select]) {
    // An option's value is an edge index, so the old index is turned into a corner id, and that id
    // into its present index. If a corner is inserted before the wall at index 1, the id is found
    // at 2 and the select moves to "2". A wall that is gone leaves the choice to fillSelect.
    const startId = select.value === '' ? undefined : parts.vertexIds[Number(select.value)]
    fillSelect(select, walls)
    const value = String(vertexIndexById(vertices, startId))
    if (walls.some((wall) => wall.value === value)) select.value = value
    else if (select === ui.wall1Select && keepsWall1) ui.editWall1 = null
  }
  if (keepsWall1 && ui.editWall1 !== null) ui.editWall1 = ui.wall1Select.value
  // Replaced after the loop, which needs the old ids to read the old numbers.
  parts.vertexIds = vertices.map(({ id }) => id)
  partWalls(ui)
  if (isUntouched) ui.editSnapshot = cutoutGeometryInputs(ui)
}

/** Two distances from one wall fix no place. */
function partWalls({ wall1Select, wall2Select }: CutoutForm) {
  // When both selects name the same wall, the second moves on to the next and wraps round: with
  // four walls and the first select at index 3, it goes to 0. With fewer than two options nothing
  // can be parted.
  const { length } = wall2Select.options
  if (length > 1 && wall2Select.value === wall1Select.value)
    wall2Select.selectedIndex = (wall1Select.selectedIndex + 1) % length
}

// --- Elements. The view keeper finds the fields by their order.

type Parts = ReturnType<typeof makeBlock>

function makeBlock() {
  const label = fieldWrap('Название (необязательно)', 'text')
  Object.assign(label.input, {
    placeholder: 'Труба, колонна, короб',
    maxLength: MAX_CUTOUT_LABEL_LENGTH,
    autocomplete: 'off',
  })
  const diameter = numberField(lenLabel('Диаметр'))
  const width = numberField(lenLabel('Ширина — вдоль первой стены'))
  const depth = numberField(lenLabel('Глубина'))
  const distance1 = numberField(lenLabel('Отступ от неё'))
  const distance2 = numberField(lenLabel('Отступ от неё'))
  const [wall1Select, wall2Select] = [el('select'), el('select')]
  // The type keeps a click from submitting a surrounding form. The buttons follow the order of
  // CUTOUT_SHAPE_CHOICES, because wire pairs them with the shapes by index.
  const shapeButtons = CUTOUT_SHAPE_CHOICES.map(({ value, label: textContent }) =>
    el('button', { type: 'button', textContent, dataset: { shape: value } }),
  )
  const formTitle = el('h4')
  const diameterRow = fieldRow(diameter.wrap)
  const sizeRow = fieldRow(width.wrap, depth.wrap)
  const preview = el('div', {
    className: 'estimate-cutout-preview',
    attrs: { 'aria-live': 'polite' },
  })
  const applyButton = actionButton(TEXT.add, 'secondary-button')
  const cancelButton = actionButton(TEXT.cancel, 'text-button')
  const form = el(
    'div',
    { className: 'estimate-cutout-form' },
    formTitle,
    el('div', { className: 'estimate-method-choices' }, ...shapeButtons),
    label.wrap,
    diameterRow,
    sizeRow,
    fieldRow(wrapField('Первая стена', wall1Select), distance1.wrap),
    fieldRow(wrapField('Вторая стена', wall2Select), distance2.wrap),
    el('p', { className: 'hint', textContent: TEXT.hint }),
    preview,
    el('div', { className: 'estimate-action-row' }, applyButton, cancelButton),
  )
  const list = el('div', { className: 'estimate-cutout-list' })
  const blocked = el('p', { className: 'hint' })
  // The list stands beside the form, not inside it, so hiding the form leaves the list in view.
  const block = el(
    'details',
    { className: 'estimate-room-feature estimate-room-cutouts' },
    el('summary', { textContent: TEXT.title }),
    list,
    blocked,
    form,
  )
  const controls = {
    wall1Select,
    wall2Select,
    preview,
    applyButton,
    labelInput: label.input,
    diameterInput: diameter.input,
    widthInput: width.input,
    depthInput: depth.input,
    distance1Input: distance1.input,
    distance2Input: distance2.input,
  }
  return {
    block,
    list,
    blocked,
    form,
    formTitle,
    shapeButtons,
    diameterRow,
    sizeRow,
    cancelButton,
    controls,
    /** The corners of the contour for which the wall choices were made. */
    vertexIds: [] as string[],
  }
}
