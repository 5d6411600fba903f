import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage, storedKeys } from '../../../../tests/memory-storage.ts'
import { newProjectDesign } from '../../../core/three-d-project/index.ts'
import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { operations } from '../operations.ts'
import { type Bridge, nothingStored, state } from '../state.ts'
import { dropDraft, keepDraft, readDraft } from './drafts.ts'
import { loadProjects } from './list.ts'
import { openProject } from './opening.ts'
import { edit, isDirty } from './record.ts'
import { saveProject, saveProjectAs } from './saving.ts'

const ID = '00000000-0000-4000-8000-000000000001'
const OTHER = '00000000-0000-4000-8000-000000000002'
const DRAFT = `3d-draft:anna:${ID}`

interface Sent {
  method: string
  path: string
  key: string | null
  body: { project: ThreeDProject; expectedRevision?: number }
  answer(status: number, data?: object): Promise<void>
  breakOff(): Promise<void>
}

let stored: ReturnType<typeof memoryStorage>
let said: Record<string, string>
/** Changes only: the list of projects answers by itself. */
let sent: Sent[]
let listed: ThreeDProject[]
const confirmed = vi.fn(() => true)
const startingState = { ...state, page: { ...state.page }, screen: { ...state.screen } }

const project = (id: string, revision: number, fields: Partial<ThreeDProject> = {}) =>
  ({ ...newProjectDesign(), id, revision, updatedAt: '', ...fields }) as ThreeDProject

const settle = () => new Promise<void>((resolve) => setTimeout(resolve))

function receive(path: string, options: RequestInit = {}): Promise<Response> {
  if (!options.method || options.method === 'GET')
    return Promise.resolve(Response.json({ projects: listed }))
  return new Promise((resolve, reject) => {
    sent.push({
      method: options.method ?? '',
      path,
      key: new Headers(options.headers).get('idempotency-key'),
      body: JSON.parse(String(options.body)),
      answer: (status, data = {}) => {
        resolve(Response.json(data, { status }))
        return settle()
      },
      breakOff: () => {
        reject(new TypeError('Failed to fetch'))
        return settle()
      },
    })
  })
}

const last = () => sent.at(-1) as Sent

beforeEach(() => {
  stored = memoryStorage()
  said = {}
  sent = []
  listed = []
  confirmed.mockReset().mockReturnValue(true)
  const element = () => ({
    value: '',
    options: [],
    dataset: {},
    classList: { toggle() {} },
    replaceChildren() {},
    close() {},
  })
  vi.stubGlobal('document', { getElementById: element, querySelectorAll: () => [] })
  vi.stubGlobal('localStorage', stored)
  vi.stubGlobal('confirm', confirmed)
  vi.stubGlobal('Option', class {})
  Object.assign(operations, {
    refresh() {},
    refreshNow() {},
    refreshPhotos() {},
    say: (line: string, text: string) => {
      said[line] = text
    },
  })
  const bridge = {
    fetch: receive,
    session: { profile: { scopeKey: 'anna' } },
    source: {},
    projectOpened() {},
    draftKey: (id: string) => `3d-draft:anna:${id}`,
  }
  state.page = {
    ...startingState.page,
    moduleKey: 'demo',
    bridge: bridge as unknown as Bridge,
    isSceneReady: true,
  }
  state.stored = nothingStored()
  openProject(project(ID, 4))
  dropDraft(ID)
})

afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(state, startingState)
})

test('a save names the version it was made to, and the answer becomes the open project', async () => {
  edit({ name: 'Кухня' })
  expect(keepDraft()).toBe(true)
  const saving = saveProject()
  expect(last()).toMatchObject({ method: 'PUT', body: { expectedRevision: 4 } })
  await last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  await saving
  expect([state.stored.revision, isDirty()]).toEqual([5, false])
  expect(storedKeys(stored)).toEqual([])
  expect(said['project-status']).toBe('Проект сохранён · версия 5.')
})

