// The estimate document as the phone stores it, and what the pages are given of it. A stored document
// may be damaged: then it says so and is never changed.

import * as estimateCalculation from '../../core/estimate-calculation/index.ts'
import { computeEstimateSummary } from '../../core/estimate-model/index.ts'
import type { EstimateDraft, EstimateSummary } from '../../core/estimate-model/types.ts'
import { type Fields, fieldsOf, isPlainRecord } from '../../core/unknown-values.ts'
import type {
  EstimateListRow,
  ListedRoom,
  RoomAttachments,
  StoredEstimate,
} from '../data-source/contract.ts'
import { unknownFieldsOf } from '../document-fields.ts'
import { messageOf } from '../failure-message.ts'
import { SYNC_STATE_LABELS } from '../sync/outbox/index.ts'
import { storedDocumentProblem } from './document-problem.ts'
import { completeDocument } from './earlier-documents.ts'
import type { EstimateRow } from './types.ts'

const TEXT = {
  noDocument: 'данные сметы повреждены.',
  noTotal: (reason: string) => `Не удалось посчитать итог сметы: ${reason}`,
  unreadable: (reason: string) => `Не удалось прочитать смету: ${reason}`,
}

/** A room's files, which the store keeps beside the document. */
export type RoomFiles = Pick<RoomAttachments, 'localPhotos' | 'localVoiceNotes'>

/** The draft as typed, without what lies in the columns and files beside it. */
export function storedDocumentText(draft: EstimateDraft): string {
  // The known fields are picked by name. JSON.stringify leaves out keys that are undefined, which
  // is how the photos and voice notes of each room stay out of the text. The fields from
  // unknownFieldsOf are carried along, so that saving does not lose them.
  const { customer, rooms, commonItems, discount, advanceKopecks, notes } = draft
  // An empty currency is replaced here too, whereas completeDocument replaces only null and
  // undefined.
  const currency = draft.currency || estimateCalculation.USUAL_CURRENCY
  return JSON.stringify({
    currency,
    customer,
    rooms: rooms.map((room) => ({
      ...room,
      localPhotos: undefined,
      localVoiceNotes: undefined,
    })),
    commonItems,
    discount,
    advanceKopecks,
    notes,
    ...unknownFieldsOf(draft),
  })
}

/**
 * Text that is valid JSON but no record, such as 5 or null, is refused as well, so callers can
 * read fields without checking again.
 */
function parseStoredDocument(docJson: string): Fields {
  const document: unknown = JSON.parse(docJson)
  if (!isPlainRecord(document)) throw new Error(TEXT.noDocument)
  return document
}

/**
 * The document is completed first, so that lists missing from earlier documents count as empty.
 * The calculation may still throw; both callers in this module catch that.
 */
export function storedEstimateSummary(document: Fields): EstimateSummary {
  const complete = completeDocument(document) as unknown as EstimateDraft
  return computeEstimateSummary(complete, estimateCalculation)
}

type EstimateFacts = Pick<
  EstimateRow,
  | 'id'
  | 'module_key'
  | 'local_revision'
  | 'doc_json'
  | 'created_at'
  | 'updated_at'
  | 'sync_state'
  | 'server_number'
>

/** Throws only when the document's text does not parse. */
export function toStoredEstimate(
  row: EstimateFacts,
  attachments: ReadonlyMap<string, RoomFiles>,
  sync: boolean,
): StoredEstimate {
  // The unknown fields are spread first in the result, so a field of the same name inside the
  // document can't replace the id, revision or dates from the row.
  const document = parseStoredDocument(row.doc_json)
  const { currency, customer, rooms, commonItems, discount, advanceKopecks, notes } =
    completeDocument(document)
  // The document's own number wins over the column. When both are missing the key is left out
  // altogether.
  const number = document.number ?? row.server_number
  return {
    ...unknownFieldsOf(document),
    id: row.id,
    moduleKey: row.module_key,
    revision: row.local_revision,
    ...syncFields(row, sync),
    currency,
    customer,
    ...(number !== null && { number }),
    ...summaryOrWarning(document),
    rooms: (rooms as Fields[]).map((room) => ({
      ...room,
      ...(attachments.get(String(room.id)) ?? { localPhotos: [], localVoiceNotes: [] }),
    })),
    commonItems,
    discount,
    advanceKopecks,
    notes,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  } as unknown as StoredEstimate
}

