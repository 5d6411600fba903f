// The safety copy of unsaved input in the browser's own storage, and the offer to take it back. It
// bridges the moments until the data source has stored an edit; without storage all else goes on.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import { draftShapeUsable, ROOM_ATTACHMENT_FIELDS } from '../../data/data-source/decisions.ts'
import { $, el } from '../../widgets/dom.ts'
import { byId, setSaveStatus } from './elements.ts'
import { roomById } from './facts.ts'
import { operations } from './operations.ts'
import { state } from './state.ts'

export interface LocalDraftCopy {
  savedAt: string
  /** The revision that the input was made over; null for an estimate that was never stored. */
  revision: number | null
  draft: EstimateDraft
}

const TEXT = {
  offer: (when: string) =>
    `На этом устройстве остался несохранённый черновик от ${when} — восстановить его?`,
  overNewer: (when: string, revision: number) =>
    `На этом устройстве остался несохранённый ввод от ${when}, а сама смета с тех пор изменилась (сейчас версия ${revision}). Восстановить этот ввод поверх текущей версии? Если не уверены — сравните и нажмите «Отклонить».`,
  offline: (when: string) =>
    `Не удалось открыть смету с сервера — нет соединения. На этом устройстве есть более ранняя локальная копия ввода от ${when}. Показать её (несохранённое, не подтверждено сервером)?`,
  restored: 'Черновик восстановлен из локальной копии на этом устройстве.',
}

// ---- Writing ----

let copyWaits = false

/**
 * Keeps a copy of the open document after the frame that shows the edit: writing a large estimate
 * takes longer than a keystroke may.
 */
export function keepLocalDraft() {
  if (document.hidden) return writeLocalDraft()
  if (copyWaits) return
  copyWaits = true
  requestAnimationFrame(() => setTimeout(writeWaitingDraft))
}

/** Before another document takes the editor. */
export function writeWaitingDraft() {
  if (copyWaits) writeLocalDraft()
}

/**
 * Before the page or its employee goes. The copy may be gone although nothing here is stored: another
 * tab with the same estimate removes it after its own save.
 */
export function keepUnsavedInput() {
  if (state.hasUnsaved) writeLocalDraft()
}

export function writeLocalDraft() {
  copyWaits = false
  if (!state.draft) return
  const { revision, draft } = state
  storeCopy(state.id, { savedAt: new Date().toISOString(), revision, draft })
}

const storeCopy = (id: string | null, copy: LocalDraftCopy) =>
  inStorage((storage) => storage.setItem(localDraftStorageKey(id), JSON.stringify(copy)))

export function readLocalDraft(id: string | null): LocalDraftCopy | null {
  const text = inStorage((storage) => storage.getItem(localDraftStorageKey(id)))
  if (!text) return null
  try {
    const copy = JSON.parse(text)
    return draftShapeUsable(copy?.draft) ? copy : null
  } catch {
    return null // A damaged copy counts as absent; it stays where it is.
  }
}

export function clearLocalDraft(id: string | null) {
  if (id === state.id) copyWaits = false
  inStorage((storage) => storage.removeItem(localDraftStorageKey(id)))
}

/** Once the input is stored. What was typed beside an unanswered offer took the place of its copy. */
export function clearStoredDraft(id: string | null) {
  clearLocalDraft(id)
  if (unanswered?.owner === id && !unanswered.offer.offline) storeCopy(id, unanswered.copy)
}

export function isDraftMeaningful(draft: EstimateDraft | null | undefined) {
  if (!draft) return false
  const { customer, rooms, commonItems, notes } = draft
  const texts = [customer.name, customer.phone, customer.address, notes]
  return (
    rooms.length > 0 || commonItems.length > 0 || texts.some((text) => String(text ?? '').trim())
  )
}

/** Keeps the copy whenever the page goes out of sight, and asks before unsaved input is left. */
export function guardUnsavedInput() {
  document.addEventListener('visibilitychange', () => document.hidden && keepAllInput())
  window.addEventListener('pagehide', keepAllInput)
  window.addEventListener('beforeunload', (event) => {
    keepAllInput()
    if (state.hasUnsaved) event.preventDefault()
  })
}

/** A ceiling height counts when its field is left, and a closed page never leaves it. */
function keepAllInput() {
  const field = document.activeElement as HTMLElement | null
  field?.blur()
  field?.focus({ preventScroll: true })
  keepUnsavedInput()
}

// ---- The estimate that was open last ----

