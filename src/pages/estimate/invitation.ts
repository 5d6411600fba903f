// An invitation into the company: the sign-in form asks for a name, too, and makes the account first.

import { requestService } from '../../data/service-request.ts'
import { byId } from '../../widgets/dom.ts'
import { addressParameter, setAddressParameter } from './address.ts'

const TEXT = {
  noConnection: 'Не удалось связаться с сервером. Проверьте соединение.',
  refused: 'Не удалось принять приглашение.',
}

const typed = (id: string) => byId<HTMLInputElement>(id).value

const showForm = (isShown: boolean) => {
  byId('company-invite-form').classList.toggle('is-hidden', !isShown)
  byId('module-login-button').classList.toggle('is-hidden', isShown)
}

export const isInvited = () => !byId('company-invite-form').classList.contains('is-hidden')

export function wireInvitation(signIn: () => Promise<void>) {
  showForm(true)
  byId('company-invite-accept').addEventListener('click', () => void acceptInvitation(signIn))
}

export async function acceptInvitation(signIn: () => Promise<void>) {
  const button = byId<HTMLButtonElement>('company-invite-accept')
  button.disabled = true
  const { ok, status, data } = await requestService('/api/company/invitations/accept', {
    method: 'POST',
    body: {
      code: addressParameter('invite'),
      login: typed('company-login'),
      displayName: typed('company-invite-name'),
      password: typed('module-password'),
    },
  })
  if (ok) {
    setAddressParameter('invite', null)
    showForm(false)
    await signIn()
  } else {
    const reason = status === 0 ? TEXT.noConnection : data.error || TEXT.refused
    byId('company-invite-status').textContent = reason
  }
  button.disabled = false
}
