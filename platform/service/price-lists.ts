// The price list of a company, what an employee changed in it for themselves, and the limits of both.

import { validEstimateCurrency } from '../../src/core/estimate-calculation/index.ts'
import { PRICE_LIST_LIMITS, QUANTITY_SOURCE_NAMES } from '../../src/core/price-list.ts'
import {
  type Checked,
  type Fields,
  isPlainRecord,
  isRecordList,
} from '../../src/core/unknown-values.ts'
import type {
  CeilingSolution,
  PriceCatalog,
  PriceCatalogItem,
} from '../../src/data/data-source/contract.ts'
import { isOverloaded, textIn } from './http.ts'
import type { Account, CompanyModule, PersonalPrices, StoredPrices } from './state.ts'

export const BAD_CATALOG = 'Неверный формат каталога.'

const TEXT = {
  badCurrency: 'Неизвестная валюта каталога.',
  tooManyWorks: `В разделе допускается до ${PRICE_LIST_LIMITS.works} работ.`,
  solutionsCount: `В каталоге должно быть от 1 до ${PRICE_LIST_LIMITS.solutions} потолочных решений.`,
  repeatedId: 'идентификатор повторяется. Новым строкам оставьте ID пустым.',
  noId: 'нет идентификатора.',
  badLabel: 'название должно быть от 1 до 60 символов.',
  badUnit: 'единица должна быть от 1 до 20 символов.',
  badSource: 'неизвестный способ подсчёта количества.',
  badPrice: 'цена должна быть от 0 до 10 000 000, не больше двух знаков после запятой.',
  badSolutionName: 'название решения должно быть от 1 до 80 символов.',
  overloaded: 'слишком много дополнительных данных.',
  badSolutionText: 'описание и инструкция решения — не больше 2000 символов.',
}

/**
 * Without a revision, since `readPrices` takes none from the payload; whoever stores the content
 * has to supply it.
 */
export type PriceContent = Omit<StoredPrices, 'revision'>

/** The company's works, with the employee's own price where they have one. */
export function catalogFor(module: CompanyModule, account: Account | undefined): PriceCatalog {
  const { catalog } = module.prices
  const own = account && personalPrices(module, account)
  // Without an account or own prices the stored catalogue itself is returned, not a copy, so a
  // caller must not change the result.
  if (!own?.prices.length) return catalog
  const prices = new Map(own.prices.map(({ id, unitPriceKopecks }) => [id, unitPriceKopecks]))
  const withOwnPrice = (item: PriceCatalogItem) => {
    const unitPriceKopecks = prices.get(item.id)
    // Compared with undefined and not by truthiness: 0 and null are prices an employee may have
    // set, and both must replace the company's. An own price whose work has left the catalogue
    // matches nothing and has no effect.
    return unitPriceKopecks === undefined ? item : { ...item, unitPriceKopecks }
  }
  return {
    roomItems: catalog.roomItems.map(withOwnPrice),
    commonItems: catalog.commonItems.map(withOwnPrice),
  }
}

/**
 * An employee without an entry gets an empty one at revision 0. It is made for this call and not
 * added to the module.
 */
export function personalPrices(module: CompanyModule, { id }: Account): PersonalPrices {
  return (
    module.personalPrices.find(({ accountId }) => accountId === id) ?? {
      accountId: id,
      revision: 0,
      prices: [],
    }
  )
}

/** Fields that this service does not know stay with their work. */
export function readPrices(payload: Fields, known: StoredPrices): Checked<PriceContent> {
  // The known solutions stand in only when the field is absent. A null is not replaced and goes on
  // to the list check below.
  const { currency, solutions = known.solutions } = payload
  if (!validEstimateCurrency(currency)) return { error: TEXT.badCurrency }
  const works = sentWorks(payload)
  if (!works || !isRecordList(solutions)) return { error: BAD_CATALOG }
  const { roomItems, commonItems } = works
  const error =
    // Both lists together: an employee's own price knows its work by the id alone.
    firstError([...roomItems, ...commonItems], workError) ??
    firstError(solutions, solutionError) ??
    listsError(roomItems, commonItems, solutions)
  // Works share one set of used ids and solutions get another, so a work and a solution may have
  // the same id, but a room work and a common work may not. The first error found is the only one
  // reported.
  if (error) return { error }
  return {
    value: {
      currency,
      catalog: { roomItems, commonItems } as unknown as PriceCatalog, // checked field by field above
      solutions: solutions as unknown as CeilingSolution[],
    },
  }
}