test('what is edited while the answer is on its way stays, unsaved and in the draft', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  edit({ height: 3 })
  await last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  await saving
  expect(state.design).toMatchObject({ name: 'Кухня', height: 3 })
  expect(isDirty()).toBe(true)
  expect(readDraft(ID)).toMatchObject({ revision: 5, project: { height: 3 } })
  const next = saveProject()
  expect(last().body).toMatchObject({ expectedRevision: 5, project: { height: 3 } })
  await last().answer(200, { project: project(ID, 6, { name: 'Кухня', height: 3 }) })
  await next
  expect(isDirty()).toBe(false)
})

test('a colleague was faster: the edits, their draft and the old version stay', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  const refused = expect(saving).rejects.toThrow('Проект изменён.')
  await last().answer(409, { error: 'Проект изменён.' })
  await refused
  expect([state.design.name, state.stored.revision, isDirty()]).toEqual(['Кухня', 4, true])
  expect(keepDraft()).toBe(true)
  expect(readDraft(ID)?.revision).toBe(4)
})

test('a photo whose answer was lost has raised the version: the save follows, and nobody is asked', async () => {
  edit({ name: 'Кухня' })
  const referencePhotos = [{ filename: 'one.jpg', addedAt: '' }]
  listed = [project(ID, 5, { referencePhotos })]
  const saving = saveProject()
  await last().answer(409, { error: 'Проект изменён.' })
  expect(last().body).toMatchObject({ expectedRevision: 5, project: { referencePhotos } })
  expect(last().key).not.toBe(sent[0]?.key)
  await last().answer(200, { project: project(ID, 6, { name: 'Кухня', referencePhotos }) })
  await saving
  expect([sent.length, state.stored.revision, isDirty()]).toEqual([2, 6, false])
})

test("after a colleague's save the edits go into a variant of the version that is there now", async () => {
  edit({ name: 'Кухня' })
  listed = [project(ID, 5, { height: 3 })]
  const refused = expect(saveProject()).rejects.toThrow('Проект изменён.')
  await last().answer(409, { error: 'Проект изменён.' })
  await refused
  expect([sent.length, state.stored.revision]).toEqual([1, 4])

  const copying = saveProjectAs('Вариант')
  expect(last().body.expectedRevision).toBe(5)
  listed = [project(ID, 6, { height: 3.1 })]
  await last().answer(409, { error: 'Проект изменён.' })
  expect(last().body.expectedRevision).toBe(6)
  await last().answer(201, { project: project(OTHER, 1, { name: 'Вариант' }) })
  await copying
  expect(state.stored.id).toBe(OTHER)
})

test('two presses on a new project make one project', async () => {
  state.page.bridge = { ...(state.page.bridge as Bridge) }
  state.stored = nothingStored()
  state.savedDesign = null
  const presses = [saveProject(), saveProject()]
  expect(last().method).toBe('POST')
  await last().answer(201, { project: project(OTHER, 1) })
  await Promise.all(presses)
  expect([sent.length, state.stored.id]).toEqual([1, OTHER])
})

test('a lost answer is asked for again before newer edits go: no conflict with oneself', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  const failed = expect(saving).rejects.toThrow('Не удалось связаться с сервером.')
  await last().breakOff()
  await failed
  edit({ height: 3 })
  const again = saveProject()
  expect(sent).toHaveLength(2)
  expect([last().key, last().body]).toEqual([sent[0]?.key, sent[0]?.body])
  await last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  expect(last().body).toMatchObject({ expectedRevision: 5, project: { height: 3 } })
  await last().answer(200, { project: project(ID, 6, { name: 'Кухня', height: 3 }) })
  await again
  expect([state.stored.revision, isDirty()]).toEqual([6, false])
})

test('an answer never replaces the project that was opened meanwhile', async () => {
  edit({ name: 'Кухня' })
  const saving = saveProject()
  openProject(project(OTHER, 1, { name: 'Зал' }))
  await last().answer(200, { project: project(ID, 5, { name: 'Кухня' }) })
  await saving
  expect([state.stored.id, state.design.name]).toEqual([OTHER, 'Зал'])
})

