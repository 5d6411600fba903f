// The browser's `fetch` for a page that asks the service in the name of the employee on this phone.

import { fieldsOf } from '../../core/unknown-values.ts'
import type { EmployeeSession } from '../../data/network-session/types.ts'
import { transferTimeoutMs } from '../../data/transfer-time.ts'

/** An AI picture takes minutes, and the service answers when it is there. */
const RENDER_TIMEOUT_MS = 180_000
const RENDER_PATH = /^\/api\/admin\/three-d-projects\/[a-f0-9-]+\/photo-renders$/

/** Headers that the page may not send: what was typed into it must not leave in place of the session's token. */
const FOREIGN_CREDENTIALS = ['x-admin-token', 'authorization']
const WITHOUT_BODY = [204, 205, 304]

interface SessionFetchOptions {
  apiBase: string
  session: Pick<EmployeeSession, 'send'>
  /** Requests wait for it. */
  ready: Promise<unknown>
}

export function createSessionFetch({ apiBase, session, ready }: SessionFetchOptions) {
  const { origin } = new URL(apiBase)
  return async (input: string, options: RequestInit = {}): Promise<Response> => {
    const address = new URL(input, `${origin}/`)
    const headers = ownHeaders(options)
    if (address.origin !== origin || !address.pathname.startsWith('/api/'))
      return fetch(address, { ...options, headers, credentials: 'omit' })
    await ready
    const { method = 'GET' } = options
    const body = options.body as string | undefined // The editor sends JSON only.
    const timeoutMs =
      method === 'POST' && RENDER_PATH.test(address.pathname)
        ? RENDER_TIMEOUT_MS
        : transferTimeoutMs(body?.length ?? 0)
    try {
      const answer = await session.send(address.pathname + address.search, {
        method,
        headers,
        timeoutMs,
        ...(body && { body }),
        response: true,
      })
      const content = WITHOUT_BODY.includes(answer.status) ? null : answer.bytes
      return new Response(content, { status: answer.status, headers: answer.headers })
    } catch (error) {
      // Without a login the request was never sent: that is no broken line, and the page can name the remedy.
      if (fieldsOf(error).code !== 'login_required') throw error
      const refusal = JSON.stringify({ error: (error as Error).message })
      return new Response(refusal, { status: 401, headers: { 'content-type': 'application/json' } })
    }
  }
}

function ownHeaders({ headers }: RequestInit): Record<string, string> {
  const own = new Headers(headers)
  for (const name of FOREIGN_CREDENTIALS) own.delete(name)
  return Object.fromEntries(own)
}
