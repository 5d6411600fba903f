// The price record as the service answers it. The screen changes it in place, so fields that it does
// not show travel back unchanged.

import type {
  CeilingSolution,
  PriceCatalog,
  PriceCatalogItem,
} from '../../data/data-source/contract.ts'
import { readPriceCatalog } from '../../data/price-catalog.ts'
import { isSame, type SentRecord } from '../company-save.ts'

const NOT_WHOLE = 'Сервер прислал цены не полностью.'

export interface CompanyPrices {
  revision: number
  personalRevision: number
  /** An employee's own prices; otherwise the owner edits the company's. */
  personal: boolean
  currency?: string
  catalog: PriceCatalog
  solutions?: CeilingSolution[]
}

/** `sent`: what the service has been told, and need not repeat. */
export function readPrices(answer: CompanyPrices, sent?: CompanyPrices): CompanyPrices {
  const prices = { ...sent, ...answer }
  // An answer without a price list, shown as an empty one, would delete the company's prices with the next save.
  if (!prices.catalog) throw new Error(NOT_WHOLE)
  return { ...prices, catalog: readPriceCatalog(prices.catalog) }
}

export type Section = keyof PriceCatalog
export const SECTIONS: Section[] = ['roomItems', 'commonItems']

export const newWork = (section: Section): PriceCatalogItem => ({
  id: crypto.randomUUID(),
  label: 'Новая работа',
  unit: 'шт.',
  ...(section === 'roomItems' && { quantitySource: 'manual' }),
  unitPriceKopecks: null,
})

export const newSolution = (): CeilingSolution => ({
  id: `s-${crypto.randomUUID().slice(0, 24)}`,
  name: 'Новое решение',
  description: '',
  aiInstruction: '',
})

/** Makes new entries, since what was typed in place of a price belongs to the old ones. */
export function dropAllPrices({ catalog }: CompanyPrices) {
  for (const section of SECTIONS)
    catalog[section] = catalog[section].map((work) => ({ ...work, unitPriceKopecks: null }))
}

/** What a save sends: the revisions go back just as they came. */
export const bodyOf = ({
  revision,
  personalRevision,
  catalog,
  currency,
  personal,
  solutions,
}: CompanyPrices) => ({
  revision,
  personalRevision,
  catalog,
  currency,
  ...(!personal && { solutions }),
})

type PriceBody = ReturnType<typeof bodyOf>

/** A DELETE brings the company's prices, which nobody knows here: only the revision tells that it was done. */
export function isStoredAsSent(stored: CompanyPrices, { method, body }: SentRecord<PriceBody>) {
  if (method === 'DELETE') return stored.personalRevision === body.personalRevision + 1
  const contentOf = ({ catalog, currency, solutions }: Partial<CompanyPrices>) => [
    catalog,
    currency,
    solutions,
  ]
  return isSame(contentOf(stored), contentOf(body))
}

export const overRevisionsOf = (
  { revision, personalRevision }: CompanyPrices,
  body: PriceBody,
): PriceBody => ({ ...body, revision, personalRevision })
