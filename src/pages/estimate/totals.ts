// The totals bar, the order's discount and advance, and which papers the open estimate offers. Nothing
// here counts: every figure comes from the local summary.

import {
  formatMoney,
  kopecksToRubles,
  rublesToKopecks,
} from '../../core/estimate-calculation/index.ts'
import type { EstimateDiscount } from '../../core/estimate-calculation/types.ts'
import { $ } from '../../widgets/dom.ts'
import { byId } from './elements.ts'
import { currencyMark, isRoomIncluded, pluralRooms } from './facts.ts'
import { fixed2, parseDecimal } from './lengths.ts'
import { operations } from './operations.ts'
import { setCaption, setHtml, setText } from './rooms/parts.ts'
import { computeLocalSummary, type LocalSummary, roomsGeometryTotals } from './rooms/rooms.ts'
import { openDraft, state } from './state.ts'

type DiscountMode = 'none' | EstimateDiscount['type']

const MINUS = '−'
const NO_DISCOUNT = 'Без скидки'

const input = (id: string) => byId<HTMLInputElement>(id)
const money = (kopecks: number) => `${formatMoney(kopecks)} ${currencyMark()}`

// ---- Discount and advance ----

export function currentDiscountMode(): DiscountMode {
  const chosen = $<HTMLInputElement>('input[name="discount-type"]:checked')
  return (chosen?.value as DiscountMode | undefined) ?? 'none'
}

export function updateDiscountFromUI() {
  const mode = currentDiscountMode()
  showDiscountField(mode)
  openDraft().discount = typedDiscount(mode)
  afterMoneyChange()
}

export function updateAdvanceFromUI() {
  openDraft().advanceKopecks = typedKopecks('advance-amount')
  afterMoneyChange()
}

function afterMoneyChange() {
  updateDiscountPreview()
  operations.recomputeAndRender()
  operations.scheduleSave()
}

function typedDiscount(mode: DiscountMode): EstimateDiscount | null {
  if (mode === 'amount') return { type: mode, kopecks: typedKopecks('discount-amount') }
  if (mode === 'percent')
    return { type: mode, percent: parseDecimal(input('discount-percent').value) ?? 0 }
  return null
}

/** People group digits: "10 000" is ten thousand. What is no number at all counts as nothing. */
const typedKopecks = (id: string) =>
  rublesToKopecks(input(id).value.replace(/(?<=\d)\s+(?=\d)/g, '')) ?? 0

/** Fills the section from the draft. */
export function renderDiscount() {
  const { discount, advanceKopecks } = openDraft()
  const mode = discount?.type ?? 'none'
  for (const radio of document.querySelectorAll<HTMLInputElement>('input[name="discount-type"]'))
    radio.checked = radio.value === mode
  showDiscountField(mode)
  const kopecks = discount?.type === 'amount' ? discount.kopecks : 0
  const percent = discount?.type === 'percent' ? discount.percent : 0
  input('discount-amount').value = plainNumber(kopecksToRubles(kopecks))
  input('discount-percent').value = plainNumber(percent)
  input('advance-amount').value = plainNumber(kopecksToRubles(advanceKopecks))
  updateDiscountPreview()
}

const plainNumber = (value: number) => (value ? String(value) : '')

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
  if (discount?.type === 'amount' && discount.kopecks)
    parts.push(`Скидка ${money(discount.kopecks)}`)
  if (discount?.type === 'percent' && discount.percent) parts.push(`Скидка ${discount.percent}%`)
  if (advanceKopecks) parts.push(`Аванс ${money(advanceKopecks)}`)
  setText(byId('discount-preview'), parts.join(' · ') || NO_DISCOUNT)
}

// ---- The totals bar ----

export function renderSummary() {
  state.localSummary ??= computeLocalSummary(openDraft())
  const summary = state.localSummary
  setHtml(byId('summary-rows'), summaryRowsHtml(summary))
  const isExpanded = byId('summary-bar').classList.contains('is-expanded')
  const more = byId('summary-more')
  setText(more, isExpanded ? 'Скрыть ▾' : 'Подробнее ▴')
  more.ariaExpanded = String(isExpanded)
  setText(byId('discount-error'), summary.discountError ?? '')
  setText(byId('advance-error'), summary.remainderError ?? '')
}

/** Only numbers and fixed words go in. */
function summaryRowsHtml(summary: LocalSummary): string {
  const { discountKopecks, roomsDiscountKopecks, remainderKopecks, isComplete } = summary
  const remainder = summary.remainderError
    ? '<span class="estimate-error">ошибка</span>'
    : `<b>${money(remainderKopecks ?? 0)}</b>`
  const secondary = [
    geometryText(),
    `Подытог: <b>${money(summary.subtotalKopecks)}</b>`,
    roomsDiscountKopecks && `Скидки на помещения: ${MINUS}${money(roomsDiscountKopecks)}`,
    `Скидка: ${discountKopecks ? MINUS + money(discountKopecks) : '—'}`,
  ]
  const afterTotal = [`Аванс: ${money(openDraft().advanceKopecks)}`, `Остаток: ${remainder}`]
  return [
    ...secondary.map(secondaryRow),
    `<p class="estimate-summary-total">Итого: <b>${money(summary.totalKopecks)}</b></p>`,
    ...afterTotal.map(secondaryRow),
    `<p class="estimate-complete-badge ${isComplete ? 'is-complete' : 'is-draft'}">${isComplete ? 'Итог полный' : 'Черновик — итог неполный'}</p>`,
  ].join('')
}

const secondaryRow = (html: string | 0) =>
  html ? `<p class="estimate-summary-secondary">${html}</p>` : ''

function geometryText(): string {
  const { rooms } = openDraft()
  if (rooms.length === 0) return ''
  const included = rooms.filter(isRoomIncluded)
  const { areaMm2, perimeterMm } = roomsGeometryTotals(included)
  const excluded = rooms.length - included.length
  return [
    `${included.length} ${pluralRooms(included.length)}`,
    `${fixed2(areaMm2 / 1e6)} м²`,
    `${fixed2(perimeterMm / 1000)} м`,
    ...(excluded ? [`ещё ${excluded} не в смете`] : []),
  ].join(' · ')
}

// ---- Papers and deletion ----

/** Offers what the open estimate's source can do with it. */
export function updatePrintLink() {
  const { id, moduleKey, dataSource } = state
  const isOnWeb = id !== null && dataSource.kind === 'web'
  const isOnPhone = id !== null && dataSource.kind === 'local'
  const link = byId<HTMLAnchorElement>('print-link')
  if (isOnWeb)
    link.href = `./estimate-print.html?${new URLSearchParams({ module: moduleKey, estimate: id })}`
  else link.removeAttribute('href')
  const canDelete = isOnPhone && dataSource.deleteEstimate !== undefined
  link.classList.toggle('is-hidden', !isOnWeb)
  byId('local-pdf-button').classList.toggle('is-hidden', !isOnPhone)
  byId('local-delete-button').classList.toggle('is-hidden', !canDelete)
  const shell = window.KORVANT_ESTIMATE_MENU
  if (shell) shell.refresh()
  else showActionsMenu(canDelete)
  void operations.renderSyncStatus()
}

function showActionsMenu(hasActions: boolean) {
  const menu = byId<HTMLDetailsElement>('estimate-actions-menu')
  menu.classList.toggle('is-hidden', !hasActions)
  if (!hasActions) menu.open = false
}
