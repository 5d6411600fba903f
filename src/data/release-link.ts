// The address under which a client opens a released room. The viewer writes it and the phone's host
// compares it as text, so both take it from here.

const TEXT = {
  needsHttps: 'Для клиента нужна HTTPS-ссылка.',
  badToken: 'Неверная версия комнаты.',
}
const OWN_MACHINE = ['localhost', '127.0.0.1', '[::1]']

interface Setting {
  /** Only the simulated phone says so: its service stands on the same machine, without HTTPS. */
  isSimulated?: boolean
}

/** Throws a sentence for the employee. */
export function viewerReleaseUrl(
  apiBase: unknown,
  token: unknown,
  { isSimulated = false }: Setting = {},
): string {
  const base = addressOf(apiBase)
  const isLocalTrial =
    isSimulated && base?.protocol === 'http:' && OWN_MACHINE.includes(base.hostname)
  if (!base || (base.protocol !== 'https:' && !isLocalTrial) || base.username || base.password)
    throw new Error(TEXT.needsHttps)
  if (!/^[a-zA-Z0-9_-]{16,200}$/.test(String(token ?? ''))) throw new Error(TEXT.badToken)
  return `${base.origin}/viewer.html?${new URLSearchParams({ release: String(token) })}`
}

export { viewerReleaseUrl as viewerShareLink }

function addressOf(value: unknown): URL | null {
  try {
    return new URL(String(value ?? ''))
  } catch {
    return null
  }
}
