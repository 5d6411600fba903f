// What still keeps the open estimate from being handed to a client, and where it is mended.

import { isTinyRoom } from '../../core/estimate-model/index.ts'
import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import { $, byId } from '../../widgets/dom.ts'
import { isRoomIncluded, roomById } from './facts.ts'
import { parseLenMm } from './numbers/lengths.ts'
import {
  advanceOf,
  discountOf,
  estimateNumbersIn,
  priceOf,
  quantityOf,
  sizeOf,
} from './numbers/places.ts'
import { faultAt, hasUnreadNumberIn } from './numbers/typed.ts'
import { measurementMethodOf } from './rooms/card-measurement.ts'
import { type RoomDom, SIZE_FIELDS } from './rooms/room-dom.ts'
import { computeLocalSummary } from './rooms/summary.ts'
import { type LocalSummary, openDraft, state } from './state.ts'
import { discountField } from './totals.ts'

export interface IncompleteTarget {
  /** The field to mark. */
  input: HTMLElement | null
  /** What to scroll to; the note stands after it. */
  scrollTarget: HTMLElement | null
  /**
   * Ready to show. If it concerns a room, it starts with the room's quoted name.
   */
  message: string
}

/**
 * Texts in lower case are written to follow a room's name, as in «Кухня»: добавьте…; noPrice also
 * stands alone for a common work.
 */
const TEXT = {
  noName: 'Укажите название объекта или имя клиента.',
  noRooms: 'Добавьте хотя бы одно помещение.',
  allExcluded: 'Все помещения выключены из сметы — включите в смету хотя бы одно.',
  unnamedRoom: 'Помещение без названия',
  unconfirmed: 'подтвердите размеры — задайте прямоугольник или нарисуйте и подтвердите контур.',
  badContour: 'некорректная форма помещения — поправьте контур.',
  tiny: 'проверьте размеры — помещение меньше 20 см.',
  noItems: 'добавьте позиции сметы — без них итог по помещению не посчитать.',
  unnamedItem: 'позиции без названия',
  noPrice: (label: string) => `укажите цену для «${label}» (или уберите строку).`,
  zeroTotal:
    'Итог равен нулю. Проверьте нулевые цены и скидки: для выпуска клиентской версии сумма должна быть больше нуля.',
}

/**
 * Null lets the next check run. The summary must belong to the same draft, since checks combine
 * the two.
 */
type Check = (draft: EstimateDraft, summary: LocalSummary) => IncompleteTarget | null

/** In the order in which an estimate is filled in. */
const CHECKS: Check[] = [
  checkCustomer,
  checkRooms,
  checkTypedSizes,
  checkSizes,
  checkContours,
  checkUnits,
  checkItems,
  checkTypedNumbers,
  checkPrices,
  checkAdvance,
  checkRoomDiscounts,
  checkDiscount,
  checkTotal,
]

/** Null: the estimate may be released. */
export function findFirstIncompleteTarget(): IncompleteTarget | null {
  const draft = openDraft()
  // Computed afresh, not taken from state.localSummary, so the answer can't lag behind the draft.
  const summary = computeLocalSummary(draft)
  // The first hit wins: if both the customer's name and a price are missing, just the name is
  // reported.
  for (const check of CHECKS) {
    const target = check(draft, summary)
    if (target) return target
  }
  return null
}

/** For the mark on the card of a room that keeps the total a draft: there may be thirty rooms. */
export function isRoomUnfinished(room: EstimateRoom): boolean {
  // Reads the stored summary instead of computing one per room, so it is as fresh as the last
  // assignment to state.localSummary.
  const { localSummary } = state
  // Without a summary nothing is marked. A complete total spares the searches below.
  if (!localSummary || localSummary.isComplete || !isRoomIncluded(room)) return false
  const { unconfirmedMeasurementRooms, invalidMeasurementRooms } = localSummary
  return (
    [unconfirmedMeasurementRooms, invalidMeasurementRooms].some((ids) => ids.includes(room.id)) ||
    isTinyRoom(room) ||
    hasUnreadNumberIn([room]) ||
    isWorkMissing(room, localSummary)
  )
}

/** For the same mark on the tab "Смета" of an unfinished room, where something is to be mended there. */
export const hasUnfinishedWorks = (room: EstimateRoom): boolean =>
  state.localSummary !== null &&
  isRoomUnfinished(room) &&
  (isWorkMissing(room, state.localSummary) || estimateNumbersIn(room).some(faultAt))

