// What anybody may ask the service: neither cookie nor token goes along, even where an employee is signed in.

import { withinTime } from './transfer-time.ts'

const TIMEOUT_MS = 20_000

/** Answers once all of the body is here, as a large model's is after a minute on a bad line. */
export function fetchAsNobody(
  address: string | URL,
  { method = 'GET', body }: Pick<RequestInit, 'method' | 'body'> = {},
): Promise<Response> {
  return withinTime(TIMEOUT_MS, async ({ signal, whole }) => {
    const answer = await fetch(address, {
      method,
      credentials: 'omit',
      signal,
      ...(body && { body, headers: { 'Content-Type': 'application/json' } }),
    })
    return whole(answer)
  })
}
