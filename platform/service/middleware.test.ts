/*
 * Starts a real Node server around the service's middleware and asks it over HTTP, so routing,
 * body limits and CORS headers are checked through actual sockets. Requests that the middleware
 * passes on get the text `own page`, which tells them from the service's answers. The server is
 * closed even when an expectation fails.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { createService, serviceMiddleware } from './index.ts'

test('a server answers the service’s addresses and keeps its own', async () => {
  const appOrigin = 'http://localhost:5173'
  const service = await createService({ appOrigins: [appOrigin] })
  const middleware = serviceMiddleware(service)
  const server = createServer((request, response) =>
    middleware(request, response, () => response.end('own page')),
  )
  server.keepAliveTimeout = 0 // On a busy machine the usual limit would end connections between two requests.
  // Port 0 lets the system pick a free one, so the address can be built only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ask = async (path: string, init?: RequestInit) => {
    const answer = await fetch(origin + path, init)
    return { answer, text: await answer.text() }
  }
  try {
    // These come close to the service's own addresses without matching: the script has neither the
    // inner folder nor the 24 hex digits and `.glb`.
    for (const path of ['/estimate.html', '/assets/main-4f2a9c.js', '/index.html'])
      expect((await ask(path)).text).toBe('own page')
    expect((await ask('/')).text).toContain('Тавелон')
    const unknown = await ask('/api/no-such')
    expect([unknown.answer.status, JSON.parse(unknown.text).error]).toEqual([
      404,
      'Такого адреса у сервера нет.',
    ])
    // 21 * 2 ** 20 = 22,020,096 bytes from a caller who is not signed in.
    const huge = await ask('/api/module-login', { method: 'POST', body: ' '.repeat(21 * 2 ** 20) })
    expect(huge.answer.status).toBe(413)

    const allowed = async (from: string, path: string) => {
      const init = { method: 'OPTIONS', headers: { Origin: from } }
      return (await ask(path, init)).answer.headers.get('access-control-allow-origin')
    }
    expect(await allowed(appOrigin, '/api/admin/estimates')).toBe(appOrigin)
    expect(await allowed('http://elsewhere.example', '/api/admin/estimates')).toBeNull()
    expect(await allowed('http://elsewhere.example', '/api/three-d-releases/token')).toBe('*')
  } finally {
    server.close()
  }
})
