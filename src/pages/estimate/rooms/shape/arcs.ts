// The form "+ Дуга": a wall, or a stretch of it, becomes an arc. On site an arc is measured as its chord and
// how far it stands off the chord.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  applyEdgeArc,
  MIN_EDGE_MM,
  metersToMm,
  uniqueIdPrefix,
  validateContour,
} from '../../../../core/measurement-plan/index.ts'
import { el, wrapField } from '../../../../widgets/dom.ts'
import { actionButton, fieldRow } from '../../../../widgets/parts.ts'
import { lenInputMm, parseLenMm, parseLenOrZero } from '../../numbers/lengths.ts'
import { renderWallAnchorOptions } from './choices.ts'
import { clearRefusal, type Refusal, showRefusal } from './refusals.ts'
import {
  type ContourPlan,
  carryOut,
  createChoice,
  formActions,
  lengthField,
  readWallChoice,
  refuseUnmeasured,
  tryEdit,
  wallLengthMm,
} from './shape-forms.ts'

const TEXT = {
  title: '+ Дуга (радиусная стена, эркер)',
  hint: 'Хорда — прямая между концами дуги, стрела — насколько дуга отходит от этой прямой посередине. Для всей стены отступ и хорду можно не заполнять. «Полукруг» ставит стрелу в половину хорды.',
  chooseWall: 'Выберите прямую стену для дуги.',
  badOffset: 'Отступ дуги от угла — число 0 или больше.',
  badChord: 'Хорда дуги — число больше нуля (или оставьте пустой — вся стена).',
  noRoom: 'Дуга не помещается на этой стене — проверьте отступ и хорду.',
  badSagitta: 'Введите стрелу дуги числом больше нуля (или нажмите «Полукруг»).',
  failed: 'Не удалось добавить дугу.',
}

/**
 * The fields are read afresh at each click, so the form holds no parsed numbers of its own. The
 * refresh function rebuilds the wall list from the room's present contour.
 */
export interface ArcForm {
  arcWallSelect: HTMLSelectElement
  arcSideSelect: HTMLSelectElement
  arcOffsetInput: HTMLInputElement
  arcChordInput: HTMLInputElement
  arcSagittaInput: HTMLInputElement
  refresh(): void
}

export function createArcForm(room: EstimateRoom) {
  const side = createChoice([
    { value: 'out', label: 'Наружу (эркер)', text: 'Наружу' },
    { value: 'in', label: 'Внутрь' },
  ])
  side.show('out')
  const arcWallSelect = el('select')
  const offset = lengthField('Отступ от угла', 'от самого угла')
  const chord = lengthField('Хорда', 'вся стена')
  const sagitta = lengthField('Стрела')
  const ui: ArcForm = {
    arcWallSelect,
    arcSideSelect: side.select,
    arcOffsetInput: offset.input,
    arcChordInput: chord.input,
    arcSagittaInput: sagitta.input,
    refresh: () => renderWallAnchorOptions(arcWallSelect, room),
  }
  const semicircleButton = actionButton('Полукруг', 'secondary-button')
  semicircleButton.addEventListener('click', () => fillSemicircleSagitta(room, ui))
  const block = el(
    'details',
    { className: 'estimate-room-feature estimate-room-arc' },
    el('summary', { textContent: TEXT.title }),
    side.choiceRow,
    wrapField('Стена', arcWallSelect),
    fieldRow(offset.wrap, chord.wrap),
    fieldRow(sagitta.wrap, semicircleButton),
    el('p', { className: 'hint', textContent: TEXT.hint }),
    formActions(room, 'Добавить дугу', () => addArcAction(room, ui)),
  )
  ui.refresh()
  return { block, ui }
}

export function addArcAction(room: EstimateRoom, form: ArcForm): void {
  const { arcOffsetInput, arcChordInput, arcSagittaInput } = form
  carryOut(room, planArc(room, form), [arcOffsetInput, arcChordInput, arcSagittaInput])
}

/**
 * Works out the new contour without giving it to the room; addArcAction passes the answer to
 * carryOut. The wall comes first because the offset and chord can only be judged against its
 * length. The first problem found is returned as a refusal that names its field.
 */
