// The one save machine of the page. Edits go out 800 ms after the last one; only one request runs at
// a time, and whatever is asked for meanwhile becomes one further save.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type { InputMark, SaveRequest, StoredEstimate } from '../../data/data-source/contract.ts'
import { saveOutcome } from '../../data/data-source/decisions.ts'
import { opId } from '../../data/ids.ts'
import { fateOf, mayHaveArrived } from '../../data/service-request.ts'
import { deliver, isDeleted, type SaveAnswer } from './delivery.ts'
import { orderNumberOf } from './facts.ts'
import { operations } from './operations.ts'
import { forgetStoredInput, inputMark, keepLocalDraft } from './recovery.ts'
import { takeRevision } from './revision.ts'
import { noteStoredEstimate } from './rooms/media/file-home.ts'
import {
  lastFailure,
  remindOfConflict,
  repeatFailure,
  reportNotSaved,
  reportSaved,
} from './save-report.ts'
import {
  authHeaders,
  isAuthenticated,
  isPersonKnown,
  signedInAs,
  WHO_IS_UNKNOWN,
} from './session.ts'
import { keepsDocument, openDraft, state } from './state.ts'
import { setQuietStatus } from './status-lines.ts'
import { takeFeatureChecks, takeStoredContent } from './stored-content.ts'

const AUTOSAVE_MS = 800
/** A connection that comes back does not always say so. */
const RETRY_MS = 15_000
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
  deleted: 'Эту смету удалили. Ваш ввод остался на этом устройстве.',
  /** The phone's store says so itself. */
  failed: (reason: string) =>
    `${/^Не удалось сохранить/.test(reason) ? '' : 'Не удалось сохранить: '}${reason.replace(/\.$/, '')}.`,
  refused: 'ошибка',
  unexpected: 'непредвиденная ошибка',
}

/** What must be remembered while the request runs. */
interface RunningSave {
  isStillOpen: () => boolean
  input: InputMark
  request: SaveRequest
  /** The document as it was sent. */
  text: string
  signedInAs: string
  isRepeat: boolean
}

/** How often a save has brought somebody else's work along. */
let versionsMet = 0

/** Nobody knows whether it was stored: it goes out again as it was, before anything newer. */
let unanswered: RunningSave | null = null

export function scheduleSave() {
  state.hasUnsaved = true
  state.editSeq += 1
  keepLocalDraft()
  if (state.conflict) return remindOfConflict() // The status line keeps saying why.
  cancelAutosave()
  setQuietStatus(TEXT.unsaved)
  saveIn(AUTOSAVE_MS)
}

function saveIn(waitMs: number) {
  state.saveTimer = setTimeout(() => {
    state.saveTimer = null
    void saveNow()
  }, waitMs)
}

export function cancelAutosave() {
  if (state.saveTimer !== null) clearTimeout(state.saveTimer)
  state.saveTimer = null
}

export const canSaveEstimates = () =>
  state.dataSource.persistent &&
  (state.dataSource.kind !== 'web' || (isAuthenticated() && !state.isSessionInDoubt))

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
  const { estimate } = answer.data
  if (answer.ok && estimate) noteStoredEstimate(save.input.document, estimate.id)
  if (!save.isStillOpen()) {
    endStaleSave(answer, save)
    return false
  }
  const end = takeAnswer(answer, save)
  endSave(end, save)
  return end === 'stored'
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
 * another estimate). False: the store refused, newer input has come in, or somebody else's work, which
 * nobody here has looked at.
 */
export async function saveAndSettle(): Promise<boolean> {
  const met = versionsMet
  cancelAutosave()
  await waitForSaveSettled()
  if (state.conflict) repeatFailure()
  const stored = !state.hasUnsaved || (!state.conflict && (await saveNow()))
  await waitForSaveSettled()
  return stored && met === versionsMet && !state.conflict && !hasPendingInput()
}

// ---- Without waiting for a key press ----

/** What would go out after a pause in typing goes now: the page may not live that long. */
export function saveWaitingInput() {
  if (state.saveTimer === null) return
  cancelAutosave()
  void saveNow()
}

/** The page is back in sight, or the network is. */
export function retryFailedSave() {
  if (state.hasUnsaved && !state.saving && !state.conflict && !reasonNotToSave()) void saveNow()
}

// ---- One save from start to end ----

function reasonNotToSave(): string | null {
  if (!state.dataSource.persistent) return OFFLINE_TEST_SAVE_STATUS
  if (!canSaveEstimates()) return isPersonKnown() ? TEXT.signedOut : WHO_IS_UNKNOWN
  return state.draft?.customer.name.trim() ? null : TEXT.noName
}

function startSave(): RunningSave {
  cancelAutosave()
  state.saving = true
  setQuietStatus(TEXT.saving[place()])
  void operations.renderSyncStatus()
  const lost = unanswered
  unanswered = null
  return lost?.isStillOpen() ? { ...lost, isRepeat: true } : newSave()
}

