// Signing in from a web page. The page only ever holds a cookie that it cannot read.

import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { SESSION_COOKIE } from '../credentials.ts'
import { type Call, DAY_S, refuse, type Service, secondsFrom, textIn } from '../http.ts'
import { hashOf, newToken, passwordMatches } from '../secrets.ts'
import { type Account, findModule, type ServiceState } from '../state.ts'

/**
 * Sets both the stored expiry and the cookie's age, so the two end together.
 */
const SESSION_DAYS = 30

const TEXT = {
  wrongPassword: 'Неверный логин или пароль.',
  closed: 'Доступ закрыт. Обратитесь к владельцу компании.',
  noModule: 'Модуль не найден.',
}

export function addWebSessions({ app, state, change, now }: Service) {
  app.get('/api/module-session', (call) => {
    // Takes the first credential that fits a web page; somebody who brings only a phone's account
    // or the administrator's credential is answered as not logged in.
    const credential = call
      .get('credentials')
      .find((entry) => entry.kind === 'company' || (entry.kind === 'account' && !entry.phone))
    if (credential?.kind === 'company')
      return call.json({ loggedIn: true, moduleKey: credential.moduleKey })
    if (credential?.kind !== 'account') return call.json({ loggedIn: false })
    const { account } = credential
    return call.json({ loggedIn: true, moduleKey: account.moduleKey, user: userOf(account) })
  })

  app.post('/api/module-login', async (call) => {
    const body = call.get('body')
    const module = findModule(state, body.moduleKey)
    if (!module) return refuse(call, 404, TEXT.noModule)
    const password = textIn(body, 'password')
    let account: Account | null = null
    // An empty login, or one of blanks only, means the company's shared password; the session then
    // has no accountId. Any other login must open a personal account.
    if (normalLogin(textIn(body, 'login')) === '') {
      if (!(await passwordMatches(password, module.sharedPasswordHash, module.key)))
        return refuse(call, 401, TEXT.wrongPassword)
    } else {
      const found = await signIn(call, state, password)
      if (found instanceof Response) return found
      account = found
    }
    const token = newToken()
    // Awaited before the cookie is set: if storing fails, the browser gets no token for a session
    // that does not exist.
    await change(() => {
      // Signing in again from the same browser replaces its session instead of adding one.
      endSession(call, state)
      state.webSessions = state.webSessions
        .filter(({ expiresAt }) => expiresAt > now().toISOString())
        .concat({
          tokenHash: hashOf(token),
          moduleKey: module.key,
          accountId: account?.id ?? null,
          expiresAt: secondsFrom(now(), SESSION_DAYS * DAY_S),
        })
    })
    setCookie(call, SESSION_COOKIE, token, {
      httpOnly: true,
      sameSite: 'Lax',
      path: '/',
      maxAge: SESSION_DAYS * DAY_S,
      secure: call.req.url.startsWith('https:'),
    })
    return call.json(account ? { user: userOf(account) } : {})
  })

  app.post('/api/module-logout', async (call) => {
    if (call.get('credentials').length > 0) await change(() => endSession(call, state))
    // The path must be the one the cookie was set with, or the browser keeps it.
    deleteCookie(call, SESSION_COOKIE, { path: '/' })
    return call.json({})
  })
}

/** The personal account that the request's login and password open, or the refusal. */
export async function signIn(
  call: Call,
  { accounts }: ServiceState,
  password: string,
): Promise<Account | Response> {
  const { moduleKey, login } = call.get('body')
  const wanted = normalLogin(typeof login === 'string' ? login : '')
  const account = accounts.find(
    (entry) => entry.moduleKey === moduleKey && normalLogin(entry.login) === wanted,
  )
  // The password is compared even when no account was found, and both failures get the same
  // answer. That an account is disabled is told only to whoever knows its password.
  const isRight = await passwordMatches(password, account?.passwordHash, `${moduleKey} ${wanted}`)
  if (!isRight || !account) return refuse(call, 401, TEXT.wrongPassword)
  return account.disabledAt === null ? account : refuse(call, 403, TEXT.closed)
}

/** A phone's keyboard writes the first letter large and a blank after the word. */
export function normalLogin(login: string): string {
  // Used on the stored and the typed login alike, so " Anna " finds "anna". normalize() makes a
  // letter typed with a separate accent equal to the same letter as one character.
  return login.normalize().trim().toLowerCase()
}

/**
 * Picks the fields that may leave the service; the password hash stays behind.
 */
export function userOf({ id, login, displayName, role }: Account) {
  return { id, login, displayName, role }
}

/**
 * Replaces the list of sessions, so it is called within a change.
 */
function endSession(call: Call, state: ServiceState) {
  const token = getCookie(call, SESSION_COOKIE)
  if (!token) return
  const tokenHash = hashOf(token)
  state.webSessions = state.webSessions.filter((session) => session.tokenHash !== tokenHash)
}
