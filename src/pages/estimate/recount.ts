// The one step after every edit that can change a number.

import { updateCommonItemsPreview, updateRoomPreview, updateRoomTotals } from './rooms/figures.ts'
import { computeLocalSummary } from './rooms/summary.ts'
import { openDraft, state } from './state.ts'
import { renderSummary, sayNewTotal } from './totals.ts'

/**
 * The draft is fetched once, so the summary and the room figures come from the same object.
 */
export function recomputeAndRender() {
  const draft = openDraft()
  state.localSummary = computeLocalSummary(draft)
  renderSummary()
  sayNewTotal()
  for (const room of draft.rooms) {
    updateRoomPreview(room)
    updateRoomTotals(room)
  }
  updateCommonItemsPreview()
  // Where nothing has put the menu on window, the refresh is skipped.
  window.KORVANT_ESTIMATE_MENU?.refresh()
}
