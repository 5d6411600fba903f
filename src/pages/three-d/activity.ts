// What is going on in the editor: one mode, and the longer actions that lock parts of the page. The only
// writer of `state.work`, and the only file that makes panels unreachable.

import { operations } from './operations.ts'
import { type Lock, type Mode, type PhotoTool, state } from './state.ts'

/** Locks that hold the whole page, not just the camera. */
const PAGE_LOCKS: readonly Lock[] = ['capture', 'publish', 'copy', 'open', 'update']
const LOCKED_PARTS = '.three-d-panel, .editor-dialog, .editor-actions'
/** A copy takes what is on the page at its end, so nothing at all may change until then. */
const HELD_BY_COPY = '.three-d-header, .three-d-scene-wrap'

export const isLocked = (...locks: Lock[]) => locks.some((lock) => state.work.locks.has(lock))

export const isPageLocked = () => isLocked(...PAGE_LOCKS)

/** Walking and matching a photo are no hindrance here: whoever minds them asks for the mode. */
export const cameraInputBlocked = () => state.work.locks.size > 0 || state.work.photoTool !== null

/** Somebody walks, or holds a piece of furniture: another view would put them, or the piece, somewhere else. */
export const isMoving = () => state.work.mode === 'walk' || isLocked('drag', 'gizmo')

/** Somebody types or acts: not even a project that was asked for may replace the room now. */
export const isAtWork = () => operations.isTypedInForm() || cameraInputBlocked()

/** Somebody also walks, or has chosen an entry: a project that nobody has asked for may not replace the room now. */
export function isInUse(): boolean {
  const { selectedItemId, editingOpeningId, editingLightLineId } = state.screen
  const isEditing = [selectedItemId, editingOpeningId, editingLightLineId].some((id) => id !== null)
  return isEditing || isAtWork() || state.work.mode !== 'orbit'
}

export function setMode(mode: Mode) {
  change({ mode, photoTool: mode === 'photo' ? state.work.photoTool : null })
}

/** Only the photo mode has a tool. Null puts it away. */
export function setPhotoTool(photoTool: PhotoTool | null) {
  change({ photoTool })
}

/** Call the answer when the action has ended, however it did. */
export function lock(name: Lock): () => void {
  change({ locks: new Set([...state.work.locks, name]) })
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    change({ locks: new Set([...state.work.locks].filter((other) => other !== name)) })
  }
}

let waiting: readonly (() => void)[] = []

/** Settles once no lock holds the page. */
export async function pageUnlocked(): Promise<void> {
  while (isPageLocked())
    await new Promise<void>((goOn) => {
      waiting = [...waiting, goOn]
    })
}

function change(next: Partial<typeof state.work>) {
  state.work = { ...state.work, ...next }
  for (const goOn of waiting) goOn()
  waiting = []
  showLocks(isPageLocked())
  state.scene?.followActivity()
}

function showLocks(locked: boolean) {
  for (const part of document.querySelectorAll<HTMLElement>(LOCKED_PARTS)) {
    if (locked && part.contains(document.activeElement))
      (document.activeElement as HTMLElement).blur()
    part.classList.toggle('is-locked', locked)
    part.inert = locked
  }
  document.getElementById('three-d-scene')?.classList.toggle('is-locked', locked)
  for (const part of document.querySelectorAll<HTMLElement>(HELD_BY_COPY))
    part.inert = isLocked('copy')
}
