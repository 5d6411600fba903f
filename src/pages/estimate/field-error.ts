// Says right at a field what is wrong with it, and leads there from anywhere on the page.

import { el } from '../../widgets/dom.ts'
import { scrollToElement } from './elements.ts'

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

/** Puts the message after `place` and marks the field; `cleanup` takes back both. */
export function addErrorNote(place: Element, message: string, field?: HTMLElement | null) {
  const note = el('p', { className: 'estimate-error', role: 'alert' }, message)
  place.after(note)
  if (field) markInvalid(field, true)
  const cleanup = () => {
    note.remove()
    if (field) markInvalid(field, false)
  }
  return { note, cleanup }
}

export function markInvalid(field: HTMLElement, isInvalid: boolean) {
  field.classList.toggle('is-invalid', isInvalid)
  field.ariaInvalid = String(isInvalid)
}
