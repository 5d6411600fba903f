// Requests to the service, which knows the client by the link alone: neither cookie nor token goes along, even
// where an employee is signed in.

import { state } from './state.ts'

const TIMEOUT_MS = 20_000

type ReleaseRequest = Pick<RequestInit, 'method' | 'body'>

/** `path` follows the address of the opened release. */
export function requestRelease(path = '', options: ReleaseRequest = {}): Promise<Response> {
  const address = `/api/three-d-releases/${encodeURIComponent(state.page.token)}${path}`
  return (state.page.bridge?.fetch ?? fetchAsNobody)(address, options)
}

/** The limit holds for the body too, which may stop coming half-way. */
export function fetchAsNobody(address: string, { method = 'GET', body }: ReleaseRequest = {}) {
  return fetch(address, {
    method,
    credentials: 'omit',
    signal: AbortSignal.timeout(TIMEOUT_MS),
    ...(body && { body, headers: { 'Content-Type': 'application/json' } }),
  })
}

/** The reason that an answer gives; null where it says nothing that could be shown. */
export const sentenceIn = (error: unknown) => (typeof error === 'string' && error ? error : null)

/** Of a file that the service offers, such as a catalogue model. */
export const resourceUrl = (path: string): string => state.page.bridge?.resourceUrl(path) ?? path
