/*
 * Drives a network session against a service running in the same process, with a clock, a vault
 * and a network that the test controls. Requests pass from the session through fetchImpl to a
 * replaceable exchange, which forwards them to the service, loses them or forges the answer. Tests
 * move the clock to let access tokens expire, and read the vault to see what a restarted app would
 * find. Each test makes its own phone, so none depends on what another left behind.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createService, DEMO_MODULE } from '../../../platform/service/index.ts'
import { phoneAiState } from '../data-source/decisions.ts'
import { createNetworkSession, type NetworkSessionOptions, type StoredProfile } from './index.ts'

const API = 'http://service.test'
const ANNA = { moduleKey: DEMO_MODULE, login: 'anna', password: 'demo-anna' }
const ESTIMATES = `/api/admin/estimates?module=${DEMO_MODULE}`

// Without this, the spies on console.warn and setTimeout would carry over into later tests.
afterEach(() => vi.restoreAllMocks())

function memoryVault(profile: StoredProfile | null = null) {
  return {
    profile,
    // Both directions copy, as a store on disk would. If session and vault shared one object, a
    // change made only in memory would look saved. The profile stays a plain property so that
    // tests can inspect or replace it.
    async get() {
      return structuredClone(this.profile)
    },
    async set(next: StoredProfile | null) {
      this.profile = structuredClone(next)
    },
  }
}

/**
 * Stands in for localStorage, which the session falls back to when no store is given; each call
 * starts empty.
 */
function memoryMarks(): NonNullable<NetworkSessionOptions['revocationStore']> {
  const marks = new Map<string, string>()
  return {
    // A Map gives undefined for a missing key where a storage gives null.
    getItem: (key) => marks.get(key) ?? null,
    setItem: (key, value) => void marks.set(key, value),
    removeItem: (key) => void marks.delete(key),
  }
}

/**
 * The answer is a function, so an exchange decides whether the service sees the request at all.
 * Not calling it loses the request on the way out; calling it and then throwing loses only the
 * reply.
 */
type Exchange = (request: { path: string; answer: () => Promise<Response> }) => Promise<Response>

/** A signed-in phone whose clock, network and vault the test holds in its hands. */
async function phone() {
  // Service and session read the same object, so adding to ms ages a token on both sides at once.
  const clock = { ms: Date.parse('2026-05-04T08:00:00Z') }
  const service = await createService({ now: () => new Date(clock.ms) })
  const vault = memoryVault()
  const requests: string[] = []
  // Held in an object because fetchImpl looks the exchange up on each call; a test can swap it
  // after the session exists.
  const network: { exchange: Exchange } = { exchange: ({ answer }) => answer() }
  const options: NetworkSessionOptions = {
    apiBase: API,
    vault,
    now: () => clock.ms,
    online: () => true,
    revocationStore: memoryMarks(),
    fetchImpl: async (input, init) => {
      const path = String(input).slice(API.length)
      // Noted before the exchange runs, so requests that fail are counted too.
      requests.push(path)
      return network.exchange({
        path,
        answer: async () => service.app.request(String(input), init),
      })
    },
  }
  const session = createNetworkSession(options)
  await session.login(ANNA)
  // The sign-in's own requests are dropped, so tests count only what they cause.
  requests.length = 0
  // The prefix matches both ways of renewing, the plain path and the repeatable one below it.
  const renewals = () => requests.filter((path) => path.startsWith('/api/mobile/refresh')).length
  return { service, clock, vault, requests, network, options, session, renewals }
}

/**
 * Fails the way fetch does without a connection: an error that carries no status.
 */
const lost = async () => {
  throw new TypeError('Failed to fetch')
}

test('a sign-in keeps the employee and the company, but no access token and no password', async () => {
  const { session, vault, options } = await phone()
  expect(session.profile).toMatchObject({ moduleKey: DEMO_MODULE, user: { login: 'anna' } })
  expect(session.profile?.scopeKey).toMatch(/^account_[0-9a-f]{64}$/)
  expect(session.status).toMatchObject({ authenticated: true, reachable: true, revoked: false })
  expect(session.features).toEqual({ threeDMeasuredRevision: 1 })
  // Searches the whole profile as text, so a password or token nested at any depth would be found.
  expect(JSON.stringify(vault.profile)).not.toMatch(/demo-anna|accessToken/)

  // Same vault and marks, new memory. The profile comes back, but the access token lived only in
  // memory, so the session isn't authenticated until it renews.
  const restarted = createNetworkSession(options)
  expect(await restarted.restore()).toEqual(session.profile)
  expect(restarted.status.authenticated).toBe(false)
  await expect(restarted.login(ANNA)).rejects.toThrow('Сначала выйдите из текущего аккаунта.')
})

