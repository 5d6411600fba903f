// The parts in which two people can work on one estimate side by side: each room, the works of the whole
// object, and all that stands beside them. What each says is compared, not who has stored it.

import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import { contentText, linesText, roomContent, withBlankLines } from './stored-content.ts'

export const ORDER = 'order'
export const WORKS = 'common works'

/** Customer, currency, notes, discount and advance. */
const orderOf = ({ rooms: _, commonItems: __, ...order }: EstimateDraft) => order

/** By the id of a room, ORDER and WORKS. */
function partsOf(draft: EstimateDraft): Map<string, string | undefined> {
  return new Map([
    [ORDER, contentText(orderOf(draft))],
    [WORKS, linesText(draft.commonItems)],
    ...draft.rooms.map((room) => [room.id, roomContent(room)] as const),
  ])
}

/** The parts in which the second document says something else, also one that it has no more. */
export function changedParts(before: EstimateDraft, after: EstimateDraft): Set<string> {
  const [old, present] = [partsOf(before), partsOf(after)]
  const names = new Set([...old.keys(), ...present.keys()])
  return new Set([...names].filter((name) => old.get(name) !== present.get(name)))
}

/**
 * Two versions in one: the `own` parts as they stand `here`, all others as they stand `there`. `taken` names
 * those that differ from the ones here, whose records go on.
 */
export function joinVersions(
  here: EstimateDraft,
  there: EstimateDraft,
  own: ReadonlySet<string>,
): { draft: EstimateDraft; taken: Set<string> } {
  const taken = changedParts(here, there)
  for (const part of own) taken.delete(part)
  const draft = {
    ...orderOf(taken.has(ORDER) ? there : here),
    rooms: joinRooms(here.rooms, there.rooms, taken),
    commonItems: taken.has(WORKS)
      ? withBlankLines(there.commonItems, here.commonItems)
      : here.commonItems,
  }
  return { draft, taken }
}

/** In the order there; a room that was added here stays behind the one that it follows. */
function joinRooms(here: EstimateRoom[], there: EstimateRoom[], taken: ReadonlySet<string>) {
  const placeOf = (id: string | undefined, rooms: EstimateRoom[]) =>
    rooms.findIndex((room) => room.id === id)
  const rooms = there.flatMap((room) => {
    const own = here[placeOf(room.id, here)]
    if (taken.has(room.id)) return { ...room, items: withBlankLines(room.items, own?.items) }
    return own ?? []
  })
  for (const [place, room] of here.entries()) {
    if (taken.has(room.id) || rooms.includes(room)) continue
    const previous = placeOf(here[place - 1]?.id, rooms)
    rooms.splice(previous < 0 ? rooms.length : previous + 1, 0, room)
  }
  return rooms
}
