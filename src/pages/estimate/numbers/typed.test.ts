/*
 * Checks when a number being typed counts as whole, and when it is marked as possibly half typed
 * after the estimate is opened again. A bare event target plays the document, fields are plain
 * objects with events, and fake timers drive both the three-second rest and the deferred check
 * after `blur`. Tests type through `noteTyped`, let the page end with `open`, and ask `faultAt`
 * about the number that was stored. The module under test keeps its notes between tests, so each
 * test starts with a new opening.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { memoryStorage } from '../../../../tests/memory-storage.ts'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { state } from '../state.ts'
import { priceOf } from './places.ts'
import { faultAt, noteTyped, showTyped, unreadInCopy } from './typed.ts'

leaveAsFound(state)

/**
 * Repeats the text in typed.ts, which does not export it. That module recognises a half-typed
 * number by this very text, so the two must stay equal.
 */
const HALF_TYPED = 'Число, возможно, не дописано — проверьте его.'

const page = Object.assign(new EventTarget(), { hidden: false, activeElement: null as unknown })
const newField = () =>
  Object.assign(new EventTarget(), {
    value: '',
    classList: { toggle() {} },
    // With no surrounding row found, `showReason` falls back to the field itself.
    closest: () => null,
  }) as unknown as HTMLInputElement
/**
 * Every amount has the same place name and differs in value alone. So a test can type one number
 * and ask about another as the stored one.
 */
const price = (unitPriceKopecks: number) => priceOf({ id: 'canvas', unitPriceKopecks })

/**
 * Stands for the page ending and the estimate being opened again: marks must then come from what
 * was kept in storage, not from memory.
 */
const open = () => Object.assign(state, { opened: state.opened + 1 })
/**
 * The flag is set before the event, because the listener reads it to decide whether the rest time
 * may run.
 */
const setHidden = (hidden: boolean) => {
  page.hidden = hidden
  page.dispatchEvent(new Event('visibilitychange'))
}
/**
 * The focus moves before `blur` is sent, as the handler compares the focused element with the
 * field. It does so in a zero timeout, hence the `advanceTimersByTime(0)` after leaving.
 */
