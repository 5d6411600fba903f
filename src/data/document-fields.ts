// Which fields of a stored estimate are its document. A colleague's newer app may have written some that
// this one does not know: they belong to the document too, and go back as they came.

import { USUAL_CURRENCY } from '../core/estimate-calculation/index.ts'
import type {
  EstimateCustomer,
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../core/estimate-model/types.ts'
import { type Fields, fieldsOf, isPlainRecord, listOf } from '../core/unknown-values.ts'
import type { RoomAttachments, StoredEstimate } from './data-source/contract.ts'

const OF_THE_DOCUMENT: Record<keyof EstimateDraft, true> = {
  currency: true,
  customer: true,
  rooms: true,
  commonItems: true,
  discount: true,
  advanceKopecks: true,
  notes: true,
}

/** What the service or the phone's store adds to a document, and never takes from a page. */
const OF_THE_KEEPER: Record<Exclude<keyof StoredEstimate, keyof EstimateDraft>, true> = {
  id: true,
  moduleKey: true,
  revision: true,
  number: true,
  createdAt: true,
  updatedAt: true,
  summary: true,
  summaryWarning: true,
  syncState: true,
  syncLabel: true,
}

const OF_A_CUSTOMER: Record<keyof EstimateCustomer, true> = {
  name: true,
  phone: true,
  address: true,
  date: true,
  employee: true,
  sentToClient: true,
}

const OF_A_ROOM: Record<keyof EstimateRoom | keyof RoomAttachments, true> = {
  id: true,
  name: true,
  ceilingSelection: true,
  notes: true,
  measurement: true,
  activeMeasurementSource: true,
  dimensionsConfirmed: true,
  contourSketch: true,
  contourMeasurement: true,
  production: true,
  includeInEstimate: true,
  discount: true,
  items: true,
  ceilingZones: true,
  openings: true,
  obstacles: true,
  featuresValidation: true,
  photos: true,
  visualization: true,
  localPhotos: true,
  localVoiceNotes: true,
}

const OF_A_LINE: Record<keyof EstimateItem, true> = {
  id: true,
  priceItemId: true,
  label: true,
  unit: true,
  quantity: true,
  quantitySource: true,
  unitPriceKopecks: true,
  notes: true,
}

/** `tests/unit/document-fields.test.ts` tells what else has to follow a new field. */
export const DOCUMENT_FIELDS = {
  order: OF_THE_DOCUMENT,
  customer: OF_A_CUSTOMER,
  room: OF_A_ROOM,
  line: OF_A_LINE,
}

const KNOWN = { ...OF_THE_DOCUMENT, ...OF_THE_KEEPER }

/** What the editor gets of a stored estimate: nothing that the service or the phone's store has added. */
export function draftFrom(estimate: StoredEstimate): EstimateDraft {
  const { currency, customer, rooms, commonItems, discount, advanceKopecks, notes } = estimate
  return {
    currency: currency || USUAL_CURRENCY,
    customer: customer ?? { name: '', phone: '', address: '', date: '', employee: '' },
    rooms,
    commonItems,
    discount,
    advanceKopecks,
    notes: notes ?? '',
    ...unknownFieldsOf(estimate),
  }
}

/** Always in the same order: stored documents are compared as texts. */
export const unknownFieldsOf = (estimate: object): Fields => unknownIn(estimate, KNOWN)

function unknownIn(owner: object, known: object): Fields {
  const unknown = Object.entries(owner).filter(([name]) => !Object.hasOwn(known, name))
  return Object.fromEntries(unknown.sort(([a], [b]) => (a < b ? -1 : 1)))
}

/**
 * What only newer apps know can't be edited here. So it is taken from the version that a document is saved over, also
 * where all else of that room or line is the document's own.
 */
export function followUnknownFields(document: object, version: object) {
  const [own, newer] = [document as Fields, version as Fields]
  follow(own, newer, KNOWN)
  follow(own.customer, newer.customer, OF_A_CUSTOMER)
  followList(own.commonItems, newer.commonItems, OF_A_LINE)
  followList(own.rooms, newer.rooms, OF_A_ROOM)
}

function followList(own: unknown, newer: unknown, known: object) {
  const found = new Map(listOf(newer).map((entry) => [fieldsOf(entry).id, entry]))
  for (const entry of listOf(own)) {
    const { id, items } = fieldsOf(entry)
    const there = id === undefined ? undefined : found.get(id)
    follow(entry, there, known)
    if (items) followList(items, fieldsOf(there).items, OF_A_LINE)
  }
}

function follow(own: unknown, newer: unknown, known: object) {
  if (!isPlainRecord(own) || !isPlainRecord(newer)) return
  const [former, present] = [unknownIn(own, known), unknownIn(newer, known)]
  if (JSON.stringify(former) === JSON.stringify(present)) return
  for (const name of Object.keys(former)) delete own[name]
  Object.assign(own, structuredClone(present))
}
