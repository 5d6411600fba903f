/*
 * Takes unsaved edits through browser storage and back: keepDraft writes them, opening a project
 * offers them again, and dropDraft removes them. Earlier visits and other tabs are played by
 * writing to the page's storage directly. The tests then compare the design on the page with what
 * lies under the draft's key and under the keys set aside beside it.
 */
import { expect, test, vi } from 'vitest'
import { storedKeys } from '../../../../tests/memory-storage.ts'
import {
  DRAFT,
  ID,
  OTHER,
  project,
  useProjectPage,
} from '../../../../tests/three-d-project-page.ts'
import { state } from '../state.ts'
import { loadProjects, openListed } from './arrival.ts'
import { dropDraft, keepDraft, readDraft } from './drafts.ts'
import { openProject, startNewProject } from './opening.ts'
import { edit, isDirty } from './record.ts'

const page = useProjectPage()

/** The project of the page's address, with a draft of an earlier visit. */
async function openFromAddress(revision: number, draft: unknown) {
  startNewProject() // As every page begins.
  page.stored.setItem(DRAFT, typeof draft === 'string' ? draft : JSON.stringify(draft))
  page.listed = [project(ID, revision, { height: 2.5 })]
  state.page.pendingProjectId = ID
  await loadProjects()
  return page.said['project-status']
}

test('unsaved edits of the same version come back, when asked for', async () => {
  const draft = { revision: 4, project: { name: 'Кухня', height: 3 } }
  expect(await openFromAddress(4, draft)).toMatch(/^Черновик восстановлен/)
  expect([state.design.name, state.design.height, isDirty()]).toEqual(['Кухня', 3, true])

  page.confirmed.mockReturnValue(false)
  expect(await openFromAddress(4, draft)).toBe('Открыт проект «Новый замер».')
  expect([state.design.height, isDirty()]).toEqual([2.5, false])
  // A refusal does not delete the draft. toEqual passes over the undefined base and sent that
  // parse adds.
  expect(readDraft(ID)).toEqual(draft)
})

test('edits outlive a version that only pictures have raised, and go once the service has them', async () => {
  openProject(project(ID, 4, { height: 2.5 }))
  edit({ height: 3 })
  keepDraft()
  const draft = page.stored.getItem(DRAFT) ?? ''
  // The draft names version 4 and the project is at 6, but its base still matches the stored
  // design, whose height is 2.5 in both.
  expect(await openFromAddress(6, draft)).toMatch(/^Черновик восстановлен/)
  expect(state.design.height).toBe(3)
  page.confirmed.mockClear()
  // With the height put back to 2.5 the draft holds nothing that the service lacks, so it goes
  // without a question.
  page.stored.setItem(DRAFT, draft.replace('"height":3', '"height":2.5'))
  expect(await openFromAddress(6, page.stored.getItem(DRAFT))).toBe('Открыт проект «Новый замер».')
  expect([page.confirmed.mock.calls.length, storedKeys(page.stored)]).toEqual([0, []])
})

test("two tabs with the same project: each keeps its draft beside the other's, until it has saved", () => {
  const theirs = '{"revision":4,"project":{"height":2}}'
  const aside = `${DRAFT}:revision:4`
  edit({ height: 3 })
  keepDraft()
  page.stored.removeItem(DRAFT)
  // Nothing was edited since the last call, but the early return also compares the stored text, so
  // a draft that has vanished is written again.
  keepDraft()
  expect(readDraft(ID)).toMatchObject({ project: { height: 3 } })

  page.stored.setItem(DRAFT, theirs)
  keepDraft()
  expect(readDraft(ID)).toMatchObject({ project: { height: 3 } })
  const third = theirs.replace('2}', '2.2}')
  page.stored.setItem(DRAFT, third)
  // The key for version 4 already holds a different text, so this one goes to the same key with
  // ":2" added instead of overwriting it.
  keepDraft()
  expect([aside, `${aside}:2`].map(page.stored.getItem)).toEqual([theirs, third])

  // Plays another tab that has set this page's draft aside and put its own under the main key.
  // dropDraft looks for the exact text this page wrote, so it clears the copy and leaves both
  // foreign drafts.
  page.stored.setItem(aside, page.stored.getItem(DRAFT) ?? '')
  page.stored.setItem(DRAFT, theirs)
  dropDraft(ID)
  expect([DRAFT, aside, `${aside}:2`].map(page.stored.getItem)).toEqual([theirs, null, third])
})

