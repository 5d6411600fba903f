/*
 * Checks that messageOf and sentenceOf return a Russian text unchanged, whether it comes as an
 * Error, a string or an object with a message, and that messageOf turns a full phone or a missing
 * failure into a lower-case phrase.
 */
import { expect, test } from 'vitest'
import { messageOf, sentenceOf } from './failures.ts'

const WORDS = 'Нет разрешения на камеру.'

test.each([
  ['an error', new Error(WORDS)],
  ['a bare text', WORDS],
  ["a record of the phone's native side", { message: WORDS, code: 'DENIED' }],
])('%s tells what it says', (_, failure) => {
  expect([messageOf(failure), sentenceOf(failure)]).toEqual([WORDS, WORDS])
})

test.each([
  ['a full phone', { message: 'No space left on device' }, 'на телефоне закончилось место'],
  ['a refusal without a word', undefined, 'непредвиденная ошибка'],
])('%s ends the sentence that says what has failed', (_, failure, end) => {
  expect(messageOf(failure)).toBe(end)
})
