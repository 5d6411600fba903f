// What the screens say about saving and about AI visualisation, so that the web, the phone and the 3D
// pages use the same words. The service alone decides what an employee may really do.

export interface SyncIndicator {
  state: 'error' | 'progress' | 'pending' | 'ok'
  /** A drawing of the page's icon sheet. */
  icon: `sync-${SyncIndicator['state']}`
  text: string
}

export interface SyncFacts {
  /** How far the open estimate has come: `local`, `pending`, `sending`, `synced`, … */
  state?: string
  busy?: boolean
  hasUnsaved?: boolean
  conflict?: boolean
  reachable?: boolean
  attachments?: { photos: number; uploaded: number; failed: number } | null
  /** The status line reports a failure right now. */
  failed?: boolean
}

const SYNC_TEXT: Record<SyncIndicator['state'], string> = {
  error: 'Ошибка синхронизации',
  progress: 'Отправляется',
  pending: 'Ждёт связи или отправки',
  ok: 'Сохранено и отправлено',
}

export function syncIndicatorState(facts: SyncFacts = {}): SyncIndicator {
  const state = worstState(facts)
  return { state, icon: `sync-${state}`, text: SYNC_TEXT[state] }
}

function worstState(facts: SyncFacts): SyncIndicator['state'] {
  const { state = 'local', attachments } = facts
  if (facts.conflict || facts.failed || state === 'error' || state === 'conflict') return 'error'
  if (attachments?.failed) return 'error'
  if (facts.busy || state === 'sending') return 'progress'
  if (facts.hasUnsaved || state !== 'synced' || !facts.reachable) return 'pending'
  return attachments && attachments.uploaded < attachments.photos ? 'pending' : 'ok'
}

export interface AiAvailabilityResult {
  available: boolean
  code: 'login' | 'closed' | 'offline' | 'ready'
  text: string
}

const AI_TEXT: Record<AiAvailabilityResult['code'], string> = {
  login: 'Войдите в компанию, чтобы создавать ИИ-визуализации.',
  closed: 'ИИ-визуализация для этой компании не подключена.',
  offline: 'ИИ-визуализация ждёт подключения к серверу.',
  ready: 'ИИ-визуализация доступна.',
}

interface AiFacts {
  authenticated?: boolean | undefined
  reachable?: boolean | undefined
  /** Whether the company's record allows AI; until that has come, it counts as allowed. */
  authorized?: boolean | undefined
}

export function aiAvailability({
  authenticated = false,
  reachable = false,
  authorized = true,
}: AiFacts = {}): AiAvailabilityResult {
  const reached = reachable ? 'ready' : 'offline'
  const open = authorized ? reached : 'closed'
  const code = authenticated ? open : 'login'
  return { available: code === 'ready', code, text: AI_TEXT[code] }
}
