// The price list of a company, what an employee changed in it for themselves, and the limits of both.

import { validEstimateCurrency } from '../../src/core/estimate-calculation/index.ts'
import type { Checked } from '../../src/core/unknown-values.ts'
import type {
  CeilingSolution,
  PriceCatalog,
  PriceCatalogItem,
} from '../../src/data/data-source/contract.ts'
import { type Fields, isFields, textIn } from './http.ts'
import type { Account, CompanyModule, PersonalPrices, StoredPrices } from './state.ts'

const MAX_WORKS = 60
const MAX_SOLUTIONS = 12
const MAX_PRICE_KOPECKS = 1_000_000_000

/** As the price list and its files call them. */
export const QUANTITY_SOURCES: Record<string, string> = {
  manual: 'Вручную',
  area: 'Площадь',
  perimeter: 'Периметр',
  'perimeter-ceil': 'Периметр вверх до метра',
  arcs: 'Длина дуг',
  corners: 'Углы',
  cutouts: 'Обход вырезов',
  'cutouts-count': 'Число вырезов',
}

export const BAD_CATALOG = 'Неверный формат каталога.'

const TEXT = {
  badCurrency: 'Неизвестная валюта каталога.',
  tooManyWorks: `В разделе допускается до ${MAX_WORKS} работ.`,
  solutionsCount: `В каталоге должно быть от 1 до ${MAX_SOLUTIONS} потолочных решений.`,
  repeatedId: 'идентификатор повторяется. Новым строкам оставьте ID пустым.',
  noId: 'нет идентификатора.',
  badLabel: 'название должно быть от 1 до 60 символов.',
  badUnit: 'единица должна быть от 1 до 20 символов.',
  badSource: 'неизвестный способ подсчёта количества.',
  badPrice: 'цена должна быть от 0 до 10 000 000, не больше двух знаков после запятой.',
  badSolutionName: 'название решения должно быть от 1 до 80 символов.',
  badSolutionText: 'описание и инструкция решения — не больше 2000 символов.',
}

export type PriceContent = Omit<StoredPrices, 'revision'>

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

/** Fields that this service does not know stay with their work. */
export function readPrices(payload: Fields, known: StoredPrices): Checked<PriceContent> {
  const { currency, solutions = known.solutions } = payload
  if (!validEstimateCurrency(currency)) return { error: TEXT.badCurrency }
  const works = sentWorks(payload)
  if (!works || !isListOfFields(solutions)) return { error: BAD_CATALOG }
  const { roomItems, commonItems } = works
  const error =
    // Together: an employee's own price knows its work by the id alone.
    firstError([...roomItems, ...commonItems], workError) ??
    firstError(solutions, solutionError) ??
    listsError(roomItems, commonItems, solutions)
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
  const { roomItems, commonItems } = isFields(catalog) ? catalog : {}
  return isListOfFields(roomItems) && isListOfFields(commonItems)
    ? { roomItems, commonItems }
    : null
}

function listsError(
  roomItems: readonly object[],
  commonItems: readonly object[],
  solutions: readonly object[],
): string | null {
  if (roomItems.length > MAX_WORKS || commonItems.length > MAX_WORKS) return TEXT.tooManyWorks
  return solutions.length < 1 || solutions.length > MAX_SOLUTIONS ? TEXT.solutionsCount : null
}

export function workError(work: Fields, usedIds: Set<unknown>): string | null {
  const { quantitySource, unitPriceKopecks } = work
  if (!isTextWithin(work.label, 60)) return TEXT.badLabel
  if (!isTextWithin(work.unit, 20)) return TEXT.badUnit
  const sources: unknown[] = [undefined, ...Object.keys(QUANTITY_SOURCES)]
  if (!sources.includes(quantitySource)) return TEXT.badSource
  return isPrice(unitPriceKopecks) ? idError(work, usedIds) : TEXT.badPrice
}

export function solutionError(solution: Fields, usedIds: Set<unknown>): string | null {
  if (!isTextWithin(solution.name, 80)) return TEXT.badSolutionName
  const { description, aiInstruction = '' } = solution
  return [description, aiInstruction].every(
    (text) => typeof text === 'string' && text.length <= 2000,
  )
    ? idError(solution, usedIds)
    : TEXT.badSolutionText
}

export function isPrice(value: unknown): value is number | null {
  return (
    value === null ||
    (Number.isInteger(value) && Number(value) >= 0 && Number(value) <= MAX_PRICE_KOPECKS)
  )
}

function firstError(
  entries: readonly Fields[],
  errorOf: (entry: Fields, usedIds: Set<unknown>) => string | null,
): string | null {
  const usedIds = new Set<unknown>()
  for (const entry of entries) {
    const error = errorOf(entry, usedIds)
    if (error) return `«${textIn(entry, 'label') || textIn(entry, 'name')}»: ${error}`
  }
  return null
}

function idError({ id }: Fields, usedIds: Set<unknown>): string | null {
  if (!isTextWithin(id, 80)) return TEXT.noId
  if (usedIds.has(id)) return TEXT.repeatedId
  usedIds.add(id)
  return null
}

function isTextWithin(value: unknown, limit: number): boolean {
  return typeof value === 'string' && value.trim() !== '' && value.length <= limit
}

function isListOfFields(value: unknown): value is Fields[] {
  return Array.isArray(value) && value.every(isFields)
}
