// How far the open document is stored. These flags are written here alone: whoever saves, restores or opens
// something tells what has happened to it.

import { writableState as state } from '../state.ts'

// ---- What stands in the editor ----

/** Another document takes the editor, just as its store has it. */
export function noteOtherDocument() {
  state.hasUnsaved = false
  state.conflict = false
}

export function noteEdit() {
  state.editSeq += 1
}

/** Input that was left goes on here. Edits count on from its own, or a later one would pass for stored. */
export function noteEditsBefore(seq: number) {
  state.editSeq = Math.max(state.editSeq, seq)
}

export function noteUnsaved() {
  state.hasUnsaved = true
}

export function noteAllStored() {
  state.hasUnsaved = false
}

export function noteOthersWork() {
  state.versionsTaken += 1
}

/** The store has another version, and only a person can tell which is right. */
export function noteConflict() {
  state.conflict = true
}

// ---- Saves ----

export function noteSaveBegun() {
  state.saving = true
}

/** A save is running: whatever else is asked for meanwhile becomes one further save. */
export function noteSaveAskedAgain() {
  state.saveAgain = true
}

export function noteSaveEnded() {
  state.saving = false
  state.saveAgain = false
}

/** Null: no save goes out by itself. */
export function noteSaveWaiting(timer: ReturnType<typeof setTimeout> | null) {
  state.saveTimer = timer
}

/** A further save follows the one that has ended, before anything else can happen. */
export function noteSuccessor(isPending: boolean) {
  state.resavePending = isPending
}
