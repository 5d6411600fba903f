// One change at a time, each stored before its answer goes out, and each carried out only once,
// however often a phone with a bad connection repeats the request.

import type { MiddlewareHandler, Next } from 'hono'
import { callerKey } from './credentials.ts'
import { type App, type Call, DAY_S, refuse, type Service, secondsFrom } from './http.ts'
import { hashOf } from './secrets.ts'
import type { ServiceState } from './state.ts'

const ANSWERS_KEPT_DAYS = 30
const MAX_KEY_LENGTH = 200
const FINAL_REFUSALS = [400, 404, 409, 413]

const TEXT = {
  keyReused: 'Этот запрос уже был отправлен с другим содержимым.',
  notStored: 'Сервис не смог записать данные на диск. Освободите место и повторите.',
}

export type KeepState = (state: ServiceState) => void | Promise<void>

/** Work that lasts long (drawing a picture) registers its endpoint before this, and so outside it. */
export function oneChangeAtATime(app: App, service: Service, keep: KeepState) {
  let last: Promise<unknown> = Promise.resolve()
  const inTurn: MiddlewareHandler = async (call: Call, next) => {
    if (call.req.method === 'GET' || call.req.method === 'HEAD') return next()
    const turn = last.then(async () => {
      const repeated = await answerOnce(call, next, service)
      const { status } = repeated ?? call.res
      // Handed over within the turn, so that no half of the next change is stored with it.
      const kept = status < 400 || operationId(call) ? keeping(keep, service.state) : null
      return { repeated, kept }
    })
    last = turn.catch(() => {}) // its own caller hears of the failure
    const { repeated, kept } = await turn
    if (await kept) {
      call.res = undefined // or the refusal would carry the headers of the success
      call.res = refuse(call, 500, TEXT.notStored)
    }
    return repeated ?? undefined
  }
  app.use('/api/*', inTurn)
}

/** The phone's name for this request, by which it recognises its own change later. */
export function operationId(call: Call): string | null {
  return call.req.header('idempotency-key')?.slice(0, MAX_KEY_LENGTH) || null
}

/** Answers the failure instead of throwing it: the promise may wait a while for its reader. */
async function keeping(keep: KeepState, state: ServiceState): Promise<unknown> {
  try {
    await keep(state)
    return null
  } catch (error) {
    console.error('Состояние сервиса не записано:', error)
    return error
  }
}

async function answerOnce(call: Call, next: Next, service: Service): Promise<Response | null> {
  const key = operationId(call)
  const caller = callerKey(call)
  if (key === null || caller === null) {
    await next()
    return null
  }
  const { answers } = service.state
  const { method, url } = call.req
  const { pathname, search } = new URL(url)
  const request = { method, path: pathname + search, bodyHash: await bodyHash(call) }
  const known = answers.find((answer) => answer.caller === caller && answer.key === key)
  if (known) {
    const same =
      known.method === request.method &&
      known.path === request.path &&
      known.bodyHash === request.bodyHash
    if (!same) return refuse(call, 409, TEXT.keyReused, 'idempotency_key_reused')
    return new Response(await service.files.read(known.file), {
      status: known.status,
      headers: { 'Content-Type': 'application/json' },
    })
  }
  await next()
  const { status } = call.res
  if (status >= 300 && !FINAL_REFUSALS.includes(status)) return null
  const file = await service.files.write(new Uint8Array(await call.res.clone().arrayBuffer()))
  const now = service.now()
  const oldest = secondsFrom(now, -ANSWERS_KEPT_DAYS * DAY_S)
  while (answers[0] && answers[0].at < oldest) answers.shift()
  answers.push({ caller, key, ...request, status, file, at: now.toISOString() })
  return null
}

async function bodyHash(call: Call): Promise<string> {
  return hashOf(new Uint8Array(await call.req.arrayBuffer()))
}
