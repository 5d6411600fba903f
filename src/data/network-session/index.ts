// The session of one employee on the phone: every request to the service is made in their name.
// Losing it closes the account on screen and deletes nothing.

import { isObject } from '../../core/unknown-values.ts'
import type { SessionProfile } from '../phone-store/types.ts'
import { createCompanySnapshot } from './company.ts'
import { type AnyAnswer, type Line, type Sending, sendOnce, signInCall } from './exchange.ts'
import { createProfileKeeper, revoked, scopeKeyOf } from './profile-keeper.ts'
import { type AccessToken, messageOf, readTokens, renew, statusOf } from './renewal.ts'
import { revocationMarks } from './revocation-marks.ts'
import {
  type EmployeeSession,
  type NetworkSessionOptions,
  type SendOptions,
  SessionError,
  type StoredProfile,
} from './types.ts'

export * from './types.ts'

const REQUEST_TIMEOUT_MS = 20_000
const RENEW_BEFORE_EXPIRY_MS = 30_000
const DEVICE_NAME = 'Корвант Android'

const TEXT = {
  revoked:
    'Вход завершён сервером. Данные аккаунта сохранены на телефоне. Выйдите и войдите заново после восстановления доступа.',
  otherServer:
    'Приложение подключено к другому серверу. Прежний аккаунт здесь не используется; его сметы и фото сохранены отдельно на телефоне. Войдите сотрудником текущего сервера.',
  reset:
    'Вход сброшен. Локальная работа доступна; сметы аккаунта вернутся после личного входа того же сотрудника.',
  notCleared:
    ' Не удалось очистить запись входа; повторите личный вход, когда защищённое хранилище доступно.',
  offline: 'Нет сети. Вход сохранён; повторите проверку после подключения.',
  signInAgain: 'Нужен повторный вход. Локальная работа доступна.',
  signInToSend: 'Нужен вход для отправки.',
  unreachable: 'Сервер недоступен. Локальная работа доступна.',
  leaveFirst: 'Сначала выйдите из текущего аккаунта.',
  loginUnreachable: 'Сервер недоступен. Проверьте подключение.',
  notProtected: 'Не удалось защитить вход на телефоне. Повторите вход.',
}

