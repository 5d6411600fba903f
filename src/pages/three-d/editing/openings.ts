// Doors and windows: a form and a list for a room that is drawn here, a plain list for a measured one.

import type { SpecOpening } from '../../../core/room-spec/types.ts'
import { withOpening } from '../../../core/three-d-project/index.ts'
import type { ProjectOpening } from '../../../core/three-d-room/types.ts'
import { newItemId } from '../../../data/ids.ts'
import { byId } from '../../../widgets/dom.ts'
import { operations } from '../operations.ts'
import { edit } from '../project/record.ts'
import { state } from '../state.ts'
import { fillForm, input, readForm, typed } from './fields.ts'
import { applyByHand, applyTyped, keepOnSave, pressOnEnter } from './forms.ts'
import { createRows, type Row, showFormState } from './rows.ts'

const TEXT = {
  add: 'Добавить проём',
  edit: 'Изменить',
  remove: 'Удалить',
  editing: 'Измените параметры и примените правки.',
  doorSizes: 'Для двери задана высота 2,1 м и привязка к полу.',
  done: (type: string, wasEdited: boolean) =>
    `${type === 'door' ? 'Дверь' : 'Окно'} ${wasEdited ? 'обновлено' : 'добавлено'}.`,
  title: (kind: string, wall: string | number) => `${kind} · стена ${wall}`,
  details: (width: string | number, height: string | number, sill: string | number) =>
    `${width} × ${height} м · от пола ${sill} м`,
}

const KINDS = new Map<string, string>([
  ['door', 'Дверь'],
  ['window', 'Окно'],
  ['glass_door', 'Стеклянная дверь'],
  ['glass_door_balcony', 'Балконная дверь'],
])
const kindOf = (type: string) => KINDS.get(type) ?? 'Проём'

const FIELDS = {
  type: 'opening-type',
  wall: 'opening-wall',
  offset: 'opening-offset',
  width: 'opening-width',
  height: 'opening-height',
  sill: 'opening-sill',
}
const BUTTONS = { apply: 'add-opening', cancel: 'cancel-opening-edit', add: TEXT.add }
const FORM = {
  fields: FIELDS,
  isEditing: () => state.screen.editingOpeningId !== null,
  apply: applyForm,
}

let showList: (rows: readonly Row[]) => void

export function wireOpenings() {
  showList = createRows(byId('opening-list'), [
    { text: '✎', title: TEXT.edit, press: startEdit },
    { text: '×', title: TEXT.remove, press: removeOpening },
  ])
  byId(FIELDS.type).addEventListener('change', offerSizes)
  byId(BUTTONS.apply).addEventListener('click', () => applyByHand(FORM))
  byId(BUTTONS.cancel).addEventListener('click', () => endEdit())
  pressOnEnter(FIELDS, BUTTONS.apply)
  keepOnSave(FORM)
}

export function refreshOpenings() {
  const { roomSpec } = state.stored
  showList(roomSpec ? roomSpec.openings.map(measuredRow) : state.design.openings.map(ownRow))
  showFormState(BUTTONS, state.screen.editingOpeningId !== null)
}

const ownRow = ({ id, type, wallIndex, width, height, sill }: ProjectOpening): Row => ({
  id,
  title: TEXT.title(kindOf(type), wallIndex + 1),
  details: TEXT.details(width, height, sill),
  isMarked: id === state.screen.editingOpeningId,
})

function measuredRow({ id, type, wallLabel, ...sizes }: SpecOpening): Row {
  const [width = '', height = '', sill = ''] = [sizes.width, sizes.height, sizes.sill].map(
    (metres) => metres.toFixed(2),
  )
  return {
    id,
    title: TEXT.title(kindOf(type), wallLabel),
    details: TEXT.details(width, height, sill),
    isFixed: true,
  }
}

// ---- The form ----

function offerSizes() {
  const isDoor = typed(FIELDS.type) === 'door'
  fillForm(
    FIELDS,
    isDoor ? { width: 0.9, height: 2.1, sill: 0 } : { width: 1.2, height: 1.2, sill: 0.9 },
  )
  input(FIELDS.sill).disabled = isDoor
  operations.say('opening-status', isDoor ? TEXT.doorSizes : '')
}

function startEdit(id: string) {
  if (applyTyped(FORM)) return
  const opening = state.design.openings.find((one) => one.id === id)
  if (!opening) return
  const { type, wallIndex, offset, width, height, sill } = opening
  fillForm(FIELDS, { type, wall: wallIndex + 1, offset, width, height, sill })
  input(FIELDS.sill).disabled = type === 'door'
  state.screen.editingOpeningId = id
  operations.say('opening-status', TEXT.editing)
  refreshOpenings()
}

function endEdit(said = '') {
  state.screen.editingOpeningId = null
  operations.say('opening-status', said)
  refreshOpenings()
}

function applyForm(): string {
  const editedId = state.screen.editingOpeningId
  const form = readForm(FIELDS)
  const wallIndex = Number(form.wall) - 1
  const { value, error } = withOpening(
    state.design,
    { ...form, wallIndex },
    { editedId, newId: newItemId },
  )
  if (error !== undefined) {
    operations.say('opening-status', error, 'refused')
    return error
  }
  edit({ openings: value })
  endEdit(TEXT.done(form.type, editedId !== null))
  return ''
}

function removeOpening(id: string) {
  edit({ openings: state.design.openings.filter((opening) => opening.id !== id) })
  if (id === state.screen.editingOpeningId) endEdit()
  else operations.say('opening-status', '')
}
