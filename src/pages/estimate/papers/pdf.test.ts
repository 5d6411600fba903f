/*
 * Checks how the PDF's file name is built and cut, and which lines survive into the printed total.
 */
import { expect, test } from 'vitest'
import { draftOf, estimateWith, lineWith, roomWith } from '../../../core/estimate-model/sample.ts'
import { computeLocalSummary } from '../rooms/summary.ts'
import { pdfFileName } from './pdf.ts'
import { withoutBlankLines } from './pdf-document.ts'

test('the file is named after the customer, and a long name still fits a file system', () => {
  expect(pdfFileName('Иванов, ул. Ленина 1', 'e-1')).toBe('smeta-Иванов-ул-Ленина-1-e-1.pdf')
  expect(pdfFileName('', 'e-1')).toBe('smeta-bez-nazvaniya-e-1.pdf')
  // Each Ж takes two bytes and the rest of the name 24, so 176 of the 200 bytes remain, enough for
  // 88 letters.
  const long = pdfFileName('Ж'.repeat(150), 'estimate-0b7e')
  expect(new TextEncoder().encode(long).length).toBeLessThanOrEqual(200)
  expect(long).toMatch(/^smeta-Ж{80,}-estimate-0b7e\.pdf$/)
})

test('a priced line without a name counts in the total of the PDF, one that nobody filled does not', () => {
  const items = [lineWith({ unitPriceKopecks: 100_000 })]
  const draft = draftOf(estimateWith({ rooms: [roomWith({ items })], commonItems: items }))
  const nameless = [100_000, null].map((unitPriceKopecks) => ({ label: ' ', unitPriceKopecks }))
  // Both lists gain two nameless copies of their line, one priced and one without a price.
  for (const lines of [draft.commonItems, ...draft.rooms.map((room) => room.items)])
    lines.push(...lines.flatMap((line) => nameless.map((change) => ({ ...line, ...change }))))
  const { totalKopecks, missingPriceCount } = computeLocalSummary(withoutBlankLines(draft))
  // Two lists with two priced lines each give 4 × 100 000; the unpriced copies are gone, so no
  // price is missing.
  expect([totalKopecks, missingPriceCount]).toEqual([400_000, 0])
})
