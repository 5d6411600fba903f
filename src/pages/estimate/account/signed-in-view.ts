// What the page shows and offers beside the estimates, depending on who is signed in on the web.

import { updateAccountSummary } from '../../../widgets/company-navigation/index.ts'
import { $, byId } from '../../../widgets/dom.ts'
import { refreshAiViews } from '../company.ts'
import { accountUser, isAuthenticated, isOnWeb } from '../session.ts'
import { state } from '../state.ts'
import { setAuthStatus } from '../status-lines.ts'
import { refreshInvitation } from './invitation.ts'

const AS_OWNER = 'Вы вошли как владелец.'

export function updateAuthUi() {
  if (!isOnWeb()) return
  const signedIn = isAuthenticated()
  const { employeeSessionActive, companyStatusSnapshot, companySyncView } = state
  state.companyPricesView?.refresh()
  state.companyTeam?.refresh()
  if (companySyncView) {
    companySyncView.button.hidden = !signedIn
    if (!signedIn && !companySyncView.screen.hidden) companySyncView.screen.close()
  }
  updateAccountSummary(
    byId('estimate-auth-block'),
    employeeSessionActive ? companyStatusSnapshot : null,
    accountUser(),
  )
  refreshInvitation()
  const toggle = (id: string, className: string, on: boolean) =>
    byId(id).classList.toggle(className, on)
  toggle('module-logout-button', 'is-hidden', !employeeSessionActive)
  toggle('estimate-employee-login', 'is-hidden', signedIn)
  const wasSignInFocused = document.activeElement === byId('orders-sign-in')
  toggle('orders-sign-in', 'is-hidden', signedIn)
  // The focus goes from the sign-in button, now hidden, to the title of the list that has taken its place.
  if (wasSignInFocused && signedIn) $('.estimate-app-heading > strong')?.focus()
  toggle('estimate-auth-block', 'is-compact', signedIn)
  const isLocked = state.companyAccessRevoked && !signedIn
  toggle('estimate-workspace', 'estimate-company-locked', isLocked)
  if (signedIn && !employeeSessionActive) setAuthStatus(AS_OWNER)
  refreshAiViews()
}
