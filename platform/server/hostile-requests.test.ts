// What strangers may send: nothing of it ends the server, changes a company or spoils its next save.

import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { type IncomingHttpHeaders, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { strToU8, unzipSync, zipSync } from 'fflate'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import writeXlsxFile from 'write-excel-file/node'
import { createService, type Service, serviceMiddleware } from '../service/index.ts'
import { draft, MODULE, signIn } from '../service/test-client.ts'
import { serve } from './index.ts'

/**
 * One empty folder serves as both the web and the phone pages; tests write into it what they need.
 */
const folder = await mkdtemp(join(tmpdir(), 'hostile-'))
let service: Service
let server: Awaited<ReturnType<typeof serve>>
/**
 * The owner's session, shared by the tests. The first test logs it out, so later ones that need it
 * sign in again.
 */
let cookie = ''
/**
 * Stands in for the disk: the last text kept under each key, with an empty text for a record kept
 * as null.
 */
const stored = new Map<string, string>()
const allStored = () => Array.from(stored.values()).join()

beforeAll(async () => {
  service = await createService({
    async keep({ stateText, records }) {
      await setTimeout(5) // a disk takes as long
      // A null state text leaves the one stored before in place.
      if (stateText !== null) stored.set('state', stateText)
      for (const { kind, id, text } of records) stored.set(`${kind}/${id}`, text ?? '')
    },
  })
  server = await serve({ web: folder, phone: folder, service: () => serviceMiddleware(service) })
  cookie = (await login({ login: 'owner', password: 'demo-owner' })).cookie
})
afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})

type Headers = Record<string, string>

interface Answer {
  status: number
  text: string
  headers: IncomingHttpHeaders
  cookie: string
}

/** Sends what no browser would: any address, method and header. */
function send(method: string, path: string, headers: Headers = {}, body?: string | object) {
  const { port } = new URL(server.web)
  const content = typeof body === 'object' ? JSON.stringify(body) : body
  return new Promise<Answer>((resolve, reject) => {
    // Counted in bytes, since a Cyrillic letter takes two in UTF-8. Without a body nothing is
    // spread in, and a caller's own headers come later and win.
    const length = content && { 'Content-Length': Buffer.byteLength(content) }
    const address = { host: '127.0.0.1', port, path }
    // A connection that was open for long may close under the next request.
    const options = { ...address, method, headers: { ...length, ...headers }, agent: false }
    const sent = request(options, async (answer) => {
      const pieces: Buffer[] = []
      for await (const piece of answer) pieces.push(piece)
      const { headers, statusCode: status = 0 } = answer
      // Only the first cookie is taken, and of it only the part before ";", which is the form a
      // Cookie header sends back.
      const [given = ''] = headers['set-cookie'] ?? []
      const text = Buffer.concat(pieces).toString()
      resolve({ status, text, headers, cookie: given.split(';')[0] ?? '' })
    })
    // A connection that breaks rejects the promise, so a server that went down fails the test
    // instead of leaving it waiting.
    sent.on('error', reject)
    sent.end(content)
  })
}

const JSON_TYPE = { 'Content-Type': 'application/json' }
/**
 * The fields come last, so a caller can name another module than the usual one.
 */
const login = (fields: object, headers: Headers = JSON_TYPE) =>
  send('POST', '/api/module-login', headers, { moduleKey: MODULE, ...fields })

const PRICES = '/api/company/prices'
const FLAT = '/api/admin/estimates/estimate-demo-flat'
const PHOTOS = `${FLAT}/rooms/bathroom/photos`
/**
 * Written as text, so no deep object has to be built: a depth of 2 gives {"a":{"a":1}}.
 */
const nested = (depth: number) => `${'{"a":'.repeat(depth)}1${'}'.repeat(depth)}`

