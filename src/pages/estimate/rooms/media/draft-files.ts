// The photos of a new estimate that was never stored. They lie on the phone already, while what was typed is
// left in the browser's own storage: whoever takes that up again finds both.

import type { RoomWithAttachments } from '../../../../data/data-source/contract.ts'
import { newEstimateId } from '../../../../data/ids.ts'
import type { LocalDraftCopy } from '../../copies.ts'
import { keepsDocument, openDraft, state } from '../../state.ts'
import { refreshLocalAttachments } from './attachments.ts'
import { homeOf, noteRestoredDocument } from './file-home.ts'

type Draft = Pick<LocalDraftCopy, 'input'>

export async function takeUpDraftFiles({ input }: Draft): Promise<void> {
  if (!input || state.id !== null) return
  noteRestoredDocument(input.document)
  const isStillOpen = keepsDocument()
  const [from, to] = [newEstimateId(input.document), newEstimateId(state.inputDocument)]
  const { files } = (await state.dataSource.takeOverFiles?.({ from, to }))?.data ?? {}
  if (!files || !isStillOpen()) return
  for (const room of openDraft().rooms as RoomWithAttachments[]) {
    const none = { localPhotos: [], localVoiceNotes: [] }
    Object.assign(room, files.get(room.id) ?? none)
    refreshLocalAttachments(homeOf(room.id))
  }
}

export async function forgetDraftFiles({ input }: Draft): Promise<void> {
  if (input) await state.dataSource.dropFiles?.(newEstimateId(input.document))
}
