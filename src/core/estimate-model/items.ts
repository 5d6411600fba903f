// The priced lines and discounts of an estimate. A line that holds data is never dropped silently:
// without a name the whole save is refused, with the address of the line.

import {
  LINKED_QUANTITY_SOURCES,
  MAX_QUANTITY,
  MAX_UNIT_PRICE_KOPECKS,
} from '../estimate-calculation/index.ts'
import type { EstimateDiscount, QuantitySource } from '../estimate-calculation/types.ts'
import type { CalculatedFigures } from '../measurement-plan/types.ts'
import {
  type Checked,
  cutText,
  type Fields,
  fieldsOf,
  isObject,
  isPlainRecord,
  listOf,
} from '../unknown-values.ts'
import { entityIdOf, hasText, isIntegerWithin, isMissing, numberOf, textOf } from './conversions.ts'
import type { EstimateCalculation, EstimateItem } from './types.ts'

/**
 * Applies to each owner separately: one room, or the common works.
 */
const MAX_ITEMS = 200

export const COMMON_ITEMS_OWNER = 'Общие работы по объекту'
const UNNAMED_ROOM = 'Помещение'

const UNNAMED_ITEM_ERROR =
  'у строки нет названия, но указаны количество, цена или примечание. Впишите название или удалите строку'

const TEXT = {
  notAnItem: 'неверный формат строки сметы.',
  badQuantity: 'количество должно быть числом от 0 до 1 000 000.',
  badPrice: 'цена должна быть неотрицательным целым числом копеек.',
  badDiscountAmount: 'Скидка в рублях должна быть неотрицательным целым числом копеек.',
  badDiscountPercent: 'Скидка в процентах должна быть от 0 до 100.',
  badDiscountType: 'Скидка задаётся либо в рублях, либо в процентах.',
}

/**
 * The sources a line may keep; normaliseEstimateItem turns anything else into 'manual'.
 */
const QUANTITY_SOURCES: readonly QuantitySource[] = [...LINKED_QUANTITY_SOURCES, 'manual']

interface ItemOwner {
  /** The room's name, or that of the common works; for messages only. */
  ownerLabel: string
  /** The figures of the room's valid geometry. */
  calculated: CalculatedFigures | null
  estimateCalculation: EstimateCalculation
}

/**
 * A line ends as a value, an error or a skip. The optional undefined fields let callers read error
 * and skip without first finding out which case they hold.
 */
type NormalisedItem =
  | (Checked<EstimateItem> & { skip?: undefined })
  | { skip: true; value?: undefined; error?: undefined }

/**
 * Checks the shape, then the name, quantity and price, and returns the first fault with the owner
 * and the position of the line. Once a name is known, it is quoted in the message as well.
 */
export function normaliseEstimateItem(
  payload: unknown,
  context: ItemOwner & { index: number },
): NormalisedItem {
  const { calculated, estimateCalculation } = context
  const address = itemAddress(context.ownerLabel, context.index)
  if (!isPlainRecord(payload)) return { error: `${address}: ${TEXT.notAnItem}` }
  const { label, unit, notes } = lineTextsOf(payload)
  if (label === '')
    return unnamedItemHasData(payload)
      ? { error: `${address}: ${UNNAMED_ITEM_ERROR}` }
      : { skip: true }

  const quantitySource =
    QUANTITY_SOURCES.find((source) => source === payload.quantitySource) ?? 'manual'
  const typedQuantity = numberOf(payload.quantity)
  // Written as a negated range because NaN fails both comparisons and is thus refused. Testing for
  // below 0 or above the maximum would let NaN through.
  if (!(typedQuantity >= 0 && typedQuantity <= MAX_QUANTITY))
    return { error: `${address} («${label}»): ${TEXT.badQuantity}` }
  // A derived figure wins over the typed one, so a typed 5 becomes 12 in a room of that area. Even
  // a derived 0 wins, because only null or undefined falls back to the typed number.
  const quantity =
    estimateCalculation.deriveLinkedQuantity({ quantitySource, calculated }) ?? typedQuantity

  // A missing price stays null, which keeps it apart from a price of 0. The range check below
  // passes over null for that reason.
  const unitPriceKopecks = isMissing(payload.unitPriceKopecks)
    ? null
    : numberOf(payload.unitPriceKopecks)
  if (unitPriceKopecks !== null && !isIntegerWithin(unitPriceKopecks, 0, MAX_UNIT_PRICE_KOPECKS))
    return { error: `${address} («${label}»): ${TEXT.badPrice}` }
  return {
    value: {
      id: entityIdOf(payload.id),
      priceItemId: priceItemIdOf(payload.priceItemId),
      label,
      unit,
      quantity,
      quantitySource,
      unitPriceKopecks,
      notes,
    },
  }
}

