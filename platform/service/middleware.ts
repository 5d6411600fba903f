// Puts the service into a Node server: it answers its own addresses and passes all others on.

import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Service } from './http.ts'
import { MAX_BODY_BYTES } from './requests.ts'

const OWN_ADDRESSES =
  /^\/($|\?|api\/|font\/|estimate-print\.html|estimate-release\.html|(presentation|pathtrace)(\.html)?($|\?)|assets\/[a-z\d-]+\/[a-z\d-]+-[\da-f]{24}\.glb)/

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
  const asked = toRequest(request, await readBody(request))
  if (!asked) {
    response.writeHead(400).end()
    return
  }
  const answered = await app.request(asked)
  response.statusCode = answered.status
  for (const [name, value] of answered.headers) response.appendHeader(name, value)
  response.end(Buffer.from(await answered.arrayBuffer()))
}

/** Null: a method or a host that no browser sends. */
function toRequest(
  { method = 'GET', headers, url }: IncomingMessage,
  body: Uint8Array<ArrayBuffer>,
): Request | null {
  const hasBody = method !== 'GET' && method !== 'HEAD'
  try {
    return new Request(`http://${headers.host ?? 'localhost'}${url}`, {
      method,
      headers: Object.entries(headers).flatMap(([name, value]): [string, string][] =>
        value === undefined ? [] : [[name, String(value)]],
      ),
      ...(hasBody && { body }),
    })
  } catch {
    return null
  }
}

/** Reads a body that is too large to its end, or the caller would see a broken connection. */
async function readBody(request: IncomingMessage): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of request) {
    if (length <= MAX_BODY_BYTES) pieces.push(piece)
    length += piece.length
  }
  return new Uint8Array(Buffer.concat(pieces))
}
