// Fills in what earlier passes could not get: order numbers given later, the service's side of conflicts,
// without which the employee has no choice, and documents that were damaged on the phone.

import { readMark, writeMark } from '../../phone-store/marks.ts'
import { estimateRow, selectRow, selectRows } from '../../phone-store/rows.ts'
import type { ConflictRow } from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'
import { cancelRow, recordConflict, takeAsSent } from '../outbox/index.ts'
import { rememberVersions } from '../restored/seen-versions.ts'
import { integerOrNull } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { releaseFromReview } from './access-review.ts'
import { forgetIncomplete, readIncomplete } from './cursor.ts'
import { withdrawNeedless } from './needless-question.ts'
import { type Pass, readEstimate, readList } from './pass.ts'
import {
  applyDeletion,
  applyServerChange,
  DELETED_WITH_UNSENT_WORK,
  hasUnsentWork,
  storeServerEstimate,
} from './versions.ts'

const ROLE = 'role'

const MISSING =
  "kind <> 'deleted_on_server' AND (server_doc_json IS NULL OR server_revision IS NULL)"

export async function fetchMissingVersions(pass: Pass): Promise<SyncPassResult | null> {
  const { db, transaction, moduleKey, now, changed } = pass
  const open = await selectRows<ConflictRow>(
    db,
    `SELECT * FROM conflicts WHERE ${MISSING}
       AND estimate_id IN (SELECT id FROM estimates WHERE module_key = ?)`,
    [moduleKey],
  )
  for (const { estimate_id: estimateId, op_id: opId } of open) {
    const read = await readEstimate(pass, estimateId)
    if (read.stop) return read.stop
    if (read.isDamaged) continue
    const server = read.value
    await transaction(async () => {
      const current = await selectRow<ConflictRow>(
        db,
        `SELECT * FROM conflicts WHERE estimate_id = ? AND ${MISSING}`,
        [estimateId],
      )
      if (!current) return
      if (server) await rememberVersions(db, [server], now())
      if (server && (await withdrawNeedless(pass, estimateId, server))) return
      const { kind, message } = server
        ? current
        : { kind: 'deleted_on_server' as const, message: DELETED_WITH_UNSENT_WORK }
      await recordConflict(db, { estimateId, opId, kind, message: message ?? '', server, now })
      changed.add(estimateId)
    })
  }
  return null
}

/** Asks once more for each estimate that did not come whole. */
export async function fetchIncomplete(pass: Pass): Promise<SyncPassResult | null> {
  const { db, transaction, now, counts, incomplete } = pass
  for (const id of await readIncomplete(pass)) {
    if (incomplete.has(id)) continue // This pass has asked for it already.
    const read = await readEstimate(pass, id)
    if (read.stop?.kind === 'auth') return read.stop
    // The service may fail at this very estimate, each time: the others' photos and numbers don't wait for it.
    if (read.stop || read.isDamaged) {
      incomplete.add(id)
      continue
    }
    const version = read.value
    await transaction(async () => {
      await forgetIncomplete(db, id)
      if (!version) return // Deleted there, as the feed will tell.
      await releaseFromReview(pass, id)
      const change = { kind: 'upsert', revision: integerOrNull(version.revision), version } as const
      const outcome = await applyServerChange(pass, id, await estimateRow(db, id), change)
      if (outcome !== 'applied' && outcome !== 'conflict') return
      counts[outcome] += 1
      await rememberVersions(db, [version], now())
    })
  }
  return null
}

/**
 * The service refused these estimates as new ones: it has them, but this employee may no longer see them. That counts
 * as a deletion, except for what was made on this phone, or worked on by an estimator: there somebody else may have
 * sent it anew first, without this phone's work.
 */
