// Which orders the list shows: the test, and the chips that stand for the page's own select.

import type { EstimateListRow } from '../../data/data-source/contract.ts'
import { calendarValue } from '../calendar-dates.ts'
import { $, el } from '../dom.ts'
import { type Shell, update } from './shell.ts'

/**
 * An unknown filter hides nothing. "today" compares the order's date as text with this device's
 * calendar day.
 */
export function matchesOrderFilter(
  estimate: { customer?: EstimateListRow['customer']; damaged?: boolean },
  filter: string,
  now = new Date(),
): boolean {
  const isSent = estimate.customer?.sentToClient === true
  if (filter === 'sent') return isSent
  // A damaged order may have no customer and so would pass for unsent; it must not be listed as a
  // draft.
  if (filter === 'draft') return !estimate.damaged && !isSent
  if (filter === 'today') return estimate.customer?.date === calendarValue(now)
  return true
}

export function buildFilterChips({ doc }: Shell) {
  const select = $<HTMLSelectElement>('#orders-filter', doc)
  const label = select?.closest('label')
  if (!select || !label) return
  const chips = [...select.options].map((option) => {
    const chip = el('button', { type: 'button', dataset: { filter: option.value } }, option.text)
    chip.addEventListener('click', () => {
      select.value = option.value
      // Setting the value from a script fires no event. This one tells the page's own listeners as
      // well as markChosen, so the select stays the only place where the choice is kept.
      select.dispatchEvent(new Event('change', { bubbles: true }))
    })
    return chip
  })
  const markChosen = () => {
    for (const chip of chips)
      update(chip, { ariaPressed: String(chip.dataset.filter === select.value) })
  }
  select.addEventListener('change', markChosen)
  // The page may have a filter chosen already, and no change event tells of it.
  markChosen()
  label.hidden = true
  label.after(
    el(
      'div',
      { className: 'estimate-order-filters', role: 'group', ariaLabel: 'Фильтр объектов' },
      ...chips,
    ),
  )
}
