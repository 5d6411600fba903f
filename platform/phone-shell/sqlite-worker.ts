// The simulated phone's SQLite plugin, in a worker of the page: databases in files that outlive it. In a private
// window Chromium drops such files after ten idle minutes.

import sqlite3InitModule, { type Database, type SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import { executeScript, queryRows } from './sqlite.ts'

interface SqliteOptions {
  database: string
  statements: string
  statement: string
  values: unknown[]
  transaction: boolean
}

/** One page at a time owns the files: the lock is held until this worker ends. */
const owned = new Promise<void>((resolve, reject) => {
  navigator.locks
    .request('phone-sqlite', { signal: AbortSignal.timeout(10_000) }, () => {
      resolve()
      return new Promise(() => {})
    })
    .catch(() => reject(new Error('The phone is already open in another tab.')))
})

const poolOptions = {
  name: 'phone',
  // Each database takes two files: its own and the journal.
  initialCapacity: 24,
  // Without this a failed start deletes every database.
  preserveOnInitFailure: true,
  // Without this a failed start is remembered and never tried again.
  forceReinitIfPreviouslyFailed: true,
}

async function openPool(): Promise<SAHPoolUtil> {
  const sqlite3 = await sqlite3InitModule()
  await owned
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await sqlite3.installOpfsSAHPoolVfs(poolOptions)
    } catch (error) {
      // The files of a page that has just gone may stay open for a moment.
      if (attempt === 40) throw error
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
  }
}

const pool = openPool()
// A failed start is reported by the first call that opens a database, not here.
pool.catch(() => {})
const connections = new Map<string, Database | null>()

function databaseOf({ database }: SqliteOptions): Database {
  const db = connections.get(database)
  if (!db) throw new Error(`Database ${database} is not open`)
  return db
}

/** The plugin's own transaction silently rolls back the one that the store has open. */
function withoutOwnTransaction(options: SqliteOptions): Database {
  if (options.transaction !== false) throw new Error('Pass "false": the store opens transactions')
  return databaseOf(options)
}

const plugin: Record<string, (options: SqliteOptions) => unknown> = {
  createConnection({ database }) {
    if (connections.has(database)) throw new Error(`Connection ${database} already exists`)
    connections.set(database, null)
  },
  checkConnectionsConsistency: () => ({ result: connections.size > 0 }),
  isDBOpen: ({ database }) => ({ result: Boolean(connections.get(database)) }),
  async open({ database }) {
    const db = new (await pool).OpfsSAHPoolDb(`/${database}`)
    // Each database page is a call to the browser's own process, so large ones are faster.
    db.exec('PRAGMA page_size = 32768; PRAGMA locking_mode = exclusive')
    db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL')
    connections.set(database, db)
  },
  execute(options) {
    const db = withoutOwnTransaction(options)
    executeScript(db, options.statements)
    return { changes: { changes: db.changes() } }
  },
  query: (options) => ({
    values: queryRows(databaseOf(options), options.statement, options.values),
  }),
  run(options) {
    const db = withoutOwnTransaction(options)
    const values = queryRows(db, options.statement, options.values)
    return { changes: { changes: db.changes(), lastId: 0, values } }
  },
}

let queue = Promise.resolve()
addEventListener('message', ({ data: { id, method, options } }) => {
  queue = queue.then(async () => {
    try {
      postMessage({ id, value: await plugin[method]?.(options) })
    } catch (error) {
      postMessage({ id, error: error instanceof Error ? error.message : String(error) })
    }
  })
})
