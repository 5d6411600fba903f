// What lower files of the estimate page ask of higher ones. main.ts fills the record before anything
// runs, so a call finds its callee without an import circle.

import type { EstimateRoom } from '../../core/estimate-model/types.ts'
import type { EstimateListRow, StoredEstimate } from '../../data/data-source/contract.ts'

export interface EditorParts {
  roomIds: string[]
  commonItems: boolean
  /** Customer, notes, discount and advance. */
  order?: boolean
}

export interface PageOperations {
  /** Marks the document unsaved, keeps the safety copy and arms the autosave. */
  scheduleSave(): void
  /** After each step in the open contour editor, and after "Отмена": only the safety copy follows. */
  keepOpenDrawing(): void
  /** The safety copy follows what is not in the document: which of its numbers may be half typed. */
  keepLocalDraft(): void
  /** After an edit that can change a number: recounts everything and redraws what shows it. */
  recomputeAndRender(): void
  /** Builds the whole editor from the document, keeping what the employee is in the middle of. */
  renderAll(options?: { preserveView?: boolean; preserveForms?: boolean }): void
  /** The same for some parts of it; all others stay untouched. */
  renderParts(parts: EditorParts): void
  /** Builds the card of one room; the caller puts it into the list. */
  renderRoom(room: EstimateRoom): HTMLElement
  /** What stands around the editor follows the estimate that was just stored or opened. */
  followStoredEstimate(estimate: StoredEstimate): void
  /** A save has met somebody else's version. False: both have changed the same part of it. */
  takeOthersWork(estimate: StoredEstimate): boolean
  /** Somebody else has deleted the estimate: what was typed into it here may go on as a new one. */
  offerInputOfDeleted(id: string): void
  /** False: the employee stays in the open estimate. */
  leaveForNewEstimate(): Promise<boolean>
  /** Shows both versions of an order that cannot be opened. */
  settleConflict(id: string): void
  upsertCurrentEstimateOption(): void
  /** Asks for the company's present names and prices; a failure says nothing. */
  refreshCompany(): Promise<void>
  renderSyncStatus(): Promise<void>
  setSummaryWarning(warning?: string): void
  ordersCache(): readonly EstimateListRow[]
  upsertOrdersCacheEntry(estimate: StoredEstimate | EstimateListRow): void
  renderOrderCards(): void
}

export const operations = {} as PageOperations
