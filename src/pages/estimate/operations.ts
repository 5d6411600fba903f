// What lower files of the estimate page ask of higher ones. main.ts fills the record before anything
// runs, so a call finds its callee without an import circle.

import type { EstimateListRow, StoredEstimate } from '../../data/data-source/contract.ts'

export interface PageOperations {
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
  ordersCache(): readonly EstimateListRow[]
  upsertOrdersCacheEntry(estimate: StoredEstimate | EstimateListRow): void
  renderOrderCards(): void
}

export const operations = {} as PageOperations
