// Asks the service who is signed in: a cookie that no script can read holds the session.

import { createLatest } from '../../data/latest.ts'
import { requestService } from '../../data/service-request.ts'
import { finishSignOut } from '../../data/service-session.ts'
import { WHO_IS_UNKNOWN } from './session.ts'
import { type CompanyUser, state } from './state.ts'
import { setAuthStatus } from './status-lines.ts'

const ASK_AGAIN_MS = 5000

export interface ModuleSession {
  loggedIn: boolean
  moduleKey: string
  user: CompanyUser
}

/** A later check, sign-in or sign-out knows better. */
export const latestSession = createLatest()

/** `apply` gets the newest answer. Answers whether the service has told. */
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
  else if (state.isSessionUnknown) {
    // Whoever is signed in must not pass for nobody because of one lost answer.
    setAuthStatus(WHO_IS_UNKNOWN)
    setTimeout(() => state.isSessionUnknown && void askWhoIsHere(apply), ASK_AGAIN_MS)
  }
  return isAnswered
}
