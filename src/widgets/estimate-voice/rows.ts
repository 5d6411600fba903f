// What the rows of the review are made of.

import { mmToMeters } from '../../core/measurement-plan/index.ts'
import type { Checked } from '../../core/unknown-values.ts'
import { el } from '../dom.ts'
import type { VoiceChange } from './types.ts'

export interface Row {
  element: HTMLElement
  checkbox: HTMLInputElement
  read(): Checked<VoiceChange>
  /** Leads to the row and marks it until it is edited. */
  refuse(): void
}

interface RowOptions {
  label: string
  isTicked: boolean
  fields: HTMLElement[]
  read: Row['read']
}

/** The whole row is the label of its box. */
export function createRow({ label, isTicked, fields, read }: RowOptions): Row {
  const checkbox = el('input', { type: 'checkbox', checked: isTicked })
  const element = el(
    'label',
    { className: 'estimate-voice-field' },
    checkbox,
    el('span', {}, label),
    ...fields,
  )
  const mark = (isRefused: boolean) => {
    element.classList.toggle('is-refused', isRefused)
    checkbox.ariaInvalid = String(isRefused)
  }
  element.addEventListener('input', () => mark(false))
  const refuse = () => {
    mark(true)
    checkbox.focus({ preventScroll: true })
    element.scrollIntoView({ block: 'center' })
  }
  return { element, checkbox, read, refuse }
}

type InputProperties = Partial<Pick<HTMLInputElement, 'value' | 'inputMode' | 'placeholder'>>

export const field = (ariaLabel: string, properties: InputProperties = {}) =>
  el('input', { type: 'text', autocomplete: 'off', ariaLabel, ...properties })

/** Empty for a length that was not named. */
export const metersInput = (name: string, mm: number | null | undefined) =>
  field(name, { inputMode: 'decimal', placeholder: name, value: metersText(mm) })

export const metersText = (mm: number | null | undefined) =>
  typeof mm === 'number' ? String(mmToMeters(mm)) : ''

/** The values of a row side by side, after what they have in common. */
export const valuesLine = (caption: string, inputs: readonly HTMLInputElement[]) =>
  el(
    'div',
    { className: 'estimate-voice-feature-values' },
    ...(caption ? [el('span', {}, caption)] : []),
    ...inputs.map(withItsName),
  )

function withItsName(input: HTMLInputElement) {
  const name = el('span', { ariaHidden: 'true' }, input.ariaLabel ?? '')
  // The row is the label of its box: a press beside the field would take the tick away.
  name.addEventListener('click', (event) => {
    event.preventDefault()
    input.focus()
    input.select()
  })
  return el('div', {}, name, input)
}

export const warning = (text: string) => el('p', { className: 'estimate-voice-warning' }, text)

export const hint = (text: string) => el('p', { className: 'hint' }, text)
