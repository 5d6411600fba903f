// The forms of doors, light lines and furniture. What was typed there reaches the design when the form's
// button is pressed; whoever saves in the middle of it must not lose it.

import { byId } from '../../../widgets/dom.ts'
import { input, isTypedOver, refillEmptied } from './fields.ts'

interface EntryForm {
  fields: Record<string, string>
  /** Whether an entry of the room is being changed. */
  isEditing(): boolean
  /** Takes back what a button has written into the fields, and nobody has typed. */
  leaveUntyped?(): void
  /** Answers the refusal as a sentence; empty when there was none. */
  apply(): string
}

const forms: EntryForm[] = []

/** Forms whose input was refused, and in which nobody has typed anything since. */
const refused = new WeakSet<EntryForm>()

/** Lets a save apply what is typed for an entry of the room. What is typed for a new one waits for its button. */
export function keepOnSave(form: EntryForm) {
  forms.push(form)
  for (const id of Object.values(form.fields))
    input(id).addEventListener('input', () => refused.delete(form))
}

/** Refused input doesn't count: somebody has read why, and it must not stop a save. */
const isTyped = (form: EntryForm) =>
  form.isEditing() && !refused.has(form) && isTypedOver(form.fields)

export const isTypedInForm = () => forms.some(isTyped)

/**
 * Applies what was typed, for a save or before another entry gets the form. Answers the refusal. An emptied field gets
 * its old value back: the form's own button makes it the least size, which nobody would see here.
 */
export function applyTyped(form: EntryForm): string {
  if (form.isEditing()) {
    form.leaveUntyped?.()
    refillEmptied(form.fields)
  }
  return isTyped(form) ? form.apply() : ''
}

/** Applies the form when its own button is pressed. */
export function applyByHand(form: EntryForm) {
  if (isTypedOver(form.fields)) form.leaveUntyped?.()
  if (form.apply()) refused.add(form)
}

/** Applies what was typed before the entry is moved. Refused input is tried again at each move, and stops no save. */
export function applyBeforeMove(form: EntryForm): string {
  refused.delete(form)
  const refusal = applyTyped(form)
  if (refusal) refused.add(form)
  return refusal
}

/** Ends at the first refusal, which it answers. */
export function applyForms(): string {
  for (const form of forms) {
    const refusal = applyTyped(form)
    if (refusal) return refusal
  }
  return ''
}

export function pressOnEnter(fields: Record<string, string>, buttonId: string) {
  for (const id of Object.values(fields))
    input(id).addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement))
        return
      event.preventDefault()
      byId(buttonId).click()
    })
}
