// One exchange with the service: a request, a time limit, and the answer as its caller reads it.
// Knows nothing of tokens beyond the one it is given.

import { isObject } from '../../core/unknown-values.ts'
import { isWordless } from '../answer-body.ts'
import { bytesToBase64 } from '../base64.ts'
import { withinTime } from '../transfer-time.ts'
import {
  type BinaryAnswer,
  type JsonAnswer,
  type RawAnswer,
  type SendOptions,
  SessionError,
} from './types.ts'

const SIGN_IN_TIMEOUT_MS = 12_000

const TEXT = {
  unreachable: 'Сервер недоступен.',
  late: 'Сервер не ответил вовремя.',
  cutOff: 'Ответ сервера оборвался.',
  photoCutOff: 'Фото с сервера не дочиталось.',
  notJson: 'Сервер вернул непонятный ответ. Повторите вход.',
  status: (status: number) => `Сервер ответил HTTP ${status}.`,
  notJsonFailure: (status: number) => `Сервер ответил HTTP ${status}. Повторите проверку позже.`,
}

export interface Line {
  apiBase: string
  fetchImpl: typeof fetch
  online: () => boolean
  /** Whether the last exchange got an answer. */
  isReachable: boolean
}

export type AnyAnswer = JsonAnswer | BinaryAnswer | RawAnswer
export interface Sending extends SendOptions {
  binary?: boolean
  response?: boolean
  timeoutMs: number
}

/** An authorised request. Rejects only when no whole answer came. */
export async function sendOnce(
  line: Line,
  path: string,
  token: string | null,
  sending: Sending,
): Promise<AnyAnswer> {
  const { method = 'GET', headers = {}, body, binary, response: isRaw } = sending
  const { timeoutMs, needsNoWords, onAnswer } = sending
  return withinTime(timeoutMs, async ({ signal, whole }) => {
    const begun = await fetched(line, path, {
      method,
      headers: { ...headers, ...(token && { Authorization: `Bearer ${token}` }) },
      ...(body !== undefined && { body }),
      signal,
    })
    onAnswer?.()
    const response = await whole(begun).catch((cause) => {
      const message = signal.aborted ? TEXT.late : binary ? TEXT.photoCutOff : TEXT.cutOff
      throw new SessionError(message, { code: 'unreachable', cause })
    })
    if (await isForeign(response)) {
      line.isReachable = false
      throw new SessionError(TEXT.cutOff, { code: 'unreachable' })
    }
    if (isRaw) return rawAnswer(response)
    return binary ? binaryAnswer(response) : jsonAnswer(response, needsNoWords)
  })
}

/**
 * The service gives each refusal as JSON. A page in its place is a proxy's, which knows nothing of
 * employees and estimates; only that a request is too large will still be true the next time.
 */
async function isForeign(response: Response): Promise<boolean> {
  const { ok, status } = response
  return !ok && status !== 413 && parsed(await response.clone().text()) === null
}

/** A call of the sign-in itself; any refusal of the service rejects with its sentence. */
export async function signInCall(
  line: Line,
  path: string,
  { token, body }: { token?: string | null; body?: Record<string, unknown> } = {},
): Promise<Record<string, unknown>> {
  const request: RequestInit = {
    method: body ? 'POST' : 'GET',
    headers: {
      ...(body && { 'Content-Type': 'application/json' }),
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    ...(body && { body: JSON.stringify(body) }),
  }
  const { status, ok, text } = await withinTime(SIGN_IN_TIMEOUT_MS, async ({ signal, whole }) => {
    const response = await line.fetchImpl(line.apiBase + path, {
      ...request,
      credentials: 'omit',
      signal,
    })
    line.isReachable = true
    return { status: response.status, ok: response.ok, text: await (await whole(response)).text() }
  })
  const answer = parsed(text)
  if (!answer) {
    const message = ok ? TEXT.notJson : TEXT.notJsonFailure(status)
    throw new SessionError(message, { foreignStatus: status })
  }
  if (ok) return answer
  throw new SessionError(textOf(answer.error) || TEXT.status(status), { status })
}

/** None when the service gave no answer, also where a proxy gave one in its place. */
export function statusOf(error: unknown): number | undefined {
  return error instanceof SessionError ? error.status : undefined
}

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : ''
}

async function fetched(line: Line, path: string, request: RequestInit): Promise<Response> {
  try {
    const response = await line.fetchImpl(line.apiBase + path, { ...request, credentials: 'omit' })
    line.isReachable = true
    return response
  } catch (cause) {
    line.isReachable = false
    const code = line.online() ? 'unreachable' : 'offline'
    throw new SessionError(TEXT.unreachable, { code, cause })
  }
}

async function jsonAnswer(response: Response, needsNoWords = false): Promise<JsonAnswer> {
  const { ok, status } = response
  const text = await response.text()
  const data = parsed(text)
  if (!data && ok && !(needsNoWords && isWordless(text)))
    throw new SessionError(TEXT.cutOff, { code: 'unreachable' })
  return { ok, status, data: data ?? {} }
}

async function binaryAnswer(response: Response): Promise<BinaryAnswer> {
  const { ok, status } = response
  if (!ok) return { ok, status }
  const mime = response.headers.get('content-type') || 'image/jpeg'
  if (mime.startsWith('text/')) throw new SessionError(TEXT.photoCutOff, { code: 'unreachable' })
  const bytes = new Uint8Array(await response.arrayBuffer())
  return { ok, status, base64: bytesToBase64(bytes), mime }
}

async function rawAnswer(response: Response): Promise<RawAnswer> {
  const { ok, status, headers } = response
  const bytes = new Uint8Array(await response.arrayBuffer())
  return { ok, status, bytes, headers: Object.fromEntries(headers) }
}

function parsed(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    return isObject(value) ? value : null
  } catch {
    return null
  }
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
