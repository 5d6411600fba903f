// The form that adds a niche or a bump anywhere along a side of the room.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import {
  applyEdgeFeature,
  metersToMm,
  uniqueIdPrefix,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { el, wrapField } from '../../../../widgets/dom.ts'
import { fieldRow, fillSelect } from '../../../../widgets/parts.ts'
import { parseLenMm, parseLenOrZero } from '../../numbers/lengths.ts'
import { renderEdgeOptions } from './choices.ts'
import {
  type ContourPlan,
  carryOut,
  example,
  featureKind,
  formActions,
  lengthField,
  readIndex,
  titledForm,
  tryEdit,
} from './shape-forms.ts'

const TEXT = {
  title: 'Ниша/выступ на стене (не в углу)',
  chooseSide: 'Выберите сторону контура.',
  badOffset: 'Введите отступ от начала стороны (0 или больше).',
  badSize: 'Введите ширину и глубину ниши/выступа числом больше нуля.',
  failed: 'Не удалось добавить нишу/выступ.',
}

/**
 * `planEdgeFeature` reads these fields when the button is pressed, and no other copy of what was
 * typed is kept.
 */
export interface EdgeForm {
  edgeSelect: HTMLSelectElement
  edgeOffsetInput: HTMLInputElement
  edgeWidthInput: HTMLInputElement
  edgeDepthInput: HTMLInputElement
  edgeKindSelect: HTMLSelectElement
  refresh(): void
}

/**
 * `ui` is put together before the block, because the button's handler hands it on to the action.
 */
export function createEdgeForm(room: EstimateRoom) {
  const [edgeSelect, edgeKindSelect] = [el('select'), el('select')]
  const offset = lengthField('Отступ от начала стороны', example('1.5'))
  const width = lengthField('Ширина', example('1'))
  const depth = lengthField('Глубина', example('0.2'))
  // The niche stands first and is therefore what an untouched list gives.
  fillSelect(edgeKindSelect, [
    { value: 'notch', text: 'Ниша (внутрь)' },
    { value: 'bump', text: 'Выступ (наружу)' },
  ])
  // The contour that the list was last filled from. Null differs from any contour, so the first
  // refresh fills the list.
  let vertices: readonly ContourVertex[] | null = null
  const ui: EdgeForm = {
    edgeSelect,
    edgeKindSelect,
    edgeOffsetInput: offset.input,
    edgeWidthInput: width.input,
    edgeDepthInput: depth.input,
    // Compares the array itself, not its corners: a contour has to be replaced by a new array for
    // the list to follow it.
    refresh() {
      // A refilled list has its first wall chosen: while the walls are the same, the chosen one must stay.
      if (vertices === room.measurement.vertices) return
      vertices = room.measurement.vertices
      renderEdgeOptions(edgeSelect, room)
    },
  }
  // The last argument, false, leaves this form without an undo button of its own.
  const block = titledForm(
    TEXT.title,
    wrapField('Сторона', edgeSelect),
    offset.wrap,
    fieldRow(width.wrap, depth.wrap),
    wrapField('Тип', edgeKindSelect),
    formActions(room, 'Добавить нишу/выступ', () => addEdgeFeatureAction(room, ui), false),
  )
  ui.refresh()
  return { block, ui }
}

/**
 * The order matters: a refusal for a room without sizes stands at the first input. All three are
 * emptied once the contour is taken, while the two lists are not touched here.
 */
export function addEdgeFeatureAction(room: EstimateRoom, form: EdgeForm): void {
  const { edgeOffsetInput, edgeWidthInput, edgeDepthInput } = form
  carryOut(room, planEdgeFeature(room, form), [edgeOffsetInput, edgeWidthInput, edgeDepthInput])
}

/**
 * Only works out the new contour; the room stays as it is until `carryOut` takes the plan.
 */
export function planEdgeFeature({ measurement }: EstimateRoom, form: EdgeForm): ContourPlan {
  const { vertices } = measurement
  const edgeIndex = readIndex(form.edgeSelect)
  // This one comes in metres and the two below in millimetres. An empty offset is 0, and null
  // means a text that is no length.
  const offset = parseLenOrZero(form.edgeOffsetInput.value)
  const widthMm = parseLenMm(form.edgeWidthInput.value)
  const depthMm = parseLenMm(form.edgeDepthInput.value)
  if (!Number.isInteger(edgeIndex)) return { error: TEXT.chooseSide, field: form.edgeSelect }
  if (offset === null) return { error: TEXT.badOffset, field: form.edgeOffsetInput }
  if (widthMm === null || depthMm === null) {
    // When both are missing, the width is marked, as it comes first in the form.
    const field = widthMm === null ? form.edgeWidthInput : form.edgeDepthInput
    return { error: TEXT.badSize, field }
  }
  // An offset of 1.5 m goes in as 1500. The prefix must be new to this contour, since doors and
  // seams find their walls by the corners' names.
  const feature = {
    offsetFromStartMm: metersToMm(offset),
    widthMm,
    depthMm,
    kind: featureKind(form.edgeKindSelect),
    idPrefix: uniqueIdPrefix(vertices, 'e'),
  }
  // Handed over uncalled, so that a throw from the geometry happens inside `tryEdit` and becomes a
  // refusal.
  const edit = () => applyEdgeFeature(vertices, edgeIndex, feature)
  return tryEdit(edit, TEXT.failed, form.edgeWidthInput)
}
