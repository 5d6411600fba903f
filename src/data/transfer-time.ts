// How long a request may take before it counts as unanswered.

const BASE_TIMEOUT_MS = 20_000
const MAX_TIMEOUT_MS = 300_000
const CHARACTERS_PER_MS = 32

/** A bad mobile network carries some 32 characters a millisecond. */
export function transferTimeoutMs(bodyLength: number): number {
  const extraMs = Math.ceil(Math.max(0, bodyLength) / CHARACTERS_PER_MS)
  return Math.min(MAX_TIMEOUT_MS, BASE_TIMEOUT_MS + extraMs)
}
