// The photos of new estimates that were never stored. They lie on the phone already, while what was typed is
// left in the browser's own storage: whoever takes that up again finds both.

import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import { documentOfNew, newEstimateId } from '../../../data/ids.ts'
import type { FilesByRoom } from '../../../data/phone-store/types.ts'
import { emptyDraft } from '../facts.ts'
import { newRoom } from '../rooms/new-room.ts'
import { state } from '../state.ts'
import { copiesOf, type KeptCopy, type LocalDraftCopy, removeCopy, storeCopy } from './copies.ts'

/** The files of new estimates, by the id that each will get. Missing in a browser. */
async function draftFiles(): Promise<ReadonlyMap<string, FilesByRoom> | undefined> {
  return (await state.dataSource.draftFiles?.())?.data.drafts
}

/** Takes the photos that the phone has by now: the copy names those from when it was written. */
export async function draftWithFiles({ draft, input }: LocalDraftCopy): Promise<EstimateDraft> {
  const drafts = state.id === null ? await draftFiles() : undefined
  if (!drafts || !input) return draft
  const files = drafts.get(newEstimateId(input.document))
  const none = { localPhotos: [], localVoiceNotes: [] }
  const rooms = draft.rooms.map((room) => ({ ...room, ...(files?.get(room.id) ?? none) }))
  return { ...draft, rooms }
}

/** Removes a copy with the photos that were taken for it, unless its estimate was stored. */
export async function dropCopy({ key, copy }: KeptCopy): Promise<void> {
  removeCopy(key)
  if (copy.input) await state.dataSource.dropFiles?.(newEstimateId(copy.input.document))
}

/**
 * The web view may write its storage to disk a minute late: a sudden end loses typed input, but not its photos. Their
 * rooms come back into the copy that is left, or get one, which is offered like any other.
 */
export async function copyLostDrafts(): Promise<void> {
  for (const [estimateId, files] of (await draftFiles()) ?? []) {
    const document = documentOfNew(estimateId)
    if (document === state.inputDocument) continue
    const copy = copiesOf(null).find(({ copy: { input } }) => input?.document === document)?.copy
    const { input = { document, seq: 0 }, savedAt = '', draft = emptyDraft() } = copy ?? {}
    const rooms = [...draft.rooms]
    const times: string[] = []
    for (const [roomId, { localPhotos, localVoiceNotes }] of files) {
      const added = [...localPhotos, ...localVoiceNotes].map(({ addedAt }) => addedAt)
      // A room whose files are all older was taken out before the copy was written.
      if (rooms.some(({ id }) => id === roomId) || added.every((time) => time <= savedAt)) continue
      rooms.push(newRoom(rooms.length + 1, roomId))
      times.push(...added)
    }
    if (rooms.length === draft.rooms.length) continue
    const newest = times.sort().at(-1) ?? ''
    storeCopy(null, input, { revision: null, ...copy, savedAt: newest, draft: { ...draft, rooms } })
  }
}
