// The parts in which two people can work on one estimate side by side: each room, the works of the whole
// object, and all that stands beside them. What each says is compared, not who has stored it.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import { contentText, linesText, roomContent } from './stored-content.ts'

export const ORDER = 'order'
export const WORKS = 'common works'

/** Customer, currency, notes, discount and advance. */
export const orderOf = ({ rooms: _, commonItems: __, ...order }: EstimateDraft) => order

/** By the id of a room, ORDER and WORKS. */
export function partsOf(draft: EstimateDraft): Map<string, string | undefined> {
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
