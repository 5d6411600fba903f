// Versions of the estimate that the service keeps under a link for the client. Only the web offers
// them; the phone says where they are.

import { createLatest } from '../../../data/latest.ts'
import { fateOf, requestService } from '../../../data/service-request.ts'
import { askAgainLater } from '../../../widgets/ask-again.ts'
import { copyText } from '../../../widgets/copy-text.ts'
import { $, byId, el } from '../../../widgets/dom.ts'
import { refusalOf } from '../../../widgets/failures.ts'
import { setText } from '../../../widgets/parts.ts'
import { authHeaders, isAuthenticated, networkFeaturesAvailable, signedInAs } from '../session.ts'
import { state } from '../state.ts'

export const ONLY_ON_WEB =
  'Публичная ссылка для клиента требует подключения к серверу — доступно только в веб-версии.'

const TEXT = {
  notLoaded: 'Не удалось получить версии.',
  copied: 'Ссылка скопирована.',
  copyByHand: (link: string) => `Ссылка: ${link}`,
  askToRevoke: 'Отозвать эту клиентскую ссылку?',
  revoked: 'Ссылка отозвана.',
  notRevoked: 'Не удалось отозвать ссылку.',
}

export const ofFormerOrder = (text: string) => `Предыдущая смета: ${text}`

export interface EstimateRelease {
  id: string
  revision: number
  createdAt: string
  revokedAt?: string | null
  url: string
}

/** What the line tells: how the last action ended, and why the list is missing. */
const told = { action: '', list: '' }

export function setReleaseStatus(text: string) {
  told.action = text
  showStatus()
}

function tellOfList(refusal: string) {
  told.list = refusal
  showStatus()
}

/** After an action, the service's reason for a missing list would read as if the action had been refused. */
function showStatus() {
  const { action, list } = told
  const text = action && list ? `${action} ${TEXT.notLoaded}` : action || list
  setText(byId('estimate-release-status'), text)
}

/** Another order takes the editor: nobody may take the former one's versions for its own. */
export function forgetReleases() {
  emptyList()
  Object.assign(told, { action: '', list: '' })
  showStatus()
}

export const releasesPath = (estimateId: string) =>
  `/api/admin/estimates/${encodeURIComponent(estimateId)}/releases`

export function updateReleasesBlockVisibility() {
  const isAvailable = networkFeaturesAvailable('release')
  byId('create-estimate-release').hidden = !isAvailable
  byId('estimate-releases-list').hidden = !isAvailable
  const note = $('#estimate-releases-network-note')
  if (isAvailable) note?.remove()
  else if (!note)
    byId('estimate-releases-block').append(
      el('p', { id: 'estimate-releases-network-note', className: 'hint' }, ONLY_ON_WEB),
    )
}

// ---- The list ----

const latestList = createLatest()

/** The versions whose links the list offers; null: there is no list. */
let offered: string[] | null = null

function emptyList() {
  byId('estimate-releases-list').replaceChildren()
  offered = null
}

export async function loadEstimateReleases(): Promise<void> {
  emptyList()
  await refreshEstimateReleases()
}

export const readReleases = (estimateId: string) =>
  requestService<{ releases: EstimateRelease[] }>(releasesPath(estimateId), {
    headers: authHeaders(),
  })

/** Others revoke versions too, and nobody may send a dead link. */
export async function refreshEstimateReleases(): Promise<void> {
  const isNewest = latestList()
  const { id } = state
  if (id === null || !isAuthenticated() || !networkFeaturesAvailable('release')) return
  const asker = signedInAs()
  const answer = await readReleases(id)
  // Another estimate, a newer list or another person: none of them wants this answer.
  if (!isNewest() || id !== state.id || asker !== signedInAs()) return
  const { ok, data } = answer
  if (!ok) {
    if (offered) return
    tellOfList(data.error || TEXT.notLoaded)
    if (fateOf(answer) !== 'refused') askAgainLater(askForMissingReleases)
    return
  }
  tellOfList('')
  const newestFirst = [...(data.releases ?? [])].reverse()
  const open = newestFirst.filter(({ revokedAt }) => !revokedAt).map(({ id }) => id)
  // Somebody else has revoked a link, and the line may speak of that one; the list tells which are left.
  if (offered?.some((id) => !open.includes(id))) setReleaseStatus('')
  offered = open
  const rows = el('div', {}, ...newestFirst.map((release) => releaseRow(id, release)))
  const list = byId('estimate-releases-list')
  // An unchanged list keeps its buttons: the press that brought the window back may be on one of them.
  if (rows.innerHTML !== list.innerHTML) list.replaceChildren(...rows.children)
}

/** The list may have come by another way since, or another estimate's has. */
async function askForMissingReleases() {
  if (!offered) await refreshEstimateReleases()
}

function releaseRow(estimateId: string, release: EstimateRelease): HTMLElement {
  const { revision, createdAt, revokedAt, url } = release
  const created = new Date(createdAt).toLocaleString('ru-RU')
  const text = `Версия ${revision} · ${created}${revokedAt ? ' · ссылка отозвана' : ''}`
  const row = el('div', { className: 'estimate-action-row' }, el('span', {}, text))
  if (revokedAt) return row
  const link = el(
    'a',
    { className: 'text-button', href: url, target: '_blank', rel: 'noopener' },
    'Открыть',
  )
  const copy = el('button', { type: 'button', className: 'text-button' }, 'Скопировать ссылку')
  const revoke = el('button', { type: 'button', className: 'text-button is-danger' }, 'Отозвать')
  copy.addEventListener('click', () => void copyLink(estimateId, link.href))
  revoke.addEventListener('click', () => void revokeRelease(estimateId, release.id, revoke))
  row.append(link, copy, revoke)
  return row
}

async function copyLink(estimateId: string, link: string) {
  const isCopied = await copyText(link)
  if (estimateId === state.id) setReleaseStatus(isCopied ? TEXT.copied : TEXT.copyByHand(link))
}

async function revokeRelease(estimateId: string, releaseId: string, button: HTMLButtonElement) {
  if (!confirm(TEXT.askToRevoke)) return
  button.disabled = true
  const path = `${releasesPath(estimateId)}/${encodeURIComponent(releaseId)}`
  const answer = await requestService(path, { method: 'DELETE', headers: authHeaders() })
  const isOpen = estimateId === state.id
  if (!answer.ok) {
    const reason = refusalOf(answer, TEXT.notRevoked)
    // Told of a former order, too: its link, which counts as closed, is still open.
    setReleaseStatus(isOpen ? reason : ofFormerOrder(reason))
    button.disabled = false
  } else if (isOpen) {
    setReleaseStatus(TEXT.revoked)
    await loadEstimateReleases()
  }
}
