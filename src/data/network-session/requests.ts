// Requests in the employee's name. Each carries an access token that still holds; one that the
// service refuses all the same is repeated once, with a new token.

import { isObject } from '../../core/unknown-values.ts'
import {
  type AnyAnswer,
  messageOf,
  type Sending,
  sendOnce,
  signInCall,
  statusOf,
} from './exchange.ts'
import { refresh } from './renewal.ts'
import { revoke } from './sign-out.ts'
import type { SessionState } from './state.ts'
import { SessionError } from './types.ts'

const RENEW_BEFORE_EXPIRY_MS = 30_000

const TEXT = {
  signInToSend: 'Нужен вход для отправки.',
  unreachable: 'Сервер недоступен. Локальная работа доступна.',
}

/** Answers whatever the service answered, refusals too. */
export function send(
  state: SessionState,
  path: string,
  { timeoutMs, ...rest }: Partial<Sending> = {},
): Promise<AnyAnswer> {
  const longer = Number.isFinite(timeoutMs) ? Number(timeoutMs) : 0
  const sending: Sending = { ...rest, timeoutMs: Math.max(state.requestTimeoutMs, longer) }
  return authorised(state, {
    getAccess: () => ensureAccess(state),
    exchange: (token) => sendOnce(state, path, token, sending),
    isRefused: ({ status }) => status === 401,
  })
}

/** Reads a record of the service; a refusal rejects with the service's sentence. */
export async function request(state: SessionState, path: string): Promise<Record<string, unknown>> {
  const answer = await authorised(state, {
    async getAccess() {
      if (!holdsAccess(state)) await refresh(state)
    },
    exchange: (token) => answerOrRefusal(state, path, token),
    isRefused: (given) => given instanceof SessionError,
  })
  if (answer instanceof SessionError) throw answer
  return answer
}

export async function ensureAccess(state: SessionState): Promise<void> {
  if (!state.keeper.current) throw new SessionError(TEXT.signInToSend, { code: 'login_required' })
  if (holdsAccess(state)) return
  try {
    await refresh(state)
  } catch (error) {
    if (error instanceof SessionError && error.code !== undefined) throw error
    const status = statusOf(error)
    throw new SessionError(messageOf(error) || TEXT.signInToSend, {
      ...(status === undefined ? { code: 'unreachable' } : { code: 'login_required', status }),
      cause: error,
    })
  }
}

function holdsAccess({ access, now }: SessionState): boolean {
  return access !== null && now() + RENEW_BEFORE_EXPIRY_MS < access.expiresAt
}

interface Authorised<Answer> {
  getAccess(): Promise<void>
  exchange(token: string | null): Promise<Answer>
  isRefused(answer: Answer): boolean
}

/**
 * Whoever is refused and finds that another caller has renewed meanwhile takes that token; a second
 * refusal of the current one means that the login is over.
 */
async function authorised<Answer>(
  state: SessionState,
  { getAccess, exchange, isRefused }: Authorised<Answer>,
): Promise<Answer> {
  await getAccess()
  const firstToken = state.access?.token ?? null
  const answer = await exchange(firstToken)
  if (!isRefused(answer)) return answer
  if (state.access?.token === firstToken) state.access = null
  await getAccess()
  const secondToken = state.access?.token ?? null
  const secondAnswer = await exchange(secondToken)
  if (isRefused(secondAnswer) && state.access?.token === secondToken) await revoke(state)
  return secondAnswer
}

/** Answers a 401, since the request may be repeated then; every other failure rejects. */
async function answerOrRefusal(state: SessionState, path: string, token: string | null) {
  try {
    const answer = await signInCall(state, path, { token })
    if (path === '/api/mobile/ping')
      state.features = isObject(answer.features) ? answer.features : null
    return answer
  } catch (error) {
    const status = statusOf(error)
    if (status === 401 && error instanceof SessionError) return error
    if (status !== undefined) throw error
    state.isReachable = false
    throw new SessionError(TEXT.unreachable, { code: 'unreachable', cause: error })
  }
}
