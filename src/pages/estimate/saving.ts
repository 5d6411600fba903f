// The one save machine of the page. Edits go out 800 ms after the last one; only one request runs at
// a time, and whatever is asked for meanwhile becomes one further save.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type { SourceResult, StoredEstimate } from '../../data/data-source/contract.ts'
import { saveOutcome } from '../../data/data-source/decisions.ts'
import { hideNotice, setQuietStatus, setSaveStatus } from './elements.ts'
import { orderNumberOf } from './facts.ts'
import { operations } from './operations.ts'
import { clearStoredDraft, keepLocalDraft } from './recovery.ts'
import { authHeaders, isAuthenticated, signedInAs } from './session.ts'
import { openDraft, state } from './state.ts'
import { takeFeatureChecks, takeStoredContent } from './stored-content.ts'

const AUTOSAVE_MS = 800
const SETTLE_STEP_MS = 100
const SETTLE_STEPS = 50

export const OFFLINE_TEST_SAVE_STATUS =
  'Тестовый режим (без сети): изменения не сохраняются — постоянное хранение появится на этапе 2.'

const TEXT = {
  unsaved: 'Изменения не сохранены…',
  signedOut: 'Войдите, чтобы сохранить смету.',
  noName: 'Укажите название объекта или имя клиента, чтобы сохранить.',
  saving: { phone: 'Сохраняю на телефоне…', web: 'Сохраняю…' },
  saved: {
    phone: (revision: number) => `Сохранено на телефоне · версия ${revision}`,
    web: (revision: number) => `Сохранено · версия ${revision}`,
  },
  conflict:
    'Смета изменена в другой вкладке/устройстве. Обновите страницу, чтобы открыть свежую версию (несохранённые правки в этой вкладке будут потеряны).',
  failed: (reason: string) => `Не удалось сохранить: ${reason.replace(/\.$/, '')}.`,
  refused: 'ошибка',
  unexpected: 'непредвиденная ошибка',
}

type SaveAnswer = SourceResult<{ estimate: StoredEstimate }>

/** What must be remembered while the request runs. */
interface RunningSave {
  documentCount: number
  editSeq: number
  isNew: boolean
  /** The document as it was sent. */
  text: string
  signedInAs: string
}

export function scheduleSave() {
  state.hasUnsaved = true
  state.editSeq += 1
  keepLocalDraft()
  if (state.conflict) return // Nothing can be stored; the status line keeps saying why.
  cancelAutosave()
  setQuietStatus(TEXT.unsaved)
  state.saveTimer = setTimeout(() => void saveNow(), AUTOSAVE_MS)
}

export function cancelAutosave() {
  if (state.saveTimer !== null) clearTimeout(state.saveTimer)
  state.saveTimer = null
}

export const canSaveEstimates = () =>
  state.dataSource.persistent && (state.dataSource.kind !== 'web' || isAuthenticated())

/** True only when this very call has stored the open document. */
export async function saveNow(): Promise<boolean> {
  const refusal = reasonNotToSave()
  if (refusal) {
    reportNotSaved(refusal)
    return false
  }
  if (state.saving) {
    state.saveAgain = true
    return false
  }
  const save = startSave()
  const answer = await send(save)
  if (state.documentCount !== save.documentCount) {
    endStaleSave(answer, save)
    return false
  }
  const stored = takeAnswer(answer, save)
  endSave(stored, save)
  return stored
}

/** Waits for the running save and its successor, but not for ever; callers read the flags. */
export async function waitForSaveSettled(): Promise<void> {
  for (let step = 0; step < SETTLE_STEPS && isSaving(); step += 1)
    await new Promise((resolve) => setTimeout(resolve, SETTLE_STEP_MS))
}

const isSaving = () => state.saving || state.saveAgain || state.resavePending

export const hasPendingInput = () => state.hasUnsaved || isSaving()

/**
 * Brings the store level with the screen, for actions that need just that (print, a client version,
 * another estimate). False: the store refused, or newer input has come in.
 */
export async function saveAndSettle(): Promise<boolean> {
  cancelAutosave()
  await waitForSaveSettled()
  const stored = !state.hasUnsaved || (!state.conflict && (await saveNow()))
  await waitForSaveSettled()
  return stored && !state.conflict && !hasPendingInput()
}

