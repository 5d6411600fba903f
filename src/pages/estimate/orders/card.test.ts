/*
 * Checks the text and markup that a saved order yields, and the search that finds it. Card tests
 * vary one sample order, compare the visible words, and look into the markup for links, outlines
 * and attributes that words cannot show. Search tests go through tables of typed texts, each with
 * the orders or phones it must find.
 */
import { expect, test, vi } from 'vitest'
import type { EstimateListRow } from '../../../data/data-source/contract.ts'
import { newRoom, rectangle, roomOf, wordsOf } from '../rooms/sample-room.ts'
import {
  estimateOptionLabel,
  isFoundBy,
  isPartOfPhone,
  orderCardMarkup,
  telHrefForPhone,
} from './card.ts'

/**
 * A square of 3 by 3 metres, which gives the 9,00 м² and 12,00 м expected on the card.
 */
const measured = roomOf(rectangle(3000, 3000))

/**
 * The name has spaces around it to be trimmed, the second room still has its starting sizes, and 1
 * 234 550 kopecks must read as 12 345,50.
 */
const order: EstimateListRow = {
  id: 'e1',
  number: 12,
  currency: 'KZT',
  customer: { name: ' Анна ', phone: '+7 (900) 123-45-67', address: 'Мира, 5', date: '2026-03-05' },
  rooms: [measured, newRoom()],
  summary: { totalKopecks: 1_234_550 },
}

test('a card tells whose order it is, what was measured and what it costs', () => {
  const markup = orderCardMarkup(order)
  expect(wordsOf(markup)).toBe(
    '№ 12 · Анна Черновик Мира, 5 · Замер: 05.03.2026 2 помещения · 9,00 м² · 12,00 м · 12 345,50 ₸',
  )
  expect(markup).toContain('href="tel:+79001234567"')
  // Nobody has measured the second room: its square is no outline.
  expect(markup.match(/<path/g)).toHaveLength(1)
})

test('more than four rooms are counted, not drawn', () => {
  // Six rooms give four outlines and a last square with "+2".
  const markup = orderCardMarkup({ ...order, rooms: Array(6).fill(measured) })
  expect(markup.match(/<path/g)).toHaveLength(4)
  expect(wordsOf(markup)).toMatch(/^\+2 /)
})

test('a record without figures or contacts lacks just these', () => {
  const markup = orderCardMarkup({ id: 'e2', customer: { phone: 'нет' } })
  expect(wordsOf(markup)).toBe('Без названия Черновик Адрес не указан · Дата замера не указана')
  // The closing quote matters: without it the text would also match the class of the surrounding
  // block, "estimate-order-actions".
  expect(markup).not.toContain('estimate-order-action"')
})

test('an address without a house offers no route', () => {
  const markup = orderCardMarkup({ ...order, customer: { address: 'Тверская' } })
  expect(markup).toContain('title="Уточните адрес: улица и дом"')
  // This customer has no phone, so any link found here could only be the route.
  expect(markup).not.toContain('<a ')
})

test('a damaged record says why and cannot be opened', () => {
  const markup = orderCardMarkup({ ...order, damaged: true, readError: 'нет данных' })
  expect(wordsOf(markup)).toContain('Смета повреждена, открыть не получится: нет данных')
  expect(markup).toContain('tabindex="-1" aria-disabled="true"')
  expect(markup).not.toContain('<path')
})

test('a damaged order with unsent work leads to the choice between its versions', () => {
  // Damage alone takes the card out of the tab order; the conflict puts it back, since a press now
  // has somewhere to lead.
  const markup = orderCardMarkup({ ...order, damaged: true, syncState: 'conflict' })
  expect(wordsOf(markup)).toContain('Нажмите, чтобы сравнить её с версией сервера.')
  expect(markup).toContain('tabindex="0">')
})

test('an order that cannot be drawn counts as damaged, and leaves the others on the screen', () => {
  // The failure is provoked, so its report is kept out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A null corner makes the drawing throw, which sends the card through its second, damaged
  // rendering.
  const broken = { ...measured, measurement: { ...measured.measurement, vertices: [null] } }
  const markup = orderCardMarkup({ ...order, rooms: [broken as unknown as typeof measured] })
  vi.restoreAllMocks()
  expect(wordsOf(markup)).toMatch(/^№ 12 · Анна .*Смета повреждена, открыть не получится$/)
  expect(markup).toContain('data-damaged="true"')
})

test('nothing typed by a client becomes markup', () => {
  // The quote would end an attribute and the tag would open an element, so one text tries both
  // places. The record is marked as damaged because only then is its read error printed.
  const evil = '"><img src=x onerror=alert(1)>'
  const markup = orderCardMarkup({
    id: evil,
    customer: { name: evil, address: `${evil} 5, 7`, phone: evil },
    syncLabel: evil,
    damaged: true,
    readError: evil,
  })
  expect(markup).not.toContain('<img')
})

test('what a phone field gives to dial', () => {
  expect(telHrefForPhone('8 (900) 123-45-67')).toBe('tel:89001234567')
  expect(telHrefForPhone('спросить')).toBe('')
})

test('an order is found by the number that rings, however its phone was typed', () => {
  // The last two must fail: "9001" has only four digits, and "900123x" holds a letter. "+7 (900)
  // 1" just passes with five digits, and is then sought as "9001".
  const typed = ['+79001234567', '89001234567', '900 123', '+7 (900) 1', '9001', '900123x']
  const phones = ['8 (900) 123-45-67', '+7 900 123 45 67']
  const found = phones.map((phone) => typed.filter((digits) => isPartOfPhone(digits, phone)))
  const expected = ['+79001234567', '89001234567', '900 123', '+7 (900) 1']
  expect(found).toEqual([expected, expected])
})

test('an order is found by what stands on its card, with commas or without', () => {
  // The second order has the number 14 but "№ 4" in its name, so "№ 4" finds one order by number
  // and the other by its words. "№ 1" finds neither, as a number must match whole.
  const flat = { id: 'e4', number: 4, customer: { name: 'Анна', address: 'ул. Ленина, 15, кв. 4' } }
  const orders = [flat, { ...flat, number: 14, customer: { name: 'Семёнов, № 4, зал' } }]
  const cases: [typed: string, found: number[]][] = [
    ['№ 4', [4, 14]],
    ['№14', [14]],
    ['№', [4, 14]],
    ['№ 1', []],
    ['ленина 15', [4]],
    ['Ленина,15 ', [4]],
    ['№ 4 зал', [14]],
    ['семенов', [14]],
    ['СЕМЁНОВ', [14]],
    ['Лёнина', [4]],
    ['15 кв. 5', []],
  ]
  for (const [typed, found] of cases)
    expect([typed, orders.filter((order) => isFoundBy(typed, order)).map((o) => o.number)]).toEqual(
      [typed, found],
    )
})

test('an entry of the plain list', () => {
  expect(estimateOptionLabel('Анна', '2026-03-05', 12)).toBe('№ 12 · Анна · Замер: 05.03.2026')
  // A missing number leaves no separator behind.
  expect(estimateOptionLabel('', '', null)).toBe('Без названия · Дата замера не указана')
})