test('the access is renewed 30 seconds before it ends, once for all that need it', async () => {
  const { session, clock, renewals } = await phone()
  // The access lasts 15 minutes, 900 000 ms. At 869 000 ms there are 31 000 left, more than the
  // margin of 30 000, so the token is still used. The 2000 added below leave 29 000, and the next
  // request has to renew first.
  clock.ms += 15 * 60_000 - 31_000
  expect((await session.send(ESTIMATES)).status).toBe(200)
  expect(renewals()).toBe(0)
  clock.ms += 2000
  // Two different entry points start before either has a token; both must join the renewal already
  // under way.
  const answers = await Promise.all([session.send(ESTIMATES), session.request('/api/mobile/ping')])
  expect(answers[0].status).toBe(200)
  expect(renewals()).toBe(1)
})

test('two requests that are refused together cause one renewal, and both are repeated', async () => {
  const { session, service, renewals, requests } = await phone()
  // Withdraws the tokens on the service only. By its own clock the phone still holds a good one,
  // so it learns of the loss from the refusal, not from the expiry.
  for (const open of service.state.phoneSessions) open.accessTokens = []
  const answers = await Promise.all([session.send(ESTIMATES), session.send(ESTIMATES)])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  expect(renewals()).toBe(1)
  // Two refused requests, one shared renewal and two repeats.
  expect(requests).toHaveLength(5)
})

test('a renewal whose answer was lost is repeated, also by the next start of the app', async () => {
  const { session, clock, network, options, vault } = await phone()
  clock.ms += 20 * 60_000
  network.exchange = async ({ path, answer }) => {
    // The service carries out the renewal before the reply is lost, so only the same operation
    // secret can get that result again.
    const response = await answer()
    return path.includes('refresh') ? lost() : response
  }
  await expect(session.send(ESTIMATES)).rejects.toMatchObject({ code: 'unreachable' })
  // The secret is in the vault although no renewal succeeded: it's written before the request
  // leaves. It is 32 random bytes, hence 64 hex digits.
  const secret = vault.profile?.pendingRefresh?.operationSecret
  expect(secret).toMatch(/^[0-9a-f]{64}$/)
  await expect(session.send(ESTIMATES)).rejects.toMatchObject({ code: 'unreachable' })
  expect(vault.profile?.pendingRefresh?.operationSecret).toBe(secret)

  network.exchange = ({ answer }) => answer()
  // The new session knows only what the vault holds, so it must finish the operation its
  // predecessor began.
  const restarted = createNetworkSession(options)
  await restarted.restore()
  expect((await restarted.send(ESTIMATES)).status).toBe(200)
  expect(vault.profile).not.toHaveProperty('pendingRefresh')
})

/**
 * The login is kept where the status shows that the token was not used, even if a proxy gave it.
 * After a 500, a lost reply or an incomplete one the token may be spent, so the login ends.
 */
const plainAnswers: [what: string, answer: () => Promise<Response>, isKept: boolean][] = [
  ['refused for now', async () => Response.json({ error: 'Позже.' }, { status: 429 }), true],
  ['refused as malformed', async () => Response.json({}, { status: 400 }), true],
  ['refused by a proxy', async () => new Response('<html>', { status: 404 }), true],
  ['failing inside', async () => Response.json({}, { status: 500 }), false],
  ['without an answer', lost, false],
  ['without an expiry', async () => Response.json({ refreshToken: 'r', accessToken: 'a' }), false],
]
for (const [what, answer, isKept] of plainAnswers)
  test(`a plain renewal ${what} ${isKept ? 'keeps' : 'ends'} the login`, async () => {
    const { vault, options, network } = await phone()
    // Without refreshRetry the session takes the plain way, even though the device id is still
    // there.
    const { refreshRetry: _, ...profile } = vault.profile as StoredProfile
    vault.profile = profile
    // The first session still has the unedited profile in memory; a new one reads the edited
    // vault.
    const session = createNetworkSession(options)
    await session.restore()
    network.exchange = () => {
      expect(vault.profile).not.toHaveProperty('refreshToken') // spent once it is sent
      return answer()
    }
    await expect(session.refresh()).rejects.toThrow()
    expect(session.status.revoked).toBe(!isKept)
    expect(vault.profile?.refreshToken).toBe(isKept ? profile.refreshToken : undefined)
  })

