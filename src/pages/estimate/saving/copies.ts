// The safety copies of unsaved input in the browser's own storage. Each belongs to one document in the
// editor of one tab, so that none takes the place of another. Without storage all else goes on.

import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import type { InputMark } from '../../../data/data-source/contract.ts'
import { draftShapeUsable } from '../../../data/data-source/decisions.ts'
import { localId } from '../../../data/ids.ts'
import { isOnWeb } from '../session.ts'
import { type Creation, state } from '../state.ts'

export interface LocalDraftCopy {
  savedAt: string
  /** The revision that the input was made over; null for an estimate that was never stored. */
  revision: number | null
  draft: EstimateDraft
  /**
   * By the parts that were changed here, the marks of what each may have said before: as it was given, and as it was
   * sent since. Missing where nobody knows.
   */
  before?: Record<string, string[]>
  /** The same of the lines and rooms that were typed in. */
  pieces?: Record<string, string[]>
  /** A new estimate that was on its way to the service. */
  creation?: Creation
  /** Missing, as is `tab`, in a copy that lies under the estimate's key alone. */
  input?: InputMark
  tab?: string
  /** It holds a drawing that was still open: no save has that. */
  hasDrawing?: boolean
  unread?: UnreadNumbers
}

export interface KeptCopy {
  key: string
  copy: LocalDraftCopy
}

export interface CopyOfEstimate {
  /** Null: it was never stored. */
  id: string | null
  copy: LocalDraftCopy
}

const PREFIX = 'estimate-draft:'
/** Stands in a key for the id that an estimate has yet to get. */
const NEW = 'new'

// ---- One copy ----

/** Removes the document's other copies: one may be from before its estimate had an id. */
export function storeCopy(id: string | null, input: InputMark, content: LocalDraftCopy): KeptCopy {
  const key = `${keyOf(id)}:${input.document}`
  const copy = { ...content, input, tab: TAB }
  inStorage((storage) => storage.setItem(key, JSON.stringify(copy)))
  for (const other of keysOfDocument(input.document)) if (other !== key) removeCopy(other)
  return { key, copy }
}

export function removeCopy(key: string) {
  inStorage((storage) => storage.removeItem(key))
}

function readCopy(key: string): LocalDraftCopy | null {
  const text = inStorage((storage) => storage.getItem(key))
  if (!text) return null
  try {
    const copy = JSON.parse(text)
    return draftShapeUsable(copy?.draft) ? copy : null
  } catch {
    return null // A damaged copy counts as absent; it stays where it is.
  }
}

// ---- The copies of an estimate, or of a document ----

/** Newest first; with null those of estimates that were never stored. */
export function copiesOf(id: string | null): KeptCopy[] {
  const starts = [keyOf(id), ...(id === null ? [keyOf(id, UNCLAIMED)] : [])]
  return storedKeys()
    .filter((key) => starts.some((start) => key === start || key.startsWith(`${start}:`)))
    .flatMap((key) => {
      const copy = readCopy(key)
      return copy ? { key, copy } : []
    })
    .sort((a, b) => (a.copy.savedAt < b.copy.savedAt ? 1 : -1))
}

export function allCopies(): CopyOfEstimate[] {
  const start = keyOf('')
  const known = storedKeys().filter((key) => key.startsWith(start))
  const ids = new Set(known.map((key) => key.slice(start.length).replace(/:.*/, '')))
  ids.delete(NEW)
  return [null, ...ids].flatMap((id) => copiesOf(id).map(({ copy }) => ({ id, copy })))
}

/** A save has been stored: answers the keys of the copies that held nothing newer, and are gone. */
export function dropStoredCopies({ document, seq }: InputMark): string[] {
  const dropped = keysOfDocument(document).filter((key) => {
    const copy = readCopy(key)
    return copy?.input && copy.input.seq <= seq && !copy.hasDrawing
  })
  dropped.forEach(removeCopy)
  return dropped
}

export const keysOfDocument = (document: string) =>
  storedKeys().filter((key) => key.startsWith(PREFIX) && key.endsWith(`:${document}`))

