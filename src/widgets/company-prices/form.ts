// Draws the form of the price screen from the record, as a whole.

import { ESTIMATE_CURRENCIES, USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import type { CeilingSolution, PriceCatalogItem } from '../../data/data-source/contract.ts'
import { el, wrapField } from '../dom.ts'
import { priceGroup, priceGroupTitles } from './groups.ts'
import { type CompanyPrices, SECTIONS, type Section } from './record.ts'
import { solutionBlock, workRow } from './rows.ts'

/** What the form's controls ask of the screen. */
export interface PriceForm {
  /**
   * The row has already written the new value into the record when this is called. The form is not
   * redrawn, so the field being typed in keeps its focus.
   */
  onEdit(): void
  addWork(section: Section): void
  /**
   * Takes the record's own entry, not a copy: the screen looks it up by identity.
   */
  deleteWork(section: Section, work: PriceCatalogItem): void
  addSolution(): void
  deleteSolution(solution: CeilingSolution): void
  /** False: the former currency stays. */
  changeCurrency(currency: string): boolean
  takeCompanyPrices(): void
  exportFile(format: string): void
  importFile(file: File): void
}

/**
 * Builds new controls around the record's entries and swaps them in at once, so focus, opened
 * details and hidden rows are lost. The new save bar stands visible and the new controls enabled;
 * the caller sets both right afterwards.
 */
export function drawPriceForm(form: HTMLFormElement, record: CompanyPrices, actions: PriceForm) {
  const company = !record.personal
  form.replaceChildren(
    actionBar(company, actions),
    ...(company ? [currencyChoice(record, actions), fileBlock(actions)] : []),
    ...priceGroupTitles.map((title) => groupSection(title, record, actions)),
    ...(company ? solutionList(record, actions) : []),
    el(
      'div',
      { className: 'company-save-bar' },
      el('button', { type: 'submit', className: 'ui-btn ui-btn--primary' }, 'Сохранить цены'),
    ),
  )
}

/**
 * The explicit type keeps a click from submitting the form, which would start a save.
 */
function button(caption: string, onClick: () => void, className = 'secondary-button') {
  const element = el('button', { type: 'button', className }, caption)
  element.addEventListener('click', onClick)
  return element
}

const actionBar = (company: boolean, actions: PriceForm) =>
  el(
    'div',
    { className: 'company-price-actions' },
    ...(company
      ? [
          button('+ Работа в помещении', () => actions.addWork('roomItems')),
          button('+ Общая работа', () => actions.addWork('commonItems')),
        ]
      : [button('Обновить цены', actions.takeCompanyPrices)]),
  )

function currencyChoice(record: CompanyPrices, actions: PriceForm) {
  const select = el(
    'select',
    { required: true },
    ...ESTIMATE_CURRENCIES.map((code) => el('option', { value: code }, code)),
  )
  select.value = record.currency ?? USUAL_CURRENCY
  select.addEventListener('change', () => {
    // A refusal leaves record.currency as it was, so the select goes back to it.
    if (!actions.changeCurrency(select.value)) select.value = record.currency ?? USUAL_CURRENCY
  })
  return wrapField('Валюта новых смет', select)
}

function fileBlock(actions: PriceForm) {
  const picker = el('input', { type: 'file', accept: '.csv,.xlsx' })
  picker.addEventListener('change', () => {
    // Taken before the picker is cleared, since clearing empties its list; the File itself stays
    // readable.
    const file = picker.files?.[0]
    if (file) actions.importFile(file)
    picker.value = '' // The same file may be chosen again.
  })
  return el(
    'div',
    { className: 'company-price-files' },
    ...['csv', 'xlsx'].map((format) =>
      button(`Выгрузить ${format.toUpperCase()}`, () => actions.exportFile(format)),
    ),
    el('label', { className: 'secondary-button' }, 'Загрузить CSV / XLSX (до 512 КБ)', picker),
    el(
      'p',
      { className: 'hint' },
      'Для таблицы сначала выгрузите каталог: сохраните заголовки, типы и ID существующих строк. Новым строкам оставьте ID пустым. Загрузка заменяет весь каталог после проверки и сохранения.',
    ),
  )
}

/**
 * priceGroup gives one title per work, so no work appears twice. The first matching group wins:
 * «Монтаж полотна» holds keywords of both «Полотно» and «Работы» and lands in «Полотно». Room
 * works come before common ones, and a renamed work moves to its new group at the next drawing.
 */
function groupSection(title: string, record: CompanyPrices, actions: PriceForm) {
  const rows = SECTIONS.flatMap((section) =>
    record.catalog[section]
      .filter((work) => priceGroup(work) === title)
      .map((work) =>
        workRow({
          work,
          currency: record.currency ?? USUAL_CURRENCY,
          hasSource: section === 'roomItems',
          editable: !record.personal,
          onEdit: actions.onEdit,
          // The section is captured here because the work itself doesn't tell which list holds it.
          onDelete: () => actions.deleteWork(section, work),
        }),
      ),
  )
  return el('section', { dataset: { priceGroup: title } }, el('h3', {}, title), ...rows)
}

/**
 * A record without solutions gives the heading and the button alone.
 */
const solutionList = (record: CompanyPrices, actions: PriceForm) => [
  el('h3', {}, 'Потолочные решения'),
  button('+ Добавить решение', actions.addSolution),
  ...(record.solutions ?? []).map((solution) =>
    solutionBlock(solution, {
      onEdit: actions.onEdit,
      onDelete: () => actions.deleteSolution(solution),
    }),
  ),
]