/**
 * Doesn't ask whether the room is included; isRoomUnfinished has done so before. A price of 0
 * counts as given, null as missing.
 */
const isWorkMissing = ({ id, items }: EstimateRoom, summary: LocalSummary) =>
  summary.roomsWithoutItems.includes(id) ||
  summary.roomDiscountErrors.some((error) => error.id === id) ||
  items.some(({ unitPriceKopecks }) => unitPriceKopecks === null)

function checkCustomer({ customer }: EstimateDraft) {
  // A name of blanks counts as none.
  return customer.name.trim() ? null : atField(byId('customer-name'), TEXT.noName)
}

function checkRooms({ rooms }: EstimateDraft): IncompleteTarget | null {
  const [first] = rooms
  if (!first) return { input: null, scrollTarget: byId('add-room'), message: TEXT.noRooms }
  if (rooms.some(isRoomIncluded)) return null
  // With every room off, switching on any one would do, so the first is shown.
  const card = state.roomDom.get(first.id)?.card ?? null
  const row = card && $('.estimate-room-include', card)
  const input = row && $('input[type="checkbox"]', row)
  // Falls back to the card if the row isn't found, and to null if the room has no DOM yet.
  return { input, scrollTarget: row ?? card, message: TEXT.allExcluded }
}

/** Comes before the check that the room's sizes are confirmed, since typing them confirms them, too. */
function checkTypedSizes({ rooms }: EstimateDraft): IncompleteTarget | null {
  for (const room of rooms.filter(isRoomIncluded)) {
    // Takes the first faulty size in the order of SIZE_FIELDS, so one field is reported at a time.
    const field = SIZE_FIELDS.find((name) => faultAt(sizeOf(room, name)))
    if (field)
      return inRoom(room.id, (_, dom) => ({
        input: dom?.[field],
        scrollTarget: dom?.[field],
        message: `${quoted(room)}: ${faultAt(sizeOf(room, field))}`,
      }))
  }
  return null
}

/**
 * Takes the first id of the list. An empty list gives undefined, which inRoom turns into null,
 * meaning nothing to report.
 */
function checkSizes(_draft: EstimateDraft, { unconfirmedMeasurementRooms: [id] }: LocalSummary) {
  return inRoom(id, (room, dom) => ({
    input: sizeField(room, dom),
    message: `${quoted(room)}: ${TEXT.unconfirmed}`,
  }))
}

/** The field of the first missing size, among those by which the room is measured. */
function sizeField(room: EstimateRoom, dom: RoomDom | undefined) {
  if (!dom) return
  // The method chosen in the card goes before the one derived from the stored measurement.
  const method = dom.onlyChosenMethod() ?? measurementMethodOf(room)
  if (method === 'circle') return dom.diameterInput
  // The width is picked only when the length can be read and the width can't. Two empty fields
  // lead to the length, and so do two filled ones, as for a room that is too small.
  return parseLenMm(dom.lengthInput.value) && !parseLenMm(dom.widthInput.value)
    ? dom.widthInput
    : dom.lengthInput
}

function checkContours(_draft: EstimateDraft, { invalidMeasurementRooms: [id] }: LocalSummary) {
  // An empty validationError also gives way to the general text, hence || and not ??.
  return inRoom(id, (room, dom) => ({
    scrollTarget: dom?.schemeContainer,
    message: `${quoted(room)}: ${room.measurement.validationError || TEXT.badContour}`,
  }))
}

function checkUnits({ rooms }: EstimateDraft) {
  // Tiny rooms are found from the draft itself, as the summary's lists used by the neighbouring
  // checks are not consulted here. Rooms switched off don't count.
  return inRoom(rooms.filter(isRoomIncluded).find(isTinyRoom)?.id, (room, dom) => ({
    input: sizeField(room, dom),
    message: `${quoted(room)}: ${TEXT.tiny}`,
  }))
}

function checkItems(_draft: EstimateDraft, { roomsWithoutItems: [id] }: LocalSummary) {
  return inRoom(id, (room, dom) => ({
    scrollTarget: dom?.itemsContainer,
    message: `${quoted(room)}: ${TEXT.noItems}`,
  }))
}

/**
 * Runs before checkPrices, so a price that can't be read is reported with its own fault rather
 * than as missing.
 */
