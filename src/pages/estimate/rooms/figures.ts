// Writes the figures of each room, and those of the headings of two sections.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { $ } from '../../../widgets/dom.ts'
import { setText } from '../../../widgets/parts.ts'
import {
  hasStartSizes,
  isRoomIncluded,
  isUnmeasuredRoom,
  itemsSumKopecks,
  money,
  pluralItems,
  pluralRooms,
  roomResultFor,
} from '../facts.ts'
import { fixed2 } from '../numbers/lengths.ts'
import { discountOf } from '../numbers/places.ts'
import { faultAt } from '../numbers/typed.ts'
import { openDraft, state } from '../state.ts'
import { type CountedRoom, roomsGeometryTotals } from './summary.ts'

const TEXT = {
  unmeasured: 'размеры не введены',
  unconfirmed: 'чертёж не подтверждён',
  notCalculated: 'контур не рассчитан',
  discounted: 'со скидкой',
  draft: 'черновик',
  excluded: 'не в смете',
  noCommonItems: 'Нет работ',
}

/** The rooms' number, area and perimeter in one line, for a listed order and for the totals. */
export function roomsSizeText(rooms: readonly CountedRoom[]): string {
  // Totals come in millimetres: 20 000 000 mm² divided by 1e6 is 20 m², and 18 000 mm divided by
  // 1000 is 18 m.
  const { areaMm2, perimeterMm } = roomsGeometryTotals(rooms)
  const count = `${rooms.length} ${pluralRooms(rooms.length)}`
  return `${count} · ${fixed2(areaMm2 / 1e6)} м² · ${fixed2(perimeterMm / 1000)} м`
}

// --- The lines of a room card

export function updateRoomTotals(room: EstimateRoom): void {
  // A room without a card on the page is passed over, so this may be called for a room that is not
  // drawn yet.
  const dom = state.roomDom.get(room.id)
  if (!dom) return
  const isIncluded = isRoomIncluded(room)
  dom.card.classList.toggle('is-excluded', !isIncluded)
  dom.excludedNote.hidden = isIncluded
  setText(dom.roomTotals, roomTotalsText(room))
  // A fault in the typed discount goes before the one found by the calculation. With neither, the
  // empty text below wipes an earlier message.
  const discountError = faultAt(discountOf(room)) ?? roomResultFor(room.id)?.discountError
  setText(dom.roomDiscountError, discountError ?? '')
}

function roomTotalsText(room: EstimateRoom): string {
  const result = roomResultFor(room.id)
  // Until the room has a result the line stays empty instead of showing a sum of 0.
  if (!result) return ''
  const { subtotalKopecks, discountKopecks, totalKopecks } = result
  // Without a discount the subtotal is already the final sum, so the three-part line is not
  // needed.
  if (discountKopecks === 0) return `Итого по помещению: ${money(subtotalKopecks)}`
  return `Сумма: ${money(subtotalKopecks)} · скидка −${money(discountKopecks)} · итого по помещению: ${money(totalKopecks)}`
}

/** The line of a collapsed card, which the navigation shell quotes too. */
export function updateRoomPreview(room: EstimateRoom): void {
  const dom = state.roomDom.get(room.id)
  if (dom) setText(dom.roomPreview, roomPreviewText(room))
}

export function roomPreviewText(room: EstimateRoom): string {
  const result = roomResultFor(room.id)
  const { length } = room.items
  // Parts that do not apply are spread as empty lists, so no stray separator is left between the
  // dots. Without a result the plain sum of the lines stands in for the total, while a calculated
  // total of 0 is kept. Only an explicit `false` marks a draft: a room whose confirmation is
  // undefined gets no such mark.
  return [
    roomSizeText(room),
    `${length} ${pluralItems(length)}`,
    money(result?.totalKopecks ?? itemsSumKopecks(room.items)),
    ...(result?.discountKopecks ? [TEXT.discounted] : []),
    ...(room.dimensionsConfirmed === false ? [TEXT.draft] : []),
    ...(isRoomIncluded(room) ? [] : [TEXT.excluded]),
  ].join(' · ')
}

function roomSizeText(room: EstimateRoom): string {
  // Start sizes are not shown as an area, since nobody has measured them; the text tells a room
  // with no sizes from one whose drawing awaits confirmation.
  if (hasStartSizes(room)) return isUnmeasuredRoom(room) ? TEXT.unmeasured : TEXT.unconfirmed
  const { calculated } = room.measurement
  return calculated ? `${fixed2(calculated.areaMm2 / 1e6)} м²` : TEXT.notCalculated
}

// --- The headings of two sections

export function updateRoomsPreview(): void {
  const heading = $('#rooms-preview')
  if (heading) setText(heading, roomsPreviewText(openDraft().rooms))
}

export function roomsPreviewText(rooms: readonly EstimateRoom[]): string {
  // No rooms give an empty heading, not a row of zeros.
  if (rooms.length === 0) return ''
  const { areaMm2, perimeterMm } = roomsGeometryTotals(rooms)
  return `${rooms.length} шт. · ${fixed2(areaMm2 / 1e6)} м² · ${fixed2(perimeterMm / 1000)} м периметр`
}

export function updateCommonItemsPreview(): void {
  // Runs before the check below, so the rooms' heading is refreshed even when the page has no
  // heading for the common works.
  updateRoomsPreview()
  const heading = $('#common-preview')
  if (!heading) return
  const { commonItems } = openDraft()
  const { length } = commonItems
  const text = `${length} ${pluralItems(length)} · ${money(itemsSumKopecks(commonItems))}`
  // An empty list gets words of its own in place of a count and a sum of zero.
  setText(heading, length > 0 ? text : TEXT.noCommonItems)
}
