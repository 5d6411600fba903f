// A phone and the employee who holds it. Database, files and vault outlive the page; everything that
// the page waits for can be the moment at which the app is closed.

import { memoryFiles } from '../../../platform/phone-shell/memory-files.ts'
import { memoryDatabase } from '../../../platform/phone-shell/sqlite.ts'
import { DEMO_MODULE } from '../../../platform/service/index.ts'
import {
  createNetworkSession,
  type EmployeeSession,
  type ProfileStore,
} from '../../../src/data/network-session/index.ts'
import { createLocalCore, type LocalCore } from '../../../src/data/phone-store/core.ts'
import { migrateSchema } from '../../../src/data/phone-store/schema.ts'
import type { DatabaseAdapter } from '../../../src/data/phone-store/types.ts'
import { createSyncScheduler, type SyncScheduler } from '../../../src/data/sync/scheduler.ts'
import { noteUploads, type Page, passwordOf, startTimer, type World, waitFor } from './world.ts'

/**
 * Nothing goes over a real network: exchange hands each address to the service's app in memory.
 */
const API = 'http://service.test'
/** The share of the waits for the database at which others may act; at all of them the day would only last longer. */
const INTERLEAVED = 0.25
/** The share of answers that find the phone asleep, and are read later. */
const LATE = 0.2
/** How many waits a list of all orders takes to come. */
const SLOWNESS_OF_LISTS = 8

export interface Phone {
  name: string
  login: string
  /**
   * By name, and without the waits: openDatabase wraps each one anew for the page that opens it.
   */
  databases: Map<string, DatabaseAdapter>
  /** Base64 by path. */
  files: Map<string, string>
  /**
   * A new object with each start. Waits and timers carry it, so comparing it tells whether work
   * belongs to the app as it runs now or to one that was closed.
   */
  page: Page
  session: EmployeeSession | null
  /**
   * Null from the beginning of a start until its clean-up of attachments is done; employees do
   * nothing meanwhile.
   */
  core: LocalCore | null
  scheduler: SyncScheduler | null
  isOnline: boolean
  /** A list of all orders is on its way. */
  isListComing: boolean
  /** A proxy on the way answers everything with a refusal. */
  isRefused: boolean
  setOnline(isOnline: boolean): void
  /** Starts the app anew on the same data. */
  start(): Promise<void>
  /** Closes the app, at any wait: what was not stored is gone, and a request may have left the phone or not. */
  kill(): Promise<void>
}

