// Undo and redo over whole snapshots; it never looks inside them.

import type { UndoHistory } from './types.ts'

export function createHistory<Snapshot>(initialPresent: Snapshot): UndoHistory<Snapshot> {
  return { past: [], present: initialPresent, future: [] }
}

export function pushHistory<Snapshot>(
  history: UndoHistory<Snapshot>,
  nextPresent: Snapshot,
): UndoHistory<Snapshot> {
  // Emptying `future` drops the undone steps, which no longer follow from the new present. The
  // arrays are copied, so older history objects stay valid.
  return { past: [...history.past, history.present], present: nextPresent, future: [] }
}

export function undoHistory<Snapshot>(history: UndoHistory<Snapshot>): UndoHistory<Snapshot> {
  // Without this check an empty past would make `undefined` the present.
  if (!canUndo(history)) return history
  // The present goes to the front of `future`, where redo takes it first: A, B, then C becomes
  // past [A], present B, future [C].
  return {
    past: history.past.slice(0, -1),
    present: history.past.at(-1) as Snapshot,
    future: [history.present, ...history.future],
  }
}

export function redoHistory<Snapshot>(history: UndoHistory<Snapshot>): UndoHistory<Snapshot> {
  if (!canRedo(history)) return history
  return {
    past: [...history.past, history.present],
    present: history.future[0] as Snapshot,
    future: history.future.slice(1),
  }
}

export function canUndo(history: UndoHistory<unknown>): boolean {
  return history.past.length > 0
}

export function canRedo(history: UndoHistory<unknown>): boolean {
  return history.future.length > 0
}