test('a closed account ends the login once, keeps the data, and opens again after a new sign-in', async () => {
  const { session, service, vault, options } = await phone()
  const told = vi.fn()
  session.subscribe(told)
  const account = service.state.accounts.find(({ login }) => login === 'anna')
  if (!account) throw new Error('No Anna')
  account.disabledAt = '2026-05-04T08:00:00Z'
  // Both requests run into the same failed renewal, so the login ends once and the listener is
  // told once, though both callers get a rejection.
  const refused = await Promise.allSettled([session.send(ESTIMATES), session.send(ESTIMATES)])
  expect(refused.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(told).toHaveBeenCalledTimes(1)
  expect(session.status).toMatchObject({ revoked: true, authenticated: false })
  expect(session.recoveryNotice).toMatch(/^Вход завершён сервером/)
  expect(vault.profile).toMatchObject({ accessRevoked: true, user: { login: 'anna' } })

  account.disabledAt = null
  // An ended login still occupies the phone: even the same employee must sign out before signing
  // in again.
  await expect(session.login(ANNA)).rejects.toThrow('Сначала выйдите')
  const { scopeKey } = session.profile ?? {}
  await session.logout()
  // The key is derived from server, user and module alone, so a new sign-in yields the old key.
  // That is also why the old mark has to be gone: it would name the new login as ended.
  expect((await session.login(ANNA)).scopeKey).toBe(scopeKey)
  expect(options.revocationStore?.getItem(`revoked:${scopeKey}`)).toBeNull()
})

test('a refusal that survives a renewal ends the login', async () => {
  const { session, network } = await phone()
  // Only the estimates are refused while renewals go through, so the second refusal meets a
  // brand-new token.
  network.exchange = ({ path, answer }) =>
    path === ESTIMATES ? Promise.resolve(Response.json({}, { status: 401 })) : answer()
  // The caller gets the 401 as an answer, not as a rejection, although the login ended on the way.
  expect(await session.send(ESTIMATES)).toEqual({ ok: false, status: 401, data: {} })
  expect(session.status.revoked).toBe(true)
})

test('a price list saved during a renewal does not bring the spent token back', async () => {
  const { session, vault, options } = await phone()
  const spent = vault.profile?.refreshToken
  const catalog = { roomItems: [], commonItems: [] }
  // All three start together and each rewrites the whole profile. They must take turns, each
  // building on the result before it; a copy taken early would restore the old refresh token.
  await Promise.all([
    session.refresh(),
    session.cacheCompanyPrices(catalog, { currency: 'KZT' }),
    session.cacheCompanyProfile({ companyName: 'Норд', contacts: '', logoDataUrl: '' }),
  ])
  expect(vault.profile).toMatchObject({
    company: { companyName: 'Норд', estimateCurrency: 'KZT', estimateItemCatalog: catalog },
  })
  expect(vault.profile?.refreshToken).not.toBe(spent)
  // Only a restart shows that the token in the vault, not just the one in memory, is the one the
  // service accepts.
  const restarted = createNetworkSession(options)
  await restarted.restore()
  expect((await restarted.send(ESTIMATES)).status).toBe(200)
})

test('half a company record does not take the place of the one that pages open with', async () => {
  const { session, network } = await phone()
  const known = session.profile?.company
  const prices = { roomItems: [null], commonItems: [] }
  const odd = [{ companyName: '' }, { theme: 'нет' }, { ceilingPresets: 'нет' }]
  // Each round spoils one member of an otherwise genuine answer, so the refusal can be due to that
  // member alone. The record is then dropped whole, not merged in part.
  for (const members of [...odd, { estimateItemCatalog: prices }]) {
    network.exchange = async ({ path, answer }) =>
      path.startsWith('/api/modules')
        ? Response.json({ ...(await (await answer()).json()), ...members })
        : answer()
    expect(await session.updateCompany()).toEqual(known)
  }
  // The counterpart: a sound change by the same route is taken, so the rounds above didn't pass
  // merely because updates never arrive.
  network.exchange = async ({ path, answer }) =>
    path.startsWith('/api/modules')
      ? Response.json({ ...(await (await answer()).json()), companyName: 'Норд' })
      : answer()
  expect(await session.updateCompany()).toMatchObject({ companyName: 'Норд' })
})

test('nothing writes the login back while the employee signs out', async () => {
  const { session, vault, clock } = await phone()
  clock.ms += 20 * 60_000
  // Not awaited yet, so the renewal and the company update start while the sign-out is under way.
  const leaving = session.logout()
  // Either may reject for want of a login; what counts is that neither leaves a profile behind.
  const others = Promise.allSettled([session.refresh(), session.updateCompany()])
  await leaving
  await others
  expect(vault.profile).toBeNull()
  expect(session.profile).toBeNull()
})

test('an app pointed at another server keeps the old login and says why it is signed out', async () => {
  const { vault, options, session } = await phone()
  // The key includes the server's origin, so the stored login doesn't fit this address. It must
  // stay in the vault for the day the app points back.
  const other = createNetworkSession({ ...options, apiBase: 'http://other.test' })
  expect(await other.restore()).toBeNull()
  expect(other.recoveryNotice).toMatch(/^Приложение подключено к другому серверу/)
  expect(vault.profile?.scopeKey).toBe(session.profile?.scopeKey)

  // Here the server is the right one but the key doesn't match the account, so the profile is
  // discarded instead of kept.
  vault.profile = { ...(vault.profile as StoredProfile), scopeKey: 'account_0' }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await session.restore()).toBeNull()
  expect(session.recoveryNotice).toMatch(/^Вход сброшен/)
  expect(vault.profile).toBeNull()
})

