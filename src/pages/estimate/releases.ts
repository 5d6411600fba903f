// Versions of the estimate that the service keeps under a link for the client. Only the web offers
// them; the phone says where they are.

import { requestService } from '../../data/service-request.ts'
import { $, el } from '../../widgets/dom.ts'
import { findFirstIncompleteTarget } from './completeness.ts'
import { byId } from './elements.ts'
import { clearFieldError, showFieldError } from './field-error.ts'
import { saveAndSettle } from './saving.ts'
import { authHeaders, isAuthenticated, networkFeaturesAvailable, signedInAs } from './session.ts'
import { state } from './state.ts'

const TEXT = {
  onlyOnWeb:
    'Публичная ссылка для клиента требует подключения к серверу — доступно только в веб-версии.',
  incomplete: 'Не всё заполнено — смотрите отметку ниже.',
  working: 'Сохраняем и фиксируем смету…',
  signIn: 'Сначала войдите в модуль.',
  notSaved: 'Не удалось сохранить смету. Исправьте ошибку и повторите.',
  changed: 'Смета изменилась. Сохраните правки и повторите.',
  otherOpened: 'Открыта другая смета — версия для клиента не создана.',
  refused: 'Не удалось зафиксировать смету.',
  createdForOther: 'Версия предыдущей сметы зафиксирована. Ссылка — в её списке версий.',
  created: 'Версия зафиксирована. Ссылку можно открыть и отправить клиенту.',
  notLoaded: 'Не удалось получить версии.',
  copied: 'Ссылка скопирована.',
  // Shows the link itself, so that it can be selected by hand when the clipboard refuses.
  copyByHand: (link: string) => `Ссылка: ${link}`,
  askToRevoke: 'Отозвать эту клиентскую ссылку?',
  revoked: 'Ссылка отозвана.',
  notRevoked: 'Не удалось отозвать ссылку.',
}

/**
 * A release with revokedAt set stays in the list but is shown without its link.
 */
interface EstimateRelease {
  id: string
  revision: number
  createdAt: string
  revokedAt?: string | null
  url: string
}

const setReleaseStatus = (text: string) => {
  byId('estimate-release-status').textContent = text
}

/**
 * The id is escaped, so a slash or question mark in it cannot change the path.
 */
const releasesPath = (estimateId: string) =>
  `/api/admin/estimates/${encodeURIComponent(estimateId)}/releases`

/**
 * Can be called again at any time: the note is added only if it is not there yet, and removed once
 * the network features are available.
 */
export function updateReleasesBlockVisibility() {
  const isAvailable = networkFeaturesAvailable('release')
  byId('create-estimate-release').hidden = !isAvailable
  byId('estimate-releases-list').hidden = !isAvailable
  const note = $('#estimate-releases-network-note')
  if (isAvailable) note?.remove()
  else if (!note)
    byId('estimate-releases-block').append(
      el('p', { id: 'estimate-releases-network-note', className: 'hint' }, TEXT.onlyOnWeb),
    )
}

// ---- Creating ----

export async function createEstimateRelease(): Promise<void> {
  if (!networkFeaturesAvailable('release')) {
    setReleaseStatus(TEXT.onlyOnWeb)
    return
  }
  clearFieldError()
  // Checked before the button is disabled and anything is saved, so an incomplete estimate costs
  // no request.
  if (leadToIncompleteField()) return
  const button = byId<HTMLButtonElement>('create-estimate-release')
  button.disabled = true
  setReleaseStatus(TEXT.working)
  try {
    // The outcome comes back as text and is shown here in one place; the finally block frees the
    // button even when a request throws.
    setReleaseStatus(await releaseOpenEstimate())
  } finally {
    button.disabled = false
  }
}

