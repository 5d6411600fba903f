// Who works on the page right now, and what the service offers to them.

import { aiAvailability } from '../../core/company-status.ts'
import { operationAvailable, phoneAiState } from '../../data/data-source/decisions.ts'
import { $ } from '../../widgets/dom.ts'
import { state } from './state.ts'

/** A browser on the company's service. */
export const isOnWeb = () => state.dataSource.kind === 'web'

/** The phone app with its own store. A test mode without a store is neither. */
export const isOnPhone = () => state.dataSource.kind === 'local'

/** The owner's password as typed; it stands in its field and nowhere else. */
export const authToken = () => $<HTMLInputElement>('#field-token')?.value.trim() ?? ''

export const isAuthenticated = () => authToken() !== '' || state.employeeSessionActive

/** The cookie may be that of the next person: what was typed here must not go out in their name. */
export const isPersonKnown = () => !state.isSessionUnknown && !state.isSessionInDoubt

/** Said wherever a sign-in would be asked for, until the service has told who is here. */
export const WHO_IS_UNKNOWN =
  'Нет связи с сервером: вход ещё не проверен. Введённое пока хранится в этом браузере.'

/** For the account screen; the shared password of a company names nobody. */
export const accountUser = () =>
  state.companyUser ?? (state.employeeSessionActive ? { role: 'legacy' } : null)

/** Tells one person at this page from the next: an answer asked for by another is dropped. */
export const signedInAs = () =>
  JSON.stringify([state.employeeSessionActive, state.companyUser?.id, authToken()])

export function authHeaders(): Record<string, string> {
  const token = authToken()
  return { 'Content-Type': 'application/json', ...(token && { 'x-admin-token': token }) }
}

type NetworkOperation = 'ai' | 'photos' | 'release' | 'threeD' | 'voice'

export const networkFeaturesAvailable = (operation: NetworkOperation): boolean =>
  operationAvailable(
    state.dataSource.kind,
    state.dataSource.networkSession?.status ?? null,
    operation,
  )

/** On the phone every employee is offered 3D: the opening itself says what still keeps a room from it. */
export const isThreeDOffered = () =>
  networkFeaturesAvailable('threeD') || Boolean(state.dataSource.networkSession?.profile)

/** Whether a picture of a room can be ordered right now, and the sentence that says why not. */
export function readAiState() {
  if (isOnPhone()) return phoneAiState(state.dataSource.networkSession, navigator.onLine)
  const authorized = state.companyStatusSnapshot?.aiAuthorized
  return aiAvailability({
    // Whether a typed password is right is known only by what it opens.
    authenticated: state.employeeSessionActive || (isAuthenticated() && authorized === true),
    authorized,
    reachable: state.companyStatusReachable && navigator.onLine,
  })
}
