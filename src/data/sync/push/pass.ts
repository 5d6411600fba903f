// One pass over the outbox, estimate by estimate and row by row. One estimate's trouble never keeps
// the others on the phone.

import { messageOf } from '../../failure-message.ts'
import type { SyncSession } from '../../network-session/types.ts'
import { selectRows } from '../../phone-store/rows.ts'
import type { OutboxRow } from '../../phone-store/types.ts'
import { receivedEstimate } from '../../received-estimate.ts'
import { estimatePath } from '../feed/pass.ts'
import { hasConflict } from '../outbox/index.ts'
import type { ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import {
  claimOp,
  completeOp,
  failOp,
  nextOpFor,
  queueUnderNewKey,
  type RowWork,
  scheduleRetry,
  sendAnew,
} from './claims.ts'
import { blockOnConflict } from './disagreement.ts'
import { giveWay, holdBack, isReachedAnew, lookBefore } from './look-before.ts'
import { classifyTransportFailure, PASS } from './messages.ts'
import { type Answer, outcomeOf } from './outcomes.ts'
import { type ReadAttachment, sendRow } from './requests.ts'

export interface PushWork extends RowWork {
  session: SyncSession
  readAttachment: ReadAttachment | undefined
  online: () => boolean
  /** Told whose row is being delivered, and null when it is settled. */
  showActive(estimateId: string | null): void
}

type EstimateEnd = 'done' | 'blocked' | 'waiting' | SyncPassResult
/** Later: the row was sent back to wait, and not even a forced pass tries it a second time. */
type RowEnd = 'next' | 'later' | 'blocked' | SyncPassResult

export async function pushPass(work: PushWork, force: boolean): Promise<SyncPassResult> {
  const { db, session, online } = work
  const estimates = await selectRows<{ id: string }>(
    db,
    `SELECT estimate_id AS id FROM outbox WHERE state IN ('queued', 'sending')
     GROUP BY estimate_id ORDER BY min(seq)`,
  )
  if (estimates.length === 0) return PASS.ok
  if (!online()) return PASS.offline
  try {
    await session.ensureAccess()
  } catch (error) {
    return classifyTransportFailure(error, online)
  }
  let result: SyncPassResult = PASS.ok
  for (const { id } of estimates) {
    const end = await pushEstimate(work, id, force).catch(interrupted)
    if (end === 'waiting' && result.kind === 'ok') result = PASS.waiting
    if (typeof end === 'string') continue
    if (end.kind !== 'unreachable' && end.kind !== 'error') return end
    result = end
    if (end.kind === 'unreachable' && !(await answersPing(session))) return end
  }
  return result
}

export function interrupted(error: unknown): SyncPassResult {
  console.error('[sync]', error)
  const message = `Отправка прервана: ${messageOf(error)}. Данные на телефоне сохранены.`
  return { kind: 'error', message }
}

async function answersPing(session: SyncSession): Promise<boolean> {
  return session.request('/api/mobile/ping').then(
    () => true,
    () => false,
  )
}

async function pushEstimate(
  work: PushWork,
  estimateId: string,
  force: boolean,
): Promise<EstimateEnd> {
  const tried = new Set<number>()
  const isDue = (row: OutboxRow) => !tried.has(row.seq) && (force || !isTooEarly(work, row))
  let stop: SyncPassResult | null = null
  for (;;) {
    const next = await nextOpFor(work, estimateId, isDue)
    if (!next) return stop ?? 'done'
    if (next.state === 'queued' && (await hasConflict(work.db, estimateId)))
      return stop ?? 'blocked'
    if (!isDue(next)) return stop ?? 'waiting'
    if (!work.online()) return PASS.offline
    const row = next.state === 'queued' ? await claimOp(work, next) : next
    if (!row) continue
    const end = await deliver(work, row, next.state === 'sending')
    if (end === 'blocked') return end
    if (end === 'next') continue
    tried.add(row.seq)
    if (end === 'later') continue
    // Behind a photo that got no answer others may still go out, behind a save or a deletion nothing can.
    if (end.kind !== 'unreachable' || !row.op.startsWith('photo.')) return end
    stop = end
  }
}

/** A longer wait than any that is ever set was set by a clock that has been set back since. */
function isTooEarly({ now, maxBackoffMs }: PushWork, { next_attempt_at }: OutboxRow): boolean {
  const waitMs = next_attempt_at ? Date.parse(next_attempt_at) - now() : 0
  return waitMs > 0 && waitMs <= maxBackoffMs
}

/** Repeated: it has left the phone before under this key, and its answer was lost. */
async function deliver(work: PushWork, row: OutboxRow, isRepeated: boolean): Promise<RowEnd> {
  work.showActive(row.estimate_id)
  try {
    let answer: Answer
    try {
      const found = await lookBefore(work, row)
      if (found === 'restored') {
        await holdBack(work, row)
        return 'blocked'
      }
      if (found === 'outdated') {
        await giveWay(work, row)
        return 'next'
      }
      answer = found ?? (await sendRow(row, work.session, work.readAttachment))
    } catch (error) {
      const stop = classifyTransportFailure(error, work.online)
      const { status } = error as { status?: unknown }
      const failure = { status: Number(status ?? 0), message: stop.message }
      await scheduleRetry(work, row, failure)
      return stop
    }
    if (isRepeated && isRefusedPhoto(row, answer)) {
      await sendAnew(work, row, answer.status)
      return 'next'
    }
    return await handleAnswer(work, row, answer, isRepeated)
  } finally {
    work.showActive(null)
  }
}

function isRefusedPhoto({ op }: OutboxRow, answer: Answer): boolean {
  return op === 'photo.upload' && answer.status > 0 && outcomeOf(op, answer).action === 'fail'
}

async function handleAnswer(
  work: PushWork,
  row: OutboxRow,
  answer: Answer,
  isRepeated: boolean,
): Promise<RowEnd> {
  const outcome = outcomeOf(row.op, answer)
  if (outcome.action === 'complete') await completeOp(work, row, answer, isRepeated)
  else if (outcome.action === 'fail') await failOp(work, row, outcome)
  else if (outcome.action === 'conflict') {
    const server = outcome.kind === 'deleted_on_server' ? null : await serverVersion(work, row)
    // Taken for the version that the phone knows, this one would let the next save go over it.
    if (server && (await isReachedAnew(work, server))) {
      await holdBack(work, row)
      return 'blocked'
    }
    return blockOnConflict(work, row, { ...outcome, server })
  } else {
    const settle = outcome.action === 'retry' ? scheduleRetry : queueUnderNewKey
    await settle(work, row, outcome)
    return outcome.stop
  }
  return 'next'
}

/** None when it cannot be had now: the changes feed fetches it later. */
async function serverVersion(
  { session }: PushWork,
  { estimate_id }: OutboxRow,
): Promise<ServerEstimate | null> {
  const answer = session.send(estimatePath(estimate_id))
  const { status, data } = await answer.catch(() => ({ status: 0, data: {} }))
  const { estimate } = data as { estimate?: unknown }
  return status === 200 ? receivedEstimate(estimate, { id: estimate_id }) : null
}
