// One exchange with the service: a request, a time limit, and the answer as its caller reads it.
// Knows nothing of tokens beyond the one it is given.

import { isObject } from '../../core/unknown-values.ts'
import { bytesToBase64 } from '../base64.ts'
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
  { method = 'GET', headers = {}, body, binary, response: isRaw, timeoutMs }: Sending,
): Promise<AnyAnswer> {
  return withinTime(timeoutMs, async (signal) => {
    const response = await fetched(line, path, {
      method,
      headers: { ...headers, ...(token && { Authorization: `Bearer ${token}` }) },
      ...(body !== undefined && { body }),
      signal,
    })
    if (isRaw) return rawAnswer(response, signal)
    return binary ? binaryAnswer(response) : jsonAnswer(response)
  })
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
  const { status, ok, text } = await withinTime(SIGN_IN_TIMEOUT_MS, async (signal) => {
    const response = await line.fetchImpl(line.apiBase + path, {
      ...request,
      credentials: 'omit',
      signal,
    })
    line.isReachable = true
    return { status: response.status, ok: response.ok, text: await response.text() }
  })
  const answer = parsed(text)
  if (!answer) throw new SessionError(ok ? TEXT.notJson : TEXT.notJsonFailure(status), { status })
  if (ok) return answer
  throw new SessionError(textOf(answer.error) || TEXT.status(status), { status })
}

/** None when no answer came. */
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

async function jsonAnswer(response: Response): Promise<JsonAnswer> {
  const { ok, status } = response
  const text = await response.text().catch(() => '')
  const data = parsed(text)
  if (!data && ok) throw new SessionError(TEXT.cutOff, { code: 'unreachable' })
  return { ok, status, data: data ?? {} }
}

async function binaryAnswer(response: Response): Promise<BinaryAnswer> {
  const { ok, status } = response
  if (!ok) return { ok, status }
  try {
    const bytes = new Uint8Array(await response.arrayBuffer())
    const mime = response.headers.get('content-type') || 'image/jpeg'
    return { ok, status, base64: bytesToBase64(bytes), mime }
  } catch (cause) {
    throw new SessionError(TEXT.photoCutOff, { code: 'unreachable', cause })
  }
}

async function rawAnswer(response: Response, signal: AbortSignal): Promise<RawAnswer> {
  const { ok, status, headers } = response
  try {
    const bytes = new Uint8Array(await response.arrayBuffer())
    return { ok, status, bytes, headers: Object.fromEntries(headers) }
  } catch (cause) {
    const message = signal.aborted ? TEXT.late : TEXT.cutOff
    throw new SessionError(message, { code: 'unreachable', cause })
  }
}

/** The limit covers the whole exchange: a body may stop coming as well as an answer. */
async function withinTime<Result>(
  timeoutMs: number,
  exchange: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), timeoutMs)
  try {
    return await exchange(controller.signal)
  } finally {
    clearTimeout(timer)
  }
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
