// What an order costs: discounts, the totals of rooms and of the whole order, and what the client
// still owes. A problem is always a text beside the figures, never an exception.

import { computeLineTotalKopecks } from './lines.ts'
import { multiplyRounded } from './money.ts'
import type {
  CountedRoom,
  EstimateDiscount,
  EstimateTotals,
  LineResult,
  PricedLine,
  RoomResult,
} from './types.ts'

/**
 * The limit text spells out the value of MAX_ESTIMATE_KOPECKS, 10^13 kopecks or 10^11 roubles, so
 * the two must change together.
 */
const TEXT = {
  badAmount: 'Скидка в рублях должна быть неотрицательным числом.',
  badPercent: 'Скидка в процентах должна быть от 0 до 100.',
  badType: 'Скидка задаётся либо в рублях, либо в процентах, не одновременно.',
  overSubtotal: 'Скидка не может быть больше подытога.',
  overRoom: 'Скидка на помещение не может быть больше суммы помещения.',
  overLimit: 'Сумма строк сметы больше 100 млрд ₽ — проверьте количество и цены.',
  badAdvance: 'Аванс должен быть неотрицательным целым числом копеек.',
  advanceOverTotal: 'Аванс больше итоговой суммы — исправьте аванс или смету.',
}

/** Far above any real order, and low enough that every sum of lines stays an exact number. */
export const MAX_ESTIMATE_KOPECKS = 10_000_000_000_000

/**
 * A result with an error carries zero kopecks, so callers can subtract the amount without looking
 * at the error first.
 */
interface DiscountResult {
  discountKopecks: number
  discountError: string | null
}

/**
 * For a base that is whole and not negative, the accepted discount lies between zero and the base,
 * so the subtraction that follows cannot go below zero. The last parameter changes only the text
 * for an amount above the base, which lets rooms and the order share these checks.
 */
export function computeDiscountKopecks(
  baseKopecks: number,
  discount: EstimateDiscount | null | undefined,
  overLimitError = TEXT.overSubtotal,
): DiscountResult {
  const type = discount?.type ?? null
  if (!discount || type === null) return applied(0)
  if (discount.type === 'amount') {
    // This check must precede the comparison: NaN is not greater than any base and would otherwise
    // be accepted.
    if (!isWholeAmount(discount.kopecks)) return refused(TEXT.badAmount)
    return discount.kopecks > baseKopecks ? refused(overLimitError) : applied(discount.kopecks)
  }
  // The types allow no third kind, but stored or received data may hold one, and it must not be
  // read as a percentage.
  if (discount.type !== 'percent') return refused(TEXT.badType)
  const { percent } = discount
  if (!Number.isFinite(percent) || percent < 0 || percent > 100) return refused(TEXT.badPercent)
  // The shift of 2 divides by one hundred inside the same exact rounding, so the amount is rounded
  // once: 12.5 × 999 / 100 = 124.875 becomes 125.
  return applied(multiplyRounded(percent, baseKopecks, 2))
}

/** Takes every line, those of excluded rooms too: such a room can be switched back on unsaved. */
export function estimateAmountLimitError(
  items: readonly { quantity: number; unitPriceKopecks?: number | null }[],
): string | null {
  let sumKopecks = 0
  for (const item of items) {
    sumKopecks += computeLineTotalKopecks(item) ?? 0
    // Testing inside the loop reports the first crossing, and a later negative line cannot hide
    // it. A sum equal to the limit passes.
    if (sumKopecks > MAX_ESTIMATE_KOPECKS) return TEXT.overLimit
  }
  return null
}

