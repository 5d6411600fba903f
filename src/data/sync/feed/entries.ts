// Follows the service's feed of changes, entry by entry. The phone's own operations come back there
// under their keys, which confirms a sending whose answer was lost.

import { heardLately } from '../../lately.ts'
import { estimateRow, selectRow, selectRows } from '../../phone-store/rows.ts'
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
import { applyServerChange, type ChangeOutcome } from './versions.ts'

const MAX_PAGES = 100

/** Null: the phone has followed the feed as far as one pass may. */
export async function followFeed(pass: Pass): Promise<SyncPassResult | null> {
  if ((await readCursor(pass)) === null) {
    const stop = await fullReconcile(pass, 'away')
    if (stop) return stop
  }
  const end = await followToEnd(pass)
  if (end !== 'end') return end
  if (!(await isComparisonOld(pass))) {
    const isBack = pass.isForced ? await mayBeBack(pass) : { value: false }
    if (isBack.stop) return isBack.stop
    if (!isBack.value) return null
  }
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
  // Compared first: a version made since the backup would take the place of what the phone alone has.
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
  // A phone that knows no entry of the feed can only tell by the estimates.
  return (await rememberedEntry(pass)) === null ? showsBackup(pass, entries) : { value: false }
}

/**
 * Answers "more" where the service already has a newer revision than this entry names: a later entry brings it. Taken
 * now, its place in the feed would be unknown, and a restored backup could replace it unasked.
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
  const mayRead = !isLaterInPage && kind === 'upsert'
  const isToRead = mayRead && (!own || (await isChangedByOthers(pass, entry, own)))
  const read = isToRead ? await readEstimate(pass, estimateId) : null
  if (read?.stop) return read.stop
  const readRevision = Number(read?.value?.revision)
  // An estimate older than its entry comes from a second server that lags behind, or from one just restored.
  const isOlder = readRevision < (revision ?? 0)
  if (isOlder && !pass.awaited.has(seq)) {
    pass.awaited.add(seq)
    return UNREACHABLE
  }
  const hasNewerRevision = revision !== null && readRevision > revision
  const version = isOlder ? null : (read?.value ?? null)
  const isDamaged = read?.isDamaged === true
  const told = toldBy(entry, read)
  const found = { own, isLaterInPage, told, version, isDamaged, hasNewerRevision }
  const outcome = await pass.transaction(() => applyEntry(pass, entry, found))
  if (outcome !== 'skip' && outcome !== 'stale') pass.counts[outcome] += 1
  return hasNewerRevision ? 'more' : null
}

/** What an entry says, or the estimate itself where the entry can't be read. */
type Told = Pick<Entry, 'kind' | 'revision'>
const GONE: Told = { kind: 'delete', revision: null }

interface Answer {
  value: ServerEstimate | null
  isDamaged?: boolean
}

/** The answer is null where the estimate did not have to be read. */
function toldBy({ kind, revision }: Entry, answer: Answer | null): Told {
  if (revision !== null || !answer || answer.isDamaged) return { kind, revision }
  return answer.value ? { kind, revision: integerOrNull(answer.value.revision) } : GONE
}

interface Found {
  own: OutboxRow | null
  /** This page of the feed names the estimate once more. */
  isLaterInPage: boolean
  told: Told
  version: ServerEstimate | null
  /** The service could not give all of the estimate. */
  isDamaged: boolean
  /** The version is newer than the entry. */
  hasNewerRevision: boolean
}

/** Inside the caller's transaction. */
async function applyEntry(
  pass: Pass,
  entry: Entry,
  { own, isLaterInPage, told, version, isDamaged, hasNewerRevision }: Found,
): Promise<ChangeOutcome | 'own'> {
  const { db, now } = pass
  const { estimateId, seq, causedByOpId } = entry
  const seen = (await seenVersions(db, estimateId)).get(estimateId)
  if (version && isVersionFromBackup(seen, version, now())) {
    pass.isInDoubt = true
    await compareSoon(pass)
  }
  const taken = hasNewerRevision ? null : version
  if (taken) await releaseFromReview(pass, estimateId)
  const outcome = own
    ? await applyOwn(pass, estimateId, told, own, taken)
    : isLaterInPage
      ? 'skip'
      : await applyForeign(pass, estimateId, told, taken)
  if (taken && (outcome === 'applied' || outcome === 'conflict'))
    await rememberVersions(db, [taken], now())
  if (isDamaged && outcome !== 'stale') pass.incomplete.add(estimateId)
  await storeCursor(pass, seq)
  await rememberEntry(pass, entry)
  if (causedByOpId) {
    await forgetSent(db, causedByOpId)
    if (seen?.opId === causedByOpId) await markNamed(db, estimateId)
  }
  return outcome
}

async function ownOperation({ db }: Pass, entry: Entry): Promise<OutboxRow | null> {
  if (!entry.causedByOpId) return null
  const sql = 'SELECT * FROM outbox WHERE op_id = ? AND estimate_id = ?'
  return selectRow(db, sql, [entry.causedByOpId, entry.estimateId])
}

/** Whether the revision has risen by more than the phone's own operation. */
async function isChangedByOthers(pass: Pass, entry: Entry, own: OutboxRow): Promise<boolean> {
  if (entry.revision === null) return true
  const row = await estimateRow(pass.db, entry.estimateId)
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
  let row = await estimateRow(db, estimateId)
  if (revision === null) return outcome
  if (isPhoto(own) && row && (row.server_revision ?? 0) === revision - 1) {
    await db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [revision, estimateId])
    await refreshSyncState(db, estimateId)
    row = await estimateRow(db, estimateId)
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
  const row = await estimateRow(pass.db, estimateId)
  if (row && kind === 'upsert' && !version && (await isSending(pass, estimateId))) return 'skip'
  return applyServerChange(pass, estimateId, row, { kind, revision, version })
}

/**
 * An estimate counts as deleted on the service without an entry that says so, or something of it was refused as if it
 * were: the service may have it again by now, or this employee the right to see it. A photo that was given up may only
 * have lacked its room. Questions may stay open for days, and the whole list takes megabytes: the estimates in question
 * are asked for by themselves first.
 */
async function mayBeBack(pass: Pass): Promise<Read<boolean>> {
  const { db, moduleKey } = pass
  const lost = await selectRows<{ id: string; in_question: number }>(
    db,
    `SELECT estimates.id, sync_state = 'conflict' AS in_question
     FROM outbox JOIN estimates ON estimates.id = estimate_id
     WHERE last_status = 404 AND estimates.module_key = ?
       AND (state = 'failed' AND deleted_at IS NULL AND ${HAS_REFUSED}
         OR state = 'cancelled' AND op = 'estimate.upsert'
           AND deleted_at IS NOT NULL AND server_revision = 0)
     UNION
     SELECT estimates.id, 1 FROM conflicts JOIN estimates ON estimates.id = estimate_id
     WHERE kind = 'deleted_on_server' AND conflicts.server_revision IS NULL
       AND estimates.module_key = ?`,
    [moduleKey, moduleKey],
  )
  if (lost.some(({ in_question }) => !in_question)) return { value: true }
  for (const { id } of lost) {
    const read = await readEstimate(pass, id)
    if (read.stop) return read
    if (read.value) return { value: true }
  }
  return { value: false }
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
