// The estimate document as the phone stores it, and what the pages are given of it. A stored document
// may be damaged: then it says so and is never changed.

import * as estimateCalculation from '../../core/estimate-calculation/index.ts'
import { computeEstimateSummary } from '../../core/estimate-model/index.ts'
import type { EstimateDraft, EstimateSummary } from '../../core/estimate-model/types.ts'
import { type Fields, isPlainRecord, isRecordList, listOf } from '../../core/unknown-values.ts'
import type { EstimateListRow, ListedRoom, StoredEstimate } from '../data-source/contract.ts'
import { SYNC_STATE_LABELS } from '../sync/outbox.ts'
import type { EstimateRow, LocalPhoto, LocalVoiceNote } from './types.ts'
import { messageOf } from './values.ts'

const TEXT = {
  badCurrency: 'Неверная валюта сметы.',
  badCommonItems: 'Список общих работ повреждён.',
  badRooms: 'Список помещений повреждён.',
  badRoomItems: (room: string) => `Список работ помещения «${room}» повреждён.`,
  noDocument: 'данные сметы повреждены.',
  noTotal: (reason: string) => `Не удалось посчитать итог сметы: ${reason}`,
  unreadable: (reason: string) => `Не удалось прочитать смету: ${reason}`,
}

/** A room's files, which the store keeps beside the document. */
export interface RoomAttachments {
  localPhotos: LocalPhoto[]
  localVoiceNotes: LocalVoiceNote[]
}

/** The draft as typed, without what lies in the columns and files beside it. */
export function storedDocumentText(draft: EstimateDraft): string {
  const { customer, rooms, commonItems, discount, advanceKopecks, notes } = draft
  const currency = draft.currency || 'RUB'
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
  })
}

function parseStoredDocument(docJson: string): Fields {
  const document: unknown = JSON.parse(docJson)
  if (!isPlainRecord(document)) throw new Error(TEXT.noDocument)
  return document
}

/** What makes a document unfit to be opened, or null. */
export function storedDocumentProblem({ currency, commonItems, rooms }: Fields): string | null {
  if (!estimateCalculation.validEstimateCurrency(currency ?? 'RUB')) return TEXT.badCurrency
  if (commonItems !== undefined && !isRecordList(commonItems)) return TEXT.badCommonItems
  if (!Array.isArray(rooms)) return TEXT.badRooms
  for (const room of rooms) {
    if (!isPlainRecord(room)) return TEXT.badRooms
    const { id, name, items } = room
    if (items !== undefined && !isRecordList(items))
      return TEXT.badRoomItems(String(name || id || '?'))
  }
  return null
}

/** Documents of earlier versions may lack a list that is empty. */
export function storedEstimateSummary(document: Fields): EstimateSummary {
  const rooms = (document.rooms as Fields[]).map((room) => ({
    ...room,
    items: room.items ?? [],
    measurement: room.measurement ?? {},
  }))
  const complete = { ...document, rooms, commonItems: document.commonItems ?? [] }
  return computeEstimateSummary(complete as unknown as EstimateDraft, estimateCalculation)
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
  attachments: ReadonlyMap<string, RoomAttachments>,
  sync: boolean,
): StoredEstimate {
  const document = parseStoredDocument(row.doc_json)
  const number = document.number ?? row.server_number
  return {
    id: row.id,
    moduleKey: row.module_key,
    revision: row.local_revision,
    ...syncFields(row, sync),
    currency: document.currency ?? 'RUB',
    customer: document.customer,
    ...(number !== null && { number }),
    ...summaryOrWarning(document),
    rooms: recordsOf(document.rooms).map((room) => ({
      ...room,
      items: room.items ?? [],
      ...(attachments.get(String(room.id)) ?? { localPhotos: [], localVoiceNotes: [] }),
    })),
    commonItems: document.commonItems ?? [],
    discount: document.discount,
    advanceKopecks: document.advanceKopecks,
    notes: document.notes,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  } as unknown as StoredEstimate
}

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

export function toListedDocument(
  row: Pick<EstimateRow, 'doc_json' | 'customer_name'>,
): ListedDocument {
  const customer = { name: row.customer_name }
  try {
    const document = parseStoredDocument(row.doc_json)
    const problem = storedDocumentProblem(document)
    return {
      currency: String(document.currency ?? 'RUB'),
      customer: isPlainRecord(document.customer) ? document.customer : customer,
      ...(Number.isInteger(document.number) && { number: document.number as number }),
      rooms: recordsOf(document.rooms).map(listedRoom),
      ...(problem ? { damaged: true, readError: problem } : listedTotal(document)),
    }
  } catch (error) {
    return { customer, damaged: true, readError: TEXT.unreadable(messageOf(error)) }
  }
}

function listedRoom(room: Fields): ListedRoom {
  const sketch = isPlainRecord(room.contourSketch) && { points: room.contourSketch.points }
  const { vertices = [], calculated } = (room.measurement ?? {}) as Fields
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
  return sync ? { syncState: sync_state, syncLabel: SYNC_STATE_LABELS[sync_state] } : {}
}

function recordsOf(value: unknown): Fields[] {
  return listOf(value).filter(isPlainRecord)
}
