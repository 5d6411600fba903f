// How a new employee gets an account: the owner sends a link, and whoever opens it first chooses a
// login and a password. Whose access was closed gets it back in the same way, by a newer link.

import { type Call, DAY_S, refuse, type Service, secondsFrom, textIn } from '../http.ts'
import { hashOf, hashPassword, newToken, passwordMatches } from '../secrets.ts'
import type { Account, Invitation } from '../state.ts'
import { ownModule } from './company.ts'
import { normalLogin } from './web-sessions.ts'

const INVITATION_DAYS = 7
const MIN_PASSWORD_LENGTH = 8

const TEXT = {
  noInvitation: 'Приглашение не найдено. Проверьте ссылку.',
  usedInvitation: 'Приглашение уже использовано или истекло. Попросите у владельца новое.',
  badLogin: 'Придумайте логин от 2 до 60 символов без пробелов.',
  badPassword: `Пароль должен быть не короче ${MIN_PASSWORD_LENGTH} символов.`,
  badDisplayName: 'Укажите своё имя, не длиннее 80 символов.',
  loginClosed:
    'Такой логин уже есть, доступ к нему закрыт. Чтобы вернуть его вместе со сметами, введите прежний пароль и примите приглашение ещё раз. Если пароль забыт, выберите другой логин.',
  closedSince:
    'Доступ к этому логину закрыли уже после этого приглашения. Чтобы вернуть его, попросите у владельца новое.',
  loginTaken: 'Такой логин уже занят. Выберите другой.',
}

export function addInvitations(service: Service) {
  const { app, state, change, now } = service

  app.post('/api/company/invitations', (call) =>
    change(() => {
      const module = ownModule(call, state)
      if (module instanceof Response) return module
      const code = newToken()
      state.invitations.push({
        codeHash: hashOf(code),
        moduleKey: module.key,
        expiresAt: expiryOf(now()),
        usedAt: null,
      })
      const query = new URLSearchParams({ module: module.key, invite: code })
      return call.json({ path: `/estimate.html?${query}` }, 201)
    }),
  )

  app.post('/api/company/invitations/accept', async (call) => {
    const opened = openInvitation(call, service)
    if (opened instanceof Response) return opened
    const password = textIn(call.get('body'), 'password')
    const former = accountOf(call, service, opened)
    // Whoever returns gets the former account back: what the phone has not sent yet belongs to it.
    if (former && !(await isOpenedBy(password, former)))
      return refuse(call, 409, isClosed(former) ? TEXT.loginClosed : TEXT.loginTaken)
    const passwordHash = former?.passwordHash ?? (await hashPassword(password))
    return change(() => {
      const invitation = openInvitation(call, service) // somebody else may have been faster
      if (invitation instanceof Response) return invitation
      const account = accountOf(call, service, invitation)
      if (account?.id !== former?.id) return refuse(call, 409, TEXT.loginTaken)
      if (account && isClosedSince(account, invitation)) return refuse(call, 409, TEXT.closedSince)
      const { login, displayName } = newEmployee(call)
      if (account) Object.assign(account, { displayName, disabledAt: null })
      else
        state.accounts.push({
          id: crypto.randomUUID(),
          moduleKey: invitation.moduleKey,
          login,
          displayName,
          role: 'estimator',
          passwordHash,
          disabledAt: null,
        })
      invitation.usedAt = now().toISOString()
      return call.json({})
    })
  })
}

/** The invitation that this request may use, or the refusal. */
function openInvitation(call: Call, { state, now }: Service): Invitation | Response {
  const codeHash = hashOf(textIn(call.get('body'), 'code'))
  const invitation = state.invitations.find((entry) => entry.codeHash === codeHash)
  if (!invitation) return refuse(call, 404, TEXT.noInvitation)
  if (invitation.usedAt !== null || invitation.expiresAt <= now().toISOString())
    return refuse(call, 410, TEXT.usedInvitation)
  const { login, displayName } = newEmployee(call)
  if (!/^\S{2,60}$/.test(login)) return refuse(call, 400, TEXT.badLogin)
  if (displayName === '' || displayName.length > 80) return refuse(call, 400, TEXT.badDisplayName)
  if (textIn(call.get('body'), 'password').length < MIN_PASSWORD_LENGTH)
    return refuse(call, 400, TEXT.badPassword)
  return invitation
}

function accountOf(call: Call, { state }: Service, { moduleKey }: Invitation): Account | undefined {
  const login = normalLogin(newEmployee(call).login)
  return state.accounts.find(
    (account) => account.moduleKey === moduleKey && normalLogin(account.login) === login,
  )
}

/** Only an estimator's closed access can be given back. */
const isClosed = ({ role, disabledAt }: Account) => role === 'estimator' && disabledAt !== null

/** Whoever has kept an old link would undo what the owner has decided since. */
const isClosedSince = ({ disabledAt }: Account, { expiresAt }: Invitation) =>
  disabledAt !== null && expiryOf(new Date(disabledAt)) > expiresAt

const expiryOf = (invitedAt: Date) => secondsFrom(invitedAt, INVITATION_DAYS * DAY_S)

/** The password proves whose closed account it is. */
const isOpenedBy = async (password: string, account: Account): Promise<boolean> => {
  const { moduleKey, login, passwordHash } = account
  const owner = `${moduleKey} ${normalLogin(login)}`
  return isClosed(account) && (await passwordMatches(password, passwordHash, owner))
}

function newEmployee(call: Call) {
  const body = call.get('body')
  return {
    login: textIn(body, 'login').normalize().trim(),
    displayName: textIn(body, 'displayName').trim(),
  }
}
