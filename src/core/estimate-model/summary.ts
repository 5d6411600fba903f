// The totals of a whole order and whether they may be handed over as final. Rooms that are left out
// stay in the order, but neither cost anything nor keep it incomplete.

import { isRoomCounted } from '../estimate-calculation/index.ts'
import type { PricedLine } from '../estimate-calculation/types.ts'
import { isMeasurementValid } from '../measurement-plan/index.ts'
import { isTinyRoom } from './room-span.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
  EstimateSummary,
  TotalsCalculation,
} from './types.ts'

export function computeEstimateSummary(
  estimate: Pick<EstimateDraft, 'rooms' | 'commonItems' | 'discount' | 'advanceKopecks'>,
  estimateCalculation: TotalsCalculation,
): EstimateSummary {
  const { rooms, discount, advanceKopecks } = estimate
  const totals = estimateCalculation.computeEstimateTotals({
    items: pricedLines(estimate),
    discount,
    rooms,
  })
  const { totalKopecks, roomResults } = totals
  const remainder = estimateCalculation.computeRemainder({ totalKopecks, advanceKopecks })
  const counted = rooms.filter(isRoomCounted)
  const obstacles = {
    roomsWithoutItems: idsOf(counted.filter((room) => room.items.length === 0)),
    invalidMeasurementRooms: idsOf(counted.filter((room) => !isMeasurementValid(room.measurement))),
    unconfirmedMeasurementRooms: idsOf(
      counted.filter((room) => room.dimensionsConfirmed === false),
    ),
  }
  return {
    subtotalKopecks: totals.subtotalKopecks,
    roomsDiscountKopecks: totals.roomsDiscountKopecks,
    discountKopecks: totals.discountKopecks,
    discountError: totals.discountError,
    totalKopecks,
    advanceKopecks,
    remainderKopecks: remainder.remainderKopecks,
    remainderError: remainder.error,
    isComplete:
      totals.isComplete &&
      remainder.error === null &&
      counted.length > 0 &&
      !counted.some(isTinyRoom) &&
      Object.values(obstacles).every((ids) => ids.length === 0) &&
      totalKopecks > 0,
    roomsWithoutItems: obstacles.roomsWithoutItems,
    missingPriceCount: totals.missingPriceCount,
    invalidMeasurementRooms: obstacles.invalidMeasurementRooms,
    unconfirmedMeasurementRooms: obstacles.unconfirmedMeasurementRooms,
    excludedRooms: idsOf(rooms.filter((room) => !isRoomCounted(room))),
    roomDiscountErrors: roomResults.flatMap(({ id, includeInEstimate, discountError }) =>
      includeInEstimate && discountError !== null ? [{ id, error: discountError }] : [],
    ),
    roomResults,
    lineResults: totals.lineResults,
  }
}

/** Every line of the order with the room it belongs to; null marks the works for the whole object. */
export function allEstimateItems(
  estimate: Pick<EstimateDraft, 'rooms' | 'commonItems'>,
): (EstimateItem & { roomId: string | null })[] {
  return [
    ...estimate.rooms.flatMap((room) => room.items.map((item) => ({ ...item, roomId: room.id }))),
    ...estimate.commonItems.map((item) => ({ ...item, roomId: null })),
  ]
}

/** What a client sees through a fixed link: no trace of the rooms that are left out. */
export function clientEstimateView<
  Estimate extends Pick<EstimateDraft, 'rooms'> & { summary?: EstimateSummary },
>(estimate: Estimate): Estimate {
  const hiddenRooms = estimate.rooms.filter((room) => !isRoomCounted(room))
  if (hiddenRooms.length === 0) return estimate
  const { summary } = estimate
  return {
    ...estimate,
    rooms: estimate.rooms.filter(isRoomCounted),
    ...(summary && { summary: withoutRooms(summary, hiddenRooms) }),
  }
}

function withoutRooms(summary: EstimateSummary, hiddenRooms: EstimateRoom[]): EstimateSummary {
  const roomIds = new Set(idsOf(hiddenRooms))
  const lineIds = new Set(hiddenRooms.flatMap((room) => idsOf(room.items)))
  return {
    ...summary,
    excludedRooms: [],
    roomResults: summary.roomResults.filter(({ id }) => !roomIds.has(id)),
    lineResults: summary.lineResults.filter(({ id }) => !lineIds.has(id)),
  }
}

/** `allEstimateItems` without what a total does not need: copying whole lines takes half the time. */
function pricedLines({
  rooms,
  commonItems,
}: Pick<EstimateDraft, 'rooms' | 'commonItems'>): PricedLine[] {
  const linesOf = (items: EstimateItem[], roomId: string | null) =>
    items.map(({ id, quantity, unitPriceKopecks }) => ({ id, roomId, quantity, unitPriceKopecks }))
  return [...rooms.flatMap((room) => linesOf(room.items, room.id)), ...linesOf(commonItems, null)]
}

function idsOf(records: readonly { id: string }[]): string[] {
  return records.map(({ id }) => id)
}
