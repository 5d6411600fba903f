/*
 * Checks how sessions begin, are renewed and end, in a browser and on a phone, and how invitations
 * open accounts or give them back. Each test builds its own service with a clock that is moved by
 * hand, so a token or an invitation runs out without waiting. Within a test the order of requests
 * matters: a successful step replaces or closes something, and the lines after it show that the
 * older token, code or session no longer works.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createService } from '../index.ts'
import { type Caller, caller, MODULE, signIn, signInPhone } from '../test-client.ts'

const START = Date.parse('2026-03-01T10:00:00.000Z')

/**
 * The clock is an object because the service and the test have to share it: adding to clock.ms
 * moves the time for the next request, which a returned number could not do.
 */
async function serviceWithClock() {
  const clock = { ms: START }
  const service = await createService({ now: () => new Date(clock.ms), keep: () => {} })
  return { service, clock }
}

/**
 * Gives the whole answer, not a yes or no: signed out it is just loggedIn false, signed in it also
 * holds the module and the user.
 */
const isSignedIn = async (call: Caller) => (await call('GET', '/api/module-session')).body

test('signing in on the web', async () => {
  const { service } = await serviceWithClock()
  // A login may have capitals and spaces around it, and an empty or missing one goes with the
  // company's common password. The 403 for petr comes only with his right password; a guess gets
  // the same 401 as anywhere else. The last row replaces the module key, since the body is spread
  // after it.
  const attempts: [body: object, status: number, user?: object][] = [
    [{ login: 'Owner ', password: 'demo-owner' }, 200, { login: 'owner', role: 'owner' }],
    [{ login: '', password: 'demo-company' }, 200],
    [{ password: 'demo-company' }, 200],
    [{ login: 'owner', password: 'demo-company' }, 401],
    [{ login: '', password: '' }, 401],
    [{ login: 'petr', password: 'demo-petr' }, 403],
    [{ login: 'petr', password: 'guess' }, 401],
    [{ moduleKey: 'no-such', password: 'demo-company' }, 404],
  ]
  for (const [body, status, user] of attempts) {
    const answer = await caller(service)('POST', '/api/module-login', {
      moduleKey: MODULE,
      ...body,
    })
    // The body is compared with itself so that a failing row shows which attempt it was.
    expect([body, answer.status]).toEqual([body, status])
    if (user) expect(answer.body.user).toMatchObject(user)
    else expect(answer.body.user).toBeUndefined()
  }
  const anna = await signIn(service, 'anna')
  expect(await isSignedIn(anna)).toMatchObject({ loggedIn: true, moduleKey: MODULE })
  await anna('POST', '/api/module-logout')
  expect(await isSignedIn(anna)).toEqual({ loggedIn: false })
})

test('a browser keeps no page and no picture for whoever signs in next', async () => {
  const { service } = await serviceWithClock()
  const owner = await signIn(service, 'owner')
  const kept = async (path: string) => {
    const { status, headers } = await owner('GET', path)
    expect([path, status]).toEqual([path, 200])
    return [headers.get('cache-control'), headers.get('vary')]
  }
  const page = `/estimate-print.html?module=${MODULE}&estimate=estimate-demo-flat`
  expect(await kept(page)).toEqual(['no-store', 'Origin'])
  const room = '/api/admin/estimates/estimate-demo-flat/rooms/living-room'
  // The picture may be kept for a day, 86 400 seconds, but only by the browser itself. Vary names
  // the headers that carry the sign-in, so a copy stored for one person does not answer the
  // request of another.
  expect(await kept(`${room}/photos/photo-living-room/full`)).toEqual([
    'private, max-age=86400',
    'Cookie, Authorization, x-admin-token, Origin',
  ])
})

test('an employee whose access was closed is out at the next request', async () => {
  const { service } = await serviceWithClock()
  // Both of anna's sessions, browser and phone, are opened before the access is closed; the test
  // is about sessions already running.
  const [owner, anna] = [await signIn(service, 'owner'), await signIn(service, 'anna')]
  const phone = await signInPhone(service, 'anna')
  const { users } = (await owner('GET', '/api/company/team')).body
  const { id } = users.find(({ login }: { login: string }) => login === 'anna')
  expect((await anna('POST', `/api/company/team/${id}/disable`)).status).toBe(403)
  const closed = await owner('POST', `/api/company/team/${id}/disable`)
  // Anna may know the company's common password, and still get in with it.
  expect([closed.status, closed.body]).toEqual([200, { hasSharedPassword: true }])
  expect(await isSignedIn(anna)).toEqual({ loggedIn: false })
  expect((await phone.call('GET', '/api/mobile/ping')).status).toBe(401)
  const { refreshToken } = phone.login
  // The refresh token has to fail as well, or the phone could use it to get a new access token.
  expect((await phone.call('POST', '/api/mobile/refresh', { refreshToken })).status).toBe(401)
})

