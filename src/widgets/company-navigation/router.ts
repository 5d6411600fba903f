// Full-page screens over the page, one at a time. Each shown screen is an entry of the browser's
// history, so "back" closes it; a screen's owner may refuse, and then the entry is put back.

import { $, el } from '../dom.ts'

/** Sends a cancelable `cancel` before it closes. */
export interface CompanyScreen extends HTMLElement {
  show(): void
  /** Closes the screen when its owner agrees. */
  close(): void
  /** Takes the screen away without a question. */
  remove(): void
}

/** One router for each window, whichever copy of this code made it: the screens of all copies are one stack. */
export interface CompanyRouter {
  screens: Map<string, CompanyScreen>
  current: CompanyScreen | null
  sequence: number
  /** History entries outlive a reload; this keeps their ids from naming a new page's screens. */
  pageId: string
  listening: boolean
  /** The next step of the history is our own, and its screen has already been asked. */
  allowNextPop: boolean
}

function routerOfWindow(): CompanyRouter {
  window.KORVANT_COMPANY_ROUTER ??= {
    screens: new Map(),
    current: null,
    sequence: 0,
    pageId: '',
    listening: false,
    allowNextPop: false,
  }
  const router = window.KORVANT_COMPANY_ROUTER
  router.pageId ||= Math.random().toString(36).slice(2)
  return router
}

export function startRouter() {
  const router = routerOfWindow()
  if (router.listening) return
  // A reload keeps the entry but not its screen.
  if (history.state?.companyScreen) nameScreenOfEntry(null)
  window.addEventListener('popstate', followHistory)
  router.listening = true
}

const nameScreenOfEntry = (id: string | null) =>
  history.replaceState({ ...history.state, companyScreen: id }, '')

const pushEntryOf = (screen: CompanyScreen, state: unknown) =>
  history.pushState({ ...(state as object | null), companyScreen: screen.id }, '')

const agreesToClose = (screen: CompanyScreen) =>
  screen.dispatchEvent(new Event('cancel', { cancelable: true }))

function followHistory(event: PopStateEvent) {
  const router = routerOfWindow()
  const { current, allowNextPop } = router
  const reachedId: string | undefined = event.state?.companyScreen
  // Other listeners leave a step alone that was used here.
  event.korvantCompanyNavigation = allowNextPop || current !== null || Boolean(reachedId)
  if (current && !allowNextPop && !agreesToClose(current)) {
    pushEntryOf(current, event.state)
    return
  }
  router.allowNextPop = false
  display((reachedId && router.screens.get(reachedId)) || null)
}

/** What led from the page to the first screen has the focus again when the last one closes. */
let opener: HTMLElement | null = null

function display(screen: CompanyScreen | null) {
  const router = routerOfWindow()
  // The back button has shown this screen already when the history reports the step.
  if (router.current === screen) return
  if (!router.current) opener = document.activeElement as HTMLElement | null
  for (const other of router.screens.values()) other.hidden = other !== screen
  const shell = $('#estimate-shell')
  if (shell) shell.hidden = screen !== null
  document.body.classList.toggle('company-screen-active', screen !== null)
  router.current = screen
  const title = screen && $('h1, h2', screen)
  if (title) {
    title.tabIndex = -1
    title.focus({ preventScroll: true })
  }
  if (!screen) opener?.focus({ preventScroll: true })
  screen?.scrollTo(0, 0)
  window.scrollTo(0, 0)
}

/** A hidden screen that its owner fills and puts on the page; the first `show` gives it its header. */
export function createCompanyScreen(title: string): CompanyScreen {
  const router = routerOfWindow()
  router.sequence += 1
  const section = el('section', {
    id: `company-${router.pageId}-${router.sequence}`,
    className: 'company-screen',
    ariaLabel: title,
    hidden: true,
  })
  let previous: CompanyScreen | null = null
  const displayPrevious = () => display(previous?.isConnected ? previous : null)

  const screen: CompanyScreen = Object.assign(section, {
    show() {
      // A second tap on the row that opens it would make the screen its own previous one.
      if (router.current === screen) return
      if (!$(':scope > .company-screen-header', screen)) screen.prepend(headerOf(screen, title))
      previous = router.current
      router.screens.set(screen.id, screen)
      document.body.append(screen)
      pushEntryOf(screen, history.state)
      display(screen)
    },
    close() {
      if (router.current !== screen) {
        screen.hidden = true
        return
      }
      if (!agreesToClose(screen)) return
      router.allowNextPop = true
      displayPrevious()
      history.back()
    },
    remove() {
      router.screens.delete(screen.id)
      if (router.current === screen) displayPrevious()
      HTMLElement.prototype.remove.call(section)
    },
  })
  return screen
}

function headerOf(screen: CompanyScreen, title: string): HTMLElement {
  const backButton = el('button', {
    type: 'button',
    className: 'ui-btn ui-btn--icon',
    textContent: '‹',
    ariaLabel: 'Назад',
  })
  backButton.addEventListener('click', () => screen.close())
  const heading = $(':scope > h2', screen) ?? el('h1')
  heading.textContent ||= title
  return el('header', { className: 'company-screen-header' }, backButton, heading)
}

/** Answers whether a screen took the step, be it by refusing it. */
export function back(): boolean {
  const { current } = routerOfWindow()
  current?.close()
  return current !== null
}

/** Closes without a question: another person may be in front of the page now. */
export function closeAll() {
  const router = routerOfWindow()
  for (const screen of router.screens.values()) screen.hidden = true
  router.screens.clear()
  display(null)
  nameScreenOfEntry(null)
}
