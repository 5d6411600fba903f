// The row of one priced line. It keeps nothing of its own but the typed text: every edit goes into the
// line at once, and a linked quantity comes from the room's geometry.

import {
  computeLineTotalKopecks,
  deriveLinkedQuantity,
  kopecksToRubles,
  LINKED_QUANTITY_SOURCES,
  rublesToKopecks,
} from '../../../core/estimate-calculation/index.ts'
import type { QuantitySource } from '../../../core/estimate-calculation/types.ts'
import type { EstimateItem, EstimateRoom } from '../../../core/estimate-model/types.ts'
import type { CalculatedFigures } from '../../../core/measurement-plan/types.ts'
import { $, el, wrapField } from '../../../widgets/dom.ts'
import { currencyMark, money } from '../facts.ts'
import { formatQtyForInput, parseDecimal } from '../lengths.ts'
import { operations } from '../operations.ts'
import { openDraft } from '../state.ts'
import { setCaption, setText } from './parts.ts'

export const DEFAULT_UNIT = 'шт.'
/**
 * Upper bound for a typed quantity: 2 500 000 is stored as 1 000 000, while the field keeps the
 * text as typed.
 */
const MAX_QUANTITY = 1_000_000

/**
 * The first of each pair becomes the option's value and is written into the line as it is, so it
 * must be a valid quantity source. The order here is the order in the menu.
 */
const SOURCE_TEXTS: [QuantitySource, string][] = [
  ['manual', 'вручную'],
  ['area', '= площадь'],
  ['perimeter', '= периметр'],
  ['perimeter-ceil', '= периметр ↑ целые м'],
  ['corners', '= число углов'],
  ['arcs', '= длина дуг'],
  ['cutouts', '= обход вырезов, м'],
  ['cutouts-count', '= число вырезов'],
]

const TEXT = {
  remove: 'Удалить строку',
  noPrice: 'цена не задана',
}

export type ItemRow = HTMLElement & {
  /** Shows the quantity anew after the geometry has changed it. */
  refreshDerived(): void
}

/**
 * One such object is shared by all handlers of a row, so they work on the same line and the same
 * elements without searching the row again.
 */
interface RowParts {
  item: EstimateItem
  room: EstimateRoom | null
  row: ItemRow
  label: HTMLInputElement
  quantity: HTMLInputElement
  unit: HTMLInputElement
  /** Lines of a room only. */
  source: HTMLSelectElement | null
  price: HTMLInputElement
  sum: HTMLElement
  remove: HTMLButtonElement
}

/** `room` is null for the works of the whole object. */
export function createItemRow(item: EstimateItem, room: EstimateRoom | null): ItemRow {
  // The row is filled from the line first and wired last. The method and the listeners are
  // attached to every copy separately, because cloning an element carries over neither.
  const row = copyRowPattern(room !== null)
  const parts: RowParts = { item, room, row, ...findParts(row) }
  const { label, quantity, unit, source, price } = parts
  row.dataset.itemId = item.id
  row.refreshDerived = () => refreshDerived(parts)
  setCaption(price, `Цена, ${currencyMark()}`)
  label.value = item.label
  quantity.value = formatQtyForInput(item.quantity)
  unit.value = item.unit
  if (source) source.value = item.quantitySource
  price.value = priceText(item.unitPriceKopecks)
  markSource(parts)
  showSum(parts)
  wireRow(parts)
  return row
}

function wireRow(parts: RowParts) {
  parts.label.addEventListener('input', () => applyLabel(parts))
  parts.quantity.addEventListener('input', () => applyQuantity(parts))
  parts.unit.addEventListener('input', () => applyUnit(parts))
  parts.source?.addEventListener('change', () => applySource(parts))
  parts.price.addEventListener('input', () => applyPrice(parts))
  parts.remove.addEventListener('click', () => removeRow(parts))
}

function applyLabel({ item, label }: RowParts) {
  item.label = label.value
  operations.scheduleSave()
}

function applyQuantity(parts: RowParts) {
  // A linked quantity belongs to the geometry; the field is disabled then too, and this keeps any
  // input event from overwriting it.
  if (isLinked(parts)) return
  // "-3" and unreadable text are both stored as 0. The field is not rewritten, so typing is not
  // disturbed.
  parts.item.quantity = typedQuantity(parts.quantity.value)
  showSum(parts)
  afterEdit()
}

/** Anything but a plain number counts as none. */
export const typedQuantity = (text: string) =>
  Math.min(MAX_QUANTITY, Math.max(0, parseDecimal(text) ?? 0))

function applyUnit({ item, unit }: RowParts) {
  // An emptied field stores the default unit but stays empty on the screen until the row is built
  // again.
  item.unit = unit.value || DEFAULT_UNIT
  operations.scheduleSave()
}

/** An empty field means that the price is not known yet, which is not a price of 0. */
export const typedPriceKopecks = (text: string) => (text.trim() ? rublesToKopecks(text) : null)

/**
 * An unknown price gives an empty field and a price of 0 gives "0", so the two stay apart when the
 * row is built again.
 */
const priceText = (kopecks: number | null) =>
  kopecks === null ? '' : String(kopecksToRubles(kopecks))

function applyPrice(parts: RowParts) {
  parts.item.unitPriceKopecks = typedPriceKopecks(parts.price.value)
  showSum(parts)
  afterEdit()
}

