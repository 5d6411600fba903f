/*
 * Checks which parts of an estimate count as changed when two versions are compared. One table
 * applies an edit to a fresh draft and names the parts whose marks must differ from an untouched
 * draft. The other sends a draft through `draftOf` and expects the cleaned result to count as the
 * same document.
 */
import { expect, test } from 'vitest'
import { draftOf, lineWith } from '../../../core/estimate-model/sample.ts'
import type { EstimateDraft, EstimateItem } from '../../../core/estimate-model/types.ts'
import { isSameDocument } from '../../../data/data-source/fingerprint.ts'
import { emptyDraft } from '../facts.ts'
import { rectangle, roomOf } from '../rooms/sample-room.ts'
import { changedParts } from './part-marks.ts'

const line = (id: string) => lineWith({ id }) as unknown as EstimateItem
const room = (id: string) => ({ ...roomOf(rectangle(4000, 3000)), id, items: [line(`of ${id}`)] })
/**
 * A function, not a constant: the changes below mutate nested rooms and lines in place, so both
 * sides of a comparison need objects of their own.
 */
const before = (): EstimateDraft => ({
  ...emptyDraft(),
  notes: 'Ключ',
  rooms: [room('hall'), room('bath')],
  commonItems: [line('visit')],
})

/**
 * Expected parts stand in sorted order, because the result is sorted before it is compared:
 * 'customer phone' comes before 'order advanceKopecks'.
 */
const cases: [what: string, change: (draft: EstimateDraft) => unknown, parts: string[]][] = [
  ['nothing', () => {}, []],
  ['a blank at the end of a text', (draft) => (draft.notes += ' '), []],
  [
    'a line that has no name yet',
    ({ rooms }) => rooms[0]?.items.push({ ...line('new'), label: '' }),
    [],
  ],
  ['a discount', (draft) => (draft.discount = { type: 'percent', percent: 5 }), ['order discount']],
  [
    'an advance and a phone number',
    (draft) => (Object.assign(draft, { advanceKopecks: 5 }).customer.phone = '+7'),
    ['customer phone', 'order advanceKopecks'],
  ],
  [
    'a price',
    ({ rooms }) => Object.assign(rooms[1]?.items[0] ?? {}, { unitPriceKopecks: 5 }),
    ['bath'],
  ],
  [
    'a height',
    ({ rooms }) => Object.assign(rooms[0]?.measurement ?? {}, { heightMm: 2500 }),
    ['hall'],
  ],
  ['works of the object', ({ commonItems }) => commonItems.pop(), ['common works']],
  [
    'a room more and one less',
    ({ rooms }) => rooms.splice(0, 1, room('kitchen')),
    ['hall', 'kitchen'],
  ],
]
for (const [what, change, parts] of cases)
  test(`the parts that ${what} changes: ${parts.join(', ') || 'none'}`, () => {
    const after = before()
    change(after)
    expect([...changedParts(before(), after)].sort()).toEqual(parts)
  })

/**
 * The room name has 25 × 4 = 100 characters before its 7-character suffix, the customer name 37 ×
 * 4 = 148.
 */
const cleaned: [what: string, change: (draft: EstimateDraft) => unknown][] = [
  ['a unit of one blank', ({ commonItems }) => Object.assign(commonItems[0] ?? {}, { unit: ' ' })],
  ['a phone number of one blank', ({ customer }) => Object.assign(customer, { phone: ' ' })],
  ['notes of one blank', (draft) => (draft.notes = ' ')],
  [
    'the long name of a copied room',
    ({ rooms }) => Object.assign(rooms[0] ?? {}, { name: `${'Зал '.repeat(25)}(копия)` }),
  ],
  [
    'the long name of a copied order',
    ({ customer }) => Object.assign(customer, { name: `${'Дом '.repeat(37)}(копия)` }),
  ],
]
test.each(cleaned)('%s, which the service has only cleaned, is no difference', (_, change) => {
  const draft = draftOf({ ...before(), customer: { name: 'Дом' } })
  change(draft)
  const stored = draftOf(draft)
  // Proves that `draftOf` really altered the value; otherwise the two checks below would pass
  // without testing anything.
  expect(stored).not.toEqual(draft)
  expect(changedParts(draft, stored)).toEqual(new Set())
  expect(isSameDocument(draft, stored)).toBe(true)
})