test('a phone renews its session, again when the answer was lost', async () => {
  const { service, clock } = await serviceWithClock()
  const { call, login } = await signInPhone(service, 'anna')
  expect(login).toMatchObject({
    refreshRetry: true,
    deviceId: 'phone-1',
    company: { moduleKey: MODULE, companyName: 'Тавелон' },
  })
  expect((await call('GET', '/api/mobile/ping')).body.features).toEqual({
    threeDMeasuredRevision: 1,
  })
  // After 16 minutes the access token has run out, while the refresh token still works below.
  clock.ms += 16 * 60_000
  expect((await call('GET', '/api/mobile/ping')).status).toBe(401)

  // The secret names one attempt to renew: the same token with the same secret is a repeat, with
  // another secret it is a new attempt.
  const renew = (refreshToken: string, secretDigit: string, more: object = {}) =>
    caller(service)('POST', '/api/mobile/refresh/retry-v1', {
      refreshToken,
      operationSecret: secretDigit.repeat(64),
      userId: login.user.id,
      moduleKey: MODULE,
      deviceId: 'phone-1',
      ...more,
    })
  // A token works only for the phone it was given to. This refusal does not use it up, as the next
  // renewal succeeds with the same one.
  expect((await renew(login.refreshToken, 'a', { deviceId: 'phone-2' })).status).toBe(401)
  const first = await renew(login.refreshToken, 'a')
  expect(first.status).toBe(200)
  clock.ms += 60_000
  // The repeat a minute later gives exactly the first answer, so a phone that never received it
  // ends up with the same tokens.
  expect((await renew(login.refreshToken, 'a')).body).toEqual(first.body)
  expect((await renew(login.refreshToken, 'b')).status).toBe(401)
  const { accessToken, refreshToken } = first.body
  const renewed = caller(service, { authorization: `Bearer ${accessToken}` })
  expect((await renewed('GET', '/api/mobile/ping')).status).toBe(200)

  const next = await renewed('POST', '/api/mobile/refresh', { refreshToken })
  expect(next.status).toBe(200)
  // The plain refresh knows no repeat: its token works once.
  expect((await renewed('POST', '/api/mobile/refresh', { refreshToken })).status).toBe(401)
  await renewed('POST', '/api/mobile/logout', { refreshToken: next.body.refreshToken })
  // This caller still carries the access token of the first renewal, though the logout named only
  // the newest refresh token.
  expect((await renewed('GET', '/api/mobile/ping')).status).toBe(401)
})

test('a newer invitation gives a closed access back to whoever has its password', async () => {
  const { service, clock } = await serviceWithClock()
  // The former session belongs to the time before the closing and has to stay closed even after
  // the access is given back.
  const [owner, former] = [await signIn(service, 'owner'), await signIn(service, 'anna')]
  const anna = service.state.accounts.find(({ login }) => login === 'anna')
  // The second added here puts each invitation at a time of its own, which matters because it is
  // compared with the time of the closing.
  const invite = async () => {
    clock.ms += 1000
    const { path } = (await owner('POST', '/api/company/invitations')).body
    return new URL(path, 'http://localhost').searchParams.get('invite')
  }
  let code = await invite()
  const accept = async (password: string) => {
    const body = { code, login: 'Anna ', displayName: 'Анна Новикова', password }
    const answer = caller(service)('POST', '/api/company/invitations/accept', body)
    let isAnswered = false
    void answer.finally(() => {
      isAnswered = true
    })
    // Somebody else's change fails meanwhile, and the state is put back as it was stored.
    while (!isAnswered) {
      // Each round makes one change fail while the request is being handled; allSettled takes the
      // error, so only its effect on the state is left.
      await Promise.allSettled([service.change(() => Promise.reject(new Error('full disk')))])
      // Lets waiting input and timers run. A loop of settled promises alone could keep the request
      // from ever going on.
      await setImmediate()
    }
    const {
      status,
      body: { error },
    } = await answer
    return status === 200 ? status : error
  }
  expect(await accept('demo-anna')).toMatch('уже занят') // still open
  clock.ms += 1000
  // The first code dates from second 1 and the closing from second 2, so that code is too old even
  // with the right password. The next one, from second 3, is accepted.
  await owner('POST', `/api/company/team/${anna?.id}/disable`)
  expect(await accept('another-password')).toMatch('введите прежний пароль')
  expect(await accept('demo-anna')).toMatch('попросите у владельца новое')
  code = await invite()
  expect(await accept('demo-anna')).toBe(200)
  expect(await isSignedIn(former)).toEqual({ loggedIn: false })
  const { user } = await isSignedIn(await signIn(service, 'anna'))
  // The same id shows that the old account came back, with its new name, and that no second one
  // was made.
  expect(user).toMatchObject({ id: anna?.id, displayName: 'Анна Новикова' })
})

test('an invitation opens one account within a week', async () => {
  const { service, clock } = await serviceWithClock()
  const owner = await signIn(service, 'owner')
  const invite = async () => {
    const { path } = (await owner('POST', '/api/company/invitations')).body
    expect(path).toMatch(/^\/estimate\.html\?module=demo-taliven-nord&invite=/)
    return new URL(path, 'http://localhost').searchParams.get('invite')
  }
  const accept = async (code: string | null, login: string) => {
    // The password follows from the login, as with the demo accounts, so that signIn can later get
    // in as vera by name alone.
    const body = { code, login, displayName: 'Вера', password: `demo-${login}` }
    return (await caller(service)('POST', '/api/company/invitations/accept', body)).status
  }
  const [code, forgotten] = [await invite(), await invite()]
  expect(await accept('guess', 'vera')).toBe(404)
  // A login that is taken, whatever its capitals, does not use up the code: the next line still
  // opens an account with it.
  expect(await accept(code, 'Anna')).toBe(409)
  expect(await accept(code, 'vera')).toBe(200)
  expect(await accept(code, 'vera-2')).toBe(410)
  expect((await isSignedIn(await signIn(service, 'vera'))).user.role).toBe('estimator')
  // Eight days pass for the code that nobody used, so its 410 comes from age, while the one above
  // came from use.
  clock.ms += 8 * 24 * 60 * 60_000
  expect(await accept(forgotten, 'late')).toBe(410)
})
