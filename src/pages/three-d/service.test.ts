/*
 * Checks that the typed password is trimmed, and left out of the headers when blank or not
 * printable ASCII.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { stubBrowser } from '../../../tests/three-d-project-page.ts'
import { authHeaders, isTokenUnsendable } from './service.ts'

afterEach(() => vi.unstubAllGlobals())

test.each([
  [' два слова ', null],
  ['demo-admin', 'demo-admin'],
  [' two words ', 'two words'],
  ['   ', null],
])('the owner’s password "%s" goes out as %j', (typed, sent) => {
  stubBrowser({}, () => true, { 'project-token': { value: typed } })
  expect(authHeaders()).toEqual(sent ? { 'x-admin-token': sent } : {})
  // Null stands for two cases: only text with unsendable letters is reported, a blank field is
  // not.
  expect(isTokenUnsendable()).toBe(sent === null && typed.trim() !== '')
})
