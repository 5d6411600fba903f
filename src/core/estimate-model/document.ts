// The gate of every saved estimate: the whole document built anew from a payload, or the one
// Russian sentence that says what to mend first. The order of the checks decides which fault wins.

import { USUAL_CURRENCY } from '../estimate-calculation/index.ts'
import { type Checked, type Fields, fieldsOf, isPlainRecord, listOf } from '../unknown-values.ts'
import { isMissing, numberOf, textOf } from './conversions.ts'
import { COMMON_ITEMS_OWNER, normaliseDiscount, normaliseItems } from './items.ts'
import { normaliseRoom } from './room.ts'
import type {
  ContourSolver,
  EstimateCalculation,
  EstimateCustomer,
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
  MeasurementPlan,
  RoomSpec,
} from './types.ts'

/**
 * Compared after the loop over the rooms, so a faulty room is reported before an excess of them.
 */
const MAX_ROOMS = 30

/**
 * These are whole sentences shown as they stand, unlike the line errors in items.ts, which need an
 * address in front.
 */
const TEXT = {
  notAnEstimate: 'Неверный формат сметы.',
  badCurrency: 'Проверьте валюту сметы.',
  noCustomer: 'Укажите название объекта или имя клиента.',
  tooManyRooms: `Слишком много помещений в одной смете (максимум ${MAX_ROOMS}).`,
  tooManyCommonItems: 'Слишком много строк в общих работах по объекту.',
  badAdvance: 'Аванс должен быть неотрицательным целым числом копеек.',
  repeatedRoomId:
    'Обнаружены помещения с одинаковым идентификатором. Обновите страницу и повторите правку.',
  repeatedItemId:
    'Обнаружены строки сметы с одинаковым идентификатором. Обновите страницу и повторите правку.',
}

/**
 * Each step either returns its error at once or adds a checked part, so the first failing check
 * decides the answer. The result is assembled from named fields, which keeps unknown payload
 * fields out of the stored document.
 */
export function normaliseEstimate(
  payload: unknown,
  measurementPlan: MeasurementPlan,
  estimateCalculation: EstimateCalculation,
  contourMeasurementModule: ContourSolver,
  roomSpecModule?: RoomSpec | null,
): Checked<EstimateDraft> {
  if (!isPlainRecord(payload)) return { error: TEXT.notAnEstimate }
  // Only null and undefined get the usual currency. An empty string goes on to the validity check
  // and is refused there.
  const currency = payload.currency ?? USUAL_CURRENCY
  if (!estimateCalculation.validEstimateCurrency(currency)) return { error: TEXT.badCurrency }
  const customer = customerOf(payload)
  if (customer.name === '') return { error: TEXT.noCustomer }

  const rooms: EstimateRoom[] = []
  for (const entry of listOf(payload.rooms)) {
    const room = normaliseRoom(
      entry,
      measurementPlan,
      estimateCalculation,
      contourMeasurementModule,
      roomSpecModule,
    )
    // A failed result is already in the shape this function returns, so it is passed on unchanged.
    if (room.error !== undefined) return room
    rooms.push(room.value)
  }
  if (rooms.length > MAX_ROOMS) return { error: TEXT.tooManyRooms }
  // Common works belong to no room, so there is no geometry whose figures a linked quantity could
  // take.
  const owner = { ownerLabel: COMMON_ITEMS_OWNER, calculated: null, estimateCalculation }
  const commonItems = normaliseItems(payload.commonItems, owner, TEXT.tooManyCommonItems)
  if (commonItems.error !== undefined) return commonItems

  // Rooms are not filtered by includeInEstimate, so lines of excluded rooms count towards the sum
  // limit and the search for repeated ids.
  const items = [...rooms.flatMap((room) => room.items), ...commonItems.value]
  const money = readOrderMoney(payload, items, estimateCalculation)
  if (money.error !== undefined) return money
  // Totals and the printed estimate are keyed by these ids.
  if (hasRepeatedId(rooms)) return { error: TEXT.repeatedRoomId }
  // Compares lines across rooms and common works together. Rooms were compared apart from them, so
  // a room and a line may share an id such as 'b'.
  if (hasRepeatedId(items)) return { error: TEXT.repeatedItemId }
  return {
    value: {
      currency,
      customer,
      rooms,
      commonItems: commonItems.value,
      ...money.value,
      notes: orderNotesOf(payload),
    },
  }
}

export const orderNotesOf = ({ notes }: { notes?: unknown }) => textOf(notes, 2000)

/**
 * A customer that is no object yields blank fields instead of an error here; normaliseEstimate
 * then refuses the blank name. The sentToClient key is present only for an exact true, since
 * spreading false adds nothing.
 */
export function customerOf({ customer }: { customer?: unknown }): EstimateCustomer {
  const fields = fieldsOf(customer)
  return {
    name: textOf(fields.name, 150),
    phone: textOf(fields.phone, 40),
    address: textOf(fields.address, 300),
    date: textOf(fields.date, 40),
    employee: textOf(fields.employee, 150),
    ...(fields.sentToClient === true && { sentToClient: true }),
  }
}

/**
 * Checks the sum of the lines before any discount, then the discount, then the advance, and stops
 * at the first fault.
 */
function readOrderMoney(
  payload: Fields,
  items: EstimateItem[],
  { estimateAmountLimitError }: EstimateCalculation,
): Checked<Pick<EstimateDraft, 'discount' | 'advanceKopecks'>> {
  const limitError = estimateAmountLimitError(items)
  if (limitError !== null) return { error: limitError }
  const discount = normaliseDiscount(payload.discount)
  if (discount.error !== undefined) return discount
  // A missing advance counts as 0. A value that is no number turns into NaN, which fails the
  // integer test below and is refused like 10.5.
  const advanceKopecks = isMissing(payload.advanceKopecks) ? 0 : numberOf(payload.advanceKopecks)
  if (!Number.isInteger(advanceKopecks) || advanceKopecks < 0) return { error: TEXT.badAdvance }
  return { value: { discount: discount.value, advanceKopecks } }
}

/**
 * A set keeps one copy of each id, so ['a', 'a'] gives size 1 against length 2. An empty list
 * gives 0 against 0 and passes.
 */
function hasRepeatedId(records: readonly { id: string }[]): boolean {
  return new Set(records.map(({ id }) => id)).size < records.length
}
