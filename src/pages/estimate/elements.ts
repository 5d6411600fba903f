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
const OTHER_ESTIMATE = /^(Открыто|Новая смета — )/
const NOT_SAVED = /^(Не удалось сохранить|Укажите название)/
const NOTICE_MS = 6000
let noticeTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Writes the save-status line. The line stands in a menu that is usually closed, so everything but
 * the routine of saving is also shown for some seconds where the eye is.
 */
export function setSaveStatus(text: string) {
  setQuietStatus(text)
  if (text && !ROUTINE.test(text)) showNotice(text)
  const notice = $('#estimate-notice')
  // A save that has been made up for must not alarm anybody any longer, nor one of another estimate.
  const isSaved = text.startsWith('Сохранено') && NOT_SAVED.test(notice?.textContent ?? '')
  if (isSaved || OTHER_ESTIMATE.test(text)) notice?.remove()
}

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

/** Writes the line alone: the text already stands at the field that it is about. */
export function setQuietStatus(text: string) {
  byId('save-status').textContent = text
}

export const saveStatusText = () => byId('save-status').textContent ?? ''

export function setAuthStatus(text: string, isRefusal = false) {
  const line = $('#estimate-auth-status')
  if (!line) return
  line.textContent = text
  line.classList.toggle('estimate-error', isRefusal)
}

/** A control under its caption. */
export const wrapField = (caption: string, control: Node) =>
  el('label', { className: 'estimate-field' }, el('span', {}, caption), control)