test('a copy takes the unsaved edits along and becomes the open project', async () => {
  edit({ height: 3 })
  keepDraft()
  await expect(saveProjectAs(' К ')).rejects.toThrow('хотя бы два символа')
  const copying = saveProjectAs(' Вариант ')
  await expect(saveProjectAs('Ещё один')).rejects.toThrow('Сначала завершите')
  expect(last().body.project).toMatchObject({ name: 'Вариант', height: 3 })
  await last().answer(201, { project: project(OTHER, 1, { name: 'Вариант', height: 3 }) })
  await copying
  expect([state.stored.id, isDirty(), storedKeys(stored)]).toEqual([OTHER, false, []])
})

// ---- The draft, when the project of the address opens ----

async function openFromAddress(revision: number, draft: unknown) {
  stored.setItem(DRAFT, typeof draft === 'string' ? draft : JSON.stringify(draft))
  listed = [project(ID, revision, { height: 2.5 })]
  state.page.pendingProjectId = ID
  await loadProjects()
  return said['project-status']
}

test('unsaved edits of the same version come back, when asked for', async () => {
  const draft = { revision: 4, project: { name: 'Кухня', height: 3 } }
  expect(await openFromAddress(4, draft)).toMatch(/^Черновик восстановлен/)
  expect([state.design.name, state.design.height, isDirty()]).toEqual(['Кухня', 3, true])

  confirmed.mockReturnValue(false)
  expect(await openFromAddress(4, draft)).toBe('Открыт проект «Новый замер».')
  expect([state.design.height, isDirty()]).toEqual([2.5, false])
  expect(readDraft(ID)).toEqual(draft)
})

test('edits outlive a version that only pictures have raised, and go once the service has them', async () => {
  openProject(project(ID, 4, { height: 2.5 }))
  edit({ height: 3 })
  keepDraft()
  const draft = stored.getItem(DRAFT) ?? ''
  expect(await openFromAddress(6, draft)).toMatch(/^Черновик восстановлен/)
  expect(state.design.height).toBe(3)
  confirmed.mockClear()
  stored.setItem(DRAFT, draft.replace('"height":3', '"height":2.5'))
  expect(await openFromAddress(6, stored.getItem(DRAFT))).toBe('Открыт проект «Новый замер».')
  expect([confirmed.mock.calls.length, storedKeys(stored)]).toEqual([0, []])
})

test('edits of an overtaken version are set aside by the next ones, and never laid over', async () => {
  const draft = { revision: 3, project: { height: 3 } }
  expect(await openFromAddress(5, draft)).toMatch(/^Проект изменён на сервере/)
  expect([confirmed.mock.calls.length, state.design.height]).toEqual([0, 2.5])
  edit({ height: 2.8 })
  keepDraft()
  expect(JSON.parse(stored.getItem(`${DRAFT}:revision:3`) ?? '')).toEqual(draft)
  expect(readDraft(ID)).toMatchObject({ revision: 5, project: { height: 2.8 } })
})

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
  stored.setItem(`${DRAFT}:revision:2`, 'old')
  stored.setItem('estimate-copy', 'not ours')
  const write = stored.setItem
  const isFull = vi.fn(() => stored.getItem(`${DRAFT}:revision:2`) !== null)
  stored.setItem = (key, text) => {
    if (isFull()) throw new Error('QuotaExceededError')
    write(key, text)
  }
  edit({ height: 3 })
  expect(keepDraft()).toBe(true)
  expect(storedKeys(stored).sort()).toEqual([DRAFT, 'estimate-copy'])

  isFull.mockReturnValue(true)
  edit({ height: 3.1 })
  expect(keepDraft()).toBe(false)
  expect([state.design.height, isDirty()]).toEqual([3.1, true])
})
