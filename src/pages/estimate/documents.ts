// Puts documents into the editor: a new estimate, a stored one, a duplicate. Whoever switches passes
// flushBeforeSwitch first, which saves the input or lets the employee leave it knowingly.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type { StoredEstimate } from '../../data/data-source/contract.ts'
import {
  cloneRoomWithoutAttachments,
  localDraftDecision,
} from '../../data/data-source/decisions.ts'
import { localId } from '../../data/ids.ts'
import { setAddressParameter } from './address.ts'
import { renderAll } from './editor.ts'
import { byId, hideNotice, setQuietStatus, setSaveStatus } from './elements.ts'
import { showCurrentEstimateOption } from './estimate-select.ts'
import { emptyDraft, orderNumberOf } from './facts.ts'
import { updatePrintLink } from './offered-actions.ts'
import { operations } from './operations.ts'
import {
  clearLocalDraft,
  isDraftMeaningful,
  type LocalDraftCopy,
  readLocalDraft,
  removeRecoveryBanner,
  showRecoveryBanner,
  writeLastEstimateId,
  writeWaitingDraft,
} from './recovery.ts'
import { loadEstimateReleases } from './releases.ts'
import { clearAddedRoomNotices } from './rooms/lifecycle.ts'
import { refreshFeaturesValidation } from './rooms/rooms.ts'
import {
  cancelAutosave,
  canSaveEstimates,
  hasPendingInput,
  saveAndSettle,
  scheduleSave,
} from './saving.ts'
import { authHeaders, isAuthenticated, signedInAs } from './session.ts'
import { openDraft, state } from './state.ts'

const TEXT = {
  newEstimate: 'Новая смета — не сохранено.',
  nameNewEstimate: 'Новая смета — укажите название объекта, чтобы она сохранилась.',
  opened: (revision: number) => `Открыто · версия ${revision}`,
  openedOnPhone: (revision: number) => `Открыто (сохранено на телефоне) · версия ${revision}`,
  signInToOpen: 'Войдите, чтобы открыть смету.',
  notFound: 'Смета не найдена.',
  noConnection: 'Не удалось связаться с сервером, чтобы открыть смету.',
  phoneFailed: (reason: string) => `Не удалось открыть смету на телефоне: ${reason}`,
  copyShown: 'Показана локальная копия — сервер её ещё не подтвердил.',
  leaveOnWeb:
    'Текущая смета не сохранена на сервере (нет названия объекта, входа или связи). Всё равно перейти? Черновик останется только на этом устройстве.',
  leave: 'Текущая смета ещё не сохранена — для этого нужно название объекта. Всё равно перейти?',
  copied: 'Копия сметы создана без фото, проходов и 3D-проектов.',
}

const showScreen = (screen: string) => window.KORVANT_ESTIMATE_MENU?.show(screen)

// ---- Installing a document ----

/** The only place where another document takes the editor. */
function install(document: {
  id: string | null
  revision: number | null
  number?: number | null | undefined
  draft: EstimateDraft
}) {
  hideNotice()
  clearAddedRoomNotices()
  removeRecoveryBanner()
  writeWaitingDraft()
  cancelAutosave()
  state.documentCount += 1
  state.id = document.id
  state.revision = document.revision
  state.number = orderNumberOf(document)
  state.draft = document.draft
  state.hasUnsaved = false
  state.conflict = false
  state.roomUndo.clear()
  const { rooms } = document.draft
  state.savedRoomIds = new Set(document.id === null ? [] : rooms.map((room) => room.id))
  state.collapsedRoomIds = new Set(rooms.length > 1 ? rooms.map((room) => room.id) : [])
}

export function newEstimateDraft() {
  install({ id: null, revision: null, draft: emptyDraft() })
  operations.setSummaryWarning()
  setAddressParameter('estimate', null)
  renderAll({ preserveView: false })
  updatePrintLink()
  byId('estimate-releases-list').replaceChildren()
  showCurrentEstimateOption()
  operations.renderOrderCards()
  setQuietStatus(TEXT.newEstimate)
  if (state.dataSource.persistent) writeLastEstimateId(null)
}

export function applyLoadedEstimate(estimate: StoredEstimate) {
  const { id, revision, number } = estimate
  install({ id, revision, number, draft: draftOf(estimate) })
  // Before the cards: a new address makes the browser lay out the page at once.
  setAddressParameter('estimate', id)
  for (const room of openDraft().rooms) refreshFeaturesValidation(room)
  renderAll({ preserveView: false })
  showCurrentEstimateOption()
  followStoredEstimate(estimate)
  const onPhone = state.dataSource.kind === 'local'
  setQuietStatus(onPhone ? TEXT.openedOnPhone(revision) : TEXT.opened(revision))
  void loadEstimateReleases()
}

/** Nothing of the record but the employee's own input enters the draft. */
function draftOf(estimate: StoredEstimate): EstimateDraft {
  const { currency, customer, rooms, commonItems, discount, advanceKopecks, notes } = estimate
  return {
    currency: currency || 'RUB',
    customer,
    rooms,
    commonItems,
    discount,
    advanceKopecks,
    notes,
  }
}

/** The page around the editor names the estimate that was just stored or opened. */
export function followStoredEstimate(estimate: StoredEstimate) {
  operations.setSummaryWarning(estimate.summaryWarning)
  setAddressParameter('estimate', estimate.id)
  operations.upsertOrdersCacheEntry(estimate)
  updatePrintLink()
  if (state.dataSource.persistent) writeLastEstimateId(estimate.id)
}

