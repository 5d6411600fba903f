// The furniture's panel: the form for a new piece, the list, and the form of the selected piece.

import { FURNITURE_LABELS, type ProjectItem } from '../../../core/furniture-shapes/index.ts'
import {
  changedItem,
  hasGlassFronts,
  newItem,
  templateFor,
  templateWithFronts,
} from '../../../core/three-d-project/index.ts'
import { newItemId } from '../../../data/ids.ts'
import { byId } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { projectRoom, selectedItem } from '../facts.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { fillForm, input, readForm, select, stepFinely, typed } from './fields.ts'
import { applyBeforeMove, applyByHand, applyTyped, keepOnSave, pressOnEnter } from './forms.ts'
import {
  addItem,
  deleteSelectedItem,
  dropItem,
  replaceItem,
  selectItem,
  setTransformMode,
} from './items.ts'
import { createRows, type Row } from './rows.ts'

const TEXT = {
  details: ({ width, depth, height, x, z }: ProjectItem) =>
    `${width} × ${depth} × ${height} м · X ${x}, Z ${z}`,
  nudge: 'Передвинуть на 25 см',
  foundItself:
    'Предмет поставлен на свободное место. Его можно перетащить мышкой прямо в комнате; размеры, поворот и цвет — ниже.',
  added: 'Предмет добавлен. Уточните размеры, поворот и цвет ниже.',
  othersStays: (type: ProjectItem['type']) =>
    ` Предмет «${FURNITURE_LABELS[type]}» остался как был: его правки не подошли.`,
  applied: 'Изменения применены.',
}

const NUDGES = [
  { text: '←', name: 'На 25 см влево', x: -0.25, z: 0 },
  { text: '→', name: 'На 25 см вправо', x: 0.25, z: 0 },
  { text: '↑', name: 'На 25 см вверх по плану', x: 0, z: -0.25 },
  { text: '↓', name: 'На 25 см вниз по плану', x: 0, z: 0.25 },
]

const NEW = {
  type: 'obstacle-type',
  x: 'obstacle-x',
  z: 'obstacle-z',
  width: 'obstacle-width',
  depth: 'obstacle-depth',
  height: 'obstacle-height',
}
const SELECTED = {
  x: 'edit-obstacle-x',
  z: 'edit-obstacle-z',
  width: 'edit-obstacle-width',
  depth: 'edit-obstacle-depth',
  height: 'edit-obstacle-height',
  rotationY: 'edit-obstacle-rotation',
  elevation: 'edit-obstacle-elevation',
  color: 'edit-obstacle-color',
  topColor: 'edit-obstacle-top-color',
}
const METRES = ['x', 'z', 'width', 'depth', 'height', 'elevation'] as const
const FRONTS = { fronts: 'edit-kitchen-front' }
const ITEM_FORM = {
  fields: { ...SELECTED, ...FRONTS },
  isEditing: () => selectedItem() !== null,
  leaveUntyped: showForm,
  apply: applyForm,
}

let showList: (rows: readonly Row[]) => void

export function wireFurniture() {
  const nudges = NUDGES.map(({ text, name, x, z }) => ({
    text,
    name,
    title: TEXT.nudge,
    isRepeated: true,
    press: (id: string) => nudge(id, x, z),
  }))
  showList = createRows(byId('obstacle-list'), nudges, selectItem)
  select(NEW.type).addEventListener('change', offerSizes)
  offerSizes()
  const buttons: Record<string, () => void> = {
    'add-obstacle': add,
    'apply-obstacle-edit': () => applyByHand(ITEM_FORM),
    'cancel-obstacle-edit': cancelEdit,
    'delete-selected-obstacle': deleteByButton,
    'rotate-obstacle-left': () => rotateSelectedItem(-90),
    'rotate-obstacle-right': () => rotateSelectedItem(90),
    'transform-translate': () => setTransformMode('translate'),
    'transform-rotate': () => setTransformMode('rotate'),
  }
  for (const [id, press] of Object.entries(buttons)) byId(id).addEventListener('click', press)
  byId('object-editor').addEventListener('input', leaveRefusedTurn)
  for (const name of METRES) stepFinely(input(SELECTED[name]))
  pressOnEnter(NEW, 'add-obstacle')
  pressOnEnter(SELECTED, 'apply-obstacle-edit')
  keepOnSave(ITEM_FORM)
}

