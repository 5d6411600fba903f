// Compares everything with the service's whole list: at the first synchronisation, and whenever the
// feed cannot tell what the phone missed.

import { opId } from '../../ids.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { ConflictRow, EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import { isWholeEstimate } from '../../received-estimate.ts'
import {
  forgetSent,
  heardLately,
  isOfAnotherPast,
  isSeenVersion,
  queueLostEstimate,
  queueLostPhotos,
  queueRefusedAgain,
  rememberVersions,
  type SeenVersions,
  seenVersions,
} from '../outbox/index.ts'
import { integerOrNull, isSameWork, photoIdsOf, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { bringBack, hasSetAside } from './access-review.ts'
import { readCursor, rememberEntry, storeCursor } from './cursor.ts'
import { newestEntry } from './page.ts'
import { type EstimateList, type Pass, type Read, readList } from './pass.ts'
import { applyServerChange, type Change, estimateRow, hasUnsentWork } from './versions.ts'

/** Each transaction makes the phone wait for its flash memory, and every save waits behind it. */
const ESTIMATES_PER_TRANSACTION = 25

const TEXT = {
  accessReview:
    'Для проверки доступа к сохранённым объектам требуется обновление сервера. Правки и фото сохранены отдельно.',
  waiting: 'Часть смет ждёт подтверждения отправки — сверка с сервером повторится.',
}

/**
 * Why all is compared: the phone was away for longer than the feed reaches back, the feed shows that the
 * service was put back to an earlier state, or a day has gone by, and the feed was read to its end.
 */
type Reason = 'away' | 'put back' | 'daily'

type Known = Pick<EstimateRow, 'id' | 'server_revision' | 'deleted_at'> & {
  /** The employee is being asked about its deletion. */
  in_question: number
}

export interface Asked {
  /** As the phone knew them before it asked. */
  known: Known[]
  list: EstimateList
}

interface Comparison extends Pass {
  seen: SeenVersions
  /**
   * Then the service has lost what the list lacks, and an equal revision may stand for something else.
   * Otherwise the phone has missed deletions.
   */
  isPutBack: boolean
  revisionsBefore: Map<string, number | null>
}

/** Null: everything agrees, and the feed may be read from where the list was made. */
export async function fullReconcile(pass: Pass, reason: Reason): Promise<SyncPassResult | null> {
  const asked = await askForAll(pass)
  return asked.stop ?? compareAll(pass, asked.value, reason)
}

export async function askForAll(pass: Pass): Promise<Read<Asked>> {
  pass.named.clear()
  pass.isInDoubt = false
  const known = await selectRows<Known>(
    pass.db,
    `SELECT id, server_revision, deleted_at,
       id IN (SELECT estimate_id FROM conflicts WHERE kind = 'deleted_on_server') AS in_question
     FROM estimates WHERE module_key = ? AND server_revision IS NOT NULL`,
    [pass.moduleKey],
  )
  const list = await readList(pass)
  return list.stop ? list : { value: { known, list: list.value } }
}

export async function compareAll(
  pass: Pass,
  { known, list }: Asked,
  reason: Reason,
): Promise<SyncPassResult | null> {
  const { estimates, latestSeq, accessPolicyVersion } = list
  if (accessPolicyVersion !== 1 && (await hasSetAside(pass)))
    return { kind: 'waiting', message: TEXT.accessReview }

  const revisionsBefore = new Map(known.map(({ id, server_revision }) => [id, server_revision]))
  const seen = await seenVersions(pass.db)
  /** The phone has just heard more: a second server answers, which lags behind. */
  const isOvertaken = (id: string, revision = 0) =>
    heardLately(seen.get(id), pass.now) && revision < Number(seen.get(id)?.revision)
  const versions = [...estimates].filter(([id, { revision }]) => !isOvertaken(id, Number(revision)))
  const lacking = known.filter(
    ({ id, deleted_at, server_revision, in_question }) =>
      !estimates.has(id) &&
      !pass.named.has(id) &&
      !(reason !== 'away' && isOvertaken(id)) &&
      !in_question &&
      (deleted_at === null || server_revision !== 0),
  )
  const isPutBack =
    reason === 'put back' ||
    // No revision ever goes down by itself, and a feed read to its end has named each deletion.
    versions.some(
      ([id, version]) =>
        Number(version.revision) < (revisionsBefore.get(id) ?? 0) ||
        isOfAnotherPast(seen.get(id), version, pass.now),
    ) ||
    (reason === 'daily' && lacking.some(({ deleted_at }) => deleted_at === null))
  const settled = isPutBack ? new Map() : await settledRevisions(pass)
  const listed = versions.filter(
    ([id, version]) =>
      isWholeEstimate(version) &&
      !pass.named.has(id) &&
      !(Number(version.revision) <= (settled.get(id) ?? 0)),
  )
  const comparison: Comparison = { ...pass, isPutBack, revisionsBefore, seen }
  await takeNumbers(pass, estimates)
  const isListedDone = await inTransactions(comparison, listed, applyListed)
  const isLackingDone = await inTransactions(comparison, lacking, applyLacking)
  if (reason === 'daily') {
    // The feed goes on from where it was; what is being sent right now is compared the next time.
    const cursor = (await readCursor(pass)) ?? latestSeq
    await pass.transaction(() => storeCursor(pass, cursor, { isReconciled: !pass.isInDoubt }))
    return null
  }
  const names = new Set([...estimates.keys(), ...known.map(({ id }) => id)])
  if (!isListedDone || !isLackingDone || (await isFirstSendOut(pass, names)))
    return { kind: 'waiting', message: TEXT.waiting }
  const newest = await newestEntry(pass, latestSeq)
  if (newest.stop) return newest.stop
  await pass.transaction(async () => {
    await storeCursor(pass, latestSeq, { isReconciled: true })
    await rememberEntry(pass, newest.value)
    await forgetSent(pass.db)
  })
  return null
}

/** An estimate that the service had lost gets another number, at whatever revision. */
async function takeNumbers(
  { db, moduleKey, transaction }: Pass,
  estimates: EstimateList['estimates'],
) {
  const rows = await selectRows<Pick<EstimateRow, 'id' | 'server_number'>>(
    db,
    'SELECT id, server_number FROM estimates WHERE module_key = ? AND server_number IS NOT NULL',
    [moduleKey],
  )
  const changed = rows.flatMap(({ id, server_number }) => {
    const number = integerOrNull(estimates.get(id)?.number)
    return number === null || number === server_number ? [] : [{ id, number }]
  })
  if (changed.length === 0) return
  await transaction(async () => {
    for (const { id, number } of changed)
      await db.run('UPDATE estimates SET server_number = ? WHERE id = ?', [number, id])
  })
}

/** Answers false when some estimate has to wait for its own sending. */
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

/** Live estimates with nothing on its way or refused: an equal revision needs no further look at them. */
async function settledRevisions({ db, moduleKey }: Pass): Promise<Map<string, number>> {
  const rows = await selectRows<{ id: string; server_revision: number }>(
    db,
    `SELECT id, server_revision FROM estimates
     WHERE module_key = ? AND deleted_at IS NULL AND server_revision IS NOT NULL
       AND sync_state <> 'error'
       AND id NOT IN (SELECT estimate_id FROM outbox WHERE state = 'sending')
       AND id NOT IN (SELECT estimate_id FROM conflicts WHERE kind = 'deleted_on_server')`,
    [moduleKey],
  )
  return new Map(rows.map(({ id, server_revision }) => [id, server_revision]))
}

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
  await rememberVersions(pass.db, taken, pass.now)
  return taken.length === some.length
}

