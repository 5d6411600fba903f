// What the panel of a conflict says of its two versions: first where they differ, then each in short.

import { estimateCurrencyLabel, roundQuantity } from '../core/estimate-calculation/index.ts'
import type {
  ConflictDescription,
  ConflictDifferences,
  ConflictVersionSummary,
  OrderPlace,
  RoomPlace,
} from '../data/sync/types.ts'
import { el } from './dom.ts'

const TEXT = {
  onPhone: 'На телефоне',
  deletedOnServer: 'На сервере (удалена)',
  // A null revision reads as a question mark; revision 0 would still be printed, since ?? replaces
  // just null and undefined.
  onServer: (revision: number | null) => `На сервере (версия ${revision ?? '?'})`,
  noVersion: 'Нет (удалена на сервере или ещё не получена).',
  phone: 'Телефон',
  address: 'Адрес',
  date: 'Дата замера',
  employee: 'Замерщик',
  advance: 'Аванс',
  notes: 'Заметки',
  // This text is also the key under which detailsOf collects a room's notes, so rooms of one name
  // meet under one key.
  roomNotes: (room: string) => `${room}, заметки`,
  wholeOrder: 'Объект в целом',
  // Starts with a comma because it follows straight after the bold name of the room or of the
  // whole order.
  differs: (places: string) => `, отличается: ${places}`,
  onlyIn: { local: ': есть только на телефоне', server: ': есть только на сервере' },
}

/** Words and order are those of the room's own screens. */
const ROOM_PLACES: Record<RoomPlace, string> = {
  name: 'название',
  mode: 'размеры',
  vertices: 'размеры',
  contourMeasurement: 'размеры',
  source: 'размеры',
  confirmed: 'размеры',
  sketch: 'чертёж',
  height: 'высота',
  cutouts: 'вырезы',
  ceilingZones: 'уровни потолка',
  openings: 'двери и окна',
  obstacles: 'препятствия',
  ceiling: 'материал потолка',
  items: 'работы и цены',
  discount: 'скидка',
  included: 'включение в смету',
  production: 'данные для цеха',
  notes: 'заметки',
}

/**
 * The order of the keys is the order of the words on screen, because wordsOf walks the table and
 * not the list it is given.
 */
const ORDER_PLACES: Record<OrderPlace, string> = {
  customer: 'данные клиента',
  rooms: 'порядок помещений',
  commonItems: 'общие работы и цены',
  discount: 'скидка',
  advance: 'аванс',
  currency: 'валюта',
  sentToClient: 'отметка об отправке клиенту',
  notes: 'заметки',
}

/**
 * The two cards are compared in opposite directions, so each marks what is its own. For a version
 * deleted on the server the second card gets null and says that there is none, while the phone's
 * card is still compared with whatever `server` holds.
 */
export function versionsOf(conflict: ConflictDescription): HTMLElement[] {
  const { kind, serverRevision, local, server, differences } = conflict
  const lines = differences ? differenceLines(differences) : []
  return [
    ...lines.map(([owner, text]) => el('p', {}, el('b', {}, owner), text)),
    versionCard(TEXT.onPhone, local, server),
    kind === 'deleted_on_server'
      ? versionCard(TEXT.deletedOnServer, null)
      : versionCard(TEXT.onServer(serverRevision), server, local),
  ]
}

/** One line for each room, and one for what belongs to no room. */
export function differenceLines({
  order,
  rooms,
}: ConflictDifferences): [owner: string, text: string][] {
  // A room that exists on one side has no places to compare, so onlyIn is looked at first.
  const ofRooms = rooms.map((room): [string, string] => [
    room.name,
    room.onlyIn ? TEXT.onlyIn[room.onlyIn] : TEXT.differs(wordsOf(room.places, ROOM_PLACES)),
  ])
  // Without differences in the order itself its line is left out; otherwise it would end in an
  // empty list.
  if (order.length === 0) return ofRooms
  return [...ofRooms, [TEXT.wholeOrder, TEXT.differs(wordsOf(order, ORDER_PLACES))]]
}

