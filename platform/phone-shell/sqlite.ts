// SQLite as the phone's plugin offers it, limits included: a script that the phone would cut, or a
// call that would undo an open transaction, fails here first.

import sqlite3InitModule, { type BindingSpec, type Database } from '@sqlite.org/sqlite-wasm'
import type { DatabaseAdapter, SqlRow } from '../../src/data/phone-store/types.ts'

// A refused row is thrown as an error; SQLite's warning on the console would only repeat it.
Object.assign(globalThis, { sqlite3ApiConfig: { warn() {} } })

let engine: ReturnType<typeof sqlite3InitModule> | undefined

/** A fresh, empty database for tests outside a browser. */
export async function memoryDatabase(): Promise<DatabaseAdapter> {
  engine ??= sqlite3InitModule()
  const { oo1 } = await engine
  const db = new oo1.DB(':memory:')
  return {
    execute: async (script) => executeScript(db, script),
    query: async (sql, parameters) => ({ values: queryRows(db, sql, parameters) }),
    run: async (sql, parameters) => void queryRows(db, sql, parameters),
  }
}

/** The plugin parts a script at ";" + line end, runs one statement a piece and cuts comments. */
export function executeScript(db: Database, script: string) {
  for (const piece of script.split(';\n')) {
    if (piece.includes('--')) throw new Error(`The phone would cut after "--": ${piece}`)
    const sql = piece.trim()
    const executed: string[] = []
    if (sql) db.exec({ sql, saveSql: executed })
    if (executed.length > 1) throw new Error(`The phone would run only the first of: ${sql}`)
  }
}

export function queryRows(db: Database, sql: string, parameters: unknown[] = []): SqlRow[] {
  return db.exec({
    sql,
    // The bridge carries parameters as JSON, which turns an absent value into null.
    bind: parameters.length > 0 ? (parameters.map(asJson) as BindingSpec) : undefined,
    rowMode: 'object',
    returnValue: 'resultRows',
  }) as SqlRow[]
}

function asJson(value: unknown): unknown {
  return value === undefined || Number.isNaN(value) ? null : value
}
