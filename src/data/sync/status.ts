// Where the phone's work stands with the service, in numbers and in words. Only reads.

import { selectRow, selectRows } from '../phone-store/rows.ts'
import type { DatabaseAdapter, EstimateRow, SyncState } from '../phone-store/types.ts'
import { isLocalVersionSynced, roomIdsIn, SYNC_STATE_LABELS } from './outbox/index.ts'
import type { SyncPassResult, SyncStatus, SyncSummary } from './types.ts'

/**
 * `document` narrows the claim of "synced" to the estimate's document, since its photos and audio
 * notes are counted apart and may still be only on the phone.
 */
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

/**
 * Deleted estimates are left out of the counts by state, and a state that no estimate has gets no
 * key at all, so a reader must take a missing key as zero.
 */
export async function readSummary(
  db: DatabaseAdapter,
  lastPass: SyncPassResult,
): Promise<SyncSummary> {
  const states = await selectRows<{ sync_state: string; count: number }>(
    db,
    `SELECT sync_state, count(*) AS count FROM estimates
     WHERE deleted_at IS NULL GROUP BY sync_state`,
  )
  // Two independent counts fetched as one row. A deletion counts while it is queued or being sent;
  // one whose operation has failed does not.
  const others = await selectRow<{ deletions: number; review: number }>(
    db,
    `SELECT (SELECT count(*) FROM outbox
         WHERE op = 'estimate.delete' AND state IN ('queued', 'sending')) AS deletions,
       (SELECT count(*) FROM access_review_estimates WHERE deleted_at IS NULL) AS review`,
  )
  return {
    counts: Object.fromEntries(states.map(({ sync_state, count }) => [sync_state, count])),
    deletionsPending: others?.deletions ?? 0,
    accessReview: others?.review ?? 0,
    photosRefused: await countRefusedPhotos(db),
    lastPass,
  }
}

/**
 * The query only picks the estimates worth looking at; the numbers come from `countAttachments`.
 * So a failed audio note may bring an estimate in, yet adds nothing to the total, and neither do
 * the failed photos of a room that its document no longer has.
 */
async function countRefusedPhotos(db: DatabaseAdapter): Promise<number> {
  const estimates = await selectRows<{ id: string }>(
    db,
    `SELECT id FROM estimates WHERE deleted_at IS NULL AND id IN (
       SELECT estimate_id FROM attachments WHERE upload_state = 'failed' AND deleted_at IS NULL)`,
  )
  const counted = await Promise.all(estimates.map(({ id }) => countAttachments(db, id)))
  return counted.reduce((total, { failed }) => total + failed, 0)
}

/** Not the document: every save asks several times, and a large one is slow to leave the database. */
type DeliveredRow = Pick<
  EstimateRow,
  'id' | 'sync_state' | 'server_revision' | 'local_revision' | 'synced_local_version'
>

/**
 * Null means that the phone has no such row. A deleted estimate still gets a status as long as its
 * row is there, because `deleted_at` is not looked at here.
 */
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
  return {
    state: estimate.sync_state,
    serverRevision: estimate.server_revision,
    detail: (await detailOf(db, estimate)) ?? '',
    attachments: await countAttachments(db, estimateId),
  }
}

type Attachments = SyncStatus['attachments']
type AttachmentCounts = Omit<Attachments, 'refusal'>

/** Photos of rooms that were deleted never reach the service, and nobody waits for them. */
async function countAttachments(db: DatabaseAdapter, estimateId: string): Promise<Attachments> {
  // Each comparison yields 1 or 0 in SQLite, so its sum is a count. An estimate without
  // attachments gives no rows, and the totals below then come to 0.
  const rooms = await selectRows<AttachmentCounts & { room_id: string; refusal: string | null }>(
    db,
    `SELECT room_id, sum(kind = 'photo') AS photos,
       sum(kind = 'photo' AND upload_state = 'uploaded') AS uploaded,
       sum(kind = 'photo' AND upload_state = 'failed') AS failed,
       sum(kind = 'photo' AND upload_state = 'local') AS localOnly,
       sum(kind = 'audio') AS audio,
       max(CASE upload_state WHEN 'failed' THEN upload_error END) AS refusal
     FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL GROUP BY room_id`,
    [estimateId],
  )
  // The document is read only if some room has a photo that is not uploaded: 2 of 3 opens it, 3 of
  // 3 does not. A room with nothing but audio compares 0 with 0 and counts as complete.
  const isComplete = rooms.every(({ photos, uploaded }) => photos === uploaded)
  const counted = isComplete ? rooms : await withoutLostRooms(db, estimateId, rooms)
  const sum = (name: keyof AttachmentCounts) =>
    counted.reduce((total, room) => total + room[name], 0)
  return {
    photos: sum('photos'),
    uploaded: sum('uploaded'),
    failed: sum('failed'),
    localOnly: sum('localOnly'),
    audio: sum('audio'),
    refusal: counted.find(({ refusal }) => refusal)?.refusal ?? undefined,
  }
}

async function withoutLostRooms<Room extends { room_id: string }>(
  db: DatabaseAdapter,
  estimateId: string,
  rooms: Room[],
): Promise<Room[]> {
  const sql = 'SELECT doc_json FROM estimates WHERE id = ?'
  const estimate = await selectRow<Pick<EstimateRow, 'doc_json'>>(db, sql, [estimateId])
  const known = roomIdsIn(estimate?.doc_json ?? '')
  return rooms.filter(({ room_id }) => known.has(room_id))
}

/**
 * Each state has its own source for the reason: a conflict has its message, a pending estimate the
 * error of its earliest unsent operation, a refused one that of a failed operation. Null stands
 * for any other state, and also for an operation that has noted no error.
 */
async function detailOf(db: DatabaseAdapter, estimate: DeliveredRow): Promise<string | null> {
  // Binds the estimate's id as the only parameter, so each query passed in must have exactly one
  // placeholder.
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
  // Say the document's operation failed at seq 4 and a photo's at seq 9. While the local version
  // is unsynced, the LIKE gives 1 and 0, and seq 4 comes first; once it is synced, only seq DESC
  // is left and seq 9 wins.
  return one(
    `SELECT last_error AS text FROM outbox
     WHERE estimate_id = ? AND state = 'failed' ORDER BY ${documentFirst} seq DESC LIMIT 1`,
  )
}

export function syncStatusText(status: SyncStatus | null, lastPass: SyncPassResult): string {
  if (!status) return ''
  const { photos, uploaded, failed, localOnly, audio } = status.attachments
  // Failed and local photos need not add up to the gap between the two totals: a photo in any
  // other upload state shows only as not yet uploaded.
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

/**
 * A state without a label of its own borrows the one for "local". The order of the checks matters:
 * "local" and "synced" return before the detail is looked at, and a pending estimate reaches its
 * own detail only if the last pass does not explain the wait.
 */
export function syncStateLine({ state, detail }: SyncStatus, lastPass: SyncPassResult): string {
  const label = SYNC_STATE_LABELS[state as SyncState] ?? SYNC_STATE_LABELS.local
  if (state === 'local') return label + SEPARATOR + TEXT.local
  if (state === 'synced') return `${label} ${TEXT.document}`
  if (state === 'pending' && EXPLAINED.includes(lastPass.kind))
    return label + SEPARATOR + lastPass.message
  return detail ? `${label}: ${detail}` : label
}
