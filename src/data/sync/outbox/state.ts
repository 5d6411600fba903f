// Where an estimate stands with the service, derived from its outbox rows and its conflict.

import { selectRow } from '../../phone-store/rows.ts'
import type { DatabaseAdapter, EstimateRow, OutboxRow, SyncState } from '../../phone-store/types.ts'

export const SYNC_STATE_LABELS: Record<SyncState, string> = {
  conflict: 'Конфликт с сервером',
  pending: 'Ожидает отправки',
  error: 'Ошибка отправки',
  synced: 'Совпадает с сервером',
  local: 'Сохранено на телефоне',
}

export function isLocalVersionSynced(
  estimate: Pick<EstimateRow, 'server_revision' | 'synced_local_version' | 'local_revision'>,
): boolean {
  return (
    estimate.server_revision !== null && estimate.synced_local_version >= estimate.local_revision
  )
}

/** Tracked: the service has the estimate, or a change of it was queued at some time. */
export async function isEstimateTracked(db: DatabaseAdapter, estimateId: string): Promise<boolean> {
  const tracked = await selectRow(
    db,
    `SELECT 1 AS tracked FROM estimates
     WHERE id = ? AND (server_revision IS NOT NULL
       OR EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id))`,
    [estimateId],
  )
  return tracked !== null
}

export async function hasConflict(db: DatabaseAdapter, estimateId: string): Promise<boolean> {
  const sql = 'SELECT 1 AS found FROM conflicts WHERE estimate_id = ?'
  return (await selectRow(db, sql, [estimateId])) !== null
}

/** Whether this phone deleted it, even if the deletion still waits. One made by the service leaves no row. */
export async function isDeletedHere(db: DatabaseAdapter, estimateId: string): Promise<boolean> {
  const deletion = await selectRow(
    db,
    `SELECT 1 AS found FROM outbox WHERE estimate_id = ? AND op = 'estimate.delete'
       AND state IN ('queued', 'sending', 'applied') LIMIT 1`,
    [estimateId],
  )
  return deletion !== null
}

/**
 * Something of an estimate was refused, and may be taken by now. A photo that failed after a newer save had gone out
 * does not show in the estimate's own state.
 */
export const HAS_REFUSED = `(sync_state = 'error' OR estimates.id IN (
  SELECT estimate_id FROM attachments WHERE upload_state = 'failed'))`

type StateFacts = Pick<
  EstimateRow,
  'server_revision' | 'synced_local_version' | 'local_revision'
> & {
  in_conflict: number
  active: number
  newest: OutboxRow['state'] | null
  newest_of_estimate: OutboxRow['state'] | null
}

/** Derives the estimate's state from its rows and its conflict, stores it and answers it. */
export async function refreshSyncState(
  db: DatabaseAdapter,
  estimateId: string,
): Promise<SyncState | null> {
  const facts = await selectRow<StateFacts>(
    db,
    `SELECT server_revision, synced_local_version, local_revision,
       EXISTS (SELECT 1 FROM conflicts WHERE estimate_id = estimates.id) AS in_conflict,
       EXISTS (SELECT 1 FROM outbox
         WHERE estimate_id = estimates.id AND state IN ('queued', 'sending')) AS active,
       (SELECT state FROM outbox WHERE estimate_id = estimates.id
         ORDER BY seq DESC LIMIT 1) AS newest,
       (SELECT state FROM outbox WHERE estimate_id = estimates.id AND state <> 'cancelled'
         AND op IN ('estimate.upsert', 'estimate.delete')
         ORDER BY seq DESC LIMIT 1) AS newest_of_estimate
     FROM estimates WHERE id = ?`,
    [estimateId],
  )
  if (!facts) return null
  const state = syncStateOf(facts)
  await db.run('UPDATE estimates SET sync_state = ? WHERE id = ?', [state, estimateId])
  return state
}

function syncStateOf(facts: StateFacts): SyncState {
  const synced = isLocalVersionSynced(facts)
  if (facts.in_conflict) return 'conflict'
  if (facts.active) return 'pending'
  if (facts.newest === 'failed') return 'error'
  if (facts.newest_of_estimate === 'failed' && !synced) return 'error'
  return synced ? 'synced' : 'local'
}
