// Where the phone's work stands with the service, in numbers and in words. Only reads.

import { selectRow, selectRows } from '../phone-store/rows.ts'
import type { DatabaseAdapter, EstimateRow, SyncState } from '../phone-store/types.ts'
import { isLocalVersionSynced, SYNC_STATE_LABELS } from './outbox/index.ts'
import type { SyncPassResult, SyncStatus, SyncSummary } from './types.ts'

const TEXT = {
  local: 'не отправляется, пока вы не выберете отправку старых смет',
  document: '(документ сметы)',
  uploaded: (uploaded: number, photos: number) => `фото на сервере: ${uploaded} из ${photos}`,
  failed: (count: number) => `, не отправлено: ${count}`,
  localOnly: (count: number) => `, только на телефоне: ${count}`,
  audio: (count: number) => `аудиозаметки (${count}) — только на телефоне`,
}
const SEPARATOR = ' · '

/** Passes whose message says better why an estimate waits than the estimate's own last failure. */
const EXPLAINED = ['offline', 'unreachable', 'auth', 'forbidden', 'error']

export async function readSummary(
  db: DatabaseAdapter,
  lastPass: SyncPassResult,
): Promise<SyncSummary> {
  const states = await selectRows<{ sync_state: string; count: number }>(
    db,
    `SELECT sync_state, count(*) AS count FROM estimates
     WHERE deleted_at IS NULL GROUP BY sync_state`,
  )
  const others = await selectRow<{ deletions: number; review: number }>(
    db,
    `SELECT (SELECT count(*) FROM outbox
         WHERE op = 'estimate.delete' AND state IN ('queued', 'sending')) AS deletions,
       (SELECT count(*) FROM access_review_estimates) AS review`,
  )
  return {
    counts: Object.fromEntries(states.map(({ sync_state, count }) => [sync_state, count])),
    deletionsPending: others?.deletions ?? 0,
    accessReview: others?.review ?? 0,
    lastPass,
  }
}

/** Not the document: every save asks several times, and a large one is slow to leave the database. */
type DeliveredRow = Pick<
  EstimateRow,
  'id' | 'sync_state' | 'server_revision' | 'local_revision' | 'synced_local_version'
>

export async function readStatus(
  db: DatabaseAdapter,
  estimateId: string,
): Promise<SyncStatus | null> {
  const estimate = await selectRow<DeliveredRow>(
    db,
    `SELECT id, sync_state, server_revision, local_revision, synced_local_version
     FROM estimates WHERE id = ?`,
    [estimateId],
  )
  if (!estimate) return null
  const attachments = await selectRow<SyncStatus['attachments']>(
    db,
    `SELECT ifnull(sum(kind = 'photo'), 0) AS photos,
       ifnull(sum(kind = 'photo' AND upload_state = 'uploaded'), 0) AS uploaded,
       ifnull(sum(kind = 'photo' AND upload_state = 'failed'), 0) AS failed,
       ifnull(sum(kind = 'photo' AND upload_state = 'local'), 0) AS localOnly,
       ifnull(sum(kind = 'audio'), 0) AS audio
     FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL`,
    [estimateId],
  )
  return {
    state: estimate.sync_state,
    serverRevision: estimate.server_revision,
    detail: (await detailOf(db, estimate)) ?? '',
    attachments: attachments ?? { photos: 0, uploaded: 0, failed: 0, localOnly: 0, audio: 0 },
  }
}

async function detailOf(db: DatabaseAdapter, estimate: DeliveredRow): Promise<string | null> {
  const one = async (sql: string) =>
    (await selectRow<{ text: string | null }>(db, sql, [estimate.id]))?.text ?? null
  if (estimate.sync_state === 'conflict')
    return one('SELECT message AS text FROM conflicts WHERE estimate_id = ?')
  if (estimate.sync_state === 'pending')
    return one(
      `SELECT last_error AS text FROM outbox
       WHERE estimate_id = ? AND state IN ('queued', 'sending') ORDER BY seq LIMIT 1`,
    )
  if (estimate.sync_state !== 'error') return null
  // While the document itself is refused, a photo that failed later is the lesser news.
  const documentFirst = isLocalVersionSynced(estimate) ? '' : "op LIKE 'estimate.%' DESC,"
  return one(
    `SELECT last_error AS text FROM outbox
     WHERE estimate_id = ? AND state = 'failed' ORDER BY ${documentFirst} seq DESC LIMIT 1`,
  )
}

export function syncStatusText(status: SyncStatus | null, lastPass: SyncPassResult): string {
  if (!status) return ''
  const { photos, uploaded, failed, localOnly, audio } = status.attachments
  const photoPart =
    TEXT.uploaded(uploaded, photos) +
    (failed > 0 ? TEXT.failed(failed) : '') +
    (localOnly > 0 ? TEXT.localOnly(localOnly) : '')
  return [
    syncStateLine(status, lastPass),
    ...(photos > 0 ? [photoPart] : []),
    ...(audio > 0 ? [TEXT.audio(audio)] : []),
  ].join(SEPARATOR)
}

export function syncStateLine({ state, detail }: SyncStatus, lastPass: SyncPassResult): string {
  const label = SYNC_STATE_LABELS[state as SyncState] ?? SYNC_STATE_LABELS.local
  if (state === 'local') return label + SEPARATOR + TEXT.local
  if (state === 'synced') return `${label} ${TEXT.document}`
  if (state === 'pending' && EXPLAINED.includes(lastPass.kind))
    return label + SEPARATOR + lastPass.message
  return detail ? `${label}: ${detail}` : label
}
