// What a form of the room card cannot do, said in words where it was asked for.

import { addErrorNote, markInvalid } from '../../../../widgets/parts.ts'
import { setQuietStatus } from '../../status-lines.ts'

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
  const { note, cleanup } = addErrorNote(place, error, field)
  note.scrollIntoView({ block: 'nearest' }) // The pressed button may stand a screen below.
  const shown = new AbortController()
  forgetShown = () => {
    shown.abort()
    cleanup()
  }
  for (const type of ['input', 'change'])
    form.addEventListener(type, clearRefusal, { signal: shown.signal })
}

export function clearRefusal() {
  forgetShown()
  forgetShown = () => {}
}

/** What can still become a length while it is typed: digits, a separator, the start of a unit. */
const UNFINISHED_LENGTH = /^[\d\s]*[.,]?[\d\s]*(м|мм|с|см|m|mm|c|cm)?\.?\s*$/i

/** Marks a text that no further typing makes a length; fields that apply at once show no message. */
export const markUnreadableLength = (input: HTMLInputElement) =>
  markInvalid(input, !UNFINISHED_LENGTH.test(input.value))
