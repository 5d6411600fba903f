// Decides when the phone exchanges its work with the service, so that nobody has to press a button:
// at the start, when the network or the page comes back, soon after a save, and on the next try.

import { createLatest } from '../latest.ts'
import type { EmployeeSession } from '../network-session/types.ts'
import type { LocalRepository } from '../phone-store/types.ts'
import type { InboundSync } from './feed/index.ts'
import { createPasses } from './passes.ts'
import { PASS, type SyncEngine } from './push/index.ts'
import type { SyncPassResult } from './types.ts'

const SAVE_DELAY_MS = 1500
const SHORTEST_WAIT_MS = 5000
const LONGEST_WAIT_MS = 300_000
const FIRST_WAIT_MS = 15_000

const TEXT = {
  done: (received: string) => `Готово: ${received}.`,
  sent: 'Отправка выполнена.',
  notReceived: (reason: string) => ` Получить изменения с сервера не удалось: ${reason}`,
  alsoReceived: (received: string) => ` С сервера: ${received}.`,
  applied: (count: number) => `получено с сервера: ${count}`,
  conflicts: (count: number) => `новых конфликтов: ${count}`,
}

type Timer = ReturnType<typeof setTimeout> | number

export interface SyncSchedulerOptions {
  sync: Pick<SyncEngine, 'run' | 'report' | 'lastPass' | 'nextAttemptAt' | 'hasPending'>
  inbound?: Pick<InboundSync, 'run'>
  session: Pick<EmployeeSession, 'request' | 'status'>
  onAfterSave?: LocalRepository['onAfterSave']
  target?: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>
  doc?: Pick<Document, 'addEventListener' | 'removeEventListener' | 'visibilityState'>
  online?: () => boolean
  setTimer?: (task: () => void, delayMs: number) => Timer
  clearTimer?: (timer: Timer) => void
  saveDelayMs?: number
  now?: () => number
}

export interface SyncScheduler {
  check(force?: boolean): Promise<SyncPassResult>
  detach(): void
}

export function createSyncScheduler(options: SyncSchedulerOptions): SyncScheduler {
  const { sync, inbound, session, saveDelayMs = SAVE_DELAY_MS, now = Date.now } = options
  const { target = globalThis.window, doc = globalThis.document } = options
  const { online = () => globalThis.navigator?.onLine !== false } = options
  const { setTimer = (task, delayMs) => setTimeout(task, delayMs) } = options
  const { clearTimer = (timer) => clearTimeout(timer) } = options

  let retryTimer: Timer | null = null
  let saveTimer: Timer | null = null
  /** Checks in a row that did not come to their end. */
  let failures = 0
  /** The last check got no answer, or an error. */
  let isSilent = false
  /** The last comparison waits for something: it is repeated, though nothing may be left to send. */
  let isUnfinished = false
  let isDetached = false
  const latestSchedule = createLatest()
  const { run: check } = createPasses(runPass)

  function stopRetryTimer() {
    if (retryTimer !== null) clearTimer(retryTimer)
    retryTimer = null
  }

  function stopSaveTimer() {
    if (saveTimer !== null) clearTimer(saveTimer)
    saveTimer = null
  }

  async function scheduleNextCheck() {
    stopRetryTimer()
    const isNewest = latestSchedule()
    const dueAt = await nextCheckAt()
    if (!isNewest()) return // a save came in meanwhile, and asked anew
    if (dueAt === null || isDetached) return
    const delayMs = Math.min(LONGEST_WAIT_MS, Math.max(SHORTEST_WAIT_MS, dueAt - now()))
    retryTimer = setTimer(() => {
      retryTimer = null
      start()
    }, delayMs)
  }

  /** Null: nothing waits on either side, so the phone sleeps until something happens. */
  async function nextCheckAt(): Promise<number | null> {
    const idleAt = now() + Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** Math.min(failures, 5))
    const dueAt = await sync.nextAttemptAt().catch(() => null)
    // An overdue row is no reason to keep knocking at a service that does not answer.
    if (isSilent) return Math.max(dueAt ?? 0, idleAt)
    const isPending = isUnfinished || (await sync.hasPending().catch(() => false))
    return dueAt ?? (isPending ? idleAt : null)
  }

  async function runPass(force: boolean): Promise<SyncPassResult> {
    if (!online()) return report(PASS.offline)
    try {
      await session.request('/api/mobile/ping')
    } catch (error) {
      failures += 1
      isSilent = true
      const { code, status } = error as { code?: unknown; status?: unknown }
      if (code === 'login_required' || status === 401) return report(PASS.signIn)
      report(PASS.unreachable)
      await scheduleNextCheck()
      return sync.lastPass
    }
    const push = await sync.run(force)
    const isPullUseless = ['auth', 'offline', 'forbidden'].includes(push.kind)
    const pull = isPullUseless ? undefined : await inbound?.run(force)
    const isWaiting = pull?.kind === 'waiting'
    isSilent = pull?.kind === 'unreachable'
    isUnfinished = isWaiting && !pull.isForUpdate
    failures = isSilent || isWaiting ? failures + 1 : 0
    const result = mergePassResults(push, pull)
    if (pull) sync.report(result)
    await scheduleNextCheck()
    return result
  }

  function report(result: SyncPassResult): SyncPassResult {
    sync.report(result)
    return sync.lastPass
  }

  /** For callers that wait for nothing; the result reaches everybody through the engine. */
  function start() {
    check().catch((error) => console.error('[sync]', error))
  }

  function startWhenVisible() {
    if (!doc || doc.visibilityState === 'visible') start()
  }

  function afterSave() {
    if (!session.status.reachable) {
      if (retryTimer === null) scheduleNextCheck().catch((error) => console.error('[sync]', error))
      return
    }
    stopSaveTimer()
    saveTimer = setTimer(() => {
      saveTimer = null
      sync
        .run()
        .then(scheduleNextCheck)
        .catch((error) => console.error('[sync]', error))
    }, saveDelayMs)
  }

  const stopListening = options.onAfterSave?.(afterSave)
  target?.addEventListener('online', start)
  doc?.addEventListener('visibilitychange', startWhenVisible)

  return {
    check,
    detach() {
      isDetached = true
      stopListening?.()
      target?.removeEventListener('online', start)
      doc?.removeEventListener('visibilitychange', startWhenVisible)
      stopRetryTimer()
      stopSaveTimer()
    },
  }
}

/** One report for the employee out of sending and receiving. */
export function mergePassResults(push: SyncPassResult, pull?: SyncPassResult): SyncPassResult {
  if (!pull) return push
  const { applied = 0, conflict = 0 } = pull.counts ?? {}
  const received = [
    ...(applied > 0 ? [TEXT.applied(applied)] : []),
    ...(conflict > 0 ? [TEXT.conflicts(conflict)] : []),
  ].join(', ')
  const changed = pull.changed ?? []
  const isSent = push.kind === 'ok'
  if (pull.kind !== 'ok') {
    const message = (isSent ? TEXT.sent : push.message) + TEXT.notReceived(pull.message)
    const { incomplete } = pull
    return isSent
      ? { kind: 'partial', message, changed, ...(incomplete && { incomplete }) }
      : { kind: push.kind, message, changed }
  }
  if (isSent) return { kind: 'ok', message: received ? TEXT.done(received) : '', changed }
  const message = push.message + (received ? TEXT.alsoReceived(received) : '')
  return { ...push, message, changed }
}