const changeTo = (version: ServerEstimate): Change => {
  const revision = integerOrNull(version.revision)
  return { kind: 'upsert', revision, version, isListed: true }
}

async function applyToKnown(pass: Comparison, row: EstimateRow, version: ServerEstimate) {
  const { db, now, revisionsBefore, seen } = pass
  const { id, server_revision: known } = row
  const change = changeTo(version)
  // Another revision than before the list was asked for is newer than the list.
  const isComparable = known !== null && known === revisionsBefore.get(id)
  const isSeen = known === change.revision && isSeenVersion(seen.get(id), version)
  const isPutBack = pass.isPutBack && isComparable && !isSeen
  if (!isPutBack || !(await isComparedAlready(pass, row, version)))
    await count(pass, id, row, { ...change, isPutBack })
  if (isPutBack) await queueLostPhotos(db, id, photoIdsOf(version), { now, newOpId: opId })
  else if (known === change.revision) await queueRefusedAgain(db, row, { now, newOpId: opId })
}

/** Both say the same, or the employee is being asked about just these two. */
async function isComparedAlready(
  { db }: Pass,
  { id, server_revision, deleted_at, doc_json }: EstimateRow,
  version: ServerEstimate,
): Promise<boolean> {
  const { revision } = version
  if (server_revision !== revision || deleted_at !== null) return false
  const sql = 'SELECT kind, server_revision FROM conflicts WHERE estimate_id = ?'
  const conflict = await selectRow<Pick<ConflictRow, 'kind' | 'server_revision'>>(db, sql, [id])
  if (!conflict) return isSameWork(doc_json, version)
  return conflict.kind !== 'deleted_on_server' && conflict.server_revision === revision
}

