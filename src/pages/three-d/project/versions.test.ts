/*
 * Runs takeNewerVersion against a listed project of a higher revision, then checks the page's
 * state and its status message.
 */
import { expect, test } from 'vitest'
import { ID, project, useProjectPage } from '../../../../tests/three-d-project-page.ts'
import { state } from '../state.ts'
import { takeNewerVersion } from './versions.ts'

const page = useProjectPage()

test("a colleague's version opens by itself, and does not hide that its lamp is gone", async () => {
  page.listed = [project(ID, 5, { height: 3 })]
  await takeNewerVersion()
  expect([state.stored.revision, state.design.height]).toEqual([5, 3])
  expect(page.said['project-status']).toContain('Открыта новая версия 5.')

  // Builds on the step before: the page holds 5 without edits, since unsaved ones would make
  // takeNewerVersion return before it opens 6.
  page.listed = [project(ID, 6, { fixtureId: 'withdrawn' })]
  await takeNewerVersion()
  expect(state.stored.revision).toBe(6)
  expect(page.said['project-status']).toContain('больше не доступен')
})
