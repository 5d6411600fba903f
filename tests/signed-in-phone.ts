// A phone with an employee signed in, over a real database and the company's service. The test holds
// the clock, and stands on the line between the two.

import { type MemoryFiles, memoryFiles } from '../platform/phone-shell/memory-files.ts'
import { memoryDatabase } from '../platform/phone-shell/sqlite.ts'
import {
  createService,
  DEMO_ADMINISTRATOR_PASSWORD,
  DEMO_MODULE,
  type Service,
} from '../platform/service/index.ts'
import { removeEstimates } from '../platform/service/test-client.ts'
import { draftOf, roomWith } from '../src/core/estimate-model/sample.ts'
import type { EstimateDraft } from '../src/core/estimate-model/types.ts'
import type { StoredEstimate } from '../src/data/data-source/contract.ts'
import { createNetworkSession, type EmployeeSession } from '../src/data/network-session/index.ts'
import { type CoreSync, createLocalCore, type LocalCore } from '../src/data/phone-store/core.ts'
import { selectRows } from '../src/data/phone-store/rows.ts'
import { migrateSchema } from '../src/data/phone-store/schema.ts'
import type { DatabaseAdapter, SqlRow, SqlValue } from '../src/data/phone-store/types.ts'

export { DEMO_MODULE }

const API = 'http://service.test'

export interface Passing {
  method: string
  path: string
  key: string | null
  body: string
  /**
   * The request reaches the service only when this is called. A replaced `pass` can therefore
   * throw without calling it, and the request is lost on the way; or call it and then throw, and
   * the service has done the work but the phone never hears of it.
   */
  answer(): Promise<Response>
}

export interface SignedInPhone {
  service: Service
  /**
   * An object and not a number, so that the session, the core and a service made here all read the
   * same moment. Add to `ms` to let time pass for all of them at once.
   */
  clock: { ms: number }
  session: EmployeeSession
  core: LocalCore & { sync: CoreSync }
  files: MemoryFiles
  requests: string[]
  /** Replace it to lose, refuse or watch a request. */
  line: { pass(request: Passing): Promise<Response> }
  rows(sql: string, parameters?: SqlValue[]): Promise<SqlRow[]>
  save(draft: EstimateDraft, open?: StoredEstimate): Promise<StoredEstimate>
  addPhoto(estimate: StoredEstimate, text?: string): Promise<string>
  /** A request by somebody else, at a desk. */
  desk(method: string, path: string, body?: object): Promise<StoredEstimate>
  state(estimateId: string): Promise<string | undefined>
}

