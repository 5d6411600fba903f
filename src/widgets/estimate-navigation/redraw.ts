// Brings everything on the page to the shell's state. It runs after every key press, so it reads
// once, compares, and writes only what has changed.

import { $ } from '../dom.ts'
import { nextStep } from './next-step.ts'
import { refreshOverview } from './overview.ts'
import { fitSchemeLabels } from './room-card.ts'
import {
  type EstimateMenuSnapshot,
  estimateShell,
  openCard,
  ROOM_PARTS,
  ROOT_PAGES,
  roomCards,
  type Shell,
  update,
  updateAttribute,
} from './shell.ts'

const TEXT = {
  toOrders: '‹ Объекты',
  toHome: '‹ Смета',
  toRooms: '‹ Помещения',
  newEstimate: 'Новая смета',
  room: 'Помещение',
  page: 'Замер и смета',
  estimate: 'Смета',
  markSent: 'Отметить отправленной клиенту',
  unmarkSent: 'Снять отметку об отправке',
}

/**
 * The estimate is read once and the same snapshot goes to the steps below, so bar, tabs and
 * buttons cannot disagree within one redraw. `card` is null while no room is open, and also when
 * the open room has no card in the list, so whatever takes it must bear null.
 */
export function apply(shell: Shell) {
  const snapshot = shell.options.read()
  const card = openCard(shell)
  const element = estimateShell(shell)
  updateAttribute(element, 'data-screen', shell.current)
  updateAttribute(element, 'data-active-room', shell.activeRoom ?? '')
  // `home` has no entry in ROOT_PAGES, so on that screen all the blocks listed there are hidden.
  for (const { id, selector } of ROOT_PAGES)
    update($(selector, shell.doc), { hidden: id !== shell.current })
  placeRoomMenu(shell, card)
  refreshBar(shell, snapshot, card)
  refreshTabs(shell, snapshot)
  refreshOverview(shell, snapshot)
  refreshActions(shell, snapshot)
  refreshNextButton(shell, snapshot)
  if (card) refreshThreeDPreview(shell, card, snapshot)
  refreshCards(shell)
  // Has to follow refreshCards: the plans are looked up under `mobile-room-selected`, the class
  // set there. By the next frame a card just opened is no longer hidden, so its labels can be
  // measured.
  requestAnimationFrame(() => fitSchemeLabels(shell))
}

/** The menu moves only when another card is open: it may be in use while the estimate is recounted. */
function placeRoomMenu(shell: Shell, card: HTMLElement | null) {
  const { activeRoomMenu: menu, activeRoomMenuOwner: owner } = shell
  // Also true when no room is open, since `card` is null then. The menu is closed first and put
  // back into its owner's heading; if that card has left the document, the menu is dropped with
  // it.
  if (menu && owner !== card) {
    menu.open = false
    if (owner?.isConnected) $('.estimate-room-heading', owner)?.append(menu)
    else menu.remove()
    // Clearing both lets the check below pass, so going straight from room A to room B returns A's
    // menu and takes B's in the same call.
    shell.activeRoomMenu = shell.activeRoomMenuOwner = null
  }
  // With the same card still open the redraw ends here, and a menu in use is not touched.
  if (!card || shell.activeRoomMenu) return
  const ownMenu = $<HTMLDetailsElement>('.estimate-room-menu', card)
  if (!ownMenu) return
  $('.mobile-estimate-navigation', shell.doc)?.append(ownMenu)
  // Once moved, the menu can no longer be found by a search in its card. These two fields are what
  // lead it back, so they are set and cleared together.
  shell.activeRoomMenu = ownMenu
  shell.activeRoomMenuOwner = card
}

function refreshBar(shell: Shell, snapshot: EstimateMenuSnapshot, card: HTMLElement | null) {
  const { doc, current, activeRoom } = shell
  const bar = $('.mobile-estimate-navigation', doc) as HTMLElement
  const isOrders = current === 'orders'
  const { customer } = snapshot.draft ?? {}
  const outside = current === 'home' ? TEXT.toOrders : TEXT.toHome
  // On `orders` the text comes out as TEXT.toHome, which nobody sees because the button is hidden
  // there.
  update($('.estimate-back', bar), {
    hidden: isOrders,
    textContent: activeRoom === null ? outside : TEXT.toRooms,
  })
  update($('.estimate-app-heading > strong', bar), {
    textContent: titleOf(shell, customer?.name, card),
  })
  // `||` and not `??`: an empty company name or address falls back to the general words, just as a
  // missing one does.
  update($('.estimate-app-heading > small', bar), {
    textContent: isOrders ? snapshot.companyName || TEXT.page : customer?.address || TEXT.estimate,
  })
  update($('[data-action="account"]', bar), { hidden: !isOrders })
  update($('[data-action="dictate"]', bar), {
    hidden: isOrders || !snapshot.voiceEnabled,
    disabled: roomCards(shell).length === 0,
  })
  update($('#back-to-visualizer', doc), { hidden: !isOrders || snapshot.kind !== 'web' })
  const actionsMenu = $('#estimate-actions-menu', doc)
  update(actionsMenu, { hidden: isOrders || activeRoom !== null })
  actionsMenu?.classList.toggle('is-hidden', isOrders || activeRoom !== null)
}

