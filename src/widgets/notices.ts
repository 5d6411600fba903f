// Short news that passes, in one stack above the page's foot, so that none covers another. What is being
// typed moves up from under them.

import { el } from './dom.ts'

const NOTICE_MS = 6000

interface Notice {
  element: HTMLElement
  lead?: (() => void) | undefined
  timer?: ReturnType<typeof setTimeout>
}

let stack: HTMLElement | undefined
let news: Notice | undefined
let question: Notice | undefined

/** Takes the page's own element for notices; whatever else is put into it is a notice as well. */
export function mountNotices(element: HTMLElement) {
  stack = element
  new MutationObserver(uncoverField).observe(element, { childList: true })
  new MutationObserver(askAgain).observe(element, { attributeFilter: ['inert'] })
  window.addEventListener('resize', uncoverField) // The keyboard has opened.
}

/** Each text takes the place of the last one. `lead` leads whoever presses it to what it tells of. */
export function showNotice(text: string, lead?: () => void) {
  if (!stack) return
  news ??= createNotice()
  news.lead = lead
  show(news, text)
}

/** A question stands beside the news, and comes once more after a drawing that has covered the page. */
export function showQuestion(text: string) {
  if (!stack) return
  question ??= createNotice()
  show(question, text)
}

export function withdrawQuestion() {
  question?.element.remove()
}

function askAgain() {
  if (!stack?.inert && question?.element.isConnected)
    show(question, question.element.textContent ?? '')
}

function show(notice: Notice, text: string) {
  const { element } = notice
  element.textContent = text
  if (!element.isConnected) stack?.prepend(element)
  clearTimeout(notice.timer)
  notice.timer = setTimeout(() => {
    if (notice !== question || !stack?.inert) element.remove()
  }, NOTICE_MS)
}

/** A press takes a notice away: it may cover what somebody wants to press next. */
function createNotice(): Notice {
  const notice: Notice = { element: el('div', { className: 'ui-notice', role: 'status' }) }
  notice.element.addEventListener('click', () => {
    notice.element.remove()
    notice.lead?.()
  })
  return notice
}

/** With a text, hides only the news that still say it. */
export function hideNotice(text?: string) {
  if (text === undefined) withdrawQuestion()
  if (text === undefined || news?.element.textContent === text) news?.element.remove()
}

function uncoverField() {
  if (!stack) return
  const { top, bottom, height } = stack.getBoundingClientRect()
  const root = document.documentElement
  root.style.scrollPaddingTop = root.style.scrollPaddingBottom = ''
  // Notices at the top lie over the page's bars, which fields stay clear of anyway.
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
