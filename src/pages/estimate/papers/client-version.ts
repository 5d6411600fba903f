// Fixes the open estimate as a version for the client: complete, stored, and as its maker has seen it.

import { checkPictureOf } from '../../../core/former-picture.ts'
import { createRepeatKey } from '../../../data/repeat-key.ts'
import { requestService } from '../../../data/service-request.ts'
import { byId } from '../../../widgets/dom.ts'
import { refusalOf } from '../../../widgets/failures.ts'
import { findFirstIncompleteTarget, quoted } from '../completeness.ts'
import { isRoomIncluded } from '../facts.ts'
import { clearFieldError, showFieldError } from '../field-error.ts'
import { visualizationOf } from '../rooms/visualisation/form.ts'
import { saveAndSettle, whyNotSaved } from '../saving/saving.ts'
import { openNewerVersion } from '../saving/server-changes.ts'
import { authHeaders, isAuthenticated, networkFeaturesAvailable } from '../session.ts'
import { keepsDocument, openDraft, state } from '../state.ts'
import {
  type EstimateRelease,
  loadEstimateReleases,
  ONLY_ON_WEB,
  ofFormerOrder,
  readReleases,
  releasesPath,
  setReleaseStatus,
} from './releases.ts'

const TEXT = {
  incomplete: 'Не всё заполнено — смотрите отметку ниже.',
  working: 'Сохраняем и фиксируем смету…',
  signIn: 'Сначала войдите в модуль.',
  notSaved: 'Не удалось сохранить смету. Исправьте ошибку и повторите.',
  changed: 'Смета изменилась. Сохраните правки и повторите.',
  otherOpened: 'Открыта другая смета — версия для клиента не создана.',
  refused: 'Не удалось зафиксировать смету.',
  createdForOther: 'Версия предыдущей сметы зафиксирована. Ссылка — в её списке версий.',
  created: 'Версия зафиксирована. Ссылку можно открыть и отправить клиенту.',
}

/**
 * Checks the fields before anything is saved or sent, then keeps the button disabled until the
 * attempt ends, so that a second press can't start a parallel one. Refusals and success alike come
 * back as one sentence for the status.
 */
export async function createEstimateRelease(): Promise<void> {
  if (!networkFeaturesAvailable('release')) {
    setReleaseStatus(ONLY_ON_WEB)
    return
  }
  clearFieldError()
  if (leadToIncompleteField()) return
  const button = byId<HTMLButtonElement>('create-estimate-release')
  button.disabled = true
  setReleaseStatus(TEXT.working)
  try {
    setReleaseStatus(await releaseOpenEstimate())
  } finally {
    button.disabled = false
  }
}

function leadToIncompleteField(): boolean {
  const target = findFirstIncompleteTarget()
  if (!target) return false
  setReleaseStatus(TEXT.incomplete)
  showFieldError(target.input, target.scrollTarget, target.message)
  return true
}

/** Answers in one sentence how the release has ended. */
async function releaseOpenEstimate(): Promise<string> {
  if (!isAuthenticated()) return TEXT.signIn
  // Taken before the first wait and asked again after the later ones: saving leaves time to switch
  // to another order, which has not passed the field check.
  const isStillOpen = keepsDocument()
  const isStored = await saveAndSettle()
  // Only the estimate that passed the check may go to the client.
  if (!isStillOpen()) return TEXT.otherOpened
  if (!isStored || state.id === null) return whyNotSaved().reason ? TEXT.notSaved : TEXT.changed
  const newer = await openNewerVersion()
  if (newer) return newer
  return isStillOpen() ? release(state.id) : TEXT.otherOpened
}

/**
 * The id is held from before the request, since state.id may have changed when the answer comes.
 * The result is then worded for the former order, and the release list is not loaded again.
 */
async function release(id: string): Promise<string> {
  const answer = await fixOnce(id)
  const refusal = refusalOf(answer, TEXT.refused)
  if (id !== state.id) return answer.ok ? TEXT.createdForOther : ofFormerOrder(refusal)
  // After a refusal the fields are checked once more: a marked field says more than the general
  // sentence.
  if (!answer.ok) return leadToIncompleteField() ? TEXT.incomplete : refusal
  void loadEstimateReleases()
  const rooms = roomsWithFormerPicture()
  return rooms ? `${TEXT.created} ${checkPictureOf(rooms)}` : TEXT.created
}

/**
 * Gives an empty string when no included room has a picture to check, and the plain success
 * sentence is used then.
 */
const roomsWithFormerPicture = () =>
  openDraft()
    .rooms.filter((room) => isRoomIncluded(room) && visualizationOf(room.id).needsReview)
    .map(quoted)
    .join(', ')

const versionKey = createRepeatKey()

/** After a lost answer the next press gets the version of the last one, or the client would have two links. */
async function fixOnce(id: string) {
  // The revision is part of the name: a retry at revision 4 repeats the same request, while a save
  // that leads to revision 5 asks for a version of its own.
  const name = `${id} ${state.revision}`
  const ask = () =>
    versionKey.ask(name, (idempotencyKey) =>
      requestService<{ release: EstimateRelease }>(releasesPath(id), {
        method: 'POST',
        headers: authHeaders(),
        idempotencyKey,
      }),
    )
  if (!versionKey.isOpen(name)) return ask()
  // The repeated answer is as old as the version: somebody may have revoked its link since.
  const list = await readReleases(id)
  // Without the list nobody can tell whether the earlier link still works, so nothing is posted
  // and this failure becomes the answer.
  if (!list.ok) return list
  const answer = await ask()
  // The list was read before asking, so a version made just now is not in it: known is undefined
  // and the answer stands. Only a listed version with revokedAt leads to a second request.
  const known = list.data.releases?.find((release) => release.id === answer.data.release?.id)
  return answer.ok && known?.revokedAt ? ask() : answer
}
