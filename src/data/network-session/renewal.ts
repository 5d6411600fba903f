// Renewing the login. Plain: the refresh token is spent once it is sent, so a lost answer ends the
// login. Repeatable: the phone's secret lets the service give the same answer again.

import { hexOf } from '../base64.ts'
import { type Line, signInCall } from './exchange.ts'
import type { ProfileKeeper } from './profile-keeper.ts'
import { SessionError, type StoredProfile } from './types.ts'

/** The service refused the request itself, without using the token. */
const TOKEN_UNUSED = [400, 404, 405, 413, 415, 422, 429]

const TEXT = {
  incomplete: 'Неполный ответ обновления входа.',
  failed: 'Вход не обновлён.',
}

export interface AccessToken {
  token: string
  /** Milliseconds. */
  expiresAt: number
}

export interface Tokens {
  access: AccessToken
  /** Puts what lasts of the answer into the profile. */
  applyTo(profile: StoredProfile): StoredProfile
}

export interface Renewal {
  line: Line
  keeper: ProfileKeeper
  revoke(): Promise<void>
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

export async function renew(renewal: Renewal, refreshToken: string): Promise<AccessToken> {
  const { refreshRetry, deviceId } = renewal.keeper.current ?? {}
  try {
    return refreshRetry === true && deviceId
      ? await renewRepeatably(renewal, refreshToken)
      : await renewOnce(renewal, refreshToken)
  } catch (error) {
    if (statusOf(error) === undefined) renewal.line.reached(false)
    throw error
  }
}

async function renewRepeatably(renewal: Renewal, refreshToken: string): Promise<AccessToken> {
  const { line, keeper, revoke } = renewal
  try {
    const { pendingRefresh, user, moduleKey, deviceId } = keeper.current?.pendingRefresh
      ? keeper.current
      : await keeper.change((profile) => ({ ...profile, pendingRefresh: newOperation() }))
    const answer = await signInCall(line, '/api/mobile/refresh/retry-v1', {
      body: { refreshToken, ...pendingRefresh, userId: user.id, moduleKey, deviceId },
    })
    return await take(keeper, answer)
  } catch (error) {
    const status = statusOf(error)
    if (status === 401 || status === 403) {
      await revoke()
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

async function renewOnce(renewal: Renewal, refreshToken: string): Promise<AccessToken> {
  const { line, keeper, revoke } = renewal
  try {
    // Out of the vault before it leaves the phone: found there again, it would be sent twice.
    await keeper.change(({ refreshToken: _, ...profile }) => profile)
    return await take(
      keeper,
      await signInCall(line, '/api/mobile/refresh', { body: { refreshToken } }),
    )
  } catch (error) {
    const status = statusOf(error)
    if (status !== undefined && TOKEN_UNUSED.includes(status))
      await keeper.change((profile) => ({ ...profile, refreshToken })).catch(revoke)
    else await revoke()
    throw error
  }
}

async function take(keeper: ProfileKeeper, answer: Record<string, unknown>): Promise<AccessToken> {
  const { access, applyTo } = readTokens(answer)
  await keeper.change(applyTo)
  return access
}

export function statusOf(error: unknown): number | undefined {
  return error instanceof SessionError ? error.status : undefined
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : ''
}

function newOperation() {
  return { operationSecret: hexOf(crypto.getRandomValues(new Uint8Array(32))) }
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}
