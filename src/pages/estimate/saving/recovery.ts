// When unsaved input gets its safety copy, and how it is taken back. The copy bridges the moments until the
// data source has stored an edit.

import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import type { InputMark, StoredEstimate } from '../../../data/data-source/contract.ts'
import { localDraftDecision } from '../../../data/data-source/decisions.ts'
import { followUnknownFields } from '../../../data/document-fields.ts'
import { localId, newEstimateId } from '../../../data/ids.ts'
import { goElsewhere } from '../address.ts'
import { edited, progressed, redraw } from '../edits.ts'
import { orderNumberOf, withOpenAttachments } from '../facts.ts'
import { takeUnread, unreadNumbers } from '../numbers/typed.ts'
import { operations } from '../operations.ts'
import { keepsDocument, openDraft, state } from '../state.ts'
import { setSaveStatus } from '../status-lines.ts'
import {
  allCopies,
  type CopyOfEstimate,
  copiesOf,
  dropStoredCopies,
  hasEnded,
  isBeingEdited,
  type KeptCopy,
  keepUnreadNumbers,
  keysOfDocument,
  type LocalDraftCopy,
  removeCopy,
  storeCopy,
} from './copies.ts'
import { copyLostDrafts, draftWithFiles, dropCopy } from './draft-files.ts'
import { isTypedOver, withLeftInput } from './line-marks.ts'
import { noteEditsBefore } from './progress.ts'
import { showRecoveryBanner, withdrawOffer } from './recovery-offer.ts'
import { changedHere, changedPieces, learnLeft, startRevision } from './revision.ts'

const TEXT = {
  restored: 'Черновик восстановлен из локальной копии на этом устройстве.',
}

// ---- Writing ----

/** Writing a large estimate takes longer than a key press may, so letters typed in a row share a copy. */
const COPY_MS = 400
let waitingCopy: ReturnType<typeof setTimeout> | undefined

export function keepLocalDraft() {
  if (document.hidden) writeLocalDraft()
  else waitingCopy ??= setTimeout(writeLocalDraft, COPY_MS)
}

function dropWaitingCopy() {
  clearTimeout(waitingCopy)
  waitingCopy = undefined
}

/** Call it before another document takes the editor. */
export function writeWaitingDraft() {
  if (waitingCopy !== undefined) writeLocalDraft()
}

/** Call it before the page or its employee goes. */
export function keepUnsavedInput() {
  if (hasUnsavedInput()) writeLocalDraft()
}

export const hasUnsavedInput = () => state.hasUnsaved || state.openDrawing !== null

export function writeLocalDraft(): KeptCopy {
  dropWaitingCopy()
  const { id, revision, creation, openDrawing } = state
  const draft = withOpenDrawing(openDraft())
  return storeCopy(id, inputMark(), {
    savedAt: new Date().toISOString(),
    revision,
    draft,
    ...typedIn(draft),
    ...(creation && { creation }),
    ...(openDrawing && { hasDrawing: true }),
    unread: unreadNumbers(),
  })
}

function typedIn(draft: EstimateDraft): Partial<LocalDraftCopy> {
  const [before, pieces] = [changedHere(draft), changedPieces(draft)]
  return before && pieces ? { before, pieces } : {}
}

/** What the open document holds at this moment. */
export const inputMark = (): InputMark => ({ document: state.inputDocument, seq: state.editSeq })

/** Nobody has confirmed what is still being drawn. */
function withOpenDrawing(draft: EstimateDraft): EstimateDraft {
  const { openDrawing } = state
  if (!openDrawing) return draft
  const { roomId, sketch: contourSketch, measurement } = openDrawing
  const contourMeasurement = { ...measurement, confirmed: false }
  const rooms = draft.rooms.map((room) =>
    room.id === roomId ? { ...room, contourSketch, contourMeasurement } : room,
  )
  return { ...draft, rooms }
}

/** Call it when something has changed that is in no document: an open drawing, or which numbers may be half typed. */
export function keepAside() {
  if (hasUnsavedInput()) keepLocalDraft()
  else forgetCopies(keysOfDocument(state.inputDocument))
}

