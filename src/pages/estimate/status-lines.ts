// The page's status lines: of saving, of signing in, and the warning at the totals.

import { $, byId, el } from '../../widgets/dom.ts'
import { showNotice } from '../../widgets/notices.ts'
import { isOnPhone } from './session.ts'

/**
 * Writes the save-status line. The line stands in a menu that is usually closed, so the text is also
 * shown for some seconds where the eye is.
 */
export function setSaveStatus(text: string) {
  setQuietStatus(text)
  showNotice(text)
}

/** Writes the line without a notice: for the routine of saving, and for what already stands at its field. */
export function setQuietStatus(text: string) {
  byId('save-status').textContent = text
}

/** Says what may succeed at the next try: the answer brings the former words back, unless others have come. */
export function setPassingStatus(text: string): () => void {
  const former = saveStatusText()
  setSaveStatus(text)
  return () => {
    if (saveStatusText() === text) setQuietStatus(former)
  }
}

/** Whatever has failed says one of these words; what only asks for more input does not. */
export const isFailureSaid = () => /не удалось|ошибк/i.test(saveStatusText())

/** Over the order list an estimate that nobody has begun is no news, and deletions are counted until they are sent. */
export const isNoNewsOverList = () =>
  /^Новая смета|Удаление ожидает отправки/.test(saveStatusText())

export const saveStatusText = () => byId('save-status').textContent ?? ''

export function setAuthStatus(text: string, isRefusal = false) {
  const line = $('#estimate-auth-status')
  if (!line) return
  line.textContent = text
  line.classList.toggle('estimate-error', isRefusal)
}

/** What the phone store says about totals that it could not compute; the web has no such case. */
export function setSummaryWarning(warning?: string) {
  const text = (isOnPhone() && warning) || ''
  const line = $('#summary-warning') ?? (text ? addSummaryWarning() : null)
  if (!line) return
  line.textContent = text
  line.hidden = text === ''
}

function addSummaryWarning() {
  const line = el('p', { id: 'summary-warning', className: 'estimate-save-status', role: 'status' })
  const footer = $('.estimate-summary-footer')
  if (footer) footer.append(line)
  else byId('save-status').after(line)
  return line
}