export function createNetworkSession(options: NetworkSessionOptions): EmployeeSession {
  const { apiBase, vault, now = Date.now, requestTimeoutMs = REQUEST_TIMEOUT_MS } = options
  const { deviceId = () => crypto.randomUUID(), online = isOnline } = options
  const marks = revocationMarks(options.revocationStore)
  const keeper = createProfileKeeper(vault)
  const listeners = new Set<() => void>()

  let access: AccessToken | null = null
  let isReachable = false
  let running: Promise<void> | null = null
  let recoveryNotice = ''
  let features: Record<string, unknown> | null = null

  const line: Line = {
    apiBase,
    fetchImpl: options.fetchImpl ?? ((input, init) => fetch(input, init)),
    online,
    reached(answered) {
      isReachable = answered
    },
  }

  function publicProfile(): SessionProfile | null {
    if (!keeper.current) return null
    const { scopeKey, user, company, moduleKey } = keeper.current
    return { scopeKey, user, company, moduleKey }
  }

  function isFresh(): boolean {
    return access !== null && now() + RENEW_BEFORE_EXPIRY_MS < access.expiresAt
  }

  async function revoke() {
    access = null
    recoveryNotice = TEXT.revoked
    if (keeper.current) marks.add(keeper.current.scopeKey)
    const written = keeper.revoke()
    for (const listener of [...listeners]) callGuarded(listener)
    await written
  }

  function refresh(): Promise<void> {
    running ??= startRenewal().finally(() => {
      running = null
    })
    return running
  }

  async function startRenewal() {
    if (!online()) {
      isReachable = false
      throw new SessionError(TEXT.offline, { code: 'offline' })
    }
    const refreshToken = keeper.current?.refreshToken
    if (!refreshToken) throw new SessionError(TEXT.signInAgain, { code: 'login_required' })
    access = await renew({ line, keeper, revoke }, refreshToken)
  }

  async function ensureAccess() {
    if (!keeper.current) throw new SessionError(TEXT.signInToSend, { code: 'login_required' })
    if (isFresh()) return
    try {
      await refresh()
    } catch (error) {
      if (error instanceof SessionError && error.code !== undefined) throw error
      const status = statusOf(error)
      throw new SessionError(messageOf(error) || TEXT.signInToSend, {
        ...(status === undefined ? { code: 'unreachable' } : { code: 'login_required', status }),
        cause: error,
      })
    }
  }

  /**
   * Repeats a refused exchange once, with a new token. Whoever finds that another caller has renewed
   * meanwhile takes that token; a second refusal of the current one means that the login is over.
   */
  async function authorised<Answer>(
    getAccess: () => Promise<void>,
    exchange: (token: string | null) => Promise<Answer>,
    isRefused: (answer: Answer) => boolean,
  ): Promise<Answer> {
    await getAccess()
    const firstToken = access?.token ?? null
    const answer = await exchange(firstToken)
    if (!isRefused(answer)) return answer
    if (access?.token === firstToken) access = null
    await getAccess()
    const secondToken = access?.token ?? null
    const secondAnswer = await exchange(secondToken)
    if (isRefused(secondAnswer) && access?.token === secondToken) await revoke()
    return secondAnswer
  }

  function send(
    path: string,
    { timeoutMs, ...rest }: SendOptions & { binary?: boolean; response?: boolean } = {},
  ): Promise<AnyAnswer> {
    const longer = Number.isFinite(timeoutMs) ? Number(timeoutMs) : 0
    const sending: Sending = { ...rest, timeoutMs: Math.max(requestTimeoutMs, longer) }
    return authorised(
      ensureAccess,
      (token) => sendOnce(line, path, token, sending),
      ({ status }) => status === 401,
    )
  }

  async function request(path: string): Promise<Record<string, unknown>> {
    const answer = await authorised(
      async () => {
        if (!isFresh()) await refresh()
      },
      (token) => answerOrRefusal(path, token),
      (given) => given instanceof SessionError,
    )
    if (answer instanceof SessionError) throw answer
    return answer
  }

  /** A 401 is an answer here, since it may be repeated; all else that failed rejects. */
  async function answerOrRefusal(path: string, token: string | null) {
    try {
      const answer = await signInCall(line, path, { token })
      if (path === '/api/mobile/ping') features = isObject(answer.features) ? answer.features : null
      return answer
    } catch (error) {
      const status = statusOf(error)
      if (status === 401 && error instanceof SessionError) return error
      if (status !== undefined) throw error
      isReachable = false
      throw new SessionError(TEXT.unreachable, { code: 'unreachable', cause: error })
    }
  }

  async function restore(): Promise<SessionProfile | null> {
    recoveryNotice = ''
    access = null
    keeper.hold(null)
    try {
      const stored = await vault.get()
      if (!stored) return null
      if (stored.apiBase !== apiBase) {
        isReachable = false
        recoveryNotice = TEXT.otherServer
        return null
      }
      const scopeKey = await scopeKeyOf(apiBase, stored.user.id, stored.moduleKey)
      if (scopeKey !== stored.scopeKey) throw new Error('The profile belongs to another account')
      keeper.hold(marks.has(scopeKey) ? revoked(stored) : stored)
    } catch (error) {
      console.warn('[session]', error)
      recoveryNotice = TEXT.reset
      await vault.set(null).catch(() => {
        recoveryNotice += TEXT.notCleared
      })
      return null
    }
    if (keeper.current?.accessRevoked) recoveryNotice = TEXT.revoked
    return publicProfile()
  }

  async function login(form: { moduleKey: string; login: string; password: string }) {
    await running?.catch(() => {})
    if (keeper.current) throw new SessionError(TEXT.leaveFirst)
    const answer = await openLogin(form)
    try {
      const { access: newAccess, applyTo } = readTokens(answer)
      const profile = applyTo(await profileOf(apiBase, answer))
      await keeper.begin(profile)
      access = newAccess
      marks.remove(profile.scopeKey)
    } catch (cause) {
      keeper.hold(null)
      access = null
      throw new SessionError(TEXT.notProtected, { cause })
    }
    recoveryNotice = ''
    await company.updateCompany().catch(() => {}) // the login answer brought a company record
    const profile = publicProfile()
    if (!profile) throw new SessionError(TEXT.signInAgain, { code: 'login_required' })
    return profile
  }

  async function openLogin({ moduleKey, login: name, password }: Parameters<typeof login>[0]) {
    const body = { moduleKey, login: name, password, deviceId: deviceId(), deviceName: DEVICE_NAME }
    try {
      return await signInCall(line, '/api/mobile/login', { body })
    } catch (error) {
      if (statusOf(error) !== undefined) throw error
      isReachable = false
      throw new SessionError(TEXT.loginUnreachable, { cause: error })
    }
  }

  async function logout() {
    await running?.catch(() => {})
    const left = await keeper.leave()
    access = null
    isReachable = false
    if (!left?.refreshToken) return
    const body = { refreshToken: left.refreshToken }
    // The phone has forgotten the login already; the service forgets it when it can be reached.
    await signInCall(line, '/api/mobile/logout', { body }).catch(() => {})
  }

  const company = createCompanySnapshot(keeper, request)

  return {
    ensureAccess,
    send: send as EmployeeSession['send'],
    fetchBinary: (path) => (send as EmployeeSession['send'])(path, { binary: true }),
    request,
    refresh,
    get features() {
      return features
    },
    get profile() {
      return publicProfile()
    },
    get recoveryNotice() {
      return recoveryNotice
    },
    get status() {
      return {
        authenticated: access !== null && now() < access.expiresAt,
        reachable: isReachable,
        operations: { company: true, threeD: true } as const,
        revoked: keeper.current?.accessRevoked === true,
      }
    },
    restore,
    login,
    ...company,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    logout,
  }
}

function isOnline(): boolean {
  return globalThis.navigator?.onLine !== false
}

/** One screen that fails to close must not keep the others open. */
function callGuarded(listener: () => void) {
  try {
    listener()
  } catch (error) {
    console.error('[session]', error)
  }
}

async function profileOf(apiBase: string, answer: Record<string, unknown>): Promise<StoredProfile> {
  const { user, company } = answer as Pick<SessionProfile, 'user' | 'company'>
  const moduleKey = company.moduleKey
  if (!moduleKey) throw new Error('The login answer names no company')
  const scopeKey = await scopeKeyOf(apiBase, user.id, moduleKey)
  return { apiBase, moduleKey, user, company, scopeKey }
}
