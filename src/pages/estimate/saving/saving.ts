// The one save machine of the page. Edits go out 800 ms after the last one; only one request runs at
// a time, and whatever is asked for meanwhile becomes one further save.

import type { StoredEstimate } from '../../../data/data-source/contract.ts'
import { saveOutcome } from '../../../data/data-source/decisions.ts'
import { isServiceStatus } from '../../../data/service-request.ts'
import { progressed } from '../edits.ts'
import { orderNumberOf } from '../facts.ts'
import { operations } from '../operations.ts'
import { noteStoredEstimate } from '../rooms/media/file-home.ts'
import {
  isAuthenticated,
  isOnPhone,
  isOnWeb,
  isPersonKnown,
  signedInAs,
  WHO_IS_UNKNOWN,
} from '../session.ts'
import { state } from '../state.ts'
import { setQuietStatus } from '../status-lines.ts'
import { stopInConflict } from './conflict.ts'
import { deliver, isDeleted, type SaveAnswer } from './delivery.ts'
import {
  noteAllStored,
  noteConflict,
  noteEdit,
  noteSaveAskedAgain,
  noteSaveBegun,
  noteSaveEnded,
  noteSaveWaiting,
  noteSuccessor,
  noteUnsaved,
} from './progress.ts'
import { forgetStoredInput, keepLocalDraft, writeLocalDraft } from './recovery.ts'
import { isAsSent, isFromBackup, takeId, takeRevision } from './revision.ts'
import {
  lastFailure,
  remindOfConflict,
  repeatFailure,
  reportNotSaved,
  reportSaved,
} from './save-report.ts'
import { type FailedFate, nextSave, noteFate, type RunningSave } from './save-requests.ts'
import { takeFeatureChecks, takeStoredContent } from './stored-content.ts'

const AUTOSAVE_MS = 800
/** A connection that comes back does not always say so. A service that refuses is left in peace for longer. */
const RETRY_MS = 15_000
const LONGEST_RETRY_MS = 300_000
/** After so many saves that met another version the page goes on at its usual pace: others store faster. */
const MAX_SAVES_IN_A_ROW = 5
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
  deleted: 'Эту смету удалили. Ваш ввод остался на этом устройстве.',
  /** The phone's store begins with these words by itself. */
  failed: (reason: string) =>
    `${/^Не удалось сохранить/.test(reason) ? '' : 'Не удалось сохранить: '}${reason.replace(/\.$/, '')}.`,
  refused: 'ошибка',
  unexpected: 'непредвиденная ошибка',
}

/** Saves that did not come about, one after the other. */
let failures = 0
/** Saves in a row that have met another version. */
let versionsMet = 0

/** Call it when something was typed. */
export function scheduleSave() {
  noteEdit()
  goOnSaving()
}

/** What is not stored yet goes out, whether or not anybody has typed since. */
function goOnSaving() {
  noteUnsaved()
  keepLocalDraft()
  if (state.conflict) return remindOfConflict() // The status line keeps saying why.
  cancelAutosave()
  setQuietStatus(TEXT.unsaved)
  saveIn(AUTOSAVE_MS)
}

function saveIn(waitMs: number, { isRetry = false } = {}) {
  const timer = setTimeout(() => {
    noteSaveWaiting(null)
    // A conflict may have begun since the timer was set.
    if (!state.conflict) void saveNow({ isRetry, isAsked: false })
  }, waitMs)
  noteSaveWaiting(timer)
}

export function cancelAutosave() {
  if (state.saveTimer !== null) clearTimeout(state.saveTimer)
  noteSaveWaiting(null)
}

export const canSaveEstimates = () =>
  state.dataSource.persistent && (!isOnWeb() || (isAuthenticated() && !state.isSessionInDoubt))

