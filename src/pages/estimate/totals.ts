// The totals bar, and the order's discount and advance. Nothing here counts: every figure comes from
// the local summary.

import { $, byId } from '../../widgets/dom.ts'
import { setCaption, setHtml, setText } from '../../widgets/parts.ts'
import { edited } from './edits.ts'
import { currencyMark, isRoomIncluded, money } from './facts.ts'
import {
  type DiscountMode,
  discountText,
  faultOf,
  rublesText,
  typedDiscount,
  typedKopecks,
} from './numbers/discount.ts'
import { advanceOf, discountOf } from './numbers/places.ts'
import { faultAt, noteTyped, showTyped } from './numbers/typed.ts'
import { roomsSizeText } from './rooms/figures.ts'
import { computeLocalSummary } from './rooms/summary.ts'
import { keepsDocument, type LocalSummary, openDraft, state } from './state.ts'

/** So long after the last key press a new total is read aloud. */
const SAY_TOTAL_MS = 1200
const MINUS = '−'
const NO_DISCOUNT = 'Без скидки'

const input = (id: string) => byId<HTMLInputElement>(id)

// ---- Discount and advance ----

export function currentDiscountMode(): DiscountMode {
  // With no radio checked the mode is 'none'. The cast checks nothing: the radios' values in the
  // page must be the names of DiscountMode.
  const chosen = $<HTMLInputElement>('input[name="discount-type"]:checked')
  return (chosen?.value as DiscountMode | undefined) ?? 'none'
}

/** The field that belongs to the chosen mode. */
export const discountField = () =>
  input(currentDiscountMode() === 'percent' ? 'discount-percent' : 'discount-amount')

/**
 * The way from the page into the draft; renderDiscount goes the other way. In mode 'none'
 * discountField() gives the amount field.
 */
export function updateDiscountFromUI() {
  const mode = currentDiscountMode()
  showDiscountField(mode)
  const field = discountField()
  const draft = openDraft()
  draft.discount = typedDiscount(mode, field.value)
  // The draft must have the new discount by now: discountOf takes the number from it, and the
  // typed text is found again only by the number that was made of it.
  noteTyped(discountOf(draft), field, faultOf(mode, field.value))
  afterMoneyChange()
}

export function updateAdvanceFromUI() {
  const field = input('advance-amount')
  const draft = openDraft()
  draft.advanceKopecks = typedKopecks(field.value)
  noteTyped(advanceOf(draft), field, faultOf('amount', field.value))
  afterMoneyChange()
}

function afterMoneyChange() {
  updateDiscountPreview()
  edited()
}

export function renderDiscount() {
  const draft = openDraft()
  const { discount, advanceKopecks } = draft
  const mode = discount?.type ?? 'none'
  // The radios come first: discountField() below asks the page which of them is checked, and would
  // otherwise give the field of the mode shown before.
  for (const radio of document.querySelectorAll<HTMLInputElement>('input[name="discount-type"]'))
    radio.checked = radio.value === mode
  showDiscountField(mode)
  input('discount-amount').value = mode === 'amount' ? discountText(discount) : ''
  input('discount-percent').value = mode === 'percent' ? discountText(discount) : ''
  input('advance-amount').value = rublesText(advanceKopecks)
  // Only after the fields are filled: showTyped may put a typed text such as "21," back, and a
  // later filling would overwrite it.
  showTyped(discountOf(draft), discountField())
  showTyped(advanceOf(draft), input('advance-amount'))
  updateDiscountPreview()
}

function showDiscountField(mode: DiscountMode) {
  byId('discount-amount-label').classList.toggle('is-hidden', mode !== 'amount')
  byId('discount-percent-label').classList.toggle('is-hidden', mode !== 'percent')
}

/** The section is closed by default: its heading tells what it holds. */
export function updateDiscountPreview() {
  const { discount, advanceKopecks } = openDraft()
  setCaption(input('discount-amount'), `Скидка, ${currencyMark()}`)
  setCaption(input('advance-amount'), `Аванс, ${currencyMark()}`)
  const parts: string[] = []
  // A discount of 0 adds no part, nor does an advance of 0. With 10% and no advance the heading
  // reads "Скидка 10%"; with neither it falls back to NO_DISCOUNT.
  if (discount?.type === 'amount' && discount.kopecks)
    parts.push(`Скидка ${money(discount.kopecks)}`)
  if (discount?.type === 'percent' && discount.percent) parts.push(`Скидка ${discount.percent}%`)
  if (advanceKopecks) parts.push(`Аванс ${money(advanceKopecks)}`)
  setText(byId('discount-preview'), parts.join(' · ') || NO_DISCOUNT)
}

