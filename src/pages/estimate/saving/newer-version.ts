// Another version of the open estimate, made by somebody else, takes the place of the one in the editor. What
// it has left as it was stays untouched on the screen: whoever types there does not notice.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import type { RoomWithAttachments, StoredEstimate } from '../../../data/data-source/contract.ts'
import { contentText } from '../../../data/data-source/fingerprint.ts'
import { draftFrom } from '../../../data/document-fields.ts'
import { redraw } from '../edits.ts'
import { orderNumberOf, roomById } from '../facts.ts'
import { operations } from '../operations.ts'
import { forgetEnteredContour } from '../rooms/shape/size-entry.ts'
import { openDraft, state } from '../state.ts'
import { isOrderPart, joinVersions, WORKS } from './part-marks.ts'
import { noteOthersWork } from './progress.ts'
import { takeRevision } from './revision.ts'

/** Keeps the `own` parts, and takes all others. Answers whether any of them has changed. */
export function takeNewerVersion(
  estimate: StoredEstimate,
  own: ReadonlySet<string> = new Set(),
): boolean {
  const before = openDraft()
  const given = draftFrom(estimate)
  const { draft, taken } = joinVersions(before, given, own)
  for (const room of given.rooms) {
    if (taken.has(room.id)) leaveFormerRoom(room)
    else followLocalFiles(room)
  }
  state.number = orderNumberOf(estimate) ?? state.number
  state.draft = draft
  state.savedRoomIds = new Set(given.rooms.map(({ id }) => id))
  takeRevision(estimate)
  // Each line and each room's discount names the currency.
  if (openDraft().currency !== before.currency) redraw()
  else if (taken.size > 0)
    redraw({
      roomIds: [...taken],
      commonItems: taken.has(WORKS),
      order: [...taken].some(isOrderPart),
    })
  operations.upsertCurrentEstimateOption()
  operations.followStoredEstimate(estimate)
  if (taken.size > 0) noteOthersWork()
  return taken.size > 0
}

/** Forgets the undo steps of a room whose contour was replaced: they would lead into another room. */
function leaveFormerRoom({ id, measurement }: EstimateRoom) {
  const open = roomById(id)
  if (!open) state.collapsedRoomIds.add(id)
  else if (contentText(open.measurement.vertices) !== contentText(measurement.vertices)) {
    state.roomUndo.delete(id)
    forgetEnteredContour(id)
  }
}

/** A room that stays as it is keeps its record, but takes over the phone's photos and notes, which may be newer. */
function followLocalFiles({ id, localPhotos, localVoiceNotes }: RoomWithAttachments) {
  const open = roomById(id)
  if (!open || !localPhotos || !localVoiceNotes) return
  Object.assign(open, { localPhotos, localVoiceNotes })
  state.roomDom.get(id)?.refreshLocalAttachments?.()
}
