// How the employee gets from screen to screen, and how the browser's "back" walks the same way instead
// of leaving the page: away from the order list one entry of the history lies ready to catch it.

import { hasLayers, leaveTopLayer } from '../back-step.ts'
import { $, scrollToElement } from '../dom.ts'
import { nextStep } from './next-step.ts'
import { apply } from './redraw.ts'
import { divideCard } from './room-card.ts'
import {
  estimateShell,
  type Moves,
  openCard,
  ROOM_PARTS,
  ROOT_PAGES,
  type RoomPart,
  roomCards,
  type ScreenId,
  type Shell,
} from './shell.ts'

export function createMoves(shell: Shell): Moves {
  return {
    back: () => back(shell),
    refresh: () => refresh(shell),
    show: (screen) => show(shell, screen),
    openRoom: (id) => openRoom(shell, id),
    next: () => goOn(shell),
    reveal: (element) => reveal(shell, element),
    selectRoomPart: (part) => selectRoomPart(shell, part),
  }
}

function refresh(shell: Shell) {
  for (const card of roomCards(shell)) divideCard(card, shell)
  const isRoomGone = shell.activeRoom !== null && !openCard(shell)
  if (!openCard(shell)) setPlace(shell, shell.current)
  apply(shell)
  if (isRoomGone) keepFocus(shell)
}

function setPlace(shell: Shell, screen: ScreenId, room: string | null = null, part?: RoomPart) {
  shell.current = screen
  shell.activeRoom = room
  shell.roomPart = room === null ? null : (part ?? ROOM_PARTS[0])
}

const isScreen = (id: string): id is ScreenId =>
  id === 'home' || ROOT_PAGES.some((page) => page.id === id)

function show(shell: Shell, screen: string) {
  if (!isScreen(screen)) return
  if (screen === 'orders') announceOrders(shell)
  setPlace(shell, screen)
  finishMove(shell)
}

/** The order list forgets how it was sorted on the last visit. */
const announceOrders = ({ doc }: Shell) => doc.dispatchEvent(new Event('estimate-orders-enter'))

function finishMove(shell: Shell) {
  trapBack(shell)
  apply(shell)
  keepFocus(shell)
  window.scrollTo(0, 0)
}

/** The button that led here may be gone with its screen: a keyboard goes on from the new title. */
function keepFocus(shell: Shell) {
  const { activeElement, body } = shell.doc
  if (activeElement === body || !activeElement?.checkVisibility()) focusTitle(shell)
}

const focusTitle = ({ doc }: Shell) =>
  $('.estimate-app-heading > strong', doc)?.focus({ preventScroll: true })

function openRoom(shell: Shell, id: string) {
  setPlace(shell, 'rooms', id)
  finishMove(shell)
}

function selectRoomPart(shell: Shell, part: RoomPart) {
  if (shell.activeRoom === null) return
  shell.roomPart = part
  apply(shell)
  window.scrollTo(0, 0)
}

/**
 * The button stands below every screen: a keyboard that stayed on it would have to walk back through all that
 * it has just led to.
 */
function goOn(shell: Shell) {
  const { current, activeRoom, roomPart } = shell
  nextStep(shell).act()
  if (shell.current !== current || shell.activeRoom !== activeRoom) focusTitle(shell)
  else if (shell.roomPart && shell.roomPart !== roomPart)
    shell.doc.getElementById(`room-tab-${shell.roomPart.key}`)?.focus({ preventScroll: true })
}

/** The button's own handler has run by now, so the new room is the last one. */
export function openAddedRoom(shell: Shell) {
  setPlace(shell, 'rooms', roomCards(shell).at(-1)?.dataset.roomId)
  trapBack(shell)
  refresh(shell)
  keepFocus(shell)
  window.scrollTo(0, 0)
}

/** The caller scrolls to the element. */
function reveal(shell: Shell, element: Element) {
  const card = element.closest<HTMLElement>('.estimate-room[data-room-id]')
  if (!card) {
    const page = ROOT_PAGES.find(({ selector }) => $(selector, shell.doc)?.contains(element))
    if (page) show(shell, page.id)
    return
  }
  const panel = element.closest<HTMLElement>('[data-mobile-room-section]')
  const part = ROOM_PARTS.find(({ key }) => key === panel?.dataset.mobileRoomSection)
  setPlace(shell, 'rooms', card.dataset.roomId, part)
  for (let block = element.parentElement; block && block !== card; block = block.parentElement)
    if (block instanceof HTMLDetailsElement) block.open = true
  trapBack(shell)
  apply(shell)
  keepFocus(shell)
}