export function writeLastEstimateId(id: string | null) {
  inStorage((storage) =>
    id === null
      ? storage.removeItem(lastEstimateStorageKey())
      : storage.setItem(lastEstimateStorageKey(), id),
  )
}

export const readLastEstimateId = () =>
  inStorage((storage) => storage.getItem(lastEstimateStorageKey())) || null

// ---- The offer ----

export interface RecoveryOffer {
  /** The opened estimate has changed since the input was made; its revision now. */
  newerRevision?: number | null
  /** The copy's own estimate could not be opened: what "show it" and "decline" do instead. */
  offline?: { show(): void; decline(): void }
}

let unanswered: { copy: LocalDraftCopy; offer: RecoveryOffer; owner: string | null } | null = null

export function showRecoveryBanner(copy: LocalDraftCopy, offer: RecoveryOffer = {}) {
  removeRecoveryBanner()
  const owner = state.id
  unanswered = { copy, offer, owner }
  const answer = (act: () => void) => () => {
    removeRecoveryBanner()
    act()
  }
  const { show, decline } = offer.offline ?? {
    // Once the new estimate has an id, the copy waits for the next new one.
    show: () => state.id === owner && restoreCopy(copy),
    decline: () => declineCopy(owner),
  }
  const button = (className: string, textContent: string, act: () => void) =>
    el('button', { type: 'button', className, textContent, onclick: answer(act) })
  const buttons = [
    button('secondary-button', 'Восстановить', show),
    button('text-button', 'Отклонить', decline),
  ]
  byId('estimate-workspace').prepend(
    el(
      'div',
      { className: 'estimate-recovery-banner', role: 'status' },
      el('p', {}, offerText(copy, offer)),
      el('div', { className: 'estimate-recovery-actions' }, ...buttons),
    ),
  )
}

export function removeRecoveryBanner() {
  unanswered = null
  // The conflict panel wears the same class and stays.
  $('.estimate-recovery-banner:not(.estimate-conflict-panel)')?.remove()
}

/** A newer version of the open estimate takes the editor: nobody has answered the offer by that. */
export function keepOfferOver(newerRevision: number, install: () => void) {
  const waiting = unanswered
  install()
  if (waiting) showRecoveryBanner(waiting.copy, { ...waiting.offer, newerRevision })
}

function offerText(copy: LocalDraftCopy, { offline, newerRevision }: RecoveryOffer) {
  const when = new Date(copy.savedAt).toLocaleString('ru-RU')
  if (offline) return TEXT.offline(when)
  return newerRevision ? TEXT.overNewer(when, newerRevision) : TEXT.offer(when)
}

function restoreCopy({ draft }: LocalDraftCopy) {
  state.draft = { ...draft, rooms: draft.rooms.map(withOpenAttachments) }
  state.roomUndo.clear()
  operations.renderAll({ preserveView: false })
  operations.scheduleSave()
  void operations.renderSyncStatus()
  window.KORVANT_ESTIMATE_MENU?.show(state.id ? 'home' : 'customer')
  setSaveStatus(TEXT.restored)
}

/** Photos and notes are stored apart from the document: those of the copy may be gone by now. */
function withOpenAttachments(room: EstimateDraft['rooms'][number]) {
  const open = roomById(room.id) as Record<string, unknown> | undefined
  if (!open) return room
  const kept = ROOM_ATTACHMENT_FIELDS.map((field) => [field, open[field]])
  return { ...room, ...Object.fromEntries(kept) }
}

function declineCopy(owner: string | null) {
  clearLocalDraft(owner)
  keepUnsavedInput() // What was typed beside the offer shares the key of the declined copy.
}

// ---- Keys ----

/** Made anew at every use, since the employee may change. */
function localDraftStorageKey(id: string | null) {
  const { dataSource, companyUser, moduleKey } = state
  const employee = dataSource.kind === 'web' ? companyUser?.id : undefined
  const scope = employee === undefined ? accountScope() : `user:${employee}:`
  return `estimate-draft:${scope}${moduleKey}:${id ?? 'new'}`
}

const lastEstimateStorageKey = () => `estimate-last:${accountScope()}${state.moduleKey}`

function accountScope() {
  const { scopeKey } = state.dataSource
  return scopeKey && scopeKey !== 'legacy' ? `${scopeKey}:` : ''
}

function inStorage<Found>(use: (storage: Storage) => Found): Found | null {
  try {
    return use(localStorage)
  } catch {
    return null // Full or closed storage: there is just no safety copy.
  }
}
