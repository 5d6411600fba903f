/*
 * Covers the three ways out of the wait: the limit, the operation's own failure, and a plain
 * value.
 */
import { expect, test } from 'vitest'
import { withTimeout } from './with-timeout.ts'

test('a wait ends at its limit, or with the operation', async () => {
  await expect(withTimeout(new Promise(() => {}), 5, 'Долго')).rejects.toThrow('Долго')
  await expect(withTimeout(Promise.reject(new Error('Нет')), 50, 'Долго')).rejects.toThrow('Нет')
  await expect(withTimeout(7, 5, 'Долго')).resolves.toBe(7)
})
