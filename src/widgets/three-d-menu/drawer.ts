// The drawer at the foot of the scene: its handle, the main button, and how it opens and closes.

import { $, el } from '../dom.ts'
import { beginningOf } from '../second-press.ts'
import { byId, type Shell } from './shell.ts'

const TEXT = {
  open: 'Настройки помещения',
  close: 'Свернуть настройки',
  presentation: 'Презентация для клиента',
}
/** A shorter way of the finger is a tap. */
const DRAG_PX = 24
/** A click this soon after a touch belongs to the touch; a click by keyboard has none before it. */
const CLICK_AFTER_MS = 500

export function buildStrip(shell: Shell, openPresentation: () => void) {
  const handle = el('button', {
    type: 'button',
    id: 'editor-panel-toggle',
    className: 'secondary-button',
    attrs: { 'aria-controls': 'editor-panel-content' },
  })
  const presentation = el(
    'button',
    { type: 'button', id: 'editor-presentation-button', className: 'ui-btn ui-btn--primary' },
    TEXT.presentation,
  )
  presentation.addEventListener('click', openPresentation)
  followFinger(shell, handle)
  return el('div', { className: 'editor-strip' }, handle, presentation)
}

export function expand(shell: Shell, isExpanded: boolean) {
  shell.isExpanded = isExpanded
  // The class stands around the scene, too, which makes room for the drawer.
  $('.three-d-workspace', shell.doc)?.classList.toggle('is-expanded', isExpanded)
  const handle = byId(shell, 'editor-panel-toggle')
  if (!handle) return
  handle.textContent = isExpanded ? TEXT.close : TEXT.open
  handle.ariaExpanded = String(isExpanded)
}

function followFinger(shell: Shell, handle: HTMLElement) {
  const toggle = () => expand(shell, !shell.isExpanded)
  let startY: number | null = null
  let releasedAtMs = -Infinity
  handle.addEventListener('pointerdown', (event) => {
    startY = event.clientY
    handle.setPointerCapture(event.pointerId)
  })
  handle.addEventListener('pointerup', (event) => {
    const { clientY, timeStamp } = event
    if (startY === null) return
    const upPx = startY - clientY
    startY = null
    releasedAtMs = timeStamp
    if (Math.abs(upPx) > DRAG_PX) return expand(shell, upPx > 0)
    if (beginningOf(event) === null) toggle()
  })
  handle.addEventListener('pointercancel', () => {
    startY = null
  })
  // A busy phone sends the click when the drawer has moved: it would press what has come under the finger.
  handle.addEventListener('touchend', (event) => {
    if (!event.cancelable) return // A finger that has pulled the drawer sends no click.
    event.preventDefault()
    handle.focus({ preventScroll: true }) // As a click does: whoever was typing a number has left its field.
  })
  handle.addEventListener('click', ({ timeStamp }) => {
    if (timeStamp - releasedAtMs > CLICK_AFTER_MS) toggle()
  })
}
