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
  /** Whether it was done is all that has to be told: an answer without a body will do, and so will one word. */
  needsNoWords?: boolean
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
    needsNoWords = false,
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
    return resultOf<Data>(await whole(response), needsNoWords)
  }
  return withinTime(timeoutMs ?? transferTimeoutMs(length), exchange, signal).catch(unanswered)
}

async function resultOf<Data extends object>(
  response: Response,
  needsNoWords: boolean,
): Promise<SourceResult<Data>> {
  const { ok, status } = response
  const data = (await answerBody(response, needsNoWords)) as SourceResult<Data>['data'] | null
  // A guest network answers everything with its own sign-in page, and calls that a success.
  if (!data) return ok ? unanswered() : { ok, status, data: {}, isForeign: true }
  // Only a sentence can be shown as the reason.
  if (typeof data.error !== 'string') delete data.error
  return { ok, status, data }
}

// ---- What an answer tells ----

type Answer = Pick<SourceResult, 'status'> & Partial<SourceResult>

/** Whether the service itself answers so: a gateway's own page tells nothing of an estimate or a session. */
export const isServiceStatus = ({ status, isForeign }: Answer, said: number): boolean =>
  status === said && !isForeign

/** What has become of a write, and with that what goes out next. */
export type Fate =
  | 'done'
  /** The service does not take it as it is. */
  | 'refused'
  /** It was not carried out, but the same may pass a little later. */
  | 'delayed'
  /** It may have been carried out: it goes again as it was, under its key and before anything newer. */
  | 'unanswered'
  /** It may have been, too; but newer input goes in its place, or one bad text would lock out its correction. */
  | 'stuck'

const MAX_TRIES = 5

/** `tries` counts how often this very request went out: a later one that fails tells nothing of the first. */
export function fateOf(answer: Answer, tries = 1): Fate {
  const { ok, status, isForeign } = answer
  if (ok) return 'done'
  if ([400, 409, 413].includes(status) || isServiceStatus(answer, 404)) return 'refused'
  const isUnheard = status === 0 || status === 408 || status >= 500
  if (!isUnheard && tries === 1) return isForeign || status === 429 ? 'delayed' : 'refused'
  return status === 500 || tries >= MAX_TRIES ? 'stuck' : 'unanswered'
}

/** For requests that are the same at each try, such as a photo's: the key stays as long as this holds. */
export const mayHaveArrived = (answer: Answer, isRepeated = false): boolean =>
  ['unanswered', 'stuck'].includes(fateOf(answer, isRepeated ? 2 : 1))

const sendDirectly: ServiceRequest['send'] & object = (path, options) =>
  fetch(apiUrl(path), options)

const unanswered = () => ({ ok: false, status: 0, data: {} })
