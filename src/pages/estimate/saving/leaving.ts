// The page goes out of sight, comes back, or is closed: what was typed goes to the store as early as it can.

import { markTabAlive } from './copies.ts'
import { hasUnsavedInput, keepUnsavedInput } from './recovery.ts'
import { retryFailedSave, saveWaitingInput } from './saving.ts'

export function guardUnsavedInput() {
  markTabAlive()
  let isClosing = false
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) retryFailedSave()
    else {
      keepAllInput()
      // A request that a closing page begins may create an estimate that nobody hears of.
      if (!isClosing) saveWaitingInput()
    }
  })
  document.addEventListener('estimate-orders-enter', saveWaitingInput)
  window.addEventListener('online', retryFailedSave)
  window.addEventListener('pageshow', () => {
    isClosing = false
  })
  window.addEventListener('pagehide', () => {
    isClosing = true
    keepAllInput()
  })
  window.addEventListener('beforeunload', (event) => {
    keepAllInput()
    if (hasUnsavedInput()) event.preventDefault()
  })
}

function keepAllInput() {
  // Some fields take their text only when they are left, and a closed page leaves none.
  document.activeElement?.dispatchEvent(new Event('take-typed'))
  keepUnsavedInput()
}
