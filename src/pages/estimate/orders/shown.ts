// The orders as cards, those that are searched for. Cards keep their elements, so that a long list follows every
// key press.

import type { EstimateListRow } from '../../../data/data-source/contract.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { matchesOrderFilter } from '../../../widgets/estimate-navigation/index.ts'
import { setText } from '../../../widgets/parts.ts'
import { switchToEstimate } from '../documents.ts'
import { operations } from '../operations.ts'
import { state } from '../state.ts'
import { isFoundBy, isInConflict, orderCardMarkup } from './card.ts'
import { emptyBlock, sayIfAwaited } from './empty.ts'

/** The rest is folded away: today's work is nearly always among the newest. */
const CARDS_IN_SIGHT = 2

/** A key press places what a screen shows; the rest of a long list follows step by step. */
const CARDS_AT_ONCE = 5
const CARDS_IN_STEP = 20
/** Each step comes after the frame that shows the one before. */
const STEP_MS = 60

const TEXT = {
  nothingFound: 'Ничего не найдено.',
  others: (count: number) => `Остальные заказы (${count})`,
}

interface Card {
  order: EstimateListRow
  markup: string
  element: HTMLElement
}
const cards = new Map<string, Card>()

/** `all`: the whole list. What is searched for stands in the page's own fields. */
export function showOrders(all: readonly EstimateListRow[]) {
  clearTimeout(nextStep) // Its cards may belong elsewhere by now.
  const list = byId('orders-list')
  dropCardsExcept(all)
  list.classList.toggle('is-empty', all.length === 0)
  if (all.length === 0) {
    setText(byId('orders-not-found'), '')
    list.replaceChildren(emptyBlock())
    return
  }
  sayIfAwaited()
  const query = byId<HTMLInputElement>('orders-search').value.trim()
  const filter = byId<HTMLSelectElement>('orders-filter').value || 'all'
  const found = all.filter((order) => isFoundBy(query, order) && matchesOrderFilter(order, filter))
  const elements = found.slice(0, CARDS_IN_SIGHT).map(cardOf)
  others = found.slice(CARDS_IN_SIGHT)
  if (others.length > 0) elements.push(groupOfOthers(all, query !== ''))
  setText(byId('orders-not-found'), elements.length === 0 ? TEXT.nothingFound : '')
  removeChildren(list, (child) => !elements.includes(child))
  placeChildren(list, elements)
}

/** The orders below the first cards, as the last search has found them. */
let others: EstimateListRow[] = []
/** The folded group of these orders, kept while a search takes it off the page: it comes back as it was. */
let group: HTMLDetailsElement | undefined
/** The group was opened for a conflict in it, and is folded again when that ends. */
let isOpenForConflict = false
/** A search has opened the group, and no conflict has come into it since. */
let isOpenForSearch = false
/** The conflicts for which the group has opened already: whoever has folded it since has seen them. */
const shownConflicts = new Set<string>()

function groupOfOthers(all: readonly EstimateListRow[], isSearching: boolean) {
  group ??= createGroup()
  const [title, body] = group.children as unknown as [HTMLElement, HTMLElement]
  setText(title, TEXT.others(others.length))
  // What a search has opened and then taken off the page comes back folded.
  if (isOpenForSearch && !isSearching && !group.isConnected) group.open = false
  const hasNewConflict = noteConflicts(all)
  const isOpening = (hasNewConflict || isSearching) && !group.open
  isOpenForSearch = isSearching && !hasNewConflict && (isOpening || isOpenForSearch)
  // A full group that comes into sight would draw all of its cards at once.
  if (isOpening || !group.isConnected) body.replaceChildren()
  if (isOpening) {
    group.open = true
    isOpenForConflict = !isSearching
  } else if (isOpenForConflict && !all.some(isInConflict)) {
    group.open = isSearching
    isOpenForConflict = false
  }
  placeInSteps(group, body)
  return group
}

/** Answers whether a conflict has come into the group since the last time. */
function noteConflicts(all: readonly EstimateListRow[]): boolean {
  for (const order of all) if (!isInConflict(order)) shownConflicts.delete(order.id)
  const left = shownConflicts.size
  for (const order of others) if (isInConflict(order)) shownConflicts.add(order.id)
  return shownConflicts.size > left
}

