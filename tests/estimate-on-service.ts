// The estimate page without its elements, over the company's real service, with a line between them that may
// lose or spoil answers.

import { afterEach, beforeEach, expect, vi } from 'vitest'
import {
  createService,
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_MODULE,
  type Service,
} from '../platform/service/index.ts'
import { removeEstimates } from '../platform/service/test-client.ts'
import type { StoredEstimate } from '../src/data/data-source/contract.ts'
import { createWebDataSource } from '../src/data/data-source/index.ts'
import { operations } from '../src/pages/estimate/operations.ts'
import { takeNewerVersion } from '../src/pages/estimate/saving/newer-version.ts'
import { ownPartsBeside, startRevision } from '../src/pages/estimate/saving/revision.ts'
import { cancelAutosave, saveNow, scheduleSave } from '../src/pages/estimate/saving/saving.ts'
import { openDraft, state } from '../src/pages/estimate/state.ts'
import { memoryStorage } from './memory-storage.ts'
import { draftWith } from './signed-in-phone.ts'

/** `answer` brings the request to the service, as often as it is called. */
export type Line = (answer: () => Promise<Response>, request: RequestInit) => Promise<Response>

export const direct: Line = (answer) => answer()

/** The service hears everything; the page hears nothing. */
export const loseAnswers: Line = async (answer, { method }) => {
  if (method !== 'GET') await answer()
  throw new TypeError('Failed to fetch')
}

/** The service carries the request out; the page gets a spoiled answer. */
export const instead =
  (spoiled: (answer: Response) => Promise<Response> | Response): Line =>
  async (answer, { method }) => {
    const response = await answer()
    return method === 'GET' ? response : spoiled(response)
  }

interface PageOnService {
  service: Service
  line: Line
  /** Somebody else's request, or one for this person's own photos: `path` follows the open estimate's address. */
  elsewhere(method: string, path: string, body?: object): Promise<{ estimate: StoredEstimate }>
  storedNames(): string[]
}

/** Call it at the top of a test file; the answer is new before each test, with one unsaved room. */
export function useEstimateOnService(): PageOnService {
  const page = { elsewhere, storedNames } as PageOnService
  const startingState = { ...state }
  let { opened } = state

  async function elsewhere(method: string, path: string, body?: object) {
    const headers = {
      'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
      'Content-Type': 'application/json',
    }
    const request = { method, headers, ...(body && { body: JSON.stringify(body) }) }
    const address = `/api/admin/estimates/${state.id}${path}`
    const response = await page.service.app.request(address, request)
    expect(response.ok, await response.clone().text()).toBe(true)
    return response.json()
  }

  function storedNames() {
    return page.service.records.list('estimates').map(({ document }) => document.customer.name)
  }

  beforeEach(async () => {
    Object.assign(page, { service: await createService(), line: direct })
    removeEstimates(page.service)
    const element = { value: DEMO_ADMINISTRATOR_PASSWORD, textContent: '', remove() {} }
    vi.stubGlobal('document', {
      hidden: true,
      getElementById: () => element,
      querySelector: () => element,
    })
    vi.stubGlobal('localStorage', memoryStorage())
    vi.stubGlobal('fetch', (address: string, request: RequestInit) =>
      page.line(async () => page.service.app.request(address, request), request),
    )
    Object.assign(operations, {
      followStoredEstimate() {},
      upsertCurrentEstimateOption() {},
      upsertOrdersCacheEntry() {},
      ordersCache: () => [],
      offerInputOfDeleted: vi.fn(),
      takeOthersWork(estimate: StoredEstimate) {
        const own = ownPartsBeside(estimate)
        if (own) takeNewerVersion(estimate, own)
        return own !== null
      },
    })
    startRevision(null)
    opened += 1 // Late answers to the test before belong to another document.
    Object.assign(state, startingState, {
      dataSource: createWebDataSource(),
      moduleKey: DEMO_MODULE,
      inputDocument: 'first',
      opened,
      savedRoomIds: new Set(),
      draft: draftWith('Дом'),
    })
  })

  afterEach(() => {
    cancelAutosave()
    vi.unstubAllGlobals()
    Object.assign(state, startingState)
  })
  return page
}

export async function typeAndSave(name: string) {
  openDraft().customer.name = name
  scheduleSave()
  await settle()
}

export async function settle() {
  await saveNow()
  while (state.saving || state.resavePending) await new Promise((resolve) => setImmediate(resolve))
}
