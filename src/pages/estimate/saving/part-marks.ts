// The parts in which two people can work on one estimate side by side: each room, the works of the whole
// object, and each field that stands beside them. What each says is compared, not who has stored it.

import { customerOf, orderNotesOf } from '../../../core/estimate-model/index.ts'
import type {
  EstimateCustomer,
  EstimateDraft,
  EstimateRoom,
} from '../../../core/estimate-model/types.ts'
import { hashText } from '../../../core/hash-text.ts'
import { contentText, linesContent, roomContent } from '../../../data/data-source/fingerprint.ts'
import { withBlankLines } from './stored-content.ts'

/** No room's id has a blank in it, so these names can stand beside the ids. */
export const WORKS = 'common works'
export const CURRENCY = 'order currency'

const FIELDS = ['notes', 'discount', 'advanceKopecks'] as const
const CUSTOMER_FIELDS = ['name', 'phone', 'address', 'date', 'employee', 'sentToClient'] as const
const fieldPart = (name: (typeof FIELDS)[number]) => `order ${name}`
const customerPart = (name: keyof EstimateCustomer) => `customer ${name}`
const ORDER_PARTS = [CURRENCY, ...FIELDS.map(fieldPart), ...CUSTOMER_FIELDS.map(customerPart)]

export const isOrderPart = (part: string) => ORDER_PARTS.includes(part)

/** A short mark of what each part says. */
export function marksOf(draft: EstimateDraft): Map<string, string> {
  const { currency, rooms, commonItems } = draft
  const customer = customerOf(draft)
  const fields = { ...draft, notes: orderNotesOf(draft) }
  const markOf = (value: unknown) => hashText(contentText(value))
  return new Map([
    [CURRENCY, markOf(currency)],
    ...FIELDS.map((name) => [fieldPart(name), markOf(fields[name] || null)] as const),
    ...CUSTOMER_FIELDS.map((name) => [customerPart(name), markOf(customer[name])] as const),
    [WORKS, hashText(linesContent(commonItems))],
    ...rooms.map((room) => [room.id, hashText(roomContent(room))] as const),
  ])
}

/** The parts in which the second document says something else, also those that it no longer has. */
export const changedParts = (before: EstimateDraft, after: EstimateDraft): Set<string> =>
  differences(marksOf(before), marksOf(after))

/** The names that have another mark, or none, in one of two such lists. */
export function differences(
  old: ReadonlyMap<string, string>,
  present: ReadonlyMap<string, string>,
): Set<string> {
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
  const fields = FIELDS.filter((name) => taken.has(fieldPart(name)))
  const draft = {
    ...here,
    ...Object.fromEntries(fields.map((name) => [name, there[name]])),
    currency: taken.has(CURRENCY) ? there.currency : here.currency,
    customer: joinCustomers(here.customer, there.customer, taken),
    rooms: joinRooms(here.rooms, there.rooms, taken),
    commonItems: taken.has(WORKS)
      ? withBlankLines(there.commonItems, here.commonItems)
      : here.commonItems,
  }
  return { draft, taken }
}

function joinCustomers(
  here: EstimateCustomer,
  there: EstimateCustomer,
  taken: ReadonlySet<string>,
): EstimateCustomer {
  const { sentToClient } = taken.has(customerPart('sentToClient')) ? there : here
  const fields = CUSTOMER_FIELDS.filter((name) => taken.has(customerPart(name)))
  const { sentToClient: _, ...customer } = {
    ...here,
    ...Object.fromEntries(fields.map((name) => [name, there[name]])),
  }
  return { ...customer, ...(sentToClient && { sentToClient }) }
}

/** Rooms stand in the order of `there`; one that was added here stays behind the one that it follows. */
function joinRooms(here: EstimateRoom[], there: EstimateRoom[], taken: ReadonlySet<string>) {
  const placeOf = (id: string | undefined, rooms: EstimateRoom[]) =>
    rooms.findIndex((room) => room.id === id)
  const rooms = there.flatMap((room) => {
    const own = here[placeOf(room.id, here)]
    if (!taken.has(room.id)) return own ?? []
    return own ? { ...room, items: withBlankLines(room.items, own.items) } : room
  })
  for (const [place, room] of here.entries()) {
    if (taken.has(room.id) || rooms.includes(room)) continue
    const previous = placeOf(here[place - 1]?.id, rooms)
    rooms.splice(previous < 0 ? rooms.length : previous + 1, 0, room)
  }
  return rooms
}
