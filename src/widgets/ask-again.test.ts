/*
 * Follows one question on a fake clock through growing pauses, a hidden page and a press that gets
 * an answer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { askAgainLater, askAgainNow } from './ask-again.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a silent service is asked ever more rarely, and not for a page that nobody sees', async () => {
  vi.useFakeTimers({ now: 0 })
  const page = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', page)
  let isThere = false
  const askedAt: number[] = []
  const ask = async () => {
    askedAt.push(Date.now() / 1000)
    if (!isThere) askAgainLater(ask)
  }
  askAgainLater(ask)
  await vi.advanceTimersByTimeAsync(80_000)
  // The pause doubles with each round: 5, then 5 + 10 = 15, 15 + 20 = 35, 35 + 40 = 75.
  expect(askedAt).toEqual([5, 15, 35, 75])
  page.hidden = true
  await vi.advanceTimersByTimeAsync(3_600_000)
  // The timer still runs out once, finds the page hidden and leaves the question to
  // `visibilitychange`.
  expect(askedAt).toHaveLength(4)
  page.hidden = false
  page.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(0)
  expect(askedAt).toHaveLength(5)

  isThere = true
  expect(await askAgainNow()).toBe(true)
  expect(await askAgainNow()).toBe(false)
  // The answered question has left the list and the press cleared its timer, so an hour adds
  // nothing.
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(askedAt).toHaveLength(6)
})
