// Asks the service who is signed in: a cookie that no script can read holds the session.

import { createLatest } from '../../../data/latest.ts'
import { requestService } from '../../../data/service-request.ts'
import { finishSignOut, onSessionOfOtherTab } from '../../../data/service-session.ts'
import { isPersonKnown, WHO_IS_UNKNOWN } from '../session.ts'
import { type CompanyUser, state } from '../state.ts'
import { setAuthStatus } from '../status-lines.ts'
import { isInvited } from './invitation.ts'

const ASK_AGAIN_MS = 5000

export interface ModuleSession {
  loggedIn: boolean
  moduleKey: string
  user: CompanyUser
}

/** An answer counts only until a later check, sign-in or sign-out. */
const latestSession = createLatest()

/** After a sign-in or sign-out in another tab nothing goes out until `ask` has found out who is here. */
export function followOtherTabs(ask: () => unknown) {
  onSessionOfOtherTab(() => {
    if (isInvited()) return // An invitation is for somebody new, whoever works in the other tab.
    state.isSessionInDoubt = true
    ask()
  })
}

/** Call it after a sign-in or sign-out on this very page: earlier checks no longer count. */
export function settleSession() {
  latestSession()
  state.isSessionUnknown = false
  state.isSessionInDoubt = false
}

/** `apply` gets the newest answer only. True: the service has told who is signed in. */
export async function askWhoIsHere(
  apply: (session: Partial<ModuleSession>) => void,
): Promise<boolean> {
  const isNewest = latestSession()
  const answer = (await finishSignOut())
    ? await requestService<ModuleSession>('/api/module-session')
    : null
  const isAnswered = answer?.ok === true && typeof answer.data.loggedIn === 'boolean'
  if (!isNewest()) return isAnswered
  if (isAnswered) apply(answer.data)
  else if (!isPersonKnown()) {
    // Whoever is signed in must not pass for nobody because of one lost answer.
    setAuthStatus(WHO_IS_UNKNOWN)
    setTimeout(() => isPersonKnown() || void askWhoIsHere(apply), ASK_AGAIN_MS)
  }
  return isAnswered
}
