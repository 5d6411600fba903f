// Builds the editor from the open document: the customer's fields, the room cards, the common works.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import { byId } from '../../widgets/dom.ts'
import type { Occasion, Parts } from './edits.ts'
import { roomById } from './facts.ts'
import { recomputeAndRender } from './recount.ts'
import { renderRoom } from './rooms/card.ts'
import { renderCommonMenu, renderItemsList } from './rooms/lines/items.ts'
import { revalidateMeasurement } from './rooms/shape/verdicts.ts'
import { openDraft, state } from './state.ts'
import { renderDiscount } from './totals.ts'
import { captureEditorView, restoreEditorView } from './view-keeper.ts'

export function redrawEditor(what?: Parts | Occasion) {
  if (typeof what === 'object') redrawParts(what)
  else redrawAll(what)
}

function redrawAll(occasion?: Occasion) {
  const preserveForms = occasion !== 'another unit' // A half-typed 2 that meant metres is no 2 centimetres.
  const view = occasion === 'another document' ? null : captureEditorView({ preserveForms })
  renderCustomerFields()
  renderRoomCards()
  renderCommonItems()
  renderDiscount()
  recomputeAndRender()
  if (view) restoreEditorView(view)
}

/** Only what has changed, so that nobody who types elsewhere notices. */
function redrawParts({ roomIds = [], commonItems = false, order = false }: Parts) {
  // Where rooms only come or go, the browser keeps what is in sight, and the focus, better than any script.
  const isRebuilt = roomIds.length > 0 || commonItems || order
  const view = isRebuilt ? captureEditorView({ roomIds }) : null
  if (order) {
    renderCustomerFields()
    renderDiscount()
  }
  replaceRoomCards(roomIds)
  if (commonItems) renderCommonItems()
  recomputeAndRender()
  if (view) restoreEditorView(view)
}

export function renderCustomerFields() {
  const { customer, notes } = openDraft()
  const fields = { ...customerFields(), notes: byId<HTMLTextAreaElement>('estimate-notes') }
  const texts = { ...customer, notes }
  for (const [name, field] of Object.entries(fields)) {
    const text = texts[name as keyof typeof fields] ?? ''
    // A blank at the end stays: who has just typed it goes on with the next word.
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

/** All other cards keep their elements, and their place as long as the order of the rooms allows it. */
function replaceRoomCards(changed: readonly string[]) {
  for (const [id, { card }] of [...state.roomDom]) {
    if (roomById(id) && !changed.includes(id)) continue
    card.remove()
    state.roomDom.delete(id)
  }
  const list = byId('rooms-list')
  let next = list.firstElementChild
  for (const room of openDraft().rooms) {
    const card = state.roomDom.get(room.id)?.card ?? newCard(room)
    // Notes about what is wrong with a room may stand between the cards.
    while (next && !next.matches('.estimate-room')) next = next.nextElementSibling
    if (card === next) next = next.nextElementSibling
    else list.insertBefore(card, next)
  }
}

function newCard(room: EstimateRoom): HTMLElement {
  revalidateMeasurement(room)
  return renderRoom(room)
}

function renderCommonItems() {
  renderItemsList(byId('common-items-list'), openDraft().commonItems, null)
  renderCommonMenu()
}
