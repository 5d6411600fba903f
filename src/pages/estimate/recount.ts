// The one step after every edit that can change a number.

import {
  computeLocalSummary,
  updateCommonItemsPreview,
  updateRoomPreview,
  updateRoomTotals,
} from './rooms/rooms.ts'
import { openDraft, state } from './state.ts'
import { renderSummary } from './totals.ts'

export function recomputeAndRender() {
  const draft = openDraft()
  state.localSummary = computeLocalSummary(draft)
  renderSummary()
  for (const room of draft.rooms) {
    updateRoomPreview(room)
    updateRoomTotals(room)
  }
  updateCommonItemsPreview()
  window.KORVANT_ESTIMATE_MENU?.refresh()
}
