// One JSON request from a web page to the company's service, with the page's own session cookie.

import { answerBody } from './answer-body.ts'
import { apiUrl } from './data-source/api-url.ts'

export interface ServiceAnswer<Data extends object = Record<string, unknown>> {
  ok: boolean
  /** 0: there was no answer at all. */
  status: number
  /** Empty when the answer was no JSON. `error` is a sentence that may be shown as it is. */
  data: Partial<Data> & { error?: string }
}

export const JSON_HEADERS = { 'Content-Type': 'application/json' }

export interface ServiceRequest {
  method?: string
  headers?: Record<string, string>
  /** An object travels as JSON. */
  body?: object
}

/**
 * Never throws. Without a connection there is no `error` text, since the browser's own is English:
 * every screen then shows its own sentence.
 */
export async function requestService<Data extends object = Record<string, unknown>>(
  path: string,
  { method = 'GET', headers = {}, body }: ServiceRequest = {},
): Promise<ServiceAnswer<Data>> {
  try {
    const response = await fetch(apiUrl(path), {
      method,
      headers: { ...(body && JSON_HEADERS), ...headers },
      credentials: 'same-origin',
      ...(body && { body: JSON.stringify(body) }),
    })
    const data = (await answerBody(response)) as ServiceAnswer<Data>['data'] | null
    // A guest network answers everything with its own sign-in page, and calls that a success.
    return { ok: response.ok && data !== null, status: response.status, data: data ?? {} }
  } catch {
    return { ok: false, status: 0, data: {} }
  }
}
