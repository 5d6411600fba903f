// Which fields of a stored estimate are its document. A colleague's newer app may have written some that
// this one does not know: they belong to the document too, and go back as they came.

import { USUAL_CURRENCY } from '../core/estimate-calculation/index.ts'
import type { EstimateDraft } from '../core/estimate-model/types.ts'
import type { Fields } from '../core/unknown-values.ts'
import type { StoredEstimate } from './data-source/contract.ts'

const OF_THE_DOCUMENT: Record<keyof EstimateDraft, true> = {
  currency: true,
  customer: true,
  rooms: true,
  commonItems: true,
  discount: true,
  advanceKopecks: true,
  notes: true,
}

/** What its keeper adds to a document and never takes back. */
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

const KNOWN = new Set(Object.keys({ ...OF_THE_DOCUMENT, ...OF_THE_KEEPER }))

/** What the editor gets of a stored estimate: nothing that its keeper has added. */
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
export function unknownFieldsOf(estimate: object): Fields {
  const unknown = Object.entries(estimate).filter(([name]) => !KNOWN.has(name))
  return Object.fromEntries(unknown.sort(([a], [b]) => (a < b ? -1 : 1)))
}
