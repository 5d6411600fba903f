// What all of a page's fields for numbers have in common: they hold the number that a hand has meant.

import { chooseTextOnEntry } from './text-on-entry.ts'

const NUMBERS = ['[type="number"]', '[inputmode="decimal"]', '[inputmode="numeric"]'].join()

export const isNumberField = (field: Element): field is HTMLInputElement => field.matches(NUMBERS)

/** Call it once a page. `isReplacedToo` names the other fields whose text a press chooses as a whole. */
export function wireNumberFields(isReplacedToo: (field: Element) => boolean = () => false) {
  // Whoever goes to a length of 420 to type 430 means 430, not 420430.
  chooseTextOnEntry((field) => isNumberField(field) || isReplacedToo(field))
  document.addEventListener('beforeinput', takeDecimalComma)
  document.addEventListener('wheel', leaveWheelToPanel, { capture: true, passive: true })
  // The next digit frees the held number: a touchpad still rolls on, and a busy page is late with its timers.
  document.addEventListener('keydown', letGo, { capture: true })
}

/**
 * Many browsers take only a point in a field for numbers, and drop a comma without a word: 4,5 m would
 * become 45 m.
 */
function takeDecimalComma(event: InputEvent) {
  const { target, data, dataTransfer } = event
  if (!(target instanceof HTMLInputElement) || target.type !== 'number') return
  const text = data ?? dataTransfer?.getData('text/plain') ?? ''
  if (!text.includes(',')) return
  event.preventDefault()
  // No other call writes at the cursor of such a field.
  document.execCommand('insertText', false, text.replace(',', '.'))
}

/** The number under the wheel. It can't be changed for a moment, so that the browser scrolls the panel instead. */
let held: HTMLInputElement | null = null

function leaveWheelToPanel({ target }: WheelEvent) {
  if (!(target instanceof HTMLInputElement) || target.type !== 'number' || target.readOnly) return
  letGo() // The panel has moved on, and another number lies under the wheel.
  held = target
  held.readOnly = true
  setTimeout(letGo)
}

function letGo() {
  if (held) held.readOnly = false
  held = null
}
