// Which actions the open estimate offers: print on the web, PDF and deletion on the phone.

import { byId } from '../../widgets/dom.ts'
import { progressed } from './edits.ts'
import { isOnPhone, isOnWeb } from './session.ts'
import { state } from './state.ts'

/**
 * Reads the state afresh and sets each element both ways, so a repeated call also takes back what
 * an earlier estimate offered.
 */
export function updatePrintLink() {
  const { id, moduleKey, dataSource } = state
  const canPrint = id !== null && isOnWeb()
  const canShare = id !== null && isOnPhone()
  const link = byId<HTMLAnchorElement>('print-link')
  // A hidden link still keeps its address, so without an estimate the address goes too.
  if (canPrint)
    link.href = `./estimate-print.html?${new URLSearchParams({ module: moduleKey, estimate: id })}`
  else link.removeAttribute('href')
  const canDelete = canShare && dataSource.deleteEstimate !== undefined
  link.classList.toggle('is-hidden', !canPrint)
  byId('local-pdf-button').classList.toggle('is-hidden', !canShare)
  byId('local-delete-button').classList.toggle('is-hidden', !canDelete)
  // A shell menu, where the window has one, refreshes itself and the page's own menu stays
  // untouched.
  const shell = window.KORVANT_ESTIMATE_MENU
  if (shell) shell.refresh()
  else showActionsMenu(canDelete)
  progressed()
}

function showActionsMenu(hasActions: boolean) {
  const menu = byId<HTMLDetailsElement>('estimate-actions-menu')
  menu.classList.toggle('is-hidden', !hasActions)
  // Otherwise a menu hidden while open would come back open.
  if (!hasActions) menu.open = false
}
