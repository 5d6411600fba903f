// People tap twice where once would do. The second tap must not press what the first has just brought
// under the finger, such as "add a room" where "new estimate" was, or the next line to remove. Nor does a tap
// beside an open menu press what lies there.

import { followPointers, isSecondTap, type Tap, tapOf } from '../second-tap.ts'
import type { Shell } from './shell.ts'

export function ignoreHastyTaps(shell: Shell) {
  let last: ButtonTap | undefined
  const swallowHastyTap = (event: MouseEvent) => {
    if (event.detail === 0) return // pressed by a key or by the page itself
    const { target } = event
    const screen = `${shell.current} ${shell.activeRoom}`
    const tap = { ...tapOf(event), target, screen, caption: captionOf(target) }
    if (last && isReplaced(last, tap) && isSecondTap(last, tap)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else last = tap
  }
  followPointers()
  window.addEventListener('click', swallowHastyTap, { capture: true })
}

/**
 * The finger that is down has closed a menu, and its tap means nothing else: under the menu may lie a line's
 * "remove". A scroll ends without a tap, and the next finger counts again.
 */
export function swallowNextTap() {
  const isOver = new AbortController()
  const { signal } = isOver
  const swallow = (event: MouseEvent) => {
    if (event.detail === 0) return // pressed by a key or by the page itself
    event.preventDefault()
    event.stopImmediatePropagation()
    isOver.abort()
  }
  window.addEventListener('click', swallow, { capture: true, signal })
  window.addEventListener('pointerdown', () => isOver.abort(), { capture: true, signal })
}

interface ButtonTap extends Tap {
  target: EventTarget | null
  screen: string
  /** As it was when the button was pressed. */
  caption: string
}

/** A button that says something else by now is another one too. */
const isReplaced = (last: ButtonTap, { target, screen, caption }: ButtonTap) =>
  last.target === target ? last.caption !== caption : last.screen !== screen || isGone(last.target)

const captionOf = (target: EventTarget | null) =>
  (target as Element | null)?.closest?.('button')?.textContent ?? ''

const isGone = (target: EventTarget | null) => (target as Node | null)?.isConnected === false