/** Null: not a catalogue. */
export function sentWorks({ catalog }: Fields) {
  // Anything but a plain record counts as one without lists, so it ends as null instead of
  // throwing.
  const { roomItems, commonItems } = isPlainRecord(catalog) ? catalog : {}
  return isRecordList(roomItems) && isRecordList(commonItems) ? { roomItems, commonItems } : null
}

function listsError(
  roomItems: readonly object[],
  commonItems: readonly object[],
  solutions: readonly object[],
): string | null {
  // The limit holds for each list on its own, not for their sum. Lists without works pass, whereas
  // at least one solution is required.
  if (roomItems.length > PRICE_LIST_LIMITS.works || commonItems.length > PRICE_LIST_LIMITS.works)
    return TEXT.tooManyWorks
  return solutions.length < 1 || solutions.length > PRICE_LIST_LIMITS.solutions
    ? TEXT.solutionsCount
    : null
}

/**
 * Adds the work's id to `usedIds` when it passes, so pass the same set for all works that must
 * differ from each other.
 */
export function workError(work: Fields, usedIds: Set<unknown>): string | null {
  const { quantitySource, unitPriceKopecks } = work
  if (!isTextWithin(work.label, PRICE_LIST_LIMITS.label)) return TEXT.badLabel
  if (!isTextWithin(work.unit, PRICE_LIST_LIMITS.unit)) return TEXT.badUnit
  // With undefined in the list a work may leave its source out, but null is refused.
  const sources: unknown[] = [undefined, ...Object.keys(QUANTITY_SOURCE_NAMES)]
  if (!sources.includes(quantitySource)) return TEXT.badSource
  return isPrice(unitPriceKopecks) ? entryError(work, usedIds) : TEXT.badPrice
}

export function solutionError(solution: Fields, usedIds: Set<unknown>): string | null {
  if (!isTextWithin(solution.name, PRICE_LIST_LIMITS.solutionName)) return TEXT.badSolutionName
  // The instruction may be missing, the description may not, though it may be empty.
  const { description, aiInstruction = '' } = solution
  return [description, aiInstruction].every(
    (text) => typeof text === 'string' && text.length <= PRICE_LIST_LIMITS.solutionText,
  )
    ? entryError(solution, usedIds)
    : TEXT.badSolutionText
}

/**
 * Whole kopecks, or null for no price: 21000 passes, while 210.5, "21000" and a missing price do
 * not.
 */
export function isPrice(value: unknown): value is number | null {
  return (
    value === null ||
    (Number.isInteger(value) &&
      Number(value) >= 0 &&
      Number(value) <= PRICE_LIST_LIMITS.priceKopecks)
  )
}

function firstError(
  entries: readonly Fields[],
  errorOf: (entry: Fields, usedIds: Set<unknown>) => string | null,
): string | null {
  const usedIds = new Set<unknown>()
  for (const entry of entries) {
    const error = errorOf(entry, usedIds)
    // Works are named by their label and solutions by their name, so the reader can find the
    // faulty row.
    if (error) return `«${textIn(entry, 'label') || textIn(entry, 'name')}»: ${error}`
  }
  return null
}

function entryError(entry: Fields, usedIds: Set<unknown>): string | null {
  const { id } = entry
  if (!isTextWithin(id, 80)) return TEXT.noId
  if (isOverloaded(entry)) return TEXT.overloaded
  if (usedIds.has(id)) return TEXT.repeatedId
  // Remembered only after all other checks; of two entries with one id, the second is refused.
  usedIds.add(id)
  return null
}

/**
 * Blank text is refused, but the length is that of the untrimmed value, so outer spaces count
 * towards the limit.
 */
function isTextWithin(value: unknown, limit: number): boolean {
  return typeof value === 'string' && value.trim() !== '' && value.length <= limit
}
