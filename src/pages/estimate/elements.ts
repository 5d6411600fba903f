// The page's fixed elements and its two status lines.

import { $, el } from '../../widgets/dom.ts'

/** An element of the page's own markup; its absence is our mistake. */
export function byId<Found extends HTMLElement = HTMLElement>(id: string): Found {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page lacks #${id}`)
  return element as Found
}

/** Texts that come and go with every autosave; no notice repeats them. */
const ROUTINE =
  /^(Изменения не сохранены…|Сохраняю|Сохранено|Открыто|Новая смета — |Готово к работе)/
const NOTICE_MS = 6000
let noticeTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Writes the save-status line. The line stands in a menu that is usually closed, so everything but
 * the routine of saving is also shown for some seconds where the eye is.
 */
export function setSaveStatus(text: string) {
  byId('save-status').textContent = text
  if (!text || ROUTINE.test(text)) return
  const notice = $('#estimate-notice') ?? el('div', { id: 'estimate-notice', role: 'status' })
  notice.textContent = text
  // One stack with the other notices, so that none covers another.
  if (!notice.isConnected) byId('room-added-notices').prepend(notice)
  clearTimeout(noticeTimer)
  noticeTimer = setTimeout(() => notice.remove(), NOTICE_MS)
}

export const saveStatusText = () => byId('save-status').textContent ?? ''

export function setAuthStatus(text: string) {
  const line = $('#estimate-auth-status')
  if (line) line.textContent = text
}

/** A control under its caption. */
export const wrapField = (caption: string, control: Node) =>
  el('label', { className: 'estimate-field' }, el('span', {}, caption), control)
