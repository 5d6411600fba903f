// Tells at every moment whether the open estimate is stored and whether the service has it, and over the
// order list the same of all: the sync indicator in the navigation bar.

import { type SyncFacts, syncIndicatorState } from '../../core/company-status.ts'
import { createLatest } from '../../data/latest.ts'
import type { SyncFacade, SyncSummary } from '../../data/sync/types.ts'
import { $, byId, el, icon, joinedParts } from '../../widgets/dom.ts'
import { summaryLine } from '../../widgets/phone-account/texts.ts'
import { onlyInList, onlyInOrder } from './only-here.ts'
import { isSyncConflictOpen, refreshConflictPanel } from './saving/conflict-host.ts'
import type { CopyOfEstimate } from './saving/copies.ts'
import { unstoredInput } from './saving/recovery.ts'
import { isAuthenticated, isOnWeb } from './session.ts'
import { state } from './state.ts'
import { isFailureSaid, isNoNewsOverList } from './status-lines.ts'

const TEXT = {
  queueUnknown: 'Не удалось проверить очередь синхронизации.',
  revision: (revision: number) => `Версия ${revision}.`,
  connected: 'Подключение проверено.',
  notConnected: 'Подключение ещё не проверено.',
  build: (build: string) => `Сборка ${build}.`,
}

const isOverList = () => byId('estimate-shell').dataset.screen === 'orders'

/** What the indicator speaks of: the open estimate or, over their list, all of them. */
const subject = () => (isOverList() ? 'all estimates' : state.id)

interface QueueAnswer extends Pick<SyncFacts, 'state' | 'attachments'> {
  text: string
  /** Only over the order list: the input that no store has. */
  input?: CopyOfEstimate[]
}

/** What the stores last said, and of what. */
let queue: (QueueAnswer & { subject: string | null }) | null = null
const latestAnswer = createLatest()

export async function renderSyncStatus(): Promise<void> {
  const isNewest = latestAnswer()
  // One step of saving asks several times in a row; the last one sees where it ended.
  await Promise.resolve()
  if (!isNewest()) return
  const asked = subject()
  const answer = await askQueue()
  if (!isNewest() || asked !== subject()) return
  queue = { subject: asked, ...answer }
  drawSyncStatus()
  void refreshConflictPanel().then(drawSyncStatus)
}

async function askQueue(): Promise<QueueAnswer> {
  const { id, dataSource } = state
  const { sync } = dataSource
  try {
    if (isOverList()) return { input: await unstoredInput(), ...(await askOfAll(sync)) }
    if (!sync || id === null) return { text: '' }
    const [status, text] = await Promise.all([sync.statusFor(id), sync.statusText(id)])
    return { ...status, text }
  } catch {
    return { text: TEXT.queueUnknown }
  }
}

async function askOfAll(sync: SyncFacade | undefined): Promise<QueueAnswer> {
  if (!sync) return { text: '' }
  const { dataSource, moduleKey } = state
  const [summary, localOnly = 0] = await Promise.all([
    sync.summary(),
    dataSource.countLocalOnly?.(moduleKey),
  ])
  const { photosRefused: failed } = summary
  return {
    state: stateOfAll(summary, localOnly),
    attachments: { photos: failed, uploaded: 0, failed },
    text: summaryLine(summary, localOnly),
  }
}

function stateOfAll({ counts, deletionsPending, accessReview }: SyncSummary, localOnly: number) {
  if (counts.conflict || counts.error) return 'error'
  const waiting = [counts.pending, counts.local, deletionsPending, accessReview, localOnly]
  return waiting.some(Boolean) ? 'pending' : 'synced'
}

function drawSyncStatus() {
  const menu = syncMenu()
  const answer = queue?.subject === subject() ? queue : null
  const ofAll = isOverList()
  const here = ofAll ? onlyInList(answer?.input ?? []) : onlyInOrder()
  const indicator = syncIndicatorState({
    state: answer?.state ?? (isOnService() ? 'synced' : 'local'),
    busy: state.saving || here.isSending || isBeingSent(),
    hasUnsaved: here.hasInput,
    conflict: state.conflict || isSyncConflictOpen(),
    reachable: isReachable(),
    attachments: answer?.attachments ?? here.attachments,
    // Over the list a paper that could not be made says nothing of how far the orders are stored.
    failed: here.hasUnstored || (isFailureSaid() && (!ofAll || state.hasUnsaved)),
  })
  const toggle = $('.ui-sync', menu) as HTMLElement
  if (toggle.dataset.state !== indicator.state) {
    toggle.dataset.state = indicator.state
    toggle.ariaLabel = indicator.text
    toggle.title = indicator.text
    toggle.replaceChildren(icon(indicator.icon))
  }
  byId('save-status').hidden = ofAll && isNoNewsOverList()
  const line = byId('sync-status')
  const details = [answer?.text ?? '', ...here.sentences, ...syncDetails()]
  const sentences = [indicator.text, ...details].filter(Boolean)
  if (line.textContent !== sentences.join(' ')) line.replaceChildren(...joinedParts(sentences, ' '))
}

/** Whether there is anything for the service to have: over the order list only for who is signed in. */
const isOnService = () => isOnWeb() && (isOverList() ? isAuthenticated() : state.id !== null)

/** On the phone, and in the test mode, which stores nothing at all. */
const isOnDevice = () => !isOnWeb()

/** A phone may call itself online where no request gets through. */
export const isReachable = () =>
  isOnDevice() ? state.dataSource.networkSession?.status.reachable === true : navigator.onLine

function isBeingSent() {
  const { sync } = state.dataSource
  const sent = sync?.busy ? sync.activeEstimateId : null
  return sent !== null && (isOverList() || sent === state.id)
}

function syncDetails(): string[] {
  const { networkSession: session } = state.dataSource
  // Without a network the service is not asked, and its last answer would count on.
  const isChecked = navigator.onLine && isReachable() && session?.status.authenticated === true
  const connection = isChecked ? TEXT.connected : TEXT.notConnected
  const { KORVANT_DEBUG_UI: isDebug, KORVANT_BUILD: build } = window
  return [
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
  // Typing and refused saves change this line alone: the indicator must not go on saying "sent" above it.
  new MutationObserver(drawSyncStatus).observe(line, { childList: true })
  const lookAgain = () => void renderSyncStatus()
  window.addEventListener('storage', lookAgain) // Input that another tab has left, or has stored since.
  const followScreen = new MutationObserver(lookAgain)
  followScreen.observe(byId('estimate-shell'), { attributeFilter: ['data-screen'] })
  return menu
}
