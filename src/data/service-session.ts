// Begins and ends the session on the service. No script can reach its cookie, so without a connection
// nobody can end it: the wish to leave then waits in this browser until the service has heard it. The cookie
// is that of all tabs, which tell each other when it becomes another one.

import { createTurns } from '../core/turns.ts'
import type { SourceResult } from './data-source/contract.ts'
import { fateOf, requestService } from './service-request.ts'

const KEY = 'company-sign-out-waits'

/** The late answer to a sign-out would take the cookie of the next sign-in away. */
const inTurn = createTurns()

/** Without a login the module's own password counts. */
interface Credentials {
  moduleKey: string
  login?: string
  password: string
}

interface Session {
  loggedIn: boolean
  moduleKey: string
  user: unknown
}

export const beginSession = <Begun extends Session>(body: Credentials) =>
  inTurn(async (): Promise<SourceResult<Begun>> => {
    // The session of whoever has left would pass for the new one.
    const isFree = await deliverSignOut()
    const options = { method: 'POST', body, needsNoWords: true }
    const answer = await requestService<Begun>('/api/module-login', options)
    if (!answer.ok) return answer
    // A success that names nobody may be an employee's, or a gateway's own: only the session tells.
    const isNamed = Boolean(answer.data.user)
    const session = isNamed ? answer : await requestService<Begun>('/api/module-session')
    const { loggedIn, moduleKey } = session.data
    const isBegun = isNamed || (isFree && loggedIn === true && moduleKey === body.moduleKey)
    if (isBegun) rememberSignOut(false)
    tellOtherTabs()
    return isBegun ? session : { ok: false, status: 0, data: {} }
  })

/** False: the service has not heard it yet. */
export const endSession = () =>
  inTurn(async () => {
    const isHeard = await signOut()
    tellOtherTabs()
    return isHeard
  })

/** Call it before anybody asks who is signed in. False: somebody has left, and the service does not know it. */
export const finishSignOut = () => inTurn(deliverSignOut)

const deliverSignOut = async () => !isSignOutWaiting() || signOut()

async function signOut(): Promise<boolean> {
  rememberSignOut(true)
  const answer = await requestService('/api/module-logout', {
    method: 'POST',
    needsNoWords: true,
  })
  const isHeard = ['done', 'refused'].includes(fateOf(answer))
  if (isHeard) rememberSignOut(false)
  return isHeard
}

function isSignOutWaiting(): boolean {
  try {
    return localStorage.getItem(KEY) !== null
  } catch {
    return false // Closed storage: nothing was remembered either.
  }
}

function rememberSignOut(waits: boolean) {
  try {
    if (waits) localStorage.setItem(KEY, 'yes')
    else localStorage.removeItem(KEY)
  } catch {
    // Closed or full storage: the cookie ends by itself in time.
  }
}

// ---- Between the tabs of a browser ----

let tabs: BroadcastChannel | undefined
const openTabs = () => (tabs ??= new BroadcastChannel('company-session'))

/** Calls the listener when somebody has signed in or out in another tab. */
export const onSessionOfOtherTab = (listener: () => void) =>
  openTabs().addEventListener('message', listener)

const tellOtherTabs = () => openTabs().postMessage('session')
