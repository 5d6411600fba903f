// Follows the service's feed of changes, entry by entry. The phone's own operations come back there
// under their keys, which confirms a sending whose answer was lost.

import { heardLately } from '../../lately.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import { HAS_REFUSED, markOpApplied, refreshSyncState } from '../outbox/index.ts'
import { type Entry, rememberEntry, rememberedEntry } from '../restored/mark.ts'
import {
  isContradicted,
  isVersionFromBackup,
  markNamed,
  rememberVersions,
  seenVersions,
} from '../restored/seen-versions.ts'
import { forgetSent, isPassedOver, unnamedSent } from '../restored/unnamed-deliveries.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { releaseFromReview } from './access-review.ts'
import { compareSoon, isComparisonOld, readCursor, storeCursor } from './cursor.ts'
import { nextPage } from './page.ts'
import { type Pass, type Read, readEstimate, UNREACHABLE } from './pass.ts'
import { askForAll, compareAll, fullReconcile, showsBackup } from './reconcile.ts'
import { applyServerChange, type ChangeOutcome, estimateRow } from './versions.ts'

const MAX_PAGES = 100

/** Null: the phone has followed the feed as far as one pass may. */
export async function followFeed(pass: Pass): Promise<SyncPassResult | null> {
  if ((await readCursor(pass)) === null) {
    const stop = await fullReconcile(pass, 'away')
    if (stop) return stop
  }
  const end = await followToEnd(pass)
  if (end !== 'end') return end
  if (!(await isComparisonOld(pass)) && !(pass.isForced && (await hasRefused(pass)))) return null
  const asked = await askForAll(pass)
  if (asked.stop) return asked.stop
  // Whatever was deleted before the list was made has an entry in the feed.
  const newEnd = await followToEnd(pass)
  if (newEnd !== 'end') return newEnd
  // The feed may have led to a comparison with a newer list, which this one would undo.
  return pass.list === asked.value.list ? compareAll(pass, asked.value, 'daily') : null
}

async function followToEnd(pass: Pass): Promise<'end' | SyncPassResult | null> {
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const end = await followPage(pass, (await readCursor(pass)) ?? 0)
    if (end !== 'more') return end
  }
  return null
}

async function followPage(pass: Pass, cursor: number): Promise<'more' | 'end' | SyncPassResult> {
  const { deliveries } = await unnamedSent(pass.db)
  const page = await nextPage(pass, cursor)
  if (page.stop) return page.stop
  const { latestSeq, scannedThrough: scanned, isFromBackup, isReconcileRequired } = page.value
  if (isFromBackup || isReconcileRequired)
    return (await fullReconcile(pass, isFromBackup ? 'restored' : 'away')) ?? 'more'

  const entries = page.value.entries.filter(({ seq }) => seq > cursor)
  const followed = entries.at(-1)?.seq ?? cursor
  const isScannedOn = scanned !== null && scanned > followed && scanned <= (latestSeq ?? -1)
  const isEnd = isScannedOn ? scanned === latestSeq : entries.length === 0 || followed === latestSeq
  const isNamed = (opId: string) => entries.some(({ causedByOpId }) => causedByOpId === opId)
  const lost = isEnd ? deliveries.filter(({ opId }) => !isNamed(opId)) : []
  const isAnyLost =
    isPassedOver(deliveries, isNamed) || (lost.length > 0 && !heardLately(lost.at(-1), pass.now()))
  const isOther = await isFeedFromBackup(pass, entries, isNamed)
  if (isOther.stop) return isOther.stop
  // Before a version made since then takes the place of what the phone alone has.
  if (isOther.value || isAnyLost) return (await fullReconcile(pass, 'restored')) ?? 'more'

  let isMoreToCome = false
  for (const entry of entries) {
    const end = await followEntry(pass, entry, entries)
    if (end === 'more') isMoreToCome = true
    else if (end) return end
  }
  if (isScannedOn) await pass.transaction(() => storeCursor(pass, scanned))
  if (lost.length > 0) return UNREACHABLE
  return isEnd && !isMoreToCome ? 'end' : 'more'
}

async function isFeedFromBackup(
  pass: Pass,
  entries: Entry[],
  isNamed: (opId: string) => boolean,
): Promise<Read<boolean>> {
  if (entries.length === 0) return { value: false }
  const seen = await seenVersions(pass.db)
  if (entries.some((entry) => isContradicted(seen.get(entry.estimateId), entry, isNamed)))
    return { value: true }
  // With no entry to know the feed by, the estimates have to tell.
  return (await rememberedEntry(pass)) === null ? showsBackup(pass, entries) : { value: false }
}

/**
 * More: the estimate has gone on since, and is left to the entry that tells of that. Taken now, a version that
 * the service then loses would be replaced unasked: its place in the feed was never seen.
 */
