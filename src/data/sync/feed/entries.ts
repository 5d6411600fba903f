// Follows the service's feed of changes, entry by entry. The phone's own operations come back there
// under their keys, which confirms a sending whose answer was lost.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import { markOpApplied, refreshSyncState } from '../outbox/index.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { bringBack } from './access-review.ts'
import { readCursor, storeCursor } from './cursor.ts'
import { feedFailure, type Pass, readEstimate } from './pass.ts'
import { fullReconcile } from './reconcile.ts'
import { applyServerChange, type ChangeOutcome, estimateRow } from './versions.ts'

const MAX_PAGES = 100

interface Entry {
  seq: number
  estimateId: string
  kind: 'upsert' | 'delete'
  revision: number
  causedByOpId?: string
}

/** Null: the phone has followed the feed as far as one pass may. */
export async function followFeed(pass: Pass): Promise<SyncPassResult | null> {
  if ((await readCursor(pass)) === null) {
    const stop = await fullReconcile(pass)
    if (stop) return stop
  }
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const end = await followPage(pass, (await readCursor(pass)) ?? 0)
    if (end === 'end') return null
    if (end !== 'more') return end
  }
  return null
}

async function followPage(pass: Pass, since: number): Promise<'more' | 'end' | SyncPassResult> {
  const module = encodeURIComponent(pass.moduleKey)
  const answer = await pass.session.send(`/api/mobile/changes?module=${module}&since=${since}`)
  if (answer.status !== 200) return feedFailure(answer)
  const { changes, reconcileRequired } = answer.data
  const latestSeq = integerOrNull(answer.data.latestSeq)
  if (reconcileRequired === true || (latestSeq !== null && latestSeq < since))
    return (await fullReconcile(pass)) ?? 'more'

  const entries = Array.isArray(changes) ? changes.filter(isEntry) : []
  let cursor = since
  for (const entry of entries.sort((a, b) => a.seq - b.seq)) {
    if (entry.seq <= cursor) continue
    const stop = await followEntry(pass, entry, entries)
    if (stop) return stop
    cursor = entry.seq
  }
  const scanned = integerOrNull(answer.data.scannedThrough)
  if (scanned !== null && scanned > cursor && scanned <= (latestSeq ?? -1)) {
    await pass.transaction(() => storeCursor(pass, scanned))
    cursor = scanned
  } else if (entries.length === 0) return 'end'
  return cursor === latestSeq ? 'end' : 'more'
}

function isEntry(value: unknown): value is Entry {
  return (
    isPlainRecord(value) &&
    Number.isInteger(value.seq) &&
    Number.isInteger(value.revision) &&
    typeof value.estimateId === 'string' &&
    (value.kind === 'upsert' || value.kind === 'delete')
  )
}

async function followEntry(
  pass: Pass,
  entry: Entry,
  page: Entry[],
): Promise<SyncPassResult | null> {
  const { estimateId, seq, kind } = entry
  const isLaterInPage = page.some((other) => other.estimateId === estimateId && other.seq > seq)
  const own = await ownOperation(pass, entry)
  let version: ServerEstimate | null = null
  const mayFetch = !isLaterInPage && kind === 'upsert'
  if (mayFetch && (!own || (await isChangedByOthers(pass, entry, own)))) {
    const read = await readEstimate(pass, estimateId)
    if (read.stop) return read.stop
    version = read.value
  }
  const outcome = await pass.transaction(async () => {
    if (version) await bringBack(pass, estimateId)
    const applied = own
      ? await applyOwn(pass, entry, own, version)
      : isLaterInPage
        ? 'skip'
        : await applyForeign(pass, entry, version)
    await storeCursor(pass, seq)
    return applied
  })
  if (outcome !== 'skip' && outcome !== 'stale') pass.counts[outcome] += 1
  return null
}

async function ownOperation({ db }: Pass, entry: Entry): Promise<OutboxRow | null> {
  if (!entry.causedByOpId) return null
  const sql = 'SELECT * FROM outbox WHERE op_id = ? AND estimate_id = ?'
  return selectRow(db, sql, [entry.causedByOpId, entry.estimateId])
}

/** Something else than the phone's own operation lies between its revision and this one. */
async function isChangedByOthers(pass: Pass, entry: Entry, own: OutboxRow): Promise<boolean> {
  const row = await estimateRow(pass, entry.estimateId)
  if (!row || (own.state === 'sending' && !isPhoto(own))) return false
  return (row.server_revision ?? 0) < entry.revision - (isPhoto(own) ? 1 : 0)
}

async function applyOwn(
  pass: Pass,
  { estimateId, revision, kind }: Entry,
  own: OutboxRow,
  version: ServerEstimate | null,
): Promise<ChangeOutcome | 'own'> {
  const { db, now } = pass
  const isConfirmed = await markOpApplied(db, own, { status: 200, revision, now })
  const outcome = isConfirmed ? 'own' : 'skip'
  let row = await estimateRow(pass, estimateId)
  if (isPhoto(own) && row && (row.server_revision ?? 0) === revision - 1) {
    await db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [revision, estimateId])
    await refreshSyncState(db, estimateId)
    row = await estimateRow(pass, estimateId)
  }
  if (kind !== 'upsert' || !version || !isBehind(row, revision)) return outcome
  const change = { kind, revision: integerOrNull(version.revision) ?? revision, version }
  const changed = await applyServerChange(pass, estimateId, row, change)
  return changed === 'stale' || changed === 'skip' ? outcome : changed
}

async function applyForeign(
  pass: Pass,
  { estimateId, kind, revision }: Entry,
  version: ServerEstimate | null,
): Promise<ChangeOutcome> {
  const row = await estimateRow(pass, estimateId)
  if (row && kind === 'upsert' && !version && (await isSending(pass, estimateId))) return 'skip'
  return applyServerChange(pass, estimateId, row, { kind, revision, version })
}

async function isSending({ db }: Pass, estimateId: string): Promise<boolean> {
  const sql = "SELECT 1 AS found FROM outbox WHERE estimate_id = ? AND state = 'sending'"
  return (await selectRow(db, sql, [estimateId])) !== null
}

function isBehind(row: EstimateRow | null, revision: number): boolean {
  return (row?.server_revision ?? 0) < revision
}

function isPhoto({ op }: OutboxRow): boolean {
  return op.startsWith('photo.')
}
