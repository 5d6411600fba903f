// The rows of the price screen: one work with its price, and one ceiling solution.

import { estimateCurrencyLabel, formatRubles } from '../../core/estimate-calculation/index.ts'
import type { QuantitySource } from '../../core/estimate-calculation/types.ts'
import {
  PRICE_LIST_LIMITS,
  QUANTITY_SOURCE_NAMES,
  readPriceKopecks,
} from '../../core/price-list.ts'
import type { CeilingSolution, PriceCatalogItem } from '../../data/data-source/contract.ts'
import { el, wrapField } from '../dom.ts'

/**
 * Serves as a custom validity text: while it is set on a field, the browser holds back the form's
 * submit.
 */
const BAD_PRICE =
  'Введите цену числом от 0 до 10 000 000, не больше двух знаков после запятой, без знака другой валюты.'

/** What was typed in place of a price, by its work: a redrawn list must not take it for an empty field. */
const badPrices = new WeakMap<PriceCatalogItem, string>()

export const searchText = (text: string) => text.toLocaleLowerCase('ru')

interface WorkRow {
  /**
   * The record's own entry, which the row changes in place.
   */
  work: PriceCatalogItem
  currency: string
  /**
   * Whether the details offer a choice of where the quantity comes from.
   */
  hasSource: boolean
  /** The owner may change everything, an employee the price alone. */
  editable: boolean
  onEdit(): void
  onDelete(): void
}

export function workRow({ work, currency, hasSource, editable, onEdit, onDelete }: WorkRow) {
  const name = el('span', { className: 'company-price-name' })
  const suffix = el('span', { className: 'company-price-unit' })
  // A number field would drop the comma where the browser speaks English: 711,55 becomes 71155.
  const price = el('input', {
    inputMode: 'decimal',
    value:
      badPrices.get(work) ??
      (work.unitPriceKopecks === null ? '' : formatRubles(work.unitPriceKopecks).replace('.', ',')),
  })
  // Set at creation too, since a redrawn row gets a new input: without this a refused text would
  // stand in the field and no longer stop a save.
  price.setCustomValidity(badPrices.has(work) ? BAD_PRICE : '')
  const row = el(
    'div',
    { className: 'company-price-row', dataset: { entry: work.id } },
    name,
    price,
    suffix,
  )

  // Keeps the visible name, the unit, the accessible label and the search key in step with the
  // work. Runs at creation and after a change of name or unit; the screen's filter reads
  // dataset.priceRow, so a skipped call would let the search go by the former name.
  function showNames() {
    const perUnit = `${estimateCurrencyLabel(currency)}/${work.unit}`
    row.dataset.priceRow = searchText(work.label)
    name.textContent = work.label
    suffix.textContent = perUnit
    price.ariaLabel = `${work.label}, ${perUnit}`
  }
  showNames()
  price.addEventListener('input', () => {
    // Undefined means a text that can't be taken as a price. The work then holds null, as if it
    // had no price, while the typed text lives in badPrices and the validity message keeps that
    // null from being submitted.
    const kopecks = readPriceKopecks(price.value, currency)
    if (kopecks === undefined) badPrices.set(work, price.value)
    else badPrices.delete(work)
    price.setCustomValidity(kopecks === undefined ? BAD_PRICE : '')
    work.unitPriceKopecks = kopecks ?? null
    onEdit()
  })
  // Without the details an employee's row has no way to rename the work, change its unit or delete
  // it.
  if (editable) {
    const onRename = () => {
      showNames()
      onEdit()
    }
    row.append(workDetails(work, hasSource, { onRename, onEdit, onDelete }))
  }
  return row
}

function workDetails(
  work: PriceCatalogItem,
  hasSource: boolean,
  { onRename, onEdit, onDelete }: Record<'onRename' | 'onEdit' | 'onDelete', () => void>,
) {
  const label = textField('Название', work.label, PRICE_LIST_LIMITS.label, (text) => {
    // Written first, because onRename reads the name back from the work.
    work.label = text
    onRename()
  })
  const unit = textField('Единица', work.unit, PRICE_LIST_LIMITS.unit, (text) => {
    work.unit = text
    onRename()
  })
  const fields = [label, unit]
  if (hasSource) {
    const select = el(
      'select',
      { required: true },
      ...Object.entries(QUANTITY_SOURCE_NAMES).map(([value, name]) =>
        el('option', { value }, name),
      ),
    )
    // A missing source shows as manual, but the work gets a value only when the choice is changed.
    select.value = work.quantitySource ?? 'manual'
    select.addEventListener('change', () => {
      work.quantitySource = select.value as QuantitySource
      onEdit()
    })
    fields.push(wrapField('Количество', select))
  }
  return el(
    'details',
    { className: 'company-price-details' },
    el('summary', {}, 'Изменить работу'),
    ...fields,
    deleteButton('Удалить работу', onDelete),
  )
}

export function solutionBlock(
  solution: CeilingSolution,
  { onEdit, onDelete }: { onEdit(): void; onDelete(): void },
) {
  // The key picks the property both for the first value and for writing back; a missing text
  // starts empty.
  const field = (caption: string, key: 'name' | 'description' | 'aiInstruction', max: number) =>
    textField(
      caption,
      solution[key] ?? '',
      max,
      (text) => {
        solution[key] = text
        onEdit()
      },
      key !== 'name',
    )
  return el(
    'div',
    { className: 'company-solution', dataset: { entry: solution.id } },
    field('Название решения', 'name', PRICE_LIST_LIMITS.solutionName),
    field('Описание для клиента', 'description', PRICE_LIST_LIMITS.solutionText),
    field(
      'Как должен выглядеть потолок на визуализации',
      'aiInstruction',
      PRICE_LIST_LIMITS.solutionText,
    ),
    deleteButton('Удалить решение', onDelete),
  )
}

/**
 * An empty text is refused by the browser at submit, since the control is required; maxLength
 * limits what can be typed.
 */
function textField(
  caption: string,
  value: string,
  maxLength: number,
  onInput: (text: string) => void,
  severalLines = false,
) {
  const properties = { value, maxLength, required: true }
  const control = severalLines
    ? el('textarea', { ...properties, rows: 3 })
    : el('input', properties)
  control.addEventListener('input', () => onInput(control.value))
  return wrapField(caption, control)
}

/**
 * Doesn't ask for confirmation: that is left to the screen's action behind onDelete.
 */
function deleteButton(caption: string, onClick: () => void) {
  const button = el('button', { type: 'button', className: 'text-button is-danger' }, caption)
  button.addEventListener('click', onClick)
  return button
}
