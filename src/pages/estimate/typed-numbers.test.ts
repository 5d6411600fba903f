/*
 * Checks which numbers are marked as doubtful when an estimate is opened again after typing was
 * cut short, and what lifts the doubt in time. Fake timers move the waiting, and raising
 * state.opened plays the end of the page: the module then forgets what it held and reads the
 * stored notes. Its memory and the page object outlive each test, so beforeEach has to show the
 * page and open anew.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage } from '../../../tests/memory-storage.ts'
import { leaveAsFound } from '../../../tests/state-as-found.ts'
import { priceOf } from './number-places.ts'
import { state } from './state.ts'
import { faultAt, noteTyped, showTyped, unreadInCopy } from './typed-numbers.ts'

leaveAsFound(state)

const page = Object.assign(new EventTarget(), { hidden: false, activeElement: null as unknown })
const newField = () =>
  Object.assign(new EventTarget(), {
    value: '',
    classList: { toggle() {} },
  }) as unknown as HTMLInputElement
const price = (unitPriceKopecks: number) => priceOf({ id: 'canvas', unitPriceKopecks })

const open = () => Object.assign(state, { opened: state.opened + 1 })
const setHidden = (hidden: boolean) => {
  page.hidden = hidden
  page.dispatchEvent(new Event('visibilitychange'))
}
const leave = (field: EventTarget, next: EventTarget | null = null) => {
  // The focus moves first, but the module looks at it in a timer without delay: nothing happens
  // until the timers are advanced, even by 0.
  page.activeElement = next
  field.dispatchEvent(new Event('blur'))
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('document', page)
  vi.stubGlobal('localStorage', memoryStorage())
  const dataSource = { kind: 'web' }
  Object.assign(state, { id: 'flat', companyUser: { id: 'anna' }, dataSource, hasUnsaved: false })
  setHidden(false)
  open()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** "150" of 1500 stands in the field, and the estimate was stored with "15" of it. */
const cases: [what: string, happens: (field: HTMLInputElement) => void, isMarked: boolean][] = [
  ['nothing', () => {}, true],
  ['the field is left', (field) => leave(field), false],
  ['three seconds pass', () => vi.advanceTimersByTime(3000), false],
  ['nearly three seconds pass', () => vi.advanceTimersByTime(2900), true],
  [
    'a call takes the page out of sight for an hour',
    (field) => {
      // Hiding stops the three seconds, and a blur counts for nothing while the page is hidden.
      setHidden(true)
      leave(field)
      vi.advanceTimersByTime(3_600_000)
    },
    true,
  ],
  [
    'somebody comes back from a call and looks at it',
    () => {
      setHidden(true)
      vi.advanceTimersByTime(3_600_000)
      // The three seconds start anew from here; the hour out of sight does not count.
      setHidden(false)
      vi.advanceTimersByTime(3000)
    },
    false,
  ],
  [
    'the card is built anew and gives the focus back',
    (field) => {
      const successor = newField()
      leave(field, successor)
      // Makes the successor the awaited field before the blur's timer runs, which then finds the
      // focus there.
      showTyped(price(15_000), successor)
    },
    true,
  ],
  [
    'its line is copied by a button that takes no focus',
    () => expect(unreadInCopy([price(15_000)], [price(15_000)])).toEqual([]),
    false,
  ],
  ['the next person signs in', () => Object.assign(state, { companyUser: { id: 'boris' } }), false],
]
test.each(cases)('%s before the page ends in the middle of a number', (_, happens, isMarked) => {
  const field = newField()
  showTyped(price(120_000), field)
  page.activeElement = field
  for (const text of ['1', '15', '150']) {
    field.value = text
    // Adds notes for 100, 1500 and 15,000 kopecks in turn, beside the 120,000 that the field
    // showed before.
    noteTyped(price(Number(text) * 100), field, null)
  }
  expect(faultAt(price(15_000))).toBeUndefined()
  happens(field)
  vi.advanceTimersByTime(0)
  open()
  expect(faultAt(price(1500)) !== undefined).toBe(isMarked)
  expect(faultAt(price(120_000)) !== undefined).toBe(isMarked) // Nothing had been stored yet.
  expect(faultAt(price(170_000))).toBeUndefined() // A colleague's.
})

test('a refused text leaves the former number, which is in doubt when the page ends over the next try', () => {
  const field = newField()
  const none = priceOf({ id: 'canvas', unitPriceKopecks: null })
  showTyped(price(27_000), field)
  // The rounds build on each other: leaving drops the doubt about 27,000 but keeps it as the
  // field's former number, which the second try then stores as doubtful.
  for (const next of [leave, open]) {
    page.activeElement = field
    noteTyped(none, field, null)
    next(field)
    vi.advanceTimersByTime(0)
    expect(faultAt(price(27_000)) !== undefined).toBe(next === open)
  }
})

test('whoever types on in the next field leaves behind what could not be read', () => {
  const [field, next] = [newField(), newField()]
  page.activeElement = field
  field.value = '5x'
  noteTyped(price(0), field, 'Это не число.')
  leave(field, next)
  // Comes before the blur's timer has run, so this key press itself has to end the typing in the
  // first field without losing its reason.
  noteTyped(priceOf({ id: 'lamp', unitPriceKopecks: 100 }), next, null)
  vi.advanceTimersByTime(0)
  expect(faultAt(price(0))).toBe('Это не число.')
})

test('a number that was begun in one estimate withdraws no mark in the next', () => {
  const type = (id: string) => {
    Object.assign(state, { id })
    open()
    const field = newField()
    showTyped(price(1500), field)
    page.activeElement = field
    noteTyped(price(1500), field, null)
  }
  type('flat')
  type('house')
  Object.assign(state, { id: 'flat' })
  open()
  // This first call after the opening makes the module drop the timer begun in the house. Both
  // places have the same name, so it could otherwise clear the flat's mark.
  showTyped(price(1500), newField())
  vi.advanceTimersByTime(3000)
  expect(faultAt(price(1500))).toBeDefined()
})
