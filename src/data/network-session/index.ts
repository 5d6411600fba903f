// The session of one employee on the phone: every request to the service is made in their name.
// Losing it closes the account on screen and deletes nothing.

import { cacheCompanyPrices, cacheCompanyProfile, updateCompany } from './company.ts'
import { refresh } from './renewal.ts'
import { ensureAccess, request, send } from './requests.ts'
import { login, restore } from './sign-in.ts'
import { logout } from './sign-out.ts'
import { publicProfile, publicStatus, signedOutState } from './state.ts'
import type { EmployeeSession, NetworkSessionOptions } from './types.ts'

export * from './types.ts'

/**
 * Each member below closes over the one state made here, so a renewal, a request and a sign-out
 * started through the same session work on the same token and profile. Two sessions share only
 * what their options share, such as the vault.
 */
export function createNetworkSession(options: NetworkSessionOptions): EmployeeSession {
  const state = signedOutState(options)
  const sendAsEmployee = ((path, sending) => send(state, path, sending)) as EmployeeSession['send']

  return {
    restore: () => restore(state),
    login: (form) => login(state, form),
    logout: () => logout(state),

    refresh: () => refresh(state),
    ensureAccess: () => ensureAccess(state),
    send: sendAsEmployee,
    // The flag comes after the spread, so options passed by the caller can't switch it off.
    fetchBinary: (path, options) => sendAsEmployee(path, { ...options, binary: true }),
    request: (path) => request(state, path),

    updateCompany: () => updateCompany(state),
    cacheCompanyPrices: (...prices) => cacheCompanyPrices(state, ...prices),
    cacheCompanyProfile: (profile) => cacheCompanyProfile(state, profile),

    // These are getters because the state changes after creation: a plain property would freeze
    // the value of the signed-out start.
    get profile() {
      return publicProfile(state)
    },
    get status() {
      return publicStatus(state)
    },
    get features() {
      return state.features
    },
    get recoveryNotice() {
      return state.recoveryNotice
    },
    // The caller has to keep the returned function, since it is what takes this listener out
    // again.
    subscribe(listener) {
      state.listeners.add(listener)
      return () => void state.listeners.delete(listener)
    },
  }
}
