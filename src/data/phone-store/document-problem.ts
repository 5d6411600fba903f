// Tells a damaged document from a sound one, by what would stop the pages: a list without its records,
// or a number where a text belongs. What the service would refuse is no damage.

import { USUAL_CURRENCY, validEstimateCurrency } from '../../core/estimate-calculation/index.ts'
import { type Fields, isPlainRecord, isRecordList } from '../../core/unknown-values.ts'
import { CUSTOMER_TEXTS } from './earlier-documents.ts'

const TEXT = {
  badCurrency: 'Неверная валюта сметы.',
  badCustomer: 'Данные клиента повреждены.',
  badNotes: 'Заметки к смете повреждены.',
  badCommonItems: 'Список общих работ повреждён.',
  badRooms: 'Список помещений повреждён.',
  badRoomItems: (room: string) => `Список работ помещения «${room}» повреждён.`,
  badMeasurement: (room: string) => `Замер помещения «${room}» повреждён.`,
}

/** What makes a document unfit to be opened or sent, or null. */
export function storedDocumentProblem(document: Fields): string | null {
  const { currency, customer, notes, commonItems, rooms } = document
  if (!validEstimateCurrency(currency ?? USUAL_CURRENCY)) return TEXT.badCurrency
  if (!isAbsent(customer) && !hasTexts(customer, CUSTOMER_TEXTS)) return TEXT.badCustomer
  if (!isText(notes)) return TEXT.badNotes
  if (commonItems !== undefined && !isItemList(commonItems)) return TEXT.badCommonItems
  if (!Array.isArray(rooms)) return TEXT.badRooms
  for (const room of rooms) {
    if (!hasTexts(room, ['id', 'name', 'notes', 'ceilingSelection'])) return TEXT.badRooms
    const name = String(room.name || room.id || '?')
    if (room.items !== undefined && !isItemList(room.items)) return TEXT.badRoomItems(name)
    if (!isMeasurement(room)) return TEXT.badMeasurement(name)
  }
  return null
}

function isMeasurement({ measurement, contourSketch, contourMeasurement }: Fields): boolean {
  return (
    hasLists(measurement, ['vertices', 'cutouts']) &&
    hasLists(contourSketch, ['points']) &&
    (isAbsent(contourMeasurement) || isDrawingMeasured(contourMeasurement))
  )
}

/** Opened without its lengths or right angles, a drawing would lose them for everybody with the next edit. */
const isDrawingMeasured = (measurement: unknown) =>
  isPlainRecord(measurement) &&
  isPlainRecord(measurement.edges) &&
  isPlainRecord(measurement.angles)

/** A record or a list that is absent has never been filled in, which is no damage. */
function hasLists(value: unknown, names: readonly string[]): boolean {
  if (isAbsent(value)) return true
  return (
    isPlainRecord(value) &&
    names.every((name) => isAbsent(value[name]) || isRecordList(value[name]))
  )
}

function isItemList(value: unknown): boolean {
  return Array.isArray(value) && value.every((item) => hasTexts(item, ['label', 'unit', 'notes']))
}

function hasTexts(value: unknown, names: readonly string[]): value is Fields {
  return isPlainRecord(value) && names.every((name) => isText(value[name]))
}

const isText = (value: unknown) => isAbsent(value) || typeof value === 'string'
const isAbsent = (value: unknown) => value === undefined || value === null
