// Documents as earlier versions of the app stored them, completed with what the pages rely on. What is
// there stays as it is, whether it can be read or not.

import { USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import { startMeasurement } from '../../core/estimate-model/index.ts'
import { type Fields, fieldsOf, isPlainRecord, listOf } from '../../core/unknown-values.ts'

export const CUSTOMER_TEXTS = ['name', 'phone', 'address', 'date', 'employee'] as const

export function completeDocument(document: Fields): Fields {
  const { currency, customer, rooms, commonItems, discount, advanceKopecks, notes } = document
  return {
    ...document,
    currency: currency ?? USUAL_CURRENCY,
    customer: completeCustomer(customer ?? {}),
    rooms: listOf(rooms).filter(isPlainRecord).map(completeRoom),
    commonItems: commonItems ?? [],
    discount: discount ?? null,
    advanceKopecks: advanceKopecks ?? 0,
    notes: notes ?? '',
  }
}

function completeCustomer(customer: unknown): unknown {
  if (!isPlainRecord(customer)) return customer
  const texts = CUSTOMER_TEXTS.map((name) => [name, customer[name] ?? ''])
  return { ...Object.fromEntries(texts), ...customer }
}

function completeRoom(room: Fields): Fields {
  const complete = { ...room, items: room.items ?? [] }
  const hasContour = Boolean(fieldsOf(room.measurement).vertices)
  return hasContour ? complete : { ...complete, ...unmeasured() }
}

const unmeasured = () => ({
  measurement: startMeasurement(),
  activeMeasurementSource: 'sketch',
  dimensionsConfirmed: false,
})
