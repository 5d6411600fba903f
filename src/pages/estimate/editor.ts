// Builds the editor from the open document: the customer's fields, the room cards, the common works.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { byId } from '../../widgets/dom.ts'
import { roomById } from './facts.ts'
import { type EditorParts, operations } from './operations.ts'
import { recomputeAndRender } from './recount.ts'
import { renderAddItemControl, renderItemsList } from './rooms/lines/items.ts'
import { revalidateMeasurement } from './rooms/shape/verdicts.ts'
import { openDraft, state } from './state.ts'
import { renderDiscount } from './totals.ts'
import { captureEditorView, restoreEditorView } from './view-keeper.ts'

export function renderAll({ preserveView = true, preserveForms = true } = {}) {
  const view = preserveView ? captureEditorView({ preserveForms }) : null
  renderCustomerFields()
  renderRoomCards()
  renderCommonItems()
  renderDiscount()
  recomputeAndRender()
  if (view) restoreEditorView(view)
}

/** Only what a save or somebody else has changed, so that nobody who types elsewhere notices. */
export function renderParts({ roomIds, commonItems, order = false }: EditorParts) {
  const view = captureEditorView({ roomIds })
  if (order) {
    renderCustomerFields()
    renderDiscount()
  }
  replaceRoomCards(roomIds)
  if (commonItems) renderCommonItems()
  recomputeAndRender()
  restoreEditorView(view)
}

export function renderCustomerFields() {
  const { customer, notes } = openDraft()
  const fields = { ...customerFields(), notes: byId<HTMLTextAreaElement>('estimate-notes') }
  const texts = { ...customer, notes }
  for (const [name, field] of Object.entries(fields)) {
    const text = texts[name as keyof typeof fields] ?? ''
    // Who has just typed a blank goes on with the next word.
    if (field.value.trim() !== text.trim()) field.value = text
  }
  state.customerDatePicker?.refresh()
  updateCustomerPreview()
}

export const customerFields = () => ({
  name: byId<HTMLInputElement>('customer-name'),
  phone: byId<HTMLInputElement>('customer-phone'),
  address: byId<HTMLInputElement>('customer-address'),
  date: byId<HTMLInputElement>('customer-date'),
  employee: byId<HTMLInputElement>('customer-employee'),
})

export function updateCustomerPreview() {
  byId('customer-preview').textContent = openDraft().customer.name?.trim() || 'Добавить данные'
}

function renderRoomCards() {
  state.roomDom.clear()
  byId('rooms-list').replaceChildren(...openDraft().rooms.map(newCard))
}

/** All others keep their elements, and their place as long as the order of the rooms allows it. */
function replaceRoomCards(changed: string[]) {
  for (const [id, { card }] of [...state.roomDom]) {
    if (roomById(id) && !changed.includes(id)) continue
    card.remove()
    state.roomDom.delete(id)
  }
  const list = byId('rooms-list')
  for (const [place, room] of openDraft().rooms.entries()) {
    const card = state.roomDom.get(room.id)?.card ?? newCard(room)
    const present = list.children[place] ?? null
    if (card !== present) list.insertBefore(card, present)
  }
}

function newCard(room: EstimateRoom): HTMLElement {
  revalidateMeasurement(room)
  return operations.renderRoom(room)
}

function renderCommonItems() {
  renderItemsList(byId('common-items-list'), openDraft().commonItems, null)
  renderCommonMenu()
}

export function renderCommonMenu() {
  renderAddItemControl(
    byId<HTMLDetailsElement>('common-add-item'),
    state.itemCatalog.commonItems,
    byId('common-items-list'),
    openDraft().commonItems,
    null,
  )
}
