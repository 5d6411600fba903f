import { expect, test, vi } from 'vitest'
import { createReleaseFetch } from './release-fetch.ts'

const RELEASE = '/api/three-d-releases/abc'
const NO_CONNECTION = 'Нет связи с сервером. Проверьте интернет и повторите.'

const viewerOn = (fetchImpl: typeof fetch) =>
  createReleaseFetch({ apiBase: 'https://a.ru', fetchImpl, timeoutMs: 20 })

test('the viewer reaches released rooms only, and nobody knows who asks', async () => {
  const fetchImpl = vi.fn<typeof fetch>(async () => new Response('{"release":1}', { status: 201 }))
  const ask = viewerOn(fetchImpl)
  for (const address of [
    `https://b.ru${RELEASE}`,
    '/api/admin/estimates',
    `${RELEASE}/../../admin`,
  ])
    await expect(ask(address)).rejects.toThrow('только с публичной версией комнаты')
  expect(fetchImpl).not.toHaveBeenCalled()

  const foreign = { method: 'POST', body: '{}', headers: { 'x-admin-token': 'secret' } }
  const response = await ask(`${RELEASE}/selection`, foreign)
  expect([response.status, await response.json()]).toEqual([201, { release: 1 }])
  const [address, options] = fetchImpl.mock.calls[0] ?? []
  expect(String(address)).toBe(`https://a.ru${RELEASE}/selection`)
  expect(options).toMatchObject({
    method: 'POST',
    credentials: 'omit',
    headers: { 'Content-Type': 'application/json' },
  })
})

const silent: [what: string, fetchImpl: typeof fetch][] = [
  ['no network', () => Promise.reject(new TypeError('Failed to fetch'))],
  [
    'no answer in time',
    (_address, options) =>
      new Promise((_resolve, reject) => {
        options?.signal?.addEventListener('abort', () => reject(new Error('aborted')))
      }),
  ],
  [
    'an answer that stops half-way',
    async (_address, options) =>
      new Response(
        new ReadableStream({
          start: (stream) =>
            options?.signal?.addEventListener('abort', () => stream.error(new Error('aborted'))),
        }),
      ),
  ],
]
for (const [what, fetchImpl] of silent)
  test(`${what} is no connection`, () =>
    expect(viewerOn(fetchImpl)(RELEASE)).rejects.toThrow(NO_CONNECTION))