function createGroup() {
  const body = el('div')
  const group = el('details', { className: 'estimate-orders-older' }, el('summary'), body)
  group.addEventListener('toggle', () => group.open && placeInSteps(group, body))
  return group
}

let nextStep: ReturnType<typeof setTimeout> | undefined

/** A closed group has what its opening shows at once; the other cards are made when somebody opens it. */
function placeInSteps(group: HTMLDetailsElement, body: HTMLElement, limit = CARDS_AT_ONCE) {
  clearTimeout(nextStep)
  const ids = new Set(others.map(({ id }) => id))
  removeChildren(body, ({ dataset }) => !ids.has(dataset.id ?? ''))
  if (placeChildren(body, cardsOf(others), limit)) return
  if (group.open || body.childElementCount < CARDS_IN_STEP)
    nextStep = setTimeout(() => placeInSteps(group, body, CARDS_IN_STEP), STEP_MS)
}

/** A generator: each card is made only when its turn comes. */
function* cardsOf(listed: EstimateListRow[]) {
  for (const order of listed) yield cardOf(order)
}

function removeChildren(parent: HTMLElement, isLeft: (child: HTMLElement) => boolean) {
  for (const child of [...parent.children] as HTMLElement[]) if (isLeft(child)) child.remove()
}

/** Leaves alone those that are in their place already. False: `limit` were put in, and more are missing. */
function placeChildren(parent: HTMLElement, children: Iterable<HTMLElement>, limit = Infinity) {
  let last: HTMLElement | null = null
  let placed = 0
  for (const child of children) {
    const next: Element | null = last ? last.nextElementSibling : parent.firstElementChild
    if (child !== next) {
      if (placed === limit) return false
      parent.insertBefore(child, next)
      placed += 1
    }
    last = child
  }
  return true
}

function dropCardsExcept(listed: readonly EstimateListRow[]) {
  const ids = new Set(listed.map(({ id }) => id))
  for (const id of cards.keys()) if (!ids.has(id)) cards.delete(id)
}

function cardOf(order: EstimateListRow): HTMLElement {
  const card = cards.get(order.id)
  const element = card?.order === order ? card.element : refreshedCard(order, card)
  element.classList.toggle('is-active', order.id === state.id)
  return element
}

/** A card that would look the same keeps its element: a list that is loaded again mostly brings the same orders. */
function refreshedCard(order: EstimateListRow, card: Card | undefined): HTMLElement {
  const markup = card && isSameOrder(card.order, order) ? card.markup : orderCardMarkup(order)
  const element = card?.markup === markup ? card.element : newCard(order, markup)
  if (card && card.element !== element) card.element.replaceWith(element)
  cards.set(order.id, { order, markup, element })
  return element
}

/** The phone's store gives the same parts again while an order has not changed. */
function isSameOrder(shown: EstimateListRow, order: EstimateListRow) {
  const names = Object.keys({ ...shown, ...order }) as (keyof EstimateListRow)[]
  return names.every((name) => shown[name] === order[name])
}

function newCard(order: EstimateListRow, markup: string): HTMLElement {
  const { id } = order
  const template = el('template', { innerHTML: markup })
  const card = template.content.firstElementChild as HTMLElement
  const isDamaged = card.dataset.damaged === 'true'
  if (isDamaged && !isInConflict(order)) return card
  card.addEventListener('keydown', pressOpenArea)
  card.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-stop]')) return
    if (isDamaged) operations.settleConflict(id)
    else void openOrder(id, card)
  })
  return card
}

function pressOpenArea(event: KeyboardEvent) {
  const area = event.target as HTMLElement
  if (!area.matches('.estimate-order-open') || !['Enter', ' '].includes(event.key)) return
  event.preventDefault()
  area.click()
}

async function openOrder(id: string, card: HTMLElement) {
  if (id === state.id) {
    window.KORVANT_ESTIMATE_MENU?.show('home')
    return
  }
  card.ariaBusy = 'true'
  await switchToEstimate(id)
  card.ariaBusy = null
}
