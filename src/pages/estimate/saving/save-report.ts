// What is said of the saves. Whoever works in an estimate that can't be stored hears of it more than once.

import { keepsDocument } from '../state.ts'
import { setQuietStatus, setSaveStatus } from '../status-lines.ts'

/** The first notice is easily missed, and a conflict stays until the page is reloaded. */
const REMIND_MS = 60_000

const NO_FAILURE = { reason: '', isAboutInput: false, isUsual: false }

/** Why the last save did not come about, in the document that was open then. */
let failure = { ...NO_FAILURE, isOfOpenDocument: () => false, toldAt: 0 }

export const lastFailure = (): typeof NO_FAILURE =>
  failure.isOfOpenDocument() ? failure : NO_FAILURE

export function reportNotSaved(
  reason: string,
  { isRepeat = false, isAboutInput = false, isUsual = false } = {},
) {
  // A repetition that nobody asked for says nothing new.
  const isNews = !isRepeat || reason !== lastFailure().reason
  if (isNews) setSaveStatus(reason)
  else setQuietStatus(reason)
  const toldAt = isNews ? Date.now() : failure.toldAt
  failure = { reason, isAboutInput, isUsual, isOfOpenDocument: keepsDocument(), toldAt }
}

/** Whoever was told of a failure is told of its end; it must not alarm anybody any longer. */
export function reportSaved(text: string) {
  if (lastFailure().reason) setSaveStatus(text)
  else setQuietStatus(text)
  failure.isOfOpenDocument = () => false
}

/** Call it when somebody types on in a conflict: nothing will store that input. */
export function remindOfConflict() {
  if (Date.now() - failure.toldAt >= REMIND_MS) repeatFailure()
}

/** Call it when somebody asks for what only a stored estimate gives. */
export function repeatFailure() {
  const { reason, isAboutInput } = lastFailure()
  if (reason) reportNotSaved(reason, { isAboutInput })
}
