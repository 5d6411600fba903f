// How long an exchange with the service may take before it counts as unanswered.

const BASE_TIMEOUT_MS = 20_000
const MAX_TIMEOUT_MS = 300_000
const CHARACTERS_PER_MS = 32
const SILENCE_MS = 20_000

/** A bad mobile network carries some 32 characters a millisecond. */
export function transferTimeoutMs(bodyLength: number): number {
  const extraMs = Math.ceil(Math.max(0, bodyLength) / CHARACTERS_PER_MS)
  return Math.min(MAX_TIMEOUT_MS, BASE_TIMEOUT_MS + extraMs)
}

export interface Exchange {
  signal: AbortSignal
  /** The answer once all of its body is here. Rejects when that stops coming. */
  whole(response: Response): Promise<Response>
}

/**
 * Ends an exchange that gets no answer within the limit. An answer that has begun may take as long as it
 * needs, as a company's list of orders does on a bad line, and ends when that line falls silent.
 */
export async function withinTime<Result>(
  limitMs: number,
  carryOut: (exchange: Exchange) => Promise<Result>,
  asker?: AbortSignal,
): Promise<Result> {
  const exchange = new AbortController()
  const end = () => exchange.abort()
  let dueAt = performance.now() + limitMs
  let timer = setTimeout(endWhenDue, limitMs)

  function endWhenDue() {
    const leftMs = dueAt - performance.now()
    if (leftMs > 0) timer = setTimeout(endWhenDue, leftMs)
    else end()
  }

  async function whole(response: Response): Promise<Response> {
    // A copy of the answer is read: the answer itself stays as it came, and whoever watches the network finds its body.
    const reader = response.clone().body?.getReader()
    if (!reader) return response
    for (;;) {
      dueAt = performance.now() + SILENCE_MS
      const { done } = await reader.read()
      if (done) return response
    }
  }

  asker?.addEventListener('abort', end)
  if (asker?.aborted) end()
  try {
    return await carryOut({ signal: exchange.signal, whole })
  } finally {
    clearTimeout(timer)
    asker?.removeEventListener('abort', end)
  }
}