async function followEntry(
  pass: Pass,
  entry: Entry,
  page: Entry[],
): Promise<'more' | SyncPassResult | null> {
  const { estimateId, seq, kind, revision } = entry
  const isLaterInPage = page.some((other) => other.estimateId === estimateId && other.seq > seq)
  pass.named.add(estimateId)
  const own = await ownOperation(pass, entry)
  let version: ServerEstimate | null = null
  let told: Told = { kind, revision }
  const mayFetch = !isLaterInPage && kind === 'upsert'
  if (mayFetch && (!own || (await isChangedByOthers(pass, entry, own)))) {
    const read = await readEstimate(pass, estimateId)
    if (read.stop) return read.stop
    version = read.value
    // Older than what tells of it: a second server lags behind, or this one has just been restored.
    if (version && Number(version.revision) < (revision ?? 0)) {
      if (!pass.awaited.has(seq)) {
        pass.awaited.add(seq)
        return UNREACHABLE
      }
      version = null
    }
    if (revision === null && !read.isDamaged)
      told = version ? { kind, revision: integerOrNull(version.revision) } : GONE
  }
  const hasGoneOn = revision !== null && Number(version?.revision) > revision
  const outcome = await pass.transaction(async () => {
    const seen = (await seenVersions(pass.db, estimateId)).get(estimateId)
    if (version && isVersionFromBackup(seen, version, pass.now())) {
      pass.isInDoubt = true
      await compareSoon(pass)
    }
    if (hasGoneOn) version = null
    if (version) await releaseFromReview(pass, estimateId)
    const applied = own
      ? await applyOwn(pass, estimateId, told, own, version)
      : isLaterInPage
        ? 'skip'
        : await applyForeign(pass, estimateId, told, version)
    if (version && (applied === 'applied' || applied === 'conflict'))
      await rememberVersions(pass.db, [version], pass.now())
    await storeCursor(pass, seq)
    await rememberEntry(pass, entry)
    if (entry.causedByOpId) {
      await forgetSent(pass.db, entry.causedByOpId)
      if (seen?.opId === entry.causedByOpId) await markNamed(pass.db, estimateId)
    }
    return applied
  })
  if (outcome !== 'skip' && outcome !== 'stale') pass.counts[outcome] += 1
  return hasGoneOn ? 'more' : null
}

/** What an entry says, or the estimate itself where the entry can't be read. */
type Told = Pick<Entry, 'kind' | 'revision'>
const GONE: Told = { kind: 'delete', revision: null }

async function ownOperation({ db }: Pass, entry: Entry): Promise<OutboxRow | null> {
  if (!entry.causedByOpId) return null
  const sql = 'SELECT * FROM outbox WHERE op_id = ? AND estimate_id = ?'
  return selectRow(db, sql, [entry.causedByOpId, entry.estimateId])
}

/** Something else than the phone's own operation lies between its revision and this one. */
async function isChangedByOthers(pass: Pass, entry: Entry, own: OutboxRow): Promise<boolean> {
  if (entry.revision === null) return true
  const row = await estimateRow(pass, entry.estimateId)
  if (!row || (own.state === 'sending' && !isPhoto(own))) return false
  return (row.server_revision ?? 0) < entry.revision - (isPhoto(own) ? 1 : 0)
}

async function applyOwn(
  pass: Pass,
  estimateId: string,
  { revision, kind }: Told,
  own: OutboxRow,
  version: ServerEstimate | null,
): Promise<ChangeOutcome | 'own'> {
  const { db, now } = pass
  const isConfirmed = await markOpApplied(db, own, { status: 200, revision, now })
  const outcome = isConfirmed ? 'own' : 'skip'
  let row = await estimateRow(pass, estimateId)
  if (revision === null) return outcome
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
  estimateId: string,
  { kind, revision }: Told,
  version: ServerEstimate | null,
): Promise<ChangeOutcome> {
  const row = await estimateRow(pass, estimateId)
  if (row && kind === 'upsert' && !version && (await isSending(pass, estimateId))) return 'skip'
  return applyServerChange(pass, estimateId, row, { kind, revision, version })
}

/**
 * Something was refused because the service did not have its estimate, or not for this employee, who may see
 * it again by now.
 */
async function hasRefused({ db, moduleKey }: Pass): Promise<boolean> {
  const refused = await selectRow(
    db,
    `SELECT 1 AS found FROM outbox JOIN estimates ON estimates.id = estimate_id
     WHERE last_status = 404 AND estimates.module_key = ?
       AND (state = 'failed' AND deleted_at IS NULL AND ${HAS_REFUSED}
         OR state = 'cancelled' AND deleted_at IS NOT NULL AND server_revision = 0) LIMIT 1`,
    [moduleKey],
  )
  return refused !== null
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
