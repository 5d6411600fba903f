/*
 * Drives the scheduler with a fake engine, feed, session and clock, and reads its decisions from
 * the timers it sets. A test changes `state`, awaits `check` or fires a save or an event, then
 * compares `delays()`, the calls of `run` or the result. Timers are recorded and do not fire by
 * themselves, so one `check` shows one decision. The last tests call `mergePassResults` directly,
 * without a scheduler.
 */
import { expect, test, vi } from 'vitest'
import { SessionError } from '../network-session/types.ts'
import type { AfterSaveEvent } from '../phone-store/types.ts'
import { createSyncScheduler, mergePassResults, type SyncSchedulerOptions } from './scheduler.ts'
import type { SyncPassResult } from './types.ts'

const OK: SyncPassResult = { kind: 'ok', message: '' }

/** The scheduler between an engine, a feed and a clock that the test plays. */
function scheduler() {
  const state = {
    now: 1_000_000,
    dueAt: null as number | null,
    isPending: false,
    push: OK,
    ping: null as Error | null,
    isReachable: true,
  }
  const timers = new Map<number, { task: () => void; delayMs: number }>()
  let save: (event: AfterSaveEvent) => void = () => {}
  const sync = {
    lastPass: OK,
    run: vi.fn(async (_force?: boolean) => state.push),
    // The scheduler hands back `lastPass` after reporting, so the fake has to store the result for
    // `check` to return it.
    report(result: SyncPassResult) {
      this.lastPass = result
    },
    nextAttemptAt: async () => state.dueAt,
    hasPending: async () => state.isPending,
  }
  const inbound = { run: vi.fn(async () => OK) }
  const target = new EventTarget()
  const options: SyncSchedulerOptions = {
    sync,
    inbound,
    session: {
      async request() {
        if (state.ping) throw state.ping
        return {}
      },
      // A getter, so that a change of `state.isReachable` counts at the next save.
      get status() {
        return { reachable: state.isReachable } as never
      },
    },
    onAfterSave(listener) {
      save = listener
      return () => {}
    },
    target,
    online: () => true,
    // The clock stands still unless a test moves it, which makes the expected delays exact.
    now: () => state.now,
    setTimer(task, delayMs) {
      const id = Math.max(0, ...timers.keys()) + 1
      timers.set(id, { task, delayMs })
      return id
    },
    clearTimer: (id) => void timers.delete(Number(id)),
  }
  const delays = () => [...timers.values()].map(({ delayMs }) => delayMs)
  return {
    state,
    timers,
    delays,
    sync,
    inbound,
    target,
    // Looks up `save` when called: the listener is put there by `createSyncScheduler`, which runs
    // after this property is made.
    save: () => save({}),
    ...createSyncScheduler(options),
  }
}

/**
 * A due time is kept between 5 s and 300 s: 2 s is raised, 20 minutes are cut. Without a due time,
 * pending rows get the first wait of 15 s.
 */
const waits: [what: string, dueInMs: number | null, isPending: boolean, delays: number[]][] = [
  ['nothing waits', null, false, []],
  ['a row is due in 2 s', 2000, true, [5000]],
  ['a row is due in a minute', 60_000, true, [60_000]],
  ['a row is due in 20 minutes', 1_200_000, true, [300_000]],
  ['rows wait without a time', null, true, [15_000]],
]
for (const [what, dueInMs, isPending, expected] of waits)
  test(`after a pass when ${what}: ${expected.join() || 'no timer'}`, async () => {
    const { state, check, delays } = scheduler()
    // `&&` lets null through, so "no due time" does not turn into the present moment.
    Object.assign(state, { dueAt: dueInMs && state.now + dueInMs, isPending })
    await check()
    expect(delays()).toEqual(expected)
  })

test('a service that is down is asked ever less often, whatever is overdue', async () => {
  const { state, check, delays, sync } = scheduler()
  Object.assign(state, { ping: new SessionError('Нет ответа.'), isPending: true, dueAt: 0 })
  const seen = []
  for (let attempt = 0; attempt < 6; attempt += 1) {
    await check()
    seen.push(...delays())
  }
  // The wait is 15 s doubled per failure: 30 s after the first, 240 s after the fourth, and the
  // fifth's 480 s is cut to 300 s. The due time 0 is long past, yet the later of the two times
  // wins.
  expect(seen).toEqual([30_000, 60_000, 120_000, 240_000, 300_000, 300_000])
  expect(sync.run).not.toHaveBeenCalled()
  state.ping = null
  state.dueAt = null
  await check()
  // A pass that succeeds sets the failures back to 0, so the pending row waits 15 s again.
  expect(delays()).toEqual([15_000])
})