test('no request ends the server or acts in another’s name', async () => {
  const session = { cookie }
  const foreign = { Origin: 'http://elsewhere.example' }
  const otherPort = { Origin: 'http://127.0.0.1:1' }
  const own = { Origin: server.web }
  const form = { 'Content-Type': 'text/plain' }
  const credentials = { moduleKey: MODULE, login: 'anna', password: 'demo-anna' }
  // The current prices are read first, because the saves below send them back with one field
  // added.
  const prices = JSON.parse((await send('GET', PRICES, session)).text)
  // Replacing a plain string changes the first match only, so the extra field lands in a single
  // place.
  const withExtra = (extra: string) =>
    JSON.stringify(prices).replace('"label":', `"extra":${extra},"label":`)

  // Sent one after another against the same service. The last row is an ordinary save with a small
  // unknown field, and it must still succeed after all the refusals before it.
  const requests: [status: number, ...of: Parameters<typeof send>][] = [
    [400, 'GET', '/%'],
    [400, 'GET', '//'],
    [400, 'GET', '/phone/%E0%A4', { Host: 'localhost' }],
    [400, 'GET', '/api/modules/%'],
    [400, 'GET', '/', { Host: 'a b' }],
    [400, 'TRACE', '/api/module-session'],
    [404, 'GET', '/..%2f..%2f..%2fetc%2fpasswd'],
    [404, 'GET', '/%00'],
    [400, 'POST', '/api/module-login', JSON_TYPE, '['.repeat(60_000)],
    [413, 'POST', '/api/module-login', JSON_TYPE, '['.repeat(1_000_000)],
    [401, 'PUT', FLAT, JSON_TYPE, ' '.repeat(21_000_000)],
    [400, 'PUT', PRICES, { ...session, ...JSON_TYPE }, `{"a":[0${',0'.repeat(9_000_000)}]}`],

    [403, 'POST', '/api/module-login', { ...JSON_TYPE, ...foreign }, credentials],
    [403, 'POST', '/api/module-login', { ...JSON_TYPE, Origin: 'null' }, credentials],
    [400, 'POST', '/api/module-login', form, credentials],
    [403, 'POST', '/api/typed-speech', { ...JSON_TYPE, ...foreign }, { moduleKey: MODULE }],
    [400, 'POST', '/api/heard-speech', form, { recording: 'a', text: 'b' }],
    [403, 'POST', '/api/module-logout', { ...session, ...foreign }],
    [403, 'POST', `${FLAT}/releases`, { ...session, ...otherPort }],
    [403, 'DELETE', `${FLAT}?expectedRevision=1`, { ...session, ...foreign }],
    [400, 'PUT', PRICES, { ...session, ...form }, prices],
    [200, 'GET', PRICES, { ...session, ...foreign }],
    [201, 'POST', `${FLAT}/releases`, { ...session, ...own }],

    [400, 'PUT', PRICES, { ...session, ...JSON_TYPE }, withExtra(nested(20_000))],
    [400, 'PUT', PRICES, { ...session, ...JSON_TYPE }, withExtra(`"${'x'.repeat(2_000_000)}"`)],
    [200, 'PUT', PRICES, { ...session, ...JSON_TYPE }, withExtra('{"shown":[1,2]}')],
  ]
  for (const [status, ...of] of requests) {
    const answer = await send(...of)
    // Method, path and headers are compared along with the status so that a failure names its
    // request; the body is left out, as it may have millions of characters.
    expect([of.slice(0, 3), answer.status]).toEqual([of.slice(0, 3), status])
  }
  // The server still answers, and the logout from a foreign origin has not ended this session.
  expect((await send('GET', '/api/module-session', session)).text).toContain('"loggedIn":true')
  // One refused value alone had 2,000,000 characters, so a store below half of that cannot contain
  // it.
  expect(allStored().length).toBeLessThan(1_000_000)
  expect((await send('POST', '/api/module-logout', session)).status).toBe(200)
})

test('no address opens a signed-in page in a foreign frame', async () => {
  await writeFile(join(folder, 'estimate.html'), '<title>Сметы</title>')
  // An encoded slash is no separator until the path is decoded: "/x%2f..%2festimate.html" then
  // becomes "/x/../estimate.html" and leads to the same file. The third address begins like a
  // lasting asset, yet must be answered with "no-cache", so the headers have to follow the file
  // and not the address.
  const addresses = ['/estimate.html', '/x%2f..%2festimate.html', '/assets/..%2Festimate.html']
  for (const address of addresses) {
    const { status, headers } = await send('GET', address)
    const rule = [headers['content-security-policy'], headers['cache-control']]
    expect([address, status, ...rule]).toEqual([address, 200, "frame-ancestors 'self'", 'no-cache'])
  }
})

