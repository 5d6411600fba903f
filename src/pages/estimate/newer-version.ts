// Another version of the open estimate, made by somebody else, takes the place of the one in the editor. What
// it has left as it was stays untouched on the screen: whoever types there does not notice.

import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import type { RoomWithAttachments, StoredEstimate } from '../../data/data-source/contract.ts'
import { draftFrom } from '../../data/document-fields.ts'
import { renderParts } from './editor.ts'
import { showCurrentEstimateOption } from './estimate-select.ts'
import { orderNumberOf, roomById } from './facts.ts'
import { operations } from './operations.ts'
import { takeRevision } from './revision.ts'
import { forgetEnteredContour } from './rooms/size-entry.ts'
import { openDraft, state } from './state.ts'
import { contentText, linesText, roomContent, withBlankLines } from './stored-content.ts'

/**
 * Nothing that was typed here may still wait to be stored. Answers whether the document has changed, and not
 * only what is kept beside it.
 */
export function takeNewerVersion(estimate: StoredEstimate): boolean {
  const before = openDraft()
  const given = draftFrom(estimate)
  const isRenamed = given.currency !== before.currency // Each line and each room's discount names it.
  const changed = given.rooms.filter(
    (room) => isRenamed || roomContent(roomById(room.id)) !== roomContent(room),
  )
  const commonItems = isRenamed || linesText(given.commonItems) !== linesText(before.commonItems)
  const order = contentText(orderOf(given)) !== contentText(orderOf(before))
  const isSameList =
    given.rooms.map(({ id }) => id).join() === before.rooms.map(({ id }) => id).join()

  state.number = orderNumberOf(estimate) ?? state.number
  state.draft = {
    ...given,
    rooms: given.rooms.map((room) => (changed.includes(room) ? takeRoom(room) : keepRoom(room))),
    commonItems: commonItems
      ? withBlankLines(given.commonItems, before.commonItems)
      : before.commonItems,
  }
  state.savedRoomIds = new Set(given.rooms.map(({ id }) => id))
  takeRevision(estimate)
  const isChanged = order || commonItems || changed.length > 0 || !isSameList
  if (isChanged) renderParts({ roomIds: changed.map(({ id }) => id), commonItems, order })
  showCurrentEstimateOption()
  operations.followStoredEstimate(estimate)
  return isChanged
}

const orderOf = ({ rooms: _, commonItems: __, ...order }: EstimateDraft) => order

/** The way back from a contour that is no longer there would lead into another room. */
function takeRoom(room: EstimateRoom): EstimateRoom {
  const open = roomById(room.id)
  if (!open) state.collapsedRoomIds.add(room.id)
  else if (contentText(open.measurement.vertices) !== contentText(room.measurement.vertices)) {
    state.roomUndo.delete(room.id)
    forgetEnteredContour(room.id)
  }
  return { ...room, items: withBlankLines(room.items, open?.items) }
}

/** The card goes on changing its own record. What the phone keeps beside it may be newer. */
function keepRoom(room: RoomWithAttachments): EstimateRoom {
  const open = roomById(room.id) as RoomWithAttachments
  const { localPhotos, localVoiceNotes } = room
  if (localPhotos && localVoiceNotes) {
    Object.assign(open, { localPhotos, localVoiceNotes })
    state.roomDom.get(room.id)?.refreshLocalAttachments?.()
  }
  return open
}
