// Whether an estimate arrived whole. What is missing would count as empty, and the next edit would take
// it away from everybody.

import {
  type Fields,
  fieldsOf,
  isNumber,
  isPlainRecord,
  isRecordList,
  listOf,
} from '../core/unknown-values.ts'
import { storedDocumentProblem } from './phone-store/document-problem.ts'

/**
 * Asked by phone and browser before an answer of the service takes the place of what they have: each corner and
 * each line must be there with all that the plan and the price need.
 */
export function isWholeEstimate(estimate: unknown): estimate is Fields {
  if (!isPlainRecord(estimate)) return false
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
  const { id, name, measurement, items, photos = [], visualization = { generations: [] } } = room
  const { mode, vertices } = fieldsOf(measurement)
  return (
    isRecordList(photos) &&
    isRecordList(fieldsOf(visualization).generations) &&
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
