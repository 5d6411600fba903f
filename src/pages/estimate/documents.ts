// Puts documents into the editor: a new estimate, a stored one, a duplicate. Whoever switches passes
// leaveForAnother first, which saves the input or lets the employee leave it knowingly.

import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type { SourceResult, StoredEstimate } from '../../data/data-source/contract.ts'
import { cloneRoomWithoutAttachments } from '../../data/data-source/decisions.ts'
import { draftFrom } from '../../data/document-fields.ts'
import { localId } from '../../data/ids.ts'
import { fateOf, isServiceStatus } from '../../data/service-request.ts'
import { byId } from '../../widgets/dom.ts'
import { hideNotice } from '../../widgets/notices.ts'
import { followDestination, goElsewhere } from './address.ts'
import { edited, redraw } from './edits.ts'
import { emptyDraft, orderNumberOf } from './facts.ts'
import { allNumbersIn } from './numbers/places.ts'
import { keepUnread, takeUnread, unreadInCopy } from './numbers/typed.ts'
import { updatePrintLink } from './offered-actions.ts'
import { operations } from './operations.ts'
import { showCurrentEstimateOption } from './orders/select.ts'
import { forgetReleases, loadEstimateReleases } from './papers/releases.ts'
import { clearAddedRoomNotices } from './rooms/lifecycle.ts'
import { copyMeantZeros } from './rooms/lines/item-row.ts'
import { followStoredRooms } from './rooms/media/attachments.ts'
import { isDrawing } from './rooms/shape/drawing.ts'
import { refreshFeaturesValidation } from './rooms/shape/verdicts.ts'
import {
  type KeptCopy,
  type LocalDraftCopy,
  removeCopy,
  type UnreadNumbers,
  writeLastEstimateId,
} from './saving/copies.ts'
import { noteOtherDocument } from './saving/progress.ts'
import {
  isDraftMeaningful,
  leftInput,
  offerLeftInput,
  writeLocalDraft,
  writeWaitingDraft,
} from './saving/recovery.ts'
import { removeRecoveryBanner, showRecoveryBanner } from './saving/recovery-offer.ts'
import { readEstimate, startRevision, takeRevision } from './saving/revision.ts'
import {
  cancelAutosave,
  canSaveEstimates,
  hasPendingInput,
  saveAndSettle,
  whyNotSaved,
} from './saving/saving.ts'
import { isAuthenticated, isOnPhone, isOnWeb, signedInAs } from './session.ts'
import { keepsDocument, openDraft, state } from './state.ts'
import { setQuietStatus, setSaveStatus, setSummaryWarning } from './status-lines.ts'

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
  offlineCopy: (when: string) =>
    `Не удалось открыть смету с сервера — нет соединения. На этом устройстве есть более ранняя локальная копия ввода от ${when}. Показать её (несохранённое, не подтверждено сервером)?`,
  leave: {
    web: 'Текущая смета не сохранена на сервере (нет названия объекта, входа или связи). Всё равно перейти? Черновик останется только на этом устройстве.',
    phone: 'Текущая смета ещё не сохранена — для этого нужно название объекта. Всё равно перейти?',
  },
  leaveRefused: {
    web: (reason: string) =>
      `Текущая смета не сохранена на сервере. ${reason} Всё равно перейти? Черновик останется только на этом устройстве.`,
    phone: (reason: string) => `Текущая смета ещё не сохранена. ${reason} Всё равно перейти?`,
  },
  copyOf: (name: string) => `${name} (копия)`,
  unnamed: 'Смета',
  copied: 'Копия сметы создана без фото, проходов и 3D-проектов.',
}

const showScreen = (screen: string) => window.KORVANT_ESTIMATE_MENU?.show(screen)

// ---- Installing a document ----

let hasComeFromStore = false
/** Whether the open estimate comes from the store, and was not begun on this page. */
export const isFromStore = () => hasComeFromStore