function titleOf({ current, activeRoom }: Shell, customer = '', card: HTMLElement | null) {
  // The name comes from the card's input and not from the snapshot, so the title follows the
  // typing. An emptied field, or a room without a card, gives TEXT.room.
  if (activeRoom !== null)
    return (card && $<HTMLInputElement>('.estimate-room-name', card)?.value) || TEXT.room
  // `home` is the screen that finds no title here, so it shows the customer's name, or
  // TEXT.newEstimate while that is empty.
  return ROOT_PAGES.find(({ id }) => id === current)?.title ?? (customer || TEXT.newEstimate)
}

function refreshTabs(
  { doc, activeRoom, roomPart }: Shell,
  { roomCards: rooms }: EstimateMenuSnapshot,
) {
  update($('.estimate-room-tabs', doc), { hidden: activeRoom === null })
  for (const { key } of ROOM_PARTS) {
    const tab = doc.getElementById(`room-tab-${key}`)
    if (!tab) continue
    const isChosen = roomPart?.key === key
    // One tab at a time can be reached with the Tab key; the others have -1.
    update(tab, { ariaSelected: String(isChosen), tabIndex: isChosen ? 0 : -1 })
    // Without an open room there is no panel to point at. Otherwise the id must match the one that
    // buildPanel gives: room `7` and `photos` make `room-panel-7-photos`.
    if (activeRoom === null) tab.removeAttribute('aria-controls')
    else updateAttribute(tab, 'aria-controls', `room-panel-${activeRoom}-${key}`)
  }
  // With no room found, `=== true` still yields false. A bare undefined would make `toggle` flip
  // the class at each redraw.
  const room = rooms.find(({ id }) => id === activeRoom)
  doc
    .getElementById('room-tab-estimate')
    ?.classList.toggle('is-unfinished', room?.hasUnfinishedWorks === true)
}

function refreshActions({ doc }: Shell, { id, draft }: EstimateMenuSnapshot) {
  const popover = $('.estimate-actions-popover', doc)
  if (!popover) return
  for (const action of ['pdf', 'share'])
    update($(`[data-action="${action}"]`, popover), { disabled: !id })
  update($('[data-action="markSent"]', popover), {
    textContent: draft?.customer.sentToClient ? TEXT.unmarkSent : TEXT.markSent,
  })
}

function refreshNextButton(shell: Shell, { id }: EstimateMenuSnapshot) {
  const { current, doc } = shell
  // The button's label comes from nextStep; on `discount` and `client` it stays disabled until the
  // estimate has an id.
  update($('#summary-bar', doc), { hidden: current === 'orders' })
  update($('#estimate-next', doc), {
    textContent: nextStep(shell).label,
    disabled: (current === 'discount' || current === 'client') && !id,
  })
}

/**
 * The markup last written into each place. Reading `innerHTML` back would not do for the
 * comparison, as the browser may serialize it differently from what was set. The weak keys let
 * removed cards go.
 */
const shownPreview = new WeakMap<Element, string>()

function refreshThreeDPreview(
  { activeRoom, roomPart }: Shell,
  card: HTMLElement,
  snapshot: EstimateMenuSnapshot,
) {
  const room = snapshot.roomCards.find(({ id }) => id === activeRoom)
  const walkButton = $<HTMLButtonElement>('[data-room-walk]', card)
  update(walkButton, { disabled: room?.canCapture !== true })
  const place = $('.estimate-room-three-d-preview', card)
  // `preview` is read below this check, so it is not asked for while another tab is open.
  if (!place || roomPart?.key !== 'visualization') return
  const preview = room?.preview ?? ''
  // Writing the same markup again would rebuild its nodes. On the first visit the map holds
  // undefined, which differs even from '', so an empty preview clears the place too.
  if (shownPreview.get(place) === preview) return
  shownPreview.set(place, preview)
  place.innerHTML = preview
}

function refreshCards(shell: Shell) {
  const { doc, current, activeRoom, roomPart } = shell
  const cards = roomCards(shell)
  for (const card of cards) {
    const isOpen = activeRoom !== null && card.dataset.roomId === activeRoom
    card.classList.toggle('mobile-room-selected', isOpen)
    // Repeated at each redraw, so an open room cannot stay collapsed.
    if (isOpen) card.classList.remove('is-collapsed')
    // In the list all cards show; once a room is open on `rooms`, the others are hidden.
    update(card, { hidden: current === 'rooms' && activeRoom !== null && !isOpen })
    updateAttribute(card, 'data-mobile-part', (isOpen && roomPart?.key) || 'list')
    // The button for adding the next room appears on the last tab of the last card: with three
    // rooms, on `visualization` of the third.
    const isLastStep = isOpen && roomPart?.key === 'visualization' && card === cards.at(-1)
    update($('[data-add-next-room]', card), { hidden: !isLastStep })
    for (const panel of card.querySelectorAll<HTMLElement>('[data-mobile-room-section]'))
      panel.classList.toggle(
        'mobile-room-section-hidden',
        !isOpen || panel.dataset.mobileRoomSection !== roomPart?.key,
      )
  }
  update($('#add-room', doc), { hidden: activeRoom !== null })
}