/**
 * The unit falls back after the text is cleaned, so a unit of spaces also becomes 'шт.'.
 */
export const lineTextsOf = ({ label, unit, notes }: Fields) => ({
  label: textOf(label, 200),
  unit: textOf(unit, 20) || 'шт.',
  notes: textOf(notes, 500),
})

/** All lines of one owner. The limit counts empty draft lines too, though they are left out. */
export function normaliseItems(
  payload: unknown,
  owner: ItemOwner,
  tooManyError: string,
): Checked<EstimateItem[]> {
  const entries = listOf(payload)
  if (entries.length > MAX_ITEMS) return { error: tooManyError }
  const items: EstimateItem[] = []
  // The index comes from the full list, so skipped lines still count and the reported number
  // matches the position in the payload.
  for (const [index, entry] of entries.entries()) {
    const item = normaliseEstimateItem(entry, { ...owner, index })
    if (item.error !== undefined) return { error: item.error }
    if (!item.skip) items.push(item.value)
  }
  return { value: items }
}

/**
 * The type decides which field is read, and the other is dropped. Without a type there is no
 * discount, whatever else the payload holds. Text such as '1500' is accepted as an amount, but 1.5
 * kopecks is refused.
 */
export function normaliseDiscount(payload: unknown): Checked<EstimateDiscount | null> {
  const { type, kopecks, percent } = fieldsOf(payload)
  if (isMissing(type)) return { value: null }
  if (type === 'amount') {
    const amount = numberOf(kopecks)
    return Number.isInteger(amount) && amount >= 0
      ? { value: { type, kopecks: amount } }
      : { error: TEXT.badDiscountAmount }
  }
  if (type !== 'percent') return { error: TEXT.badDiscountType }
  const share = numberOf(percent)
  // A share that is no number becomes NaN, fails the comparison and gets the same error as 101.
  return share >= 0 && share <= 100
    ? { value: { type, percent: share } }
    : { error: TEXT.badDiscountPercent }
}

/** The first line that has data but no name, in a draft of any shape: for those who store it without normalising. */
export function unnamedItemError(draft: unknown): string | null {
  const { rooms, commonItems } = fieldsOf(draft)
  // Entries that are no objects are dropped here without harm to the message, since a room is
  // addressed by name and not by number.
  const owners = listOf(rooms)
    .filter(isObject)
    .map((room): [string, unknown] => [
      hasText(room.name) ? room.name.trim() : UNNAMED_ROOM,
      room.items,
    ])
  // Rooms come first in their own order and the common works last, so a faulty room line hides a
  // faulty common one.
  for (const [ownerLabel, items] of [...owners, [COMMON_ITEMS_OWNER, commonItems] as const]) {
    // Searches the unfiltered list, so null and empty entries keep their place in the line number.
    const index = listOf(items).findIndex(
      (item) => isObject(item) && !hasText(item.label) && unnamedItemHasData(item),
    )
    if (index !== -1) return `${itemAddress(ownerLabel, index)}: ${UNNAMED_ITEM_ERROR}`
  }
  return null
}

/** A price of 0 is data, and so is a quantity that is no number: better refused than lost. */
function unnamedItemHasData({ unitPriceKopecks, quantity, notes }: Fields): boolean {
  // A quantity of '0' is no data, while 'abc' becomes NaN, which differs from 0 and therefore
  // counts.
  return (
    !isBlank(unitPriceKopecks) || (!isBlank(quantity) && numberOf(quantity) !== 0) || hasText(notes)
  )
}

/**
 * Wider than isMissing, because a cleared input sends an empty string.
 */
function isBlank(value: unknown): boolean {
  return isMissing(value) || value === ''
}

function priceItemIdOf(value: unknown): string | null {
  // A number such as 7 is not turned into text but dropped to null. Longer ids are cut to 80
  // without trimming.
  return typeof value === 'string' && value !== '' ? cutText(value, 80) : null
}

function itemAddress(ownerLabel: string, index: number): string {
  return `${ownerLabel}, строка ${index + 1}`
}
