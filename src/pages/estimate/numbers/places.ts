// The numbers of an estimate that people type, each by its name, with what stands there now.

import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../../../core/estimate-model/types.ts'
import { circleDiameterMm } from '../../../core/measurement-plan/index.ts'
import { hasStartSizes, rectangleDimsFromRoom } from '../facts.ts'
import { SIZE_FIELDS, type SizeField } from '../rooms/room-dom.ts'

export interface NumberPlace {
  name: string
  value: string
}

/** What `value` says where the estimate has no number. */
export const NO_NUMBER = 'null'

const place = (name: string, value: unknown): NumberPlace => ({
  name,
  value: JSON.stringify(value ?? null),
})

/** The discount of a room or, without an id, of the whole order. */
export const discountOf = ({
  id = 'order',
  discount,
}: Partial<Pick<EstimateRoom, 'id'>> & Pick<EstimateDraft, 'discount'>) =>
  place(`discount of ${id}`, discount)
export const advanceOf = ({ advanceKopecks }: Pick<EstimateDraft, 'advanceKopecks'>) =>
  place('advance', advanceKopecks)
export const quantityOf = ({ id, quantity }: Pick<EstimateItem, 'id' | 'quantity'>) =>
  place(`quantity of ${id}`, quantity)
export const priceOf = ({ id, unitPriceKopecks }: Pick<EstimateItem, 'id' | 'unitPriceKopecks'>) =>
  place(`price of ${id}`, unitPriceKopecks)
export const heightOf = ({ id, measurement }: EstimateRoom, heightMm = measurement.heightMm) =>
  place(`height of ${id}`, heightMm)
export const canvasOf = ({ id, production }: EstimateRoom, widthCm = production?.canvasWidthCm) =>
  place(`canvas of ${id}`, widthCm)

/** Only the fields of the room's own shape have a number. */
export function sizeOf(room: EstimateRoom, field: SizeField): NumberPlace {
  const size = hasStartSizes(room) ? null : rectangleDimsFromRoom(room)
  const sizes = {
    lengthInput: size?.lengthM,
    widthInput: size?.widthM,
    diameterInput: circleDiameterMm(room.measurement.vertices),
  }
  return place(`${field} of ${room.id}`, sizes[field])
}

// --- All numbers of a room, and of the order

const numbersOf = (item: EstimateItem) => [quantityOf(item), priceOf(item)]

/** The numbers on a room's tab "Смета" that count in the price. */
export const estimateNumbersIn = (room: EstimateRoom) => [
  discountOf(room),
  ...room.items.flatMap(numbersOf),
]

/** The numbers of a room that count in the price. */
export const pricedNumbersIn = (room: EstimateRoom) => [
  ...SIZE_FIELDS.map((field) => sizeOf(room, field)),
  ...estimateNumbersIn(room),
]

export const orderNumbersIn = (draft: EstimateDraft) => [
  discountOf(draft),
  advanceOf(draft),
  ...draft.commonItems.flatMap(numbersOf),
]

export const numbersIn = (room: EstimateRoom) => [
  heightOf(room),
  canvasOf(room),
  ...pricedNumbersIn(room),
]

export const allNumbersIn = (draft: EstimateDraft) => [
  ...orderNumbersIn(draft),
  ...draft.rooms.flatMap(numbersIn),
]