// Each field is judged by itself: one that does not fit is dropped or shortened, and the photo is
// still accepted. The 300 letters of the waypoint are cut to 256, and the attempt goes because it
// is text.
test('a photo keeps of its capture what is known, whatever came with it', async () => {
  const { cookie: session } = await login({ login: 'owner', password: 'demo-owner' })
  const picture = { width: 40, height: 30, channels: 3 as const, background: '#888' }
  const bytes = await sharp({ create: picture }).jpeg().toBuffer()
  const imageDataUrl = `data:image/jpeg;base64,${bytes.toString('base64')}`
  const capture = {
    sessionId: 'walk-1',
    waypointId: 'w'.repeat(300),
    attempt: '2',
    camera: { fovXDeg: 66.5, lensRole: 'wide', extra: 'NESTED' },
    target: { openingIds: ['door', 7, ...Array(200).fill('wall')] },
  }
  // The quoted mark is exchanged for raw JSON 20,000 levels deep after serialising, so
  // JSON.stringify never has to walk that depth.
  const body = JSON.stringify({ imageDataUrl, capture }).replace('"NESTED"', nested(20_000))
  const headers = { ...JSON_TYPE, cookie: session }
  const answer = await send('POST', PHOTOS, headers, body)
  expect(answer.status).toBe(201)
  // The number 7 is removed before the list is cut: "door" and 200 walls are 201 names, of which
  // the first 128 stay, "door" and 127 walls. Cutting first would have left only 126 walls.
  expect(JSON.parse(answer.text).estimate.rooms[2].photos[0].capture).toEqual({
    sessionId: 'walk-1',
    waypointId: 'w'.repeat(256),
    camera: { fovXDeg: 66.5, lensRole: 'wide' },
    target: { openingIds: ['door', ...Array(127).fill('wall')] },
  })
})

/** A workbook whose table unpacks to a thousand times its size. */
const unpacksToMuch = {
  format: 'xlsx',
  base64: Buffer.from(
    zipSync({ 'xl/worksheets/sheet1.xml': new Uint8Array(150_000_000).fill(32) }, { level: 1 }),
  ).toString('base64'),
}

/** The workbook library fills all cells before the last one: 17 billion. */
async function cellFarAway() {
  // The other parts of a real workbook are kept and only its sheet is replaced, so the file still
  // opens as a workbook.
  const parts = unzipSync(await writeXlsxFile([[{ value: 'Тип' }]]).toBuffer())
  // Two cells are enough to span the largest sheet: XFD is column 16,384, and 16,384 × 1,048,576
  // makes about 17 billion cells.
  const rows =
    '<row r="1"><c r="XFD1"><v>1</v></c></row><row r="1048576"><c r="A1048576"><v>1</v></c></row>'
  const sheet = strToU8(`<worksheet><sheetData>${rows}</sheetData></worksheet>`)
  return {
    format: 'xlsx',
    base64: Buffer.from(zipSync({ ...parts, 'xl/worksheets/sheet1.xml': sheet })).toString(
      'base64',
    ),
  }
}

/** A picture stored in several passes must be held whole to be drawn. */
async function pictureInPasses() {
  // Held whole, the picture takes 7200 × 7200 × 3 bytes, about 155 MB, while its single colour
  // packs into a small file.
  const create = { width: 7200, height: 7200, channels: 3 as const, background: '#888' }
  const bytes = await sharp({ create }).png({ progressive: true }).toBuffer()
  return { imageDataUrl: `data:image/png;base64,${bytes.toString('base64')}` }
}

/**
 * Nine million and one zeros in about 18 MB of text. It is both a burden and, parsed once, the
 * measure of this machine's speed.
 */
const MILLIONS = `{"a":[0${',0'.repeat(9_000_000)}]}`
const IMPORT = `${PRICES}/import`
const ESTIMATES = '/api/admin/estimates'

/**
 * A request to be sent many times over: 8 times unless a count is given, and without the session
 * cookie for a stranger.
 */
interface Burden {
  count?: number
  isStranger?: true
  request: [method: string, path: string, body: string | object]
}
/**
 * The bodies are built while the module loads, before the server starts; the cookie is not part of
 * them, as it is read only when the requests are sent.
 */
const burdens: [what: string, status: number, burden: Burden][] = [
  [
    'bodies of strangers',
    401,
    { isStranger: true, request: ['PUT', FLAT, nested(1).repeat(3_000_000)] },
  ],
  ['lists of millions', 400, { request: ['PUT', PRICES, MILLIONS] }],
  ['files that unpack to gigabytes', 400, { request: ['POST', IMPORT, unpacksToMuch] }],
  ['tables with a cell far away', 400, { request: ['POST', IMPORT, await cellFarAway()] }],
  ['pictures of many passes', 400, { request: ['POST', PHOTOS, await pictureInPasses()] }],
  [
    'saves by the hundred',
    201,
    { count: 480, request: ['POST', ESTIMATES, { moduleKey: MODULE, estimate: draft() }] },
  ],
]
const OTHER_MODULE = 'demo-3d'

/** The worker tells the status of each answer by a message. */
function sendMany({ count = 8, isStranger, request: [method, path, body] }: Burden): Worker {
  // The shared cookie is read here, at the time of the call, so the caller must have signed in
  // before.
  const headers = { ...JSON_TYPE, ...(!isStranger && { cookie }) }
  const workerData = {
    address: server.web + path,
    options: { method, headers },
    count,
    body: typeof body === 'object' ? JSON.stringify(body) : body,
  }
  // The server runs in this thread, so the requests are sent from another one; otherwise the
  // sender's own work would count as delay of the service.
  return new Worker(new URL('./many-requests.mjs', import.meta.url), { workerData })
}

