// Who works here. In a frame the page around it knows; alone an employee enters with the module's
// password, or the owner types the shared one for this visit.

import { createLatest } from '../../data/latest.ts'
import { requestService } from '../../data/service-request.ts'
import { beginSession, endSession, finishSignOut } from '../../data/service-session.ts'
import { askAgainLater } from '../../widgets/ask-again.ts'
import { byId } from '../../widgets/dom.ts'
import { refusalOf, sentenceOf } from '../../widgets/failures.ts'
import { setText } from '../../widgets/parts.ts'
import { refreshAiState, showAiState } from './company.ts'
import { operations } from './operations.ts'
import { openRequestedProject } from './project/arrival.ts'
import { isAuthenticated, isTokenUnsendable } from './service.ts'
import { state } from './state.ts'

const TEXT = {
  noPassword: 'Введите пароль модуля.',
  refused: 'Не удалось войти.',
  signedIn: 'Вы вошли в этот модуль.',
  signedOut: 'Вы вышли из модуля.',
  expired: 'Время входа истекло. Введите пароль модуля ещё раз: всё, что на странице, останется.',
  wrongKeyboard:
    'Пароль администратора не может содержать русские буквы. Проверьте раскладку клавиатуры.',
}

const say = (text: string) => setText(byId('module-auth-status'), text)

export function wireSignIn() {
  byId('module-login-button').addEventListener('click', () => void signIn())
  byId('module-password').addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    void signIn()
  })
  byId('module-logout-button').addEventListener('click', () => void signOut())
  byId('project-token').addEventListener('change', followOwner)
}

/** Brings the sign-in, and what hangs on it, level with who is signed in. */
export function refreshAccess() {
  const isEmployee = state.page.bridge ? isAuthenticated() : state.access.isEmployee
  byId('module-logout-button').classList.toggle('is-hidden', !isEmployee)
  byId('module-employee-login').classList.toggle('is-hidden', isEmployee)
  showAiState()
  if (isAuthenticated()) void refreshAiState()
}

/** Runs once, while the page starts. */
export async function checkSession(): Promise<void> {
  const { bridge } = state.page
  if (!bridge) return checkOwnSession()
  try {
    await bridge.ready
    refreshAccess()
    await openRequestedProject()
  } catch (error) {
    operations.say('project-status', sentenceOf(error), 'refused')
  }
}

/** Tells whether somebody has signed in or out since a request about the session: then its answer is too old. */
const latestSession = createLatest()

async function checkOwnSession() {
  const isNewest = latestSession()
  // Somebody has signed out without a connection: their session must not come back by itself.
  if (!(await finishSignOut())) return
  const { ok, data } = await requestService<{ loggedIn: boolean; moduleKey: string }>(
    '/api/module-session',
  )
  if (!isNewest()) return
  if (!ok) return askAgainLater(checkOwnSession)
  state.access.isEmployee = data.loggedIn === true && data.moduleKey === state.page.moduleKey
  refreshAccess()
  if (state.access.isEmployee) say(TEXT.signedIn)
  await openRequestedProject()
}

async function signIn() {
  const field = byId<HTMLInputElement>('module-password')
  const password = field.value
  if (!password) return say(TEXT.noPassword)
  const button = byId<HTMLButtonElement>('module-login-button')
  if (button.disabled) return
  button.disabled = true
  const { ok, status, data } = await beginSession({ moduleKey: state.page.moduleKey, password })
  button.disabled = false
  if (!ok) return say(refusalOf({ status, data }, TEXT.refused))
  latestSession()
  state.access.isEmployee = true
  field.value = ''
  refreshAccess()
  say(TEXT.signedIn)
  await openRequestedProject()
}

/** The field to sign in shows again, beside whatever was refused for want of it. */
export function endAccess() {
  state.access.isEmployee = false
  refreshAccess()
  say(TEXT.expired)
}

async function signOut() {
  // Without a connection the service hears of it later.
  const ending = endSession()
  latestSession()
  state.access.isEmployee = false
  refreshAccess()
  say(TEXT.signedOut)
  await ending
}

/** What the service has told of the last password says nothing of the next one. */
function followOwner() {
  Object.assign(state.access, { company: null, isReachable: false })
  if (isTokenUnsendable()) say(TEXT.wrongKeyboard)
  else if (byId('module-auth-status').textContent === TEXT.wrongKeyboard) say('')
  refreshAccess()
  void openRequestedProject()
}
