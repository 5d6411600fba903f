// The price list of a company and what an employee changed in it for themselves.

import type { PriceCatalog, PriceCatalogItem } from '../../src/data/data-source/contract.ts'
import type { Account, CompanyModule, PersonalPrices } from './state.ts'

/** The company's works, with the employee's own price where they have one. */
export function catalogFor(module: CompanyModule, account: Account | undefined): PriceCatalog {
  const { catalog } = module.prices
  const own = account && personalPrices(module, account)
  if (!own?.prices.length) return catalog
  const prices = new Map(own.prices.map(({ id, unitPriceKopecks }) => [id, unitPriceKopecks]))
  const withOwnPrice = (item: PriceCatalogItem) => {
    const unitPriceKopecks = prices.get(item.id)
    return unitPriceKopecks === undefined ? item : { ...item, unitPriceKopecks }
  }
  return {
    roomItems: catalog.roomItems.map(withOwnPrice),
    commonItems: catalog.commonItems.map(withOwnPrice),
  }
}

export function personalPrices(module: CompanyModule, { id }: Account): PersonalPrices {
  return (
    module.personalPrices.find(({ accountId }) => accountId === id) ?? {
      accountId: id,
      revision: 0,
      prices: [],
    }
  )
}
