// A large estimate has a thousand lines, and their rows would keep a phone busy for a second before
// anything shows. So they are built room by room once the page stands. Nobody can tell: the first touch
// or key press finds them all there.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { keepsDocument, openDraft } from '../../state.ts'
import { renderItemsList } from './items.ts'

const LINES_AT_ONCE = 150

const waiting: (() => void)[] = []
let touched = new AbortController()
/** Once all rows of the open document are built, a new card gets its own at once: the caret may go back there. */
let isComplete = () => false

export function renderRoomItems(container: HTMLElement, room: EstimateRoom): void {
  if (!isComplete() && isLarge()) {
    if (waiting.length === 0) start()
    waiting.push(() => {
      if (container.isConnected) renderItemsList(container, room.items, room)
    })
    return
  }
  isComplete = keepsDocument()
  renderItemsList(container, room.items, room)
}

const isLarge = () =>
  openDraft().rooms.reduce((count, { items }) => count + items.length, 0) > LINES_AT_ONCE

function start() {
  touched = new AbortController()
  const options = { capture: true, signal: touched.signal }
  for (const type of ['pointerdown', 'keydown', 'click'])
    window.addEventListener(type, buildAll, options)
  setTimeout(buildRoomByRoom)
}

function buildRoomByRoom() {
  buildNext()
  if (waiting.length > 0) setTimeout(buildRoomByRoom)
}

function buildAll() {
  while (waiting.length > 0) buildNext()
}

function buildNext() {
  waiting.shift()?.()
  if (waiting.length > 0) return
  isComplete = keepsDocument()
  touched.abort()
}