export async function signedInPhone({
  service: given,
  login = 'owner',
}: {
  service?: Service
  login?: string
} = {}) {
  const clock = { ms: Date.parse('2026-05-04T08:00:00Z') }
  const service = given ?? (await createService({ now: () => new Date(clock.ms) }))
  // Only a service made here is emptied. One that is passed in keeps its estimates and its own
  // clock, so a second phone can sign in to the service of the first.
  if (!given) removeEstimates(service)
  const line: SignedInPhone['line'] = { pass: ({ answer }) => answer() }
  const requests: string[] = []
  // The profile is kept as JSON text, so each read gives a fresh copy. The text "null" parses to
  // null: nobody has signed in yet.
  let profile = 'null'
  const session = createNetworkSession({
    apiBase: API,
    vault: {
      get: async () => JSON.parse(profile),
      async set(next) {
        profile = JSON.stringify(next)
      },
    },
    now: () => clock.ms,
    online: () => true,
    revocationStore: { getItem: () => null, setItem() {}, removeItem() {} },
    async fetchImpl(input, init = {}) {
      const path = String(input).slice(API.length)
      const method = init.method ?? 'GET'
      const key = new Headers(init.headers).get('idempotency-key')
      // Wrapped in a function so that nothing is sent before `pass` decides. Calling it twice
      // sends the same request twice, with the same idempotency key if it has one.
      const answer = async () => service.app.request(String(input), init)
      if (!path.startsWith('/api/mobile/login')) requests.push(`${method} ${path}`)
      // `pass` is looked up on `line` at each request, so a test may replace it long after the
      // session was made. Keep the object itself: a new `line` would not be seen here.
      return line.pass({ method, path, key, body: String(init.body ?? ''), answer })
    },
  })
  // The sign-in comes before the core is made, so the core starts with an employee already in the
  // session.
  await session.login({ moduleKey: DEMO_MODULE, login, password: `demo-${login}` })
  const files = memoryFiles()
  const now = () => clock.ms
  const core = await createLocalCore({
    session,
    openDatabase,
    fileStore: files,
    now,
    online: () => true,
  })
  // Drops what was asked while the phone was being set up, so a test sees only its own requests.
  // The array is emptied and not replaced, because `fetchImpl` goes on pushing into this same one.
  requests.length = 0

  const phone: SignedInPhone = {
    service,
    clock,
    session,
    core: core as SignedInPhone['core'],
    files,
    requests,
    line,
    rows: (sql, parameters) => selectRows<SqlRow>(core.db, sql, parameters),
    async save(draft, open) {
      // Without `open` both id and revision are null, and the draft is saved as a new estimate.
      // With it, its revision goes along as the expected one, so pass the estimate as last stored,
      // not an older copy.
      const { id = null, revision = null } = open ?? {}
      const request = { moduleKey: DEMO_MODULE, id, draft, expectedRevision: revision }
      return stored(await core.saveEstimate(request))
    },
    // The photo goes to the first room of the estimate. Give different texts to get different
    // files; the same text gives the same bytes again.
    async addPhoto({ id: estimateId, rooms }, text = 'photo') {
      const roomId = rooms[0]?.id ?? ''
      const imageDataUrl = `data:image/jpeg;base64,${photoWith(text)}`
      const { data } = await core.addPhoto({ estimateId, roomId, imageDataUrl })
      if (!data.photo) throw new Error(data.error)
      return data.photo.id
    },
    async desk(method, path, body) {
      // Goes straight to the service, past `line` and `requests`: a desk's write still works while
      // the test holds up the phone's requests, and is not listed among them.
      const response = await service.app.request(`/api/admin/estimates${path}`, {
        method,
        headers: {
          'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
          'Idempotency-Key': crypto.randomUUID(), // as the pages send with each write
        },
        ...(body && { body: JSON.stringify({ moduleKey: DEMO_MODULE, ...body }) }),
      })
      const answer = (await response.json()) as { estimate: StoredEstimate; error?: string }
      if (!response.ok) throw new Error(answer.error)
      return answer.estimate
    },
    async state(estimateId) {
      // Read from the phone's own table, not from the service. An estimate that has no row on the
      // phone gives undefined.
      const [row] = await phone.rows('SELECT sync_state FROM estimates WHERE id = ?', [estimateId])
      return row?.sync_state as string | undefined
    },
  }
  return phone
}

async function openDatabase(): Promise<DatabaseAdapter> {
  const db = await memoryDatabase()
  await migrateSchema(db)
  return db
}

/**
 * Turns an answer without an estimate into a thrown error, so a failed save stops the test at that
 * save and not at some later check.
 */
function stored({ data }: { data: { estimate?: StoredEstimate; error?: string } }): StoredEstimate {
  if (!data.estimate) throw new Error(data.error)
  return data.estimate
}

export function draftWith(name: string, changes: Partial<EstimateDraft> = {}): EstimateDraft {
  const rooms = [roomWith({ id: 'kitchen', name: 'Кухня' })]
  return { ...draftOf({ customer: { name }, rooms }), ...changes }
}

/** A grey JPEG, the smallest that counts as a photo; whatever follows its end mark makes it another file. */
const GREY =
  '/9j/2wBDAP//////////////////////////////////////////////////////////////////////////////////////2wBDAf//////////////////////////////////////////////////////////////////////////////////////wAARCAAQABADASIAAhEBAxEB/8QAFAABAAAAAAAAAAAAAAAAAAAAAP/EABQQAQAAAAAAAAAAAAAAAAAAAAD/xAAUAQEAAAAAAAAAAAAAAAAAAAAA/8QAFBEBAAAAAAAAAAAAAAAAAAAAAP/aAAwDAQACEQMRAD8AAA//2Q=='

/**
 * The bytes are joined before they are encoded. Two base64 texts cannot simply be put end to end,
 * since the first ends in padding.
 */
export function photoWith(text: string): string {
  return Buffer.concat([Buffer.from(GREY, 'base64'), Buffer.from(text)]).toString('base64')
}
