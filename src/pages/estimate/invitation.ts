// An invitation into the company: the sign-in form asks for a name, too, and makes the account first.

import { isSaid, requestService } from '../../data/service-request.ts'
import { byId } from '../../widgets/dom.ts'
import { addressParameter, setAddressParameter } from './address.ts'
import { isAuthenticated } from './session.ts'

const TEXT = {
  noConnection: 'Не удалось связаться с сервером. Проверьте соединение.',
  refused: 'Не удалось принять приглашение.',
}

const USED = 410

const typed = (id: string) => byId<HTMLInputElement>(id).value

/** `refusal`: what to say where the login is refused. */
type SignIn = (refusal?: string) => Promise<void>

/** Whoever is signed in has accepted one already. */
export const isInvited = () => addressParameter('invite') !== null && !isAuthenticated()

export function refreshInvitation() {
  const isShown = isInvited()
  byId('company-invite-form').classList.toggle('is-hidden', !isShown)
  byId('module-login-button').classList.toggle('is-hidden', isShown)
}

export function wireInvitation(signIn: SignIn) {
  refreshInvitation()
  byId('company-invite-accept').addEventListener('click', () => void acceptInvitation(signIn))
}

export async function acceptInvitation(signIn: SignIn) {
  const button = byId<HTMLButtonElement>('company-invite-accept')
  button.disabled = true
  const answer = await requestService('/api/company/invitations/accept', {
    method: 'POST',
    body: {
      code: addressParameter('invite'),
      login: typed('company-login'),
      displayName: typed('company-invite-name'),
      password: typed('module-password'),
    },
  })
  const { ok, status, data } = answer
  const reason = status === 0 ? TEXT.noConnection : data.error || TEXT.refused
  if (ok || isSaid(answer, USED)) {
    setAddressParameter('invite', null)
    refreshInvitation()
    // Used by whoever is here now: they open the link again, or never got the answer.
    await signIn(ok ? undefined : reason)
  } else byId('company-invite-status').textContent = reason
  button.disabled = false
}
