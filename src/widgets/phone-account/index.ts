// The phone's account: who works here, signing in and out, and what has reached the service. After a
// sign-in or a sign-out the page reloads, so that the store opens the right database.

import type { CompanyProfile, PriceCatalog } from '../../data/data-source/contract.ts'
import type { NetworkSession, SessionProfile } from '../../data/network-session/types.ts'
import { JSON_HEADERS, type ServiceRequest } from '../../data/service-request.ts'
import { type CompanyScreenOptions, RequestFailure } from '../company-common.ts'
import {
  mountAccountEntry,
  mountAccountSync,
  updateAccountSummary,
} from '../company-navigation/index.ts'
import { type CompanyPrices, mountCompanyPrices } from '../company-prices/index.ts'
import { mountCompanyCabinet } from '../company-profile/index.ts'
import { el } from '../dom.ts'
import { dotted, setText } from '../parts.ts'
import { createPanelActions } from './actions.ts'
import { createPanelElements } from './elements.ts'
import type { PhoneAccountOptions } from './options.ts'
import { catalogLines, companyOf, rowSubtitle, summaryLine } from './texts.ts'

/**
 * `checked` and `unchecked` are also compared with the text on the screen in `followConnection`,
 * so the status line must show them unaltered.
 */
const TEXT = {
  checked: 'Подключение проверено.',
  unchecked: 'Сохранённый профиль · подключение ещё не проверено.',
  signedOut:
    'Без входа доступны прежние локальные сметы. Для подключения нужен личный вход сотрудника.',
  noAccount: 'Локальная работа без персонального аккаунта',
  sendLocal: (count: number) => `Отправить сметы и фото, сохранённые только на телефоне (${count})`,
  catalog:
    'Сохранённый прайс доступен без интернета. Свои цены можно изменить в разделе «Мои цены».',
  about:
    'Сметы и фото сохраняются на телефоне и обмениваются с сервером, когда есть связь. Аудиозаметки остаются только на телефоне.',
}

/**
 * Builds the panel, hangs the company's screens and the sync screen on it, and then lets `refresh`
 * fill everything from `session`. Nothing here keeps a copy of the profile: each function reads
 * `session.profile` anew, so a changed session shows at the next refresh.
 */
