// Saving stops: the service has another version than this page, and only a person can tell which is right. The way
// out is to open the estimate anew, where the page's own version is offered.

import type { StoredEstimate } from '../../../data/data-source/contract.ts'
import { keepsDocument, state } from '../state.ts'
import { noteConflict, noteUnsaved } from './progress.ts'
import { writeLocalDraft } from './recovery.ts'
import { claimDifferences, isFromBackup } from './revision.ts'
import { reportNotSaved } from './save-report.ts'

const TEXT = {
  conflict:
    'Смета изменена в другой вкладке/устройстве. Обновите страницу, чтобы открыть свежую версию (несохранённые правки в этой вкладке будут потеряны).',
}

let isShownOnlyHere = () => false

/**
 * The service was restored from a backup without what the open estimate shows: its papers and links would say other
 * sums.
 */
export const isServiceBehind = () => state.conflict && isShownOnlyHere()

/** Answers the sentence that it has shown. */
export function stopInConflict(estimate: StoredEstimate | undefined): string {
  noteConflict()
  if (estimate && isFromBackup(estimate)) {
    isShownOnlyHere = keepsDocument()
    claimDifferences(estimate)
    // Even what was stored long ago exists only on this page now: `hasUnsaved` keeps its safety copy.
    noteUnsaved()
    writeLocalDraft()
  }
  reportNotSaved(TEXT.conflict)
  return TEXT.conflict
}
