// Compares everything with the service's whole list: at the first synchronisation, and whenever the
// feed cannot tell what the phone missed.

import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { bringBack, hasSetAside } from './access-review.ts'
import { storeCursor } from './cursor.ts'
import { type Pass, readList } from './pass.ts'
import { applyServerChange, type Change, estimateRow, hasUnsentWork } from './versions.ts'

/** Each transaction makes the phone wait for its flash memory, and every save waits behind it. */
const ESTIMATES_PER_TRANSACTION = 25

const TEXT = {
  accessReview:
    'Для проверки доступа к сохранённым объектам требуется обновление сервера. Правки и фото сохранены отдельно.',
  waiting: 'Часть смет ждёт подтверждения отправки — сверка с сервером повторится.',
}

type Known = Pick<EstimateRow, 'id' | 'server_revision'>

/** Null: everything agrees, and the feed may be read from where the list was made. */
export async function fullReconcile(pass: Pass): Promise<SyncPassResult | null> {
  const { db, moduleKey } = pass
  const known = await selectRows<Known>(
    db,
    `SELECT id, server_revision FROM estimates
     WHERE module_key = ? AND deleted_at IS NULL AND server_revision IS NOT NULL`,
    [moduleKey],
  )
  const list = await readList(pass)
  if (list.stop) return list.stop
  const { estimates, latestSeq, accessPolicyVersion } = list.value
  if (accessPolicyVersion !== 1 && (await hasSetAside(pass)))
    return { kind: 'waiting', message: TEXT.accessReview }

  const settled = await settledRevisions(pass)
  const listed = [...estimates].filter(
    ([id, version]) => !((integerOrNull(version.revision) ?? Infinity) <= (settled.get(id) ?? -1)),
  )
  const lacking = known.filter(({ id }) => !estimates.has(id))
  const isListedDone = await inTransactions(pass, listed, applyListed)
  const isLackingDone = await inTransactions(pass, lacking, applyLacking)
  const names = new Set([...estimates.keys(), ...known.map(({ id }) => id)])
  if (!isListedDone || !isLackingDone || (await isFirstSendOut(pass, names)))
    return { kind: 'waiting', message: TEXT.waiting }
  await pass.transaction(() => storeCursor(pass, latestSeq, { isReconciled: true }))
  return null
}

/** Answers false when some estimate has to wait for its own sending. */
async function inTransactions<Item>(
  pass: Pass,
  items: Item[],
  apply: (pass: Pass, some: Item[]) => Promise<boolean>,
): Promise<boolean> {
  let isDone = true
  for (let start = 0; start < items.length; start += ESTIMATES_PER_TRANSACTION) {
    const some = items.slice(start, start + ESTIMATES_PER_TRANSACTION)
    isDone = (await pass.transaction(() => apply(pass, some))) && isDone
  }
  return isDone
}

/** Live estimates with nothing on its way: an equal revision needs no further look at them. */
async function settledRevisions({ db, moduleKey }: Pass): Promise<Map<string, number>> {
  const rows = await selectRows<{ id: string; server_revision: number }>(
    db,
    `SELECT id, server_revision FROM estimates
     WHERE module_key = ? AND deleted_at IS NULL AND server_revision IS NOT NULL
       AND id NOT IN (SELECT estimate_id FROM outbox WHERE state = 'sending')
       AND id NOT IN (SELECT estimate_id FROM conflicts WHERE kind = 'deleted_on_server')`,
    [moduleKey],
  )
  return new Map(rows.map(({ id, server_revision }) => [id, server_revision]))
}

async function applyListed(pass: Pass, some: [string, ServerEstimate][]): Promise<boolean> {
  const onPhone = await idsOnPhone(
    pass,
    some.map(([id]) => id),
  )
  let isDone = true
  for (const [id, version] of some) {
    const row = onPhone.has(id) ? await rowToCompare(pass, id, version) : null
    if (row === 'waiting') isDone = false
    else {
      const revision = integerOrNull(version.revision)
      await count(pass, id, row, { kind: 'upsert', revision, version, isListed: true })
    }
  }
  return isDone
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

async function applyLacking(pass: Pass, some: Known[]): Promise<boolean> {
  let isDone = true
  for (const { id, server_revision } of some) {
    const row = await estimateRow(pass, id)
    if (!row || row.deleted_at) continue
    if ((await sendingOperation(pass, id))?.startsWith('estimate.')) isDone = false
    // Another revision than before the list was asked for: the feed brings that change.
    else if (row.server_revision === server_revision)
      await count(pass, id, row, { kind: 'delete', revision: null, version: null })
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
