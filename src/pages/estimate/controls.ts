// Gives the page's fixed controls their work. Wired once; every handler acts on the estimate that is
// open when it runs.

import type { LengthUnit } from '../../core/measurement-plan/types.ts'
import { $, byId, scrollToElement } from '../../widgets/dom.ts'
import { followOtherWindows, getLengthUnit, setLengthUnit } from '../../widgets/length-unit.ts'
import { isNumberField, wireNumberFields } from '../../widgets/number-fields/index.ts'
import { markChosen } from '../../widgets/parts.ts'
import { mountRussianDatePicker } from '../../widgets/russian-controls.ts'
import { openEstimateFromLink } from './account/sign-in.ts'
import { updateAuthUi } from './account/signed-in-view.ts'
import { leadTo } from './address.ts'
import { refreshCompany } from './company.ts'
import { deleteLocalEstimate } from './deletion.ts'
import { startNewEstimate, switchToEstimate } from './documents.ts'
import { customerFields, updateCustomerPreview } from './editor.ts'
import { edited, redraw } from './edits.ts'
import {
  askForOrdersAgain,
  enterOrderList,
  followListTouches,
  loadEstimatesList,
  renderOrderCards,
  renewOutdatedOrders,
} from './orders/list.ts'
import { createEstimateRelease } from './papers/client-version.ts'
import { saveBeforePdf, saveBeforePrint } from './papers/papers.ts'
import { addRoom } from './rooms/lifecycle.ts'
import { isGivenName } from './rooms/new-room.ts'
import { interruptLength, settleEmptiedSizes } from './rooms/shape/size-entry.ts'
import { scheduleSave } from './saving/saving.ts'
import { isOnWeb } from './session.ts'
import { openDraft, state } from './state.ts'
import { renderSummary, updateAdvanceFromUI, updateDiscountFromUI } from './totals.ts'

export function wireStaticEvents(pendingEstimateId: string | null) {
  wirePage()
  wireOrders()
  wireCustomer()
  wireUnits()
  wireMoney()
  on('add-room', 'click', addRoom)
  on('create-estimate-release', 'click', createEstimateRelease)
  on('print-link', 'click', saveBeforePrint)
  on('local-pdf-button', 'click', saveBeforePdf)
  on('local-delete-button', 'click', deleteLocalEstimate)
  if (isOnWeb()) on('field-token', 'change', () => takeOwnerPassword(pendingEstimateId))
}

/** A failure inside a handler that waits is our mistake and shows on the console. */
function on<Kind extends keyof HTMLElementEventMap>(
  id: string,
  kind: Kind,
  act: (event: HTMLElementEventMap[Kind]) => unknown,
) {
  byId(id).addEventListener(kind, (event) => void act(event))
}

// ---- The long form on a phone ----

function wirePage() {
  document.addEventListener('focusin', openSectionAround)
  document.addEventListener('focusin', makeRoomForTyping)
  document.addEventListener('focusout', makeRoomForTyping)
  document.addEventListener('focusin', ({ target }) => {
    lastFocused = target
  })
  window.addEventListener('resize', followKeyboard)
  on('estimate-workspace', 'keydown', goToNextField)
  wireNumberFields(hasGivenName)
  for (const link of document.querySelectorAll<HTMLAnchorElement>('.estimate-jump-nav a'))
    link.addEventListener('click', () => {
      const section = $(link.hash)
      if (section instanceof HTMLDetailsElement) section.open = true
    })
}

/** Autofill and the Tab key would else type into a field that nobody sees. */
function openSectionAround({ target }: FocusEvent) {
  const element = target as Element
  // A tap on a summary opens and closes its section by itself.
  if (element.closest('summary')) return
  const section = element.closest('details')
  if (section && !section.open) section.open = true
}

/** While somebody types, the totals bar is as flat as it can be: a phone's keyboard leaves little room. */
function makeRoomForTyping({ type, target }: FocusEvent) {
  const isTyping = type === 'focusin' && isTypedInto(target as Element)
  byId('summary-bar').classList.toggle('is-beside-typing', isTyping)
}

/** A window that grows by more has lost its keyboard: all are higher, and those for letters and numbers differ less. */
const KEYBOARD_PX = 120
let shown = { widthPx: window.innerWidth, heightPx: window.innerHeight }
let lastFocused: EventTarget | null = null

/** Closing the keyboard, or a tap beside all fields, ends the last size field as "Enter" does. */
function followKeyboard() {
  const { widthPx, heightPx } = shown
  shown = { widthPx: window.innerWidth, heightPx: window.innerHeight }
  // Another width means a turned phone.
  const isClosed = shown.widthPx === widthPx && shown.heightPx - heightPx > KEYBOARD_PX
  if (isClosed && lastFocused instanceof HTMLInputElement && !fieldAfter(lastFocused))
    showMeasuredArea(lastFocused)
}

const hasGivenName = (field: Element) =>
  field.matches('.estimate-room-name') && isGivenName((field as HTMLInputElement).value)

const FIELD_GROUPS =
  '.estimate-item-row, .estimate-dim-row, .estimate-room-feature, .estimate-room-section, #customer-block'