const msOf = async (work: () => unknown) => {
  const begun = performance.now()
  await work()
  return performance.now() - begun
}

// While one company's requests keep the service busy, another company saves an estimate, and only
// that save is timed. Afterwards each answer to the burden must have had the expected status.
test.each(burdens)('%s hold up no save of another company', async (_what, status, burden) => {
  const credentials = { moduleKey: OTHER_MODULE, login: 'owner', password: 'demo-owner' }
  const other = { ...JSON_TYPE, cookie: (await login(credentials)).cookie }
  // Signed in anew for each burden, before the sender takes the cookie along.
  cookie = (await login({ login: 'owner', password: 'demo-owner' })).cookie
  // The measure is this very machine: a slow one takes longer for both.
  const readingMs = await msOf(() => JSON.parse(MILLIONS))
  const sender = sendMany(burden)
  const statuses = new Set<number>()
  sender.on('message', (answered) => statuses.add(answered))
  // Listened for before anything is awaited, because a worker that ended during the save would
  // otherwise never be noticed and the test would hang.
  const isOver = once(sender, 'exit')
  await once(sender, 'message') // The first request is answered, the others keep the service busy.
  const savingMs = await msOf(async () => {
    const body = { moduleKey: OTHER_MODULE, estimate: draft('Заказ среди чужих запросов') }
    expect((await send('POST', ESTIMATES, other, body)).status).toBe(201)
  })
  // If reading the long list takes 100 ms here, the save has to be done within 400 ms.
  expect(savingMs).toBeLessThan(4 * readingMs)
  await isOver
  expect(statuses).toEqual(new Set([status]))
})

// JSON.stringify calls an object's toJSON, so one placed on the state counts how often the whole
// of it is turned into text. Three requests with nothing to end must leave the count at 0.
test('strangers who end no session cost no look at the whole state', async () => {
  let looks = 0
  const state = Object.assign(service.state, {
    toJSON() {
      looks += 1
      // The copy carries the state's fields but no working toJSON, so what gets stored stays the
      // same as without the counter.
      return { ...service.state, toJSON: undefined }
    },
  }) as Partial<{ toJSON(): object }>
  for (const path of ['/api/module-logout', '/api/mobile/logout', '/api/mobile/refresh'])
    await send('POST', path, JSON_TYPE, { refreshToken: 'invented' })
  expect(looks).toBe(0)
  await login({ login: 'owner', password: 'demo-owner' })
  // A real login does raise the count, which shows that the counter works and the 0 above means
  // something.
  expect(looks).toBeGreaterThan(0)
  // The service is shared with the tests that follow, so its state gets rid of the counter again.
  delete state.toJSON
})

test('guessed passwords hold up nobody’s save', async () => {
  // Signed in before the guesses start, so that the save is measured without a password check of
  // its own.
  const owner = await signIn(service, 'owner')
  let answered = 0
  // The guesses are started but not awaited; they are under way while the owner saves.
  const guesses = Array.from({ length: 12 }, async (_, index) => {
    const { status } = await login({ login: 'somebody', password: `guess ${index}` })
    answered += 1
    return status
  })
  const saved = await owner('POST', '/api/admin/estimates', {
    moduleKey: MODULE,
    estimate: draft('Заказ между попытками'),
  })
  expect(saved.status).toBe(201)
  // Fewer than half of the 12 guesses may be answered by the time the save is, so it has not
  // queued behind them.
  expect(answered).toBeLessThan(6)
  expect(allStored()).toContain('Заказ между попытками')
  // Waits for the rest as well, so that no guess runs on into the next test.
  expect(new Set(await Promise.all(guesses))).toEqual(new Set([401]))
})

test('a right password waits for no load of wrong ones', async () => {
  let checked = 0
  // Even numbers try 150 different unknown names, odd ones try the owner's name 150 times, so the
  // load comes both spread out and aimed at one account.
  const guesses = Array.from({ length: 300 }, async (_, index) => {
    const name = index % 2 ? 'owner' : `nobody-${index}`
    const { status } = await login({ login: name, password: `guess ${index}` })
    // 401 means that the password was checked, 429 that the guess was turned away before that.
    if (status === 401) checked += 1
    return status
  })
  expect((await login({ login: 'anna', password: 'demo-anna' })).status).toBe(200)
  expect(checked).toBeLessThan(60) // Most guesses are refused unchecked, or she would be one of the last.
  // Both answers must occur: some guesses are checked, and the others are refused for their
  // number.
  expect(new Set(await Promise.all(guesses))).toEqual(new Set([401, 429]))
})
