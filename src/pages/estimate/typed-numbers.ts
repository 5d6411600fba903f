// What was typed where a number belongs. As long as the estimate has the number that was made of it, the
// field keeps this text, also when its card is built anew: whoever has come to "21," goes on with "5". What
// could not be taken as it stands is marked until it is mended, and the total is no final one: not even when
// the estimate is opened again, since all that it has of this text is a 0.

import type { EstimateDraft, EstimateItem, EstimateRoom } from '../../core/estimate-model/types.ts'
import { markInvalid } from '../../widgets/parts.ts'
import { isRoomIncluded } from './facts.ts'
import { keepUnreadNumbers, type TypedNumber, unreadNumbersOf } from './saving/copies.ts'
import { keepsDocument, state } from './state.ts'

let typed = new Map<string, TypedNumber>()
let isOfOpenDocument = () => false

function notes() {
  if (!isOfOpenDocument()) typed = new Map(unreadNumbersOf(state.id))
  isOfOpenDocument = keepsDocument()
  return typed
}

function noteAt({ name, value }: NumberPlace): TypedNumber | undefined {
  const note = notes().get(name)
  return note?.value === value ? note : undefined
}

/** Why the text in this place could not be taken; undefined: there is nothing against it. */
export const faultAt = (place: NumberPlace): string | undefined =>
  noteAt(place)?.reason ?? undefined

/** Once the estimate has taken what it could. A text with a `reason` against it is marked. */
export function noteTyped(
  { name, value }: NumberPlace,
  field: HTMLInputElement,
  reason: string | null,
) {
  const wasUnread = Boolean(notes().get(name)?.reason)
  notes().set(name, { text: field.value, value, reason })
  if (wasUnread || reason !== null) keepUnread()
  mark(field, reason !== null)
}

/** For the next opening. A new estimate has a place for them once it is stored. */
export function keepUnread() {
  const unread = [...notes()].filter(([, { reason }]) => reason !== null)
  keepUnreadNumbers(state.id, unread)
}

/** A copied room has the same 0 in place of what was typed, and no better reason for it. */
export function copyTyped(source: EstimateRoom, copy: EstimateRoom) {
  const typedInSource = numbersIn(source).map(noteAt)
  numbersIn(copy).forEach(({ name }, index) => {
    const note = typedInSource[index]
    if (note) notes().set(name, note)
  })
  keepUnread()
}

/** After a field was filled from the document. */
export function showTyped(place: NumberPlace, field: HTMLInputElement) {
  const note = noteAt(place)
  if (note) field.value = note.text
  mark(field, Boolean(note?.reason))
}

/** A field without a mark is left alone: an attribute that is set makes the browser style it anew. */
function mark(field: HTMLInputElement, isInvalid: boolean) {
  if (isInvalid || field.ariaInvalid) markInvalid(field, isInvalid)
}

// --- Places, each with the number that stands there now

interface NumberPlace {
  name: string
  value: string
}

const place = (name: string, value: unknown): NumberPlace => ({
  name,
  value: JSON.stringify(value ?? null),
})

/** Of a room, or of the whole order. */
export const discountOf = ({
  id = 'order',
  discount,
}: Partial<Pick<EstimateRoom, 'id'>> & Pick<EstimateDraft, 'discount'>) =>
  place(`discount of ${id}`, discount)
export const advanceOf = ({ advanceKopecks }: Pick<EstimateDraft, 'advanceKopecks'>) =>
  place('advance', advanceKopecks)
export const quantityOf = ({ id, quantity }: Pick<EstimateItem, 'id' | 'quantity'>) =>
  place(`quantity of ${id}`, quantity)
export const priceOf = ({ id, unitPriceKopecks }: Pick<EstimateItem, 'id' | 'unitPriceKopecks'>) =>
  place(`price of ${id}`, unitPriceKopecks)

/** Whether a number that counts in the total was not taken. */
export function hasUnreadNumber(draft: EstimateDraft): boolean {
  const { rooms, commonItems } = draft
  return (
    hasUnreadNumberIn(rooms.filter(isRoomIncluded)) ||
    [discountOf(draft), advanceOf(draft), ...commonItems.flatMap(numbersOf)].some(faultAt)
  )
}

/** Asked at every key press: mostly there is none at all. */
export const hasUnreadNumberIn = (rooms: readonly EstimateRoom[]): boolean =>
  [...notes().values()].some(({ reason }) => reason) && rooms.flatMap(numbersIn).some(faultAt)

const numbersIn = (room: EstimateRoom) => [discountOf(room), ...room.items.flatMap(numbersOf)]
const numbersOf = (item: EstimateItem) => [quantityOf(item), priceOf(item)]
