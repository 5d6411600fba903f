// The page's fixed elements and its two status lines.

import { $, el } from '../../widgets/dom.ts'

/** An element of the page's own markup; its absence is our mistake. */
export function byId<Found extends HTMLElement = HTMLElement>(id: string): Found {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page lacks #${id}`)
  return element as Found
}

const NOTICE_MS = 6000
let noticeTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Writes the save-status line. The line stands in a menu that is usually closed, so the text is also
 * shown for some seconds where the eye is.
 */
export function setSaveStatus(text: string) {
  setQuietStatus(text)
  showNotice(text)
}

/** Writes the line alone: the routine of saving, and what already stands at the field it is about. */
export function setQuietStatus(text: string) {
  byId('save-status').textContent = text
}

export const saveStatusText = () => byId('save-status').textContent ?? ''

/** Alone, it leaves the save-status line its own text, such as why a save has failed. */
export function showNotice(text: string) {
  const notice = $('#estimate-notice') ?? createNotice()
  notice.textContent = text
  // One stack with the other notices, so that none covers another.
  if (!notice.isConnected) byId('room-added-notices').prepend(notice)
  clearTimeout(noticeTimer)
  noticeTimer = setTimeout(() => notice.remove(), NOTICE_MS)
}

/** It may cover what the employee wants to press next. */
function createNotice() {
  const notice = el('div', { id: 'estimate-notice', role: 'status' })
  notice.addEventListener('click', () => notice.remove())
  return notice
}

/** With a text, only the notice that still says it. */
export function hideNotice(text?: string) {
  const notice = $('#estimate-notice')
  if (text === undefined || notice?.textContent === text) notice?.remove()
}

/** Without motion for whoever has asked the device for that. */
export function scrollToElement(element: Element, block: ScrollLogicalPosition) {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  element.scrollIntoView({ behavior: isCalm ? 'auto' : 'smooth', block })
}

export function setAuthStatus(text: string, isRefusal = false) {
  const line = $('#estimate-auth-status')
  if (!line) return
  line.textContent = text
  line.classList.toggle('estimate-error', isRefusal)
}
