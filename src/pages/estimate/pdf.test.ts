/*
 * Pins down the file name made from a customer name and an estimate id.
 */
import { expect, test } from 'vitest'
import { pdfFileName } from './pdf.ts'

test('the file is named after the customer, and a long name still fits a file system', () => {
  expect(pdfFileName('Иванов, ул. Ленина 1', 'e-1')).toBe('smeta-Иванов-ул-Ленина-1-e-1.pdf')
  expect(pdfFileName('', 'e-1')).toBe('smeta-bez-nazvaniya-e-1.pdf')
  const long = pdfFileName('Ж'.repeat(150), 'estimate-0b7e')
  // Counted in UTF-8 bytes: Ж takes two, so 150 of them would fill 300.
  expect(new TextEncoder().encode(long).length).toBeLessThanOrEqual(200)
  expect(long).toMatch(/^smeta-Ж{80,}-estimate-0b7e\.pdf$/)
})
