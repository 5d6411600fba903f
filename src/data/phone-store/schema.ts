// The phone's database: its tables and the migrations that lead there from an empty file. Every
// statement ends its line, because the phone's plugin runs one statement to a ";" + line end.

import type { DatabaseAdapter } from './types.ts'

interface SchemaMigration {
  version: number
  script: string
}

const FIRST_TABLES = `
CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT) STRICT;
CREATE TABLE IF NOT EXISTS company (
  module_key TEXT PRIMARY KEY,
  data_json TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE TABLE IF NOT EXISTS estimates (
  id TEXT PRIMARY KEY,
  module_key TEXT NOT NULL,
  local_revision INTEGER NOT NULL DEFAULT 1,
  doc_json TEXT NOT NULL,
  customer_name TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  deleted_at TEXT
) STRICT;
CREATE TABLE IF NOT EXISTS attachments (
  id TEXT PRIMARY KEY,
  estimate_id TEXT NOT NULL,
  room_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  rel_path TEXT NOT NULL,
  mime TEXT,
  bytes INTEGER,
  width INTEGER,
  height INTEGER,
  created_at TEXT NOT NULL,
  deleted_at TEXT
) STRICT;
`

const FIRST_INDEXES = `
CREATE INDEX IF NOT EXISTS idx_estimates_module ON estimates (module_key, deleted_at);
CREATE INDEX IF NOT EXISTS idx_attachments_estimate ON attachments (estimate_id, deleted_at);
`

const SENDING = `
ALTER TABLE estimates ADD COLUMN server_revision INTEGER;
ALTER TABLE estimates ADD COLUMN synced_local_version INTEGER NOT NULL DEFAULT 0;
ALTER TABLE estimates ADD COLUMN sync_state TEXT NOT NULL DEFAULT 'local';
CREATE TABLE IF NOT EXISTS outbox (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  op_id TEXT NOT NULL UNIQUE,
  estimate_id TEXT NOT NULL,
  module_key TEXT NOT NULL,
  op TEXT NOT NULL,
  payload_json TEXT,
  base_revision INTEGER,
  local_version INTEGER,
  first_sent_at TEXT,
  state TEXT NOT NULL,
  attempts INTEGER NOT NULL DEFAULT 0,
  next_attempt_at TEXT,
  last_error TEXT,
  last_status INTEGER,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS idx_outbox_estimate ON outbox (estimate_id, state, seq);
CREATE TABLE IF NOT EXISTS conflicts (
  estimate_id TEXT PRIMARY KEY,
  op_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  local_doc_json TEXT,
  server_doc_json TEXT,
  server_revision INTEGER,
  message TEXT,
  detected_at TEXT NOT NULL
) STRICT;
`

const RECEIVING = `
ALTER TABLE estimates ADD COLUMN server_number INTEGER;
CREATE TABLE IF NOT EXISTS sync_cursor (
  scope TEXT PRIMARY KEY,
  server_cursor INTEGER,
  last_full_reconcile_at TEXT
) STRICT;
CREATE TABLE IF NOT EXISTS conflict_archive (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  estimate_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  choice TEXT NOT NULL,
  discarded_doc_json TEXT,
  kept_doc_json TEXT,
  server_revision INTEGER,
  copy_estimate_id TEXT,
  archived_at TEXT NOT NULL
) STRICT;
`

const PHOTO_UPLOADS = `
ALTER TABLE attachments ADD COLUMN upload_state TEXT NOT NULL DEFAULT 'local';
ALTER TABLE attachments ADD COLUMN upload_error TEXT;
ALTER TABLE attachments ADD COLUMN sha256 TEXT;
ALTER TABLE attachments ADD COLUMN origin TEXT NOT NULL DEFAULT 'local';
ALTER TABLE attachments ADD COLUMN thumb_rel_path TEXT;
ALTER TABLE estimates ADD COLUMN photos_checked_revision INTEGER;
`

const CAPTURE_METADATA = `
ALTER TABLE attachments ADD COLUMN capture_json TEXT;
`

