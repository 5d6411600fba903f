// One page of the service's feed of changes, and whether it still is the feed that the phone has followed.

import { isPlainRecord, listOf } from '../../../core/unknown-values.ts'
import { type Entry, isKnownRestored, rememberedEntry } from '../restored/mark.ts'
import { listedEnd, type SeenVersions } from '../restored/seen-versions.ts'
import { unnamedSaves } from '../restored/unnamed-deliveries.ts'
import { integerOrNull } from '../server-document.ts'
import { readCursor } from './cursor.ts'
import { type EstimateList, feedFailure, type Pass, type Read, UNREACHABLE } from './pass.ts'

/** A page holds more entries than this. */
const LOOK_BACK = 50
const LOOKS = 3

/**
 * Reads on from the last entry that the phone has seen. If that is no longer there, the service was restored from a
 * backup, and only a finished comparison forgets that.
 */
export async function nextPage(
  pass: Pass,
  cursor: number,
): Promise<Read<Page & { isFromBackup: boolean }>> {
  const seen = await rememberedEntry(pass)
  const isNear = seen !== null && seen.seq <= cursor && cursor - seen.seq < LOOK_BACK
  const page = await readPage(pass, cursor, (isNear ? seen.seq : cursor) - 1)
  if (page.stop) return page
  const { entries, latestSeq } = page.value
  // Where the last entry seen lies too far back for this page, it is only looked for before a version is taken.
  const mayTake = entries.length > 0 || pass.list !== null
  const past =
    isNear || seen === null || !mayTake ? page : await readPage(pass, cursor, seen.seq - 1)
  if (past.stop) return past
  const isShorter = latestSeq !== null && latestSeq < Math.max(cursor, await listedEnd(pass.db))
  const isTold = isNear || mayTake || !past.value.isWhole
  const isFromBackup = isShorter || (isTold && !(await mayFollow(pass, past.value, seen)))
  if (isFromBackup || leadsOn(page.value, cursor)) return { value: { ...page.value, isFromBackup } }
  const next = await readPage(pass, cursor, cursor)
  return next.stop ? next : { value: { ...next.value, isFromBackup } }
}

export async function isFeedOfBefore(pass: Asking): Promise<Read<boolean>> {
  const cursor = (await readCursor(pass)) ?? 0
  const seen = await rememberedEntry(pass)
  const page = await readPage(pass, cursor, (seen?.seq ?? cursor) - 1)
  if (page.stop) return page
  const { latestSeq } = page.value
  const hasAll = latestSeq === null || latestSeq >= Math.max(cursor, seen?.seq ?? 0)
  return { value: hasAll && (await mayFollow(pass, page.value, seen)) }
}

/**
 * Where the feed ends now, and what the phone will know it by. Null: the service does not tell, and the phone goes on
 * from where its list was made.
 */
export async function feedEnd(pass: Pass): Promise<FeedEnd | null> {
  const first = await readPage(pass, 0, 0)
  const seq = first.stop ? null : first.value.latestSeq
  if (seq === null) return null
  // In a large company the last places may all be of estimates that this employee can't see.
  for (let looks = 1; looks <= LOOKS; looks += 1) {
    const since = seq - looks * LOOK_BACK
    const page = await readPage(pass, seq, since)
    const entry = page.stop ? null : page.value.entries.findLast((other) => other.seq <= seq)
    if (entry) return { seq, entry }
    if (page.stop || since <= 0) break
  }
  return { seq, entry: null }
}

/** Moves the place up to a list that was made since, with the entry by which the phone will know the feed again. */
export async function endOfList(pass: Pass, end: FeedEnd, seq: number): Promise<Read<FeedEnd>> {
  if (seq <= end.seq) return { value: end }
  const page = await readPage(pass, seq, (end.entry?.seq ?? end.seq) - 1)
  if (page.stop) return page
  // If the service was restored from a backup meanwhile, the earlier place will show it.
  if (!(await mayFollow(pass, page.value, end.entry))) return { value: end }
  const entry = page.value.entries.findLast((other) => other.seq <= seq) ?? end.entry
  return { value: { seq, entry } }
}

/**
 * Estimates of the list in which somebody else has made the revision of this phone's own delivery: a restored service
 * had lost that. The feed may tell of it though it no longer reaches back to the phone's place.
 */
