// What happens to every request before its endpoint: other origins, the size and form of the body,
// and who is calling.

import type { MiddlewareHandler } from 'hono'
import { getCookie } from 'hono/cookie'
import { HTTPException } from 'hono/http-exception'
import { type Fields, isPlainRecord } from '../../src/core/unknown-values.ts'
import { callerKey, notSignedIn, readCredentials, SESSION_COOKIE } from './credentials.ts'
import { createFairTurns, withPause } from './fair-turns.ts'
import { type App, type Call, refuse, type Service } from './http.ts'
import { PHOTO_TOO_LARGE } from './images.ts'

const MAX_BODY_BYTES = 20 * 1024 * 1024
/** Without a login there is nothing large to send. */
const MAX_STRANGERS_BYTES = 64 * 1024
/** Parsing holds everybody up. The largest estimates have a quarter of so many. */
const MAX_MEMBERS = 200_000
/** What is shorter is parsed at once. */
const LARGE_BYTES = 1024 * 1024

/** Written to before anybody has signed in, or by clients who never do. */
const OPEN_ADDRESSES =
  /^\/api\/(module-log(in|out)|mobile\/|company\/invitations\/accept|three-d-releases\/|(heard|typed)-speech)/
/** What a foreign page could do even without our cookie: sign somebody in, or put words into a dictation. */
const GUARDED_ADDRESSES = /^\/api\/(module-log(in|out)|(heard|typed)-speech)$/
/** Here a body beyond all limits means a photo that is too large. */
const PHOTO_ADDRESSES = /^\/api\/admin\/(estimates\/[^/]+\/rooms|three-d-projects)\/[^/]+\/photos$/

const TEXT = {
  tooLarge: 'Запрос больше 20 МБ — сервер его не принимает.',
  foreignPage: 'Запрос пришёл с чужой страницы. Откройте страницу сервера и повторите.',
  notJson: 'Неверный формат запроса.',
  unknownPath: 'Такого адреса у сервера нет.',
  fault: 'Внутренняя ошибка сервера. Повторите позже.',
}

export function prepareRequests(app: App, service: Service, appOrigins: readonly string[]) {
  app.use(crossOrigin(appOrigins))
  app.use('/api/*', async (call, next) => {
    await next()
    if (!call.res.headers.has('Cache-Control')) call.res.headers.set('Cache-Control', 'no-store')
  })
  const parseInTurn = createFairTurns()
  app.use('*', async (call, next) => {
    const credentials = readCredentials(call, service)
    const isStranger = credentials.length === 0
    const sent = await readSent(call, isStranger ? MAX_STRANGERS_BYTES : MAX_BODY_BYTES)
    const isGuarded = mayBeForeign(call)
    if (isGuarded && !comesFromOwnPage(call)) return refuse(call, 403, TEXT.foreignPage)
    if (!sent) {
      // A phone whose login has run out must not take its photo for one that is never accepted.
      const mustSignIn = isStranger && !OPEN_ADDRESSES.test(call.req.path)
      if (mustSignIn) return notSignedIn(call)
      const isPhoto = PHOTO_ADDRESSES.test(call.req.path)
      return refuse(call, 413, isPhoto ? PHOTO_TOO_LARGE : TEXT.tooLarge)
    }
    const read = () => readBody(call, sent, isGuarded)
    call.set('credentials', credentials)
    const body =
      sent.length < LARGE_BYTES
        ? read()
        : await parseInTurn(callerKey(call) ?? '', () => withPause(read))
    if (body instanceof Response) return body
    call.set('sent', sent)
    call.set('body', body)
    return next()
  })
  app.notFound((call) => refuse(call, 404, TEXT.unknownPath))
  app.onError((error, call) => {
    call.res = undefined // or the refusal would carry the headers of a success
    if (error instanceof HTTPException) return refuse(call, error.status, error.message)
    // Logged without the address, which may hold a client's token; and nobody needs to hear of whoever hung up.
    if ((error as NodeJS.ErrnoException).code !== 'ECONNRESET') console.error(error)
    return refuse(call, 500, TEXT.fault)
  })
}

/** Never with credentials: cookie and administrator password work on the service's own origin only. */
function crossOrigin(appOrigins: readonly string[]): MiddlewareHandler {
  return async (call, next) => {
    const forEverybody = /^\/(api\/three-d-releases|assets)\//.test(call.req.path)
    const origin = call.req.header('origin') ?? ''
    const headers: [string, string][] = forEverybody
      ? [
          ['Access-Control-Allow-Origin', '*'],
          ['Access-Control-Allow-Methods', 'GET, POST'],
          ['Access-Control-Allow-Headers', 'Content-Type'],
        ]
      : [['Vary', 'Origin']]
    if (!forEverybody && appOrigins.includes(origin))
      headers.push(
        ['Access-Control-Allow-Origin', origin],
        ['Access-Control-Allow-Methods', 'GET, POST, PUT, DELETE'],
        ['Access-Control-Allow-Headers', 'Authorization, Content-Type, Idempotency-Key'],
        ['Access-Control-Max-Age', '600'],
      )
    if (call.req.method === 'OPTIONS') return call.json({}, 200, Object.fromEntries(headers))
    await next()
    for (const [name, value] of headers) call.res.headers.append(name, value)
  }
}

/**
 * A browser sends our cookie along with other people's forms, and a form elsewhere could sign
 * somebody in as another person. Whoever names a token in a header is no such form.
 */
function mayBeForeign(call: Call): boolean {
  const { method, path } = call.req
  if (method === 'GET' || method === 'HEAD') return false
  return getCookie(call, SESSION_COOKIE) !== undefined || GUARDED_ADDRESSES.test(path)
}

/** Browsers name the page's origin with every write; other programs need not. */
function comesFromOwnPage(call: Call): boolean {
  const origin = call.req.header('origin')
  if (origin === undefined) return true
  return URL.canParse(origin) && new URL(origin).host === new URL(call.req.url).host
}

/** Null: larger than `limit`. The body is read to its end all the same, or the caller would see a broken connection. */
async function readSent({ req }: Call, limit: number): Promise<Uint8Array | null> {
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of req.raw.body ?? []) {
    length += piece.length
    if (length <= limit) pieces.push(piece)
    else pieces.length = 0
  }
  return length <= limit ? Buffer.concat(pieces) : null
}

/** An empty body is one without fields: pages name a content type with every request. */
function readBody(call: Call, sent: Uint8Array, mustBeDeclared: boolean): Fields | Response {
  if (sent.length === 0) return {}
  const isDeclared = /^application\/json\b/i.test(call.req.header('content-type') ?? '')
  if ((mustBeDeclared && !isDeclared) || hasTooManyMembers(sent))
    return refuse(call, 400, TEXT.notJson)
  try {
    const body: unknown = JSON.parse(new TextDecoder().decode(sent))
    if (isPlainRecord(body)) return body
  } catch {
    // refused below
  }
  return refuse(call, 400, TEXT.notJson)
}

const [QUOTE, BACKSLASH, COMMA, LIST, RECORD] = Buffer.from('"\\,[{')

function hasTooManyMembers(json: Uint8Array): boolean {
  let members = 0
  let isInText = false
  for (let at = 0; at < json.length; at += 1) {
    const sign = json[at]
    if (sign === QUOTE) isInText = !isInText
    else if (isInText) at += sign === BACKSLASH ? 1 : 0
    else if (sign === COMMA || sign === LIST || sign === RECORD) members += 1
  }
  return members > MAX_MEMBERS
}