function wordsOf<Place extends string>(places: Place[], words: Record<Place, string>): string {
  // Filtering the table's own keys gives a fixed order and drops a place the table doesn't know.
  // The set then merges equal words: cutouts, vertices, contourMeasurement and height give
  // «размеры, высота, вырезы».
  const known = Object.keys(words) as Place[]
  const found = known.filter((place) => places.includes(place)).map((place) => words[place])
  return [...new Set(found)].join(', ')
}

/** Marks the lines in which the version differs from the other one. */
function versionCard(
  title: string,
  version: ConflictVersionSummary | null,
  other: ConflictVersionSummary | null = null,
): HTMLElement {
  const lines = version ? versionLines(version) : [TEXT.noVersion]
  // With nothing to compare with, the lines are compared with themselves, so none is marked. Lines
  // match as whole text at any position, so a room that merely moved in the list is not marked
  // either.
  const otherLines = other ? versionLines(other) : lines
  const differences = version && other ? differingDetails(version, other) : []
  return el(
    'div',
    { className: 'estimate-conflict-version' },
    el('h3', {}, title),
    ...lines.map((line) =>
      el('p', { className: otherLines.includes(line) ? '' : 'is-different' }, line),
    ),
    ...differences.map((line) => el('p', { className: 'is-different' }, line)),
  )
}

export function versionLines(version: ConflictVersionSummary): string[] {
  const { customerName, totalKopecks, currency, rooms, commonItems } = version
  // Null is the unknown total here; a total of zero is printed as an amount, unlike a zero advance
  // in detailsOf.
  return [
    `Объект: ${customerName || 'Без названия'}`,
    `Итог: ${totalKopecks === null ? '—' : moneyText(totalKopecks, currency)}`,
    ...rooms.map(
      ({ name, areaM2, perimeterM, items }) =>
        `${name}: ${sizeText(areaM2, 'м²')}, периметр ${sizeText(perimeterM, 'м')}, строк работ ${items}`,
    ),
    `Общих работ: ${commonItems}`,
  ]
}

/** The details that would be lost with this version; equal ones would only hide them. */
export function differingDetails(
  version: ConflictVersionSummary,
  other: ConflictVersionSummary,
): string[] {
  const [own, others] = [detailsOf(version), detailsOf(other)]
  // Names are gathered from both versions, so a note that exists just in the other one still gets
  // a line here, with a dash. A missing detail and an empty one count as equal. The text shows
  // this version's value; swapping the arguments gives the lines for the other card.
  return [...new Set([...own.keys(), ...others.keys()])]
    .filter((name) => (own.get(name) ?? '') !== (others.get(name) ?? ''))
    .map((name) => `${name}: ${own.get(name) || '—'}`)
}

function detailsOf(version: ConflictVersionSummary): Map<string, string> {
  const { customer, advanceKopecks, currency, notes, rooms } = version
  // An ISO date is turned round, 2026-05-04 into 04.05.2026, and an empty one stays empty. A zero
  // advance becomes empty text, so it reads as a dash and not as a sum.
  const details = new Map([
    [TEXT.phone, customer.phone],
    [TEXT.address, customer.address],
    [TEXT.date, customer.date.split('-').reverse().join('.')],
    [TEXT.employee, customer.employee],
    [TEXT.advance, advanceKopecks ? moneyText(advanceKopecks, currency) : ''],
    [TEXT.notes, notes],
  ])
  for (const room of rooms) {
    const name = TEXT.roomNotes(room.name)
    const texts = [details.get(name), room.notes] // Two rooms may have one name.
    // Notes of a second room with the same name are appended: «a» and «b» give «a; b». Dropping
    // empty parts first avoids a stray separator when either has none.
    details.set(name, texts.filter(Boolean).join('; '))
  }
  return details
}

const moneyText = (kopecks: number, currency: string) =>
  `${(kopecks / 100).toLocaleString('ru-RU', { maximumFractionDigits: 2 })} ${estimateCurrencyLabel(currency)}`

/**
 * Two decimals are kept even for whole numbers, so 16 reads 16,00. Zero is a size like any other;
 * null alone gives the dash.
 */
const sizeText = (value: number | null, unit: string) =>
  value === null ? '—' : `${roundQuantity(value).toFixed(2).replace('.', ',')} ${unit}`
