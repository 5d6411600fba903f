// Unsaved edits, kept in this browser until the service has them. Only with a bridge around the page: a
// tab of its own asks before it closes.

import { fieldsOf, isPlainRecord } from '../../../core/unknown-values.ts'
import type { CaptureProgress } from '../../../widgets/three-d-menu/types.ts'
import { state } from '../state.ts'
import { isDirty, projectPayload, savedMark, signatureOf } from './record.ts'

/** Of edits to a version that has been overtaken on the service. */
const OLD_VERSION = ':revision:'

export interface ProjectDraft {
  /** The edits were made to this version. */
  revision: number | null
  /** What the edits were made to, whatever photos and pictures have done to its version since. */
  base?: unknown
  project: unknown
}

/** What this page wrote last: its own draft may be overwritten, an earlier visit's is set aside. */
let own = { text: '', mark: '' }

const keyOf = (projectId: string) => state.page.bridge?.draftKey(projectId)

/**
 * Runs every second, and whenever the page may end. False: there is no room for the draft; the edits are
 * still on the page, and unsaved.
 */
export function keepDraft(): boolean {
  const { id, revision } = state.stored
  const key = id && isDirty() ? keyOf(id) : undefined
  if (!id || !key) return true
  const mark = `${key} ${revision} ${signatureOf(state.design)}`
  // Another tab with the same project may have taken the draft away, or written its own.
  if (mark === own.mark && read(key) === own.text) return true
  const text = JSON.stringify({ revision, base: savedMark(), project: projectPayload() })
  const family = key.slice(0, -id.length)
  try {
    setAside(key, revision, family)
    writeSafely(key, text, family)
    own = { text, mark }
    return true
  } catch {
    return false
  }
}

function setAside(key: string, revision: number | null, family: string) {
  const earlier = localStorage.getItem(key)
  const draft = earlier === null || earlier === own.text ? null : parse(earlier)
  if (!earlier || !draft || draft.revision === revision) return
  try {
    writeSafely(`${key}${OLD_VERSION}${draft.revision}`, earlier, family)
  } catch {
    // No room for both: what is being edited now counts more.
  }
}

/** Older copies give way: nothing but the newest edits is ever offered back. */
function writeSafely(key: string, text: string, family: string) {
  for (;;) {
    try {
      localStorage.setItem(key, text)
      return
    } catch (error) {
      const oldest = oldCopies(family).find((other) => other !== key)
      if (!oldest) throw error
      localStorage.removeItem(oldest)
    }
  }
}

const revisionIn = (key: string) => Number(key.split(OLD_VERSION)[1])

function oldCopies(family: string): string[] {
  const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index))
  return keys
    .filter((key) => key !== null)
    .filter((key) => key.startsWith(family) && key.includes(OLD_VERSION))
    .sort((one, other) => revisionIn(one) - revisionIn(other))
}

function parse(text: string): ProjectDraft | null {
  try {
    const draft: unknown = JSON.parse(text)
    if (!isPlainRecord(draft) || !isPlainRecord(draft.project)) return null
    const { revision, base, project } = draft
    return { revision: Number.isInteger(revision) ? (revision as number) : null, base, project }
  } catch {
    return null
  }
}

/** Undefined: there is none. Null: there is one that nobody can read. */
export function readDraft(projectId: string): ProjectDraft | null | undefined {
  const text = read(keyOf(projectId))
  return text === null ? undefined : parse(text)
}

/** The service has these edits now. */
export function dropDraft(projectId: string) {
  const key = keyOf(projectId)
  own = { text: '', mark: '' }
  try {
    if (key) localStorage.removeItem(key)
  } catch {
    // A closed storage holds no draft either.
  }
}

function read(key: string | undefined): string | null {
  try {
    return key ? localStorage.getItem(key) : null
  } catch {
    return null
  }
}

// ---- The camera walk that was begun in this project ----

const walkKeyOf = (projectId: string) => {
  const key = keyOf(projectId)
  return key && `${key}:capture`
}

export function readWalk(projectId: string): CaptureProgress | null {
  try {
    const progress: unknown = JSON.parse(read(walkKeyOf(projectId)) ?? 'null')
    return isPlainRecord(progress) ? fieldsOf(progress) : null
  } catch {
    return null
  }
}

/** A finished walk is forgotten. */
export function keepWalk(projectId: string, progress: CaptureProgress) {
  const key = walkKeyOf(projectId)
  if (!key) return
  try {
    if (progress.finished) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify(progress))
  } catch {
    // The phone still lists the walk among the saved ones.
  }
}
