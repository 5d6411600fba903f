// Keys, hold buttons and the slider that walk through the room: they record what is held, and each frame
// moves the eye by it.

import type { View } from '../../../scene/view/index.ts'
import { $, byId } from '../../../widgets/dom.ts'
import { cameraInputBlocked } from '../activity.ts'
import { state } from '../state.ts'
import { focusByHand } from './focus-by-hand.ts'
import type { Walk } from './walk.ts'
import type { WalkAction } from './walking.ts'

/**
 * Physical key codes and typed letters share one map, as no code equals a letter. The Cyrillic
 * letters sit on the same keys as the Latin ones beside them.
 */
const ACTIONS = new Map<string, WalkAction>([
  ...pairs('forward', 'ArrowUp', 'KeyW', 'w', 'ц'),
  ...pairs('back', 'ArrowDown', 'KeyS', 's', 'ы'),
  ...pairs('left', 'ArrowLeft', 'KeyA', 'a', 'ф'),
  ...pairs('right', 'ArrowRight', 'KeyD', 'd', 'в'),
  ...pairs('turnLeft', 'KeyQ', 'q', 'й'),
  ...pairs('turnRight', 'KeyE', 'e', 'у'),
  ...pairs('up', 'PageUp'),
  ...pairs('down', 'PageDown'),
])

/**
 * Has to stay a function declaration: the map above calls it before this line is reached, which
 * only hoisting allows.
 */
function pairs(action: WalkAction, ...keys: string[]): [string, WalkAction][] {
  return keys.map((key) => [key, action])
}

/** Some keyboards tell no code, and a Russian one other letters. */
export const walkActionOf = ({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>) =>
  ACTIONS.get(code || key) ?? ACTIONS.get(key.toLowerCase())

const TYPING = 'input, select, textarea, [contenteditable="true"], [role="textbox"]'
const BUTTONS: [selector: string, action: WalkAction][] = [
  ['[data-walk-step="forward"]', 'forward'],
  ['[data-walk-step="back"]', 'back'],
  ['[data-walk-step="left"]', 'left'],
  ['[data-walk-step="right"]', 'right'],
  ['[data-walk-turn="left"]', 'turnLeft'],
  ['[data-walk-turn="right"]', 'turnRight'],
  ['[data-walk-height="up"]', 'up'],
  ['[data-walk-height="down"]', 'down'],
]
/** For how long a press moves the walker at least, so that it is felt. A key that presses the button has no length. */
const PRESS_S = 0.06
const KEY_PRESS_S = 0.25

type Held = ReturnType<typeof createHeld>

/**
 * Keys are stored by code and buttons by pointer id, so two fingers can hold two buttons and
 * letting one go leaves the other held.
 */
export function createHeld() {
  const keys = new Map<string, WalkAction>()
  const buttons = new Map<number, { action: WalkAction; button: HTMLElement }>()
  return {
    keys,
    buttons,
    // A set, so an action held by a key and a button at once counts once.
    actions: (): ReadonlySet<WalkAction> =>
      new Set([...keys.values(), ...Array.from(buttons.values(), ({ action }) => action)]),
    letGo() {
      keys.clear()
      for (const { button } of buttons.values()) button.classList.remove('is-held')
      buttons.clear()
    },
  }
}

const isFree = () => !cameraInputBlocked() && state.work.mode !== 'photo'

export function wireWalkInput(view: View, walk: Walk, held: Held, showHeight: () => void) {
  const canvas = view.renderer.domElement
  // The first step also enters the walk. A falsy answer means there is no walk to move in, and
  // callers stop there.
  const isReady = () => walk.isWalking() || walk.enter()

  view.listen(byId('walk-view'), 'click', () => {
    if (walk.isWalking()) state.scene?.showPreset('general')
    else walk.enter()
  })
  view.listen(byId('walk-height'), 'input', ({ target }) => {
    const height = Number((target as HTMLInputElement).value)
    if (isFree() && isReady()) walk.rise(height)
    showHeight()
  })
  for (const [selector, action] of BUTTONS) {
    const button = $(selector, byId('walk-controls'))
    if (button) wireButton(button, action)
  }
  view.listen(window, 'keydown', (event) => pressKey(event as KeyboardEvent))
  // Listens without asking for focus or modifiers: a key pressed here may be released after either
  // has changed, and would otherwise stay held.
  view.listen(window, 'keyup', (event) => {
    const { code, key } = event as KeyboardEvent
    held.keys.delete(code || key)
  })
  // Once the focus has moved, the keyup may never arrive here. Buttons stay held, since pointer
  // capture reports their release.
  view.listen(document, 'focusout', () => held.keys.clear())

  function pressKey(event: KeyboardEvent) {
    const { target, altKey, ctrlKey, metaKey, code, key } = event
    const focused = document.activeElement
    const isOurs = focused === canvas || byId('walk-controls').contains(focused)
    if (!isOurs || altKey || ctrlKey || metaKey) return
    if (target instanceof Element && target.closest(TYPING)) return
    // Escape comes before the isFree check, so one can leave the walk even while camera input is
    // blocked.
    if (key === 'Escape') {
      if (!walk.isWalking()) return
      event.preventDefault()
      state.scene?.showPreset('general')
      return
    }
    const action = walkActionOf(event)
    // Keys without an action keep what they do in the browser. isReady waits until after this line
    // because it may start the walk.
    if (!action || !isFree()) return
    event.preventDefault()
    if (!isReady()) return
    // Stored under the same expression that keyup deletes by. Auto-repeat merely overwrites the
    // entry.
    held.keys.set(code || key, action)
    view.invalidate()
  }

  function wireButton(button: HTMLElement, action: WalkAction) {
    const release = (event: Event) => {
      const { pointerId } = event as PointerEvent
      // Runs twice for one press, as lostpointercapture follows pointerup; the second time it
      // finds nothing to delete. The comparison spares an entry that this pointer has since made
      // on another button.
      if (held.buttons.get(pointerId)?.button === button) held.buttons.delete(pointerId)
      button.classList.remove('is-held')
    }
    view.listen(button, 'pointerdown', (event) => {
      const { pointerId, button: pressed } = event as PointerEvent
      if (pressed !== 0 || !isFree()) return
      event.preventDefault()
      // pressKey accepts keys while the canvas has the focus, so after a press the walk can go on
      // from the keyboard.
      focusByHand(canvas)
      if (!isReady()) return
      // With the capture, the release reaches this button even when the finger has slid off it.
      button.setPointerCapture(pointerId)
      held.buttons.set(pointerId, { action, button })
      button.classList.add('is-held')
      // Moves at once, because a tap may end before a frame has read what is held.
      walk.act(new Set([action]), PRESS_S)
      view.invalidate()
    })
    for (const name of ['pointerup', 'pointercancel', 'lostpointercapture'])
      view.listen(button, name, release)
    // A long touch would otherwise open the context menu in the middle of a step.
    view.listen(button, 'contextmenu', (event) => event.preventDefault())
    view.listen(button, 'click', (event) => {
      // A pointer has acted already when it went down.
      if ((event as MouseEvent).detail !== 0 || !isReady()) return
      walk.act(new Set([action]), KEY_PRESS_S)
      canvas.focus({ preventScroll: true })
    })
  }
}
