// Turns the estimate page, one long form, into an app of screens: it only moves, hides and renames
// what the page has, so every field works on every screen just as before.

import { $ } from '../dom.ts'
import { buildActions, buildBar, buildNextButton, buildRoomTabs, moveUnitSwitch } from './bar.ts'
import { ignoreHastyTaps, swallowNextTap } from './hasty-tap.ts'
import {
  closeMenuByKey,
  closeOtherMenus,
  createMoves,
  followHistory,
  openAddedRoom,
  showOpenQuestion,
} from './moves.ts'
import { buildFilterChips } from './order-filter.ts'
import { buildOverview } from './overview.ts'
import { fitSchemeLabels } from './room-card.ts'
import {
  type EstimateMenu,
  type EstimateMenuOptions,
  estimateShell,
  ROOT_PAGES,
  type Shell,
} from './shell.ts'

export { matchesOrderFilter } from './order-filter.ts'
export type { EstimateMenuSnapshot } from './shell.ts'

const nothing = () => {}

export function attachEstimateMenu(options: EstimateMenuOptions = {}): EstimateMenu {
  if (window.KORVANT_ESTIMATE_MENU) return window.KORVANT_ESTIMATE_MENU
  const shell = createShell(options)
  estimateShell(shell).classList.add('estimate-app')
  const bar = buildBar(shell)
  buildPages(shell)
  buildFilterChips(shell)
  buildNextButton(shell)
  buildActions(shell)
  moveUnitSwitch(shell)
  buildRoomTabs(bar, shell)
  listen(shell, bar)
  const { back, refresh, show, openRoom, next, reveal } = shell.moves
  window.KORVANT_ESTIMATE_MENU = { back, refresh, show, openRoom, next, reveal }
  refresh()
  return window.KORVANT_ESTIMATE_MENU
}

function createShell({ doc = document, ...options }: EstimateMenuOptions): Shell {
  const shell = {
    doc,
    options: {
      doc,
      read: () => ({ id: null, roomCards: [] }),
      pdf: nothing,
      share: nothing,
      duplicate: nothing,
      markSent: nothing,
      ...options,
    },
    current: 'orders',
    activeRoom: null,
    roomPart: null,
    trapActive: false,
    isLeavingTrap: false,
    activeRoomMenu: null,
    activeRoomMenuOwner: null,
  } as unknown as Shell
  shell.moves = createMoves(shell)
  return shell
}

function buildPages(shell: Shell) {
  for (const { selector } of ROOT_PAGES) {
    const page = $(selector, shell.doc)
    page?.classList.add('mobile-estimate-page')
    if (page instanceof HTMLDetailsElement) page.open = true
  }
  buildOverview(shell)
}

function listen(shell: Shell, bar: HTMLElement) {
  const { doc } = shell
  const element = estimateShell(shell)
  ignoreHastyTaps(shell)
  window.addEventListener('popstate', (event) => followHistory(shell, event))
  doc.addEventListener('click', ({ target }) => {
    if ((target as Element).closest?.('#add-room')) openAddedRoom(shell)
  })
  doc.addEventListener('pointerdown', (event) => {
    if (closeOtherMenus(shell, event) && event.pointerType !== 'mouse') swallowNextTap()
  })
  const followToggle = ({ target }: Event) => {
    // The cloud's menu may say that a choice between two versions is due: the page scrolls to it.
    if ((target as Element).matches('#estimate-sync-menu[open]')) showOpenQuestion(shell)
  }
  doc.addEventListener('toggle', followToggle, { capture: true })
  doc.addEventListener('focusin', (event) => void closeOtherMenus(shell, event))
  doc.addEventListener('keydown', closeMenuByKey)
  doc.addEventListener('input', ({ target }) => {
    // The bar and the links repeat the name while it is typed.
    if ((target as Element).matches?.('.estimate-room-name')) shell.moves.refresh()
  })
  const fitLabels = () => fitSchemeLabels(shell)
  const totals = $('#summary-bar', doc)
  const sizes = new ResizeObserver(() => {
    const { style } = doc.documentElement
    style.setProperty('--bar-above', `${bar.offsetHeight}px`)
    // Opened totals cover the screen on purpose, and it must not grow under them.
    if (totals && !totals.classList.contains('is-expanded'))
      style.setProperty('--bar-below', `${totals.offsetHeight}px`)
    fitLabels()
  })
  for (const observed of [bar, element, totals]) if (observed) sizes.observe(observed)
  window.addEventListener('resize', fitLabels)
}
