// Compares everything with the service's whole list: at the first synchronisation, and whenever the
// feed cannot tell what the phone missed.

import { heardLately } from '../../lately.ts'
import { selectRows } from '../../phone-store/rows.ts'
import type { EstimateRow, OutboxRow } from '../../phone-store/types.ts'
import { receivedEstimate } from '../../received-estimate.ts'
import { HAS_REFUSED } from '../outbox/index.ts'
import { type Entry, rememberEntry, rememberedEntry, rememberRestored } from '../restored/mark.ts'
import {
  forgetLaterEnds,
  isVersionFromBackup,
  listedEnd,
  markNamed,
  type SeenVersions,
  seenVersions,
} from '../restored/seen-versions.ts'
import { forgetSent, unnamedSent } from '../restored/unnamed-deliveries.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { hasSetAside } from './access-review.ts'
import { type Comparison, type Known, takeLacking, takeListed } from './comparison.ts'
import { compareSoon, readCursor, storeCursor } from './cursor.ts'
import { endOfList, type FeedEnd, feedEnd, isFeedOfBefore, replacedDeliveries } from './page.ts'
import { type EstimateList, type Pass, type Read, readList } from './pass.ts'

const TEXT = {
  accessReview:
    'Для проверки доступа к сохранённым объектам требуется обновление сервера. Правки и фото сохранены отдельно.',
  waiting: 'Часть смет ждёт подтверждения отправки — сверка с сервером повторится.',
}

const NOT_FINISHED: SyncPassResult = { kind: 'waiting', message: TEXT.waiting }
const NOT_REVIEWED: SyncPassResult = {
  kind: 'waiting',
  message: TEXT.accessReview,
  isForUpdate: true,
}

/**
 * Why all is compared: the phone was away for longer than the feed reaches back, the feed shows that the
 * service was restored from a backup, or a day has gone by, and the feed was read to its end.
 */
type Reason = 'away' | 'restored' | 'daily'

interface Asked {
  /** The phone's estimates as they were before it asked. */
  known: Known[]
  seen: SeenVersions
  list: EstimateList
  /** Where the feed shows for single estimates that the service was restored from a backup. */
  replaced?: Set<string> | undefined
}

/** Null: everything agrees, and the feed may be read from where the list was made. */
export async function fullReconcile(pass: Pass, reason: Reason): Promise<SyncPassResult | null> {
  // The phone may know the feed already, such as from a comparison that did not finish.
  const isKnown = reason === 'away' && (await rememberedEntry(pass)) !== null
  const isOfBefore = isKnown ? await isFeedOfBefore(pass) : { value: true }
  if (isOfBefore.stop) return isOfBefore.stop
  if (!isOfBefore.value) return fullReconcile(pass, 'restored')
  if (reason === 'restored') await pass.transaction(() => rememberRestored(pass))
  const end = await feedEnd(pass)
  const asked = await askForAll(pass)
  if (asked.stop) return asked.stop
  const { list, seen } = asked.value
  const replaced = reason === 'away' ? await replacedDeliveries(pass, list, seen) : undefined
  if (replaced?.stop) return replaced.stop
  const place = end && (await endOfList(pass, end, list.latestSeq))
  if (place?.stop) return place.stop
  return compareAll(pass, { ...asked.value, replaced: replaced?.value }, reason, place?.value)
}

/**
 * Some estimate with which the phone was in step has a lower revision now, was changed otherwise, or has gone on
 * without an entry in the feed that the phone could have seen.
 */
export async function showsBackup(pass: Pass, entries: Entry[]): Promise<Read<boolean>> {
  const seen = await seenVersions(pass.db)
  const rows = await selectRows<Pick<EstimateRow, 'id' | 'server_revision'>>(
    pass.db,
    'SELECT id, server_revision FROM estimates WHERE module_key = ? AND deleted_at IS NULL',
    [pass.moduleKey],
  )
  const inStep = rows.flatMap(({ id, server_revision }) => {
    const was = seen.get(id)
    return was && was.revision === server_revision ? [{ id, was }] : []
  })
  const isFromBackup = inStep.some(({ id, was }) => {
    const next = entries.find(({ estimateId }) => estimateId === id)
    return Number(next?.revision) > Number(was.revision) + 1
  })
  if (isFromBackup) return { value: true }
  const list = await readList(pass)
  if (list.stop) return list
  const isOther = inStep.some(({ id, was }) => {
    const version = list.value.estimates.get(id)
    return version !== undefined && isVersionFromBackup(was, version, list.value.heardMs)
  })
  return { value: isOther }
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
  const seen = await seenVersions(pass.db)
  const list = await readList(pass)
  return list.stop ? list : { value: { known, seen, list: list.value } }
}

