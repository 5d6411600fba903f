/*
 * Pins down which answer wins when several facts about saving or AI access hold at once. The sync
 * cases add facts to a stored, reachable estimate and compare the resulting state and icon. The AI
 * checks add sign-in, connection and permission step by step, so that each refusal code shows in
 * its turn.
 */
import { expect, test } from 'vitest'
import { aiAvailability, type SyncFacts, syncIndicatorState } from './company-status.ts'

const stored = { state: 'synced', reachable: true }
const photos = { photos: 3, uploaded: 3, failed: 0 }

/**
 * Errors outrank a running save, and that outranks waiting: busy with unsaved input gives
 * `progress`, busy with a conflict gives `error`. With 2 of 3 photos uploaded the state is
 * `pending`, until one failure makes it `error`.
 */
const cases: [what: string, facts: SyncFacts, state: string][] = [
  ['nothing known', {}, 'pending'],
  ['stored and online', stored, 'ok'],
  ['stored, but the network is gone', { state: 'synced' }, 'pending'],
  ['typed on', { ...stored, hasUnsaved: true }, 'pending'],
  ['never sent', { state: 'local', reachable: true }, 'pending'],
  ['a save runs over unsaved input', { ...stored, busy: true, hasUnsaved: true }, 'progress'],
  ['a conflict during a save', { ...stored, busy: true, conflict: true }, 'error'],
  ['a failure on the status line', { ...stored, failed: true }, 'error'],
  ['refused by the service', { state: 'error', reachable: true }, 'error'],
  ['all photos sent', { ...stored, attachments: photos }, 'ok'],
  ['a photo still waits', { ...stored, attachments: { ...photos, uploaded: 2 } }, 'pending'],
  ['a photo failed', { ...stored, attachments: { ...photos, uploaded: 2, failed: 1 } }, 'error'],
]
for (const [what, facts, state] of cases)
  test(`sync indicator: ${what}`, () =>
    expect(syncIndicatorState(facts)).toMatchObject({ state, icon: `sync-${state}` }))

test('AI asks for a sign-in before it asks for a connection', () => {
  expect(aiAvailability()).toMatchObject({ available: false, code: 'login' })
  expect(aiAvailability({ authenticated: true })).toMatchObject({
    available: false,
    code: 'offline',
  })
  expect(aiAvailability({ authenticated: true, reachable: true }).available).toBe(true)
  // Without a sign-in the refusal by the company stays hidden behind `login`; only a signed-in
  // user gets `closed`.
  const closed = { reachable: true, authorized: false }
  expect(aiAvailability(closed).code).toBe('login')
  expect(aiAvailability({ ...closed, authenticated: true })).toMatchObject({
    available: false,
    code: 'closed',
  })
})
