// The service's estimate in the form in which the phone stores documents: the same fields in the same
// order as after a save on the phone, without what the service owns.

import { USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import { fieldsOf, isPlainRecord, listOf } from '../../core/unknown-values.ts'
import { isSameDocument } from '../data-source/fingerprint.ts'
import { unknownFieldsOf } from '../document-fields.ts'
import { readRecord } from '../phone-store/values.ts'

/** As the service answers it; only what the phone relies on. */
export interface ServerEstimate {
  id?: unknown
  revision?: unknown
  number?: unknown
  createdAt?: unknown
  updatedAt?: unknown
  currency?: unknown
  customer?: unknown
  rooms?: unknown
  commonItems?: unknown
  discount?: unknown
  advanceKopecks?: unknown
  notes?: unknown
}

type ServerRoom = Record<string, unknown> & { id?: unknown; photos?: unknown }

export function localDocFromServer(estimate: ServerEstimate) {
  const { currency, customer, commonItems, discount, advanceKopecks, notes } = estimate
  return {
    currency: currency || USUAL_CURRENCY,
    customer: customer ?? { name: '' },
    rooms: roomsOf(estimate).map(({ photos: _, visualization: __, ...room }) => room),
    commonItems: commonItems ?? [],
    discount,
    advanceKopecks,
    notes,
    ...unknownFieldsOf(estimate),
  }
}

/** Whether the service's version has all that the phone's document says, and nothing else. */
export function isSameWork(docJson: string, version: ServerEstimate): boolean {
  const theirs = localDocFromServer(version)
  return docJson === JSON.stringify(theirs) || isSameDocument(readRecord(docJson), theirs)
}

export function roomsOf({ rooms }: ServerEstimate): ServerRoom[] {
  return Array.isArray(rooms) ? rooms.filter(isPlainRecord) : []
}

export function photoIdsOf(estimate: ServerEstimate): string[] {
  return roomsOf(estimate).flatMap(({ photos }) =>
    listOf(photos).flatMap((photo) => String(fieldsOf(photo).id ?? [])),
  )
}

export function customerNameOf(document: unknown): string {
  const customer = isPlainRecord(document) ? document.customer : null
  return isPlainRecord(customer) && typeof customer.name === 'string' ? customer.name : ''
}

/** The phone's tables refuse fractions and texts in columns of whole numbers. */
export function integerOrNull(value: unknown): number | null {
  return Number.isInteger(value) ? (value as number) : null
}
