// A hand in a hurry presses twice where once would do. By then something else may lie under it, or the same button
// would do its work once more: the second press does nothing, but for buttons that people press again and again.

import {
  followPointers,
  HASTY_MS,
  isSamePlace,
  isSecondTap,
  type Tap,
  tapOf,
} from './second-tap.ts'

/** Marks a button, or a group of them, that turns or moves something by a step, or takes the last step back. */
const REPEATED = '[data-repeats]'
/** Marks a picture on which a finger sets points side by side; a mouse tells two of them from a double click itself. */
const TAPPED = '[data-taps]'

interface Press extends Tap {
  /** What the first press of a quick row was on. */
  began: Element
  /** The press was over without a click, which may still come: a busy page gets it after the next press has begun. */
  isUnclicked?: boolean
}

/** A press in the window above, its time by this window's clock. */
type PressAbove = Omit<Tap, 'pointerType'>

let last: Press | null = null
/** The press that is down, with what lay under it then. */
let pressed: Pick<Press, 'began' | 'clientX' | 'clientY'> | null = null
/** The press that is over, until its click comes. There is none where the button has moved away from under it. */
let released: Press | null = null
/** A key has gone down, and its click is still to come. */
let isKeyPressed = false
/** The field to which the pressed caption hands its click on. */
let passedTo: Element | null = null

/**
 * Call it once a page. Only clicks are taken away, never the press itself: two presses also turn the view about a
 * place, or choose a word.
 */
export function ignoreSecondPresses() {
  followPointers()
  const first = { capture: true }
  window.addEventListener('pointerdown', notePress, first)
  window.addEventListener('pointerup', noteRelease, first)
  window.addEventListener('keydown', noteKey, first)
  window.addEventListener('click', swallowSecond, first)
}

/**
 * A page that fills the screen above another is closed by a press, whose second half would go to whatever comes to
 * light. The two know nothing of each other's presses: call the answer with the one below when that is in sight.
 */
export function followPresses(above: Window): (below: Window) => void {
  let press: PressAbove | null = null
  const note = (event: MouseEvent) => {
    if (!event.isTrusted) return // The page presses some buttons by itself.
    // Read at once: an event whose window is gone no longer tells when and where it was.
    const { detail, clientX, clientY } = event
    press = { detail, clientX, clientY, timeStamp: madeAt(event, above) }
  }
  above.addEventListener('click', note, { capture: true })
  return (below) => {
    if (press) swallowSecondHalf(below, press)
  }
}

function swallowSecondHalf(view: Window, press: PressAbove) {
  const isOver = new AbortController()
  const swallow = (event: MouseEvent) => {
    if (!event.isTrusted) return
    const isThere = press.detail + event.detail === 0 || isSamePlace(press, event)
    if (!isThere || madeAt(event, view) - press.timeStamp >= HASTY_MS) return isOver.abort()
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  view.addEventListener('click', swallow, { capture: true, signal: isOver.signal })
}

/**
 * The event's time by this window's clock. `timeOrigin` can't tell it: it follows the wall clock, which goes on while
 * the device sleeps; the windows' own clocks stand still.
 */
const madeAt = ({ timeStamp }: Event, view: Window) =>
  performance.now() - (view.performance.now() - timeStamp)

/** For what acts without a click: the element on which this press's quick row began. Null: it is a press of its own. */
export function beginningOf(press: Omit<Tap, 'pointerType' | 'detail'>): Element | null {
  if (!last || press.timeStamp - last.timeStamp >= HASTY_MS) return null
  return isSamePlace(last, press) ? last.began : null
}

/**
 * A press that brought no click becomes the `last` one only as the next begins: until then its click may still come.
 */
function notePress({ target, clientX, clientY }: PointerEvent) {
  if (released && !beginningOf(released)) last = released
  released = null
  pressed = { began: buttonAt(target as Element), clientX, clientY }
}

/** Whoever has turned the view, or pulled something along, has pressed nothing. */
function noteRelease(event: PointerEvent) {
  if (!pressed || !isSamePlace(pressed, event)) return
  const { pointerType, detail, timeStamp, clientX, clientY } = event
  const tap = { pointerType, detail, timeStamp, clientX, clientY }
  released = { ...tap, began: pressed.began, isUnclicked: true }
}

function noteKey({ key }: KeyboardEvent) {
  isKeyPressed = key === 'Enter' || key === ' '
  if (isKeyPressed) return
  last = null // Whoever goes on to another button means that one.
  released = null
}

function swallowSecond(event: MouseEvent) {
  const target = event.target as Element
  const isPassedOn = target === passedTo
  const field = target.closest('label')?.control ?? null
  passedTo = field === target ? null : field
  // The page presses some buttons by itself.
  if (isPassedOn || (event.detail === 0 && !isKeyPressed)) return
  isKeyPressed = false
  released = null
  const tap = tapOf(event)
  const button = buttonAt(target)
  const isOwn = last?.isUnclicked && last.began === button
  const began = last && !isOwn && isSecond(last, tap) ? last.began : null
  last = { ...tap, began: began ?? button }
  if (began === null || (began === button && isRepeated(button, tap))) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

const isRepeated = (button: Element, { pointerType }: Tap) =>
  button.closest(REPEATED) || (pointerType === 'touch' && button.closest(TAPPED))

const buttonAt = (target: Element) => target.closest('button') ?? target

/** A key has no place: its second press goes to whatever has the focus by then. */
const isSecond = (first: Tap, second: Tap) =>
  first.pointerType === '' && second.pointerType === ''
    ? second.timeStamp - first.timeStamp < HASTY_MS
    : isSecondTap(first, second)
