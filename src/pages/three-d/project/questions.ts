// What a request of the editor speaks of, whatever the page learns while it waits, and the designs that are on their
// way to the service.

import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import { nextMoment } from './listed.ts'
import { signatureOf } from './signature.ts'

const TEXT = {
  /** Of another project than the open one. */
  named: (name: string, text: string) => `Проект «${name}»: ${text}`,
}

/** What a request speaks of: made before the wait, and handed in with the answer. */
export interface Question {
  readonly id: string | null
  readonly revision: number | null
  readonly design: Readonly<ProjectDesign>
  readonly visit: number
  readonly askedAt: number
}

let visit = 0

/** Another project takes the page. */
export function beginVisit() {
  visit += 1
}

export const asked = (design = state.design): Question => ({
  id: state.stored.id,
  revision: state.stored.revision,
  design,
  visit,
  askedAt: nextMoment(),
})

/** Nobody has opened another project since, not even to come back. */
export const isSameVisit = (question: Question) => question.visit === visit

/** The project that was asked about is the open one, though somebody may have left it meanwhile. */
export const isOpen = (question: Question) =>
  isSameVisit(question) || (question.id !== null && question.id === state.stored.id)

/** The design that was asked about is on the page, and nobody has changed it. */
export const isShown = (question: Question) =>
  isSameVisit(question) && signatureOf(state.design) === signatureOf(question.design)

/** A sentence about what was asked, for whichever project is open by now. */
export const sentenceFor = (question: Question, text: string) =>
  isOpen(question) ? text : TEXT.named(question.design.name, text)

// ---- Designs on their way ----

/** Designs that the service may have got since its last answer about them: no colleague has made them. */
let sent: readonly Question[] = []

export function askToSave(design: Readonly<ProjectDesign>): Question {
  const question = asked(design)
  sent = [...sent, question]
  return question
}

/** The service has told what became of this design. */
export function forgetSent(question: Question) {
  sent = sent.filter((one) => one !== question)
}

/** The very same list until something is sent or answered, so that a draft can tell whether it has changed. */
export const sentDesigns = () => sent

/** Saves that were made to an earlier version can't be stored any more: the service would refuse them. */
export function forgetOlderSaves() {
  const { id, revision } = state.stored
  sent = sent.filter(
    (question) => question.id !== null && (question.id !== id || question.revision === revision),
  )
}
