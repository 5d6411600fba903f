// Fixes the open estimate as a version for the client: complete, stored, and as its maker has seen it.

import { requestService } from '../../../data/service-request.ts'
import { byId } from '../../../widgets/dom.ts'
import { findFirstIncompleteTarget } from '../completeness.ts'
import { clearFieldError, showFieldError } from '../field-error.ts'
import { saveAndSettle } from '../saving/saving.ts'
import { openNewerVersion } from '../saving/server-changes.ts'
import { authHeaders, isAuthenticated, networkFeaturesAvailable } from '../session.ts'
import { keepsDocument, state } from '../state.ts'
import {
  loadEstimateReleases,
  ONLY_ON_WEB,
  releasesPath,
  setReleaseStatus,
  versionKey,
  versionName,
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

/** Answers how it ended, in one sentence. */
async function releaseOpenEstimate(): Promise<string> {
  if (!isAuthenticated()) return TEXT.signIn
  const isStillOpen = keepsDocument()
  const { editSeq } = state
  const isStored = await saveAndSettle()
  // Only the estimate that passed the check may go to the client.
  if (!isStillOpen()) return TEXT.otherOpened
  if (!isStored || state.id === null)
    return state.editSeq === editSeq ? TEXT.notSaved : TEXT.changed
  const newer = await openNewerVersion()
  if (newer) return newer
  return isStillOpen() ? release(state.id) : TEXT.otherOpened
}

async function release(id: string): Promise<string> {
  const { ok, data } = await versionKey.ask(versionName(id, state.revision), (idempotencyKey) =>
    requestService(releasesPath(id), { method: 'POST', headers: authHeaders(), idempotencyKey }),
  )
  if (id !== state.id) return ok ? TEXT.createdForOther : TEXT.otherOpened
  if (!ok) return leadToIncompleteField() ? TEXT.incomplete : data.error || TEXT.refused
  void loadEstimateReleases()
  return TEXT.created
}