/** The only place where another document takes the editor. */
function install(document: {
  id: string | null
  revision: number | null
  number?: number | null | undefined
  draft: EstimateDraft
  /** Input that was left, where the estimate itself can't be had. */
  left?: LocalDraftCopy
}) {
  hideNotice()
  clearAddedRoomNotices()
  removeRecoveryBanner()
  writeWaitingDraft()
  cancelAutosave()
  if (document.id === null || document.id !== state.id) forgetReleases()
  state.opened += 1
  hasComeFromStore = document.id !== null
  state.id = document.id
  state.inputDocument = localId('document')
  state.mayBeCreated = false
  state.creation = null
  state.openDrawing = null
  startRevision(document.revision, document.left)
  state.number = orderNumberOf(document)
  state.draft = document.draft
  noteOtherDocument()
  state.roomUndo.clear()
  const { rooms } = document.draft
  state.savedRoomIds = new Set(document.id === null ? [] : rooms.map((room) => room.id))
  state.collapsedRoomIds = new Set(rooms.length > 1 ? rooms.map((room) => room.id) : [])
}

export function newEstimateDraft() {
  install({ id: null, revision: null, draft: emptyDraft() })
  setSummaryWarning()
  followDestination()
  redraw('another document')
  updatePrintLink()
  showCurrentEstimateOption()
  operations.renderOrderCards()
  setQuietStatus(TEXT.newEstimate)
  if (state.dataSource.persistent) writeLastEstimateId(null)
}

export function applyLoadedEstimate(estimate: StoredEstimate) {
  const { id, revision, number } = estimate
  install({ id, revision, number, draft: draftFrom(estimate) })
  takeRevision(estimate)
  // The address changes before the cards are drawn: it makes the browser lay out the page at once.
  followDestination()
  for (const room of openDraft().rooms) refreshFeaturesValidation(room)
  redraw('another document')
  showCurrentEstimateOption()
  followStoredEstimate(estimate)
  const onPhone = isOnPhone()
  setQuietStatus(onPhone ? TEXT.openedOnPhone(revision) : TEXT.opened(revision))
  void loadEstimateReleases()
}

/** The page around the editor names the estimate that was just stored or opened. */
export function followStoredEstimate(estimate: StoredEstimate) {
  setSummaryWarning(estimate.summaryWarning)
  followDestination()
  operations.upsertOrdersCacheEntry(estimate)
  followStoredRooms(estimate)
  updatePrintLink()
  keepUnread()
  if (state.dataSource.persistent) writeLastEstimateId(estimate.id)
}

// ---- Opening ----

/**
 * `isAsked`: false when the page opens the estimate by itself, and nobody waits for it. `isChosen`: the employee has
 * chosen another version of the open one. What is typed meanwhile goes on beside it, unless both have changed the same
 * part. `isRepeated`: a failed connection was told of already.
 */
export async function loadEstimate(
  id: string,
  { isAsked = true, isChosen = false, isRepeated = false } = {},
): Promise<'refused' | 'lost' | undefined> {
  if (isOnWeb() && !isAuthenticated()) {
    setSaveStatus(TEXT.signInToOpen)
    return
  }
  const { editSeq, destination } = state
  const isStillOpen = keepsDocument()
  const asker = signedInAs()
  const isExpected = () =>
    state.destination === destination && isStillOpen() && asker === signedInAs()
  const isWanted = () => isExpected() && !isDrawing()
  const answer = await readEstimate(id)
  const { estimate } = answer.data
  const isInUse = (state.hasUnsaved || isDrawing()) && !state.conflict
  if (isChosen && isInUse && estimate && isExpected() && operations.takeOthersWork(estimate)) return
  if (!isWanted()) return
  if (!answer.ok || !estimate) {
    const failure = fateOf(answer) === 'refused' ? 'refused' : 'lost'
    if (failure === 'refused' || !isRepeated) await explainFailedOpening(id, answer, isAsked)
    return failure
  }
  // Whoever typed on while the estimate was loading has not agreed to leave that input.
  if (!isChosen && state.editSeq !== editSeq && hasPendingInput()) {
    if (!(await flushBeforeSwitch()) || !isWanted()) return
    if (state.id === id && !state.hasUnsaved) return loadEstimate(id)
  }
  applyLoadedEstimate(estimate)
  showScreen('home')
  void offerLeftInput(estimate)
}

async function explainFailedOpening(id: string, answer: SourceResult, isAsked: boolean) {
  const { status, data } = answer
  // A gateway's refusal says nothing of the estimate.
  if (isServiceStatus(answer, 404) || (status !== 0 && data.error)) {
    if (isAsked) setSaveStatus(data.error || TEXT.notFound)
    if (isServiceStatus(answer, 404)) operations.offerInputOfDeleted(id)
    return
  }
  const isStillOpen = keepsDocument()
  const onPhone = isOnPhone()
  setSaveStatus(onPhone ? TEXT.phoneFailed(data.error ?? '') : TEXT.noConnection)
  const [kept] = await leftInput(id)
  if (!kept || !isStillOpen()) return
  showRecoveryBanner(kept, {
    text: TEXT.offlineCopy,
    takeUp: () => void openCopy(id, kept),
  })
}