export async function leaveWithdrawn(pass: Pass): Promise<null> {
  const { db, transaction, moduleKey, now } = pass
  const refused = await selectRows<{ id: string; seq: number; is_own: number }>(
    db,
    `SELECT estimates.id, seq, estimates.id IN (SELECT estimate_id FROM outbox
         WHERE state = 'applied'
           AND (op = 'estimate.upsert' AND base_revision = 0 OR seq > ?)) AS is_own
     FROM outbox JOIN estimates ON estimates.id = estimate_id
     WHERE op = 'estimate.upsert' AND state = 'failed' AND last_status = 404 AND base_revision = 0
       AND ifnull(server_revision, 0) = 0 AND deleted_at IS NULL
       AND estimates.module_key = ?
       AND estimates.id NOT IN (SELECT estimate_id FROM conflicts)`,
    [await lastAsOwner(pass), moduleKey],
  )
  for (const { id, seq, is_own } of refused)
    await transaction(async () => {
      await cancelRow(db, seq, now)
      if (!is_own) await takeAsSent(db, id)
      await applyDeletion(pass, await estimateRow(db, id), null)
    })
  return null
}

/**
 * Up to this delivery today's estimator may have been an owner, who works on others' estimates, too. Zero: the phone
 * knows of no other role.
 */
async function lastAsOwner({ db, transaction, session }: Pass): Promise<number> {
  const role = session.profile?.user.role
  const known = readRecord((await readMark(db, ROLE))?.value)
  let seq = Number(known?.seq ?? 0)
  if (role !== undefined && role !== known?.role) {
    const newest = await selectRow<{ seq: number }>(db, 'SELECT max(seq) AS seq FROM outbox')
    seq = (known && newest?.seq) ?? 0
    await transaction(() => writeMark(db, ROLE, JSON.stringify({ role, seq })))
  }
  return role === 'estimator' ? seq : Number.MAX_SAFE_INTEGER
}

/** The revision at which each estimate was last asked for: once is enough, as long as the page lives. */
export type Lookups = Map<string, number>

/** The service's version takes the place of a document that nobody can open, unless that has unsent work. */
export async function replaceDamaged(pass: Pass, lookups: Lookups): Promise<SyncPassResult | null> {
  for (const id of pass.damaged?.() ?? []) {
    const damaged = await estimateRow(pass.db, id)
    if (!damaged || damaged.deleted_at || damaged.module_key !== pass.moduleKey) continue
    const { server_revision, local_revision, doc_json } = damaged
    if (server_revision === null || lookups.get(id) === local_revision) continue
    const read = await readEstimate(pass, id)
    if (read.stop) return read.stop
    lookups.set(id, local_revision)
    const version = read.value
    if (!version) continue // Deleted there, as the feed will tell.
    await pass.transaction(async () => {
      const row = await estimateRow(pass.db, id)
      if (row?.doc_json !== doc_json || (await hasUnsentWork(pass, row, version))) return
      await storeServerEstimate(pass, id, row, version, server_revision)
    })
  }
  return null
}

export async function backfillNumbers(
  pass: Pass,
  lookups: Lookups,
): Promise<SyncPassResult | null> {
  const { db, transaction, moduleKey } = pass
  const unnumbered = await selectRows<{ id: string; server_revision: number }>(
    db,
    `SELECT id, server_revision FROM estimates WHERE module_key = ? AND deleted_at IS NULL
       AND server_revision IS NOT NULL AND server_number IS NULL`,
    [moduleKey],
  )
  const wanted = unnumbered.filter(({ id, server_revision }) => lookups.get(id) !== server_revision)
  if (wanted.length === 0) return null
  const { list: earlier } = pass
  const isEnough = earlier && wanted.every(({ id }) => earlier.estimates.has(id))
  const list = isEnough ? { value: earlier } : await readList(pass)
  if (list.stop) return list.stop
  await transaction(async () => {
    for (const { id } of wanted) {
      const number = integerOrNull(list.value.estimates.get(id)?.number)
      if (number === null) continue
      await db.run(
        `UPDATE estimates SET server_number = ?
         WHERE id = ? AND module_key = ? AND deleted_at IS NULL AND server_number IS NULL`,
        [number, id, moduleKey],
      )
    }
  })
  for (const { id, server_revision } of wanted) lookups.set(id, server_revision)
  return null
}