export function mountPhoneAccount(options: PhoneAccountOptions) {
  const { session, core, beforeSwitch, saveFile, environment } = options
  const elements = createPanelElements()
  const { panel } = elements
  const account = mountAccountEntry(panel, beforeSwitch)

  // ---- The company's own screens, over the employee's session ----

  const profile = () => {
    const user = session.profile?.user
    return user ? { ...user, role: user.role ?? '' } : null
  }
  /** The saved record also goes into the phone's own table, for work without a connection. */
  const keepCompany = async (eventName: string) => {
    // The callers await the session's own caching first, because this copies
    // `session.profile.company` as it stands at this moment. The event goes out last, so its
    // listeners run after the table is written and the panel redrawn.
    if (session.profile) await core.cacheCompany(session.profile.moduleKey, session.profile.company)
    refresh()
    window.dispatchEvent(new CustomEvent(eventName))
  }
  const shared = { parent: panel, profile, beforeOpen: beforeSwitch }
  const cabinet = mountCompanyCabinet({
    ...shared,
    request: panelRequest(session, 'Нужен вход.'),
    async onSaved(saved: CompanyProfile) {
      await session.cacheCompanyProfile(saved)
      await keepCompany('company-profile-changed')
    },
  })
  const prices = mountCompanyPrices({
    ...shared,
    request: panelRequest(session, 'Не удалось открыть цены.'),
    saveFile,
    async onSaved({ catalog, currency, solutions }: CompanyPrices) {
      await session.cacheCompanyPrices(catalog as PriceCatalog, { currency, solutions })
      await keepCompany('company-prices-changed')
    },
  })

  const sync = mountAccountSync(panel, beforeSwitch)
  const actionStatus = el('p', { role: 'status' })
  sync.screen.append(
    elements.syncSummary,
    elements.syncNow,
    elements.selection,
    elements.sendLocal,
    elements.catalog,
    el('p', { className: 'hint' }, TEXT.about),
    actionStatus,
  )

  // ---- What the panel shows ----

  function refresh() {
    cabinet.refresh()
    prices.refresh()
    // A revoked session closes the workspace on whichever refresh first sees it; the rest of the
    // panel is still brought up to date.
    if (session.status.revoked) closeWorkspace()
    const current = session.profile
    elements.loginBlock.hidden = current !== null
    // These are the reverse of the sign-in block: exactly one of the two sides is visible,
    // depending on whether there is a profile.
    for (const element of [sync.button, elements.support, elements.logout, elements.catalog])
      element.hidden = current === null
    updateAccountSummary(panel, current?.company ?? null, profile())
    elements.syncNow.hidden = !current || !core.syncEnabled
    elements.profile.hidden = window.KORVANT_DEBUG_UI !== true
    elements.profile.textContent = diagnosticLine(environment, current)
    // With no profile the list is replaced by nothing, so the prices of the former account do not
    // stay on the screen.
    elements.catalogList.replaceChildren(
      ...(current ? [TEXT.catalog, ...catalogLines(current)] : []).map((line) => el('p', {}, line)),
    )
    setText(elements.status, statusLine(session))
    elements.status.classList.remove('estimate-error')
    // Not awaited: the panel shows at once, and the counts follow when the phone's tables have
    // answered.
    void refreshSummary()
  }

  // `refresh` runs at every notice of the session. Without this flag a revoked session would throw
  // the employee back to the account screen each time. It is never reset while the page lives.
  let isClosed = false
  /** The account alone stays open: it tells what has happened, and holds the way out. */
  function closeWorkspace() {
    if (isClosed) return
    isClosed = true
    window.KORVANT_COMPANY_NAV?.closeAll()
    document.getElementById('estimate-workspace')?.classList.add('is-hidden')
    cabinet.close()
    prices.close()
    window.KORVANT_3D_HOST?.close?.()
    window.KORVANT_ESTIMATE_MENU?.show('orders')
    account.screen.show()
  }

  // Number of the latest request for the counts. If two refreshes start requests 1 and 2, and 1
  // answers last, its ticket no longer matches and its older counts are dropped.
  let newestSummary = 0
  async function refreshSummary() {
    const current = session.profile
    if (!current || !core.sync) {
      elements.syncSummary.hidden = true
      elements.sendLocal.hidden = true
      return
    }
    newestSummary += 1
    const ticket = newestSummary
    // Both counts are read together, as the lines below combine them. If either fails, the answer
    // is null and the former text stays.
    const answers = await Promise.all([
      core.sync.summary(),
      core.countLocalOnly(current.moduleKey),
    ]).catch((error) => {
      console.warn('[phone-account] Сводка отправки', error)
      return null
    })
    // The account is compared too, because the early return above does not raise the number: after
    // a sign-out, a late answer would still hold the newest ticket and would show the sync lines
    // again.
    if (!answers || ticket !== newestSummary || session.profile?.user.id !== current.user.id) return
    const [summary, localOnly] = answers
    elements.syncSummary.textContent = summaryLine(summary, localOnly)
    elements.syncSummary.hidden = false
    sync.status.textContent = rowSubtitle(summary, localOnly)
    elements.sendLocal.hidden = localOnly === 0
    elements.sendLocal.textContent = TEXT.sendLocal(localOnly)
  }

  function followConnection() {
    // Revoked access needs the full refresh, since only that closes the workspace.
    if (session.status.revoked) return refresh()
    // Only a line about the connection is replaced: what an action has told stays.
    const { status } = elements
    // The line is recognised by its exact words, so an action's result or a recovery notice is
    // left alone.
    if ([TEXT.checked, TEXT.unchecked].includes(status.textContent))
      setText(status, statusLine(session))
    void refreshSummary()
  }

  createPanelActions({ ...options, elements, syncScreen: sync.screen, actionStatus, refresh })
  // A notice from the session redraws everything, while one from the sync or the loss of the
  // network touches only the connection line and the counts.
  session.subscribe(refresh)
  core.sync?.subscribe(followConnection)
  window.addEventListener('offline', followConnection)
  refresh()
  // The first refresh has put the list of screens at the panel's end; all this comes after it.
  const settings = panel.querySelectorAll(':scope > h2:not([hidden]), [data-account-settings]')
  const build = panel.querySelectorAll('.company-build')
  // `append` moves elements that are already in the panel, which sets the final order: settings,
  // support, sign-out, build.
  panel.append(...settings, elements.support, elements.logout, ...build)
}

/**
 * The order decides: a recovery notice outranks everything, even a missing profile, and the
 * connection is judged only for somebody signed in.
 */
function statusLine({ recoveryNotice, profile, status }: NetworkSession): string {
  if (recoveryNotice) return recoveryNotice
  if (!profile) return TEXT.signedOut
  // Without a network nobody asks the service, and its last answer would still count.
  const isChecked = navigator.onLine && status.authenticated && status.reachable
  return isChecked ? TEXT.checked : TEXT.unchecked
}

function diagnosticLine(environment: string, profile: SessionProfile | null): string {
  // `new URL` throws on a relative address, so the base must be absolute when it is set. Only its
  // host name is shown.
  const server = window.KORVANT_API_BASE ? new URL(window.KORVANT_API_BASE).hostname : ''
  const who = profile
    ? [companyOf(profile), profile.user.displayName || profile.user.login]
    : [TEXT.noAccount]
  return dotted(environment, server, ...who)
}

/**
 * Fits the session's `send`, which reports a refusal in its answer, to the company screens, which
 * expect the data or a thrown `RequestFailure`. `fallback` is handed to that failure as the
 * screen's own wording.
 */
function panelRequest(session: NetworkSession, fallback: string): CompanyScreenOptions['request'] {
  return async <Answer extends object>(
    path: string,
    { method, headers, body, needsNoWords }: ServiceRequest = {},
  ) => {
    // Spreading an undefined value adds nothing, so a request without a body gets neither the JSON
    // headers nor a `body` key. The caller's headers come last and win over the JSON ones of the
    // same name.
    const answer = await session.send(path, {
      method,
      headers: { ...(body && JSON_HEADERS), ...headers },
      ...(body && { body: JSON.stringify(body) }),
      ...(needsNoWords && { needsNoWords }),
    })
    if (!answer.ok) throw new RequestFailure(answer, fallback)
    // The shape is taken on the caller's word; nothing checks it at run time.
    return answer.data as Answer
  }
}
