// Brings the phone's estimates level with a list of the service: what the list has of them, and what it lacks.

import { opId } from '../../ids.ts'
import { estimateRow, selectRow, selectRows } from '../../phone-store/rows.ts'
import type { ConflictRow, EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import { queueLostEstimate, queueLostPhotos, queueRefusedAgain } from '../outbox/index.ts'
import {
  isSeenVersion,
  rememberVersions,
  type Seen,
  type SeenVersions,
} from '../restored/seen-versions.ts'
import { integerOrNull, isSameWork, photoIdsOf, type ServerEstimate } from '../server-document.ts'
import { releaseFromReview } from './access-review.ts'
import type { Pass } from './pass.ts'
import { applyServerChange, type Change, hasUnsentWork } from './versions.ts'

/** Each transaction makes the phone wait for its flash memory, and every save waits behind it. */
const ESTIMATES_PER_TRANSACTION = 25

export type Known = Pick<EstimateRow, 'id' | 'server_revision' | 'deleted_at'> & {
  /** The employee is being asked about its deletion. */
  in_question: number
}

export interface Comparison extends Pass {
  seen: SeenVersions
  /** When the list came. */
  heardMs: number
  /** Where the feed ended then. */
  listedAt: number
  /**
   * The service was restored from a backup: what the list lacks is lost there, not deleted, and an equal revision
   * may hold something else.
   */
  isFromBackup: boolean
  /** Single estimates from a backup: others have gone on there without what the phone had delivered. */
  replaced: Set<string>
  /**
   * When the first delivery was confirmed since the feed had last named them all. It stays when that one is named
   * and others are not.
   */
  unnamedSinceMs: number
  revisionsBefore: Map<string, number | null>
}

/**
 * takeListed and takeLacking answer false where some estimate was on its way or has just changed, so that all has to be
 * compared again.
 */
export const takeListed = (pass: Comparison, listed: [string, ServerEstimate][]) =>
  inTransactions(pass, listed, applyListed)

export const takeLacking = (pass: Comparison, lacking: Known[]) =>
  inTransactions(pass, lacking, applyLacking)

async function inTransactions<Item>(
  pass: Comparison,
  items: Item[],
  apply: (pass: Comparison, some: Item[]) => Promise<boolean>,
): Promise<boolean> {
  let isDone = true
  for (let start = 0; start < items.length; start += ESTIMATES_PER_TRANSACTION) {
    const some = items.slice(start, start + ESTIMATES_PER_TRANSACTION)
    isDone = (await pass.transaction(() => apply(pass, some))) && isDone
  }
  return isDone
}

// ---- What the list has ----

async function applyListed(pass: Comparison, some: [string, ServerEstimate][]): Promise<boolean> {
  const onPhone = await idsOnPhone(
    pass,
    some.map(([id]) => id),
  )
  const taken: ServerEstimate[] = []
  for (const [id, version] of some) {
    const row = onPhone.has(id) ? await rowToCompare(pass, id, version) : null
    if (row === 'waiting') continue
    if (row) await applyToKnown(pass, row, version)
    else await count(pass, id, null, changeTo(version))
    taken.push(version)
  }
  const { db, heardMs, listedAt } = pass
  await rememberVersions(db, taken, heardMs, { listedAt })
  return taken.length === some.length
}

const changeTo = (version: ServerEstimate): Change => {
  const revision = integerOrNull(version.revision)
  return { kind: 'upsert', revision, version, isListed: true }
}

const isOfBackup = ({ isFromBackup, replaced }: Comparison, id: string) =>
  isFromBackup || replaced.has(id)

async function applyToKnown(pass: Comparison, row: EstimateRow, version: ServerEstimate) {
  const { db, now, seen } = pass
  const { id, server_revision: known } = row
  const change = changeTo(version)
  const isSeen = known === change.revision && isSeenVersion(seen.get(id), version)
  const isFromBackup = isOfBackup(pass, id) && known !== null && !isSeen
  if (!isFromBackup || !(await isComparedAlready(pass, row, version)))
    await count(pass, id, row, { ...change, isFromBackup })
  if (isFromBackup) await queueLostPhotos(db, id, photoIdsOf(version), { now, newOpId: opId })
  else if (known === change.revision) await queueRefusedAgain(db, row, { now, newOpId: opId })
}

/** Phone and list say the same, or the employee is being asked about just these two versions. */
async function isComparedAlready(
  { db }: Pass,
  { id, server_revision, deleted_at, doc_json }: EstimateRow,
  version: ServerEstimate,
): Promise<boolean> {
  const { revision, updatedAt } = version
  if (server_revision !== revision || deleted_at !== null) return false
  const shown = await selectRow<Pick<ConflictRow, 'server_revision'> & { updated_at: unknown }>(
    db,
    `SELECT server_revision, json_extract(server_doc_json, '$.updatedAt') AS updated_at
     FROM conflicts WHERE estimate_id = ?`,
    [id],
  )
  if (!shown) return isSameWork(doc_json, version)
  return shown.server_revision === revision && shown.updated_at === updatedAt
}

/** Asked in one statement: at the first synchronisation the phone has none, and needs no look at each. */
async function idsOnPhone({ db }: Pass, ids: string[]): Promise<Set<string>> {
  const rows = await selectRows<{ id: string }>(
    db,
    `SELECT value AS id FROM json_each(?) WHERE value IN (SELECT id FROM estimates
       UNION ALL SELECT id FROM access_review_estimates UNION ALL SELECT estimate_id FROM outbox)`,
    [JSON.stringify(ids)],
  )
  return new Set(rows.map(({ id }) => id))
}

/** The estimate's revision has changed since the list was asked for, so the list can't judge it. */
const hasMoved = ({ revisionsBefore }: Comparison, { id, server_revision }: EstimateRow) =>
  server_revision !== (revisionsBefore.get(id) ?? null)

async function rowToCompare(
  pass: Comparison,
  id: string,
  version: ServerEstimate,
): Promise<EstimateRow | null | 'waiting'> {
  await releaseFromReview(pass, id)
  const row = await estimateRow(pass.db, id)
  const sending = await sendingOperation(pass, id)
  if (sending?.startsWith('estimate.')) return 'waiting'
  if (isOfBackup(pass, id) && row && hasMoved(pass, row)) return 'waiting'
  // A photo on its way may be all that changed, which only its answer will tell.
  return sending && row && (await hasUnsentWork(pass, row, version)) ? 'waiting' : row
}

async function count(pass: Pass, id: string, row: EstimateRow | null, change: Change) {
  const outcome = await applyServerChange(pass, id, row, change)
  if (outcome === 'applied' || outcome === 'conflict') pass.counts[outcome] += 1
}

/** What is being sent of an estimate: the document or its deletion before a photo. */
async function sendingOperation({ db }: Pass, estimateId: string): Promise<string | null> {
  const row = await selectRow<Pick<OutboxRow, 'op'>>(
    db,
    "SELECT op FROM outbox WHERE estimate_id = ? AND state = 'sending' ORDER BY op LIMIT 1",
    [estimateId],
  )
  return row?.op ?? null
}

// ---- What it lacks ----

const isDeliveredSince = (seen: Seen | undefined, ms: number) =>
  seen?.opId !== undefined && seen.heardMs >= ms

async function applyLacking(pass: Comparison, some: Known[]): Promise<boolean> {
  const { db, now, isFromBackup, unnamedSinceMs, seen, changed } = pass
  let isDone = true
  for (const { id } of some) {
    const row = await estimateRow(db, id)
    if (!row) continue
    if (row.deleted_at) {
      // Somebody who still has the estimate may send it anew: its revisions begin at 1 then, and it has no photos.
      await db.run('UPDATE estimates SET server_revision = 0 WHERE id = ?', [id])
      await queueLostPhotos(db, id, [], { now, newOpId: opId })
      continue
    }
    if ((await sendingOperation(pass, id))?.startsWith('estimate.') || hasMoved(pass, row))
      isDone = false
    // What the phone has just delivered may be lost there. It goes out again, and the service says if it was deleted.
    else if (!isFromBackup && !isDeliveredSince(seen.get(id), unnamedSinceMs))
      await count(pass, id, row, { kind: 'delete', revision: null, version: null })
    else {
      await queueLostEstimate(db, row, { now, newOpId: opId })
      changed.add(id)
    }
  }
  return isDone
}