function checkTypedNumbers(draft: EstimateDraft): IncompleteTarget | null {
  const rooms = draft.rooms.filter(isRoomIncluded)
  // Lines of switched-off rooms are left out; common works belong to no room and are searched
  // last.
  for (const item of [...rooms.flatMap(({ items }) => items), ...draft.commonItems]) {
    for (const [role, place] of [
      ['quantity', quantityOf(item)],
      ['price', priceOf(item)],
    ] as const) {
      const fault = faultAt(place)
      // The fault ignores the line's label, giving for example «Кухня» · Это не число.
      if (fault) return inLine(draft, item.id, role, () => fault)
    }
  }
  return null
}

function checkPrices(draft: EstimateDraft, { lineResults }: LocalSummary): IncompleteTarget | null {
  // Excluded lines may lack a price without holding the estimate back.
  const line = lineResults.find(({ priceMissing, excluded }) => priceMissing && !excluded)
  return line ? inLine(draft, line.id, 'price', TEXT.noPrice) : null
}

/**
 * Builds the target for one line, whether it stands in a room or among the common works. The first
 * room holding the id is taken, so line ids must differ between rooms.
 */
function inLine(
  { rooms, commonItems }: EstimateDraft,
  lineId: string,
  role: 'quantity' | 'price',
  describe: (label: string) => string,
): IncompleteTarget {
  const room = rooms.find(({ items }) => items.some(({ id }) => id === lineId))
  const item = (room?.items ?? commonItems).find(({ id }) => id === lineId)
  const list = room ? state.roomDom.get(room.id)?.itemsContainer : byId('common-items-list')
  // The id goes into a quoted selector; unescaped, a quotation mark in it would break the query.
  const row = list && $(`[data-item-id="${CSS.escape(lineId)}"]`, list)
  const input = row ? $(`input[data-role="${role}"]`, row) : null
  const message = describe(item?.label.trim() || TEXT.unnamedItem)
  // Scrolls to the closest thing found: the input, else the row, else the list. The message is
  // complete even when none of them is drawn.
  return {
    input,
    scrollTarget: input ?? row ?? list ?? null,
    message: room ? `${quoted(room)} · ${message}` : message,
  }
}

function checkAdvance(draft: EstimateDraft, { remainderError }: LocalSummary) {
  // What was typed and couldn't be read goes before the computed error, which knows just the
  // number in the draft.
  const error = faultAt(advanceOf(draft)) ?? remainderError
  return error ? atField(byId('advance-amount'), error) : null
}

function checkRoomDiscounts({ rooms }: EstimateDraft, { roomDiscountErrors }: LocalSummary) {
  // Called twice, first to find the room and then to word the message, so both follow the same
  // order of faults.
  const errorOf = (room: EstimateRoom) =>
    faultAt(discountOf(room)) ?? roomDiscountErrors.find(({ id }) => id === room.id)?.error
  return inRoom(rooms.filter(isRoomIncluded).find(errorOf)?.id, (room, dom) => ({
    input: dom?.roomDiscountValueInput,
    scrollTarget: dom?.roomDiscountValueInput,
    message: `${quoted(room)}: ${errorOf(room)}`,
  }))
}

function checkDiscount(draft: EstimateDraft, { discountError }: LocalSummary) {
  const error = faultAt(discountOf(draft)) ?? discountError
  return error ? atField(discountField(), error) : null
}

function checkTotal(_draft: EstimateDraft, { totalKopecks }: LocalSummary) {
  // Stands last in CHECKS, so a zero with a more exact cause is reported by that cause. What
  // reaches this is, for example, a discount of 100 percent: 600 000 − 600 000 = 0.
  if (totalKopecks !== 0) return null
  return { input: null, scrollTarget: byId('summary-bar'), message: TEXT.zeroTotal }
}

function atField(field: HTMLElement, message: string): IncompleteTarget {
  return { input: field, scrollTarget: field, message }
}

/** Without a better place the note stands after the room's card. */
function inRoom(
  id: string | undefined,
  describe: (
    room: EstimateRoom,
    dom: RoomDom | undefined,
  ) => { input?: HTMLElement; scrollTarget?: HTMLElement; message: string },
): IncompleteTarget | null {
  const room = id === undefined ? undefined : roomById(id)
  if (!room) return null
  const dom = state.roomDom.get(room.id)
  // These defaults replace undefined, so a describe function may pass on `dom?.something` for a
  // room that has no DOM.
  const { input = null, scrollTarget = dom?.card ?? null, message } = describe(room, dom)
  return { input, scrollTarget, message }
}

/**
 * A blank name gets the general wording, so a message never starts with empty quotation marks.
 */
export const quoted = ({ name }: EstimateRoom) => `«${name.trim() || TEXT.unnamedRoom}»`
