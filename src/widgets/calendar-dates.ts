// Calendar dates as texts like 2026-03-05, and the month around one.

/** A date is held at noon: adding whole days then never slips at a change of the clocks. */
const NOON = 12
const DAYS_IN_GRID = 42

const longDate = new Intl.DateTimeFormat('ru-RU', {
  day: 'numeric',
  month: 'long',
  year: 'numeric',
})

export function localDate(year: number, monthIndex: number, day: number): Date {
  const date = new Date(2000, 0, 1, NOON)
  date.setFullYear(year, monthIndex, day) // The constructor would take year 26 for 1926.
  return date
}

/** Null for anything but a real day of the years 1 to 9999. */
export function parseCalendarDate(value: string | null | undefined): Date | null {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(value ?? '') ?? []
  if (Number(year) < 1 || year === undefined) return null
  const date = localDate(Number(year), Number(month) - 1, Number(day))
  return calendarValue(date) === value ? date : null // The thirtieth of February is a day of March.
}

export function calendarValue(date: Date): string {
  const pad = (number: number, digits: number) => String(number).padStart(digits, '0')
  return [pad(date.getFullYear(), 4), pad(date.getMonth() + 1, 2), pad(date.getDate(), 2)].join('-')
}

export function calendarCaption(value: string | null | undefined): string {
  const date = parseCalendarDate(value)
  return date ? longDate.format(date) : 'Выбрать дату'
}

/** Six weeks from the Monday on or before the first of the month. */
export function calendarMonth(value: string): string[] {
  const date = parseCalendarDate(value)
  if (!date) throw new Error('Некорректная дата календаря')
  const first = localDate(date.getFullYear(), date.getMonth(), 1)
  const daysSinceMonday = (first.getDay() + 6) % 7
  return Array.from({ length: DAYS_IN_GRID }, (_, index) =>
    calendarValue(addDays(first, index - daysSinceMonday)),
  )
}

export const addDays = (date: Date, days: number) =>
  localDate(date.getFullYear(), date.getMonth(), date.getDate() + days)
