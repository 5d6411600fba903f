// How a login begins: by hand, or with the profile that the phone kept since the last start.

import { updateCompany } from './company.ts'
import { signInCall } from './exchange.ts'
import { revoked, scopeKeyOf } from './profile-keeper.ts'
import { loginRequired, readTokens } from './renewal.ts'
import { REVOKED_NOTICE } from './sign-out.ts'
import { publicProfile, type SessionState } from './state.ts'
import type { SessionProfile } from './types.ts'
import { type EmployeeSession, SessionError, type StoredProfile } from './types.ts'

/**
 * Fills the shared session state from the vault or from the login form, and answers the public
 * profile without its tokens. restore checks that the stored record fits the current server and
 * its own scope key before the keeper holds it. login sends the form, builds a profile from the
 * answer and has the keeper begin it before the access token is set. Both derive the scope key
 * from server address, user id and module key, and both leave a sentence or an empty string in
 * recoveryNotice.
 */
const DEVICE_NAME = 'Корвант Android'

const TEXT = {
  otherServer:
    'Приложение подключено к другому серверу. Прежний аккаунт здесь не используется; его сметы и фото сохранены отдельно на телефоне. Войдите сотрудником текущего сервера.',
  reset:
    'Вход сброшен. Локальная работа доступна; сметы аккаунта вернутся после личного входа того же сотрудника.',
  notCleared:
    ' Не удалось очистить запись входа; повторите личный вход, когда защищённое хранилище доступно.',
  leaveFirst: 'Сначала выйдите из текущего аккаунта.',
  unreachable: 'Сервер недоступен. Проверьте подключение.',
  notProtected: 'Не удалось защитить вход на телефоне. Повторите вход.',
}

type LoginForm = Parameters<EmployeeSession['login']>[0]

export async function restore(state: SessionState): Promise<SessionProfile | null> {
  const { apiBase, vault, keeper, marks } = state
  state.recoveryNotice = ''
  state.access = null
  keeper.hold(null)
  try {
    const stored = await vault.get()
    if (!stored) return null
    // A record of another server is left in the vault, unlike one that fails the checks below and
    // is erased.
    if (stored.apiBase !== apiBase) {
      state.isReachable = false
      state.recoveryNotice = TEXT.otherServer
      return null
    }
    const scopeKey = await scopeKeyOf(apiBase, stored.user.id, stored.moduleKey)
    if (scopeKey !== stored.scopeKey) throw new Error('The profile belongs to another account')
    // A mark can outlast a vault that refused to store the revocation, so a marked profile is held
    // as revoked even when the stored copy does not say so.
    keeper.hold(marks.has(scopeKey) ? revoked(stored) : stored)
  } catch (error) {
    console.warn('[session]', error)
    state.recoveryNotice = TEXT.reset
    await vault.set(null).catch(() => {
      state.recoveryNotice += TEXT.notCleared
    })
    return null
  }
  if (keeper.current?.accessRevoked) state.recoveryNotice = REVOKED_NOTICE
  return publicProfile(state)
}

export async function login(state: SessionState, form: LoginForm): Promise<SessionProfile> {
  const { apiBase, keeper, marks } = state
  // A renewal on its way may still touch the keeper, so the check below waits for it to settle.
  // Its own failure does not matter here.
  await state.renewing?.catch(() => {})
  if (keeper.current) throw new SessionError(TEXT.leaveFirst)
  const answer = await askToSignIn(state, form)
  try {
    const { access, applyTo } = readTokens(answer)
    const profile = applyTo(await profileIn(answer, apiBase))
    await keeper.begin(profile)
    state.access = access
    // The mark goes after the keeper has begun the profile. If it stayed, the next restore would
    // treat this fresh login as revoked.
    marks.remove(profile.scopeKey)
  } catch (cause) {
    keeper.hold(null)
    state.access = null
    throw new SessionError(TEXT.notProtected, { cause })
  }
  state.recoveryNotice = ''
  await updateCompany(state).catch(() => {}) // if it fails, the login's own company record serves
  const profile = publicProfile(state)
  if (!profile) throw loginRequired()
  return profile
}

async function askToSignIn(state: SessionState, { moduleKey, login, password }: LoginForm) {
  const deviceId = state.newDeviceId()
  const body = { moduleKey, login, password, deviceId, deviceName: DEVICE_NAME }
  try {
    return await signInCall(state, '/api/mobile/login', { body })
  } catch (error) {
    if (error instanceof SessionError) throw error
    state.isReachable = false
    throw new SessionError(TEXT.unreachable, { cause: error })
  }
}

async function profileIn(answer: Record<string, unknown>, apiBase: string): Promise<StoredProfile> {
  const { user, company } = answer as Pick<SessionProfile, 'user' | 'company'>
  // The key is taken from the company in the answer, not from what the employee typed. The profile
  // has no tokens yet: applyTo adds them in login.
  const moduleKey = company.moduleKey
  if (!moduleKey) throw new Error('The login answer names no company')
  const scopeKey = await scopeKeyOf(apiBase, user.id, moduleKey)
  return { apiBase, moduleKey, user, company, scopeKey }
}