/** Room discounts come off first; the order's discount is taken from what remains. */
export function computeEstimateTotals(order: {
  items: readonly PricedLine[]
  discount?: EstimateDiscount | null
  rooms?: readonly CountedRoom[]
}): EstimateTotals {
  const { items, discount, rooms = [] } = order
  // Only rooms from the list can be excluded; a line whose room is not listed stays counted.
  const excludedIds = new Set(rooms.filter((room) => !isRoomCounted(room)).map((room) => room.id))
  // The results keep the order and length of the items, because roomTotals pairs the two lists by
  // index. Filtering has to wait until after that call.
  const lineResults = items.map((item) => lineResult(item, excludedIds))
  const roomResults = roomTotals(rooms, items, lineResults)

  const countedLines = lineResults.filter((line) => !line.excluded)
  const countedRooms = roomResults.filter((room) => room.includeInEstimate)
  const missingPriceCount = countedLines.filter((line) => line.priceMissing).length
  const subtotalKopecks = sum(countedLines, (line) => line.totalKopecks ?? 0)
  const roomsDiscountKopecks = sum(countedRooms, (room) => room.discountKopecks)
  // With a subtotal of 1000, a room discount of 100 and an order discount of 10%, the base is 900,
  // the discount 90 and the total 810.
  const afterRoomsKopecks = subtotalKopecks - roomsDiscountKopecks
  const { discountKopecks, discountError } = computeDiscountKopecks(afterRoomsKopecks, discount)
  // The full lists are returned, so an excluded room keeps its own figures and error, but only
  // counted lines and rooms decide isComplete. The totals are filled in even when it is false.
  return {
    lineResults,
    roomResults,
    subtotalKopecks,
    roomsDiscountKopecks,
    discountKopecks,
    discountError,
    totalKopecks: afterRoomsKopecks - discountKopecks,
    isComplete:
      missingPriceCount === 0 &&
      discountError === null &&
      countedRooms.every((room) => room.discountError === null),
    missingPriceCount,
  }
}

/** A room left out stays in the order, but costs nothing. */
export function isRoomCounted(room: Pick<CountedRoom, 'includeInEstimate'>): boolean {
  // A missing flag means that the room counts; only an explicit false leaves it out.
  return room.includeInEstimate !== false
}

/**
 * An advance above the total gives null and a text instead of a negative debt, so a caller must
 * handle null before showing the figure.
 */
export function computeRemainder(order: { totalKopecks: number; advanceKopecks: number }): {
  remainderKopecks: number | null
  error: string | null
} {
  const { totalKopecks, advanceKopecks } = order
  // Validity comes first because a comparison with NaN is false, and the subtraction would then
  // return NaN without an error.
  if (!isWholeAmount(advanceKopecks)) return { remainderKopecks: null, error: TEXT.badAdvance }
  if (advanceKopecks > totalKopecks) return { remainderKopecks: null, error: TEXT.advanceOverTotal }
  return { remainderKopecks: totalKopecks - advanceKopecks, error: null }
}

function lineResult(item: PricedLine, excludedIds: ReadonlySet<string>): LineResult {
  // A price of zero is a known price and is not reported as missing; null and undefined are.
  const result: LineResult = {
    id: item.id,
    totalKopecks: computeLineTotalKopecks(item),
    priceMissing: (item.unitPriceKopecks ?? null) === null,
  }
  // The flag is set only when true, so lines that count carry no such field.
  if (item.roomId !== null && excludedIds.has(item.roomId)) result.excluded = true
  return result
}

function roomTotals(
  rooms: readonly CountedRoom[],
  items: readonly PricedLine[],
  lineResults: readonly LineResult[],
): RoomResult[] {
  // One pass over the items groups the sums by room. Lines outside rooms gather under null, which
  // no room's id matches.
  const subtotals = new Map<string | null, number>()
  items.forEach(({ roomId }, index) => {
    const lineKopecks = lineResults[index]?.totalKopecks ?? 0
    subtotals.set(roomId, (subtotals.get(roomId) ?? 0) + lineKopecks)
  })
  return rooms.map((room) => {
    // A room without lines has a subtotal of zero, so any positive fixed amount is refused there,
    // while a valid percentage gives zero.
    const subtotalKopecks = subtotals.get(room.id) ?? 0
    // Excluded rooms go through the same calculation, and the caller later leaves them out of the
    // order's sums.
    const discount = computeDiscountKopecks(subtotalKopecks, room.discount, TEXT.overRoom)
    return {
      id: room.id,
      includeInEstimate: isRoomCounted(room),
      subtotalKopecks,
      ...discount,
      totalKopecks: subtotalKopecks - discount.discountKopecks,
    }
  })
}

function isWholeAmount(kopecks: number): boolean {
  // Number.isInteger also rejects NaN and the infinities; zero is accepted.
  return Number.isInteger(kopecks) && kopecks >= 0
}

function applied(discountKopecks: number): DiscountResult {
  return { discountKopecks, discountError: null }
}

function refused(discountError: string): DiscountResult {
  return { discountKopecks: 0, discountError }
}

function sum<Entry>(entries: readonly Entry[], kopecksOf: (entry: Entry) => number): number {
  // The starting zero makes an empty list add up to 0; without it reduce would throw.
  return entries.reduce((total, entry) => total + kopecksOf(entry), 0)
}
