// The one door for the open estimate's revision. A save raises it, and so does every photo and picture
// that reaches the service beside the saves; nobody waits for anybody.

import type { StoredEstimate } from '../../data/data-source/contract.ts'
import { withoutAttachments } from '../../data/data-source/decisions.ts'
import { draftFrom } from '../../data/document-fields.ts'
import { state } from './state.ts'
import { savedDocumentJson } from './stored-content.ts'

/** The open estimate as the service last gave it; only there can somebody else change it unseen. */
let lastGiven = ''
const raisedBeside = new Set<number>()

/** Another document takes the editor. */
export function startRevision(revision: number | null) {
  lastGiven = ''
  raisedBeside.clear()
  state.revision = revision
}

/** The store has given the open estimate: it was opened or saved. */
export function takeRevision(estimate: StoredEstimate) {
  // As text, since the editor goes on changing the rooms that it was given.
  lastGiven = state.dataSource.kind === 'web' ? JSON.stringify(estimate) : ''
  state.revision = estimate.revision
  followRaised()
}

/** Every request that raises an estimate's revision beside the saves reports here what it has become. */
export function reportRevision(estimateId: string, revision: number) {
  if (estimateId !== state.id) return
  raisedBeside.add(revision)
  followRaised()
}

/** A gap is somebody else's change: the next save must meet it instead of writing over it. */
function followRaised() {
  while (state.revision !== null && raisedBeside.delete(state.revision + 1)) state.revision += 1
}

export const lastGivenDraft = () => (lastGiven ? draftFrom(JSON.parse(lastGiven)) : null)

/** Whether nothing but photos, pictures, revision and date has changed since the service last gave it. */
export const isChangedOnlyBeside = (estimate: StoredEstimate) =>
  lastGiven !== '' && documentText(estimate) === documentText(JSON.parse(lastGiven))

function documentText({ revision: _, updatedAt: __, ...estimate }: StoredEstimate) {
  return savedDocumentJson({ ...estimate, rooms: estimate.rooms.map(withoutAttachments) })
}