/** A save has been stored. What came in since, or is still being drawn, keeps its copy. */
export function forgetStoredInput(input: InputMark) {
  const isAllStored = input.document === state.inputDocument && input.seq === state.editSeq
  if (isAllStored && !state.openDrawing) dropWaitingCopy()
  const dropped = dropStoredCopies(input)
  withdrawOffer(({ key }) => dropped.includes(key))
}

function forgetCopies(keys: string[]) {
  dropWaitingCopy()
  keys.forEach(removeCopy)
}

/** The estimate is gone for good, with all that was typed into it. */
export function forgetInputOf(id: string) {
  forgetCopies(copiesOf(id).map(({ key }) => key))
  keepUnreadNumbers(id, [])
}

export function isDraftMeaningful(draft: EstimateDraft | null | undefined) {
  if (!draft) return false
  const { customer, rooms, commonItems, notes } = draft
  const texts = [customer.name, customer.phone, customer.address, notes]
  return (
    rooms.length > 0 || commonItems.length > 0 || texts.some((text) => String(text ?? '').trim())
  )
}

// ---- What was left behind ----

/** How long to wait for a sign of life from the page of each further copy, once there is one to offer. */
const BRIEFLY_MS = 300

/**
 * Input that neither a living page nor the store has, newest first; with null that of new estimates. `keepEye`
 * gets the copies on which a page still works.
 */
export async function leftInput(
  id: string | null,
  keepEye: (kept: KeptCopy) => void = () => {},
): Promise<KeptCopy[]> {
  if (id === null) await copyLostDrafts()
  const left: KeptCopy[] = []
  for (const kept of copiesOf(id)) {
    if (await isBeingEdited(kept.copy, left.length > 0 ? BRIEFLY_MS : undefined)) keepEye(kept)
    else if (isDraftMeaningful(kept.copy.draft) && !(await isStored(kept.copy))) left.push(kept)
    else await dropCopy(kept)
  }
  return left
}

/**
 * Input that no store has, of all estimates and pages. The look removes no copy, and waits for no sign of life: a page
 * that still works on one has yet to store it, too.
 */
export async function unstoredInput(): Promise<CopyOfEstimate[]> {
  writeWaitingDraft()
  const copies = allCopies()
  const areStored = await Promise.all(copies.map(({ copy }) => isStored(copy)))
  return copies.filter(({ copy }, index) => isDraftMeaningful(copy.draft) && !areStored[index])
}

/** Asks the store, too: a phone that ends the app may forget that a copy was removed. */
async function isStored({ input, hasDrawing }: LocalDraftCopy): Promise<boolean> {
  if (!input || hasDrawing) return false
  const storedSeq = await storedSeqOf(input)
  return storedSeq !== null && storedSeq >= input.seq
}

const storedSeqOf = async ({ document }: InputMark): Promise<number | null> =>
  (await state.dataSource.storedInput?.(document)) ?? null

/**
 * The phone has made an estimate of this new input already, which has become another order since or is deleted. Only
 * for an estimate that the service has numbered can the store ask which version is to stay.
 */
async function hasGoneOn({ input }: LocalDraftCopy): Promise<boolean> {
  const storedSeq = input ? await storedSeqOf(input) : null
  if (!input || storedSeq === null) return false
  if (storedSeq > input.seq) return true
  const { estimate } = (await state.dataSource.loadEstimate(newEstimateId(input.document))).data
  return !estimate || (orderNumberOf(estimate) === null && estimate.revision > 1)
}

