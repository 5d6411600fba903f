import { expect, test } from 'vitest'
import {
  DRAFT,
  ID,
  OTHER,
  project,
  useProjectPage,
} from '../../../../tests/three-d-project-page.ts'
import { isPageLocked } from '../activity.ts'
import { type Bridge, state } from '../state.ts'
import { loadProjects, openListed, openRequestedProject } from './arrival.ts'
import { startNewProject } from './opening.ts'
import { edit } from './record.ts'
import { isSaveLeftAlone, saveProject } from './saving.ts'

const page = useProjectPage()

test('while a chosen project is on its way the page says so, and nobody can begin anything else', async () => {
  page.listed = [project(ID, 4), project(OTHER, 1)]
  await loadProjects()
  page.stored.setItem(DRAFT.replace(ID, OTHER), '{"revision":1,"project":{"height":3}}')
  const opening = openListed(OTHER)
  expect([page.said['project-status'], isPageLocked()]).toEqual(['Открываем проект…', true])
  await opening
  expect([state.stored.id, isPageLocked()]).toEqual([OTHER, false])
})

test('a project opens also where the service had to go on from a backup that is older than its draft', async () => {
  page.listed = [project(ID, 4), project(OTHER, 3)]
  await loadProjects()
  page.stored.setItem(DRAFT.replace(ID, OTHER), '{"revision":9,"project":{"height":3}}')
  await openListed(OTHER)
  expect(state.stored.id).toBe(OTHER)
  expect(page.said['project-status']).toMatch(/^Проект изменён на сервере. Прежний черновик/)
})

test('a project that comes late leaves the room alone that was begun meanwhile', async () => {
  startNewProject()
  page.listed = [project(ID, 4, { name: 'Кухня' })]
  state.page.pendingProjectId = ID
  const arriving = openRequestedProject({ isAsked: false })
  expect(isPageLocked()).toBe(false)
  edit({ height: 3 })
  await arriving
  expect([state.stored.id, state.design.height]).toEqual([null, 3])
  expect(page.said['project-status']).toContain('«Кухня» загружен. Его можно выбрать в списке')
})

test.each([true, false])(
  'who presses for the list while the project of the address comes gets that project (first: %s)',
  async (isFirst) => {
    startNewProject()
    page.listed = [project(ID, 4, { name: 'Кухня' })]
    state.page.pendingProjectId = ID
    const pressed = isFirst && loadProjects()
    const arriving = openRequestedProject({ isAsked: false })
    await Promise.all([pressed || loadProjects(), arriving])
    expect([state.stored.id, page.said['project-status']]).toEqual([ID, 'Открыт проект «Кухня».'])
  },
)

/** Of a page alone in its tab, which has no drafts: leaves the kitchen while it is being saved, and comes back. */
async function comeBackToSave() {
  state.page.bridge = { ...(state.page.bridge as Bridge), draftKey: () => '' }
  page.listed = [project(ID, 4), project(OTHER, 1)]
  await loadProjects()
  edit({ name: 'Кухня' })
  expect(isSaveLeftAlone()).toBe(false)
  const saving = saveProject().catch(() => {})
  await openListed(OTHER)
  expect(isSaveLeftAlone()).toBe(true)
  const opening = openListed(ID)
  expect([state.stored.id, isPageLocked()]).toEqual([OTHER, true])
  return { saving, opening }
}

test.each([200, 504])(
  'without drafts a project that was left while it was being saved opens with what was saved: %d',
  async (status) => {
    const { saving, opening } = await comeBackToSave()
    const saved = project(ID, 5, { name: 'Кухня' })
    page.listed = [saved, project(OTHER, 1)]
    await page.last().answer(status, { project: saved })
    await Promise.all([saving, opening])
    expect([state.stored.revision, state.design.name, isSaveLeftAlone()]).toEqual([
      ...[5, 'Кухня', false],
    ])
  },
)

test('it does not open while nobody can tell whether the save has arrived', async () => {
  const { saving, opening } = await comeBackToSave()
  const refused = expect(opening).rejects.toThrow('Проверьте соединение')
  page.listed = null as unknown as typeof page.listed
  await page.last().breakOff()
  await Promise.all([saving, refused])
  expect([state.stored.id, isPageLocked()]).toEqual([OTHER, false])
})