export async function replacedDeliveries(
  pass: Pass,
  { estimates, latestSeq }: EstimateList,
  seen: SeenVersions,
): Promise<Read<Set<string>>> {
  const delivered = [
    ...[...seen].map(([estimateId, { revision, opId }]) => ({ estimateId, revision, opId })),
    // Saves whose place among the seen versions a later photo has taken.
    ...(await unnamedSaves(pass.db)),
  ]
  const wanted = delivered
    .filter(
      ({ estimateId, revision, opId }) =>
        opId !== undefined && Number(estimates.get(estimateId)?.revision) > Number(revision),
    )
    .map(({ estimateId, revision, opId }) => [`${estimateId} ${revision}`, opId] as const)
  const name = JSON.stringify(wanted)
  const search = pass.searches.get(name) ?? {
    sought: new Map(wanted),
    since: latestSeq,
    replaced: new Set(),
  }
  pass.searches.set(name, search)
  const { sought, replaced } = search
  while (sought.size > 0 && search.since > 0) {
    const since = search.since - LOOK_BACK
    const page = await readPage(pass, latestSeq, since)
    if (page.stop) return page
    for (const { estimateId, revision, causedByOpId } of page.value.entries) {
      const version = `${estimateId} ${revision}`
      if (sought.has(version) && sought.get(version) !== causedByOpId) replaced.add(estimateId)
      sought.delete(version)
    }
    search.since = page.value.isReconcileRequired ? 0 : since
  }
  return { value: replaced }
}

export interface FeedEnd {
  seq: number
  entry: Entry | null
}

type Asking = Pick<Pass, 'db' | 'session' | 'moduleKey'>

interface Page {
  /** In the order in which things happened. */
  entries: Entry[]
  latestSeq: number | null
  scannedThrough: number | null
  isReconcileRequired: boolean
  /** The page lacks no change since the place that was asked for, but those that this employee can't see. */
  isWhole: boolean
}

async function readPage(pass: Asking, cursor: number, since: number): Promise<Read<Page>> {
  const module = encodeURIComponent(pass.moduleKey)
  const query = `module=${module}&since=${Math.max(0, since)}`
  const answer = await pass.session.send(`/api/mobile/changes?${query}`)
  if (answer.status !== 200) return { stop: feedFailure(answer) }
  const { changes, reconcileRequired } = answer.data
  const latestSeq = integerOrNull(answer.data.latestSeq)
  const isReconcileRequired = reconcileRequired === true
  const scannedThrough = integerOrNull(answer.data.scannedThrough)
  // A service may leave out `changes` where there are none, as long as it tells in another way that it has looked.
  const hasLooked = Array.isArray(changes) || scannedThrough !== null || latestSeq === cursor
  if (!hasLooked && !isReconcileRequired) return { stop: UNREACHABLE }
  const entries = listOf(changes)
    .flatMap(entryOf)
    .sort((a, b) => a.seq - b.seq)
  const isWhole =
    !isReconcileRequired && Array.isArray(changes) && changes.length === entries.length
  return { value: { entries, latestSeq, scannedThrough, isReconcileRequired, isWhole } }
}

/** False: the look back has used the page up, or the feed no longer reaches back so far. */
function leadsOn(page: Page, cursor: number): boolean {
  if (page.isReconcileRequired) return false
  const { entries, latestSeq, scannedThrough } = page
  return latestSeq === cursor || Math.max(entries.at(-1)?.seq ?? 0, scannedThrough ?? 0) > cursor
}

/** A kind or revision that only a newer app can read must not stop this one: the estimate tells what is new. */
function entryOf(value: unknown): Entry[] {
  if (!isPlainRecord(value)) return []
  const { seq, estimateId, kind, revision, causedByOpId } = value
  if (!Number.isInteger(seq) || typeof estimateId !== 'string') return []
  const isClear = Number.isInteger(revision) && (kind === 'upsert' || kind === 'delete')
  return [
    {
      seq: seq as number,
      estimateId,
      kind: isClear ? kind : 'upsert',
      revision: isClear ? (revision as number) : null,
      ...(typeof causedByOpId === 'string' && { causedByOpId }),
    },
  ]
}

/** Where the feed no longer reaches back to what the phone has seen, what it has noticed before decides. */
async function mayFollow(pass: Asking, { entries, isWhole }: Page, seen: Entry | null) {
  if (!isWhole) return !(await isKnownRestored(pass))
  return seen === null || entries.some((entry) => isSameEntry(entry, seen))
}

/** An entry that only a newer app can read says nothing about its revision. */
function isSameEntry(one: Entry, other: Entry): boolean {
  const isSame = (name: keyof Entry) => one[name] === other[name]
  const isClear = one.revision !== null && other.revision !== null
  return (
    isSame('seq') &&
    isSame('estimateId') &&
    isSame('causedByOpId') &&
    (!isClear || (isSame('kind') && isSame('revision')))
  )
}
