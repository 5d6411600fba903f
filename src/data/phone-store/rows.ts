// The rows of the phone's database, and how they are read.

export type SqlValue = string | number | null
export type SqlRow = Record<string, SqlValue>

/** One open SQLite connection. None of the operations adds a transaction of its own. */
export interface DatabaseAdapter {
  /** Runs statements that each end a line with ";". */
  execute(script: string): Promise<void>
  query(sql: string, parameters?: SqlValue[]): Promise<{ values?: SqlRow[] }>
  run(sql: string, parameters?: SqlValue[]): Promise<void>
}

export type SyncState = 'local' | 'pending' | 'synced' | 'conflict' | 'error'
export type UploadState = 'local' | 'queued' | 'uploading' | 'uploaded' | 'failed'
export type OutboxOperation =
  'estimate.upsert' | 'estimate.delete' | 'photo.upload' | 'photo.delete'
type OutboxState = 'queued' | 'sending' | 'applied' | 'failed' | 'cancelled' | 'conflict'
export type ConflictKind = 'revision' | 'delete_rejected' | 'deleted_on_server'

/** The rows below carry the names of their columns. Times are ISO texts. */
export interface EstimateRow {
  id: string
  module_key: string
  /** One more for every change that the store records. */
  local_revision: number
  doc_json: string
  customer_name: string
  created_at: string
  updated_at: string
  deleted_at: string | null
  /** Null while the service has never confirmed the estimate. */
  server_revision: number | null
  synced_local_version: number
  sync_state: SyncState
  server_number: number | null
  photos_checked_revision: number | null
}

export interface AttachmentRow {
  id: string
  estimate_id: string
  room_id: string
  kind: 'photo' | 'audio'
  rel_path: string
  mime: string | null
  bytes: number | null
  width: number | null
  height: number | null
  created_at: string
  deleted_at: string | null
  upload_state: UploadState
  upload_error: string | null
  sha256: string | null
  origin: 'local' | 'server'
  thumb_rel_path: string | null
  capture_json: string | null
}

export interface OutboxRow {
  /** The order of queueing. */
  seq: number
  /** The idempotency key of the delivery. */
  op_id: string
  estimate_id: string
  module_key: string
  op: OutboxOperation
  payload_json: string | null
  base_revision: number | null
  local_version: number | null
  first_sent_at: string | null
  state: OutboxState
  attempts: number
  next_attempt_at: string | null
  last_error: string | null
  last_status: number | null
  created_at: string
  updated_at: string
}

export interface ConflictRow {
  estimate_id: string
  op_id: string
  kind: ConflictKind
  local_doc_json: string | null
  server_doc_json: string | null
  server_revision: number | null
  message: string | null
  detected_at: string
}

export async function selectRows<Row extends object>(
  db: DatabaseAdapter,
  sql: string,
  parameters: SqlValue[] = [],
): Promise<Row[]> {
  const { values } = await db.query(sql, parameters)
  return (values ?? []) as Row[]
}

export async function selectRow<Row extends object>(
  db: DatabaseAdapter,
  sql: string,
  parameters: SqlValue[] = [],
): Promise<Row | null> {
  const [row] = await selectRows<Row>(db, sql, parameters)
  return row ?? null
}

export const estimateRow = (db: DatabaseAdapter, id: string): Promise<EstimateRow | null> =>
  selectRow(db, 'SELECT * FROM estimates WHERE id = ?', [id])
