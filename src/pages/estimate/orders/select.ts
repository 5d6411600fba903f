// The plain list of saved estimates, for those who would rather choose from a list than from cards.

import { compareEstimateOrders } from '../../../data/data-source/decisions.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import { operations } from '../operations.ts'
import { canSaveEstimates } from '../saving/saving.ts'
import { openDraft, state } from '../state.ts'
import { estimateOptionLabel } from './card.ts'

const TEXT = {
  saved: (count: number) => `Сохранённых смет: ${count}. Выберите, чтобы открыть.`,
  none: 'Сохранённых смет пока нет.',
  setAside: (count: number) =>
    `Ждут подтверждения доступа: ${count}. Сметы и фото целы и вернутся в список, когда телефон свяжется с сервером и тот подтвердит доступ.`,
}

const estimateSelect = () => byId<HTMLSelectElement>('estimate-select')
const savedOptions = () => [...estimateSelect().options].filter((option) => option.value)

/** A new estimate is listed as soon as it is stored, without loading the list again. */
export function upsertCurrentEstimateOption() {
  if (state.id === null) return
  showCurrentEstimateOption()
  if (canSaveEstimates()) showSavedCount(savedOptions().length)
}

/** Names and selects the open estimate; the first entry stands for one that was never stored. */
export function showCurrentEstimateOption() {
  const select = estimateSelect()
  const { id, number } = state
  if (id !== null) {
    const { customer } = openDraft()
    const label = estimateOptionLabel(customer.name.trim(), customer.date, number)
    const option = savedOptions().find(({ value }) => value === id) ?? el('option', { value: id })
    // The label names all that the list is sorted by: only another one may change the option's place.
    if (option.textContent !== label) {
      option.textContent = label
      select.append(option)
      sortOptions(select)
    }
  }
  select.value = id ?? ''
}

export function removeEstimateOption(id: string) {
  savedOptions()
    .find(({ value }) => value === id)
    ?.remove()
}

/** How many estimates an app update has set aside, until the service confirms that this employee may see them. */
let setAside = 0

export function showSavedCount(count: number, setAsideNow = setAside) {
  setAside = setAsideNow
  const saved = count ? TEXT.saved(count) : TEXT.none
  const sentences = [count || !setAside ? saved : '', setAsideText()].filter(Boolean)
  setText(byId('estimate-list-hint'), sentences.join(' '))
}

export const setAsideText = () => (setAside ? TEXT.setAside(setAside) : '')

/** The editor knows the open estimate better than the order list does. */
function sortOptions(select: HTMLSelectElement) {
  const { id, number } = state
  const listed = new Map(operations.ordersCache().map((order) => [order.id, order]))
  const recordOf = ({ value }: HTMLOptionElement) =>
    value === id
      ? { id, number: number ?? undefined, customer: openDraft().customer }
      : (listed.get(value) ?? { id: value })
  select.append(...savedOptions().sort((a, b) => compareEstimateOrders(recordOf(a), recordOf(b))))
}
