/*
 * Checks the hint through consecutive calls, because each may rely on the set-aside count that the
 * last one left.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { showSavedCount } from './select.ts'

afterEach(() => {
  // That count outlives a test, and resetting it writes the hint, so the stubbed document must
  // still be there.
  showSavedCount(0, 0)
  vi.unstubAllGlobals()
})

test('orders that wait for access are never called "none"', () => {
  const hint = { textContent: '' }
  vi.stubGlobal('document', { getElementById: () => hint })
  showSavedCount(0, 3)
  expect(hint.textContent).toMatch(/^Ждут подтверждения доступа: 3\./)
  showSavedCount(2) // Only the saved ones were counted anew: the others still wait.
  expect(hint.textContent).toMatch(/^Сохранённых смет: 2\..* Ждут подтверждения доступа: 3\./)
  showSavedCount(0, 0)
  expect(hint.textContent).toBe('Сохранённых смет пока нет.')
})
