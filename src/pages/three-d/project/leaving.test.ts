/*
 * Plays leaving a project against a save that is still running, is refused, or gets no answer.
 * Each test edits the open project, presses save, and settles the request by hand, so the order of
 * leaving and answering is under its control. What came of it is read from the shared `state`, the
 * page lock, the status line and the recorded confirmations.
 */
import { beforeEach, expect, test } from 'vitest'
import { ID, OTHER, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { isPageLocked } from '../activity.ts'
import { type Bridge, state } from '../state.ts'
import { loadProjects, openListed } from './arrival.ts'
import { mayLeave } from './leaving.ts'
import { edit } from './record.ts'
import { saveProject } from './saving.ts'

const page = useProjectPage()

/** Alone in its tab the page has no drafts. */
beforeEach(async () => {
  state.page.bridge = { ...(state.page.bridge as Bridge), draftKey: () => '' }
  page.listed = [project(ID, 4), project(OTHER, 1)]
  await loadProjects()
})

const leave = async () => (await mayLeave('Открыть другой проект без сохранения?')) && 'leaves'

test('who leaves a project while it is being saved waits for that, and is asked nothing', async () => {
  edit({ height: 3 })
  // One request is answered below, yet both presses have to settle: the second one may not wait
  // for an answer of its own.
  const presses = [saveProject(), saveProject()]
  // Not awaited: `mayLeave` runs up to its first wait at once, so lock and sentence can be checked
  // before the save is answered.
  const leaving = leave()
  expect([isPageLocked(), page.said['project-status']]).toEqual([true, 'Сохраняем проект…'])
  await page.last().answer(200, { project: project(ID, 5, { height: 3 }) })
  expect([await leaving, isPageLocked(), page.confirmed.mock.calls]).toEqual(['leaves', false, []])
  await Promise.all(presses)
})

test('a save that is refused keeps its project open, with the edits; the next time one is asked', async () => {
  edit({ height: 3 })
  // The expectation is attached before the answer comes, or the rejection would count as
  // unhandled.
  const refused = expect(saveProject()).rejects.toThrow('Слишком большой.')
  const leaving = leave()
  await page.last().answer(413, { error: 'Слишком большой.' })
  await refused
  expect([await leaving, isPageLocked(), page.confirmed.mock.calls]).toEqual([false, false, []])
  expect([state.stored.id, state.design.height]).toEqual([ID, 3])
  // No save is running any more, so `mayLeave` gets as far as the unsaved edit and asks.
  expect([await leave(), page.confirmed.mock.calls.length]).toEqual(['leaves', 1])
})

test.each([true, false])(
  'a project that was left after a save without an answer opens as the service has it (heard: %s)',
  async (isHeard) => {
    edit({ height: 3 })
    const failed = expect(saveProject()).rejects.toThrow('Не удалось')
    await page.last().breakOff()
    await failed
    expect(await leave()).toBe('leaves')
    await openListed(OTHER)
    page.listed = isHeard
      ? [project(ID, 5, { height: 3 }), project(OTHER, 1)]
      : (null as unknown as typeof page.listed)
    // The lost save may have made version 5 or not. A list settles it; without one the project
    // stays shut, and the other one stays open.
    const refusal = await openListed(ID).catch((error: Error) => error.message)
    if (isHeard) expect([state.stored.revision, state.design.height]).toEqual([5, 3])
    else expect([state.stored.id, refusal]).toEqual([OTHER, expect.stringContaining('соединение')])
  },
)
