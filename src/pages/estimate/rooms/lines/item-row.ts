// The row of one priced line. It keeps nothing of its own but the typed text: every edit goes into the
// line at once, and a linked quantity comes from the room's geometry.

import {
  computeLineTotalKopecks,
  deriveLinkedQuantity,
  kopecksToRubles,
  LINKED_QUANTITY_SOURCES,
  MAX_QUANTITY,
  MAX_UNIT_PRICE_KOPECKS,
  rublesToKopecks,
} from '../../../../core/estimate-calculation/index.ts'
import type { QuantitySource } from '../../../../core/estimate-calculation/types.ts'
import type { EstimateItem, EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { CalculatedFigures } from '../../../../core/measurement-plan/types.ts'
import { plainNumber } from '../../../../core/typed-number.ts'
import { $, el, wrapField } from '../../../../widgets/dom.ts'
import { setCaption, setText } from '../../../../widgets/parts.ts'
import { edited } from '../../edits.ts'
import { currencyMark, money } from '../../facts.ts'
import { formatQtyForInput, parseDecimal } from '../../numbers/lengths.ts'
import { priceOf, quantityOf } from '../../numbers/places.ts'
import { faultAt, noteTyped, showTyped } from '../../numbers/typed.ts'
import { rememberFirstEntry } from '../shape/choices.ts'

export const DEFAULT_UNIT = 'шт.'

const SOURCE_TEXTS: Record<QuantitySource, string> = {
  manual: 'вручную',
  area: '= площадь',
  perimeter: '= периметр',
  'perimeter-ceil': '= периметр ↑ целые м',
  corners: '= число углов',
  arcs: '= длина дуг',
  cutouts: '= обход вырезов, м',
  'cutouts-count': '= число вырезов',
}

const TEXT = {
  ownLine: 'Новая строка',
  remove: 'Удалить строку',
  removeNamed: (label: string) => `Удалить строку «${label}»`,
  noPrice: 'цена не задана',
  badQuantity: 'Количество — это число от 0 до 1 000 000.',
  badPrice: 'Цена — только число, без пробелов и знака валюты, например 1500,50.',
  negativePrice: 'Цена не может быть меньше нуля.',
  highPrice: 'Цена не может быть больше 10 000 000.',
}

type ItemRow = HTMLElement & {
  /** Shows the quantity anew after the geometry has changed it. */
  refreshDerived(): void
}

interface RowParts {
  item: EstimateItem
  room: EstimateRoom | null
  row: ItemRow
  label: HTMLInputElement
  quantity: HTMLInputElement
  unit: HTMLInputElement
  /** Null for the works of the whole object. */
  source: HTMLSelectElement | null
  price: HTMLInputElement
  sum: HTMLElement
  remove: HTMLButtonElement
}

/** `room` is null for the works of the whole object. */
export function createItemRow(
  item: EstimateItem,
  room: EstimateRoom | null,
  removeRow: (row: HTMLElement) => void,
): ItemRow {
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
  showTyped(quantityOf(item), quantity)
  showTyped(priceOf(item), price)
  showFault(parts)
  nameParts(parts)
  markSource(parts)
  showSum(parts)
  wireRow(parts)
  parts.remove.addEventListener('click', () => removeRow(row))
  return row
}

function wireRow(parts: RowParts) {
  parts.label.addEventListener('input', () => applyLabel(parts))
  parts.quantity.addEventListener('input', () => applyQuantity(parts))
  parts.unit.addEventListener('input', () => applyUnit(parts))
  if (parts.source) wireSource(parts, parts.source)
  parts.price.addEventListener('input', () => applyPrice(parts))
  parts.row.addEventListener('number-accepted', () => showFault(parts))
}

function applyLabel(parts: RowParts) {
  parts.item.label = parts.label.value
  nameParts(parts)
  edited('text')
}

function applyQuantity(parts: RowParts) {
  const { item, quantity } = parts
  if (isLinked(parts)) return
  item.quantity = typedQuantity(quantity.value)
  noteQuantity(item)
  noteTyped(quantityOf(item), quantity, quantityFault(quantity.value))
  showFault(parts)
  showSum(parts)
  edited()
}

/** A text that is no number counts as 0. */
export const typedQuantity = (text: string) =>
  Math.min(MAX_QUANTITY, Math.max(0, readQuantity(text) ?? 0))

const readQuantity = (text: string) => parseDecimal(plainNumber(text))

function quantityFault(text: string): string | null {
  const quantity = readQuantity(text) ?? -1
  return quantity < 0 || quantity > MAX_QUANTITY ? TEXT.badQuantity : null
}

function applyUnit({ item, unit }: RowParts) {
  item.unit = unit.value || DEFAULT_UNIT
  edited('text')
}

/** An empty field means that the price is not known yet, which is not a price of 0. */
export const typedPriceKopecks = (text: string) => (text.trim() ? rublesToKopecks(text) : null)

const priceText = (kopecks: number | null) =>
  kopecks === null ? '' : String(kopecksToRubles(kopecks))

function applyPrice(parts: RowParts) {
  const { item, price } = parts
  if (item.unitPriceKopecks !== null) noteQuantity(item)
  item.unitPriceKopecks = typedPriceKopecks(price.value)
  if (item.unitPriceKopecks !== null && isUncounted(parts)) countOnce(parts)
  noteTyped(priceOf(item), price, priceFault(price.value))
  showFault(parts)
  showSum(parts)
  edited()
}

/** Lines whose quantity of 0 is meant: it was typed or chosen since the page began, or stood beside a price. */
const meantZeros = new Set<string>()

/** Any other quantity takes the line out: the estimate's next version may have a 0 there that nobody has typed. */
function noteQuantity({ id, quantity }: EstimateItem) {
  if (quantity === 0) meantZeros.add(id)
  else meantZeros.delete(id)
}

/** A copied line has an id of its own, and the same 0. */
export function copyMeantZeros(source: readonly EstimateItem[], copy: readonly EstimateItem[]) {
  for (const [index, { id }] of source.entries()) {
    const copied = copy[index]
    if (copied && meantZeros.has(id)) meantZeros.add(copied.id)
  }
}

/** Nobody has said how many there are of this own line: whoever gives it a price means a single piece. */
function isUncounted(parts: RowParts): boolean {
  const { item } = parts
  if (item.quantity !== 0 || item.priceItemId || isLinked(parts)) return false
  // A text that could not be read counts as 0 and is marked: somebody has yet to mend it.
  return !meantZeros.has(item.id) && !faultAt(quantityOf(item))
}

function countOnce({ item, quantity }: RowParts) {
  item.quantity = 1
  quantity.value = formatQtyForInput(item.quantity)
}

function priceFault(text: string): string | null {
  const kopecks = typedPriceKopecks(text)
  if (kopecks === null) return text.trim() ? TEXT.badPrice : null
  if (kopecks < 0) return TEXT.negativePrice
  return kopecks > MAX_UNIT_PRICE_KOPECKS ? TEXT.highPrice : null
}

function wireSource(parts: RowParts, source: HTMLSelectElement) {
  const { item } = parts
  const firstOf = rememberFirstEntry<number>(source)
  source.addEventListener('change', () => {
    // Sources that were only passed with the arrow keys leave no quantity of theirs.
    item.quantity = firstOf(item.quantitySource, item.quantity)?.value ?? item.quantity
    item.quantitySource = source.value as QuantitySource
    followSource(parts)
  })
}

function followSource(parts: RowParts) {
  const { item, room, quantity } = parts
  applyLinkedQuantity(item, room?.measurement.calculated)
  noteQuantity(item)
  quantity.value = formatQtyForInput(item.quantity)
  noteTyped(quantityOf(item), quantity, null)
  showFault(parts)
  markSource(parts)
  showSum(parts)
  edited()
}

/** Screen readers need the line's name: "quantity" alone does not tell of which line. */
function nameParts({ item, row, label: field, remove }: RowParts) {
  const label = item.label.trim()
  row.ariaLabel = label || TEXT.ownLine
  // The tooltip shows a name whole that is too long for its field.
  if (field.parentElement) field.parentElement.title = label
  remove.ariaLabel = label ? TEXT.removeNamed(label) : TEXT.remove
}

/** The note stands below the whole line, where it moves no field. */
function showFault({ item, row }: RowParts) {
  const last = row.lastElementChild as HTMLElement | null
  const note = last?.matches('.estimate-error') ? last : null
  const reason = [faultAt(quantityOf(item)), faultAt(priceOf(item))].filter(Boolean).join(' ')
  if (!reason) note?.remove()
  else if (note) setText(note, reason)
  else row.append(el('p', { className: 'estimate-error', role: 'alert' }, reason))
}

function refreshDerived(parts: RowParts) {
  const { item, quantity } = parts
  if (isLinked(parts)) quantity.value = formatQtyForInput(item.quantity)
  showSum(parts)
}

const isLinked = ({ item, room }: RowParts) => room !== null && item.quantitySource !== 'manual'

function markSource(parts: RowParts) {
  const { item, room, row, quantity } = parts
  const source = LINKED_QUANTITY_SOURCES.find((linked) => linked === item.quantitySource)
  const kind = room ? 'has-source' : 'no-source'
  row.className = `estimate-item-row ${kind} estimate-item-row--${source ?? 'manual'}`
  quantity.disabled = isLinked(parts)
}

function showSum({ item, sum }: RowParts) {
  const kopecks = computeLineTotalKopecks(item)
  setText(sum, kopecks === null ? TEXT.noPrice : money(kopecks))
  sum.classList.toggle('is-missing', kopecks === null)
}

// --- The row's elements. A large estimate has a thousand rows: copies of one pattern cost least.

const patterns = new Map<boolean, HTMLElement>()

function copyRowPattern(hasSource: boolean): ItemRow {
  const pattern = patterns.get(hasSource) ?? makeRowPattern(hasSource)
  patterns.set(hasSource, pattern)
  return pattern.cloneNode(true) as ItemRow
}

function makeRowPattern(hasSource: boolean): HTMLElement {
  const field = (role: string, properties: Partial<HTMLInputElement> = {}) =>
    el('input', { type: 'text', autocomplete: 'off', ...properties, dataset: { role } })
  const choices = Object.entries(SOURCE_TEXTS).map(([value, textContent]) =>
    el('option', { value, textContent }),
  )
  const remove = { className: 'text-button estimate-item-remove', textContent: '✕' }
  return el(
    'div',
    { role: 'group' },
    wrapField('Название', field('label', { maxLength: 200 })),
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
    el('button', { type: 'button', ...remove, title: TEXT.remove, dataset: { role: 'remove' } }),
  )
}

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
  if (quantity !== undefined) item.quantity = quantity
}
