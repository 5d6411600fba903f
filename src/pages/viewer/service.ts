// Requests to the service, which knows the client by the link alone.

import { fetchAsNobody } from '../../data/fetch-as-nobody.ts'
import { state } from './state.ts'

type ReleaseRequest = Pick<RequestInit, 'method' | 'body'>

/** `path` follows the address of the opened release. */
export function requestRelease(path = '', options: ReleaseRequest = {}): Promise<Response> {
  const address = `/api/three-d-releases/${encodeURIComponent(state.page.token)}${path}`
  return (state.page.bridge?.fetch ?? fetchAsNobody)(address, options)
}

/** The reason that an answer gives; null where it says nothing that could be shown. */
export const sentenceIn = (error: unknown) => (typeof error === 'string' && error ? error : null)

/** The address of a file that the service offers, such as a catalogue model. */
export const resourceUrl = (path: string): string => state.page.bridge?.resourceUrl(path) ?? path
