/*
 * Checks which data source a page gets for its configuration, and how the web source turns
 * requests and answers into results. The choice depends on fields of `window`, so one shared
 * object takes its place: a test writes settings onto it, asks for a source or an address, and the
 * hook after each test empties it. The tests of the web source replace the global `fetch` instead,
 * to see what goes out or to decide what comes back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftWith } from '../../../tests/phone-store.ts'
import { apiUrl, createWebDataSource, selectDataSource } from './index.ts'

const page: Partial<Window> & { Capacitor?: object } = {}

beforeEach(() => {
  vi.stubGlobal('window', page)
  // Falling back to another source logs a warning or an error, which is expected here.
  for (const method of ['warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {})
  }
})
afterEach(() => {
  // Unstubbing takes `page` off the globals but leaves its fields, and the next test would start
  // with them.
  for (const name of Object.keys(page)) Reflect.deleteProperty(page, name)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * A store factory that rejects. `NOT_NATIVE_PLATFORM` leads to the test source, another code to
 * the error source, which keeps the message as its `storageError`.
 */
const failing = (code: string) => async () => {
  throw Object.assign(new Error('Повторите запуск.'), { code })
}

const settings: [what: string, setting: object, kind: string][] = [
  ['no mode', {}, 'web'],
  ['an unknown mode', { KORVANT_DATA_SOURCE_MODE: 'later' }, 'web'],
  ['the test mode', { KORVANT_DATA_SOURCE_MODE: 'local-test' }, 'local-test'],
  ['a plain browser', { KORVANT_DATA_SOURCE_MODE: 'local' }, 'local-test'],
  [
    'a browser without the shell',
    {
      KORVANT_DATA_SOURCE_MODE: 'local',
      KORVANT_CREATE_LOCAL_DATA_SOURCE: failing('NOT_NATIVE_PLATFORM'),
    },
    'local-test',
  ],
  [
    'a phone whose store does not open',
    {
      KORVANT_DATA_SOURCE_MODE: 'local',
      KORVANT_CREATE_LOCAL_DATA_SOURCE: failing('STORAGE_INIT_FAILED'),
    },
    'local-error',
  ],
]
for (const [what, setting, kind] of settings)
  test(`${what} gets the source "${kind}"`, async () => {
    Object.assign(page, setting)
    const source = await selectDataSource()
    expect(source.kind).toBe(kind)
    if (kind === 'local-error') expect(source.storageError).toBe('Повторите запуск.')
  })

test('a phone without the store script is told so, not given an editor that forgets', async () => {
  page.KORVANT_DATA_SOURCE_MODE = 'local'
  // Only the native check separates this case from "a plain browser" above, where the missing
  // factory ends in the test source.
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  const source = await selectDataSource()
  expect(source.storageError).toContain('не зарегистрирован')
  await expect(source.getCompany('m')).rejects.toThrow('не зарегистрирован')
})

test('the address of a request follows the configured origin', () => {
  expect(apiUrl('/api/mobile/ping')).toBe('/api/mobile/ping')
  // Set after the first call: the origin is read anew for each address.
  page.KORVANT_API_BASE = 'https://api.example'
  expect(apiUrl('/api/mobile/ping')).toBe('https://api.example/api/mobile/ping')
})

test('the web source sends the draft and passes the answer on', async () => {
  const fetched = vi.fn(async (_address: string, _options: RequestInit) =>
    Response.json({ error: 'Смета изменена.' }, { status: 409 }),
  )
  vi.stubGlobal('fetch', fetched)
  const draft = draftWith()
  const authHeaders = () => ({ 'x-admin-token': 'секрет' })
  // The id makes this a PUT to the estimate's own address, and its slash is escaped so that it
  // stays one segment of the path.
  const request = { moduleKey: 'm', id: 'a/b', draft, expectedRevision: 3, authHeaders }
  expect(await createWebDataSource().saveEstimate(request)).toEqual({
    ok: false,
    status: 409,
    data: { error: 'Смета изменена.' },
  })
  const [address, options] = fetched.mock.calls[0] ?? []
  expect(address).toBe('/api/admin/estimates/a%2Fb')
  expect(options).toMatchObject({ method: 'PUT', headers: authHeaders() })
  // The draft goes out whole; the copy without rooms and nameless lines only serves the reading of
  // the answer.
  expect(JSON.parse(String(options?.body))).toEqual({
    moduleKey: 'm',
    estimate: draft,
    expectedRevision: 3,
  })
})

test('no answer and an answer that is no JSON are ordinary results', async () => {
  const source = createWebDataSource()
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await source.loadEstimate('e')).toEqual({
    ok: false,
    status: 0,
    data: { error: 'Нет соединения с сервером.' },
  })
  vi.stubGlobal('fetch', async () => new Response('<h1>502</h1>', { status: 502 }))
  expect(await source.listEstimates('m')).toMatchObject({ ok: false, status: 502, data: {} })
  // Unlike the list, the company is thrown for. With no `error` in the answer the status picks the
  // sentence: 502 gives the missing connection, 404 the missing module.
  await expect(source.getCompany('m')).rejects.toThrow('Нет соединения с сервером.')
  vi.stubGlobal('fetch', async () => Response.json({}, { status: 404 }))
  await expect(source.getCompany('m')).rejects.toThrow('Модуль не найден.')
})

test('an answer that breaks off is no connection, not an empty order list', async () => {
  // `fetch` itself succeeds with status 200, and the failure shows only when the body is read.
  const broken = () => new ReadableStream({ start: (body) => body.error(new TypeError('cut')) })
  vi.stubGlobal('fetch', async () => new Response(broken()))
  expect(await createWebDataSource().listEstimates('m')).toMatchObject({ ok: false, status: 0 })
})

test('a list of orders may be left out where it is empty, but an empty answer is no list', async () => {
  const listEstimates = (answer: object) => {
    vi.stubGlobal('fetch', async () => Response.json(answer))
    return createWebDataSource().listEstimates('m')
  }
  // The integer 3 lets the missing list become `[]`; without `latestSeq` the same status 200 turns
  // into a failure.
  expect(await listEstimates({ latestSeq: 3 })).toMatchObject({ ok: true, data: { estimates: [] } })
  expect(await listEstimates({})).toMatchObject({ ok: false })
})
