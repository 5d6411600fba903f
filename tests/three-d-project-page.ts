// The 3D editor's page without its elements, and one project open in it. Changes that it sends wait until the
// test answers them; the list of projects answers by itself.

import { afterEach, beforeEach, type Mock, vi } from 'vitest'
import { newProjectDesign } from '../src/core/three-d-project/index.ts'
import type { ThreeDProject } from '../src/core/three-d-project/types.ts'
import { operations } from '../src/pages/three-d/operations.ts'
import { dropDraft } from '../src/pages/three-d/project/drafts.ts'
import { openProject } from '../src/pages/three-d/project/opening.ts'
import { forgetSent, sentDesigns } from '../src/pages/three-d/project/questions.ts'
import { updateKey, versionName } from '../src/pages/three-d/project/versions.ts'
import { type Bridge, nothingStored, writableState as state } from '../src/pages/three-d/state.ts'
import { memoryStorage } from './memory-storage.ts'

export const ID = '00000000-0000-4000-8000-000000000001'
export const OTHER = '00000000-0000-4000-8000-000000000002'
/** Where this browser keeps the unsaved edits of the open project. */
export const DRAFT = `3d-draft:anna:${ID}`

interface Sent {
  method: string
  path: string
  key: string | null
  body: { project: ThreeDProject; expectedRevision?: number }
  answer(status: number, data?: object): Promise<void>
  breakOff(): Promise<void>
}

interface ProjectPage {
  stored: ReturnType<typeof memoryStorage>
  /** What the page says, by the ids of its lines. */
  said: Record<string, string>
  sent: Sent[]
  last(): Sent
  listed: ThreeDProject[]
  /** Answers every question of the browser's own. */
  confirmed: Mock<() => boolean>
}

const startingState = structuredClone(state)

export const project = (id: string, revision: number, fields: Partial<ThreeDProject> = {}) =>
  ({
    ...newProjectDesign(),
    referencePhotos: [],
    id,
    revision,
    updatedAt: '',
    ...fields,
  }) as ThreeDProject

const settle = () => new Promise<void>((resolve) => setTimeout(resolve))

function receive(page: ProjectPage, path: string, options: RequestInit = {}): Promise<Response> {
  if (!options.method || options.method === 'GET')
    return Promise.resolve(Response.json({ projects: page.listed }))
  return new Promise((resolve, reject) => {
    page.sent.push({
      method: options.method ?? '',
      path,
      key: new Headers(options.headers).get('idempotency-key'),
      body: JSON.parse(String(options.body ?? null)),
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

/** An element as far as the page's work looks at it; what it shows is left to the tests in a real browser. */
export const bareElement = () => ({
  value: '',
  options: [],
  dataset: {},
  classList: { toggle() {}, add() {}, remove() {} },
  addEventListener() {},
  append() {},
  before() {},
  replaceChildren() {},
  close() {},
  getClientRects: () => [],
  scrollIntoView() {},
})

/** Stands in for a browser that has only these elements. */
export function stubBrowser(
  stored: object,
  confirmed: (question: string) => boolean,
  elements: Record<string, object> = {},
) {
  const getElementById = (id: string) => elements[id] ?? bareElement()
  vi.stubGlobal('document', { getElementById, querySelectorAll: () => [] })
  vi.stubGlobal('localStorage', stored)
  vi.stubGlobal('confirm', confirmed)
  vi.stubGlobal('Option', class {})
}

/** Draws nothing, and keeps what the page says by the ids of its lines. */
export const silentOperations = (said: Record<string, string>) => ({
  refresh() {},
  refreshNow() {},
  choosePhoto() {},
  reloadProjects: async () => {},
  applyForms: () => '',
  applyItemForm: () => '',
  isTypedInForm: () => false,
  say(line: string, text: string, _kind?: string, wayHere = '') {
    said[line] = `${text}${wayHere}`
  },
})

export const bridgeTo = (fetch: Bridge['fetch'], source: Partial<Bridge['source']> = {}) =>
  ({
    fetch,
    session: { profile: { scopeKey: 'anna' } },
    source,
    projectOpened() {},
    draftKey: (id: string) => `3d-draft:anna:${id}`,
  }) as unknown as Bridge

/** Call it at the top of a test file; the answer is new before each test. */
export function useProjectPage(): ProjectPage {
  const page = { last: () => page.sent.at(-1), confirmed: vi.fn(() => true) } as ProjectPage
  const words = {
    get textContent() {
      return page.said['project-status'] ?? ''
    },
    set textContent(text: string) {
      page.said['project-status'] = text
    },
  }
  const statusLine = Object.assign(words, { ...bareElement(), firstChild: words })
  const cover = {
    set textContent(text: string) {
      page.said['scene-cover'] = text
    },
  }
  beforeEach(() => {
    Object.assign(page, { stored: memoryStorage(), said: {}, sent: [], listed: [] })
    page.confirmed.mockReset().mockReturnValue(true)
    stubBrowser(page.stored, page.confirmed, {
      'project-status': statusLine,
      'scene-cover': cover,
    })
    Object.assign(operations, silentOperations(page.said))
    state.page = {
      ...startingState.page,
      moduleKey: 'demo',
      bridge: bridgeTo((path, options) => receive(page, path, options)),
      isSceneReady: true,
    }
    state.screen = { ...startingState.screen }
    state.stored = nothingStored()
    openProject(project(ID, 4))
    dropDraft(ID)
    // Another test may have left its update or its saves without an answer.
    updateKey.end(versionName(ID, 4))
    for (const question of sentDesigns()) forgetSent(question)
  })

  afterEach(() => {
    vi.unstubAllGlobals()
    Object.assign(state, structuredClone(startingState))
  })
  return page
}
