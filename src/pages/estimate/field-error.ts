// Says right at a field what is wrong with it, and leads there from anywhere on the page.

import { scrollToElement } from '../../widgets/dom.ts'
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
  scrollToElement(scrollTarget, 'center')
  const { note, cleanup } = addErrorNote(scrollTarget, message, input)
  note.classList.add('estimate-field-jump-error')
  activeFieldErrorCleanup = cleanup
  // A note without a field of its own may be mended anywhere: the next input makes it doubtful.
  const mended = input ?? document
  mended.addEventListener('input', cleanup, { once: true })
  input?.focus({ preventScroll: true })
}
