/*
 * Checks the order of turns among several callers, the limits on waiting, and that a failed task
 * does not stop the queue.
 */
import { expect, test } from 'vitest'
import { createFairTurns } from './fair-turns.ts'

test('whoever brings one task waits for one of a load, and too large a load is refused', async () => {
  const inTurn = createFairTurns({ each: 3, all: 5, refusal: () => new Error('full') })
  const done: string[] = []
  const bring = (caller: string, name: string) =>
    inTurn(caller, async () => {
      await Promise.resolve()
      done.push(name)
      if (name === 'a2') throw new Error('failed')
    }).catch((error: Error) => done.push(`${name} ${error.message}`))
  // a1 starts at once and no longer counts as waiting. So a2 to a4 fill the three places of "a"
  // and a5 is refused; b1 and c1 make five in all, and d1 is refused.
  await Promise.all([
    ...['a1', 'a2', 'a3', 'a4', 'a5'].map((name) => bring('a', name)),
    ...['b1', 'c1', 'd1'].map((name) => bring(name, name)),
  ])
  expect(done).toEqual(['a5 full', 'd1 full', 'a1', 'a2', 'a2 failed', 'b1', 'c1', 'a3', 'a4'])
  await bring('d', 'd2')
  expect(done.at(-1)).toBe('d2')
})