function newSave(): RunningSave {
  const { moduleKey, id, revision: expectedRevision } = state
  const text = JSON.stringify(openDraft())
  const input = inputMark()
  // A copy, so that typing during the request cannot reach a store that works on the record itself.
  const draft = JSON.parse(text) as EstimateDraft
  const idempotencyKey = opId()
  return {
    isStillOpen: keepsDocument(),
    input,
    request: { moduleKey, id, draft, expectedRevision, input, idempotencyKey, authHeaders },
    text,
    signedInAs: signedInAs(),
    isRepeat: false,
  }
}

async function send(save: RunningSave): Promise<SaveAnswer> {
  try {
    return await deliver(save.request, state.mayBeCreated)
  } catch (error) {
    return { ok: false, status: 0, data: { error: messageOf(error) } }
  }
}

/** Beside: over somebody else's version, what was typed here has yet to be stored. */
type SaveEnd = 'stored' | 'beside' | 'failed'

function takeAnswer(answer: SaveAnswer, save: RunningSave): SaveEnd {
  if (answer.status === 409) {
    const { estimate } = answer.data
    const isNewer = estimate && estimate.revision > (state.revision ?? 0)
    if (isNewer && operations.takeOthersWork(estimate, save.request.draft)) {
      versionsMet += 1
      return 'beside'
    }
    state.conflict = true
    reportNotSaved(isDeleted(answer) ? TEXT.deleted : TEXT.conflict)
    if (isDeleted(answer) && state.id) operations.offerInputOfDeleted(state.id)
    return 'failed'
  }
  if (!answer.ok) {
    const isOpen = save.isRepeat ? mayHaveArrived(answer, true) : fateOf(answer) === 'unanswered'
    if (isOpen && place() === 'web') keepForRepeat(save)
    reportNotSaved(TEXT.failed(answer.data.error || TEXT.refused), {
      isRepeat: save.isRepeat,
      isAboutInput: answer.status === 400,
    })
    return 'failed'
  }
  try {
    takeStored(answer.data.estimate, save)
    return 'stored'
  } catch (error) {
    reportNotSaved(TEXT.failed(messageOf(error)))
    return 'failed'
  }
}

function keepForRepeat(save: RunningSave) {
  unanswered = save
  if (state.id === null) state.mayBeCreated = true
}

function takeStored(stored: StoredEstimate | undefined, save: RunningSave) {
  if (!stored) throw new Error(TEXT.unexpected)
  state.id = stored.id
  state.mayBeCreated = false
  takeRevision(stored)
  state.number = orderNumberOf(stored)
  // Newer input goes before the stored form of older input.
  if (!state.saveAgain && JSON.stringify(state.draft) === save.text) takeStoredContent(stored)
  for (const room of save.request.draft.rooms) state.savedRoomIds.add(room.id)
  if (place() === 'web') takeFeatureChecks(stored.rooms)
  operations.upsertCurrentEstimateOption()
  operations.followStoredEstimate(stored)
  reportSaved(TEXT.saved[place()](stored.revision))
}

function endSave(end: SaveEnd, save: RunningSave) {
  const stored = end === 'stored'
  const editedDuringSave = state.editSeq !== save.input.seq
  // Refused for what has been typed over since: the newer text has its own try.
  const isOutdated = save.isRepeat && !stored && !unanswered && editedDuringSave
  const outcome = saveOutcome({
    ok: stored,
    saveAgain: state.saveAgain || isOutdated || end === 'beside',
    editedDuringSave,
  })
  state.saving = false
  state.saveAgain = false
  if (stored) forgetStoredInput(save.input)
  if (outcome === 'saved') {
    state.hasUnsaved = false
    if (state.openDrawing) keepLocalDraft() // Over the new revision.
  } else if (outcome !== 'failed') {
    scheduleSave()
    if (end !== 'failed' && !state.conflict) saveAtOnce()
  } else if (unanswered) saveIn(RETRY_MS)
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
  if (ok) forgetStoredInput(save.input)
  // Nor there, when the next employee is looking at it.
  if (ok && data.estimate && save.signedInAs === signedInAs())
    operations.upsertOrdersCacheEntry(data.estimate)
  if (state.hasUnsaved) scheduleSave()
  void operations.renderSyncStatus()
}

/** What keeps the open document from being stored, and whether it can be mended in the document. */
export function whyNotSaved() {
  const reason = reasonNotToSave()
  return reason === null ? lastFailure() : { reason, isAboutInput: reason === TEXT.noName }
}

const place = () => (state.dataSource.kind === 'local' ? 'phone' : 'web')

const messageOf = (error: unknown) => (error instanceof Error && error.message) || TEXT.unexpected
