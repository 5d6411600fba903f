/*
 * Checks that the newest choice is found by its moment in time across several projects, and comes
 * back together with its project.
 */
import { expect, test } from 'vitest'
import { newestChoice } from './newest-choice.ts'
import type { ClientSelection } from './types.ts'

test('what is to be made is what a client chose last, in whichever project of the room', () => {
  const project = (name: string, ...times: string[]) => ({
    name,
    clientSelections: times.map((createdAt) => ({ createdAt }) as ClientSelection),
  })
  const first = project('Первый', '2026-05-02T10:00:00.000Z', '2026-05-01T10:00:00.000Z')
  const copy = project('Копия', '2026-05-02T12:30:00+03:00') // In Moscow it is half an hour earlier.
  // Both orders are tried, so a project's place in the list can't decide; compared as text, 12:30
  // would beat 10:00.
  for (const projects of [
    [first, copy],
    [copy, project('Без выбора'), first],
  ])
    expect(newestChoice(projects)?.project.name).toBe('Первый')
  expect(newestChoice([project('Новый'), copy])?.choice).toBe(copy.clientSelections[0])
  expect(newestChoice([project('Новый')])).toBeUndefined()
})
