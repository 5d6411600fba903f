// Unsaved edits, kept in this browser until the service has them. Only with a bridge around the page: a
// tab of its own asks before it closes.

import { hashText } from '../../../core/hash-text.ts'
import type { ProjectDesign } from '../../../core/three-d-project/types.ts'
import { fieldsOf, isPlainRecord } from '../../../core/unknown-values.ts'
import type { CaptureProgress } from '../../../widgets/three-d-menu/types.ts'
import { state } from '../state.ts'
import { asked, isSameVisit, type Question, sentDesigns } from './questions.ts'
import { isWorkUnsaved } from './record.ts'
import { projectPayload, signatureOf } from './signature.ts'

/**
 * Stands before the version in the storage key of a draft that was set aside: its project, or another tab with it,
 * went on without it.
 */
const OLD_VERSION = ':revision:'

export interface ProjectDraft {
  /** The edits were made to this version. */
  revision: number | null
  /** Names the design that the edits were made to: photos and pictures raise its version without changing it. */
  base?: unknown
  /** Names designs whose saves got no answer: the service may have those edits, but not the later ones. */
  sent?: unknown
  project: unknown
}

/**
 * Names the design that edits were made to, in a few letters: the version may rise without it. What the
 * estimate brings counts for nothing, since a draft leaves that to the service.
 */
export function markOf(design: Readonly<ProjectDesign> | null): string | null {
  const measured = state.stored.roomSpec && { contour: [], height: 0, openings: [] }
  return design && hashText(signatureOf({ ...design, ...measured }))
}

/** What this page wrote last: its own draft may be overwritten, any other one is set aside. */
const nothingWritten = { text: '', of: [] as unknown[], question: null as Question | null }
let own = nothingWritten

const keyOf = (projectId: string) => state.page.bridge?.draftKey(projectId)

/**
 * Runs every second, and whenever the page may end. False: nothing but the page has the edits, since there
 * is no room for a draft, or no project yet that it could belong to.
 */
export function keepDraft(): boolean {
  const { id, revision } = state.stored
  if (!id) return !isWorkUnsaved()
  const key = keyOf(id)
  // Whoever comes back to a project finds the draft of an earlier visit there.
  if (own.question && !isSameVisit(own.question)) own = nothingWritten
  if (!isWorkUnsaved()) {
    dropDraft(id) // The edits were taken back, or are stored.
    return true
  }
  if (!key) return false
  const of = [revision, state.design, sentDesigns()]
  // Another tab with the same project may have taken the draft away, or written its own.
  if (of.every((part, index) => part === own.of[index]) && read(key) === own.text) return true
  const base = markOf(state.savedDesign)
  const sent = sentDesigns()
    .filter((question) => question.id === id)
    .map(({ design }) => markOf(design))
  const text = JSON.stringify({ revision, base, sent, project: projectPayload() })
  if (read(key) !== own.text) setAside(id)
  try {
    writeSafely(key, text, id)
    if (text !== own.text) dropDraft(id) // The last draft may also lie where another tab has set it aside.
    own = { text, of, question: asked() }
    return true
  } catch {
    return false
  }
}

/** Moves the draft to a key of its own, where the next draft, or save, leaves it alone. */
export function setAside(projectId: string) {
  const key = keyOf(projectId)
  const draft = readDraft(projectId)
  if (!key || !draft) return
  const text = read(key) ?? ''
  const first = `${key}${OLD_VERSION}${draft.revision}`
  let place = first
  for (let other = 2; ![null, text].includes(read(place)); other += 1) place = `${first}:${other}`
  try {
    writeSafely(place, text, projectId)
    localStorage.removeItem(key)
  } catch {
    // No room for both: what is being edited now counts more.
  }
}

/** Older copies give way: what is being edited counts more. */
function writeSafely(key: string, text: string, projectId: string) {
  const family = keyOf(projectId)?.slice(0, -projectId.length) ?? key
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

const revisionIn = (key: string) => Number.parseInt(key.split(OLD_VERSION)[1] ?? '', 10)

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
    const { revision, base, sent, project } = draft
    return {
      revision: Number.isInteger(revision) ? (revision as number) : null,
      base,
      sent,
      project,
    }
  } catch {
    return null
  }
}

/** Undefined: there is none. Null: there is one that nobody can read. */
export function readDraft(projectId: string): ProjectDraft | null | undefined {
  const text = read(keyOf(projectId))
  return text === null ? undefined : parse(text)
}

/** Makes the draft of an earlier visit this page's own: its edits are on the page now, or the service has them. */
export function takeDraftOver(projectId: string) {
  own = { text: read(keyOf(projectId)) ?? '', of: [], question: asked() }
}

/** Removes what this page wrote, since the service has it. Another tab's edits stay. */
export function dropDraft(projectId: string) {
  const { text } = own
  own = nothingWritten
  const key = keyOf(projectId)
  if (!key || !text) return
  for (const place of [key, ...oldCopies(key)]) if (read(place) === text) remove(place)
}

/** The newest edits that were set aside because the project went on without them. */
export function draftAside(projectId: string) {
  const key = keyOf(projectId)
  const place = key && oldCopies(key).findLast((copy) => read(copy) !== own.text)
  const draft = parse(read(place) ?? '')
  return place && draft && { project: draft.project, drop: () => remove(place) }
}

function remove(key: string) {
  try {
    localStorage.removeItem(key)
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
