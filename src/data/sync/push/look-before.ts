// Whether the service still has what the phone's work is based on. It compares only numbers: restored
// from a backup and edited since, it would let the phone's work go over other people's, with nobody asked.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import { heardLately, isStillSure } from '../../lately.ts'
import type { SyncSession } from '../../network-session/types.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { OutboxRow } from '../../phone-store/types.ts'
import { compareSoon } from '../feed/cursor.ts'
import { isFeedOfBefore } from '../feed/page.ts'
import { estimatePath } from '../feed/pass.ts'
import { refreshSyncState } from '../outbox/index.ts'
import { rememberRestored } from '../restored/mark.ts'
import { hearAgain, isVersionFromBackup, seenVersions } from '../restored/seen-versions.ts'
import type { ServerEstimate } from '../server-document.ts'
import { queueAgain, type RowWork, settle, whileSending } from './claims.ts'
import { type Answer, outcomeOf } from './outcomes.ts'

/** So often the same delivery goes before newer input may take its place. */
const TRIES = 5

/** Said in the service's place: its revision is lower, and others may have raised it by the time the row arrives. */
const REFUSED: Answer = { status: 409, data: {} }

/**
 * Null: send the row. An answer: take it as the answer to the row. "restored": compare everything first. "outdated":
 * drop the row, the phone has something newer.
 */
export async function lookBefore(
  work: RowWork & { session: SyncSession },
  row: OutboxRow,
): Promise<Answer | 'restored' | 'outdated' | null> {
  const { db, transaction, session, now } = work
  const { estimate_id: id, module_key: moduleKey, base_revision: base, op } = row
  const seen = (await seenVersions(db, id)).get(id)
  const heard = seen?.revision === base ? seen : undefined
  // Only a save may rely on an older look: a photo raises the revision by itself, and no deletion can be taken back.
  const isSure = (op === 'estimate.upsert' ? isStillSure : heardLately)(heard, now())
  const mayGiveWay = row.attempts >= TRIES && (await isFollowed(work, row))
  if (mayGiveWay && (await isLeftBehind(work, row))) return 'outdated'
  if (!mayGiveWay && (!base || isSure)) return null
  const answer = await session.send(estimatePath(id))
  if (answer.status !== 200) {
    if (!base && answer.status === 404) return 'outdated'
    // A refusal for good concerns the row itself, which has to be sent to hear it.
    const { action } = outcomeOf('estimate.upsert', answer)
    return action === 'fail' ? null : answer
  }
  if (!isPlainRecord(answer.data.estimate)) return null
  const estimate = { id, ...answer.data.estimate } as ServerEstimate
  // The service itself refuses a document over another number, but takes a photo.
  if (estimate.revision !== base && !op.startsWith('photo.'))
    return Number(estimate.revision) < Number(base) && !heardLately(heard, now()) ? REFUSED : null
  if (isVersionFromBackup(seen, estimate, now())) return 'restored'
  // Where an answer was lost, or others have gone on, the estimate alone can't tell; the feed can.
  if (!heard || estimate.revision !== base) {
    const feed = await isFeedOfBefore({ db, session, moduleKey })
    if (feed.stop) return { status: 0, data: { error: feed.stop.message } }
    if (!feed.value) return 'restored'
  }
  if (estimate.revision !== base) return null
  await transaction(() => hearAgain(db, estimate, now()))
  return mayGiveWay ? 'outdated' : null
}

/**
 * The service was restored from a backup, and others have brought the estimate to the very revision that the phone
 * knows.
 */
export async function isReachedAnew(
  { db, now }: RowWork,
  version: ServerEstimate,
): Promise<boolean> {
  const id = String(version.id)
  const seen = (await seenVersions(db, id)).get(id)
  return seen?.revision === version.revision && isVersionFromBackup(seen, version, now())
}

/** Whether something newer of the estimate waits behind this save, or the save says nothing new any more. */
async function isFollowed({ db }: RowWork, { estimate_id, op }: OutboxRow): Promise<boolean> {
  if (op !== 'estimate.upsert') return false
  const newer = await selectRow(
    db,
    `SELECT 1 AS found FROM outbox WHERE estimate_id = ? AND state = 'queued'
       AND op IN ('estimate.upsert', 'estimate.delete')
     UNION ALL
     SELECT 1 FROM estimates WHERE id = ? AND synced_local_version >= local_revision LIMIT 1`,
    [estimate_id, estimate_id],
  )
  return newer !== null
}

/**
 * The phone goes by another revision since: somebody has chosen between two versions, or photos have come. The
 * service would only refuse the save, if it ever got there.
 */
async function isLeftBehind(
  { db }: RowWork,
  { estimate_id, base_revision }: OutboxRow,
): Promise<boolean> {
  const sql = 'SELECT 1 AS found FROM estimates WHERE id = ? AND ifnull(server_revision, 0) <> ?'
  return (await selectRow(db, sql, [estimate_id, base_revision])) !== null
}

/** Gives the row up for newer input: it may hold what the service, or a proxy on the way, can't take. */
export function giveWay(work: RowWork, row: OutboxRow): Promise<void> {
  return whileSending(work, row, async (current) => {
    await settle(work, current, { state: 'cancelled' })
    await refreshSyncState(work.db, current.estimate_id)
  })
}

/** The row waits until everything has been compared. */
export async function holdBack(work: RowWork, row: OutboxRow): Promise<void> {
  await whileSending(work, row, (current) =>
    queueAgain(work, current, { status: 409, message: '' }, 0),
  )
  await work.transaction(async () => {
    await rememberRestored(work)
    await compareSoon(work)
  })
}
