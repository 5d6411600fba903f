// Says right at a field what is wrong with it, and leads there from anywhere on the page.

import { scrollToElement } from '../../widgets/dom.ts'
import { isNumberField } from '../../widgets/number-fields/index.ts'
import { addErrorNote } from '../../widgets/parts.ts'

let activeFieldErrorCleanup: (() => void) | null = null

export function clearFieldError() {
  activeFieldErrorCleanup?.()
  activeFieldErrorCleanup = null
}

/** `input` is marked and gets the focus; the note stands after `scrollTarget`. */
export function showFieldError(
  input: HTMLElement | null,
  scrollTarget: HTMLElement | null,
  message: string,
) {
  clearFieldError()
  if (!scrollTarget) return
  window.KORVANT_ESTIMATE_MENU?.reveal(input ?? scrollTarget)
  const section = scrollTarget.closest('details')
  if (section) section.open = true
  scrollToElement(input ?? scrollTarget, 'center') // A room's card is longer than the screen.
  const isSaid = isSaidBeside(message)
  const { note, cleanup } = addErrorNote(scrollTarget, message, input)
  if (isSaid) note.remove()
  note.classList.add('estimate-field-jump-error')
  activeFieldErrorCleanup = cleanup
  // A fault without a field of its own may be mended anywhere: the next input takes its note away.
  const mended = input ?? document
  for (const type of ['input', 'number-accepted'])
    mended.addEventListener(type, cleanup, { once: true })
  input?.focus({ preventScroll: true })
  if (input && isNumberField(input)) input.select()
}

/** Most fields say by themselves what is wrong with their numbers. */
const isSaidBeside = (message: string) =>
  [...document.querySelectorAll('.estimate-error')].some(
    ({ textContent }) => textContent && message.endsWith(textContent),
  )
