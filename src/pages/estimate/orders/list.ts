// The list of saved orders: what is in it, and in which order it stands.

import { fieldsOf, isPlainRecord } from '../../../core/unknown-values.ts'
import type { EstimateListRow, StoredEstimate } from '../../../data/data-source/contract.ts'
import { compareEstimateOrders } from '../../../data/data-source/decisions.ts'
import { createLatest } from '../../../data/latest.ts'
import { CUSTOMER_TEXTS } from '../../../data/phone-store/earlier-documents.ts'
import { byId } from '../../../widgets/dom.ts'
import { fillSelect } from '../../../widgets/parts.ts'
import { progressed } from '../edits.ts'
import { authHeaders, isAuthenticated, isOnWeb, signedInAs, WHO_IS_UNKNOWN } from '../session.ts'
import { state } from '../state.ts'
import { estimateOptionLabel } from './card.ts'
import { awaitList, type ListState, showListState, stateOfReceived } from './empty.ts'
import { removeEstimateOption, showCurrentEstimateOption, showSavedCount } from './select.ts'
import { showOrders } from './shown.ts'

const TEXT = {
  afterSignIn: 'Список смет появится после входа.',
  notLoaded: 'Не удалось загрузить список смет.',
  newEstimate: 'Новая смета (ещё не сохранена)',
}

// ---- What is in the list ----

let orders: EstimateListRow[] = []
/** Orders stored since the list was last asked for: its answer may not know them yet. */
let storedMeanwhile: EstimateListRow[] = []
const latestList = createLatest()
/** Others may have changed the list since it came. */
let isOutdated = false

export const ordersCache = (): readonly EstimateListRow[] => orders

/** Call it after a save or an opening, so that a card never lags behind the editor. */
export function upsertOrdersCacheEntry(estimate: StoredEstimate | EstimateListRow) {
  // A copy: the editor goes on changing the customer that it was given.
  const order = inForm({ ...estimate, customer: { ...estimate.customer } })
  storedMeanwhile = withOrder(storedMeanwhile, order)
  orders = withOrder(orders, order)
  renderOrderCards()
}

/** The caller redraws the cards. */
export function removeOrder(id: string) {
  removeEstimateOption(id)
  storedMeanwhile = storedMeanwhile.filter((order) => order.id !== id)
  orders = orders.filter((order) => order.id !== id)
}

const withOrder = (list: EstimateListRow[], order: EstimateListRow) =>
  list.some(({ id }) => id === order.id)
    ? list.map((listed) => (listed.id === order.id ? order : listed))
    : [order, ...list]

/** Answers why the list has not come. */
export async function loadEstimatesList(): Promise<string | undefined> {
  const isNewest = latestList()
  storedMeanwhile = []
  isOutdated = false
  const { dataSource, moduleKey } = state
  if (isOnWeb() && !isAuthenticated()) {
    const { isSessionUnknown } = state
    takeList([], 0, isSessionUnknown ? 'missing' : 'closed')
    const reason = isSessionUnknown ? WHO_IS_UNKNOWN : TEXT.afterSignIn
    byId('estimate-list-hint').textContent = reason
    return reason
  }
  awaitList()
  const asker = signedInAs()
  const asked = dataSource.listEstimates(moduleKey, { authHeaders })
  const [{ ok, data }, setAside, received] = await Promise.all([
    asked,
    countSetAside(),
    stateOfReceived(asked),
  ])
  // A later request knows more, and the next person must not see the clients of the last one.
  if (!isNewest() || asker !== signedInAs()) return undefined
  if (ok && Array.isArray(data.estimates)) {
    const listed = data.estimates.filter(hasId).map(inForm)
    const list = storedMeanwhile.reduce(withOrder, listed)
    takeList(list, setAside, received)
    return undefined
  }
  const reason = data.error || TEXT.notLoaded
  showListState('missing')
  renderOrderCards()
  byId('estimate-list-hint').textContent = reason
  return reason
}

const hasId = (order: unknown) => Boolean(fieldsOf(order).id)

/** Mends a damaged customer, so that one order doesn't hide all others. A sound order stays the same record. */
function inForm(order: EstimateListRow): EstimateListRow {
  const customer = fieldsOf(order.customer)
  const isText = (name: string) => ['string', 'undefined'].includes(typeof customer[name])
  if (isPlainRecord(order.customer) && CUSTOMER_TEXTS.every(isText)) return order
  const texts = CUSTOMER_TEXTS.map((name) => {
    const value = customer[name]
    return [name, ['string', 'number'].includes(typeof value) ? String(value) : '']
  })
  return { ...order, customer: { ...customer, ...Object.fromEntries(texts) } }
}

/** Call it when somebody comes back to the page. The large list waits until it is in sight. */
export function renewOrders() {
  isOutdated = true
  if (byId('orders-list').checkVisibility()) renewOutdatedOrders()
}

export function renewOutdatedOrders() {
  if (isOutdated) void loadEstimatesList()
}

export async function askForOrdersAgain() {
  awaitList()
  renderOrderCards()
  await state.dataSource.sync?.check(true)
  await loadEstimatesList()
}

/** The list itself is still worth showing without this number. */
async function countSetAside(): Promise<number> {
  try {
    return (await state.dataSource.sync?.summary())?.accessReview ?? 0
  } catch (error) {
    console.error(error)
    return 0
  }
}

function takeList(list: EstimateListRow[], setAside = 0, next: ListState = 'here') {
  showListState(next)
  orders = list.toSorted(compareEstimateOrders)
  const choices = orders.map(({ id, customer, number }) => ({
    value: id,
    text: estimateOptionLabel(customer.name?.trim() ?? '', customer.date, number),
  }))
  const select = byId<HTMLSelectElement>('estimate-select')
  fillSelect(select, [{ value: '', text: TEXT.newEstimate }, ...choices])
  showCurrentEstimateOption()
  showSavedCount(orders.length, setAside)
  // A list that has not come must not say that there are no orders.
  if (next !== 'here' && orders.length === 0) byId('estimate-list-hint').textContent = ''
  renderOrderCards()
  progressed() // Over the list the sync indicator speaks of these orders.
}

// ---- In which order it stands ----

/** The ids as they stood at the last redraw. */
let visitIds: string[] = []
/** Whether somebody has worked with the list since it was entered, or came back into sight. */
let isListTouched = false

export function followListTouches() {
  const touch = () => {
    isListTouched = true
  }
  for (const part of document.querySelectorAll('#orders-list, .estimate-orders-search'))
    for (const kind of ['pointerdown', 'keydown', 'wheel'])
      part.addEventListener(kind, touch, { passive: true })
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) enterOrderList()
  })
}

export function enterOrderList() {
  isListTouched = false
  renderOrderCards()
}

/** Sorted afresh until somebody works with the list: then no card jumps, and newcomers stand at its end. */
function stableOrderList(): EstimateListRow[] {
  if (!isListTouched) visitIds = []
  const listed = new Map(orders.map((order) => [order.id, order]))
  const known = new Set(visitIds)
  const newcomers = orders.filter(({ id }) => !known.has(id)).sort(compareEstimateOrders)
  visitIds = [...visitIds.filter((id) => listed.has(id)), ...newcomers.map(({ id }) => id)]
  return visitIds.flatMap((id) => listed.get(id) ?? [])
}

export const renderOrderCards = () => showOrders(stableOrderList())
