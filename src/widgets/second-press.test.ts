/*
 * Plays presses to the rule with made-up events: a bare `EventTarget` stands for the window, and
 * plain objects with a `closest` for the elements. A press by mouse or touch goes down, up and
 * clicks; one by key is a keydown and a click. Whether it counts is read from the click's
 * `defaultPrevented`. The rule keeps its state from one test to the next, so a Tab key is sent
 * between them to make it forget the last press.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { beginningOf, ignoreSecondPresses } from './second-press.ts'

/** A button of the page, as far as the rule looks at it. */
const button = (isRepeated = false) => {
  const element = { closest: (what: string) => (what === 'button' || isRepeated ? element : null) }
  return element
}
const [add, remove] = [button(), button()]
const [left, right] = [button(true), button(true)]

const page = new EventTarget()
beforeAll(() => {
  // Must come before `ignoreSecondPresses`, which puts its listeners on whatever `window` is then.
  vi.stubGlobal('window', page)
  ignoreSecondPresses()
})
afterEach(() => dispatch('keydown', { key: 'Tab' }))
afterAll(() => vi.unstubAllGlobals())

function dispatch(name: string, fields: object) {
  const event = new Event(name, { cancelable: true })
  // An event's `target` and `timeStamp` cannot be assigned, but properties of its own hide them.
  for (const [field, value] of Object.entries(fields))
    Object.defineProperty(event, field, { value })
  page.dispatchEvent(event)
  return event
}

type By = 'mouse' | 'touch' | 'key'
type Press = [target: object, atMs: number, x?: number]

/** Answers whether the press counts. A mouse counts its presses on one spot; nothing else does. */
function press([target, timeStamp, clientX = 0]: Press, by: By, count: number) {
  // A click by key has the same `detail` of 0 as one made by the page: the Enter before it tells
  // them apart.
  if (by === 'key') dispatch('keydown', { key: 'Enter' })
  else pressWithoutClick([target, timeStamp, clientX], by)
  const detail = { mouse: count, touch: 1, key: 0 }[by]
  const place = { clientX, clientY: 0 }
  return !dispatch('click', { target, timeStamp, detail, ...place }).defaultPrevented
}

function pressWithoutClick([target, timeStamp, clientX = 0]: Press, pointerType: By, pulledPx = 0) {
  dispatch('pointerdown', { target, pointerType, clientX: clientX - pulledPx, clientY: 0 })
  dispatch('pointerup', { pointerType, timeStamp, clientX, clientY: 0 })
}

test('taps whose clicks come late are told apart all the same', () => {
  for (const timeStamp of [0, 120]) pressWithoutClick([add, timeStamp], 'touch')
  const click = (timeStamp: number) =>
    dispatch('click', { target: add, timeStamp, detail: 1, clientX: 0, clientY: 0 })
  // The second tap went down before the first click, so the first is remembered as unclicked. The
  // click at 0 is taken for its own and counts; the one at 120 is second to it.
  expect([click(0), click(120)].map((event) => event.defaultPrevented)).toEqual([false, true])
})

test('a press that moved its button away, and so has no click, counts for the next one only', () => {
  const begunAt = (timeStamp: number) => beginningOf({ timeStamp, clientX: 0, clientY: 0 })
  pressWithoutClick([add, 0], 'mouse')
  // Not known yet: a release without a click is remembered only when the next press goes down.
  expect(begunAt(0)).toBe(null)
  expect(press([remove, 120], 'mouse', 2)).toBe(false)
  // The dropped press was on `remove`, but keeps the beginning of its row.
  expect(begunAt(120)).toBe(add)
})

test('a finger that has turned the view presses the button beside its end at once', () => {
  // Goes down at 100 and up at 200, too far for a press, so the next one is second to nothing.
  pressWithoutClick([remove, 0, 200], 'touch', 100)
  expect(press([add, 120, 200], 'touch', 1)).toBe(true)
})

// 300 ms after the press before is still hasty, 400 is not. A dropped press counts as the one
// before, too: the third at 600 is measured from 300, not from 0.
test.each<[what: string, presses: Press[], counted: boolean[]]>([
  [
    'the same button does its work once',
    [
      [add, 0],
      [add, 200],
    ],
    [true, false],
  ],
  [
    'nor does what has come in its place',
    [
      [add, 0],
      [remove, 200],
    ],
    [true, false],
  ],
  [
    'a third press belongs to the second',
    [
      [add, 0],
      [add, 300],
      [add, 600],
    ],
    [true, false, false],
  ],
  [
    'a step to the left is repeated',
    [
      [left, 0],
      [left, 100],
      [left, 200],
    ],
    [true, true, true],
  ],
  [
    'but not one that came under the hand',
    [
      [add, 0],
      [left, 200],
      [left, 400],
    ],
    [true, false, false],
  ],
  [
    'nor another step there',
    [
      [left, 0],
      [right, 200],
    ],
    [true, false],
  ],
  [
    'who has looked presses on purpose',
    [
      [add, 0],
      [remove, 400],
    ],
    [true, true],
  ],
])('%s', (_, presses, counted) => {
  for (const by of ['mouse', 'touch', 'key'] as const) {
    expect(presses.map((one, index) => press(one, by, index + 1))).toEqual(counted)
    dispatch('keydown', { key: 'Tab' })
  }
})

test.each([
  ['touch', [true, true, true]],
  ['mouse', [true, false, false]],
] as const)('of points set side by side on a picture by %s these count: %j', (by, counted) => {
  const picture = { closest: (what: string) => (what === '[data-taps]' ? picture : null) }
  const presses = [0, 150, 300].map((atMs, index) => press([picture, atMs], by, index + 1))
  expect(presses).toEqual(counted)
  // The row began on the picture, so a button pressed 150 ms after its last point gets nothing,
  // even by touch.
  expect(press([add, 450], by, 4)).toBe(false)
})

test.each(['mouse', 'touch'] as const)('a fast hand presses two buttons side by side: %s', (by) => {
  expect([press([add, 0], by, 1), press([remove, 100, 44], by, 1)]).toEqual([true, true])
})

test('a fast hand goes on to the next button by key', () => {
  expect(press([add, 0], 'key', 1)).toBe(true)
  // Without this key the press at 100 would be dropped: keys have no place to tell two buttons
  // apart.
  dispatch('keydown', { key: 'Tab' })
  expect(press([remove, 100], 'key', 1)).toBe(true)
})

test('a caption passes its press on, and the page presses buttons by itself', () => {
  const field = { closest: () => ({ control: field }) }
  const caption = { closest: (what: string) => (what === 'label' ? { control: field } : null) }
  // The browser's click on the caption's field belongs to the same press, so it passes. The
  // field's own press 100 ms later is second to the caption's.
  const passOn = () => dispatch('click', { target: field, timeStamp: 0, detail: 1 })
  expect(press([caption, 0], 'touch', 1)).toBe(true)
  expect(passOn().defaultPrevented).toBe(false)
  expect(press([field, 100], 'touch', 1)).toBe(false)
  expect(dispatch('click', { target: remove, timeStamp: 100, detail: 0 }).defaultPrevented).toBe(
    false,
  )
})

test('what acts without a click asks where the quick row began', () => {
  press([add, 0, 100], 'mouse', 1)
  const at = (timeStamp: number, clientX: number) => beginningOf({ timeStamp, clientX, clientY: 0 })
  // Only the first is near enough in both: 5 px and 200 ms away. The others fail by 60 px and by
  // 400 ms.
  expect([at(200, 105), at(200, 160), at(400, 105)]).toEqual([add, null, null])
})
