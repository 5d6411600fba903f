// Every change of the service runs in its turn, and only once, however often a phone with a bad
// connection repeats the request.

import type { Next } from 'hono'
import { callerKey } from './credentials.ts'
import { type App, type Call, refuse, type Service } from './http.ts'
import { hashOf } from './secrets.ts'

const MAX_KEY_LENGTH = 200
const FINAL_REFUSALS = [400, 404, 409, 413]

const KEY_REUSED = 'Этот запрос уже был отправлен с другим содержимым.'

/**
 * Work that lasts long (hashing a password, drawing a picture) registers its endpoint before this,
 * and calls `change` itself when it has something to store.
 */
export function oneChangeAtATime(app: App, service: Service) {
  app.use('/api/*', async (call, next) => {
    if (call.req.method === 'GET' || call.req.method === 'HEAD') return next()
    return service.change(
      () => answerOnce(call, next, service),
      (repeated) => {
        const { status } = repeated ?? call.res
        if (status >= 500) return 'undo'
        return status < 400 || operationId(call) ? 'keep' : 'leave'
      },
      callerKey(call) ?? call.req.path, // a client's link
    )
  })
}

/** The phone's name for this request, by which it recognises its own change later. */
export function operationId(call: Call): string | null {
  return call.req.header('idempotency-key')?.slice(0, MAX_KEY_LENGTH) || null
}

/** The kept answer to a repeated request; otherwise the endpoint has answered. */
async function answerOnce(call: Call, next: Next, service: Service): Promise<Response | undefined> {
  const key = operationId(call)
  const caller = callerKey(call)
  if (key === null || caller === null) {
    await next()
    return
  }
  const { answers } = service
  const { method, url } = call.req
  const { pathname, search } = new URL(url)
  const request = { method, path: pathname + search, bodyHash: hashOf(call.get('sent')) }
  const known = await answers.find(caller, key)
  if (known) {
    const same =
      known.method === request.method &&
      known.path === request.path &&
      known.bodyHash === request.bodyHash
    if (!same) return refuse(call, 409, KEY_REUSED, 'idempotency_key_reused')
    return new Response(known.text, {
      status: known.status,
      headers: { 'Content-Type': 'application/json' },
    })
  }
  await next()
  const { status } = call.res
  if (status >= 300 && !FINAL_REFUSALS.includes(status)) return
  answers.keep(caller, key, { ...request, status, text: await call.res.clone().text() })
}
