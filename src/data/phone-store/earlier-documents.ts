// Documents as earlier versions of the app stored them, completed with what the pages rely on. What is
// there stays as it is, whether it can be read or not.

import { buildRectangle } from '../../core/measurement-plan/index.ts'
import { type Fields, fieldsOf, isPlainRecord, listOf } from '../../core/unknown-values.ts'

export const CUSTOMER_TEXTS = ['name', 'phone', 'address', 'date', 'employee'] as const

/** The square that every new room holds until somebody measures it. */
const START_SIDE_MM = 3000

export function completeDocument(document: Fields): Fields {
  const { currency, customer, rooms, commonItems, discount, advanceKopecks, notes } = document
  return {
    ...document,
    currency: currency ?? 'RUB',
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
  measurement: {
    mode: 'rectangle',
    vertices: buildRectangle({ lengthMm: START_SIDE_MM, widthMm: START_SIDE_MM }),
    heightMm: null,
    validationStatus: 'ok',
    validationError: null,
    calculated: null,
  },
  activeMeasurementSource: 'sketch',
  dimensionsConfirmed: false,
})
