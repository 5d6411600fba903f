// Builds the editor from the open document: the customer's fields, the room cards, the common works.

import { byId } from '../../widgets/dom.ts'
import { roomById } from './facts.ts'
import { operations } from './operations.ts'
import { recomputeAndRender } from './recount.ts'
import { renderAddItemControl, renderItemsList } from './rooms/items.ts'
import { revalidateMeasurement } from './rooms/verdicts.ts'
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

/** Only what a save changed, so that nobody who types elsewhere notices. */
export function renderParts({ roomIds, commonItems }: { roomIds: string[]; commonItems: boolean }) {
  const view = captureEditorView({ roomIds })
  for (const id of roomIds) {
    const room = roomById(id)
    const card = state.roomDom.get(id)?.card
    if (!room || !card) continue
    revalidateMeasurement(room)
    card.replaceWith(operations.renderRoom(room))
  }
  if (commonItems) renderCommonItems()
  recomputeAndRender()
  restoreEditorView(view)
}

export function renderCustomerFields() {
  const { customer, notes } = openDraft()
  const fields = { ...customerFields(), notes: byId<HTMLTextAreaElement>('estimate-notes') }
  const texts = { ...customer, notes }
  for (const [name, field] of Object.entries(fields))
    field.value = texts[name as keyof typeof fields] ?? ''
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
  const cards = openDraft().rooms.map((room) => {
    revalidateMeasurement(room)
    return operations.renderRoom(room)
  })
  byId('rooms-list').replaceChildren(...cards)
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
