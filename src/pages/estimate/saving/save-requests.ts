// Which request a save sends: the newest input, or an earlier request that nobody has answered, as it was.

import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import type { InputMark, SaveRequest } from '../../../data/data-source/contract.ts'
import { opId } from '../../../data/ids.ts'
import { type Fate, fateOf } from '../../../data/service-request.ts'
import { orderNumberOf } from '../facts.ts'
import { operations } from '../operations.ts'
import { authHeaders, isOnWeb, signedInAs } from '../session.ts'
import { keepsDocument, openDraft, state } from '../state.ts'
import type { SaveAnswer } from './delivery.ts'
import { inputMark, writeLocalDraft } from './recovery.ts'
import { noteSent } from './revision.ts'

/** What must be remembered while the request runs. */
export interface RunningSave {
  isStillOpen: () => boolean
  input: InputMark
  request: SaveRequest
  /** The document as it was sent. */
  text: string
  signedInAs: string
  /** How often this very request has gone out, with this time. */
  tries: number
  /** Nobody has asked for this try. */
  isRetry: boolean
}

export type FailedFate = Exclude<Fate, 'done'>

/** A save without an answer: nobody knows whether it was stored. Newer input waits for it, unless it is stuck. */
let unanswered: (RunningSave & { isStuck: boolean }) | null = null

export function nextSave(): RunningSave {
  // The save without an answer may be of an estimate that was left since.
  const lost = unanswered?.isStillOpen() ? unanswered : leftCreation()
  unanswered = null
  const hasNewerInput = lost?.isStuck && state.editSeq !== lost.input.seq
  return lost && !hasNewerInput ? { ...lost, tries: lost.tries + 1 } : newSave()
}

/** Notes how a save on the web has failed: it may have to go out again as it was. */
export function noteFate(answer: SaveAnswer, save: RunningSave): FailedFate {
  const fate = fateOf(answer, save.tries) as FailedFate
  if (fate === 'unanswered' || fate === 'stuck') {
    unanswered = { ...save, isStuck: fate === 'stuck' }
    state.mayBeCreated ||= state.id === null
  } else if (state.creation) state.creation.sent = null
  return fate
}

function newSave(): RunningSave {
  const save = saveOf(JSON.stringify(openDraft()), inputMark(), opId())
  noteSent(save.request.draft)
  if (isOnWeb() && state.id === null) noteCreation(save.request)
  return save
}

function saveOf(text: string, input: InputMark, idempotencyKey: string): RunningSave {
  const { moduleKey, id, revision: expectedRevision } = state
  // A copy, so that typing during the request cannot reach a store that works on the record itself.
  const draft = JSON.parse(text) as EstimateDraft
  return {
    isStillOpen: keepsDocument(),
    input,
    request: { moduleKey, id, draft, expectedRevision, input, idempotencyKey, authHeaders },
    text,
    signedInAs: signedInAs(),
    tries: 1,
    isRetry: false,
  }
}

// ---- A new estimate ----

/** The page may end before it hears of the new estimate: then the safety copy tells what was sent. */
function noteCreation({ draft, idempotencyKey = '' }: SaveRequest) {
  const numbers = operations.ordersCache().map((order) => orderNumberOf(order) ?? 0)
  const lastNumber = state.creation?.lastNumber ?? Math.max(0, ...numbers)
  state.creation = { sent: { draft, idempotencyKey }, lastNumber }
  writeLocalDraft()
}

/** The creation sent for input that was left here, or by an ended page. All that its copy holds counts as newer. */
function leftCreation(): typeof unanswered {
  const { mayBeCreated, creation, inputDocument: document } = state
  if (!mayBeCreated || !creation?.sent) return null
  const { draft, idempotencyKey } = creation.sent
  const save = saveOf(JSON.stringify(draft), { document, seq: 0 }, idempotencyKey)
  return { ...save, isStuck: false }
}
