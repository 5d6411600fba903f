// The account area of the page: company, prices and synchronisation on the web, the phone's own panel
// in the app, and a plain settings screen where there is no company at all.

import { requestService, type ServiceRequest } from '../../../data/service-request.ts'
import { RequestFailure } from '../../../widgets/company-common.ts'
import { mountAccountEntry, mountAccountSync } from '../../../widgets/company-navigation/index.ts'
import { mountCompanyPrices } from '../../../widgets/company-prices/index.ts'
import { mountCompanyCabinet } from '../../../widgets/company-profile/index.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { loadModule } from '../company.ts'
import { flushBeforeSwitch } from '../documents.ts'
import { loadEstimatesList } from '../orders/list.ts'
import { authHeaders, isAuthenticated } from '../session.ts'
import { state } from '../state.ts'
import { renderSyncStatus } from '../status.ts'
import { isNoNewsOverList, saveStatusText } from '../status-lines.ts'

const TEXT = {
  noAction: 'Не удалось выполнить действие.',
  noPrices: 'Не удалось открыть цены.',
  savedByItself:
    'На сайте сметы сохраняются на сервере автоматически. Проверьте индикатор сохранения перед закрытием страницы.',
  syncNow: 'Синхронизировать сейчас',
  onThisDevice: 'Работа на этом устройстве',
  noCompanyNeeded: 'Замеры и настройки доступны без подключения к компании.',
}

export function mountCompanyScreens() {
  const parent = byId('estimate-auth-block')
  const profile = () => state.companyUser
  state.companyTeam = mountCompanyCabinet({
    parent,
    profile,
    request: companyRequest(TEXT.noAction),
    onSaved: loadModule,
  })
  state.companyPricesView = mountCompanyPrices({
    parent,
    profile,
    request: companyRequest(TEXT.noPrices),
    beforeOpen: flushBeforeSwitch,
    onSaved: loadModule,
  })
}

/** Call it once sign-in is wired: the sign-in block becomes the content of the account screen. */
export function mountWebAccount() {
  const panel = byId('estimate-auth-block')
  mountAccountEntry(panel, flushBeforeSwitch)
  const view = mountAccountSync(
    panel,
    async () => isAuthenticated() && (await flushBeforeSwitch()) && isAuthenticated(),
  )
  state.companySyncView = view
  view.button.hidden = !isAuthenticated()
  const status = el('p', { role: 'status' }, TEXT.savedByItself)
  const button = el('button', { type: 'button', className: 'ui-btn ui-btn--primary' }, TEXT.syncNow)
  button.addEventListener('click', () => void checkSyncNow(button, status))
  view.screen.append(status, button)
}

/** A plain settings screen, for a device where no account panel has mounted an account screen. */
export function mountLocalAccount() {
  if (window.KORVANT_COMPANY_NAV) return
  const panel = el(
    'section',
    { id: 'estimate-local-settings' },
    el('h2', {}, TEXT.onThisDevice),
    el('p', {}, TEXT.noCompanyNeeded),
  )
  mountAccountEntry(panel, flushBeforeSwitch)
}

/** The company screens show the message of a failure as it is. */
function companyRequest(fallback: string) {
  return async <Answer extends object>(
    path: string,
    { headers, ...options }: ServiceRequest = {},
  ): Promise<Answer> => {
    const answer = await requestService<Answer>(path, {
      ...options,
      headers: { ...authHeaders(), ...headers },
    })
    if (!answer.ok) throw new RequestFailure(answer, fallback)
    return answer.data as Answer
  }
}

async function checkSyncNow(button: HTMLButtonElement, status: HTMLElement) {
  if (!isAuthenticated()) {
    state.companySyncView?.screen.close()
    return
  }
  button.disabled = true
  try {
    if (!(await flushBeforeSwitch())) {
      status.textContent = saveStatusText()
      return
    }
    if (!isAuthenticated()) return
    const whyNoList = await loadEstimatesList()
    await renderSyncStatus()
    const syncText = document.getElementById('sync-status')?.textContent
    const saved = isNoNewsOverList() ? '' : saveStatusText()
    status.textContent = whyNoList ?? [saved, syncText].filter(Boolean).join(' ')
  } catch (error) {
    status.textContent = (error as Error).message
  } finally {
    button.disabled = false
  }
}