/** A gateway's or a guest network's own page, in the service's place. */
const page = (status: number) => async () =>
  new Response('<html>', { status, headers: { 'Content-Type': 'text/html' } })

test('pictures by AI wait for a network and a login, not for one that has only to be renewed', async () => {
  const { service, session, clock, network } = await phone()
  const offered = (isOnline = true) => phoneAiState(session, isOnline).code
  const order = () => session.send(ESTIMATES)
  clock.ms += 20 * 60_000
  // The access has expired, but the login can still renew it, so the offer stays open; sending the
  // order then does the renewal.
  expect([offered(), offered(false)]).toEqual(['ready', 'offline'])
  expect((await order()).status).toBe(200)

  clock.ms += 20 * 60_000
  network.exchange = lost
  await expect(order()).rejects.toMatchObject({ code: 'unreachable' })
  // The device still counts as online here. The failed order alone has marked the service as
  // unreachable.
  expect(offered()).toBe('offline')

  network.exchange = ({ answer }) => answer()
  // With its sessions gone the service refuses the renewal itself, and only a new sign-in helps.
  service.state.phoneSessions = []
  await expect(order()).rejects.toMatchObject({ status: 401 })
  expect(offered()).toBe('login')
})

test("a proxy's own page is no answer of the service", async () => {
  const { session, network, clock } = await phone()
  // The list includes 401 and 403, which would end the login if the service itself had said them.
  for (const status of [200, 401, 403, 404, 502]) {
    network.exchange = page(status)
    for (const asked of [session.send('/x'), session.fetchBinary('/x'), session.request('/x')])
      await expect(asked).rejects.toMatchObject({ code: 'unreachable' })
  }
  // Expired access makes the renewal itself meet the foreign page. The send after the network
  // recovers proves that the login survived it.
  clock.ms += 20 * 60_000
  network.exchange = page(403)
  await expect(session.send(ESTIMATES)).rejects.toMatchObject({ code: 'unreachable' })
  network.exchange = ({ answer }) => answer()
  expect((await session.send(ESTIMATES)).status).toBe(200)

  // Proxies refuse what is too large for them, and will do so each time.
  network.exchange = page(413)
  expect(await session.send('/x')).toEqual({ ok: false, status: 413, data: {} })
})

test('pictures come as text that the phone can store', async () => {
  const { session, network } = await phone()
  // The bits of 255 and 216 regroup into sixes as 63, 61 and 32, which base64 writes as "/9g",
  // plus one "=" of padding. The response names no content type, yet a mime type is expected.
  network.exchange = async () => new Response(new Uint8Array([255, 216]))
  const picture = { ok: true, status: 200, base64: '/9g=', mime: 'image/jpeg' }
  expect(await session.fetchBinary('/x')).toEqual(picture)
})

test('a caller may lengthen the time limit, never shorten it', async () => {
  const { session } = await phone()
  // The spy only records; the real timers still run.
  const timers = vi.spyOn(globalThis, 'setTimeout')
  await session.send(ESTIMATES, { timeoutMs: 5000 })
  await session.send(ESTIMATES, { timeoutMs: 180_000 })
  // Leaves out short timers that aren't request limits, but would still show 5000 if the caller's
  // smaller value had been used.
  const limits = timers.mock.calls.map(([, delayMs]) => delayMs).filter((ms) => Number(ms) >= 5000)
  // The larger of the session's own limit and the caller's wins: 20 000 over 5000, then 180 000
  // over 20 000.
  expect(limits).toEqual([20_000, 180_000])
})