/**
 * True means that a field is missing and the user has already been led to it, so the caller has to
 * stop.
 */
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
  // Both counters are remembered before the first wait. Comparing them later tells whether another
  // document was opened or the same one was edited meanwhile.
  const { documentCount, editSeq } = state
  const isStored = await saveAndSettle()
  // Only the estimate that passed the check may go to the client.
  if (state.documentCount !== documentCount) return TEXT.otherOpened
  // With editSeq 7 before and after the save, the save itself failed; with 8, an edit came in
  // while it ran, and the user is asked to save and repeat.
  if (!isStored || state.id === null)
    return state.editSeq === editSeq ? TEXT.notSaved : TEXT.changed
  const { ok, data } = await requestService(releasesPath(state.id), {
    method: 'POST',
    headers: authHeaders(),
  })
  // By now the service may have created the version, so a switch to another estimate cannot undo
  // it. The message says whose list holds the link.
  if (state.documentCount !== documentCount) return ok ? TEXT.createdForOther : TEXT.otherOpened
  // A refusal may be about a missing field, so the local check runs again and its message goes
  // before the one from the service.
  if (!ok) return leadToIncompleteField() ? TEXT.incomplete : data.error || TEXT.refused
  // Not awaited: the success message does not depend on the list.
  void loadEstimateReleases()
  return TEXT.created
}

// ---- The list ----

let lastRequest = 0

export async function loadEstimateReleases(): Promise<void> {
  // Numbers the requests. If calls 4 and 5 overlap, the answer to 4 finds lastRequest at 5 and is
  // dropped, whichever arrives first.
  lastRequest += 1
  const request = lastRequest
  const list = byId('estimate-releases-list')
  // Emptied before the checks below, so an estimate without an id or a signed-out user does not
  // keep seeing the previous rows.
  list.replaceChildren()
  const { id } = state
  if (id === null || !isAuthenticated() || !networkFeaturesAvailable('release')) return
  // Remembered so that a list asked for by one person is not drawn after another has signed in.
  const asker = signedInAs()
  const { ok, data } = await requestService<{ releases: EstimateRelease[] }>(releasesPath(id), {
    headers: authHeaders(),
  })
  // Another estimate, a newer list or another person: none of them wants this answer.
  if (request !== lastRequest || id !== state.id || asker !== signedInAs()) return
  if (!ok) {
    setReleaseStatus(data.error || TEXT.notLoaded)
    return
  }
  // Reverses a copy, leaving the answer as it came: revisions 1, 2, 3 are shown as 3, 2, 1. A
  // missing list gives no rows.
  const newestFirst = [...(data.releases ?? [])].reverse()
  list.replaceChildren(...newestFirst.map((release) => releaseRow(id, release)))
}

function releaseRow(estimateId: string, release: EstimateRelease): HTMLElement {
  const { revision, createdAt, revokedAt, url } = release
  const created = new Date(createdAt).toLocaleString('ru-RU')
  const text = `Версия ${revision} · ${created}${revokedAt ? ' · ссылка отозвана' : ''}`
  const row = el('div', { className: 'estimate-action-row' }, el('span', {}, text))
  // A revoked version keeps only its text: nothing to open, copy or revoke.
  if (revokedAt) return row
  const link = el(
    'a',
    { className: 'text-button', href: url, target: '_blank', rel: 'noopener' },
    'Открыть',
  )
  const copy = el('button', { type: 'button', className: 'text-button' }, 'Скопировать ссылку')
  const revoke = el('button', { type: 'button', className: 'text-button is-danger' }, 'Отозвать')
  // The href property gives the full address even if the service sent a relative one, so the
  // copied text works outside this page.
  copy.addEventListener('click', () => void copyLink(link.href))
  revoke.addEventListener('click', () => void revokeRelease(estimateId, release.id, revoke))
  row.append(link, copy, revoke)
  return row
}

async function copyLink(link: string) {
  try {
    await navigator.clipboard.writeText(link)
    setReleaseStatus(TEXT.copied)
  } catch {
    setReleaseStatus(TEXT.copyByHand(link)) // The browser allows no copying here.
  }
}

/**
 * The estimate id comes from the row, not from the state, so the request concerns the estimate
 * whose list was clicked.
 */
async function revokeRelease(estimateId: string, releaseId: string, button: HTMLButtonElement) {
  if (!confirm(TEXT.askToRevoke)) return
  button.disabled = true
  const path = `${releasesPath(estimateId)}/${encodeURIComponent(releaseId)}`
  const { ok, data } = await requestService(path, { method: 'DELETE', headers: authHeaders() })
  setReleaseStatus(ok ? TEXT.revoked : data.error || TEXT.notRevoked)
  // On success the reload replaces the row together with its disabled button; only a failure needs
  // the button back for another try.
  if (ok) await loadEstimateReleases()
  else button.disabled = false
}
