// Whether an estimate arrived whole. What is missing would count as empty, and the next edit would take
// it away from everybody.

import { type Fields, isPlainRecord } from '../core/unknown-values.ts'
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
    (rooms as Fields[]).every(({ items }) => Array.isArray(items))
  )
}
