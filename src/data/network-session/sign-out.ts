// How a login ends: the employee signs out, or the service revokes it. The account's estimates and
// photos stay on the phone either way.

import { signInCall } from './exchange.ts'
import type { SessionState } from './state.ts'

export const REVOKED_NOTICE =
  'Вход завершён сервером. Данные аккаунта сохранены на телефоне. Выйдите и войдите заново после восстановления доступа.'

export async function logout(state: SessionState): Promise<void> {
  await state.renewing?.catch(() => {})
  const left = await state.keeper.leave()
  state.access = null
  state.isReachable = false
  if (!left?.refreshToken) return
  const body = { refreshToken: left.refreshToken }
  // The phone has forgotten the login already; the service forgets it when it can be reached.
  await signInCall(state, '/api/mobile/logout', { body }).catch(() => {})
}

/** The profile stays, without its tokens, so that the employee still sees whose work this is. */
export async function revoke(state: SessionState): Promise<void> {
  const { keeper, marks, listeners } = state
  state.access = null
  state.recoveryNotice = REVOKED_NOTICE
  if (keeper.current) marks.add(keeper.current.scopeKey)
  const written = keeper.revoke()
  for (const listener of [...listeners]) callGuarded(listener)
  await written
}

/** One screen that fails to close must not keep the others open. */
function callGuarded(listener: () => void) {
  try {
    listener()
  } catch (error) {
    console.error('[session]', error)
  }
}
