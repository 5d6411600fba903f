// Takes an estimate out of an answer of the service. What is missing would count as empty, and the next edit would
// take it away from everybody: so only what the estimate's own summary knows to be empty may be left out.

import {
  type Fields,
  fieldsOf,
  isNumber,
  isPlainRecord,
  isRecordList,
  listOf,
} from '../core/unknown-values.ts'
import { storedDocumentProblem } from './phone-store/document-problem.ts'

export const NOT_WHOLE = 'Сервер прислал смету не полностью.'

/**
 * Asked by phone and browser before an answer of the service takes the place of what they have. Null: it has not
 * arrived whole, or is another estimate. `asked`: what the question has told, so that the answer need not repeat it.
 */
export function receivedEstimate(answer: unknown, asked: Fields = {}): Fields | null {
  if (!isPlainRecord(answer)) return null
  const rooms = Array.isArray(answer.rooms) && { rooms: answer.rooms.map(withoutNullCutouts) }
  const told: Fields = { id: asked.id, ...answer, ...rooms }
  if (asked.id !== undefined && asked.id !== told.id) return null
  // The summary goes before what was sent: a service keeps no blank lines, and may tell of a newer version.
  const estimate = { ...asked, ...(isWhole(told) ? told : withEmptyParts(told)) }
  return isWhole(estimate) ? estimate : null
}

// ---- What may be left out ----

/** A service may write a null where a room has no list of cut-outs; each plan expects a list or nothing. */
function withoutNullCutouts(room: unknown): unknown {
  const { cutouts, ...measurement } = fieldsOf(fieldsOf(room).measurement)
  return cutouts === null ? { ...fieldsOf(room), measurement } : room
}

/** Whatever the summary counts has to be there: each room, each line, the discount and the advance. */
function withEmptyParts(received: Fields): Fields {
  const estimate = structuredClone(received)
  const summary = fieldsOf(estimate.summary)
  const { subtotalKopecks, missingPriceCount, discountKopecks, discountError } = summary
  estimate.rooms ??= []
  const rooms = listOf(estimate.rooms).map(fieldsOf)
  const lists = [...rooms.map(({ items }) => items), estimate.commonItems]
  const lines = lists.flatMap((items) => listOf(items).map(fieldsOf))
  const results = listOf(summary.lineResults).map(fieldsOf)
  const isWorthless = !subtotalKopecks && !missingPriceCount
  const hasAll =
    isNumber(subtotalKopecks) &&
    listOf(summary.roomResults).length === rooms.length &&
    results.length === lines.length &&
    (lines.length > 0 || isWorthless)
  if (!hasAll) return received

  for (const room of rooms) room.items ??= []
  estimate.commonItems ??= []
  if (!discountKopecks && !discountError) estimate.discount ??= null
  if (!summary.advanceKopecks) estimate.advanceKopecks ??= 0
  const unpriced = new Set(results.flatMap(({ id, priceMissing }) => (priceMissing ? [id] : [])))
  for (const line of lines) if (unpriced.has(line.id)) line.unitPriceKopecks ??= null
  return estimate
}

// ---- Whether it is whole ----

/** Each corner and each line must be there with all that the plan and the price need. */
function isWhole(estimate: Fields): boolean {
  const { id, revision, customer, rooms, commonItems, discount, advanceKopecks } = estimate
  return (
    isName(id) &&
    Number.isInteger(revision) &&
    typeof fieldsOf(customer ?? { name: '' }).name === 'string' &&
    areWholeLines(commonItems) &&
    (discount === null || isPlainRecord(discount)) &&
    Number.isInteger(advanceKopecks) &&
    storedDocumentProblem(estimate) === null &&
    listOf(rooms).map(fieldsOf).every(isWholeRoom)
  )
}

/** A room without a name would be refused by the service at the next save. */
function isWholeRoom(room: Fields): boolean {
  const { id, name, measurement, items, photos = [], visualization } = room
  const { mode, vertices } = fieldsOf(measurement)
  return (
    isRecordList(photos) &&
    isRecordList(fieldsOf(visualization).generations ?? []) &&
    isName(id) &&
    typeof name === 'string' &&
    isName(mode) &&
    isRecordList(vertices) &&
    vertices.every(({ xMm, yMm }) => isNumber(xMm) && isNumber(yMm)) &&
    areWholeLines(items)
  )
}

const areWholeLines = (lines: unknown) => Array.isArray(lines) && lines.every(isWholeLine)

/** The service takes no line without a name, so it has none to give. */
function isWholeLine(line: unknown): boolean {
  const { id, label, unit, quantity, quantitySource, unitPriceKopecks } = fieldsOf(line)
  const hasPrice = unitPriceKopecks === null || isNumber(unitPriceKopecks)
  return [id, label, unit, quantitySource].every(isName) && isNumber(quantity) && hasPrice
}

const isName = (value: unknown) => typeof value === 'string' && value !== ''
