// Saves of the web page over the company's real service, with a line that loses answers.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createService,
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_MODULE,
  type Service,
} from '../../../platform/service/index.ts'
import { memoryStorage } from '../../../tests/memory-storage.ts'
import { draftWith, photoWith } from '../../../tests/signed-in-phone.ts'
import { createWebDataSource } from '../../data/data-source/index.ts'
import { operations } from './operations.ts'
import { reportRevision } from './revision.ts'
import { cancelAutosave, saveNow, scheduleSave, waitForSaveSettled } from './saving.ts'
import { openDraft, state } from './state.ts'

let service: Service
let line: (answer: () => Promise<Response>, request: RequestInit) => Promise<Response>
const startingState = { ...state }
const direct: typeof line = (answer) => answer()

/** The service hears everything; the page hears nothing. */
const loseAnswers: typeof line = async (answer, { method }) => {
  if (method !== 'GET') await answer()
  throw new TypeError('Failed to fetch')
}

beforeEach(async () => {
  service = await createService()
  service.state.estimates = []
  line = direct
  const element = { value: DEMO_ADMINISTRATOR_PASSWORD, textContent: '', remove() {} }
  vi.stubGlobal('document', {
    hidden: true,
    getElementById: () => element,
    querySelector: () => element,
  })
  vi.stubGlobal('localStorage', memoryStorage())
  vi.stubGlobal('fetch', (address: string, request: RequestInit) =>
    line(async () => service.app.request(address, request), request),
  )
  Object.assign(operations, {
    renderAll() {},
    renderParts() {},
    renderSyncStatus: async () => {},
    followStoredEstimate() {},
    upsertCurrentEstimateOption() {},
    upsertOrdersCacheEntry() {},
    offerInputOfDeleted: vi.fn(),
  })
  Object.assign(state, startingState, {
    dataSource: createWebDataSource(),
    moduleKey: DEMO_MODULE,
    inputDocument: 'first',
    opened: state.opened + 1,
    savedRoomIds: new Set(),
    draft: draftWith('Дом'),
  })
})

afterEach(() => {
  cancelAutosave()
  vi.unstubAllGlobals()
  Object.assign(state, startingState)
})

async function typeAndSave(name: string) {
  openDraft().customer.name = name
  scheduleSave()
  await saveNow()
  await waitForSaveSettled()
}

/** Somebody else, or this person's own photos. */
const elsewhere = async (method: string, path: string, body?: object) => {
  const headers = {
    'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
    'Content-Type': 'application/json',
  }
  const request = { method, headers, ...(body && { body: JSON.stringify(body) }) }
  const response = await service.app.request(`/api/admin/estimates/${state.id}${path}`, request)
  expect(response.ok).toBe(true)
  return response.json()
}

const storedNames = () => service.state.estimates.map(({ document }) => document.customer.name)

/** A service may forget the keys of repeated requests. */
const forgetfully: typeof line = (answer, request) => {
  service.state.answers = []
  return line === forgetfully ? direct(answer, request) : line(answer, request)
}

for (const [what, next] of [
  ['a service that knows repeated requests', direct],
  ['a service that does not', forgetfully],
] as const) {
  test(`a new estimate whose answer was lost is stored once: ${what}`, async () => {
    line = loseAnswers
    await typeAndSave('Дом на Лесной')
    expect(state).toMatchObject({ id: null, hasUnsaved: true })
    line = next
    await typeAndSave('Дом на Лесной, 4')
    expect(storedNames()).toEqual(['Дом на Лесной, 4'])
    expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
  })

  test(`a later save whose answer was lost is no change by others: ${what}`, async () => {
    await typeAndSave('Дом')
    line = loseAnswers
    await typeAndSave('Дом 2')
    line = next
    await typeAndSave('Дом 3')
    expect(storedNames()).toEqual(['Дом 3'])
    expect(state).toMatchObject({ conflict: false, hasUnsaved: false })
  })
}

test('what was refused while nobody heard it does not hold up its correction', async () => {
  await typeAndSave('Дом')
  line = loseAnswers
  openDraft().currency = 'такой валюты нет'
  await typeAndSave('Дом 2')
  line = direct
  openDraft().currency = 'RUB'
  await typeAndSave('Дом 3')
  expect(state.saveTimer).not.toBeNull()
  await saveNow()
  expect(storedNames()).toEqual(['Дом 3'])
})

const photo = { imageDataUrl: `data:image/jpeg;base64,${photoWith('')}` }

test('a photo that arrives beside a save, unheard, stops nothing', async () => {
  await typeAndSave('Дом')
  await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  await typeAndSave('Дом с фото')
  expect(storedNames()).toEqual(['Дом с фото'])
  expect(state).toMatchObject({ revision: 3, conflict: false, hasUnsaved: false })
})

test("a colleague's change is met as a conflict, with a photo after it too", async () => {
  await typeAndSave('Дом')
  const { estimate } = await elsewhere('GET', '')
  const change = { moduleKey: DEMO_MODULE, expectedRevision: 1 }
  await elsewhere('PUT', '', { ...change, estimate: { ...estimate, notes: 'Ключ у соседки' } })
  const own = await elsewhere('POST', `/rooms/${openDraft().rooms[0]?.id}/photos`, photo)
  reportRevision(own.estimate.id, own.estimate.revision)
  await typeAndSave('Мой дом')
  expect(storedNames()).toEqual(['Дом'])
  expect(state).toMatchObject({ conflict: true, hasUnsaved: true })
})

test('an estimate that a colleague deletes is called deleted, and its input is offered', async () => {
  await typeAndSave('Дом')
  await elsewhere('DELETE', '?expectedRevision=1')
  await typeAndSave('Мой дом')
  expect(operations.offerInputOfDeleted).toHaveBeenCalledExactlyOnceWith(state.id)
})