/**
 * Opens the copy as the estimate that it belongs to. It counts as unsaved, over the revision that it
 * was made from: a change made elsewhere meanwhile is met as a conflict, not overwritten.
 */
async function openCopy(id: string, { key, copy }: KeptCopy) {
  if (!(await leaveForAnother())) return
  const { revision, draft } = copy
  const number = operations.ordersCache().find((order) => order.id === id)?.number
  install({ id, revision, number, draft, left: copy })
  takeUnread(copy.unread)
  followDestination()
  redraw('another document')
  showCurrentEstimateOption()
  updatePrintLink()
  edited('text')
  writeLocalDraft()
  removeCopy(key)
  showScreen('home')
  setSaveStatus(TEXT.copyShown)
}

// ---- Leaving, starting, copying ----

/** True when another document may take the editor. */
export async function flushBeforeSwitch(): Promise<boolean> {
  if (!hasPendingInput()) return true
  if (canSaveEstimates() && state.draft?.customer.name.trim() && !state.conflict) {
    await saveAndSettle()
    if (!state.hasUnsaved) return true
  }
  return !isDraftMeaningful(state.draft) || confirm(questionToLeave())
}

function questionToLeave(): string {
  const place = isOnWeb() ? 'web' : 'phone'
  const { reason, isUsual } = whyNotSaved()
  // Without a reason the save is still on its way.
  const isSlow = place === 'web' && !reason
  return isUsual || isSlow ? TEXT.leave[place] : TEXT.leaveRefused[place](reason)
}

/** False: the employee stays in the open estimate, or has chosen another way since. */
export async function leaveForAnother(): Promise<boolean> {
  const destination = goElsewhere()
  if (!(await flushBeforeSwitch()) || state.destination !== destination) return false
  // The owner may have changed the prices since the page came into sight. Offline they wait for the network.
  if (navigator.onLine) void operations.refreshCompany()
  return true
}

export async function switchToEstimate(id: string) {
  if (await leaveForAnother()) await loadEstimate(id)
}

/** False: the employee stays in the open estimate. */
export async function leaveForNewEstimate(): Promise<boolean> {
  if (!(await leaveForAnother())) return false
  newEstimateDraft()
  return true
}

export async function startNewEstimate() {
  if (!(await leaveForNewEstimate())) return
  showScreen('customer')
  void offerLeftInput()
  byId<HTMLDetailsElement>('customer-block').open = true
  byId('customer-name').focus()
  setQuietStatus(TEXT.nameNewEstimate)
}

export async function duplicateCurrentEstimate() {
  if (!(await leaveForAnother())) return
  const source = openDraft()
  const { sentToClient: _mark, ...customer } = source.customer
  const name = TEXT.copyOf(customer.name.trim() || TEXT.unnamed)
  openAsNew({ ...source, customer: { ...customer, name } }, TEXT.copied)
}

/** The copy has a name, so it is stored at once. `unread`: the source's doubtful numbers, if it isn't open. */
export function openAsNew(source: EstimateDraft, text: string, unread?: UnreadNumbers) {
  const draft = withNewIds(source)
  const unreadInDraft = unreadInCopy(allNumbersIn(source), allNumbersIn(draft), unread)
  copyMeantZeros(linesIn(source), linesIn(draft))
  newEstimateDraft()
  state.draft = draft
  takeUnread(unreadInDraft)
  redraw('another document')
  edited('text')
  showScreen('home')
  setSaveStatus(text)
}

const linesIn = ({ rooms, commonItems }: EstimateDraft) => [
  ...rooms.flatMap(({ items }) => items),
  ...commonItems,
]

/** Photos, pictures and 3D projects stay with the ids of the estimate that they were made for. */
function withNewIds(source: EstimateDraft): EstimateDraft {
  const copy = structuredClone(source)
  return {
    ...copy,
    rooms: copy.rooms.map((room) => ({
      ...cloneRoomWithoutAttachments(room, localId),
      name: room.name,
    })),
    commonItems: copy.commonItems.map((item) => ({ ...item, id: localId('item') })),
  }
}
