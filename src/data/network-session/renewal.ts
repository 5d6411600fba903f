// Renewing the login. Plain: the refresh token is spent once it is sent, so a lost answer ends the
// login. Repeatable: the phone's secret lets the service give the same answer again.

import { hexOf } from '../base64.ts'
import { messageOf, signInCall, statusOf } from './exchange.ts'
import { revoke } from './sign-out.ts'
import type { AccessToken, SessionState } from './state.ts'
import { SessionError, type StoredProfile } from './types.ts'

/** The request itself was refused, by the service or on the way to it, without using the token. */
const TOKEN_UNUSED = [400, 404, 405, 413, 415, 422, 429]

const TEXT = {
  offline: 'Нет сети. Вход сохранён; повторите проверку после подключения.',
  signInAgain: 'Нужен повторный вход. Локальная работа доступна.',
  incomplete: 'Неполный ответ обновления входа.',
  failed: 'Вход не обновлён.',
}

export interface Tokens {
  access: AccessToken
  /** Puts the new refresh token into the profile, with what belongs to it. */
  applyTo(profile: StoredProfile): StoredProfile
}

/** All who ask during a renewal wait for the same one. */
export function refresh(state: SessionState): Promise<void> {
  state.renewing ??= startRenewal(state).finally(() => {
    state.renewing = null
  })
  return state.renewing
}

export function readTokens(answer: Record<string, unknown>): Tokens {
  const { refreshToken, accessToken, accessTokenExpiresAt, refreshRetry, deviceId } = answer
  const expiresAt = Date.parse(String(accessTokenExpiresAt))
  if (!isText(refreshToken) || !isText(accessToken) || Number.isNaN(expiresAt))
    throw new SessionError(TEXT.incomplete)
  return {
    access: { token: accessToken, expiresAt },
    applyTo: ({ pendingRefresh: _, ...profile }) => ({
      ...profile,
      refreshToken,
      refreshRetry: refreshRetry === true,
      ...(isText(deviceId) && { deviceId }),
    }),
  }
}

export function loginRequired(): SessionError {
  return new SessionError(TEXT.signInAgain, { code: 'login_required' })
}

async function startRenewal(state: SessionState) {
  if (!state.online()) {
    state.isReachable = false
    throw new SessionError(TEXT.offline, { code: 'offline' })
  }
  const refreshToken = state.keeper.current?.refreshToken
  if (!refreshToken) throw loginRequired()
  state.access = await renew(state, refreshToken)
}

async function renew(state: SessionState, refreshToken: string): Promise<AccessToken> {
  const { refreshRetry, deviceId } = state.keeper.current ?? {}
  const isRepeatable = refreshRetry === true && Boolean(deviceId)
  try {
    return await (isRepeatable ? renewRepeatably : renewOnce)(state, refreshToken)
  } catch (error) {
    if (statusOf(error) === undefined) state.isReachable = false
    throw error
  }
}

async function renewRepeatably(state: SessionState, refreshToken: string): Promise<AccessToken> {
  const { keeper } = state
  try {
    const { pendingRefresh, user, moduleKey, deviceId } = keeper.current?.pendingRefresh
      ? keeper.current
      : await keeper.change((profile) => ({ ...profile, pendingRefresh: newOperation() }))
    const answer = await signInCall(state, '/api/mobile/refresh/retry-v1', {
      body: { refreshToken, ...pendingRefresh, userId: user.id, moduleKey, deviceId },
    })
    return await take(state, answer)
  } catch (error) {
    const status = statusOf(error)
    if (status === 401 || status === 403) {
      await revoke(state)
      throw error
    }
    if (error instanceof SessionError && error.code !== undefined) throw error
    const code = status === undefined ? 'unreachable' : 'refresh_pending'
    throw new SessionError(messageOf(error) || TEXT.failed, {
      code,
      ...(status !== undefined && { status }),
      cause: error,
    })
  }
}

async function renewOnce(state: SessionState, refreshToken: string): Promise<AccessToken> {
  const { keeper } = state
  try {
    // The token leaves the vault before it leaves the phone: found there again, it would be sent twice.
    await keeper.change(({ refreshToken: _, ...profile }) => profile)
    return await take(
      state,
      await signInCall(state, '/api/mobile/refresh', { body: { refreshToken } }),
    )
  } catch (error) {
    const status = error instanceof SessionError ? (error.status ?? error.foreignStatus) : undefined
    if (status !== undefined && TOKEN_UNUSED.includes(status))
      await keeper.change((profile) => ({ ...profile, refreshToken })).catch(() => revoke(state))
    else await revoke(state)
    throw error
  }
}

async function take(
  { keeper }: SessionState,
  answer: Record<string, unknown>,
): Promise<AccessToken> {
  const { access, applyTo } = readTokens(answer)
  await keeper.change(applyTo)
  return access
}

function newOperation() {
  return { operationSecret: hexOf(crypto.getRandomValues(new Uint8Array(32))) }
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}