/** Offers what was left of the estimate that has just been opened, or of a new one. */
export async function offerLeftInput(opened?: StoredEstimate): Promise<void> {
  const isStillOpen = keepsDocument()
  const owner = opened?.id ?? null
  const left = await leftInput(owner, (kept) => void offerOnceLeft(kept, opened))
  // A new estimate may have been stored meanwhile: another one's input would take its place there.
  if (!isStillOpen() || state.id !== owner) return
  const estimate = opened && { ...opened, ...present() }
  for (const kept of left) {
    const decision = estimate
      ? localDraftDecision({
          local: kept.copy,
          estimate,
          meaningful: true,
          isTypedOver: isTypedOver(kept.copy, estimate),
        })
      : 'restore'
    if (decision !== 'discard') {
      showRecoveryBanner(kept, {
        newerRevision: decision === 'restore-over-newer' ? estimate?.revision : null,
        takeUp: async () => {
          if (await restore(kept, owner)) void offerLeftInput(opened)
        },
        overtakenBy: () => (isTypedOver(kept.copy, openDraft()) ? state.revision : null),
        next: () => void offerLeftInput(opened),
      })
      return
    }
    removeCopy(kept.key)
  }
}

const awaited = new Set<string>()

/** Waits for the end of the page that works on the copy, while this one still shows the estimate. */
async function offerOnceLeft({ key, copy }: KeptCopy, opened?: StoredEstimate) {
  const isStillOpen = keepsDocument()
  const name = `${state.opened} ${key}`
  if (copy.input?.document === state.inputDocument || awaited.has(name)) return
  awaited.add(name)
  const isLeft = await hasEnded(copy.tab)
  awaited.delete(name)
  if (isLeft && isStillOpen()) await offerLeftInput(opened)
}

/** This page and others may have changed the estimate since it was opened. */
const present = () => ({ ...openDraft(), ...(state.revision && { revision: state.revision }) })

// ---- Taking it up ----

/**
 * `owner`: the estimate that was open when it was offered. True: the input has joined it, and more that was left
 * there can do so too.
 */
async function restore(kept: KeptCopy, owner: string | null): Promise<boolean> {
  if (owner === null) goElsewhere()
  // The new estimate was stored after the offer: this input belongs to another one.
  if (state.id !== owner && !(await operations.leaveForNewEstimate())) return false
  const isStillOpen = keepsDocument()
  const draft = await draftWithFiles(kept.copy)
  const isOwnOrder = owner === null && (await hasGoneOn(kept.copy))
  const copy = isOwnOrder ? { ...kept.copy, input: undefined } : kept.copy
  return isStillOpen() && state.id === owner && restoreCopy({ ...kept, copy }, draft)
}

function restoreCopy({ key, copy }: KeptCopy, draft: EstimateDraft): boolean {
  const joined = state.id === null ? null : withLeftInput(copy, openDraft())
  const restored = joined ?? draft
  if (state.id !== null) followUnknownFields(restored, openDraft())
  const former = keysOfDocument(state.inputDocument)
  if (joined) learnLeft(copy)
  else leaveTypedInput()
  goOnWith(copy)
  state.draft = { ...restored, rooms: restored.rooms.map(withOpenAttachments) }
  if (state.id === null) goOnCreating(copy)
  state.roomUndo.clear()
  takeUnread(copy.unread)
  redraw('another document')
  edited('text')
  const present = writeLocalDraft().key
  for (const taken of [key, ...(joined ? former : [])]) if (taken !== present) removeCopy(taken)
  progressed()
  window.KORVANT_ESTIMATE_MENU?.show(state.id ? 'home' : 'customer')
  setSaveStatus(TEXT.restored)
  return joined !== null
}

/** The page that left the input may have gone before it heard that the new estimate was created. */
function goOnCreating(copy: LocalDraftCopy) {
  startRevision(null, copy)
  state.mayBeCreated = true
  state.creation = copy.creation ?? null
}

/** Typed input that can't be joined keeps its own copy, and in a new estimate its own order. */
function leaveTypedInput() {
  if (state.hasUnsaved && isDraftMeaningful(openDraft())) writeLocalDraft()
  if (state.id === null) state.opened += 1
}

/** The input stays the document that it was: its photos know it by that, however suddenly the app ends again. */
function goOnWith({ input }: LocalDraftCopy) {
  state.inputDocument = input?.document ?? localId('document')
  noteEditsBefore(input?.seq ?? 0)
}
