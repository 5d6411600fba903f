// One JSON request from a web page to the company's service, with the page's own session cookie.

import { answerBody } from './answer-body.ts'
import { apiUrl } from './data-source/api-url.ts'
import type { SourceResult } from './data-source/contract.ts'
import { opId } from './ids.ts'
import { type Exchange, transferTimeoutMs, withinTime } from './transfer-time.ts'

export const JSON_HEADERS = { 'Content-Type': 'application/json' }

export interface ServiceRequest {
  method?: string
  headers?: Record<string, string> | undefined
  /** An object travels as JSON; a blob holds the text of one that is too large to write here. */
  body?: object
  /** The same for every repetition, so that the service carries a write out once. */
  idempotencyKey?: string | undefined
  /** Ends the request, which then counts as unanswered. */
  signal?: AbortSignal
  /** Until the answer begins: for work that takes the service longer than a connection may be silent. */
  timeoutMs?: number
  /** Of a page that stands in another one: that page's way to the service, with its credentials. */
  send?: ((path: string, options: RequestInit) => Promise<Response>) | undefined
}

/**
 * Never throws. Without an answer there is no `error` text, since the browser's own is English: every
 * screen then shows its own sentence.
 */
export async function requestService<Data extends object = Record<string, unknown>>(
  path: string,
  {
    method = 'GET',
    headers,
    body,
    idempotencyKey,
    signal,
    timeoutMs,
    send = sendDirectly,
  }: ServiceRequest = {},
): Promise<SourceResult<Data>> {
  const text = body instanceof Blob ? body : body && JSON.stringify(body)
  const length = text instanceof Blob ? text.size : (text?.length ?? 0)
  const exchange = async ({ signal: ending, whole }: Exchange) => {
    const response = await send(path, {
      method,
      headers: {
        ...(text && JSON_HEADERS),
        // A browser may repeat a request by itself when the connection breaks.
        ...(method !== 'GET' && { 'Idempotency-Key': idempotencyKey ?? opId() }),
        ...headers,
      },
      credentials: 'same-origin',
      signal: ending,
      ...(text && { body: text }),
    })
    return resultOf<Data>(await whole(response))
  }
  return withinTime(timeoutMs ?? transferTimeoutMs(length), exchange, signal).catch(unanswered)
}

async function resultOf<Data extends object>(response: Response): Promise<SourceResult<Data>> {
  const { ok, status } = response
  const data = (await answerBody(response)) as SourceResult<Data>['data'] | null
  // A guest network answers everything with its own sign-in page, and calls that a success.
  if (!data) return ok ? unanswered() : { ok, status, data: {} }
  // Only a sentence can be shown as the reason.
  if (typeof data.error !== 'string') delete data.error
  return { ok, status, data }
}

/** What the service says of a request once and for all; each other refusal may be gone at the next try. */
const FINAL_REFUSALS = [400, 404, 409, 413]

/**
 * Nobody knows whether the service has carried the request out: it did not answer, or a gateway gave up
 * waiting for it. Only the same request under the same key tells; and when that one fails for a reason of its
 * own (`isRepeated`), the first may have arrived all the same.
 */
export const mayHaveArrived = ({ status }: { status: number }, isRepeated = false): boolean =>
  [0, 502, 503, 504].includes(status) ||
  (isRepeated && status >= 400 && !FINAL_REFUSALS.includes(status))

const sendDirectly: ServiceRequest['send'] & object = (path, options) =>
  fetch(apiUrl(path), options)

const unanswered = () => ({ ok: false, status: 0, data: {} })
