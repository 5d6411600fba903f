/*
 * Checks that a newer question makes an older one's answer unwanted, also when the older answer
 * arrives last.
 */
import { expect, test } from 'vitest'
import { createLatest } from './latest.ts'

test('only the last question wants its answer, whichever comes first', async () => {
  const latest = createLatest()
  const shown: string[] = []
  const ask = async (name: string, answer: Promise<void>) => {
    const isWanted = latest()
    await answer
    if (isWanted()) shown.push(name)
  }
  // Holds the first answer back until the second has been shown.
  let answerFirst = () => {}
  const first = ask('first', new Promise((resolve) => (answerFirst = resolve)))
  await ask('second', Promise.resolve())
  answerFirst()
  await first
  expect(shown).toEqual(['second'])
})

test('two kinds of questions leave each other alone', () => {
  // `other` asks later, but counts its own questions.
  const [isWanted, other] = [createLatest()(), createLatest()]
  other()
  expect(isWanted()).toBe(true)
})
