// Who is calling, and what they may see. Accounts are read anew at every request, so an employee
// whose access was closed is out at the next one.

import { getCookie } from 'hono/cookie'
import { type Call, type Credential, refuse, type Service } from './http.ts'
import { hashOf, sameSecret } from './secrets.ts'
import type { Account } from './state.ts'

export const SESSION_COOKIE = 'company_session'

const TEXT = {
  signIn: 'Войдите в компанию.',
  signInAgain: 'Вход завершён. Войдите снова.',
  otherCompany: 'Нет доступа к этой компании.',
  personalOnly: 'Нужен личный вход сотрудника компании.',
  ownerOnly: 'Это может сделать только владелец компании.',
}

/**
 * Up to three credentials can hold at once, and one that fails is dropped without spoiling the
 * others. The order matters: `callerKey` and `personalAccount` take the first that fits, so a
 * phone's token goes before a cookie.
 */
export function readCredentials(call: Call, service: Service): Credential[] {
  return [bearer(call, service), cookie(call, service), administrator(call, service)].filter(
    (credential) => credential !== null,
  )
}

/**
 * An administrator enters with whatever key is given; others only with that of their own company.
 */
export function mayEnter(credentials: Credential[], moduleKey: string): boolean {
  return credentials.some(
    (credential) => credential.kind === 'administrator' || moduleOf(credential) === moduleKey,
  )
}

/** An estimator sees only their own work; everybody else who may enter sees all of it. */
export function maySee(
  credentials: Credential[],
  work: { moduleKey: string; createdBy: string | null },
): boolean {
  // Each credential is judged as a whole. An owner in one company who is also signed in as an
  // estimator in another must not see all the work of the second. Work without a creator is hidden
  // from estimators.
  return credentials.some((credential) => {
    if (!mayEnter([credential], work.moduleKey)) return false
    return (
      credential.kind !== 'account' ||
      credential.account.role === 'owner' ||
      credential.account.id === work.createdBy
    )
  })
}

/** The refusal for somebody who may not enter this company, or null. */
export function closedTo(call: Call, moduleKey: unknown): Response | null {
  const credentials = call.get('credentials')
  if (credentials.length === 0) return notSignedIn(call)
  // A key that is not a string is refused even to an administrator.
  return typeof moduleKey === 'string' && mayEnter(credentials, moduleKey)
    ? null
    : refuse(call, 403, TEXT.otherCompany)
}

export function notSignedIn(call: Call): Response {
  // An expired session gives no credential, so only the header that was sent tells a lapsed
  // sign-in from none.
  const tried = call.req.header('authorization') || call.req.header('cookie')
  return refuse(call, 401, tried ? TEXT.signInAgain : TEXT.signIn)
}

export function personalAccount(call: Call): Account | null {
  return personalAccounts(call)[0] ?? null
}

/** The account with which the company's own records are opened, or the refusal. */
export function companyAccount(call: Call, needed: 'owner' | 'any'): Account | Response {
  if (call.get('credentials').length === 0) return notSignedIn(call)
  const accounts = personalAccounts(call)
  // With an estimator's token and an owner's cookie in one request, the owner's account is used.
  const account = accounts.find(({ role }) => role === 'owner') ?? accounts[0]
  // Reached by the administrator and by sessions of a company without an account.
  if (!account) return refuse(call, 403, TEXT.personalOnly)
  return needed === 'owner' && account.role !== 'owner'
    ? refuse(call, 403, TEXT.ownerOnly)
    : account
}

/**
 * Only a bearer token counts: the same employee signed in by cookie gets a 401.
 */
export function phoneAccount(call: Call): Account | Response {
  const credential = call
    .get('credentials')
    .find((entry) => entry.kind === 'account' && entry.phone)
  return credential?.kind === 'account' ? credential.account : notSignedIn(call)
}

/** The name under which a caller's repeated requests are remembered. */
export function callerKey(call: Call): string | null {
  // The prefix keeps an account and a company with equal ids apart. All who use the
  // administrator's password share one name, and so their idempotency keys.
  const [credential] = call.get('credentials')
  if (!credential) return null
  if (credential.kind === 'account') return `account ${credential.account.id}`
  return credential.kind === 'company' ? `company ${credential.moduleKey}` : 'administrator'
}

function personalAccounts(call: Call): Account[] {
  return call
    .get('credentials')
    .flatMap((credential) => (credential.kind === 'account' ? [credential.account] : []))
}

function moduleOf(credential: Credential): string | null {
  if (credential.kind === 'account') return credential.account.moduleKey
  return credential.kind === 'company' ? credential.moduleKey : null
}

/**
 * A closed account is not found, which makes its unexpired sessions worthless at once.
 */
function openAccount({ state }: Service, id: string): Account | undefined {
  return state.accounts.find((account) => account.id === id && account.disabledAt === null)
}

function bearer(call: Call, service: Service): Credential | null {
  const token = call.req.header('authorization')?.match(/^Bearer (.+)$/i)?.[1]
  if (!token) return null
  const tokenHash = hashOf(token)
  // Times are compared as text, which works while both are ISO strings in UTC. A token that
  // expires at this very moment is already over.
  const now = service.now().toISOString()
  const session = service.state.phoneSessions.find(({ accessTokens }) =>
    accessTokens.some((access) => access.tokenHash === tokenHash && access.expiresAt > now),
  )
  const account = session && openAccount(service, session.accountId)
  return account ? { kind: 'account', account, phone: true } : null
}

function cookie(call: Call, service: Service): Credential | null {
  const token = getCookie(call, SESSION_COOKIE)
  if (!token) return null
  const tokenHash = hashOf(token)
  const now = service.now().toISOString()
  const session = service.state.webSessions.find(
    (entry) => entry.tokenHash === tokenHash && entry.expiresAt > now,
  )
  if (!session) return null
  // A session without an account stands for the company as a whole: it may enter, but
  // `companyAccount` refuses it.
  if (session.accountId === null) return { kind: 'company', moduleKey: session.moduleKey }
  const account = openAccount(service, session.accountId)
  return account ? { kind: 'account', account, phone: false } : null
}

function administrator(call: Call, { administratorPassword }: Service): Credential | null {
  const typed = call.req.header('x-admin-token')
  // A missing header ends here, before any comparison.
  return typed && sameSecret(typed, administratorPassword) ? { kind: 'administrator' } : null
}
