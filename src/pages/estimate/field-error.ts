// Leads the employee to the one field that is in the way, and says there what is wrong with it.

import { el } from '../../widgets/dom.ts'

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
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  scrollTarget.scrollIntoView({ behavior: isCalm ? 'auto' : 'smooth', block: 'center' })
  const note = el(
    'p',
    { className: 'estimate-error estimate-field-jump-error', attrs: { role: 'alert' } },
    message,
  )
  scrollTarget.after(note)
  const cleanup = () => {
    note.remove()
    input?.classList.remove('is-invalid')
  }
  activeFieldErrorCleanup = cleanup
  // A note without a field of its own may be mended anywhere: the next input makes it doubtful.
  const mended = input ?? document
  mended.addEventListener('input', cleanup, { once: true })
  input?.focus({ preventScroll: true })
  input?.classList.add('is-invalid')
}
