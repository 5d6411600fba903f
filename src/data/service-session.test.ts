/*
 * Signs in and out against a stubbed fetch and a localStorage kept in memory, which carries a
 * waiting sign-out from one call to the next. Both tables start with endSession and then look at
 * what the following call makes of a sign-out that the service has or has not heard.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { memoryStorage } from '../../tests/memory-storage.ts'
import { beginSession, endSession, finishSignOut } from './service-session.ts'

afterEach(() => vi.unstubAllGlobals())

const MODULE = 'company'
const ANNA = { loggedIn: true, moduleKey: MODULE, user: { login: 'anna' } }

test.each<[whose: string, session: object, isSignOutHeard: boolean, isBegun: boolean]>([
  ['the employee’s own', ANNA, true, true],
  ['nobody’s', { loggedIn: false }, true, false],
  ['that of another company', { ...ANNA, moduleKey: 'other' }, true, false],
  ['that of somebody who has left, as the service does not know yet', ANNA, false, false],
])('after a success that names nobody, the session is %s', async (_, session, isHeard, isBegun) => {
  vi.stubGlobal('localStorage', memoryStorage())
  let isOnline = isHeard
  // Login and logout answer with a bare OK, so beginSession has to ask /module-session who is
  // signed in.
  vi.stubGlobal('fetch', async (path: string) => {
    if (path.endsWith('/module-logout') && !isOnline) throw new TypeError('offline')
    return path.endsWith('/module-session') ? Response.json(session) : new Response('OK')
  })
  expect(await endSession()).toBe(isHeard)
  const signIn = () => beginSession({ moduleKey: MODULE, login: 'anna', password: 'secret' })
  const answer = await signIn()
  expect([answer.ok, answer.data]).toEqual([isBegun, isBegun ? session : {}])
  isOnline = true
  // Back online, the waiting sign-out goes out first, and Anna's session then counts; the sessions
  // of nobody and of the other company are still turned down.
  expect((await signIn()).ok).toBe(session === ANNA)
})

test.each<[what: string, status: number, body: string, isHeard: boolean]>([
  ['the service’s own refusal', 401, '{"error":"Войдите."}', true],
  ['a service that is busy', 429, '{"error":"Повторите позже."}', false],
  ['a gateway’s refusal', 403, '<h1>Forbidden</h1>', false],
])('a sign-out that meets %s waits until it is heard', async (_, status, body, isHeard) => {
  vi.stubGlobal('localStorage', memoryStorage())
  const answers = [new Response(body, { status }), new Response('OK')]
  vi.stubGlobal('fetch', async () => answers.shift())
  expect(await endSession()).toBe(isHeard)
  expect(await finishSignOut()).toBe(true)
  // The 401 counts as heard, so the OK stays unused; after the 429 or the 403 page finishSignOut
  // sends again and takes it.
  expect(answers.length).toBe(isHeard ? 1 : 0)
})