export function planArc(room: EstimateRoom, form: ArcForm): ContourPlan {
  const { vertices } = room.measurement
  const wall = arcWallChoice(room, form)
  if (!wall) return { error: TEXT.chooseWall, field: form.arcWallSelect }
  const placement = readArcPlacement(form, wall.edgeLenMm)
  if ('error' in placement) return placement
  const sagittaMm = parseLenMm(form.arcSagittaInput.value)
  if (sagittaMm === null) return { error: TEXT.badSagitta, field: form.arcSagittaInput }

  const { offsetMm, chordMm } = placement
  // The bend counts its offset from the wall's start, while the form counts from the chosen
  // corner, so a choice from the end is mirrored. On a wall of 5000 mm, offset 500 and chord 2000
  // give 500 from the start, or 5000 - 500 - 2000 = 2500 from the end.
  const bend = {
    offsetFromStartMm: wall.direction === 'b' ? wall.edgeLenMm - offsetMm - chordMm : offsetMm,
    chordMm,
    sagittaMm,
    side: form.arcSideSelect.value === 'in' ? ('in' as const) : ('out' as const),
    idPrefix: uniqueIdPrefix(vertices, 'r'),
  }
  const edit = () => applyEdgeArc(vertices, wall.edgeIndex, bend)
  // If the edit fails, the message goes to the likelier cause: the chord when it is shorter than
  // the least edge, otherwise the sagitta.
  const near = chordMm < MIN_EDGE_MM ? form.arcChordInput : form.arcSagittaInput
  const plan = tryEdit(edit, TEXT.failed, near)
  if (plan.error !== undefined) return plan
  // An arc through another wall is a slip of the input, and no draft worth keeping.
  const check = validateContour(plan.vertices)
  return check.ok ? plan : { error: check.error, near: form.arcSagittaInput }
}

/** Half the chord is the sagitta of a semicircle. */
export function fillSemicircleSagitta(room: EstimateRoom, form: ArcForm): void {
  if (refuseUnmeasured(room, form.arcSagittaInput)) return
  const wall = arcWallChoice(room, form)
  if (!wall) {
    showRefusal({ error: TEXT.chooseWall, field: form.arcWallSelect })
    return
  }
  // On null the refusal is already on show, so the sagitta field keeps its text.
  const placement = arcPlacementMm(form, wall.edgeLenMm)
  if (!placement) return
  clearRefusal()
  // Only fills the field; the arc itself is added by the other button. A chord of 3000 mm gives a
  // sagitta of 1500 mm, and an empty chord counts as the wall's length less the offset.
  form.arcSagittaInput.value = lenInputMm(placement.chordMm / 2)
}

interface ArcWall {
  edgeIndex: number
  /** From the wall's start corner towards its end, or back. */
  direction: 'f' | 'b'
  edgeLenMm: number
}

export function arcWallChoice({ measurement }: EstimateRoom, form: ArcForm): ArcWall | null {
  const { vertices } = measurement
  const { edgeIndex, isFromEnd } = readWallChoice(form.arcWallSelect)
  const edgeLenMm = wallLengthMm(vertices, edgeIndex)
  // A wall's arc is kept on the vertex where the wall begins. A wall that is already bent is
  // refused here too, although the list offers straight ones only.
  if (edgeLenMm === null || vertices[edgeIndex]?.arc) return null
  return { edgeIndex, direction: isFromEnd ? 'b' : 'f', edgeLenMm }
}

interface ArcPlacement {
  /** From the chosen corner to the arc's near end. */
  offsetMm: number
  chordMm: number
}

/** Null: the form already shows what is wrong. */
export function arcPlacementMm(form: ArcForm, edgeLenMm: number): ArcPlacement | null {
  // Both outcomes are plain objects; the error key alone tells a refusal from a placement.
  const placement = readArcPlacement(form, edgeLenMm)
  if (!('error' in placement)) return placement
  showRefusal(placement)
  return null
}

/**
 * Shows nothing itself, so that planArc can return the refusal and arcPlacementMm can display it.
 */
function readArcPlacement(form: ArcForm, edgeLenMm: number): ArcPlacement | Refusal {
  const { arcOffsetInput, arcChordInput } = form
  const offset = parseLenOrZero(arcOffsetInput.value)
  if (offset === null) return { error: TEXT.badOffset, field: arcOffsetInput }
  const offsetMm = metersToMm(offset)
  // An empty chord means the rest of the wall, while text that can't be read is refused, so the
  // two must be told apart before the parsed value is used.
  const isWholeWall = arcChordInput.value.trim() === ''
  const typedMm = parseLenMm(arcChordInput.value)
  if (!isWholeWall && typedMm === null) return { error: TEXT.badChord, field: arcChordInput }
  // On a wall of 4000 mm with offset 500, an empty chord becomes 3500. An offset of 4000 leaves 0,
  // which the next check refuses.
  const chordMm = typedMm ?? edgeLenMm - offsetMm
  // An arc may end exactly at the far corner: 1000 + 3000 fits 4000 mm, 1500 + 3000 does not.
  if (chordMm <= 0 || offsetMm + chordMm > edgeLenMm)
    return { error: TEXT.noRoom, near: arcChordInput }
  return { offsetMm, chordMm }
}
