import { afterEach, expect, test, vi } from 'vitest'
import { createReleaseFetch } from './release-fetch.ts'

const RELEASE = '/api/three-d-releases/abc'
const NO_CONNECTION = 'Нет связи с сервером. Проверьте интернет и повторите.'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function viewerOn(service: typeof fetch) {
  vi.stubGlobal('fetch', service)
  return createReleaseFetch('https://a.ru')
}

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
for (const [what, service] of silent)
  test(`${what} is no connection`, async () => {
    vi.useFakeTimers()
    const isTold = expect(viewerOn(service)(RELEASE)).rejects.toThrow(NO_CONNECTION)
    await vi.advanceTimersByTimeAsync(20_100)
    await isTold
  })

test('an answer may take as long as it goes on arriving', async () => {
  vi.useFakeTimers()
  const pieces = ['{"rel', 'ease"', ':1}']
  const ask = viewerOn(async (_address, options) => {
    const body = new ReadableStream<Uint8Array>({
      start: (stream) =>
        options?.signal?.addEventListener('abort', () => stream.error(new Error('aborted'))),
      async pull(stream) {
        await new Promise((resolve) => setTimeout(resolve, 15_000))
        const piece = pieces.shift()
        if (piece) stream.enqueue(new TextEncoder().encode(piece))
        else stream.close()
      },
    })
    return new Response(body)
  })
  const release = ask(RELEASE).then((answer) => answer.json())
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await release).toEqual({ release: 1 })
})
