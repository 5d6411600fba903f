// Delivers the outbox to the service, row by row and estimate by estimate. One estimate's trouble
// never keeps the others on the phone.

import { localId } from '../../ids.ts'
import type { SyncSession } from '../../network-session/types.ts'
import type { StoreChain } from '../../phone-store/chain.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type {
  DatabaseAdapter,
  OutboxRow,
  SyncPassResult,
  SyncStatus,
  SyncSummary,
} from '../../phone-store/types.ts'
import { type Clock, messageOf } from '../../phone-store/values.ts'
import { readStatus, readSummary } from '../status.ts'
import { classifyTransportFailure, PASS } from './messages.ts'
import { type Answer, outcomeOf } from './outcomes.ts'
import { type ReadAttachment, sendRow } from './requests.ts'
import {
  blockOnConflict,
  claimOp,
  completeOp,
  DELIVERABLE,
  failOp,
  nextOpFor,
  queueUnderNewKey,
  type RowWork,
  scheduleRetry,
} from './rows.ts'

const MAX_BACKOFF_MS = 300_000

export interface SyncEngineOptions {
  db: DatabaseAdapter
  transaction: StoreChain['transaction']
  session: SyncSession
  readAttachment?: ReadAttachment
  newOpId?: () => string
  online?: () => boolean
  now?: Clock
  maxBackoffMs?: number
}

export interface SyncEngine {
  run(force?: boolean): Promise<SyncPassResult>
  readonly lastPass: SyncPassResult
  readonly busy: boolean
  /** Whose row is being delivered right now. */
  readonly activeEstimateId: string | null
  subscribe(listener: () => void): () => void
  notify(): void
  report(result: SyncPassResult): void
  hasPending(): Promise<boolean>
  /** Milliseconds. */
  nextAttemptAt(): Promise<number | null>
  summary(): Promise<SyncSummary>
  statusFor(estimateId: string): Promise<SyncStatus | null>
}

type EstimateEnd = 'done' | 'blocked' | 'waiting' | SyncPassResult

