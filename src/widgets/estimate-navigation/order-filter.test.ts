/*
 * Runs the same three orders through each filter and expects the matching ones in their old order;
 * an unknown filter shows them all.
 */
import { expect, test } from 'vitest'
import { matchesOrderFilter } from './order-filter.ts'

/**
 * Months count from 0, so 2 is March. Half past midnight catches a "today" taken from UTC.
 */
const now = new Date(2026, 2, 5, 0, 30) // The night of 5 March on this device, maybe not in UTC.
const sent = { customer: { name: 'Анна', sentToClient: true as const, date: '2026-03-05' } }
const draft = { customer: { name: 'Олег', date: '2026-03-04' } }
const damaged = { damaged: true }

const cases: [filter: string, shown: object[]][] = [
  ['sent', [sent]],
  ['draft', [draft]],
  ['today', [sent]],
  ['all', [sent, draft, damaged]],
  ['something else', [sent, draft, damaged]],
]
for (const [filter, shown] of cases)
  test(`orders shown by "${filter}"`, () => {
    const orders = [sent, draft, damaged]
    expect(orders.filter((order) => matchesOrderFilter(order, filter, now))).toEqual(shown)
  })