// ---- The totals bar ----

export function renderSummary() {
  // A summary that is already there is drawn as it stands. After a change to the draft,
  // state.localSummary must be emptied before this runs, or the bar keeps the former figures.
  state.localSummary ??= computeLocalSummary(openDraft())
  const summary = state.localSummary
  setHtml(byId('summary-rows'), summaryRowsHtml(summary))
  const isExpanded = byId('summary-bar').classList.contains('is-expanded')
  const more = byId('summary-more')
  setText(more, isExpanded ? 'Скрыть ▾' : 'Подробнее ▴')
  more.ariaExpanded = String(isExpanded)
  // A fault in the typed text goes before what the summary has found; the empty string clears the
  // line once neither is left.
  setText(byId('discount-error'), faultAt(discountOf(openDraft())) ?? summary.discountError ?? '')
  setText(byId('advance-error'), faultAt(advanceOf(openDraft())) ?? summary.remainderError ?? '')
}

/**
 * The total last read aloud, or the one an estimate had when it was first seen here, with the
 * check whether that estimate is still open.
 */
let said: { isOfOpenDocument: () => boolean; kopecks: number } | null = null
let saying: ReturnType<typeof setTimeout> | undefined

/** Reads the total aloud once after an edit, not for an estimate that has just been opened. */
export function sayNewTotal() {
  const isOfOpenDocument = keepsDocument()
  const kopecks = state.localSummary?.totalKopecks ?? 0
  // Must come before the early return below: when a total goes from 1000 to 1500 and back within
  // the delay, the waiting 1500 is not to be read.
  clearTimeout(saying)
  // The first call for an estimate only takes its total as the starting point, so the comparison
  // below ends in silence.
  if (!said?.isOfOpenDocument()) {
    said = { isOfOpenDocument, kopecks }
    setText(byId('summary-said'), '') // The line must not go on telling another estimate's total.
  }
  if (said.kopecks === kopecks) return
  saying = setTimeout(() => {
    said = { isOfOpenDocument, kopecks }
    setText(byId('summary-said'), `Итого: ${money(kopecks)}`)
  }, SAY_TOTAL_MS)
}

/** Needs no escaping: only numbers and fixed words go in. */
function summaryRowsHtml(summary: LocalSummary): string {
  const { discountKopecks, roomsDiscountKopecks, remainderKopecks, isComplete } = summary
  // An advance in doubt gives the word for an error in place of a figure; a null remainder without
  // an error shows as 0.
  const remainder =
    summary.remainderError || faultAt(advanceOf(openDraft()))
      ? '<span class="estimate-error">ошибка</span>'
      : `<b>${money(remainderKopecks ?? 0)}</b>`
  // secondaryRow drops empty text and 0: without room discounts their line is missing, while the
  // order's discount keeps its line with a dash.
  const secondary = [
    geometryText(),
    `Подытог: <b>${money(summary.subtotalKopecks)}</b>`,
    roomsDiscountKopecks && `Скидки на помещения: ${MINUS}${money(roomsDiscountKopecks)}`,
    `Скидка: ${discountKopecks ? MINUS + money(discountKopecks) : '—'}`,
  ]
  const afterTotal = [`Аванс: ${money(openDraft().advanceKopecks)}`, `Остаток: ${remainder}`]
  const total = money(summary.totalKopecks)
  return [
    ...secondary.map(secondaryRow),
    `<p class="estimate-summary-total">Итого: <b style="--total-letters: ${total.length}">${total}</b></p>`,
    ...afterTotal.map(secondaryRow),
    `<p class="estimate-complete-badge ${isComplete ? 'is-complete' : 'is-draft'}">${isComplete ? 'Итог полный' : 'Черновик — итог неполный'}</p>`,
  ].join('')
}

const secondaryRow = (html: string | 0) =>
  html ? `<p class="estimate-summary-secondary">${html}</p>` : ''

/**
 * With five rooms, two of them excluded, it gives the size of three and then " · ещё 2 не в
 * смете". Without rooms the empty text removes the row.
 */
function geometryText(): string {
  const { rooms } = openDraft()
  if (rooms.length === 0) return ''
  const included = rooms.filter(isRoomIncluded)
  const excluded = rooms.length - included.length
  return roomsSizeText(included) + (excluded ? ` · ещё ${excluded} не в смете` : '')
}
