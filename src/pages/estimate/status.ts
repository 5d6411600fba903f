// Tells at every moment whether the open estimate is stored and whether the service has it: the sync
// indicator in the navigation bar, and the warning at the totals.

import { syncIndicatorState } from '../../core/company-status.ts'
import { createLatest } from '../../data/latest.ts'
import type { SyncStatus } from '../../data/sync/types.ts'
import { $, byId, el, icon, joinedParts } from '../../widgets/dom.ts'
import { isSyncConflictOpen, refreshConflictPanel } from './saving/conflict-host.ts'
import { isOnPhone, isOnWeb } from './session.ts'
import { state } from './state.ts'
import { isFailureSaid } from './status-lines.ts'

const TEXT = {
  queueUnknown: 'Не удалось проверить очередь синхронизации.',
  revision: (revision: number) => `Версия ${revision}.`,
  connected: 'Подключение проверено.',
  notConnected: 'Подключение ещё не проверено.',
  build: (build: string) => `Сборка ${build}.`,
}

// ---- The warning at the totals ----

/** What the phone store says about totals that it could not compute; the web has no such case. */
export function setSummaryWarning(warning?: string) {
  const text = (isOnPhone() && warning) || ''
  const line = $('#summary-warning') ?? (text ? addSummaryWarning() : null)
  if (!line) return
  line.textContent = text
  line.hidden = text === ''
}

function addSummaryWarning() {
  const line = el('p', { id: 'summary-warning', className: 'estimate-save-status', role: 'status' })
  const footer = $('.estimate-summary-footer')
  if (footer) footer.append(line)
  else byId('save-status').after(line)
  return line
}

// ---- The sync indicator ----

/** What the phone's queue last said, and about which estimate. */
let queue: { id: string | null; status: SyncStatus | null; text: string } | null = null
const latestAnswer = createLatest()

export async function renderSyncStatus(): Promise<void> {
  const isNewest = latestAnswer()
  const { id } = state
  // One step of saving asks several times in a row; the last one sees where it ended.
  await Promise.resolve()
  if (!isNewest()) return
  const answer = await askQueue(id)
  if (!isNewest() || id !== state.id) return
  queue = { id, ...answer }
  drawSyncStatus()
  void refreshConflictPanel().then(drawSyncStatus)
}

async function askQueue(id: string | null) {
  const { sync } = state.dataSource
  if (!sync || id === null) return { status: null, text: '' }
  try {
    const [status, text] = await Promise.all([sync.statusFor(id), sync.statusText(id)])
    return { status, text }
  } catch {
    return { status: null, text: TEXT.queueUnknown }
  }
}

function drawSyncStatus() {
  const menu = syncMenu()
  const status = queue?.id === state.id ? queue.status : null
  const indicator = syncIndicatorState({
    state: status?.state ?? (isOnDevice() || state.id === null ? 'local' : 'synced'),
    busy: state.saving || isBeingSent(),
    hasUnsaved: state.hasUnsaved,
    conflict: state.conflict || isSyncConflictOpen(),
    reachable: isReachable(),
    attachments: status?.attachments ?? null,
    failed: isFailureSaid(),
  })
  const toggle = $('.ui-sync', menu) as HTMLElement
  if (toggle.dataset.state !== indicator.state) {
    toggle.dataset.state = indicator.state
    toggle.ariaLabel = indicator.text
    toggle.title = indicator.text
    toggle.replaceChildren(icon(indicator.icon))
  }
  const line = byId('sync-status')
  const sentences = [indicator.text, ...syncDetails()].filter(Boolean)
  if (line.textContent !== sentences.join(' ')) line.replaceChildren(...joinedParts(sentences, ' '))
}

/** On the phone, and in the test mode, which stores nothing at all. */
const isOnDevice = () => !isOnWeb()

/** A phone may call itself online where no request gets through. */
export const isReachable = () =>
  isOnDevice() ? state.dataSource.networkSession?.status.reachable === true : navigator.onLine

function isBeingSent() {
  const { sync } = state.dataSource
  return sync?.busy === true && state.id !== null && sync.activeEstimateId === state.id
}

function syncDetails(): string[] {
  const { networkSession: session } = state.dataSource
  // Without a network nothing is asked, and the last answer would count on.
  const isChecked = navigator.onLine && isReachable() && session?.status.authenticated === true
  const connection = isChecked ? TEXT.connected : TEXT.notConnected
  const { KORVANT_DEBUG_UI: isDebug, KORVANT_BUILD: build } = window
  return [
    queue?.id === state.id ? queue.text : '',
    state.revision ? TEXT.revision(state.revision) : '',
    isOnDevice() ? connection : '',
    isDebug === true && build ? TEXT.build(build) : '',
  ]
}

/** The save-status line lives in this menu from its first drawing on. */
function syncMenu(): HTMLElement {
  const menu = $('#estimate-sync-menu') ?? createSyncMenu()
  // A page that went offline while it started had no navigation bar yet.
  const bar = $('.mobile-estimate-navigation') ?? $('.estimate-header')
  if (bar && !bar.contains(menu)) bar.insertBefore(menu, $('#estimate-actions-menu', bar))
  return menu
}

function createSyncMenu() {
  const line = byId('save-status')
  const menu = el(
    'details',
    { id: 'estimate-sync-menu', className: 'estimate-sync-menu' },
    el('summary', { className: 'ui-btn ui-btn--icon ui-sync' }),
    el(
      'div',
      { className: 'estimate-sync-details' },
      line,
      el('p', { id: 'sync-status', role: 'status' }),
    ),
  )
  // Typing and refused saves change this line and nothing else; "sent" must not stand above them.
  new MutationObserver(drawSyncStatus).observe(line, { childList: true })
  return menu
}
