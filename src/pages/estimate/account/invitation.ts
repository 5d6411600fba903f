// An invitation into the company: the sign-in form asks for a name, too, and makes the account first.

import { fateOf, isServiceStatus, requestService } from '../../../data/service-request.ts'
import { byId } from '../../../widgets/dom.ts'
import { refusalOf } from '../../../widgets/failures.ts'
import { addressParameter, setAddressParameter } from '../address.ts'
import { isAuthenticated } from '../session.ts'

const TEXT = {
  refused: 'Не удалось принять приглашение.',
}

const USED = 410

const typed = (id: string) => byId<HTMLInputElement>(id).value

/** `refusal`: what to say where the login is refused. */
type SignIn = (refusal?: string) => Promise<void>

let code: string | null = null
/** The invited person may have an account already, and this link is the only address that he knows. */
let isRefused = false

/** Whoever is signed in has accepted an invitation already. */
export const isInvited = () => code !== null && !isAuthenticated()

export function refreshInvitation() {
  const isShown = isInvited()
  byId('company-invite-form').classList.toggle('is-hidden', !isShown)
  byId('module-login-button').classList.toggle('is-hidden', isShown && !isRefused)
}

export function wireInvitation(signIn: SignIn) {
  code = addressParameter('invite')
  refreshInvitation()
  byId('company-invite-accept').addEventListener('click', () => void acceptInvitation(signIn))
  // A step back may lead to an address that still names an accepted invitation.
  window.addEventListener('popstate', () => setAddressParameter('invite', code))
}

export function dropInvitation() {
  code = null
  setAddressParameter('invite', null)
  refreshInvitation()
}

export function tellInvited(text: string) {
  byId('company-invite-status').textContent = text
}

export async function acceptInvitation(signIn: SignIn) {
  const button = byId<HTMLButtonElement>('company-invite-accept')
  if (button.disabled) return // The Enter key gets here although the button is disabled.
  button.disabled = true
  const answer = await requestService('/api/company/invitations/accept', {
    method: 'POST',
    needsNoWords: true,
    body: {
      code,
      login: typed('company-login'),
      displayName: typed('company-invite-name'),
      password: typed('module-password'),
    },
  })
  button.disabled = false
  if (!isInvited()) return // Somebody has signed in meanwhile.
  const { ok } = answer
  const reason = refusalOf(answer, TEXT.refused)
  if (ok || isServiceStatus(answer, USED)) {
    dropInvitation()
    // The same person has most likely used it: they open the link again, or never got the first answer.
    return signIn(ok ? undefined : reason)
  }
  tellInvited(reason)
  // The page doesn't sign in by itself: the login may be a colleague's, and chosen anew by chance.
  isRefused ||= fateOf(answer) === 'refused'
  refreshInvitation()
}
