// The company's price list as the service sends it.

import { type Fields, fieldsOf, listOf } from '../core/unknown-values.ts'
import type { PriceCatalog } from './data-source/contract.ts'

/** The service may leave out a list without works, and a price that nobody knows. */
export function readPriceCatalog(received: unknown): PriceCatalog {
  const catalog = fieldsOf(received)
  const worksOf = (works: unknown) =>
    listOf(works).map((work) => ({ unitPriceKopecks: null, ...fieldsOf(work) }))
  const { roomItems, commonItems } = catalog
  const lists: Fields = { roomItems: worksOf(roomItems), commonItems: worksOf(commonItems) }
  return { ...catalog, ...lists } as unknown as PriceCatalog
}
