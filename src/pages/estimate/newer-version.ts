// Another version of the open estimate, made by somebody else, takes the place of the one in the editor. What
// it has left as it was stays untouched on the screen: whoever types there does not notice.

import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import type { RoomWithAttachments, StoredEstimate } from '../../data/data-source/contract.ts'
import { draftFrom } from '../../data/document-fields.ts'
import { orderNumberOf, roomById } from './facts.ts'
import { operations } from './operations.ts'
import { changedParts, ORDER, orderOf, WORKS } from './parts.ts'
import { lastGivenDraft, takeRevision } from './revision.ts'
import { forgetEnteredContour } from './rooms/size-entry.ts'
import { openDraft, state } from './state.ts'
import { contentText, withBlankLines } from './stored-content.ts'

/**
 * The parts that were changed here since the service last gave the estimate. Null: somebody else has changed
 * one of them too, and only a person can tell which is right. `sent` may have arrived without an answer: what
 * stands there as it was sent is nobody else's.
 */
export function ownPartsBeside(estimate: StoredEstimate, sent: EstimateDraft): Set<string> | null {
  const base = lastGivenDraft()
  if (!base) return null
  const own = changedParts(base, openDraft())
  const theirs = draftFrom(estimate)
  const differences = [base, openDraft(), sent].map((draft) => changedParts(draft, theirs))
  const isTheirs = (part: string) => differences.every((parts) => parts.has(part))
  return [...own].some(isTheirs) ? null : own
}

/** Keeps the `own` parts, and takes all others. Answers whether any of them has changed. */
export function takeNewerVersion(
  estimate: StoredEstimate,
  own: ReadonlySet<string> = new Set(),
): boolean {
  const before = openDraft()
  const given = draftFrom(estimate)
  const taken = changedParts(before, given)
  for (const part of own) taken.delete(part)

  state.number = orderNumberOf(estimate) ?? state.number
  state.draft = {
    ...orderOf(taken.has(ORDER) ? given : before),
    rooms: roomsOf(given, before, taken, own),
    commonItems: taken.has(WORKS)
      ? withBlankLines(given.commonItems, before.commonItems)
      : before.commonItems,
  }
  state.savedRoomIds = new Set(given.rooms.map(({ id }) => id))
  takeRevision(estimate)
  // Each line and each room's discount names the currency.
  if (openDraft().currency !== before.currency) operations.renderAll()
  else if (taken.size > 0)
    operations.renderParts({
      roomIds: [...taken],
      commonItems: taken.has(WORKS),
      order: taken.has(ORDER),
    })
  operations.upsertCurrentEstimateOption()
  operations.followStoredEstimate(estimate)
  return taken.size > 0
}

/** In their order; rooms that were added here stand last. */
function roomsOf(
  given: EstimateDraft,
  before: EstimateDraft,
  taken: ReadonlySet<string>,
  own: ReadonlySet<string>,
): EstimateRoom[] {
  const isThere = ({ id }: EstimateRoom) => given.rooms.some((room) => room.id === id)
  const isRemovedHere = ({ id }: EstimateRoom) => own.has(id) && !roomById(id)
  return [
    ...given.rooms
      .filter((room) => !isRemovedHere(room))
      .map((room) => (taken.has(room.id) ? takeRoom(room) : keepRoom(room))),
    ...before.rooms.filter((room) => own.has(room.id) && !isThere(room)),
  ]
}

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
