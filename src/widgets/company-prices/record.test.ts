/*
 * Checks how readPrices completes an answer: missing common works become an empty list and a
 * missing price becomes null, while an answer with no catalogue throws.
 */
import { expect, test } from 'vitest'
import { type CompanyPrices, readPrices } from './record.ts'

const revisions = { revision: 3, personalRevision: 0, personal: false }

test('a price list without common works or prices is one, an answer without a price list is none', () => {
  const catalog = { roomItems: [{ id: 'canvas', label: 'Полотно', unit: 'м²' }] }
  // The cast is needed because this catalogue lacks commonItems.
  const answer = { ...revisions, catalog } as unknown as CompanyPrices
  const roomItems = [{ ...catalog.roomItems[0], unitPriceKopecks: null }]
  expect(readPrices(answer).catalog).toEqual({ roomItems, commonItems: [] })
  expect(() => readPrices(revisions as CompanyPrices)).toThrow('Сервер прислал цены не полностью.')
})