const leave = (field: EventTarget, next: EventTarget | null = null) => {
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
  // Comes last, so that the notes, the begun number and the timer of the former test are dropped
  // at the first look at the notes.
  open()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Somebody is typing 1500: the field holds "150", and the estimate was stored with "15". */
const cases: [what: string, happens: (field: HTMLInputElement) => void, isMarked: boolean][] = [
  ['nothing', () => {}, true],
  ['the field is left', (field) => leave(field), false],
  ['three seconds pass', () => vi.advanceTimersByTime(3000), false],
  ['nearly three seconds pass', () => vi.advanceTimersByTime(2900), true],
  [
    'a call takes the page out of sight for an hour',
    (field) => {
      // Going out of sight stops the rest timer, and the `blur` that follows is ignored while the
      // page is hidden. Neither the hour nor the lost focus makes the number whole.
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
      setHidden(false)
      // The three seconds are counted afresh from the return; the hour out of sight adds nothing
      // to them.
      vi.advanceTimersByTime(3000)
    },
    false,
  ],
  [
    'the card is built anew and gives the focus back',
    (field) => {
      const successor = newField()
      leave(field, successor)
      // The new field takes the old one's place in the list of awaited fields before the deferred
      // check runs. The check then finds the focus in the awaited field and does not take this for
      // leaving.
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
    noteTyped(price(Number(text) * 100), field, null)
  }
  // While typing goes on there is no fault to show; the doubt is only stored for the next opening.
  expect(faultAt(price(15_000))).toBeUndefined()
  happens(field)
  vi.advanceTimersByTime(0)
  open()
  // The last text was "150", yet a stored 15 ₽ is in doubt too: any letter may have been the last
  // to reach the service.
  expect(faultAt(price(1500)) !== undefined).toBe(isMarked)
  expect(faultAt(price(120_000)) !== undefined).toBe(isMarked) // Nothing of 1500 had been stored yet.
})

test('a refused text leaves the former number, which is in doubt when the page ends over the next try', () => {
  const field = newField()
  const none = priceOf({ id: 'canvas', unitPriceKopecks: null })
  showTyped(price(27_000), field)
  // Leaving ends the attempt, so the former 270 ₽ stands unquestioned. Opening anew breaks the
  // attempt off, and the same number is in doubt although the note itself holds none.
  for (const next of [leave, open]) {
    page.activeElement = field
    noteTyped(none, field, null)
    next(field)
    vi.advanceTimersByTime(0)
    expect(faultAt(price(27_000)) !== undefined).toBe(next === open)
  }
})

// With 2500 stored, the note's "no number" does not match, so the doubt is about a half-typed 25
// and the field keeps the document's text. With nothing stored it matches, and both "25x" and its
// own reason come back.
test.each([
  { stored: 2500, fault: HALF_TYPED, text: '25' },
  { stored: null, fault: 'Это не число.', text: '25x' },
])('the page ends right after an unreadable letter, over the stored $stored', (row) => {
  const field = newField()
  page.activeElement = field
  for (const [text, kopecks, reason] of [
    ['25', 2500, null],
    ['25x', null, 'Это не число.'],
  ] as const) {
    field.value = text
    noteTyped(priceOf({ id: 'canvas', unitPriceKopecks: kopecks }), field, reason)
  }
  open()
  const next = newField()
  next.value = row.stored === null ? '' : '25'
  const place = priceOf({ id: 'canvas', unitPriceKopecks: row.stored })
  expect(faultAt(place)).toBe(row.fault)
  showTyped(place, next)
  expect([next.value, faultAt(place)]).toEqual([row.text, row.fault])
})

test('whoever types on in the next field leaves behind what could not be read', () => {
  const [field, next] = [newField(), newField()]
  page.activeElement = field
  field.value = '5x'
  noteTyped(price(0), field, 'Это не число.')
  leave(field, next)
  // Typing in the next field takes the former one as whole before its deferred `blur` check runs.
  // That lifts a half-typed mark, but not a reason such as this one.
  noteTyped(priceOf({ id: 'lamp', unitPriceKopecks: 100 }), next, null)
  vi.advanceTimersByTime(0)
  expect(faultAt(price(0))).toBe('Это не число.')
})

test('a number that was begun in one estimate withdraws no mark in the next', () => {
  const type = (id: string) => {
    // The id changes before the opening, since the kept notes are looked up by it.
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
  showTyped(price(1500), newField())
  // Long enough for a rest timer left from the earlier typing to fire, had the new opening not
  // cleared it.
  vi.advanceTimersByTime(3000)
  expect(faultAt(price(1500))).toBeDefined()
})

describe('a price of 1500 ₽ whose page ended at "15"', () => {
  const half = () => {
    const field = newField()
    page.activeElement = field
    field.value = '15'
    noteTyped(price(1500), field, null)
    open()
  }
  const enter = (kopecks: number) => {
    const field = newField()
    field.value = String(kopecks / 100)
    // The field is filled first: `showTyped` remembers both the interrupted "15" and the text
    // shown now as possible beginnings of the number.
    showTyped(price(kopecks), field)
    page.activeElement = field
    return field
  }
  const type = (field: HTMLInputElement, text: string) => {
    field.value = text
    noteTyped(price(Number(text) * 100), field, null)
  }
  const isMarked = (field: HTMLInputElement) =>
    faultAt(price(Number(field.value) * 100)) !== undefined

  // A text is taken when its digits start with a remembered beginning. Over a stored 120000 these
  // are "15" and "1200", so "1500" and "1200" pass. "00" starts with neither: it may be the
  // missing end of 1500, typed over a selected "15".
  test.each([
    { stored: 1500, text: '1500', isTaken: true },
    { stored: 1500, text: '15', isTaken: true },
    { stored: 1500, text: '00', isTaken: false },
    { stored: 1500, text: '2000', isTaken: false },
    { stored: 100, text: '1500', isTaken: true },
    { stored: 120_000, text: '1200', isTaken: true },
    { stored: 120_000, text: '1500', isTaken: true },
    { stored: 120_000, text: '00', isTaken: false },
  ])('$text typed over the stored $stored kopecks', ({ stored, text, isTaken }) => {
    half()
    const field = enter(stored)
    expect(isMarked(field)).toBe(true)
    for (let end = 1; end <= text.length; end += 1) type(field, text.slice(0, end))
    expect(isMarked(field)).toBe(!isTaken)
    // Longer than the rest time, which must not lift the mark from a number that looks like a mere
    // ending.
    vi.advanceTimersByTime(5000)
    expect(isMarked(field)).toBe(!isTaken)
    const next = newField()
    // The first leaving keeps the mark but forgets the beginnings, so that the second one, below,
    // vouches for the number.
    leave(field, next)
    noteTyped(priceOf({ id: 'lamp', unitPriceKopecks: 100 }), next, null)
    vi.advanceTimersByTime(5000)
    expect(isMarked(field)).toBe(!isTaken)
    page.activeElement = field
    leave(field)
    vi.advanceTimersByTime(0)
    expect(isMarked(field)).toBe(false)
  })

  test('is corrected after a slip, and then is whole', () => {
    half()
    const field = enter(1500)
    type(field, '00')
    leave(field)
    vi.advanceTimersByTime(0)
    page.activeElement = field
    // The table above keeps "2000" marked when it is typed at once. Here the field was left after
    // "00", which dropped the beginnings, so the new text is judged on its own.
    type(field, '2000')
    leave(field)
    vi.advanceTimersByTime(0)
    expect(isMarked(field)).toBe(false)
  })

  test('is no longer in doubt once another one is put there without typing', () => {
    half()
    // Showing the field ties the mark to 1500 kopecks. Before that it would apply to whatever
    // number is stored.
    enter(1500)
    expect(faultAt(price(170_000))).toBeUndefined()
  })
})
