// The forms of doors, light lines and furniture. What was typed there reaches the design when the form's
// button is pressed; whoever saves in the middle of it must not lose it.

import { byId } from '../../../widgets/dom.ts'
import { input, isTypedOver, refillEmptied } from './fields.ts'

interface EntryForm {
  fields: Record<string, string>
  /** Whether an entry of the room is being changed. */
  isEditing(): boolean
  /** Takes back what stands in the fields, though nobody has typed it. */
  leaveUntyped?(): void
  /** Answers the refusal as a sentence; empty when there was none. */
  apply(): string
}

const forms: EntryForm[] = []

/** Their own buttons have refused what stands in them, and nobody has typed anything else since. */
const refused = new WeakSet<EntryForm>()

/** What is typed for a new entry waits for its button: nobody has said yet that it shall be there. */
export function keepOnSave(form: EntryForm) {
  forms.push(form)
  for (const id of Object.values(form.fields))
    input(id).addEventListener('input', () => refused.delete(form))
}

/** A refusal that somebody has read lies in no save's way. */
const isTyped = (form: EntryForm) =>
  form.isEditing() && !refused.has(form) && isTypedOver(form.fields)

export const isTypedInForm = () => forms.some(isTyped)

/**
 * For a save, or before another entry gets the form. Answers the refusal. The form's own button makes the least
 * size of an emptied field, for all to see; here nobody would see it.
 */
export function applyTyped(form: EntryForm): string {
  if (form.isEditing()) {
    form.leaveUntyped?.()
    refillEmptied(form.fields)
  }
  return isTyped(form) ? form.apply() : ''
}

/** For the form's own button. */
export function applyByHand(form: EntryForm) {
  if (isTypedOver(form.fields)) form.leaveUntyped?.()
  if (form.apply()) refused.add(form)
}

/** Before the entry is moved. What was refused where it stood is tried at each move, and lies in no save's way. */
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
