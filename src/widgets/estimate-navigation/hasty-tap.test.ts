/*
 * Sends pairs of taps through ignoreHastyTaps and checks which second ones are swallowed. Each
 * test gives it a bare EventTarget as window, lets a first tap pass at time 0, then changes the
 * screen, the line or the caption as that tap would have done. The helpers build plain events with
 * the needed fields, and a prevented default is the sign of an ignored tap.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Tap } from '../second-tap.ts'
import { ignoreHastyTaps } from './hasty-tap.ts'
import type { Shell } from './shell.ts'

afterEach(() => vi.unstubAllGlobals())

/**
 * The second tap comes 120 ms after the first at the same point; the cases change one thing at a
 * time.
 */
const again = { target: 'add-room', timeStamp: 120, clientX: 290, clientY: 796 }

test.each([
  { what: 'what the first tap has brought under the finger', second: again, isIgnored: true },
  { what: 'the same button', second: { ...again, target: 'new-estimate' }, isIgnored: false },
  { what: 'the new screen after a look at it', second: { ...again, timeStamp: 500 } },
  { what: 'another place of the new screen', second: { ...again, clientX: 100 } },
  { what: 'a button by mouse', second: { ...again, pointerType: 'mouse', detail: 1 } },
  {
    what: 'a button by a double click',
    second: { ...again, pointerType: 'mouse', detail: 2 },
    isIgnored: true,
  },
])('a second tap on $what', ({ second, isIgnored = false }) => {
  // A new target for each test leaves behind the listeners, and with them the last tap, of the
  // test before.
  vi.stubGlobal('window', new EventTarget())
  const shell = { current: 'orders', activeRoom: null } as Shell
  ignoreHastyTaps(shell)
  expect(isTapIgnored({ ...again, target: 'new-estimate', timeStamp: 0 })).toBe(false)
  shell.current = 'customer'
  expect(isTapIgnored(second)).toBe(isIgnored)
})

test('a second tap leaves the line that has moved up to where the removed one was', () => {
  vi.stubGlobal('window', new EventTarget())
  ignoreHastyTaps({ current: 'work', activeRoom: null } as Shell)
  const removed = { isConnected: true }
  expect(isTapIgnored({ ...again, target: removed, timeStamp: 0 })).toBe(false)
  // The first tap keeps a reference to this object, so the change is seen when the second one
  // arrives.
  removed.isConnected = false
  expect(isTapIgnored({ ...again, target: { isConnected: true } })).toBe(true)
})

test('a button that now says something else is another button', () => {
  vi.stubGlobal('window', new EventTarget())
  ignoreHastyTaps({ current: 'customer', activeRoom: null } as Shell)
  const button = { textContent: 'Далее: Смета', closest: () => button }
  expect(isTapIgnored({ ...again, target: button, timeStamp: 0 })).toBe(false)
  button.textContent = 'Далее: Фото'
  expect(isTapIgnored({ ...again, target: button })).toBe(true)
  // The tap at 120 was swallowed and so not remembered: this one is still measured from the tap at
  // 0.
  expect(isTapIgnored({ ...again, target: button, timeStamp: 500 })).toBe(false)
})

/** As in older browsers, whose clicks don't tell of the pointer. */
function isTapIgnored({ pointerType = 'touch', ...tap }: { target: unknown } & Partial<Tap>) {
  dispatch('pointerdown', { pointerType })
  // A detail of 0 would mean a key press and always pass, so 1 is the default.
  return dispatch('click', { detail: 1, ...tap }).defaultPrevented
}

function dispatch(name: string, fields: object) {
  const event = new Event(name, { cancelable: true })
  // Fields such as target and timeStamp have only getters on Event, so plain assignment would not
  // set them; own properties hide them.
  for (const [field, value] of Object.entries(fields))
    Object.defineProperty(event, field, { value })
  window.dispatchEvent(event)
  return event
}