export function createPhone(world: World, name: string, login: string): Phone {
  const databases = new Map<string, DatabaseAdapter>()
  const files = memoryFiles()
  const marks = new Map<string, string>()
  // Replaced at each start, so that the scheduler of a closed app no longer hears that the network
  // is back.
  let network = new EventTarget()
  // Kept as JSON text, so each read gives a fresh object and no page shares one with its
  // successor. Before the first sign-in it parses to null.
  let vaultText = 'null'

  const store = <Result>(page: Page, work: () => Promise<Result>): Promise<Result> => {
    // A dead page has to wait every time. If its work ran at once, a closed app could still write
    // into the data that its successor already uses.
    const isInterleaved = page.isDead || world.chance(INTERLEAVED)
    return isInterleaved ? waitFor(world, page, work) : work()
  }

  async function openDatabase(page: Page, database: string): Promise<DatabaseAdapter> {
    let raw = databases.get(database)
    if (!raw) {
      raw = await memoryDatabase()
      databases.set(database, raw)
    }
    const { execute, query, run } = raw
    const adapter: DatabaseAdapter = {
      execute: (script) => store(page, () => execute(script)),
      query: (sql, parameters) => store(page, () => query(sql, parameters)),
      run: (sql, parameters) => store(page, () => run(sql, parameters)),
    }
    // Goes through the adapter, so the app can also be closed in the middle of a migration; the
    // next start runs it again on the same database.
    await migrateSchema(adapter)
    return adapter
  }

  const phone: Phone = {
    name,
    login,
    databases,
    files: files.files,
    page: { isDead: true },
    session: null,
    core: null,
    scheduler: null,
    isOnline: true,
    isListComing: false,
    isRefused: false,

    setOnline(isOnline) {
      // Only the change from offline to online is announced; a second setOnline(true) stays
      // silent.
      const isBack = isOnline && !phone.isOnline
      phone.isOnline = isOnline
      if (isBack) network.dispatchEvent(new Event('online'))
    },

    async start() {
      const page: Page = { isDead: false }
      phone.page = page
      phone.core = phone.scheduler = null
      // A page closed while its list was coming may not get to reset this itself.
      phone.isListComing = false
      network = new EventTarget()
      const vault: ProfileStore = {
        get: () => waitFor(world, page, async () => JSON.parse(vaultText)),
        set: (profile) =>
          waitFor(world, page, async () => {
            vaultText = JSON.stringify(profile)
          }),
      }
      const online = () => phone.isOnline
      const now = () => world.clock.ms
      const session = createNetworkSession({
        apiBase: API,
        vault,
        now,
        online,
        revocationStore: {
          // The marks live outside start, so what the session notes about revoked access outlasts
          // the closing of the app.
          getItem: (key) => marks.get(key) ?? null,
          setItem: (key, value) => void marks.set(key, value),
          removeItem: (key) => void marks.delete(key),
        },
        async fetchImpl(input, init) {
          const address = String(input)
          const isList = address.includes('/estimates?')
          const answer = await waitFor(world, page, () => exchange(address, init), true)
          if (isList) phone.isListComing = true
          // The service has answered by now, and others may act during these waits, so the phone
          // can read an answer that is already out of date. A list takes 8 waits, any other answer
          // one in a fifth of the cases, else none.
          const waits = isList ? SLOWNESS_OF_LISTS : Number(world.chance(LATE))
          for (let wait = 0; wait < waits; wait += 1) await waitFor(world, page, async () => {})
          if (isList) phone.isListComing = false
          return answer
        },
      })
      phone.session = session
      const core = await createLocalCore({
        session,
        openDatabase: (database) => openDatabase(page, database),
        fileStore: {
          ...files,
          write: (file) => store(page, () => files.write(file)),
          remove: (path) => store(page, () => files.remove(path)),
        },
        now,
        online,
      })
      // Comes before the core is handed out, so no employee can add a file while the attachments
      // are being compared.
      await core.reconcileOrphanAttachments()
      phone.core = core
      // Without sync the phone counts as signed out. Signing in does not change this core; the app
      // has to be closed and started again.
      if (!core.sync) return
      const scheduler = createSyncScheduler({
        sync: core.sync.engine,
        inbound: core.sync.inbound,
        session,
        onAfterSave: core.onAfterSave,
        target: network,
        online,
        now,
        setTimer(task, delayMs) {
          const timer = startTimer(world, delayMs, { page, task })
          return timer as never
        },
        clearTimer: (timer) => void world.timers.delete(timer as never),
      })
      phone.scheduler = scheduler
      // Not awaited: start is done before the first check is.
      void scheduler.check()
    },

    async kill() {
      const { page } = phone
      // Marked before any request goes on, so that whatever the page does next has to wait instead
      // of reaching the data.
      page.isDead = true
      const own = world.waits.filter((entry) => entry.page === page)
      world.waits = world.waits.filter((entry) => entry.page !== page)
      const requests = own.filter(({ isRequest }) => isRequest)
      for (const { proceed } of requests) if (world.chance(0.5)) await proceed() // The request had left already.
      // A transaction that the closed page left open would otherwise take in the writes of the
      // next one. Where none is open, ROLLBACK fails, which is fine.
      for (const database of databases.values()) await database.execute('ROLLBACK;').catch(() => {})
    },
  }

  async function exchange(address: string, init?: RequestInit): Promise<Response> {
    world.count('requests')
    const lost = () => new TypeError('Failed to fetch')
    if (!phone.isOnline) throw lost()
    const { faults } = world
    // One roll decides among all faults, in adjoining bands. With before 0.1, failing 0.05 and
    // after 0.1, a roll of 0.07 is lost on the way, 0.12 gets a 503, 0.2 loses the answer and 0.3
    // passes. With all shares at 0 nothing is lost.
    const fault = world.random()
    if (fault < faults.before) {
      world.count('lost before')
      throw lost()
    }
    if (phone.isRefused) return Response.json({ error: 'Доступ закрыт.' }, { status: 403 })
    if (fault < faults.before + faults.failing) {
      world.count('failing')
      return Response.json({ error: 'Сбой.' }, { status: 503 })
    }
    const answer = await world.service.app.request(address, init)
    // Stands before the loss of the answer, since the service has handled the photo even if the
    // phone doesn't learn of it.
    if (address.endsWith('/photos')) noteUploads(world)
    const { status, headers } = answer
    const response = new Response(await answer.arrayBuffer(), { status, headers })
    // The service has already carried out the request here, so a repeat by the phone meets its own
    // earlier work.
    if (fault < faults.before + faults.failing + faults.after) {
      world.count('lost after')
      if (world.hasGateway) return new Response('Gateway Timeout', { status: 504 })
      throw lost()
    }
    return response
  }
  return phone
}

export function isSignedOut({ core, session }: Phone): boolean {
  // Also true while the app is still starting, as there is no core yet.
  return !core?.sync || !session?.profile || session.status.revoked
}

export async function signIn(phone: Phone): Promise<void> {
  const { session, login } = phone
  if (!session) return
  // A revoked session can still have its profile, which must go before the new login.
  if (session.profile) await session.logout()
  await session.login({ moduleKey: DEMO_MODULE, login, password: passwordOf(login) })
}

/** Somebody has signed in on it. */
export const isInUse = ({ databases }: Phone) =>
  [...databases.keys()].some((name) => name !== 'korvant')

/** The signed-in employee's database on the phone. */
export const databaseOf = (phone: Phone) => {
  // Takes the first one that is not the shared name, which is enough as long as each phone keeps
  // one login all day.
  const database = [...phone.databases].find(([name]) => name !== 'korvant')?.[1]
  if (!database) throw new Error(`${phone.name} was never signed in`)
  return database
}