const UNTYPED = ['checkbox', 'radio', 'file']

const isTypedInto = (field: Element) =>
  field.matches('input, textarea') && !UNTYPED.includes((field as HTMLInputElement).type)

function goToNextField(event: KeyboardEvent) {
  const field = event.target
  if (event.key !== 'Enter' || event.defaultPrevented || event.isComposing) return
  if (!(field instanceof HTMLInputElement) || UNTYPED.includes(field.type)) return
  event.preventDefault()
  const next = fieldAfter(field)
  next?.focus()
  if (next && isNumberField(next)) next.select()
  if (next) return
  field.blur() // Closes the phone's keyboard.
  showMeasuredArea(field)
}

/** Scrolls to the room's area and what is doubtful about it: both stand above the size fields. */
function showMeasuredArea(size: HTMLInputElement) {
  const sizes = size.closest('.mobile-room-measure-layout, details')
  const area = sizes && $('.estimate-room-scheme .estimate-scheme-totals', sizes)
  if (area) scrollToElement(area, 'nearest')
}

function fieldAfter(field: HTMLInputElement): HTMLInputElement | undefined {
  const group = field.closest(FIELD_GROUPS)
  const fields = [...(group?.querySelectorAll<HTMLInputElement>('input, select, textarea') ?? [])]
  const usable = fields.filter(
    (candidate) =>
      !candidate.disabled &&
      candidate.getClientRects().length > 0 &&
      !UNTYPED.includes(candidate.type),
  )
  const later = usable.slice(usable.indexOf(field) + 1)
  // After a quantity people type the price: in the unit's field between them, it would count nothing.
  const isOfWork = group?.matches('.estimate-item-row') && isNumberField(field)
  return isOfWork ? later.find(isNumberField) : later[0]
}

// ---- Orders ----

function wireOrders() {
  followListTouches()
  document.addEventListener('estimate-orders-enter', () => {
    enterOrderList()
    renewOutdatedOrders()
  })
  on('orders-ask-again', 'click', askForOrdersAgain)
  // A page left open overnight would else show yesterday's orders as today's.
  window.addEventListener('focus', renderOrderCards)
  on('new-estimate', 'click', startNewEstimate)
  on('orders-search', 'input', renderOrderCards)
  on('orders-filter', 'change', renderOrderCards)
  on('estimate-select', 'change', openChosenEstimate)
}

async function openChosenEstimate() {
  const select = byId<HTMLSelectElement>('estimate-select')
  const id = select.value
  if (id === (state.id ?? '')) return
  if (!id) await startNewEstimate()
  else await switchToEstimate(id)
  // The employee may have stayed, or the estimate could not be opened.
  select.value = state.id ?? ''
}

/** The list, the linked estimate and work typed before may have waited for the password. */
async function takeOwnerPassword(pendingEstimateId: string | null) {
  state.companyStatusSnapshot = null
  state.companyStatusReachable = false
  updateAuthUi()
  void refreshCompany()
  void loadEstimatesList()
  if (pendingEstimateId && state.id === null)
    leadTo({ ...state.destination, estimateIdFromLink: pendingEstimateId })
  void openEstimateFromLink()
  if (state.id === null && openDraft().customer.name.trim()) scheduleSave()
}

// ---- Customer, units, money ----

function wireCustomer() {
  state.customerDatePicker = mountRussianDatePicker({
    input: byId<HTMLInputElement>('customer-date'),
    trigger: byId<HTMLButtonElement>('customer-date-picker'),
  })
  for (const [name, field] of Object.entries(customerFields()))
    field.addEventListener('input', () => {
      openDraft().customer[name as keyof ReturnType<typeof customerFields>] = field.value
      if (name === 'name') updateCustomerPreview()
      edited()
    })
  const notes = byId<HTMLTextAreaElement>('estimate-notes')
  notes.addEventListener('input', () => {
    openDraft().notes = notes.value
    edited('text')
  })
}

const unitButtons = () =>
  document.querySelectorAll<HTMLButtonElement>('#length-unit-switch [data-unit]')

function wireUnits() {
  for (const button of unitButtons())
    button.addEventListener('click', () => setLengthUnit(button.dataset.unit as LengthUnit))
  followOtherWindows()
  window.addEventListener('length-unit-outdated', interruptLength)
  window.addEventListener('length-unit-change', () => {
    markUnit()
    settleEmptiedSizes()
    redraw('another unit')
  })
  markUnit()
}

function markUnit() {
  for (const button of unitButtons()) markChosen(button, button.dataset.unit === getLengthUnit())
}

function wireMoney() {
  for (const radio of document.getElementsByName('discount-type'))
    radio.addEventListener('change', updateDiscountFromUI)
  on('discount-amount', 'input', updateDiscountFromUI)
  on('discount-percent', 'input', updateDiscountFromUI)
  on('advance-amount', 'input', updateAdvanceFromUI)
  on('summary-bar', 'click', ({ target }) => {
    if (!(target as Element).closest('.estimate-summary-more')) return
    byId('summary-bar').classList.toggle('is-expanded')
    renderSummary()
  })
}
