// Lines of light in the ceiling: the form that adds or changes one, and their list.

import { itemFitsPolygon, lightLineFootprint } from '../../../core/plan-items.ts'
import { lampPlaces, withLightLine } from '../../../core/three-d-project/index.ts'
import type { ProjectLightLine } from '../../../core/three-d-project/types.ts'
import { newItemId } from '../../../data/ids.ts'
import { byId, scrollToElement } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import { fillForm, readForm } from './fields.ts'
import { applyByHand, applyTyped, keepOnSave, pressOnEnter } from './forms.ts'
import { createRows, type Row, showFormState } from './rows.ts'

const TEXT = {
  add: 'Добавить световую линию',
  edit: 'Изменить',
  remove: 'Удалить',
  title: 'Световая линия',
  details: ({ length, x, z, angle }: ProjectLightLine) =>
    `${length} м · X ${x}, Z ${z} · ${angle}°`,
  done: 'Световая линия обновлена.',
  count: (lines: number) => ` Всего линий: ${lines}.`,
}

const FIELDS = {
  x: 'light-line-x',
  z: 'light-line-z',
  length: 'light-line-length',
  angle: 'light-line-angle',
}
const BUTTONS = { apply: 'add-light-line', cancel: 'cancel-light-line-edit', add: TEXT.add }
const FORM = {
  fields: FIELDS,
  isEditing: () => state.screen.editingLightLineId !== null,
  apply: applyForm,
}

let showList: (rows: readonly Row[]) => void

export function wireLightLines() {
  showList = createRows(byId('light-line-list'), [
    { text: '✎', title: TEXT.edit, press: startEdit },
    { text: '×', title: TEXT.remove, press: removeLine },
  ])
  byId(BUTTONS.apply).addEventListener('click', () => applyByHand(FORM))
  byId(BUTTONS.cancel).addEventListener('click', () => markEdited(null))
  pressOnEnter(FIELDS, BUTTONS.apply)
  keepOnSave(FORM)
}

export function refreshLightLines() {
  const { editingLightLineId } = state.screen
  showList(
    state.design.lightLines.map((line) => ({
      id: line.id,
      title: TEXT.title,
      details: TEXT.details(line),
      isMarked: line.id === editingLightLineId,
    })),
  )
  showFormState(BUTTONS, editingLightLineId !== null)
}

/** A measured room has one of its corners at 0 and 0, where no line fits: there a new line begins in the middle. */
export function clearLightLineForm() {
  if (FORM.isEditing()) return // A room that goes on as a new project keeps the line that is being changed.
  const { design } = state
  const { roomSpec } = state.stored
  const [place] = roomSpec
    ? lampPlaces({ ...design, roomSpec, fixturePositions: [] }, 'chandelier')
    : []
  const line = { x: 0, z: 0, ...place, length: 1.5 }
  const fits = (angle: number) =>
    itemFitsPolygon(lightLineFootprint({ ...line, angle }), design.contour)
  fillForm(FIELDS, { ...line, angle: [0, 90].find(fits) ?? 0 })
}

function markEdited(id: string | null) {
  state.screen.editingLightLineId = id
  refreshLightLines()
}

function startEdit(id: string) {
  if (applyTyped(FORM)) return
  const line = state.design.lightLines.find((one) => one.id === id)
  if (!line) return
  const { x, z, length, angle } = line
  fillForm(FIELDS, { x, z, length, angle })
  markEdited(id)
}

function applyForm(): string {
  const { editingLightLineId: editedId } = state.screen
  const typed = readForm(FIELDS)
  const { value, error } = withLightLine(state.design, typed, { editedId, newId: newItemId })
  if (error !== undefined) {
    operations.say('object-status', error, 'refused')
    return error
  }
  edit({ lightLines: value })
  markEdited(null)
  const added = editedId === null && byId('light-line-list').lastElementChild
  if (added) scrollToElement(added, 'nearest')
  operations.say('object-status', TEXT.done + (added ? TEXT.count(value.length) : ''))
  return ''
}

function removeLine(id: string) {
  edit({ lightLines: state.design.lightLines.filter((line) => line.id !== id) })
  if (id === state.screen.editingLightLineId) markEdited(null)
}
