// Delivers the outbox to the service: one pass at a time, whoever asks, and a report of each to all
// who listen.

import { opId } from '../../ids.ts'
import type { SyncSession } from '../../network-session/types.ts'
import type { StoreChain } from '../../phone-store/chain.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import type { Clock } from '../../phone-store/values.ts'
import { createPasses } from '../passes.ts'
import { readStatus, readSummary } from '../status.ts'
import type { SyncPassResult, SyncStatus, SyncSummary } from '../types.ts'
import { DELIVERABLE } from './claims.ts'
import { interrupted, type PushWork, pushPass } from './pass.ts'
import type { ReadAttachment } from './requests.ts'

export { transferTimeoutMs as photoUploadTimeoutMs } from '../../transfer-time.ts'
export { classifyTransportFailure, PASS } from './messages.ts'
export { MAX_PHOTO_UPLOAD_BYTES } from './requests.ts'

/**
 * Five minutes. It applies when the caller gives no maxBackoffMs, and reaches the pass through the
 * work object.
 */
const MAX_BACKOFF_MS = 300_000

interface SyncEngineOptions {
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

export function createSyncEngine(options: SyncEngineOptions): SyncEngine {
  const { db, transaction, session, readAttachment, now = Date.now } = options
  // Only an explicit false counts as offline. Where the runtime has no navigator, the comparison
  // is undefined !== false, so deliveries are tried.
  const { online = () => globalThis.navigator?.onLine !== false } = options
  const { newOpId = opId, maxBackoffMs = MAX_BACKOFF_MS } = options
  const listeners = new Set<() => void>()

  let lastPass: SyncPassResult = { kind: 'idle', message: '' }
  let activeEstimateId: string | null = null

  const work: PushWork = {
    db,
    transaction,
    session,
    readAttachment,
    now,
    online,
    newOpId,
    maxBackoffMs,
    showActive(estimateId) {
      activeEstimateId = estimateId
      notify()
    },
  }

  function notify() {
    // Goes through a copy, because a listener may subscribe or unsubscribe while it is called, and
    // a Set would visit an entry added meanwhile. A listener that throws is logged, and the others
    // still hear.
    for (const listener of [...listeners]) {
      try {
        listener()
      } catch (error) {
        console.error('[sync]', error)
      }
    }
  }

  function report(result: SyncPassResult) {
    // Stored before anybody is told, so that a listener which reads lastPass finds the new result.
    lastPass = result
    notify()
  }

  const passes = createPasses((force) => pushPass(work, force).catch(interrupted), report)

  return {
    run: passes.run,
    // These are getters because the values change after the engine is made. Plain properties would
    // keep what they were at the start.
    get lastPass() {
      return lastPass
    },
    get busy() {
      return passes.isRunning
    },
    get activeEstimateId() {
      return activeEstimateId
    },
    subscribe(listener) {
      // The Set holds a function once: if it subscribes twice, the first unsubscribing ends both.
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
      // Without matching rows, min still gives one row, with null in it. Null also comes when no
      // deliverable row has a time set, so it does not mean that the outbox is empty; hasPending
      // answers that. The times are compared as text, so they have to be stored in one format that
      // sorts by time.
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