// ---- Who still works on a copy ----

const TAB = localId('tab')
/** On a busy machine a page that was reloaded takes seconds to go. Whoever keeps its lock longer is alive. */
const LEAVING_MS = 6000

/** Takes the lock that is named after this tab: the browser gives it back however the page ends. */
export function markTabAlive() {
  void locks()?.request(TAB, () => new Promise(() => {}))
}

/** Whether a living page has the copy's document in its editor. */
export async function isBeingEdited(
  { tab, input }: LocalDraftCopy,
  leavingMs = LEAVING_MS,
): Promise<boolean> {
  if (tab === TAB) return input?.document === state.inputDocument
  return !(await hasEnded(tab, AbortSignal.timeout(leavingMs)))
}

/** Waits for the end of the page that has written the copy. False: the signal came first. */
export async function hasEnded(tab: string | undefined, signal?: AbortSignal): Promise<boolean> {
  const manager = locks()
  if (!tab || !manager) return true
  try {
    await manager.request(tab, { mode: 'shared', ...(signal && { signal }) }, () => {})
    return true
  } catch {
    return false
  }
}

/** A page on a plain HTTP address has no locks: there all other tabs count as closed. */
const locks = () =>
  (globalThis.navigator as Navigator | undefined)?.locks as LockManager | undefined

// ---- The estimate that was open last ----

export function writeLastEstimateId(id: string | null) {
  inStorage((storage) =>
    id === null ? storage.removeItem(lastEstimateKey()) : storage.setItem(lastEstimateKey(), id),
  )
}

export const readLastEstimateId = () =>
  inStorage((storage) => storage.getItem(lastEstimateKey())) || null

// ---- Numbers that nobody could read, or that may be half typed ----

export interface TypedNumber {
  text: string
  /** What the estimate took from it. */
  value: string
  /** Why it is not to be relied on as it stands. */
  reason: string | null
  /** The page ended while this was typed: the estimate may have been stored with a part of it. */
  isUnfinished?: true
  /** The digits that were marked here: a whole number typed in their place begins with some of them. */
  beginnings?: string[]
}

/** Each number with the name of its place. */
export type UnreadNumbers = [name: string, number: TypedNumber][]

export function keepUnreadNumbers(id: string | null, numbers: UnreadNumbers) {
  if (id === null) return
  const key = unreadKey(id)
  inStorage((storage) =>
    numbers.length > 0 ? storage.setItem(key, JSON.stringify(numbers)) : storage.removeItem(key),
  )
}

export function unreadNumbersOf(id: string | null): UnreadNumbers {
  if (id === null) return []
  return inStorage((storage) => JSON.parse(storage.getItem(unreadKey(id)) ?? '[]')) ?? []
}

const unreadKey = (id: string) => `estimate-unread:${ownScope()}${id}`

// ---- Keys ----

/** Marks input typed before the service had told who is here: it belongs to whoever that turns out to be. */
const UNCLAIMED = 'unclaimed:'

/** Made anew at every use, since the employee may change. */
function keyOf(id: string | null, scope = state.isSessionUnknown ? UNCLAIMED : ownScope()) {
  const { moduleKey } = state
  return `${PREFIX}${scope}${moduleKey}:${id ?? NEW}`
}

function ownScope() {
  const employee = isOnWeb() ? state.companyUser?.id : undefined
  return employee === undefined ? accountScope() : `user:${employee}:`
}

const lastEstimateKey = () => `estimate-last:${accountScope()}${state.moduleKey}`

function accountScope() {
  const { scopeKey } = state.dataSource
  return scopeKey && scopeKey !== 'legacy' ? `${scopeKey}:` : ''
}

const storedKeys = () =>
  inStorage((storage) =>
    Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? ''),
  ) ?? []

function inStorage<Found>(use: (storage: Storage) => Found): Found | null {
  try {
    return use(localStorage)
  } catch {
    return null // Full or closed storage: there is just no safety copy.
  }
}
