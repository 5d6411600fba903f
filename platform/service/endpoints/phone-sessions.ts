// The employee's session on a phone: a short access token, and a refresh token that is spent by its
// use. A renewal whose answer was lost can be repeated, or one dead spot would sign the employee out.

import { phoneAccount } from '../credentials.ts'
import { type Call, refuse, type Service, secondsFrom, textIn } from '../http.ts'
import { derivedToken, hashOf, newToken } from '../secrets.ts'
import { type Account, findModule, type PhoneSession } from '../state.ts'
import { moduleRecord } from './modules.ts'
import { signIn, userOf } from './web-sessions.ts'

/**
 * 900 seconds, counted from the moment of sign-in or renewal.
 */
const ACCESS_TOKEN_S = 15 * 60
/**
 * Limits two lists of a session, its repeatable renewals and its access tokens. A fourth entry
 * pushes out the oldest.
 */
const RENEWALS_KEPT = 3
/**
 * Exactly 64 lowercase hex digits, as 32 bytes are written; capitals are refused.
 */
const SECRET_PATTERN = /^[\da-f]{64}$/

const TEXT = {
  noModule: 'Компания не найдена. Проверьте код компании.',
  ended: 'Вход завершён. Войдите снова.',
  badRenewal: 'Неверный запрос обновления входа.',
}

