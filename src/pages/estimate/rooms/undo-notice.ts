// News of an edit that can be taken back for some seconds, as long as its estimate is open.

import { byId, el } from '../../../widgets/dom.ts'
import { keepsDocument, state } from '../state.ts'

/** What is deleted by mistake is noticed later than what was added. */
const DELETION_MS = 10_000

/** The next notice under the same id takes the place of the last one. */
export function offerUndo(
  id: string,
  text: string,
  takeBack: () => void,
  lastingMs = DELETION_MS,
): void {
  state.addedRoomNotices.get(id)?.()
  const isStillOpen = keepsDocument()
  const deadline = Date.now() + lastingMs
  const undoButton = el('button', { type: 'button', className: 'text-button' }, 'Отменить')
  const notice = el('div', { className: 'estimate-room-notice' }, text, undoButton)
  const close = () => {
    clearTimeout(timer)
    notice.remove()
    state.addedRoomNotices.delete(id)
  }
  const timer = setTimeout(close, lastingMs)
  undoButton.addEventListener('click', () => {
    close()
    // A busy page delivers a press late, even after another estimate was opened.
    if (Date.now() < deadline && isStillOpen()) takeBack()
  })
  state.addedRoomNotices.set(id, close)
  byId('room-added-notices').append(notice)
}
