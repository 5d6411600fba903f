// The browser's `fetch` for the client's viewer, which reaches released rooms and nothing else, and is
// known to nobody.

const RELEASES = '/api/three-d-releases/'

const TEXT = {
  onlyReleases: 'Просмотрщик работает только с публичной версией комнаты.',
  noConnection: 'Нет связи с сервером. Проверьте интернет и повторите.',
}

interface ReleaseFetchOptions {
  apiBase: string
  fetchImpl?: typeof fetch
  timeoutMs?: number
}

export function createReleaseFetch({
  apiBase,
  fetchImpl = (...request) => fetch(...request),
  timeoutMs = 20_000,
}: ReleaseFetchOptions) {
  const { origin } = new URL(apiBase)
  return async (
    input: string,
    { method = 'GET', body }: Pick<RequestInit, 'method' | 'body'> = {},
  ): Promise<Response> => {
    const address = new URL(input, `${origin}/`)
    if (address.origin !== origin || !address.pathname.startsWith(RELEASES))
      throw new Error(TEXT.onlyReleases)
    const exchange = new AbortController()
    const timer = setTimeout(() => exchange.abort(), timeoutMs)
    try {
      const answer = await fetchImpl(address, {
        method,
        credentials: 'omit',
        signal: exchange.signal,
        ...(body && { body, headers: { 'Content-Type': 'application/json' } }),
      })
      // Read within the same limit: a body may stop coming as well as an answer.
      const bytes = await answer.arrayBuffer()
      const { status, headers } = answer
      return new Response(bytes.byteLength > 0 ? bytes : null, { status, headers })
    } catch (cause) {
      throw new Error(TEXT.noConnection, { cause })
    } finally {
      clearTimeout(timer)
    }
  }
}
