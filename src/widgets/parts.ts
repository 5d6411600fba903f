// Small pieces that lines and forms are made of.

import { el, wrapField } from './dom.ts'

/** A keystroke recounts every room; what reads the same as before is left alone. */
export function setText(element: HTMLElement, text: string) {
  if (element.textContent !== text) element.textContent = text
}

/** One line of facts; what is missing leaves no gap. */
export const dotted = (...facts: (string | false | 0 | null | undefined)[]) =>
  facts.filter(Boolean).join(' · ')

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

/** The fields of a form that stand side by side where there is room. */
export const fieldRow = (...fields: Node[]) =>
  el('div', { className: 'estimate-dim-row' }, ...fields)

/** Renames a captioned control; takes the control or the label around it. */
export function setCaption(field: HTMLElement, caption: string) {
  const span = field.closest('label')?.querySelector<HTMLElement>(':scope > span')
  if (span) setText(span, caption)
}

export const actionButton = (textContent: string, className = '') =>
  el('button', { type: 'button', textContent, className })

export function markChosen(button: HTMLElement, isChosen: boolean, className = 'is-active') {
  button.classList.toggle(className, isChosen)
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

/** Puts the message after `place` or the field around it, and marks `field`; `cleanup` takes back both. */
export function addErrorNote(place: Element, message: string, field?: HTMLElement | null) {
  const note = el('p', { className: 'estimate-error', role: 'alert' }, message)
  // Within the caption it would become part of the field's name.
  const whole = place.closest('.estimate-field') ?? place
  whole.after(note)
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
