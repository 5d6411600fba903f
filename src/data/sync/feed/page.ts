// One page of the service's feed of changes, and whether it still is the feed that the phone has followed.

import { isPlainRecord, listOf } from '../../../core/unknown-values.ts'
import { integerOrNull } from '../server-document.ts'
import { compareSoon, type Entry, rememberEntry, rememberedEntry } from './cursor.ts'
import { feedFailure, type Pass, type Read, UNREACHABLE } from './pass.ts'

/** A page holds more entries than this. */
const LOOK_BACK = 50

/**
 * Read from the last entry that the phone has seen: where another change stands in its place, or none at
 * all, the service goes on from an earlier state.
 */
export async function nextPage(
  pass: Pass,
  cursor: number,
): Promise<Read<Page & { isPutBack: boolean }>> {
  const seen = await rememberedEntry(pass)
  const isNear = seen !== null && seen.seq <= cursor && cursor - seen.seq < LOOK_BACK
  const seenSeq = isNear ? seen.seq : cursor
  const page = await readPage(pass, cursor, Math.max(0, seenSeq - 1))
  if (page.stop) return page
  const there = page.value.entries.find(({ seq }) => seq === seenSeq)
  // It may be somebody else's change, to the same revision.
  const hasOtherCause = isNear && there?.causedByOpId !== seen.causedByOpId
  if (there && (!isNear || hasOtherCause))
    await pass.transaction(async () => {
      await rememberEntry(pass, there)
      if (hasOtherCause) await compareSoon(pass)
    })
  const isPutBack =
    (page.value.latestSeq ?? cursor) < cursor ||
    (there !== undefined && isNear && !isSameEntry(there, seen))
  if (isPutBack || leadsOn(page.value, cursor)) return { value: { ...page.value, isPutBack } }
  const next = await readPage(pass, cursor, cursor)
  return next.stop ? next : { value: { ...next.value, isPutBack } }
}

/**
 * Where the feed ends now, and what the phone will know it by. Null: it does not tell, and the phone goes on
 * from where its list was made.
 */
export async function feedEnd(pass: Pass): Promise<{ seq: number; entry: Entry | null } | null> {
  const first = await readPage(pass, 0, 0)
  const seq = first.stop ? null : first.value.latestSeq
  if (seq === null) return null
  const last = await readPage(pass, seq, Math.max(0, seq - LOOK_BACK))
  const entries = last.stop ? [] : last.value.entries
  return { seq, entry: entries.findLast((entry) => entry.seq <= seq) ?? null }
}

interface Page {
  /** In the order in which things happened. */
  entries: Entry[]
  latestSeq: number | null
  scannedThrough: number | null
  isReconcileRequired: boolean
}

async function readPage(pass: Pass, cursor: number, since: number): Promise<Read<Page>> {
  const module = encodeURIComponent(pass.moduleKey)
  const answer = await pass.session.send(`/api/mobile/changes?module=${module}&since=${since}`)
  if (answer.status !== 200) return { stop: feedFailure(answer) }
  const { changes, reconcileRequired } = answer.data
  const latestSeq = integerOrNull(answer.data.latestSeq)
  const isReconcileRequired = reconcileRequired === true
  if (!Array.isArray(changes) && latestSeq !== cursor && !isReconcileRequired)
    return { stop: UNREACHABLE }
  const entries = listOf(changes)
    .flatMap(entryOf)
    .sort((a, b) => a.seq - b.seq)
  const scannedThrough = integerOrNull(answer.data.scannedThrough)
  return { value: { entries, latestSeq, scannedThrough, isReconcileRequired } }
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

/** An answer that says less than the one before does not speak of another change. */
function isSameEntry(one: Entry, other: Entry): boolean {
  const isSame = (name: 'kind' | 'revision' | 'causedByOpId') => one[name] === other[name]
  const isClear = one.revision !== null && other.revision !== null
  const hasCause = one.causedByOpId !== undefined && other.causedByOpId !== undefined
  return (
    one.estimateId === other.estimateId &&
    (!isClear || (isSame('kind') && isSame('revision'))) &&
    (!hasCause || isSame('causedByOpId'))
  )
}
