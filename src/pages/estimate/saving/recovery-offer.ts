// The banner that offers input which was left on this device, until somebody answers it.

import { $, byId, el } from '../../../widgets/dom.ts'
import { progressed } from '../edits.ts'
import type { KeptCopy } from './copies.ts'
import { dropCopy } from './draft-files.ts'

const TEXT = {
  offer: (when: string) =>
    `На этом устройстве остался несохранённый черновик от ${when} — восстановить его?`,
  overNewer: (when: string, revision: number) =>
    `На этом устройстве остался несохранённый ввод от ${when}, а сама смета с тех пор изменилась (сейчас версия ${revision}). Восстановить этот ввод поверх текущей версии? Если не уверены — сравните и нажмите «Отклонить».`,
}

interface RecoveryOffer {
  takeUp(): void
  /** Asked when the offer is accepted: the present revision, where newer input would be replaced. */
  overtakenBy?: () => number | null
  /** The opened estimate has changed since the input was made; its revision now. */
  newerRevision?: number | null | undefined
  /** Said where the copy's own estimate is not in the editor. */
  text?: (when: string) => string
  /** The service has called its estimate deleted. */
  isDeletion?: boolean
  /** Runs once this copy is declined. */
  next?: () => void
}

type OfferedCopy = KeptCopy & { offer: RecoveryOffer }

let unanswered: OfferedCopy | null = null

export function showRecoveryBanner(kept: KeptCopy, offer: RecoveryOffer) {
  removeRecoveryBanner()
  unanswered = { ...kept, offer }
  const decline = async () => {
    await dropCopy(kept)
    progressed() // The sync indicator no longer counts this input.
    offer.next?.()
  }
  const button = (className: string, textContent: string, act: () => unknown) => {
    const onclick = () => {
      removeRecoveryBanner()
      act()
    }
    return el('button', { type: 'button', className, textContent, onclick })
  }
  const takeUp = () => {
    const newerRevision = offer.newerRevision ? null : offer.overtakenBy?.()
    if (newerRevision) showRecoveryBanner(kept, { ...offer, newerRevision })
    else offer.takeUp()
  }
  const buttons = [
    button('secondary-button', 'Восстановить', takeUp),
    button('text-button', 'Отклонить', decline),
  ]
  byId('estimate-workspace').prepend(
    el(
      'div',
      { className: 'estimate-recovery-banner', role: 'status' },
      el('p', {}, textOf(unanswered)),
      el('div', { className: 'estimate-recovery-actions' }, ...buttons),
    ),
  )
}

export function removeRecoveryBanner() {
  unanswered = null
  // The conflict panel wears the same class and stays.
  $('.estimate-recovery-banner:not(.estimate-conflict-panel)')?.remove()
}

/** Takes the offer away where there is nothing to answer any more. */
export function withdrawOffer(isSettled: (offered: OfferedCopy) => boolean) {
  if (unanswered && isSettled(unanswered)) removeRecoveryBanner()
}

/** The open estimate has changed elsewhere: an offer that still waits for its answer has to say so. */
export function warnOfNewerVersion(newerRevision: number) {
  if (unanswered) showRecoveryBanner(unanswered, { ...unanswered.offer, newerRevision })
}

function textOf({ copy, offer }: OfferedCopy) {
  const when = new Date(copy.savedAt).toLocaleString('ru-RU')
  if (offer.text) return offer.text(when)
  return offer.newerRevision ? TEXT.overNewer(when, offer.newerRevision) : TEXT.offer(when)
}