test('a trial that was taken back leaves no draft; one of an earlier visit stays until it is offered', () => {
  const { height } = state.design
  edit({ height: 3 })
  keepDraft()
  edit({ height })
  keepDraft()
  expect(storedKeys(page.stored)).toEqual([])
  page.stored.setItem(DRAFT, '{"revision":4,"project":{"height":2}}')
  // Nothing is unsaved, so keepDraft calls dropDraft, but the page has no text of its own left to
  // match and touches nothing.
  keepDraft()
  expect(readDraft(ID)).toMatchObject({ project: { height: 2 } })
})

test('edits of an overtaken version are set aside by the next ones, and never laid over', async () => {
  const draft = { revision: 3, project: { height: 3 } }
  expect(await openFromAddress(5, draft)).toMatch(/^Проект изменён на сервере/)
  expect([page.confirmed.mock.calls.length, state.design.height]).toEqual([0, 2.5])
  edit({ height: 2.8 })
  keepDraft()
  // The key takes the draft's own version, 3, and not the project's 5.
  expect(JSON.parse(page.stored.getItem(`${DRAFT}:revision:3`) ?? '')).toEqual(draft)
  expect(readDraft(ID)).toMatchObject({ revision: 5, project: { height: 2.8 } })
})

test('what is edited while another project is on its way waits in its draft', async () => {
  page.listed = [project(ID, 4), project(OTHER, 1)]
  await loadProjects()
  page.stored.setItem(DRAFT.replace(ID, OTHER), '{"revision":1,"project":{"height":3}}')
  const opening = openListed(OTHER)
  // This edit still belongs to the first project. The test never calls keepDraft, so the switch
  // itself has to store it before the other design arrives.
  edit({ height: 3.2 })
  await opening
  expect([state.stored.id, state.design.height]).toEqual([OTHER, 3])
  expect(readDraft(ID)).toMatchObject({ project: { height: 3.2 } })
})

// The first text is cut off and the second is no record, so parse gives null for both. The third
// gets through parse, which asks only for a plain record as project, and is refused later for its
// empty contour.
test.each(['{"revision":4', 'null', '{"revision":4,"project":{"contour":[]}}'])(
  'a damaged draft opens the stored project, and the next draft takes its place: %s',
  async (text) => {
    expect(await openFromAddress(4, text)).toMatch(/^Черновик 3D не удалось прочитать/)
    expect([state.design.height, isDirty()]).toEqual([2.5, false])
    edit({ height: 2.8 })
    keepDraft()
    expect(readDraft(ID)).toMatchObject({ revision: 4, project: { height: 2.8 } })
  },
)

test('a full storage gives up copies of old versions first, and never the edits on the page', () => {
  page.stored.setItem(`${DRAFT}:revision:2`, 'old')
  page.stored.setItem('estimate-copy', 'not ours')
  const write = page.stored.setItem
  // Full as long as the old copy exists: the first write throws, writeSafely removes that copy,
  // and the second try succeeds. The other key does not start like a draft's, so it is no
  // candidate.
  const isFull = vi.fn(() => page.stored.getItem(`${DRAFT}:revision:2`) !== null)
  page.stored.setItem = (key, text) => {
    if (isFull()) throw new Error('QuotaExceededError')
    write(key, text)
  }
  edit({ height: 3 })
  expect(keepDraft()).toBe(true)
  expect(storedKeys(page.stored).sort()).toEqual([DRAFT, 'estimate-copy'])

  // No old copy is left to give up, so the error reaches keepDraft, which returns false.
  isFull.mockReturnValue(true)
  edit({ height: 3.1 })
  expect(keepDraft()).toBe(false)
  expect([state.design.height, isDirty()]).toEqual([3.1, true])
})