// ---- Back ----

/** Answers whether there was anything to go back from. */
function back(shell: Shell): boolean {
  if (window.KORVANT_RUSSIAN_CONTROL?.close() || leaveTopLayer() || closeMenu(shell)) return true
  if (shell.current === 'orders') return false
  const isAtHome = shell.current === 'home'
  if (shell.activeRoom !== null) setPlace(shell, 'rooms')
  else setPlace(shell, isAtHome ? 'orders' : 'home')
  if (isAtHome) {
    announceOrders(shell)
    leaveTrap(shell)
  }
  apply(shell)
  keepFocus(shell)
  showOpenQuestion(shell)
  return true
}

/** Which of two versions counts is asked above every screen, maybe while somebody was at work further down. */
export function showOpenQuestion({ doc }: Shell) {
  const question = $('.estimate-conflict-panel', doc)
  if (question) scrollToElement(question, 'start')
}

const OPEN_MENUS =
  '#estimate-sync-menu[open], #estimate-actions-menu[open], .estimate-room-menu[open]'
const ALL_OPEN_MENUS = `${OPEN_MENUS}, .company-team-menu[open]`

function closeMenu({ doc }: Shell): boolean {
  const menu = $<HTMLDetailsElement>(OPEN_MENUS, doc)
  if (menu) menu.open = false
  return menu !== null
}

/** A press beside an open menu closes it, and so does a keyboard that moves on. Answers whether one was open. */
export function closeOtherMenus({ doc }: Shell, { target }: Event): boolean {
  const menus = Array.from(doc.querySelectorAll<HTMLDetailsElement>(ALL_OPEN_MENUS)).filter(
    (menu) => !menu.contains(target as Node),
  )
  for (const menu of menus) menu.open = false
  return menus.length > 0
}

/** Escape closes the menu around the focus and goes back to its button. */
export function closeMenuByKey({ key, target }: KeyboardEvent) {
  const menu = (target as Element).closest<HTMLDetailsElement>(ALL_OPEN_MENUS)
  if (key !== 'Escape' || !menu) return
  menu.open = false
  $('summary', menu)?.focus()
}

function trapBack(shell: Shell) {
  if (shell.current === 'orders' || shell.trapActive) return
  const { companyScreen, estimateTrap } = history.state ?? {}
  // Above a company screen the entry would name that screen too, and show it again later.
  if (companyScreen) return
  // A reload keeps the entry of the page before; another one would cost an empty step back.
  if (!estimateTrap || shell.isLeavingTrap)
    history.pushState({ ...history.state, estimateTrap: true }, '')
  shell.trapActive = true
}

function leaveTrap(shell: Shell) {
  if (!shell.trapActive) return
  shell.trapActive = false
  shell.isLeavingTrap = true
  history.back()
}

export function followHistory(shell: Shell, event: PopStateEvent) {
  const { companyScreen, estimateTrap } = event.state ?? {}
  shell.isLeavingTrap = false
  if (event.korvantCompanyNavigation) return trapBack(shell)
  // Frames keep their own history; a layer of this page leaves the step to `back`.
  const isBelowFrame = estimateShell(shell).inert && !hasLayers()
  if (isBelowFrame || estimateTrap || companyScreen || !shell.trapActive) return
  shell.trapActive = false
  back(shell)
  if (shell.current !== 'orders') returnToTrap(shell)
}

/**
 * Goes forward to the entry that the step has left, and adds no new one: browsers pass over entries that a page adds
 * without being touched, so the next "back" would leave the page.
 */
function returnToTrap(shell: Shell) {
  shell.trapActive = true
  // The browser first puts the page where it stood in that entry.
  const isThere = () => requestAnimationFrame(() => showOpenQuestion(shell))
  window.addEventListener('popstate', isThere, { once: true })
  history.forward()
}