// ---- Opening ----

let openings = 0

export async function loadEstimate(id: string): Promise<void> {
  if (state.dataSource.kind === 'web' && !isAuthenticated()) {
    setSaveStatus(TEXT.signInToOpen)
    return
  }
  openings += 1
  const { documentCount, editSeq, id: openId } = state
  const asked = { opening: openings, who: signedInAs() }
  // Synchronisation may refresh the open estimate meanwhile; only another document ends the wish.
  const isSameDocument = () =>
    documentCount === state.documentCount || (openId !== null && openId === state.id)
  const isWanted = () =>
    asked.opening === openings && isSameDocument() && asked.who === signedInAs()
  const answer = await state.dataSource.loadEstimate(id, { authHeaders })
  if (!isWanted()) return
  const { estimate } = answer.data
  if (!answer.ok || !estimate) {
    explainFailedOpening(id, answer)
    return
  }
  // Whoever typed on while the estimate was loading has not agreed to leave that input.
  if (state.editSeq !== editSeq && hasPendingInput()) {
    if (!(await flushBeforeSwitch()) || !isWanted()) return
    if (state.id === id && !state.hasUnsaved) return loadEstimate(id)
  }
  applyLoadedEstimate(estimate)
  showScreen('home')
  offerCopyOf(estimate)
}

function offerCopyOf(estimate: StoredEstimate) {
  const local = readLocalDraft(estimate.id)
  const meaningful = isDraftMeaningful(local?.draft)
  const decision = localDraftDecision({ local, estimate, meaningful })
  if (decision === 'discard') clearLocalDraft(estimate.id)
  if (!local || decision === 'none' || decision === 'discard') return
  const newerRevision = decision === 'restore-over-newer' ? estimate.revision : null
  showRecoveryBanner(local, { newerRevision })
}

function explainFailedOpening(id: string, answer: { status: number; data: { error?: string } }) {
  const { status, data } = answer
  if (status !== 0) {
    setSaveStatus(data.error || TEXT.notFound)
    return
  }
  const onPhone = state.dataSource.kind === 'local'
  setSaveStatus(onPhone ? TEXT.phoneFailed(data.error ?? '') : TEXT.noConnection)
  const copy = readLocalDraft(id)
  if (!copy || !isDraftMeaningful(copy.draft)) return
  showRecoveryBanner(copy, {
    offline: { show: () => void openCopy(id, copy), decline: () => clearLocalDraft(id) },
  })
}

/**
 * Opens the copy as the estimate that it belongs to. It counts as unsaved, over the revision that it
 * was made from: a change made elsewhere meanwhile is met as a conflict, not overwritten.
 */
async function openCopy(id: string, { revision, draft }: LocalDraftCopy) {
  if (!(await flushBeforeSwitch())) return
  const number = operations.ordersCache().find((order) => order.id === id)?.number
  install({ id, revision, number, draft })
  setAddressParameter('estimate', id)
  renderAll({ preserveView: false })
  showCurrentEstimateOption()
  updatePrintLink()
  scheduleSave()
  showScreen('home')
  setSaveStatus(TEXT.copyShown)
}

// ---- Leaving, starting, copying ----

/** True when another document may take the editor. */
export async function flushBeforeSwitch(): Promise<boolean> {
  if (!hasPendingInput()) return true
  const { draft, conflict, dataSource } = state
  if (canSaveEstimates() && draft?.customer.name.trim() && !conflict) {
    await saveAndSettle()
    if (!state.hasUnsaved) return true
  }
  if (!isDraftMeaningful(state.draft)) return true
  return confirm(dataSource.kind === 'web' ? TEXT.leaveOnWeb : TEXT.leave)
}

export async function startNewEstimate() {
  if (!(await flushBeforeSwitch())) return
  newEstimateDraft()
  showScreen('customer')
  offerUnsavedNewEstimate()
  byId<HTMLDetailsElement>('customer-block').open = true
  byId('customer-name').focus()
  setQuietStatus(TEXT.nameNewEstimate)
}

/** Every new estimate keeps its copy under one name, so the first edit writes over the last one. */
export function offerUnsavedNewEstimate() {
  const copy = readLocalDraft(null)
  if (copy && isDraftMeaningful(copy.draft)) showRecoveryBanner(copy)
}

export async function duplicateCurrentEstimate() {
  const { documentCount } = state
  // A second tap during a slow save would else copy the copy.
  if (!(await flushBeforeSwitch()) || state.documentCount !== documentCount) return
  const copy = duplicateOf(openDraft())
  newEstimateDraft()
  state.draft = copy
  renderAll({ preserveView: false })
  scheduleSave()
  showScreen('home')
  setSaveStatus(TEXT.copied)
}

function duplicateOf(source: EstimateDraft): EstimateDraft {
  const copy = structuredClone(source)
  const { sentToClient: _mark, ...customer } = copy.customer
  return {
    ...copy,
    customer: { ...customer, name: `${customer.name.trim() || 'Смета'} (копия)` },
    rooms: copy.rooms.map((room) => ({
      ...cloneRoomWithoutAttachments(room, localId),
      name: room.name,
    })),
    commonItems: copy.commonItems.map((item) => ({ ...item, id: localId('item') })),
  }
}
