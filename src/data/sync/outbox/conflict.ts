// Records that an estimate went two ways, on the phone and on the service.

import { selectRow } from '../../phone-store/rows.ts'
import type {
  ConflictKind,
  ConflictRow,
  DatabaseAdapter,
  EstimateRow,
} from '../../phone-store/types.ts'
import { type Clock, readRecord, timeText } from '../../phone-store/values.ts'
import {
  integerOrNull,
  isSameWork,
  localDocFromServer,
  type ServerEstimate,
} from '../server-document.ts'
import { cancelRows } from './cancelling.ts'
import { refreshSyncState } from './state.ts'

interface RecordedConflict {
  estimateId: string
  opId: string
  kind: ConflictKind
  /** The service's document; null when it is deleted there or could not be fetched. */
  server: object | null
  serverRevision?: unknown
  message: string
  now: Clock
}

/** Keeps both versions until the employee chooses; a deleted estimate comes back for that. */
export async function recordConflict(
  db: DatabaseAdapter,
  conflict: RecordedConflict,
): Promise<void> {
  const { estimateId, opId, now } = conflict
  const estimate = await selectRow<Pick<EstimateRow, 'doc_json' | 'deleted_at'>>(
    db,
    'SELECT doc_json, deleted_at FROM estimates WHERE id = ?',
    [estimateId],
  )
  const open = await selectRow<ConflictRow>(db, 'SELECT * FROM conflicts WHERE estimate_id = ?', [
    estimateId,
  ])
  const keepsRejection = open?.kind === 'delete_rejected' && conflict.kind === 'revision'
  const { kind, message } = keepsRejection ? open : conflict
  const server = serverSide(conflict, open)
  // Perhaps only the phone still has what the employee was shown: the service may have been restored since.
  if (open?.server_doc_json && !saysTheSame(open.server_doc_json, server.docJson))
    await archiveLost(db, { ...open, docJson: open.server_doc_json }, now)
  await db.run(
    `INSERT INTO conflicts (estimate_id, op_id, kind, local_doc_json, server_doc_json,
       server_revision, message, detected_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (estimate_id) DO UPDATE SET op_id = excluded.op_id, kind = excluded.kind,
       local_doc_json = excluded.local_doc_json, server_doc_json = excluded.server_doc_json,
       server_revision = excluded.server_revision, message = excluded.message,
       detected_at = excluded.detected_at`,
    [
      estimateId,
      opId,
      kind,
      estimate?.doc_json ?? null,
      server.docJson,
      server.revision,
      message,
      timeText(now),
    ],
  )
  // Whichever version stays, this is its number.
  await db.run('UPDATE estimates SET server_number = ifnull(?, server_number) WHERE id = ?', [
    integerOrNull((conflict.server as ServerEstimate | null)?.number),
    estimateId,
  ])
  if (estimate?.deleted_at) await undelete(db, estimateId, now)
  await refreshSyncState(db, estimateId)
}

interface ServerSide {
  docJson: string | null
  revision: number | null
}

/** Photos and numbers aside. */
function saysTheSame(shownJson: string, docJson: string | null): boolean {
  const [shown, next] = [readRecord(shownJson), readRecord(docJson)]
  return next !== undefined && isSameWork(JSON.stringify(localDocFromServer(shown ?? {})), next)
}

/** Keeps a version that perhaps only the phone still has, and that nobody is asked about. */
export async function archiveLost(
  db: DatabaseAdapter,
  lost: Pick<ConflictRow, 'estimate_id' | 'kind' | 'server_revision'> & { docJson: string | null },
  now: Clock,
): Promise<void> {
  await db.run(
    `INSERT INTO conflict_archive (estimate_id, kind, choice, discarded_doc_json, server_revision,
       archived_at) VALUES (?, ?, 'lost by the service', ?, ?, ?)`,
    [lost.estimate_id, lost.kind, lost.docJson, lost.server_revision, timeText(now)],
  )
}

/** A version that could not be fetched never replaces a known one: no choice would be left. */
function serverSide(
  { kind, server, serverRevision }: RecordedConflict,
  open: ConflictRow | null,
): ServerSide {
  if (server === null && kind !== 'deleted_on_server' && open?.server_doc_json) {
    return { docJson: open.server_doc_json, revision: open.server_revision }
  }
  const revision = [(server as { revision?: unknown } | null)?.revision, serverRevision].find(
    (value): value is number => Number.isInteger(value),
  )
  return { docJson: server && JSON.stringify(server), revision: revision ?? null }
}

async function undelete(db: DatabaseAdapter, estimateId: string, now: Clock): Promise<void> {
  await db.run('UPDATE estimates SET deleted_at = NULL WHERE id = ?', [estimateId])
  await cancelRows(db, estimateId, { now, op: 'estimate.delete' })
}
