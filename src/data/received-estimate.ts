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

/** Asked by phone and browser before an answer of the service takes the place of what they have. */
export function isWholeEstimate(estimate: unknown): estimate is Fields {
  if (!isPlainRecord(estimate)) return false
  const { id, revision, rooms, commonItems, discount, advanceKopecks } = estimate
  return (
    typeof id === 'string' &&
    id !== '' &&
    Number.isInteger(revision) &&
    Array.isArray(commonItems) &&
    (discount === null || isPlainRecord(discount)) &&
    Number.isInteger(advanceKopecks) &&
    storedDocumentProblem(estimate) === null &&
    (rooms as Fields[]).every(isWholeRoom)
  )
}

/**
 * The phone completes what earlier versions left out of a room. A browser draws an estimate as it came, so
 * each corner and each line must be there with all that the plan and the price need.
 */
export const isDrawableEstimate = (estimate: unknown): estimate is Fields =>
  isWholeEstimate(estimate) &&
  typeof fieldsOf(estimate.customer ?? { name: '' }).name === 'string' &&
  isRecordList(estimate.rooms) &&
  estimate.rooms.every(isDrawableRoom) &&
  listOf(estimate.commonItems).every(isWholeLine)

function isDrawableRoom(room: Fields): boolean {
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
    listOf(items).every(isWholeLine)
  )
}

/** The service takes no line without a name, so it has none to give. */
function isWholeLine(line: unknown): boolean {
  const { id, label, unit, quantity, quantitySource, unitPriceKopecks } = fieldsOf(line)
  const hasPrice = unitPriceKopecks === null || isNumber(unitPriceKopecks)
  return [id, label, unit, quantitySource].every(isName) && isNumber(quantity) && hasPrice
}

const isName = (value: unknown) => typeof value === 'string' && value !== ''

/** A room without a name would be refused by the service at the next save. */
const isWholeRoom = ({ id, name, items }: Fields): boolean =>
  typeof id === 'string' && typeof name === 'string' && Array.isArray(items)
