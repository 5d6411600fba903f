// Short news that passes, in one stack above the page's foot, so that none covers another. What is being
// typed moves up from under them.

import { el } from './dom.ts'

const NOTICE_MS = 6000

let stack: HTMLElement | undefined
let notice: HTMLElement | undefined
let followNotice: (() => void) | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** Takes the page's own element for notices; whatever else is put into it is a notice as well. */
export function mountNotices(element: HTMLElement) {
  stack = element
  new MutationObserver(uncoverField).observe(element, { childList: true })
  window.addEventListener('resize', uncoverField) // The keyboard has opened.
}

/** The next text takes the place of the last one. A press on it may lead to what it tells of. */
export function showNotice(text: string, lead?: () => void) {
  if (!stack) return
  followNotice = lead
  notice ??= createNotice()
  notice.textContent = text
  if (!notice.isConnected) stack.prepend(notice)
  clearTimeout(timer)
  timer = setTimeout(hideNotice, NOTICE_MS)
}

/** It may cover what somebody wants to press next. */
function createNotice() {
  const element = el('div', { className: 'ui-notice', role: 'status' })
  element.addEventListener('click', () => {
    element.remove()
    followNotice?.()
  })
  return element
}

/** With a text, only the notice that still says it. */
export function hideNotice(text?: string) {
  if (text === undefined || notice?.textContent === text) notice?.remove()
}

function uncoverField() {
  if (!stack) return
  const { top, bottom, height } = stack.getBoundingClientRect()
  const root = document.documentElement
  root.style.scrollPaddingTop = root.style.scrollPaddingBottom = ''
  // At the top they lie over the page's bars, which fields stay clear of anyway.
  const endOfBars = Number.parseFloat(getComputedStyle(root).scrollPaddingTop) || 0
  const isAtFoot = top > innerHeight - bottom
  if (height === 0 || (!isAtFoot && bottom <= endOfBars)) return
  if (isAtFoot) root.style.scrollPaddingBottom = `${Math.ceil(innerHeight - top)}px`
  else root.style.scrollPaddingTop = `${Math.ceil(bottom)}px`
  const field = document.activeElement
  if (!field?.matches('input, select, textarea')) return
  const place = field.getBoundingClientRect()
  if (place.bottom > Math.max(top, endOfBars) && place.top < bottom)
    field.scrollIntoView({ block: 'nearest' })
}