export async function compareAll(
  pass: Pass,
  asked: Asked,
  reason: Reason,
  end?: FeedEnd,
): Promise<SyncPassResult | null> {
  const { estimates, heardMs, latestSeq, accessPolicyVersion } = asked.list
  if (accessPolicyVersion !== 1 && (await hasSetAside(pass))) return NOT_REVIEWED

  const found = judged(pass, asked, reason)
  const isFromBackup =
    reason === 'restored' || latestSeq < (await listedEnd(pass.db)) || found.isFromBackup
  // Estimates that the phone has taken from the list no longer show the backup to the next comparison.
  if (isFromBackup) await pass.transaction(() => rememberRestored(pass))
  const settled = isFromBackup ? new Map() : await settledRevisions(pass)
  const listed = found.listed.flatMap(([id, version]): typeof found.listed => {
    if (Number(version.revision) <= (settled.get(id) ?? 0)) return []
    const whole = receivedEstimate(version)
    if (!whole) pass.incomplete.add(id)
    return whole ? [[id, whole]] : []
  })
  const { sinceMs: unnamedSinceMs } = await unnamedSent(pass.db)
  const { seen, replaced = new Set() } = asked
  const before = { revisionsBefore: found.revisionsBefore, seen, replaced }
  const heard = { heardMs, listedAt: latestSeq }
  const comparison: Comparison = { ...pass, ...before, ...heard, isFromBackup, unnamedSinceMs }
  await takeNumbers(pass, estimates)
  const isListedDone = await takeListed(comparison, listed)
  const isLackingDone = await takeLacking(comparison, found.lacking)
  // What the phone has heard beyond this list may be lost on a restored service: all is compared again.
  const isDone = isListedDone && isLackingDone && (found.isAllHeard || !isFromBackup)

  // What is being sent right now is compared the next time, unless the service was restored.
  if (reason === 'daily')
    return endDaily(pass, (await readCursor(pass)) ?? latestSeq, isDone || !isFromBackup)
  // A service that was restored between the two questions has a feed that ends earlier than it did.
  const place = end && end.seq <= latestSeq ? end : { seq: latestSeq, entry: null }
  if (isDone && !(await isFirstSendOut(pass, asked))) return endWhole(pass, place, latestSeq)
  const { entry } = place
  // The phone has others' versions by now, and will know by this entry whether the service still has them.
  if (reason === 'away' && entry) await pass.transaction(() => rememberEntry(pass, entry))
  return NOT_FINISHED
}

interface Judged {
  /** Estimates that the phone may take from the list. */
  listed: [string, ServerEstimate][]
  /** Estimates of the phone that the list should have. */
  lacking: Known[]
  revisionsBefore: Comparison['revisionsBefore']
  /** False: the phone had just heard more of some estimate than the list tells. */
  isAllHeard: boolean
  /** The list alone shows that the service was restored from a backup. */
  isFromBackup: boolean
}

/** Compares the list with what the phone knew before it asked, and changes nothing yet. */
function judged({ named }: Pass, { known, seen, list }: Asked, reason: Reason): Judged {
  const { estimates, heardMs } = list
  const revisionsBefore = new Map(known.map(({ id, server_revision }) => [id, server_revision]))
  /** The phone had just heard more of this estimate: a second server answers, which lags behind. */
  const isOutdatedAnswer = (id: string, revision = 0) =>
    heardLately(seen.get(id), heardMs) && revision < Number(seen.get(id)?.revision)
  const versions = [...estimates].filter(
    ([id, { revision }]) => !isOutdatedAnswer(id, Number(revision)),
  )
  const absent = known.filter(
    ({ id, deleted_at, server_revision, in_question }) =>
      !estimates.has(id) &&
      !named.has(id) &&
      !in_question &&
      (deleted_at === null || server_revision !== 0),
  )
  const lacking = absent.filter(({ id }) => reason === 'away' || !isOutdatedAnswer(id))
  // No revision ever goes down by itself, and a feed read to its end has named each deletion.
  const isFromBackup =
    versions.some(
      ([id, version]) =>
        Number(version.revision) < (revisionsBefore.get(id) ?? 0) ||
        isVersionFromBackup(seen.get(id), version, heardMs),
    ) ||
    (reason === 'daily' && lacking.some(({ deleted_at }) => deleted_at === null))
  const listed = versions.filter(([id]) => !named.has(id))
  const isAllHeard = versions.length === estimates.size && lacking.length === absent.length
  return { listed, lacking, revisionsBefore, isAllHeard, isFromBackup }
}

/** After a daily comparison the phone follows the feed from where it was. */
function endDaily(pass: Pass, cursor: number, isFinished: boolean): Promise<SyncPassResult | null> {
  const isReconciled = isFinished && !pass.isInDoubt
  return pass.transaction(async () => {
    await storeCursor(pass, cursor, { isReconciled })
    if (!isReconciled) await compareSoon(pass)
    return isFinished ? null : NOT_FINISHED
  })
}

/** After any other comparison the phone follows the feed from where the list was made. Older marks would mislead it. */
function endWhole(pass: Pass, { seq, entry }: FeedEnd, latestSeq: number): Promise<null> {
  return pass.transaction(async () => {
    await storeCursor(pass, seq, { isReconciled: true })
    await rememberEntry(pass, entry)
    await forgetSent(pass.db)
    await markNamed(pass.db)
    await forgetLaterEnds(pass.db, latestSeq)
    return null
  })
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

/** Live estimates with nothing on its way or refused: an equal revision needs no further look at them. */
async function settledRevisions({ db, moduleKey }: Pass): Promise<Map<string, number>> {
  const rows = await selectRows<{ id: string; server_revision: number }>(
    db,
    `SELECT id, server_revision FROM estimates
     WHERE module_key = ? AND deleted_at IS NULL AND server_revision IS NOT NULL
       AND NOT ${HAS_REFUSED}
       AND id NOT IN (SELECT estimate_id FROM outbox WHERE state = 'sending')
       AND id NOT IN (SELECT estimate_id FROM conflicts WHERE kind = 'deleted_on_server')`,
    [moduleKey],
  )
  return new Map(rows.map(({ id, server_revision }) => [id, server_revision]))
}

/** Whether an estimate is on its way that the service did not have yet. */
async function isFirstSendOut({ db, moduleKey }: Pass, { known, list }: Asked): Promise<boolean> {
  const sending = await selectRows<Pick<OutboxRow, 'estimate_id'>>(
    db,
    `SELECT estimate_id FROM outbox
     WHERE module_key = ? AND state = 'sending' AND op IN ('estimate.upsert', 'estimate.delete')`,
    [moduleKey],
  )
  const names = new Set([...list.estimates.keys(), ...known.map(({ id }) => id)])
  return sending.some(({ estimate_id }) => !names.has(estimate_id))
}