export function createSyncEngine(options: SyncEngineOptions): SyncEngine {
  const { db, transaction, session, readAttachment, now = Date.now } = options
  const { online = () => globalThis.navigator?.onLine !== false } = options
  const { newOpId = () => localId('op'), maxBackoffMs = MAX_BACKOFF_MS } = options
  const work: RowWork = { db, transaction, now, newOpId, maxBackoffMs }
  const listeners = new Set<() => void>()

  let running: Promise<SyncPassResult> | null = null
  let rerun: 'none' | 'plain' | 'forced' = 'none'
  let lastPass: SyncPassResult = { kind: 'idle', message: '' }
  let activeEstimateId: string | null = null

  function notify() {
    for (const listener of [...listeners]) {
      try {
        listener()
      } catch (error) {
        console.error('[sync]', error)
      }
    }
  }

  function report(result: SyncPassResult) {
    lastPass = result
    notify()
  }

  function run(force = false): Promise<SyncPassResult> {
    if (running !== null) {
      if (rerun !== 'forced') rerun = force ? 'forced' : 'plain'
      return running
    }
    running = runPasses(force)
    return running
  }

  async function runPasses(force: boolean): Promise<SyncPassResult> {
    let result: SyncPassResult
    try {
      do {
        const isForced = force || rerun === 'forced'
        rerun = 'none'
        result = await pushPass(isForced)
      } while (isRequested())
    } catch (error) {
      result = interrupted(error)
    }
    running = null
    report(result)
    return result
  }

  const isRequested = () => rerun !== 'none'

  async function pushPass(force: boolean): Promise<SyncPassResult> {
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
      const end = await pushEstimate(id, force).catch(interrupted)
      if (end === 'waiting' && result.kind === 'ok') result = PASS.waiting
      if (typeof end === 'string') continue
      if (end.kind !== 'unreachable' && end.kind !== 'error') return end
      result = end
      if (end.kind === 'unreachable' && !(await answersPing())) return end
    }
    return result
  }

  async function answersPing(): Promise<boolean> {
    return session.request('/api/mobile/ping').then(
      () => true,
      () => false,
    )
  }

  async function pushEstimate(estimateId: string, force: boolean): Promise<EstimateEnd> {
    const failed = new Set<number>()
    const isDue = ({ seq, next_attempt_at }: OutboxRow) =>
      !failed.has(seq) && (force || !next_attempt_at || Date.parse(next_attempt_at) <= now())
    let stop: SyncPassResult | null = null
    for (;;) {
      const next = await nextOpFor(work, estimateId, isDue)
      if (!next) return stop ?? 'done'
      if (next.state === 'queued' && (await isInConflict(estimateId))) return stop ?? 'blocked'
      if (!isDue(next)) return stop ?? 'waiting'
      if (!online()) return PASS.offline
      const row = next.state === 'queued' ? await claimOp(work, next) : next
      if (!row) continue
      const end = await deliver(row)
      if (end === 'blocked') return end
      if (end === 'next') continue
      // Only a photo may leave something behind it that can go all the same.
      if (end.kind !== 'unreachable' || !row.op.startsWith('photo.')) return end
      stop = end
      failed.add(row.seq)
    }
  }

  async function isInConflict(estimateId: string): Promise<boolean> {
    const sql = 'SELECT 1 AS found FROM conflicts WHERE estimate_id = ?'
    return (await selectRow(db, sql, [estimateId])) !== null
  }

  async function deliver(row: OutboxRow): Promise<'next' | 'blocked' | SyncPassResult> {
    activeEstimateId = row.estimate_id
    notify()
    try {
      let answer: Answer
      try {
        answer = await sendRow(row, session, readAttachment)
      } catch (error) {
        const stop = classifyTransportFailure(error, online)
        const { status } = error as { status?: unknown }
        const failure = { status: Number(status ?? 0), message: stop.message }
        await scheduleRetry(work, row, failure)
        return stop
      }
      return await handleAnswer(row, answer)
    } finally {
      activeEstimateId = null
      notify()
    }
  }

  async function handleAnswer(
    row: OutboxRow,
    answer: Answer,
  ): Promise<'next' | 'blocked' | SyncPassResult> {
    const outcome = outcomeOf(row.op, answer)
    if (outcome.action === 'complete') await completeOp(work, row, answer)
    else if (outcome.action === 'fail') await failOp(work, row, outcome)
    else if (outcome.action === 'conflict') {
      const server = outcome.kind === 'deleted_on_server' ? null : await serverVersion(row)
      const end = await blockOnConflict(work, row, { ...outcome, server })
      return end === 'blocked' ? end : 'next'
    } else {
      const settle = outcome.action === 'retry' ? scheduleRetry : queueUnderNewKey
      await settle(work, row, outcome)
      return outcome.stop
    }
    return 'next'
  }

  /** None when it cannot be had now: the changes feed fetches it later. */
  async function serverVersion({ estimate_id }: OutboxRow): Promise<object | null> {
    const path = `/api/admin/estimates/${encodeURIComponent(estimate_id)}`
    const { status, data } = await session.send(path).catch(() => ({ status: 0, data: {} }))
    const { estimate } = data as { estimate?: unknown }
    return status === 200 && typeof estimate === 'object' ? estimate : null
  }

  return {
    run,
    get lastPass() {
      return lastPass
    },
    get busy() {
      return running !== null
    },
    get activeEstimateId() {
      return activeEstimateId
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    notify,
    report,
    async hasPending() {
      return (
        (await selectRow(db, `SELECT 1 AS found FROM outbox WHERE ${DELIVERABLE} LIMIT 1`)) !== null
      )
    },
    async nextAttemptAt() {
      const row = await selectRow<{ time: string | null }>(
        db,
        `SELECT min(next_attempt_at) AS time FROM outbox WHERE ${DELIVERABLE}`,
      )
      return row?.time ? Date.parse(row.time) : null
    },
    summary: () => readSummary(db, lastPass),
    statusFor: (estimateId) => readStatus(db, estimateId),
  }
}

function interrupted(error: unknown): SyncPassResult {
  console.error('[sync]', error)
  const message = `Отправка прервана: ${messageOf(error)}. Данные на телефоне сохранены.`
  return { kind: 'error', message }
}
