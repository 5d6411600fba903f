// One server on this machine for everything that a browser opens: the web pages with the company's
// service at http://127.0.0.1:<port>/, and the phone's pages in the simulated shell at
// http://localhost:<port>/phone/. Two names are two origins, as on a real phone.

import { readdir, readFile } from 'node:fs/promises'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, normalize, relative, sep } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { configurationSource } from '../host/mobile-config.ts'
import type { Middleware } from '../service/middleware.ts'

interface ServerOptions {
  /** Folders of built pages. */
  web: string
  phone: string
  /** The company's service; it gets each request first and passes on what it does not answer. */
  service: (origins: { web: string; phone: string }) => Middleware
  /** 0 takes any free port. */
  port?: number
  /** What is left to do once the port is ours. Whoever comes meanwhile waits for it. */
  prepare?: () => Promise<unknown>
}

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
}

/** Pictures and fonts are packed by themselves; the rest comes three times faster over a slow line. */
const PACKABLE = ['.html', '.js', '.css', '.svg', '.wasm']
const pack = promisify(gzip)
/** Pages of signed-in employees: another site could lay its own over them and lead their hands. */
const OWN_FRAMES_ONLY = ['estimate.html', 'three-d.html']
/** Packed files whose names change with their content, by path. */
const packedFiles = new Map<string, Promise<Buffer>>()

function packLasting(file: string, content: Buffer): Promise<Buffer> {
  const packed = packedFiles.get(file) ?? pack(content)
  packedFiles.set(file, packed)
  return packed
}

async function sendFile(folder: string, path: string, response: ServerResponse) {
  const file = normalize(join(folder, path))
  const content = file.startsWith(folder + sep) ? await readFile(file).catch(() => null) : null
  if (!content) {
    response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' })
    response.end('Такой страницы нет.')
    return
  }
  // Many addresses lead to one file, and on some systems so do capital letters.
  const name = relative(folder, file).toLowerCase()
  const lasting = name.startsWith(`assets${sep}`)
  const accepted = String(response.req.headers['accept-encoding'] ?? '')
  const isPacked = PACKABLE.includes(extname(file)) && accepted.includes('gzip')
  const body = isPacked ? await (lasting ? packLasting(file, content) : pack(content)) : content
  response.writeHead(200, {
    'content-type': types[extname(file)] ?? 'application/octet-stream',
    'cache-control': lasting ? 'public, max-age=31536000, immutable' : 'no-cache',
    vary: 'accept-encoding',
    ...(OWN_FRAMES_ONLY.includes(name) && { 'content-security-policy': "frame-ancestors 'self'" }),
    ...(isPacked && { 'content-encoding': 'gzip' }),
  })
  response.end(body)
}

async function sendPhoneFile(folder: string, path: string, response: ServerResponse) {
  if (path === '/assets/') return sendNames(join(folder, path), response)
  // The worker that keeps the pages lies in a folder below them.
  if (path.includes('/assets/pages-worker')) response.setHeader('service-worker-allowed', '/phone/')
  await sendFile(folder, path, response)
}

/** Tells the pages' worker which files to take along. */
async function sendNames(folder: string, response: ServerResponse) {
  const names = await readdir(folder).catch(() => []) // Somebody may clean up `dist`.
  response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-cache' })
  response.end(JSON.stringify(names))
}

/** Null: anybody may send what is no address, such as "/%" or "//". */
function readAddress(url = '/', origin: string) {
  try {
    const { pathname, search } = new URL(url, origin)
    return { pathname, search, path: decodeURIComponent(pathname) }
  } catch {
    return null
  }
}

export async function serve({ web, phone, service, port = 0, prepare }: ServerOptions) {
  const server = createServer()
  // One connection could send thousands of requests before anybody else's turn; a browser just connects anew.
  server.maxRequestsPerSocket = 100
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const taken = (server.address() as AddressInfo).port
  const origins = { web: `http://127.0.0.1:${taken}`, phone: `http://localhost:${taken}` }
  const answerService = service(origins)
  const prepared = prepare?.()

  server.on('request', async (request, response) => {
    await prepared
    const address = readAddress(request.url, origins.web)
    if (!address) return response.writeHead(400).end()
    const { pathname, search, path } = address
    const onPhoneOrigin = request.headers.host?.startsWith('localhost') ?? false
    const redirect = (address: string) => response.writeHead(302, { location: address }).end()

    if (pathname.startsWith('/phone/')) {
      if (!onPhoneOrigin) return redirect(origins.phone + pathname + search)
      if (pathname === '/phone/mobile-config.js') {
        response.setHeader('content-type', 'text/javascript; charset=utf-8')
        return response.end(configurationSource(true, origins.web))
      }
      const file = path === '/phone/' ? '/index.html' : path.slice('/phone'.length)
      return void sendPhoneFile(phone, file, response)
    }
    if (onPhoneOrigin && request.method === 'GET') return redirect(origins.web + pathname + search)
    answerService(request, response, () => void sendFile(web, path, response))
  })
  await prepared

  return {
    ...origins,
    close: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
