/*
 * Checks which addresses qualify for a route, what link each platform gets, and when a window
 * counts as a native shell. The table goes straight to the address check; the link test then shows
 * that a refused address yields an empty link.
 */
import { expect, test } from 'vitest'
import { isNativeApp, isRoutableAddress, routeHrefForAddress } from './app-links.ts'

/**
 * "10к1" as one word is no house number, but a comma before "к1" leaves "10" as a word that
 * matches.
 */
const cases: [address: unknown, routable: boolean][] = [
  ['ул. Ленина, 10', true],
  ['Ленина д.10', true],
  ['Ленина д10', true],
  ['Ленина Д10', false],
  ['Мира 12А/3', true],
  ['Садовая 5-2б', true],
  ['Тверская 7', true],
  ['Тверская семь', false],
  ['ул. Ленина 10к1', false],
  ['ул. Ленина 10, к1', true],
  ['Москва, Тверская', false],
  ['Moskva_Lenina_10', false],
  ['123 45', false],
  ['12', false],
  ['     ', false],
  [undefined, false],
  [12345, false],
]
for (const [address, routable] of cases)
  test(`a route to "${address}"`, () => expect(isRoutableAddress(address)).toBe(routable))

test('the phone offers its own maps, the web opens one', () => {
  const encoded = encodeURIComponent('Мира, 5')
  expect(routeHrefForAddress(' Мира, 5 ', { native: true })).toBe(`geo:0,0?q=${encoded}`)
  // Parsed back, so the check rests on the query text alone.
  expect(new URL(routeHrefForAddress(' Мира, 5 ')).searchParams.get('text')).toBe('Мира, 5')
  expect(routeHrefForAddress('Мира')).toBe('')
})

test('only a native shell that says so is one', () => {
  const shell = (isNativePlatform: () => boolean) => ({ Capacitor: { isNativePlatform } })
  expect(isNativeApp(shell(() => true))).toBe(true)
  expect(isNativeApp(shell(() => false))).toBe(false)
  expect(
    isNativeApp(
      shell(() => {
        // A throwing bridge must read as the web, not break the page.
        throw new Error('No bridge')
      }),
    ),
  ).toBe(false)
  expect(isNativeApp({})).toBe(false)
})
