import { afterEach, expect, test, vi } from 'vitest'
import { requestService } from './service-request.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('the sign-in page of a guest network is no answer of the service', async () => {
  vi.stubGlobal('fetch', async () => new Response('<h1>Wi-Fi</h1>'))
  expect(await requestService('/api/module-session')).toEqual({ ok: false, status: 200, data: {} })
})
