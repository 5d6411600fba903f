// One change at a time, each stored before its answer goes out, and each carried out only once,
// however often a phone with a bad connection repeats the request.

import type { Next } from 'hono'
import { HTTPException } from 'hono/http-exception'
import { createTurns } from '../../src/core/turns.ts'
import { callerKey } from './credentials.ts'
import { type App, type Call, DAY_S, refuse, type Service, secondsFrom } from './http.ts'
import type { ChangedRecord, RecordStore } from './records.ts'
import { hashOf } from './secrets.ts'
import type { ServiceState } from './state.ts'

const ANSWERS_KEPT_DAYS = 30
const MAX_KEY_LENGTH = 200
const FINAL_REFUSALS = [400, 404, 409, 413]

const TEXT = {
  keyReused: 'Этот запрос уже был отправлен с другим содержимым.',
  notStored: 'Сервис не смог записать данные на диск. Освободите место и повторите.',
}

export interface Changes {
  /** Null: unchanged. */
  stateText: string | null
  records: ChangedRecord[]
}

/** Settles when the changes are on the disk; nothing of them may be there when it fails. */
export type Keep = (changes: Changes) => void | Promise<void>

/** What becomes of the things that a piece of work has changed. */
type Outcome = 'keep' | 'leave' | 'undo'

/**
 * Runs work on the state in turn, and settles when what it changed is stored. Whatever fails leaves
 * the state as it was. Not re-entrant: the endpoints behind `oneChangeAtATime` run inside it.
 */
export type Change = <Result>(
  work: () => Promise<Result> | Result,
  outcomeOf?: (result: Result) => Outcome,
) => Promise<Result>

export function createChange(state: ServiceState, records: RecordStore, keep: Keep | null): Change {
  const inTurn = createTurns()
  let storedText = ''

  async function store() {
    try {
      const newText = keep ? JSON.stringify(state) : ''
      const changes = {
        stateText: newText === storedText ? null : newText,
        records: keep ? records.changes() : [],
      }
      if (changes.stateText !== null || changes.records.length > 0) await keep?.(changes)
      storedText = newText
      records.settle()
    } catch (error) {
      console.error('Состояние сервиса не записано:', error)
      throw new HTTPException(500, { message: TEXT.notStored })
    }
  }

  function undo() {
    if (storedText) Object.assign(state, JSON.parse(storedText))
    records.undo()
  }

  return (work, outcomeOf = () => 'keep') =>
    inTurn(async () => {
      try {
        const result = await work()
        const outcome = outcomeOf(result)
        if (outcome === 'keep') await store()
        if (outcome === 'undo') undo()
        return result
      } catch (error) {
        undo()
        throw error
      }
    })
}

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
    )
  })
}

/** The phone's name for this request, by which it recognises its own change later. */
export function operationId(call: Call): string | null {
  return call.req.header('idempotency-key')?.slice(0, MAX_KEY_LENGTH) || null
}

/** The stored answer to a repeated request; otherwise the endpoint has answered. */
async function answerOnce(call: Call, next: Next, service: Service): Promise<Response | undefined> {
  const key = operationId(call)
  const caller = callerKey(call)
  if (key === null || caller === null) {
    await next()
    return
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
  if (status >= 300 && !FINAL_REFUSALS.includes(status)) return
  const file = await service.files.write(new Uint8Array(await call.res.clone().arrayBuffer()))
  const now = service.now()
  const oldest = secondsFrom(now, -ANSWERS_KEPT_DAYS * DAY_S)
  while (answers[0] && answers[0].at < oldest) answers.shift()
  answers.push({ caller, key, ...request, status, file, at: now.toISOString() })
}

async function bodyHash(call: Call): Promise<string> {
  return hashOf(new Uint8Array(await call.req.arrayBuffer()))
}