// ---- One save from start to end ----

function reasonNotToSave(): string | null {
  if (!state.dataSource.persistent) return OFFLINE_TEST_SAVE_STATUS
  if (!canSaveEstimates()) return TEXT.signedOut
  return state.draft?.customer.name.trim() ? null : TEXT.noName
}

function startSave(): RunningSave {
  cancelAutosave()
  state.saving = true
  setQuietStatus(TEXT.saving[place()])
  void operations.renderSyncStatus()
  return {
    documentCount: state.documentCount,
    editSeq: state.editSeq,
    isNew: state.id === null,
    text: JSON.stringify(openDraft()),
    signedInAs: signedInAs(),
  }
}

async function send({ text }: RunningSave): Promise<SaveAnswer> {
  const { dataSource, moduleKey, id, revision } = state
  // A copy, so that typing during the request cannot reach a store that works on the record itself.
  const draft = JSON.parse(text) as EstimateDraft
  try {
    return await dataSource.saveEstimate({
      moduleKey,
      id,
      draft,
      expectedRevision: revision,
      authHeaders,
    })
  } catch (error) {
    return { ok: false, status: 0, data: { error: messageOf(error) } }
  }
}

function takeAnswer(answer: SaveAnswer, save: RunningSave): boolean {
  if (answer.status === 409) {
    state.conflict = true
    reportNotSaved(TEXT.conflict)
    return false
  }
  if (!answer.ok) {
    reportNotSaved(TEXT.failed(answer.data.error || TEXT.refused))
    return false
  }
  try {
    takeStored(answer.data.estimate, save)
    return true
  } catch (error) {
    reportNotSaved(TEXT.failed(messageOf(error)))
    return false
  }
}

function takeStored(stored: StoredEstimate | undefined, save: RunningSave) {
  if (!stored) throw new Error(TEXT.unexpected)
  state.id = stored.id
  state.revision = stored.revision
  state.number = orderNumberOf(stored)
  // Newer input goes before the stored form of older input.
  if (!state.saveAgain && JSON.stringify(state.draft) === save.text) takeStoredContent(stored)
  for (const room of (JSON.parse(save.text) as EstimateDraft).rooms) state.savedRoomIds.add(room.id)
  if (place() === 'web') takeFeatureChecks(stored.rooms)
  operations.upsertCurrentEstimateOption()
  operations.followStoredEstimate(stored)
  setQuietStatus(TEXT.saved[place()](stored.revision))
  hideNotice(notSavedReason)
}

function endSave(stored: boolean, save: RunningSave) {
  const outcome = saveOutcome({
    ok: stored,
    saveAgain: state.saveAgain,
    editedDuringSave: state.editSeq !== save.editSeq,
  })
  state.saving = false
  state.saveAgain = false
  if (stored && save.isNew) clearStoredDraft(null)
  if (outcome === 'saved') {
    state.hasUnsaved = false
    clearStoredDraft(state.id)
  } else if (outcome !== 'failed') {
    scheduleSave()
    if (stored && !state.conflict) saveAtOnce()
  }
  void operations.renderSyncStatus()
}

/** Before any timer or key press, so that nobody who waits sees the former version as the last. */
function saveAtOnce() {
  cancelAutosave()
  state.resavePending = true
  queueMicrotask(() => {
    state.resavePending = false
    void saveNow()
  })
}

/** Another document is in the editor: the answer belongs in the order list and nowhere else. */
function endStaleSave({ ok, data }: SaveAnswer, save: RunningSave) {
  state.saving = false
  state.saveAgain = false
  // Nor there, when the next employee is looking at it.
  if (ok && data.estimate && save.signedInAs === signedInAs())
    operations.upsertOrdersCacheEntry(data.estimate)
  if (state.hasUnsaved) scheduleSave()
  void operations.renderSyncStatus()
}

/** A save that has been made up for must not alarm anybody any longer. */
let notSavedReason = ''

function reportNotSaved(reason: string) {
  notSavedReason = reason
  setSaveStatus(reason)
}

const place = () => (state.dataSource.kind === 'local' ? 'phone' : 'web')

const messageOf = (error: unknown) => (error instanceof Error && error.message) || TEXT.unexpected
