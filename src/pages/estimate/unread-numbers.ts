// What was typed where a number belongs and could not be taken as it stands. Such a field keeps its text
// and its mark until it is mended, also when its card is built anew, and the total is no final one.

import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import { markInvalid } from '../../widgets/parts.ts'
import { isRoomIncluded } from './facts.ts'
import { state } from './state.ts'

interface UnreadNumber {
  text: string
  reason: string
}

const unread = new Map<string, UnreadNumber>()
let documentCount = -1

/** Of the open document only. */
function notes() {
  if (documentCount !== state.documentCount) unread.clear()
  documentCount = state.documentCount
  return unread
}

export const unreadAt = (place: string): UnreadNumber | undefined => notes().get(place)

/** Remembers and marks a field whose text has a `reason` against it; without one it is fine again. */
export function noteTyped(place: string, field: HTMLInputElement, reason: string | null) {
  if (reason === null) notes().delete(place)
  else notes().set(place, { text: field.value, reason })
  mark(field, reason !== null)
}

/** After a field was filled from the document. */
export function showUnread(place: string, field: HTMLInputElement) {
  const note = unreadAt(place)
  if (note) field.value = note.text
  mark(field, note !== undefined)
}

/** A field without a mark is left alone: an attribute that is set makes the browser style it anew. */
function mark(field: HTMLInputElement, isInvalid: boolean) {
  if (isInvalid || field.ariaInvalid) markInvalid(field, isInvalid)
}

// --- Places, by what the number belongs to

export const DISCOUNT = 'discount'
export const ADVANCE = 'advance'
export const discountOf = ({ id }: Pick<EstimateRoom, 'id'>) => `discount of ${id}`
export const quantityOf = ({ id }: { id: string }) => `quantity of ${id}`
export const priceOf = ({ id }: { id: string }) => `price of ${id}`

/** Whether a number that counts in the total was not taken. */
export function hasUnreadNumber({ rooms, commonItems }: EstimateDraft): boolean {
  if (notes().size === 0) return false
  const included = rooms.filter(isRoomIncluded)
  const items = [...included.flatMap((room) => room.items), ...commonItems]
  return [
    DISCOUNT,
    ADVANCE,
    ...included.map(discountOf),
    ...items.flatMap((item) => [quantityOf(item), priceOf(item)]),
  ].some((place) => unread.has(place))
}
