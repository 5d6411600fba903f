// Questions about the open document that many files of the page ask. Nothing here changes it.

import {
  estimateCurrencyLabel,
  formatMoney,
  USUAL_CURRENCY,
} from '../../core/estimate-calculation/index.ts'
import type { EstimateDraft, EstimateItem, EstimateRoom } from '../../core/estimate-model/types.ts'
import { ROOM_ATTACHMENT_FIELDS } from '../../data/data-source/decisions.ts'
import { plural } from '../../widgets/plural.ts'
import { state } from './state.ts'

export {
  isRoomCounted as isRoomIncluded,
  itemsSumKopecks,
} from '../../core/estimate-calculation/index.ts'
export {
  hasStartSizes,
  isUnmeasuredRoom,
  type MeasuredRoom,
  rectangleDimsFromRoom,
} from '../../core/estimate-model/index.ts'

/** A new estimate is in the currency of the company's price list. */
export const emptyDraft = (): EstimateDraft => ({
  currency: state.companyCurrency,
  customer: { name: '', phone: '', address: '', date: '', employee: '' },
  rooms: [],
  commonItems: [],
  discount: null,
  advanceKopecks: 0,
  notes: '',
})

/** False for the empty estimate that the page starts with. */
export const hasBegunWork = () => state.id !== null || state.hasUnsaved

/** Null until a store has given the order its number. */
export const orderNumberOf = ({ number }: { number?: number | null | undefined }) =>
  typeof number === 'number' && Number.isInteger(number) ? number : null

/** The room in the open document; after a wait its earlier record may no longer be in use. */
export const roomById = (id: string): EstimateRoom | undefined =>
  state.draft?.rooms.find((room) => room.id === id)

/**
 * A copied or stored form of an open room, with the photos and notes that the room has by now: they are stored apart
 * from the document.
 */
export function withOpenAttachments(room: EstimateRoom): EstimateRoom {
  const open = roomById(room.id) as Record<string, unknown> | undefined
  if (!open) return room
  const kept = ROOM_ATTACHMENT_FIELDS.map((field) => [field, open[field]])
  return { ...room, ...Object.fromEntries(kept) }
}

export const roomResultFor = (roomId: string) =>
  state.localSummary?.roomResults.find((result) => result.id === roomId) ?? null

/** A line without a name is still being typed; the service takes none. */
export const isBlankLine = (item: EstimateItem) => !item.label?.trim()

export const pluralItems = (count: number) => plural(count, 'позиция', 'позиции', 'позиций')
export const pluralRooms = (count: number) => plural(count, 'помещение', 'помещения', 'помещений')

export const estimateCurrency = () => state.draft?.currency || USUAL_CURRENCY
export const currencyMark = () => estimateCurrencyLabel(estimateCurrency())
export const money = (kopecks: number) => `${formatMoney(kopecks)} ${currencyMark()}`

export const hasRoomFeatures = (room: EstimateRoom) =>
  [room.ceilingZones, room.openings, room.obstacles].some((list) => Boolean(list?.length))
