/*
 * Runs the migrations on in-memory SQLite databases and reads the tables back. A database starts
 * empty or is built up to an older version, gets its rows by plain SQL, and migrateSchema then
 * takes it through the remaining steps. Columns with defaults are left out, so a test states
 * little more than what its step looks at.
 */
import { expect, test } from 'vitest'
import { memoryDatabase } from '../../../platform/phone-shell/sqlite.ts'
import { selectRows } from './rows.ts'
import {
  migrateSchema,
  readSchemaVersion,
  SCHEMA_MIGRATIONS,
  writeSchemaVersion,
} from './schema.ts'
import type { DatabaseAdapter } from './types.ts'

/**
 * Writes the version once, after the scripts, so that migrateSchema later begins with the step
 * after it.
 */
async function databaseOfVersion(version: number): Promise<DatabaseAdapter> {
  const db = await memoryDatabase()
  await readSchemaVersion(db)
  for (const migration of SCHEMA_MIGRATIONS) {
    if (migration.version <= version) await db.execute(migration.script)
  }
  await writeSchemaVersion(db, version)
  return db
}

const addEstimate = (db: DatabaseAdapter, id: string, serverRevision: number | null = null) =>
  db.run(
    `INSERT INTO estimates (id, module_key, doc_json, created_at, updated_at, server_revision)
     VALUES (?, 'm', '{}', 't', 't', ?)`,
    [id, serverRevision],
  )

/**
 * op_id is UNIQUE, hence the random one. seq counts up by itself, so the order of the calls is the
 * order that step 7 goes by.
 */
const addOperation = (
  db: DatabaseAdapter,
  estimateId: string,
  state: string,
  sentAt: string | null = null,
) =>
  db.run(
    `INSERT INTO outbox (op_id, estimate_id, module_key, op, state, first_sent_at, created_at,
       updated_at) VALUES (hex(randomblob(8)), ?, 'm', 'estimate.upsert', ?, ?, 't', 't')`,
    [estimateId, state, sentAt],
  )

const idsIn = async (db: DatabaseAdapter, table: string, column = 'id') =>
  (await selectRows<Record<string, string>>(db, `SELECT ${column} FROM ${table}`)).map(
    (row) => row[column],
  )

test('a new database ends at the latest version, and opening it again changes nothing', async () => {
  const db = await memoryDatabase()
  expect(await readSchemaVersion(db)).toBe(0)
  expect(await migrateSchema(db)).toBe(8)
  // Server revision 5 makes this a row that step 8 would move out of estimates, were it run again.
  await addEstimate(db, 'e1', 5)
  expect(await migrateSchema(db)).toBe(8)
  expect(await idsIn(db, 'estimates')).toEqual(['e1'])
})

test('a refused sending that looked like work kept on the phone is shown as refused', async () => {
  const db = await databaseOfVersion(6)
  for (const id of ['refused', 'sent again', 'never sent']) await addEstimate(db, id)
  // The last operation that isn't cancelled decides: the failed one here, the queued one for 'sent
  // again'.
  await addOperation(db, 'refused', 'failed')
  await addOperation(db, 'refused', 'cancelled')
  await addOperation(db, 'sent again', 'failed')
  await addOperation(db, 'sent again', 'queued')
  await migrateSchema(db)
  expect(await selectRows(db, 'SELECT id, sync_state FROM estimates ORDER BY id')).toEqual([
    { id: 'never sent', sync_state: 'local' },
    { id: 'refused', sync_state: 'error' },
    { id: 'sent again', sync_state: 'local' },
  ])
})

test('what the service has seen is set aside for the access review, the rest stays', async () => {
  const db = await databaseOfVersion(7)
  await addEstimate(db, 'known', 3)
  await addEstimate(db, 'on its way')
  await addEstimate(db, 'only here')
  // Without a server revision, the time of first sending alone shows that the service may have
  // seen it.
  await addOperation(db, 'on its way', 'sending', 't')
  await addOperation(db, 'only here', 'queued')
  await db.run("INSERT INTO sync_cursor (scope, server_cursor) VALUES ('estimates', 7)")
  await migrateSchema(db)
  expect(await idsIn(db, 'estimates')).toEqual(['only here'])
  expect(await idsIn(db, 'access_review_estimates')).toEqual(['known', 'on its way'])
  expect(await idsIn(db, 'outbox', 'estimate_id')).toEqual(['only here'])
  expect(await idsIn(db, 'access_review_outbox', 'estimate_id')).toEqual(['on its way'])
  expect(await idsIn(db, 'sync_cursor', 'scope')).toEqual([])
  // The feed moves reviewed rows back whole.
  await db.run('INSERT INTO estimates SELECT * FROM access_review_estimates')
  await db.run('INSERT INTO outbox SELECT * FROM access_review_outbox')
  expect(await idsIn(db, 'estimates')).toHaveLength(3)
})

test('a failed step is undone whole and tried again at the next start', async () => {
  const db = await databaseOfVersion(2)
  const broken: DatabaseAdapter = {
    ...db,
    // Step 3 is the first script to name conflicts. The bad statement follows its own ones, so
    // there is something to undo.
    execute: (script) =>
      script.includes('conflicts') ? db.execute(`${script}SELECT nonsense;`) : db.execute(script),
  }
  await expect(migrateSchema(broken)).rejects.toThrow('nonsense')
  expect(await readSchemaVersion(db)).toBe(2)
  // Step 3 adds columns, which SQLite refuses if they exist: it can only succeed now because the
  // rollback removed them.
  expect(await migrateSchema(db)).toBe(8)
})
