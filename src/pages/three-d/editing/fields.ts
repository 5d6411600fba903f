// The fields of the editor's panels: what is typed in them, and how the design gets into them without
// getting in the way of whoever types.

import { toHundredth } from '../../../core/numbers.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { byId } from '../../../widgets/dom.ts'
import { markInvalid } from '../../../widgets/parts.ts'
import { state } from '../state.ts'

export const input = (id: string) => byId<HTMLInputElement>(id)
export const select = (id: string) => byId<HTMLSelectElement>(id)
export const typed = (id: string) => byId<HTMLInputElement | HTMLSelectElement>(id).value

/** What stands in the fields of a form, by the names that the design has for it. */
export const readForm = <Name extends string>(fields: Record<Name, string>) =>
  Object.fromEntries(
    Object.entries<string>(fields).map(([name, id]) => [name, typed(id)]),
  ) as Record<Name, string>

/** The text that each field has got from the design. */
const filled = new WeakMap<HTMLElement, string>()

export function fillForm<Name extends string>(
  fields: Record<Name, string>,
  values: Partial<Record<Name, string | number>>,
) {
  for (const [name, value] of Object.entries(values)) {
    const field = input(fields[name as Name])
    field.value = String(value)
    filled.set(field, field.value)
  }
}

/** Whether somebody has typed anything else since the form was filled. */
export const isTypedOver = (fields: Record<string, string>) =>
  Object.values(fields).some((id) => typed(id) !== filled.get(input(id)))

/** An emptied field names no other value: the one of the design stands there again. */
export function refillEmptied(fields: Record<string, string>) {
  for (const field of Object.values(fields).map(input))
    if (field.value === '') field.value = filled.get(field) ?? ''
}

/** The fields whose number may still get another digit. */
const halfTyped = new WeakSet<HTMLInputElement>()

/**
 * Tries each number while it is being typed. A refused one stays in the field, marked, since "1" may be on its way to
 * "12"; whoever leaves the field or presses Enter finds the number that holds. `apply` gets the design as it was when
 * the field was entered: lamps must not stay where a half-typed size has put them.
 */
export function followTyping(
  field: HTMLInputElement,
  apply: (entered: Readonly<ProjectDesign>) => boolean,
  show: () => void,
) {
  let entered = state.design
  let afterLetter: Readonly<ProjectDesign> | null = null
  const settle = () => {
    halfTyped.delete(field)
    markInvalid(field, false)
    show()
  }
  field.addEventListener('input', () => {
    halfTyped.add(field)
    // Something else has changed the design since the last letter: that change must not be lost.
    if (state.design !== afterLetter) entered = state.design
    markInvalid(field, !apply(entered))
    afterLetter = state.design
    if (document.activeElement !== field) settle()
  })
  field.addEventListener('change', settle)
  field.addEventListener('blur', settle)
  field.addEventListener('focus', () => {
    afterLetter = null
  })
}

/** Leaves a field alone while a number is being typed in it, and where it says the same number in other digits. */
export function showNumber(
  field: HTMLInputElement,
  number: number,
  textOf: (number: number) => string = String,
) {
  if (halfTyped.has(field)) return
  if (field.value === '' || Number(field.value) !== number) field.value = textOf(number)
}

const FINE_STEP_M = '0.05'

/**
 * Steps by 5 cm for the keys and the field's own arrows only: at any other time the browser would call each typed
 * number between two steps a wrong one.
 */
export function stepFinely(field: HTMLInputElement) {
  const { step } = field
  const stepBy = (next: string, ...events: string[]) => {
    for (const name of events)
      field.addEventListener(name, () => {
        field.step = next
      })
  }
  stepBy(FINE_STEP_M, 'keydown', 'pointerdown')
  stepBy(step, 'keyup', 'pointerup', 'pointercancel', 'blur')
}

/** One decimal, or two where the number has them: a wall of 4.25 m must not read as 4.3 m. */
export function metresText(metres: number): string {
  const short = metres.toFixed(1)
  return Number(short) === toHundredth(metres) ? short : metres.toFixed(2)
}

export function showChoice(field: HTMLSelectElement, value: string) {
  if (field.value !== value) field.value = value
}