/** At the first synchronisation there are none, and each estimate costs one statement. */
async function idsOnPhone({ db }: Pass, ids: string[]): Promise<Set<string>> {
  const rows = await selectRows<{ id: string }>(
    db,
    `SELECT value AS id FROM json_each(?) WHERE value IN (SELECT id FROM estimates
       UNION ALL SELECT id FROM access_review_estimates UNION ALL SELECT estimate_id FROM outbox)`,
    [JSON.stringify(ids)],
  )
  return new Set(rows.map(({ id }) => id))
}

async function rowToCompare(
  pass: Pass,
  id: string,
  version: ServerEstimate,
): Promise<EstimateRow | null | 'waiting'> {
  await bringBack(pass, id)
  const row = await estimateRow(pass, id)
  const sending = await sendingOperation(pass, id)
  if (sending?.startsWith('estimate.')) return 'waiting'
  // A photo on its way may be all that changed, which only its answer will tell.
  return sending && row && (await hasUnsentWork(pass, row, version)) ? 'waiting' : row
}

async function applyLacking(pass: Comparison, some: Known[]): Promise<boolean> {
  const { db, now, isPutBack, changed } = pass
  let isDone = true
  for (const { id, server_revision } of some) {
    const row = await estimateRow(pass, id)
    if (!row) continue
    if (row.deleted_at) {
      // Somebody who still has it may send it anew: its revisions begin at 1 then, and it has no photos.
      await db.run('UPDATE estimates SET server_revision = 0 WHERE id = ?', [id])
      await queueLostPhotos(db, id, [], { now, newOpId: opId })
      continue
    }
    if ((await sendingOperation(pass, id))?.startsWith('estimate.')) isDone = false
    // Another revision than before the list was asked for: the feed brings that change.
    else if (row.server_revision !== server_revision) continue
    else if (!isPutBack)
      await count(pass, id, row, { kind: 'delete', revision: null, version: null })
    else {
      await queueLostEstimate(db, row, { now, newOpId: opId })
      changed.add(id)
    }
  }
  return isDone
}

async function count(pass: Pass, id: string, row: EstimateRow | null, change: Change) {
  const outcome = await applyServerChange(pass, id, row, change)
  if (outcome === 'applied' || outcome === 'conflict') pass.counts[outcome] += 1
}

/** An estimate operation before a photo's. */
async function sendingOperation({ db }: Pass, estimateId: string): Promise<string | null> {
  const row = await selectRow<Pick<OutboxRow, 'op'>>(
    db,
    "SELECT op FROM outbox WHERE estimate_id = ? AND state = 'sending' ORDER BY op LIMIT 1",
    [estimateId],
  )
  return row?.op ?? null
}

async function isFirstSendOut({ db, moduleKey }: Pass, names: Set<string>): Promise<boolean> {
  const sending = await selectRows<Pick<OutboxRow, 'estimate_id'>>(
    db,
    `SELECT estimate_id FROM outbox
     WHERE module_key = ? AND state = 'sending' AND op IN ('estimate.upsert', 'estimate.delete')`,
    [moduleKey],
  )
  return sending.some(({ estimate_id }) => !names.has(estimate_id))
}
