// Small pieces that the lines and forms of a room card are made of.

import { el } from '../../../widgets/dom.ts'
import { setSaveStatus, wrapField } from '../elements.ts'

/** A keystroke recounts every room; what reads the same as before is left alone. */
export function setText(element: HTMLElement, text: string) {
  if (element.textContent !== text) element.textContent = text
}

/** An input under its caption; the caller gives it a keyboard, a placeholder and a value. */
export function fieldWrap(
  label: string,
  type: string,
): { wrap: HTMLLabelElement; input: HTMLInputElement } {
  const input = el('input', { type })
  return { wrap: wrapField(label, input), input }
}

/** A length is typed on the numeric keypad. */
export function lengthField(label: string, placeholder = '') {
  const field = fieldWrap(label, 'text')
  Object.assign(field.input, { inputMode: 'decimal', autocomplete: 'off', placeholder })
  return field
}

export const setCaption = (field: HTMLElement, caption: string) =>
  setText(field.firstElementChild as HTMLElement, caption)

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

/** What a form refused, and the field that is to be mended. */
export interface Refusal {
  error: string
  field?: HTMLElement
}

let forgetShown = () => {}

/** Says what is wrong on the status line and, until it is mended, right under the field. */
export function showRefusal({ error, field }: Refusal) {
  clearRefusal()
  setSaveStatus(error)
  if (!field) return
  const note = el('p', { className: 'estimate-error', textContent: error, role: 'alert' })
  const place = field.closest('.estimate-dim-row') ?? field.closest('.estimate-field') ?? field
  place.after(note)
  field.classList.add('is-invalid')
  const mended = new AbortController()
  forgetShown = () => {
    mended.abort()
    note.remove()
    field.classList.remove('is-invalid')
  }
  for (const type of ['input', 'change'])
    field.addEventListener(type, clearRefusal, { signal: mended.signal })
}

export function clearRefusal() {
  forgetShown()
  forgetShown = () => {}
}