/** Earlier versions of the app showed a refused last sending as "kept on the phone", hiding the refusal. */
const REFUSED_SENDINGS = `
UPDATE estimates SET sync_state = 'error'
WHERE sync_state = 'local'
  AND deleted_at IS NULL
  AND NOT (server_revision IS NOT NULL AND synced_local_version >= local_revision)
  AND (
    SELECT state FROM outbox
    WHERE estimate_id = estimates.id
      AND op IN ('estimate.upsert', 'estimate.delete')
      AND state <> 'cancelled'
    ORDER BY seq DESC LIMIT 1
  ) = 'failed'
  AND NOT EXISTS (
    SELECT 1 FROM outbox WHERE estimate_id = estimates.id AND state IN ('queued', 'sending')
  )
  AND NOT EXISTS (SELECT 1 FROM conflicts WHERE estimate_id = estimates.id);
`

/**
 * Everything that the service has seen is set aside until the service confirms that this employee
 * may still see it. The copies have the columns of their sources, so rows move back whole.
 */
const ACCESS_REVIEW = `
CREATE TABLE access_review_estimates AS
  SELECT * FROM estimates
  WHERE server_revision IS NOT NULL
    OR id IN (SELECT estimate_id FROM outbox WHERE first_sent_at IS NOT NULL);
CREATE UNIQUE INDEX idx_access_review_estimate ON access_review_estimates (id);
${['attachments', 'outbox', 'conflicts', 'conflict_archive']
  .map(
    (table) => `CREATE TABLE access_review_${table} AS
  SELECT * FROM ${table} WHERE estimate_id IN (SELECT id FROM access_review_estimates);
DELETE FROM ${table} WHERE estimate_id IN (SELECT id FROM access_review_estimates);`,
  )
  .join('\n')}
DELETE FROM estimates WHERE id IN (SELECT id FROM access_review_estimates);
DELETE FROM sync_cursor;
`

/**
 * What the order list and each synchronisation ask of all estimates. These columns stand behind the document,
 * and without the index SQLite would read every document to get at them. No migration: it holds nothing of its own,
 * and is made at any opening that finds none.
 */
const LISTED_COLUMNS = `
CREATE INDEX IF NOT EXISTS idx_estimates_listed ON estimates (
  module_key, deleted_at, updated_at, id, local_revision, sync_state, server_number,
  server_revision, synced_local_version, photos_checked_revision
);
`

export const SCHEMA_MIGRATIONS: readonly SchemaMigration[] = [
  { version: 1, script: FIRST_TABLES },
  { version: 2, script: FIRST_INDEXES },
  { version: 3, script: SENDING },
  { version: 4, script: RECEIVING },
  { version: 5, script: PHOTO_UPLOADS },
  { version: 6, script: CAPTURE_METADATA },
  { version: 7, script: REFUSED_SENDINGS },
  { version: 8, script: ACCESS_REVIEW },
]

export const LATEST_SCHEMA_VERSION = SCHEMA_MIGRATIONS.at(-1)?.version ?? 0

export async function readSchemaVersion(db: DatabaseAdapter): Promise<number> {
  await db.execute('CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT) STRICT;')
  const { values } = await db.query("SELECT value FROM meta WHERE key = 'schema_version'")
  return Number(values?.[0]?.value ?? 0)
}

export async function writeSchemaVersion(db: DatabaseAdapter, version: number): Promise<void> {
  await db.run(
    `INSERT INTO meta (key, value) VALUES ('schema_version', ?)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    [String(version)],
  )
}

/** Brings a database to the latest schema; a step that fails leaves it at the step before. */
export async function migrateSchema(db: DatabaseAdapter): Promise<number> {
  let current = await readSchemaVersion(db)
  for (const { version, script } of SCHEMA_MIGRATIONS) {
    if (version <= current) continue
    await db.execute('BEGIN IMMEDIATE;')
    try {
      await db.execute(script)
      await writeSchemaVersion(db, version)
      await db.execute('COMMIT;')
    } catch (error) {
      await db.execute('ROLLBACK;')
      throw error
    }
    current = version
  }
  await db.execute(LISTED_COLUMNS)
  return current
}
