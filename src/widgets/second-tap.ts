// What the second half of a double press is. What it may still do is each page's own rule.

/** Within this time after one press, the next may belong to it. */
export const HASTY_MS = 350
const SAME_PLACE_PX = 30

export type Tap = Pick<PointerEvent, 'pointerType' | 'detail' | 'timeStamp' | 'clientX' | 'clientY'>

type Place = Pick<Tap, 'clientX' | 'clientY'>

/** What the last press was made with: older browsers don't tell it with the click. */
let pointerType = ''

/** Call it before `tapOf` is asked about the page's clicks. */
export function followPointers() {
  const note = (event: PointerEvent) => {
    pointerType = event.pointerType
  }
  window.addEventListener('pointerdown', note, { capture: true })
}

/** A click without a count was made by a key, or by the page itself. */
export function tapOf({ detail, timeStamp, clientX, clientY }: MouseEvent): Tap {
  return { pointerType: detail === 0 ? '' : pointerType, detail, timeStamp, clientX, clientY }
}

export const isSamePlace = (one: Place, other: Place) =>
  Math.hypot(other.clientX - one.clientX, other.clientY - one.clientY) < SAME_PLACE_PX

/** A mouse counts its own double clicks; not every phone counts its taps. */
export const isSecondTap = (first: Tap, second: Tap) =>
  (second.pointerType === 'touch' || second.detail > 1) &&
  second.timeStamp - first.timeStamp < HASTY_MS &&
  isSamePlace(first, second)