/** True only when this very call has stored the open document. */
export async function saveNow({
  isRetry = false,
  isLeaving = false,
  /** Somebody waits for this save; otherwise it follows what was typed. */
  isAsked = true,
} = {}): Promise<boolean> {
  const refusal = reasonNotToSave()
  if (refusal) {
    // A missing name is told once: many measure first, and name the client at the end.
    reportNotSaved(refusal, { isRepeat: isRetry || (!isAsked && refusal === TEXT.noName) })
    return false
  }
  if (state.saving) {
    noteSaveAskedAgain()
    return false
  }
  const save = startSave(isRetry)
  const answer = await send(save, isLeaving)
  const { estimate } = answer.data
  const isFound = save.request.id === null
  if (estimate && (answer.ok || isFound)) noteStoredEstimate(save.input.document, estimate.id)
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

/** Holds all saves back until its answer is called: the store is about to get another version. */
export function holdSaves(): () => void {
  let isHeld = true
  noteSaveBegun()
  return () => {
    if (!isHeld) return
    isHeld = false
    noteSaveEnded()
    if (state.hasUnsaved) goOnSaving()
  }
}

const isSaving = () => state.saving || state.saveAgain || state.resavePending

export const hasPendingInput = () => state.hasUnsaved || isSaving()

/**
 * Brings the store level with the screen, for actions that need just that (print, a client version,
 * another estimate). False: the store refused, newer input has come in, or somebody else's work, which
 * nobody here has looked at.
 */
export async function saveAndSettle(): Promise<boolean> {
  const { versionsTaken } = state
  cancelAutosave()
  await waitForSaveSettled()
  if (state.conflict) repeatFailure()
  else if (state.hasUnsaved) await saveNow()
  await waitForSaveSettled()
  return versionsTaken === state.versionsTaken && !state.conflict && !hasPendingInput()
}

// ---- Without waiting for a key press ----

/**
 * Sends at once what would go out after a pause in typing: the page may not live that long. After a failed save it
 * still looks first at what the service has, since the safety copy is there should the page end.
 */
export function saveWaitingInput() {
  if (state.saveTimer === null || state.conflict) return
  cancelAutosave()
  void saveNow({ isLeaving: document.hidden && failures === 0, isAsked: false })
}

/** Call it when the page is back in sight, or the network is. */
export function retryFailedSave() {
  if (state.hasUnsaved && !state.saving && !state.conflict && !reasonNotToSave()) void saveNow()
}

// ---- One save from start to end ----

function reasonNotToSave(): string | null {
  if (!state.dataSource.persistent) return OFFLINE_TEST_SAVE_STATUS
  if (!canSaveEstimates()) return isPersonKnown() ? TEXT.signedOut : WHO_IS_UNKNOWN
  return state.draft?.customer.name.trim() ? null : TEXT.noName
}

function startSave(isRetry: boolean): RunningSave {
  cancelAutosave()
  noteSaveBegun()
  setQuietStatus(TEXT.saving[place()])
  progressed()
  return { ...nextSave(), isRetry }
}

async function send(save: RunningSave, isLeaving: boolean): Promise<SaveAnswer> {
  try {
    return await deliver(save.request, isLeaving)
  } catch (error) {
    return { ok: false, status: 0, data: { error: messageOf(error) } }
  }
}

/** `beside`: somebody else's version was taken over, and what was typed here has yet to be stored over it. */
type SaveEnd = 'stored' | 'beside' | FailedFate

function takeAnswer(answer: SaveAnswer, save: RunningSave): SaveEnd {
  if (isServiceStatus(answer, 409)) return meetVersion(answer, save)
  if (!answer.ok) {
    // The phone's store always tells what became of a save, so none is unanswered.
    const fate = isOnPhone() ? 'refused' : noteFate(answer, save)
    reportNotSaved(TEXT.failed(answer.data.error || TEXT.refused), {
      isRepeat: save.isRetry || save.tries > 1,
      isAboutInput: answer.status === 400,
      isUsual: !isOnPhone() && isCutOff(answer),
    })
    return fate
  }
  try {
    takeStored(answer.data.estimate, save)
    return 'stored'
  } catch (error) {
    reportNotSaved(TEXT.failed(messageOf(error)))
    return 'refused'
  }
}

/** The service has another version than the one that the save was made over. */
function meetVersion(answer: SaveAnswer, { request }: RunningSave): SaveEnd {
  const { estimate } = answer.data
  // Nothing is taken from a service restored from a backup, unless it still has all that was stored here.
  const isNext =
    estimate &&
    !isFromBackup(estimate) &&
    (estimate.revision > (request.expectedRevision ?? 0) || isAsSent(estimate))
  if (isNext && operations.takeOthersWork(estimate)) return 'beside'
  // The new estimate was created unnoticed: whoever opens it again finds this input there.
  if (estimate && state.id === null) {
    takeId(estimate)
    operations.followStoredEstimate(estimate)
    writeLocalDraft()
  }
  if (!isDeleted(answer)) stopInConflict(estimate)
  else {
    noteConflict()
    reportNotSaved(TEXT.deleted)
    if (state.id) operations.offerInputOfDeleted(state.id)
  }
  return 'refused'
}

function takeStored(stored: StoredEstimate | undefined, save: RunningSave) {
  if (!stored) throw new Error(TEXT.unexpected)
  const isUntouched = !state.saveAgain && JSON.stringify(state.draft) === save.text
  takeRevision(stored, save.request.draft)
  state.number = orderNumberOf(stored)
  // Newer input goes before the stored form of older input.
  if (isUntouched) takeStoredContent(stored)
  state.savedRoomIds = new Set(stored.rooms.map(({ id }) => id))
  if (!isOnPhone()) takeFeatureChecks(stored.rooms)
  operations.upsertCurrentEstimateOption()
  operations.followStoredEstimate(stored)
  reportSaved(TEXT.saved[place()](stored.revision))
}

function endSave(end: SaveEnd, save: RunningSave) {
  const stored = end === 'stored'
  const editedDuringSave = state.editSeq !== save.input.seq
  // An earlier request was refused for what has been typed over since: the newer text has its own try.
  const isOutdated = save.tries > 1 && end === 'refused' && editedDuringSave
  const outcome = saveOutcome({
    ok: stored,
    saveAgain: state.saveAgain || isOutdated || end === 'beside',
    editedDuringSave,
  })
  noteSaveEnded()
  failures = stored || end === 'beside' ? 0 : failures + 1
  versionsMet = end === 'beside' ? versionsMet + 1 : 0
  if (stored) forgetStoredInput(save.input)
  if (outcome === 'saved') {
    noteAllStored()
    if (state.openDrawing) keepLocalDraft() // The open drawing needs a copy over the new revision.
  } else if (outcome !== 'failed') {
    goOnSaving()
    const isGoingOn = stored || (end === 'beside' && versionsMet < MAX_SAVES_IN_A_ROW)
    if (isGoingOn && !state.conflict) saveAtOnce()
  } else if (end !== 'refused' && !state.saveTimer) saveIn(retryMs(end), { isRetry: true })
  progressed()
}

/** However often a save has gone out: where nobody answers, the line may be back at any moment. */
const retryMs = (end: SaveEnd) =>
  end === 'unanswered' || lastFailure().isUsual
    ? RETRY_MS
    : Math.min(LONGEST_RETRY_MS, RETRY_MS * 2 ** (failures - 1))

/** Saves before any timer or key press, so that nobody who waits takes the former version for the last. */
function saveAtOnce() {
  cancelAutosave()
  noteSuccessor(true)
  queueMicrotask(() => {
    noteSuccessor(false)
    void saveNow()
  })
}

/** Another document is in the editor: the answer belongs in the order list and nowhere else. */
function endStaleSave({ ok, data }: SaveAnswer, save: RunningSave) {
  noteSaveEnded()
  if (ok) forgetStoredInput(save.input)
  // Not even there, when the next employee is looking at the list.
  if (ok && data.estimate && save.signedInAs === signedInAs())
    operations.upsertOrdersCacheEntry(data.estimate)
  if (state.hasUnsaved) goOnSaving()
  progressed()
}

/** Nobody is signed in any more, or nobody answers: the document itself was not refused. */
const isCutOff = ({ status, data }: SaveAnswer) =>
  status === 0 || status === 401 || (status > 500 && !data.error)

/**
 * What keeps the open document from being stored, and whether it can be mended in the document. `isUsual`: it
 * only lacks a name, a sign-in or a connection.
 */
export function whyNotSaved() {
  const reason = reasonNotToSave()
  if (reason === null) return lastFailure()
  return { reason, isAboutInput: reason === TEXT.noName, isUsual: state.dataSource.persistent }
}

const place = () => (isOnPhone() ? 'phone' : 'web')

const messageOf = (error: unknown) => (error instanceof Error && error.message) || TEXT.unexpected
