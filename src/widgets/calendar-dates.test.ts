/*
 * Checks the parsing of date texts, the grid of six weeks and the adding of days at their edges:
 * leap days, the first and last year, and changes of the clocks.
 */
import { expect, test } from 'vitest'
import { addDays, calendarMonth, calendarValue, parseCalendarDate } from './calendar-dates.ts'

const valid = ['2024-02-29', '0001-01-01', '0026-07-01', '9999-12-31']
/**
 * A day that does not exist rolls over, 2025-02-29 to the first of March, and is refused because
 * its text no longer matches.
 */
const invalid = [
  '2025-02-29',
  '2026-13-01',
  '2026-00-10',
  '2026-01-00',
  '0000-01-01',
  '2026-1-5',
  ' 2026-01-05',
  '10000-01-01',
  '',
  undefined,
]

test('only a real day of the years 1 to 9999 is a date', () => {
  for (const text of valid) expect(calendarValue(parseCalendarDate(text) as Date)).toBe(text)
  for (const text of invalid) expect(parseCalendarDate(text), `"${text}"`).toBeNull()
})

/**
 * For March 2026 the first is a Sunday, six days after Monday, so the grid starts on 23 February.
 * The last grid runs on into the year 10000, which the parser itself would refuse.
 */
const months: [month: string, first: string, last: string][] = [
  ['2026-06-15', '2026-06-01', '2026-07-12'], // begins on a Monday
  ['2026-03-31', '2026-02-23', '2026-04-05'], // begins on a Sunday; the clocks change
  ['0001-01-01', '0001-01-01', '0001-02-11'],
  ['9999-12-31', '9999-11-29', '10000-01-09'],
]
for (const [month, first, last] of months)
  test(`six weeks around ${month}`, () => {
    const days = calendarMonth(month)
    expect([days.length, new Set(days).size]).toEqual([42, 42])
    expect([days[0], days.at(-1)]).toEqual([first, last])
  })

test('no calendar without a date', () => {
  expect(() => calendarMonth('2026-02-30')).toThrow('Некорректная дата календаря')
})

test('the day after New Year’s Eve is in the next year', () => {
  const eve = parseCalendarDate('2026-12-31') as Date
  expect(calendarValue(addDays(eve, 1))).toBe('2027-01-01')
})