export function refreshFurniture() {
  showList(
    state.design.obstacles.map((item) => ({
      id: item.id,
      title: FURNITURE_LABELS[item.type],
      details: TEXT.details(item),
      isMarked: item.id === state.screen.selectedItemId,
    })),
  )
  showForm()
}

function nudge(id: string, x: number, z: number) {
  const { item, refusal } = takeItem(id)
  if (item) dropItem(item, { x: item.x + x, z: item.z + z }, refusal)
}

// ---- A new piece ----

function offerSizes() {
  const { width, depth, height } = templateFor(typed(NEW.type))
  fillForm(NEW, { width, depth, height })
}

function add() {
  const other = selectedItem()
  const refusal = applyItemForm() // The new piece gets the form, and a place beside the selected one.
  const { value, error } = newItem(projectRoom(), readForm(NEW), newItemId)
  if (error !== undefined) return operations.say('object-status', error, 'refused')
  if (refusal) fillAnew()
  addItem(value.item)
  const text = value.foundItself ? TEXT.foundItself : TEXT.added
  operations.say('object-status', text + (other && refusal ? TEXT.othersStays(other.type) : ''))
}

// ---- The selected piece ----

let shown: ProjectItem | null = null

/** Fields whose value is still the same in the item keep what is typed there: it may not have been applied yet. */
function showForm() {
  const item = selectedItem()
  const before = shown?.id === item?.id ? shown : null
  shown = item
  byId('object-editor').classList.toggle('is-hidden', item === null)
  if (!item || item === before) return
  setText(byId('object-editor-title'), FURNITURE_LABELS[item.type])
  const names = Object.keys(SELECTED) as (keyof typeof SELECTED)[]
  const changed = names.filter((name) => item[name] !== before?.[name])
  fillForm(SELECTED, Object.fromEntries(changed.map((name) => [name, item[name]])))
  byId('edit-kitchen-front-label').classList.toggle('is-hidden', item.type !== 'kitchen_wall')
  if (item.templateId !== before?.templateId)
    fillForm(FRONTS, { fronts: hasGlassFronts(item) ? 'glass' : 'solid' })
}

function deleteByButton() {
  deleteSelectedItem()
  // The pressed button is gone with the form. A key that is pressed once more only opens this list.
  byId(NEW.type).focus({ preventScroll: true })
}

function leaveRefusedTurn({ target }: Event) {
  if (target === input(SELECTED.rotationY)) shown = selectedItem() // Or `showForm` would undo the typing.
  showForm()
}

function fillAnew() {
  shown = null
  showForm()
}

function cancelEdit() {
  operations.say('object-status', '')
  fillAnew()
}

function applyForm(): string {
  const item = selectedItem()
  if (!item) return ''
  const templateId = templateWithFronts(item, readForm(FRONTS).fronts === 'glass')
  const form = { ...readForm(SELECTED), templateId }
  const { value, error } = changedItem(projectRoom(), item, form, newItemId)
  if (error !== undefined) {
    operations.say('object-status', error, 'refused')
    return error
  }
  replaceItem(value)
  // A size beyond its limits has become the limit.
  fillAnew()
  operations.say('object-status', TEXT.applied)
  return ''
}

export const applyItemForm = () => applyTyped(ITEM_FORM)

/**
 * Before the item is moved: what was typed for it counts, or its form would bring the old place and size back later.
 * What is refused there stays typed, and the reason is to be said once the item has been let go.
 */
export function takeItem(id: string): { item: ProjectItem | undefined; refusal: string } {
  const refusal = id === state.screen.selectedItemId ? applyBeforeMove(ITEM_FORM) : ''
  operations.refreshNow() // The scene must show the item as it was typed.
  return { item: state.design.obstacles.find((item) => item.id === id), refusal }
}

/**
 * Turns the item and applies whatever else stands in the form. A refused turn stays in its field, beside the reason,
 * but counts as not typed: it must stop no save, and no other size.
 */
export function rotateSelectedItem(degrees: number) {
  const item = selectedItem()
  if (!item) return
  const rotationY = item.rotationY + degrees
  fillForm(SELECTED, { rotationY })
  if (applyForm()) shown = { ...item, rotationY }
}
