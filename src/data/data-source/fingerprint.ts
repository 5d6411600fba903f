// One text for everything that an employee typed into an estimate: two documents differ in their
// input exactly when the texts differ. Documents from any version of the app come here, so no field
// is taken for granted.

import { USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import {
  customerOf,
  lineTextsOf,
  orderNotesOf,
  roomTextsOf,
} from '../../core/estimate-model/index.ts'
import { type Fields, fieldsOf, listOf } from '../../core/unknown-values.ts'

/**
 * Ids, revisions, totals and attachments stay out, because the store completes them. Rows without a
 * name stay in: the store refuses them, so the unsaved copy is their only home.
 */
export const draftFingerprint = (estimate: unknown): string =>
  JSON.stringify(draftInput(estimate as Fields))

function draftInput({ customer, notes, discount, advanceKopecks, commonItems, rooms }: Fields) {
  const { name, phone, address, date, employee } = fieldsOf(customer)
  return {
    customer: [name, phone, address, date, employee].map(textOf),
    notes: textOf(notes),
    discount: discountInput(discount),
    advance: numberOf(advanceKopecks) || 0,
    commonItems: itemsInput(commonItems),
    rooms: (rooms as Fields[]).map(roomInput),
  }
}

/**
 * Whether two versions are one document, whoever has stored them: with the same input, currency and mark "sent
 * to the client", and with the same rooms and lines, not others that look alike. What only newer apps know is
 * left out. A damaged document is like no other.
 */
export function isSameDocument(one: unknown, other: unknown): boolean {
  try {
    if (wholeText(one) !== wholeText(other)) return false
    const ids = idsIn(other)
    return idsIn(one).every((id, place) => id === ids[place])
  } catch {
    return false
  }
}

const wholeText = (document: unknown) => JSON.stringify(wholeInput(document as Fields))

/** A document's input in one form, whether a page, the phone or the service has stored it. */
export function wholeInput(document: Fields) {
  const { currency, rooms, commonItems } = document
  const customer = customerOf(document)
  return {
    currency: currency || USUAL_CURRENCY,
    sentToClient: customer.sentToClient === true,
    ...draftInput({
      ...document,
      customer,
      notes: orderNotesOf(document),
      rooms: (rooms as Fields[]).map((room) => ({ ...asKept(room), items: linesIn(room.items) })),
      commonItems: linesIn(commonItems),
    }),
  }
}

/** A room as every store keeps it: what a store cuts off or fills in, nobody has typed. */
const asKept = (room: Fields): Fields => ({
  ...room,
  ...roomTextsOf(room),
  activeMeasurementSource: room.activeMeasurementSource || 'sketch',
})

const linesIn = (items: unknown): Fields[] =>
  listOf(items)
    .map(fieldsOf)
    .map((line) => (isNamed(line) ? { ...line, ...lineTextsOf(line) } : line))

const isNamed = ({ label }: Fields) => textOf(label) !== ''

/** The ids of all rooms and lines, but for nameless lines, which no store keeps. */
function idsIn(document: unknown): unknown[] {
  const { rooms, commonItems } = fieldsOf(document)
  const owners = [...listOf(rooms).map(fieldsOf), { id: null, items: commonItems }]
  return owners.flatMap(({ id, items }) => [id, ...namedLines(items).flatMap(idsOfLine)])
}

/** The line's own id, and that of its entry in the price list. */
const idsOfLine = ({ id, priceItemId }: Fields) => [id, priceItemId || null]

const namedLines = (items: unknown) => linesIn(items).filter(isNamed)

/** What people have put into a room, in a text that does not tell who has stored it. */
export const roomContent = (room: object): string =>
  JSON.stringify(roomInput({ ...asKept(room as Fields), items: [] })) +
  linesContent((room as Fields).items)

/** Leaves out lines without a name: they are still being typed. */
export function linesContent(items: unknown): string {
  const lines = namedLines(items)
  return JSON.stringify([itemsInput(lines), lines.map(idsOfLine)])
}

/** Empties a quantity that follows the room's shape: nobody has typed it. */
export const withoutLinkedQuantity = <Line extends { quantitySource?: unknown }>(line: Line) =>
  (line.quantitySource || 'manual') === 'manual' ? line : { ...line, quantity: null }

/** The same text for the same content; what is empty in it does not count. */
export const contentText = (value: unknown): string => JSON.stringify(canonical(value))

/** A value in a form where equal content gives equal JSON; whatever is empty gives null. */
export function canonical(value: unknown): unknown {
  if (!isFilled(value)) return null
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value)) return value.length > 0 ? value.map(canonical) : null
  if (typeof value !== 'object') return value
  const entries = Object.entries(value as Fields)
    .map(([key, inner]) => [key, canonical(inner)] as const)
    .filter(([, inner]) => inner !== null)
    .sort(([a], [b]) => (a < b ? -1 : 1))
  return entries.length > 0 ? Object.fromEntries(entries) : null
}

function roomInput(room: Fields) {
  const measurement = fieldsOf(room.measurement)
  return {
    name: textOf(room.name),
    ceiling: textOf(room.ceilingSelection),
    notes: textOf(room.notes),
    included: room.includeInEstimate !== false,
    confirmed: room.dimensionsConfirmed !== false,
    discount: discountInput(room.discount),
    mode: measurement.mode || null,
    height: numberOf(measurement.heightMm),
    vertices: (measurement.vertices as Fields[]).map(vertexInput),
    cutouts: listOf(measurement.cutouts).map((cutout) =>
      canonical({ ...fieldsOf(cutout), id: null }),
    ),
    items: itemsInput(room.items),
    production: canonical(room.production),
    sketch: canonical(room.contourSketch),
    contourMeasurement: canonical(room.contourMeasurement),
    source: room.activeMeasurementSource || null,
    ceilingZones: canonical(room.ceilingZones),
    openings: canonical(room.openings),
    obstacles: canonical(room.obstacles),
  }
}

function vertexInput({ xMm, yMm, arc }: Fields) {
  const { sagittaMm, side } = fieldsOf(arc)
  return [numberOf(xMm), numberOf(yMm), arc ? [numberOf(sagittaMm), side] : null]
}

function itemsInput(items: unknown) {
  return listOf(items)
    .map(fieldsOf)
    .filter((item) => !isBlankItem(item))
    .map(({ label, unit, quantity, quantitySource, unitPriceKopecks, notes }) => [
      textOf(label),
      textOf(unit),
      numberOf(quantity) ?? (isFilled(quantity) ? String(quantity) : null),
      quantitySource || 'manual',
      numberOf(unitPriceKopecks),
      textOf(notes),
    ])
}

/** A price of 0 is input, a quantity of 0 is what an empty row shows. */
function isBlankItem({ label, unitPriceKopecks, quantity, notes }: Fields): boolean {
  const hasQuantity = isFilled(quantity) && Number(quantity) !== 0
  return !textOf(label) && !isFilled(unitPriceKopecks) && !hasQuantity && !textOf(notes)
}

function discountInput(discount: unknown) {
  const { type, kopecks, percent } = fieldsOf(discount)
  return type ? [type, numberOf(kopecks), numberOf(percent)] : null
}

function isFilled(value: unknown): boolean {
  return value !== undefined && value !== null && value !== ''
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

function numberOf(value: unknown): number | null {
  const number = isFilled(value) ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}
