// Small pieces that the lines and forms of a room card are made of.

import { el } from '../../../widgets/dom.ts'
import { setQuietStatus, wrapField } from '../elements.ts'

/** A keystroke recounts every room; what reads the same as before is left alone. */
export function setText(element: HTMLElement, text: string) {
  if (element.textContent !== text) element.textContent = text
}

const shownHtml = new WeakMap<HTMLElement, string>()

/** A preview is read aloud when it changes: the same content is not put in again. */
export function setHtml(element: HTMLElement, html: string) {
  if (shownHtml.get(element) === html) return
  shownHtml.set(element, html)
  element.innerHTML = html
}

/** An input under its caption; the caller gives it a keyboard, a placeholder and a value. */
export function fieldWrap(
  label: string,
  type: string,
): { wrap: HTMLLabelElement; input: HTMLInputElement } {
  const input = el('input', { type })
  return { wrap: wrapField(label, input), input }
}

/** A number is typed on the numeric keypad. */
export function numberField(label: string, placeholder = '') {
  const field = fieldWrap(label, 'text')
  Object.assign(field.input, { inputMode: 'decimal', autocomplete: 'off', placeholder })
  return field
}

/** Renames a captioned control; takes the control or the label around it. */
export function setCaption(field: HTMLElement, caption: string) {
  const span = field.closest('label')?.querySelector<HTMLElement>(':scope > span')
  if (span) setText(span, caption)
}

export const actionButton = (textContent: string, className = '') =>
  el('button', { type: 'button', textContent, className })

/** One of several buttons of which one is chosen. */
export function markChosen(button: HTMLButtonElement, isChosen: boolean) {
  button.classList.toggle('is-active', isChosen)
  button.setAttribute('aria-pressed', String(isChosen))
}

export interface Choice {
  value: string
  text: string
}

/** Offers the choices anew; the one that was chosen stays while it is still among them. */
export function fillSelect(select: HTMLSelectElement, choices: Choice[]) {
  const isSame =
    select.options.length === choices.length &&
    choices.every(({ value, text }, index) => {
      const option = select.options[index]
      return option?.value === value && option.text === text
    })
  if (isSame) return
  const chosen = select.value
  select.replaceChildren(...choices.map(({ value, text }) => new Option(text, value)))
  if (choices.some(({ value }) => value === chosen)) select.value = chosen
}

// --- Refusals

/** What a form refused. The note stands at `field`, which is marked, or at `near`, which is not. */
export interface Refusal {
  error: string
  field?: HTMLElement
  near?: HTMLElement
}

let forgetShown = () => {}

/** Says what is wrong on the status line and, until the form is edited, right where it was typed. */
export function showRefusal({ error, field, near = field }: Refusal) {
  clearRefusal()
  setQuietStatus(error)
  const place = near?.closest('.estimate-dim-row') ?? near?.closest('.estimate-field')
  const form = place?.parentElement
  if (!place || !form) return
  const note = el('p', { className: 'estimate-error', attrs: { role: 'alert' } }, error)
  place.after(note)
  note.scrollIntoView({ block: 'nearest' }) // The pressed button may stand a screen below.
  if (field) markInvalid(field, true)
  const shown = new AbortController()
  forgetShown = () => {
    shown.abort()
    note.remove()
    if (field) markInvalid(field, false)
  }
  for (const type of ['input', 'change'])
    form.addEventListener(type, clearRefusal, { signal: shown.signal })
}

export function clearRefusal() {
  forgetShown()
  forgetShown = () => {}
}

/** The geometry throws the sentence for the employee; anything else that it throws is our fault. */
export function sentenceOf(failure: unknown, fallback: string): string {
  if (failure instanceof Error && failure.constructor === Error) return failure.message || fallback
  console.error(failure)
  return fallback
}

/** What can still become a length while it is typed: digits, a separator, the start of a unit. */
const UNFINISHED_LENGTH = /^[\d\s]*[.,]?[\d\s]*(м|мм|с|см|m|mm|c|cm)?\.?\s*$/i

/** Marks a text that no further typing makes a length; fields that apply at once show no message. */
export const markUnreadableLength = (input: HTMLInputElement) =>
  markInvalid(input, !UNFINISHED_LENGTH.test(input.value))

function markInvalid(field: HTMLElement, isInvalid: boolean) {
  field.classList.toggle('is-invalid', isInvalid)
  field.setAttribute('aria-invalid', String(isInvalid))
}
