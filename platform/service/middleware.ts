// Puts the service into a Node server: it answers its own addresses and passes all others on.

import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { Service } from './http.ts'

const OWN_ADDRESSES =
  /^\/($|\?|api\/|font\/|estimate-print\.html|estimate-release\.html|(presentation|pathtrace)(\.html)?($|\?)|assets\/[a-z\d-]+\/[a-z\d-]+-[\da-f]{24}\.glb)/

/** A company's list of orders has up to 27 MB as it is, and a tenth of that when packed. */
const PACKABLE = /json|^text/
/** What fits into one packet comes no sooner when it is smaller. */
const WORTH_PACKING = 1400
/** On a thread of its own: meanwhile this one answers everybody else. */
const pack = promisify(gzip)

export type Middleware = (
  request: IncomingMessage,
  response: ServerResponse,
  next: () => void,
) => void

export function serviceMiddleware(service: Service | Promise<Service>): Middleware {
  return (request, response, next) => {
    if (!OWN_ADDRESSES.test(request.url ?? '')) return next()
    answer(service, request, response).catch((error: unknown) => {
      // A caller who went away in the middle hears of nothing any more.
      if (!response.destroyed) console.error(error)
      response.destroy()
    })
  }
}

async function answer(
  service: Service | Promise<Service>,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const { app } = await service
  const asked = toRequest(request)
  if (!asked) {
    response.writeHead(400).end()
    return
  }
  const answered = await app.request(asked)
  response.statusCode = answered.status
  for (const [name, value] of answered.headers) response.appendHeader(name, value)
  const body = Buffer.from(await answered.arrayBuffer())
  const isPackable = PACKABLE.test(answered.headers.get('content-type') ?? '')
  if (isPackable) response.appendHeader('vary', 'accept-encoding')
  const accepted = String(request.headers['accept-encoding'] ?? '')
  const isPacked = isPackable && body.length > WORTH_PACKING && accepted.includes('gzip')
  if (isPacked) response.setHeader('content-encoding', 'gzip')
  response.end(isPacked ? await pack(body) : body)
}

/** Null: a method or a host that no browser sends. */
function toRequest(request: IncomingMessage): Request | null {
  const { method = 'GET', headers, url } = request
  const hasBody = method !== 'GET' && method !== 'HEAD'
  try {
    return new Request(`http://${headers.host ?? 'localhost'}${url}`, {
      method,
      headers: Object.entries(headers).flatMap(([name, value]): [string, string][] =>
        value === undefined ? [] : [[name, String(value)]],
      ),
      // The body is handed on unread: how much of it is kept depends on who is calling.
      ...(hasBody && { body: Readable.toWeb(request) as ReadableStream, duplex: 'half' }),
    })
  } catch {
    return null
  }
}
