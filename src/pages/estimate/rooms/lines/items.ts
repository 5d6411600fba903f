// The lists of priced lines, of a room or of the whole object, and the menu from which lines are added.

import { catalogPriceForCurrency } from '../../../../core/estimate-calculation/index.ts'
import type { EstimateItem, EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { localId } from '../../../../data/ids.ts'
import { $, byId, el, scrollToElement } from '../../../../widgets/dom.ts'
import type { QuickAddItem } from '../../catalogue.ts'
import { edited, redraw } from '../../edits.ts'
import { estimateCurrency, roomById } from '../../facts.ts'
import { openDraft, state } from '../../state.ts'
import type { RoomDom } from '../room-dom.ts'
import { offerUndo } from '../undo-notice.ts'
import { applyLinkedQuantity, createItemRow, DEFAULT_UNIT } from './item-row.ts'

const TEXT = {
  addToRoom: '+ Добавить',
  addToObject: '+ Добавить работу',
  ownLine: '+ Своя строка',
  removed: (label: string) => (label ? `Строка «${label}» удалена` : 'Строка удалена'),
  otherCurrency: (company: string, estimate: string) =>
    `Прайс в ${company}, смета в ${estimate}. Цены новых строк укажите вручную.`,
}

/** `room` is null for the works of the whole object, here and below. */
export function renderItemsList(
  container: HTMLElement,
  items: readonly EstimateItem[],
  room: EstimateRoom | null,
): void {
  container.replaceChildren(...items.map((item) => listRow(item, room)))
}

export function addItemToList(
  container: HTMLElement,
  items: EstimateItem[],
  room: EstimateRoom | null,
  prefill: QuickAddItem | null,
): void {
  const item = newItem(room, prefill)
  items.push(item)
  container.append(listRow(item, room))
  edited()
}

const listRow = (item: EstimateItem, room: EstimateRoom | null) =>
  createItemRow(item, room, (row) => removeItem(item, room, row))

function removeItem(item: EstimateItem, room: EstimateRoom | null, row: HTMLElement) {
  const items = room ? room.items : openDraft().commonItems
  const place = items.findIndex(({ id }) => id === item.id)
  // The list is changed in place: the menu below it adds to this very list.
  if (place >= 0) items.splice(place, 1)
  const neighbour = row.nextElementSibling ?? row.previousElementSibling
  const next = neighbour
    ? $('[data-role="remove"]', neighbour)
    : $('summary', row.parentElement?.nextElementSibling ?? row)
  row.remove()
  // A pressed button that is gone would leave the keyboard at the top of the page.
  next?.focus({ preventScroll: true })
  edited()
  const putBack = () => putItemBack(item, room?.id, place)
  offerUndo('removed-line', TEXT.removed(item.label.trim()), putBack)
}

/** Looks the room up by its id: its record may be another one by now, and its shape as well. */
function putItemBack(item: EstimateItem, roomId: string | undefined, place: number) {
  const room = roomId === undefined ? null : roomById(roomId)
  if (room === undefined) return
  const items = room ? room.items : openDraft().commonItems
  if (items.some(({ id }) => id === item.id)) return
  if (room) applyLinkedQuantity(item, room.measurement.calculated)
  items.splice(place, 0, item)
  redraw({ roomIds: room ? [room.id] : [], commonItems: !room })
  edited('text')
  $(`[data-item-id="${CSS.escape(item.id)}"] [data-role="remove"]`)?.focus()
}

/** A line from the price list, or an empty one. */
export function newItem(room: EstimateRoom | null, entry: QuickAddItem | null): EstimateItem {
  const item: EstimateItem = {
    id: localId('item'),
    priceItemId: entry?.id ?? null,
    label: entry?.label ?? '',
    unit: entry?.unit || DEFAULT_UNIT,
    quantity: 0,
    quantitySource: (room && entry?.quantitySource) || 'manual',
    unitPriceKopecks: catalogPriceForCurrency(entry, state.companyCurrency, estimateCurrency()),
    notes: '',
  }
  if (item.quantitySource !== 'manual') applyLinkedQuantity(item, room?.measurement.calculated)
  else if (entry) item.quantity = 1
  return item
}

// --- The menu below a list

export const createAddItemControl = (): HTMLDetailsElement =>
  furnishAddItemControl(el('details', { className: 'estimate-add-item' }), TEXT.addToRoom)

function furnishAddItemControl(control: HTMLDetailsElement, title: string): HTMLDetailsElement {
  control.append(
    el('summary', { className: 'secondary-button', textContent: title }),
    el('div', { className: 'estimate-add-item-menu' }),
  )
  // Near the totals the menu would open out of sight.
  control.addEventListener('toggle', () => control.open && scrollToElement(control, 'nearest'))
  return control
}

/** Call it again when the company's price list arrives. */
export function renderRoomMenu({ addItemControl, itemsContainer }: RoomDom, room: EstimateRoom) {
  const { roomItems } = state.itemCatalog
  renderAddItemControl(addItemControl, roomItems, itemsContainer, room.items, room)
}

/** The menu of works for the whole object. */
export function renderCommonMenu() {
  renderAddItemControl(
    byId<HTMLDetailsElement>('common-add-item'),
    state.itemCatalog.commonItems,
    byId('common-items-list'),
    openDraft().commonItems,
    null,
  )
}

/** Fills the menu anew; the page's own control for common works comes without one. */
function renderAddItemControl(
  details: HTMLDetailsElement,
  catalog: readonly QuickAddItem[],
  itemsContainer: HTMLElement,
  itemsArray: EstimateItem[],
  room: EstimateRoom | null,
): void {
  if (!details.firstElementChild) furnishAddItemControl(details, TEXT.addToObject)
  const add = (entry: QuickAddItem | null) => {
    addItemToList(itemsContainer, itemsArray, room, entry)
    details.open = false
    // The pressed button is out of sight now, and an own line begins with its name.
    const name = $('[data-role="label"]', itemsContainer.lastElementChild ?? details)
    ;(entry ? $('summary', details) : name)?.focus()
    // The menu was long: without it the new line may lie above what is in sight.
    name?.scrollIntoView({ block: 'nearest' })
  }
  const option = (textContent: string, entry: QuickAddItem | null) => {
    const className = `estimate-add-item-option${entry ? '' : ' estimate-add-item-custom'}`
    const button = el('button', { type: 'button', className, textContent })
    button.addEventListener('click', () => add(entry))
    return button
  }
  $('.estimate-add-item-menu', details)?.replaceChildren(
    ...currencyNote(),
    ...catalog.map((entry) => option(entry.label, entry)),
    option(TEXT.ownLine, null),
  )
}

function currencyNote(): HTMLElement[] {
  const [company, estimate] = [state.companyCurrency, estimateCurrency()]
  if (company === estimate) return []
  return [el('p', { className: 'hint', textContent: TEXT.otherCurrency(company, estimate) })]
}