/**
 * Yields either a summary or a warning, never both. The check gets the document as stored:
 * completeDocument drops rooms that are not records, so a total of the completed document could
 * come out too low without anyone noticing.
 */
function summaryOrWarning(document: Fields): Pick<StoredEstimate, 'summary' | 'summaryWarning'> {
  const problem = storedDocumentProblem(document)
  if (problem) return { summaryWarning: problem }
  try {
    return { summary: storedEstimateSummary(document) }
  } catch (error) {
    return { summaryWarning: TEXT.noTotal(messageOf(error)) }
  }
}

/** The part of a list entry that only the document decides. */
export type ListedDocument = Pick<
  EstimateListRow,
  'currency' | 'customer' | 'number' | 'rooms' | 'damaged' | 'readError' | 'summary'
>

/** Of a damaged document only what every page can show: whose it is, and what ails it. */
export function toListedDocument(
  row: Pick<EstimateRow, 'doc_json' | 'customer_name'>,
): ListedDocument {
  // The name comes from its own column, so the list can say whose estimate it is even when the
  // document's text does not parse.
  const name = row.customer_name
  try {
    const document = parseStoredDocument(row.doc_json)
    // A number that is no integer, such as the text '12', gives false here, and spreading false
    // adds no key.
    const number = Number.isInteger(document.number) && { number: document.number as number }
    const problem = storedDocumentProblem(document)
    if (problem) {
      // The name from the column is put last and so replaces the one in the damaged document.
      const customer = { ...textsIn(document.customer), name }
      return { customer, ...number, damaged: true, readError: problem }
    }
    const { currency, customer, rooms } = completeDocument(document)
    return {
      currency: String(currency),
      customer: isPlainRecord(document.customer) ? (customer as Fields) : { name },
      ...number,
      rooms: (rooms as Fields[]).map(listedRoom),
      ...listedTotal(document),
    }
  } catch (error) {
    // Reached when the text does not parse or completing it throws, so one bad row does not break
    // the whole list.
    return { customer: { name }, damaged: true, readError: TEXT.unreadable(messageOf(error)) }
  }
}

/**
 * Keeps only the values that a page can print: { phone: 5, address: 'A' } becomes { address: 'A'
 * }. A page would otherwise meet a number where it expects a text.
 */
function textsIn(customer: unknown): Fields {
  const fields = Object.entries(fieldsOf(customer))
  return Object.fromEntries(fields.filter(([, value]) => typeof value === 'string'))
}

/**
 * Expects a room that went through completeDocument. That gives a room without vertices a fresh
 * measurement, so reading vertices and calculated here does not fail on a missing record.
 */
function listedRoom(room: Fields): ListedRoom {
  const sketch = isPlainRecord(room.contourSketch) && { points: room.contourSketch.points }
  const { vertices, calculated } = room.measurement as Fields
  return {
    id: room.id,
    name: room.name,
    dimensionsConfirmed: room.dimensionsConfirmed,
    activeMeasurementSource: room.activeMeasurementSource,
    ...(sketch && { contourSketch: sketch }),
    measurement: { vertices, calculated },
  } as ListedRoom
}

/** The list does without a total that cannot be computed; opening the estimate names the reason. */
function listedTotal(document: Fields): Pick<EstimateListRow, 'summary'> {
  // The whole summary is computed, but only the total is handed on.
  try {
    return { summary: { totalKopecks: storedEstimateSummary(document).totalKopecks } }
  } catch {
    return {}
  }
}

export function syncFields(
  { sync_state }: Pick<EstimateRow, 'sync_state'>,
  sync: boolean,
): Pick<StoredEstimate, 'syncState' | 'syncLabel'> {
  // A store without an account has no sync state to show, so both keys are left out.
  return sync ? { syncState: sync_state, syncLabel: SYNC_STATE_LABELS[sync_state] } : {}
}