export function addPhoneSessions(service: Service) {
  const { app, state, change, now } = service

  app.post('/api/mobile/login', async (call) => {
    const body = call.get('body')
    const module = findModule(state, body.moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    const account = await signIn(call, state, textIn(body, 'password'))
    if (account instanceof Response) return account
    const refreshToken = newToken()
    // The session keeps only hashes of its tokens. The tokens themselves leave in the answer and
    // cannot be read back from the state.
    const session: PhoneSession = {
      accountId: account.id,
      deviceId: textIn(body, 'deviceId').slice(0, 100),
      refreshTokenHash: hashOf(refreshToken),
      accessTokens: [],
      renewals: [],
    }
    // tokens() also writes the first access token's hash into the session, so it runs before the
    // session is stored. Otherwise the state would receive a session without a usable access
    // token.
    const issued = tokens(session, refreshToken, newToken(), secondsFrom(now(), ACCESS_TOKEN_S))
    await change(() => state.phoneSessions.push(session))
    // This request came before its session existed, so the credential is built by hand. With it,
    // moduleRecord returns the employee's own prices already in the sign-in answer.
    const credentials = [{ kind: 'account' as const, account, phone: true }]
    return call.json({
      user: userOf(account),
      company: { moduleKey: module.key, ...moduleRecord(module, credentials) },
      ...issued,
    })
  })

  // renewal is synchronous, so no other request can come between finding the spent hash and
  // replacing it. Two requests with the same token therefore cannot both succeed.
  app.post('/api/mobile/refresh', (call) => change(() => renewal(call, service)))

  app.post('/api/mobile/refresh/retry-v1', (call) => change(() => repeatableRenewal(call, service)))

  app.post('/api/mobile/logout', async (call) => {
    const refreshTokenHash = hashOf(textIn(call.get('body'), 'refreshToken'))
    // A token spent in a repeatable renewal ends the session too, as long as that renewal is still
    // kept. A phone that never received the answer holds just the old token and must still be able
    // to sign out.
    const isOther = (session: PhoneSession) =>
      session.refreshTokenHash !== refreshTokenHash &&
      !session.renewals.some(({ spentTokenHash }) => spentTokenHash === refreshTokenHash)
    // An unknown token, or a second sign-out, starts no change and gets the same empty answer.
    if (!state.phoneSessions.every(isOther))
      await change(() => {
        // The filter runs over the list as it is inside the change, so sessions added while this
        // one waited are kept.
        state.phoneSessions = state.phoneSessions.filter(isOther)
      })
    return call.json({})
  })

  app.get('/api/mobile/ping', (call) => {
    const account = phoneAccount(call)
    if (account instanceof Response) return account
    return call.json({ features: { threeDMeasuredRevision: 1 } })
  })
}

function renewal(call: Call, service: Service): Response {
  const spent = textIn(call.get('body'), 'refreshToken')
  if (spent === '') return refuse(call, 400, TEXT.badRenewal)
  const session = openSession(service, ({ refreshTokenHash }) => refreshTokenHash === hashOf(spent))
  if (!session) return refuse(call, 401, TEXT.ended)
  const refreshToken = newToken()
  // From here the spent token matches nothing, and sending it again gets 401. This route records
  // no renewal, so unlike the repeatable one it cannot answer twice.
  session.refreshTokenHash = hashOf(refreshToken)
  const expiresAt = secondsFrom(service.now(), ACCESS_TOKEN_S)
  return call.json(tokens(session, refreshToken, newToken(), expiresAt))
}

/**
 * Both new tokens follow from the spent token and the phone's secret, so the same request gets the
 * same answer and the service need not keep a token to repeat it.
 */
function repeatableRenewal(call: Call, service: Service): Response {
  const body = call.get('body')
  const spent = textIn(body, 'refreshToken')
  const secret = textIn(body, 'operationSecret')
  if (spent === '' || !SECRET_PATTERN.test(secret)) return refuse(call, 400, TEXT.badRenewal)
  const spentTokenHash = hashOf(spent)
  const secretHash = hashOf(secret)
  // Two cases pass: the token is still the current one, or it was spent before with this same
  // secret. A spent token with another secret finds no session and gets 401. The user, company and
  // device must match in both cases.
  const session = openSession(
    service,
    (entry, account) =>
      account.id === body.userId &&
      account.moduleKey === body.moduleKey &&
      entry.deviceId === body.deviceId &&
      (entry.refreshTokenHash === spentTokenHash ||
        entry.renewals.some(
          (renewal) =>
            renewal.spentTokenHash === spentTokenHash && renewal.secretHash === secretHash,
        )),
  )
  if (!session) return refuse(call, 401, TEXT.ended)

  // The words in front of the spent token keep the two results apart, though the secret and the
  // spent token are the same. Changing either word between a request and its repeat would give the
  // phone different tokens.
  const refreshToken = derivedToken(secret, `refresh ${spent}`)
  const accessToken = derivedToken(secret, `access ${spent}`)
  // A repeat finds the earlier entry and keeps its expiry: renewed at 12:00 and repeated at 12:10,
  // the access token still ends at 12:15. It also leaves refreshTokenHash alone, since the session
  // may have moved on to a newer token by then.
  let renewal = session.renewals.find((entry) => entry.spentTokenHash === spentTokenHash)
  if (!renewal) {
    const accessTokenExpiresAt = secondsFrom(service.now(), ACCESS_TOKEN_S)
    renewal = { spentTokenHash, secretHash, accessTokenExpiresAt }
    // After three newer renewals the oldest entry is gone, and repeating it gets 401.
    session.renewals = [...session.renewals, renewal].slice(-RENEWALS_KEPT)
    session.refreshTokenHash = hashOf(refreshToken)
  }
  return call.json(tokens(session, refreshToken, accessToken, renewal.accessTokenExpiresAt))
}

function openSession(
  { state }: Service,
  matches: (session: PhoneSession, account: Account) => boolean,
): PhoneSession | undefined {
  return state.phoneSessions.find((session) => {
    const account = state.accounts.find(({ id }) => id === session.accountId)
    // Closing an account stops its sessions without deleting them. A missing account gives
    // undefined, which is not null, so its session does not match either.
    return account?.disabledAt === null && matches(session, account)
  })
}

/** Earlier access tokens stay good until they expire: other requests may be on their way with them. */
function tokens(
  session: PhoneSession,
  refreshToken: string,
  accessToken: string,
  accessTokenExpiresAt: string,
) {
  const tokenHash = hashOf(accessToken)
  // A repeated token is taken out before it is added, so it holds one place and moves to the end:
  // A, B, C with A repeated becomes B, C, A. Expired entries are not looked for here; newer ones
  // push them out.
  session.accessTokens = session.accessTokens
    .filter((access) => access.tokenHash !== tokenHash)
    .concat({ tokenHash, expiresAt: accessTokenExpiresAt })
    .slice(-RENEWALS_KEPT)
  return {
    refreshToken,
    accessToken,
    accessTokenExpiresAt,
    refreshRetry: true,
    deviceId: session.deviceId,
  }
}