test('a phone that did not get what is new asks again by itself, ever less often', async () => {
  const { state, check, delays, inbound } = scheduler()
  const seen = []
  for (const kind of ['unreachable', 'waiting'] as const) {
    inbound.run.mockResolvedValue({ kind, message: '' })
    await check()
    seen.push(...delays())
  }
  state.ping = new SessionError('Нет ответа.')
  await check()
  seen.push(...delays())
  // An unreachable feed, a waiting one and a failed ping all raise the same count, so the doubling
  // runs on across them.
  expect(seen).toEqual([30_000, 60_000, 120_000])
  state.ping = null
  inbound.run.mockResolvedValue(OK)
  await check()
  expect(delays()).toEqual([])
})

test('only an edit makes a phone ask on for work that waits for an update of the service, ever less often', async () => {
  const { state, check, delays, inbound } = scheduler()
  const isForUpdate = true
  inbound.run.mockResolvedValue({ kind: 'waiting', message: '', isForUpdate } as SyncPassResult)
  const seen = []
  for (const isPending of [true, true, false]) {
    state.isPending = isPending
    await check()
    seen.push(delays())
  }
  // Waiting for an update counts as a failure but not as unfinished work. The last check therefore
  // sets no timer once nothing is pending, although the count has reached 3.
  expect(seen).toEqual([[30_000], [60_000], []])
})

test('a comparison that waits for a delivery does not delay it', async () => {
  const { state, check, delays, inbound } = scheduler()
  inbound.run.mockResolvedValue({ kind: 'waiting', message: '' })
  state.dueAt = state.now + 6000
  await check()
  // One failure alone would mean 30 s, but a known due time takes precedence while the service
  // answers.
  expect(delays()).toEqual([6000])
})

test('without a login nothing is sent, and no timer asks again', async () => {
  const { state, check, delays } = scheduler()
  state.ping = new SessionError('Нужен вход.', { code: 'login_required' })
  state.isPending = true
  expect((await check()).kind).toBe('auth')
  // The pass returns before it schedules anything, even with a row pending.
  expect(delays()).toEqual([])
})

test('a save made while the phone finds that nothing waits is not forgotten', async () => {
  const { state, check, delays, sync, save } = scheduler()
  Object.assign(state, { isPending: true, isReachable: false })
  await check()
  sync.hasPending = async () => {
    // Replaced before `save()`, so the schedule that the save starts finds work, while the older
    // one still gets false and must not overrule it.
    sync.hasPending = async () => true
    save()
    return false
  }
  await check()
  // The check does not await the schedule started by the save, hence the poll.
  await expect.poll(delays).toEqual([15_000])
})

test('several saves in a row lead to one sending, soon after the last', async () => {
  const { save, timers, sync, inbound } = scheduler()
  for (let count = 0; count < 10; count += 1) save()
  // Each save clears the timer of the one before, leaving a single one.
  expect([...timers.values()].map(({ delayMs }) => delayMs)).toEqual([1500])
  for (const { task } of timers.values()) task()
  await expect.poll(() => sync.run).toHaveBeenCalledTimes(1)
  // The save timer runs the engine alone; receiving belongs to a full check.
  expect(inbound.run).not.toHaveBeenCalled()
})

test('all who ask during a pass share one more, forced when one of them forces it', async () => {
  const { check, sync, target, detach } = scheduler()
  const first = check()
  target.dispatchEvent(new Event('online'))
  // The running pass is not interrupted: the event and this call share the second pass, and the
  // one promise covers both.
  expect(check(true)).toBe(first)
  await first
  expect(sync.run.mock.calls).toEqual([[false], [true]])
  detach()
  target.dispatchEvent(new Event('online'))
  expect(sync.run).toHaveBeenCalledTimes(2)
})

const counts = { applied: 2, conflict: 0, own: 0, photos: 0 }
const UNREACHABLE: SyncPassResult = { kind: 'unreachable', message: 'Сервер недоступен.' }
/**
 * Push, pull, expected kind, expected message. A failed pull turns a successful push into
 * `partial`, while a failed push keeps its own kind whatever was received.
 */
const merges: [SyncPassResult, SyncPassResult | undefined, SyncPassResult['kind'], string][] = [
  [UNREACHABLE, undefined, 'unreachable', 'Сервер недоступен.'],
  [OK, OK, 'ok', ''],
  [OK, { ...OK, counts }, 'ok', 'Готово: получено с сервера: 2.'],
  [
    OK,
    { ...OK, counts: { ...counts, conflict: 1 } },
    'ok',
    'Готово: получено с сервера: 2, новых конфликтов: 1.',
  ],
  [
    OK,
    UNREACHABLE,
    'partial',
    'Отправка выполнена. Получить изменения с сервера не удалось: Сервер недоступен.',
  ],
  [
    UNREACHABLE,
    { ...OK, counts },
    'unreachable',
    'Сервер недоступен. С сервера: получено с сервера: 2.',
  ],
]
for (const [push, pull, kind, message] of merges)
  test(`${push.kind} and ${pull?.kind ?? 'nothing'} received: ${kind} «${message}»`, () => {
    expect(mergePassResults(push, pull)).toMatchObject({ kind, message })
  })
