import { afterEach, expect, test, vi } from 'vitest'
import {
  type EmployeeSession,
  type RawAnswer,
  SessionError,
} from '../../data/network-session/types.ts'
import { createSessionFetch } from './session-fetch.ts'

afterEach(() => vi.unstubAllGlobals())

const PROJECTS = '/api/admin/three-d-projects'
const OWNER = { 'X-Admin-Token': 'secret', Authorization: 'Bearer other', 'X-Note': 'a' }

function openPage(answer: Partial<RawAnswer> = {}, ready: Promise<unknown> = Promise.resolve()) {
  const send = vi.fn(async () => ({
    ok: true,
    status: 200,
    bytes: new TextEncoder().encode('{"projects":[]}'),
    headers: { 'content-type': 'application/json' },
    ...answer,
  }))
  const session = { send } as unknown as Pick<EmployeeSession, 'send'>
  return { send, ask: createSessionFetch({ apiBase: 'https://a.ru', session, ready }) }
}

test('a request goes out in the name of the employee and of nobody else', async () => {
  const { send, ask } = openPage()
  const response = await ask(`${PROJECTS}?module=north`, { headers: OWNER })
  expect(await response.json()).toEqual({ projects: [] })
  expect(send).toHaveBeenCalledWith(`${PROJECTS}?module=north`, {
    method: 'GET',
    headers: { 'x-note': 'a' },
    timeoutMs: 20_000,
    response: true,
  })
})

const limits: [method: string, path: string, body: string, timeoutMs: number][] = [
  ['POST', `${PROJECTS}/12ab-34/photo-renders`, '{}', 180_000],
  ['GET', `${PROJECTS}/12ab-34/photo-renders`, '', 20_000],
  ['POST', `${PROJECTS}/12ab-34/photo-renders/7/approve`, '{}', 20_001],
  ['POST', `${PROJECTS}/12ab-34/photos`, 'a'.repeat(16_000_000), 300_000], // a photo on a bad network
]
for (const [method, path, body, timeoutMs] of limits)
  test(`${method} ${path} may take ${timeoutMs} ms`, async () => {
    const { send, ask } = openPage()
    await ask(path, { method, ...(body && { body }) })
    expect(send).toHaveBeenCalledWith(path, expect.objectContaining({ timeoutMs }))
  })

test('refusals are answers, an answer without a body too; a closed service rejects', async () => {
  const { ask } = openPage({ ok: false, status: 409 })
  expect((await ask(PROJECTS)).status).toBe(409)
  const nothing = openPage({ status: 204, bytes: new Uint8Array() })
  expect((await nothing.ask(PROJECTS)).status).toBe(204)
  const closed = openPage({}, Promise.reject(new Error('Сервер не подключён.')))
  await expect(closed.ask(PROJECTS)).rejects.toThrow('Сервер не подключён.')
  expect(closed.send).not.toHaveBeenCalled()
})

test('without a sign-in the page is told so, and not that the line is broken', async () => {
  const { send, ask } = openPage()
  send.mockRejectedValueOnce(new SessionError('Нужен вход.', { code: 'login_required' }))
  const refusal = await ask(PROJECTS)
  expect([refusal.status, await refusal.json()]).toEqual([401, { error: 'Нужен вход.' }])
  send.mockRejectedValueOnce(new SessionError('Нет сети.', { code: 'offline' }))
  await expect(ask(PROJECTS)).rejects.toThrow('Нет сети.')
})

test('a model, and any other site, is asked without credentials', async () => {
  const plain = vi.fn(async (_address: URL, _options: RequestInit) => new Response('glTF'))
  vi.stubGlobal('fetch', plain)
  const { send, ask } = openPage()
  for (const address of ['/assets/lamp/lamp.glb', 'https://b.ru/api/x'])
    await ask(address, { headers: OWNER })
  expect(send).not.toHaveBeenCalled()
  expect(plain.mock.calls.map(([address, options]) => [address.href, options])).toEqual(
    ['https://a.ru/assets/lamp/lamp.glb', 'https://b.ru/api/x'].map((address) => [
      address,
      { credentials: 'omit', headers: { 'x-note': 'a' } },
    ]),
  )
})