function applySource(parts: RowParts) {
  const { item, room, source } = parts
  // The source must be stored first: the linked quantity, the marking and the field below are all
  // worked out from it.
  item.quantitySource = source?.value as QuantitySource
  applyLinkedQuantity(item, room?.measurement.calculated)
  markSource(parts)
  refreshDerived(parts)
  afterEdit()
}

function removeRow({ item, room, row }: RowParts) {
  // The list is looked up at the moment of the click, and the line is found in it by id, not by a
  // remembered position, which other removals would have shifted. A line that is not found leaves
  // the list alone, since `splice(-1, 1)` would take out the last one.
  const items = room ? room.items : openDraft().commonItems
  const index = items.findIndex(({ id }) => id === item.id)
  // The list itself stays: the menu below it adds to this very list.
  if (index >= 0) items.splice(index, 1)
  row.remove()
  afterEdit()
}

function refreshDerived(parts: RowParts) {
  const { item, quantity } = parts
  // Only a linked quantity is written back; a manual one may be half typed, and reformatting it
  // would change the text under the cursor.
  if (isLinked(parts)) quantity.value = formatQtyForInput(item.quantity)
  showSum(parts)
}

const isLinked = ({ item, room }: RowParts) => room !== null && item.quantitySource !== 'manual'

function markSource(parts: RowParts) {
  const { item, room, row, quantity } = parts
  const source = LINKED_QUANTITY_SOURCES.find((linked) => linked === item.quantitySource)
  const kind = room ? 'has-source' : 'no-source'
  // Replaces the whole class list, so a class added to the row elsewhere is lost whenever the
  // source is marked. A source that is not among the linked ones is marked as manual.
  row.className = `estimate-item-row ${kind} estimate-item-row--${source ?? 'manual'}`
  quantity.disabled = isLinked(parts)
}

function showSum({ item, sum }: RowParts) {
  // Null means that no sum can be given, which is shown in words and marked; a sum of 0 is shown
  // as money.
  const kopecks = computeLineTotalKopecks(item)
  setText(sum, kopecks === null ? TEXT.noPrice : money(kopecks))
  sum.classList.toggle('is-missing', kopecks === null)
}

// --- The row's elements. A large estimate has a thousand rows: copies of one pattern cost least.

const patterns = new Map<boolean, HTMLElement>()

/**
 * At most two patterns are kept, one with the source menu and one without. The pattern itself
 * never enters the page and gets no listeners or values, so each copy starts empty.
 */
function copyRowPattern(hasSource: boolean): ItemRow {
  const pattern = patterns.get(hasSource) ?? makeRowPattern(hasSource)
  patterns.set(hasSource, pattern)
  return pattern.cloneNode(true) as ItemRow
}

function makeRowPattern(hasSource: boolean): HTMLElement {
  const field = (role: string, properties: Partial<HTMLInputElement> = {}) =>
    el('input', { type: 'text', autocomplete: 'off', ...properties, dataset: { role } })
  const choices = SOURCE_TEXTS.map(([value, text]) => el('option', { value, textContent: text }))
  const remove = { className: 'text-button estimate-item-remove', textContent: '✕' }
  return el(
    'div',
    {},
    el(
      'div',
      { className: 'estimate-item-name' },
      wrapField('Название', field('label', { maxLength: 200 })),
      el('button', { type: 'button', ...remove, title: TEXT.remove, dataset: { role: 'remove' } }),
    ),
    el(
      'div',
      { className: 'estimate-item-values' },
      wrapField('Кол-во', field('quantity', { inputMode: 'decimal' })),
      wrapField('Ед.', field('unit', { maxLength: 20 })),
      ...(hasSource
        ? [
            wrapField(
              'Источник количества',
              el('select', { dataset: { role: 'source' } }, ...choices),
            ),
          ]
        : []),
      wrapField('Цена', field('price', { inputMode: 'decimal', placeholder: 'не задана' })),
      el('span', { className: 'estimate-item-sum', dataset: { role: 'sum' } }),
    ),
  )
}

/**
 * Elements are found by their `data-role`, so these names must match those in the pattern. The
 * cast hides a missing element from the type checker; only `source` is allowed to be absent.
 */
function findParts(row: HTMLElement): Omit<RowParts, 'item' | 'room' | 'row'> {
  const part = <Found extends HTMLElement>(role: string) =>
    $<Found>(`[data-role="${role}"]`, row) as Found
  return {
    label: part('label'),
    quantity: part('quantity'),
    unit: part('unit'),
    source: part('source'),
    price: part('price'),
    sum: part('sum'),
    remove: part('remove'),
  }
}

/** Without a valid contour the line keeps the quantity that the employee has seen. */
export function applyLinkedQuantity(
  item: EstimateItem,
  calculated: CalculatedFigures | null | undefined,
): void {
  const { quantitySource } = item
  const quantity = deriveLinkedQuantity({ quantitySource, calculated: calculated ?? null })
  // Undefined means that there is nothing to take over, whereas a derived 0 is a real figure and
  // is stored.
  if (quantity !== undefined) item.quantity = quantity
}

/**
 * For edits that change sums. Name and unit do not, so their handlers only schedule a save and
 * spare the recalculation.
 */
export function afterEdit() {
  operations.recomputeAndRender()
  operations.scheduleSave()
}
