// Makes the page that of one company: its name, colours, price list and currency.

import { USUAL_CURRENCY } from '../../core/estimate-calculation/index.ts'
import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type { ModuleRecord, SourceResult } from '../../data/data-source/contract.ts'
import { readPriceCatalog } from '../../data/price-catalog.ts'
import { fateOf } from '../../data/service-request.ts'
import type { SyncPassResult } from '../../data/sync/types.ts'
import { askAgainLater, askAgainNow } from '../../widgets/ask-again.ts'
import { updateAccountSummary } from '../../widgets/company-navigation/index.ts'
import { applyCompanyTheme } from '../../widgets/company-theme.ts'
import { byId, el } from '../../widgets/dom.ts'
import { isFormBegun, lookAgain } from './begun-forms.ts'
import { isFromStore } from './documents.ts'
import { edited, redraw } from './edits.ts'
import { hasBegunWork } from './facts.ts'
import { updateReleasesBlockVisibility } from './papers/releases.ts'
import { recomputeAndRender } from './recount.ts'
import { refreshDictateButtons } from './rooms/dictation.ts'
import { renderCommonMenu, renderRoomMenu } from './rooms/lines/items.ts'
import { OFFLINE_TEST_SAVE_STATUS } from './saving/saving.ts'
import { accountUser, authHeaders, isOnPhone, isOnWeb, signedInAs } from './session.ts'
import { keepsDocument, state } from './state.ts'
import { setPassingStatus, setQuietStatus, setSaveStatus } from './status-lines.ts'
import { showOfflineTestBanner } from './test-banner.ts'
import { updateDiscountPreview } from './totals.ts'

const TEXT = {
  closed: 'Не удалось открыть «Замер и смету»',
  noModule: 'Модуль не найден.',
  again: 'Попробовать снова',
  outdated: 'Данные компании не обновились. Они обновятся, как только появится связь.',
  phoneReady: 'Готово к работе без сети. Изменения сохраняются на телефоне.',
}

/** The record as the page last applied it; empty until the first one came. */
let applied = ''
/** Takes back the notice that the company's newest data did not come. */
let takeBackOutdated = () => {}

/** Runs at start-up, after a sign-in and whenever the company's profile or prices have changed. */
export async function loadModule(): Promise<void> {
  byId<HTMLAnchorElement>('back-to-visualizer').href = `/?module=${state.moduleKey}`
  try {
    const company = await askForRecord(() =>
      state.dataSource.getCompany(state.moduleKey, { authHeaders }),
    )
    if (!company) return
    applyCompany(company)
    refreshAiViews()
    showStorageState()
  } catch (error) {
    // Once the employee is at work, old company data are better than a closed editor.
    if (applied) {
      takeBackOutdated()
      takeBackOutdated = setPassingStatus(TEXT.outdated)
    } else showAccessScreen(TEXT.closed, [(error as Error).message || TEXT.noModule])
  }
}

/**
 * Asks again whether the service is there, and what it offers to this employee. Nobody has pressed
 * anything for it: new names and prices apply at once, and a failure says nothing.
 */
export async function refreshCompany(): Promise<void> {
  const company = await askForRecord(fetchCompany).catch(() => null) // A failure shows in the AI views.
  if (company && applied !== JSON.stringify(company)) applyCompany(company)
  else if (company) rememberCompany(company)
  refreshAiViews()
}

let questions = 0
/** The latest question that has its answer. */
let answered = 0

/** Null: a later answer came first, or somebody else has signed in. Prices may be personal: then it is asked anew. */
async function askForRecord(ask: () => Promise<ModuleRecord>): Promise<ModuleRecord | null> {
  const asker = signedInAs()
  const question = ++questions
  try {
    const company = await ask()
    if (!company?.companyName) throw new Error(TEXT.noModule)
    if (asker === signedInAs() && question > answered) {
      answered = question
      return company
    }
  } catch (error) {
    if (asker === signedInAs()) {
      state.companyStatusReachable = false
      if (!isRefusal(error)) askAgainLater(refreshCompany)
      throw error
    }
  }
  if (question === questions) void refreshCompany()
  return null
}

/** The service has said no: it would say so again. */
function isRefusal(error: unknown): boolean {
  const { status = 0, isForeign = false } = error as Partial<SourceResult>
  return fateOf({ status, isForeign }) === 'refused'
}

/** The phone works with a copy of its own, which is also there without a connection. */
async function fetchCompany(): Promise<ModuleRecord> {
  const { dataSource, moduleKey } = state
  const { networkSession: session, cacheCompany } = dataSource
  if (session?.profile) {
    await session.updateCompany()
    if (session.profile) await cacheCompany?.(session.profile.moduleKey, session.profile.company)
  }
  return dataSource.getCompany(moduleKey, { authHeaders })
}

let lastPass: SyncPassResult | undefined

/** Only for a synchronisation that has brought something, and once: its reports go on after its end. */
export function refreshCompanyAfterPass() {
  const pass = state.dataSource.sync?.lastPass
  if (!pass?.changed || pass === lastPass) return
  lastPass = pass
  void refreshCompany()
}

/** Rooms and 3D pages show what the service can do right now. */
export function refreshAiViews() {
  for (const { refreshPhotos } of state.roomDom.values()) refreshPhotos()
  state.webThreeDHost?.notifyAiState?.()
  window.KORVANT_3D_HOST?.notifyAiState?.()
}

/**
 * Takes the place of the editor when the page cannot work. It goes when the company's record comes after all; otherwise
 * only a fresh start helps.
 */
export function showAccessScreen(heading: string, paragraphs: string[], buttonId = '') {
  const retry = el('button', {
    type: 'button',
    id: buttonId,
    className: 'text-button',
    textContent: TEXT.again,
    onclick: startAgain,
  })
  const texts = paragraphs.map((text) => el('p', {}, text))
  const access = byId('estimate-access')
  access.replaceChildren(el('h2', {}, heading), ...texts, retry)
  access.classList.remove('is-hidden')
  byId('estimate-workspace').classList.add('is-hidden')
}

async function startAgain({ currentTarget }: MouseEvent) {
  const button = currentTarget as HTMLButtonElement
  button.disabled = true
  // A browser asks again without a reload, which keeps what was begun here. A phone reads its own copy anew.
  const isAsked = isOnWeb() && (await askAgainNow())
  button.disabled = false
  if (!isAsked) location.reload()
}

function applyCompany(company: ModuleRecord) {
  const isFirst = applied === ''
  applied = JSON.stringify(company)
  rememberCompany(company)
  state.companyBranding = company.companyProfile ?? null
  const { catalog, ceilingPresets } = company
  state.moduleCatalog = [...(ceilingPresets ?? []), ...(Array.isArray(catalog) ? catalog : [])]
  if (isOnWeb())
    updateAccountSummary(byId('estimate-auth-block'), state.companyStatusSnapshot, accountUser())
  byId('estimate-eyebrow').textContent =
    `${company.companyName.toLocaleUpperCase('ru-RU')} · ЗАМЕР И СМЕТА`
  applyCompanyTheme(company.theme)
  applyPriceList(company, isFirst)
  updateReleasesBlockVisibility()
  refreshDictateButtons()
  window.KORVANT_ESTIMATE_MENU?.refresh()
  if (isFirst) leaveAccessScreen()
}

/** Only where the access screen is shown: the phone's account hides the editor as well, for reasons of its own. */
function leaveAccessScreen() {
  const { classList } = byId('estimate-access')
  if (classList.contains('is-hidden')) return
  classList.add('is-hidden')
  byId('estimate-workspace').classList.remove('is-hidden')
}

function rememberCompany(company: ModuleRecord) {
  state.companyStatusSnapshot = { moduleKey: state.moduleKey, ...company }
  state.companyStatusReachable = true
  takeBackOutdated()
}

/** Menus that were drawn before the record came get its lines too. */
function applyPriceList(
  { estimateItemCatalog: catalog, estimateCurrency }: ModuleRecord,
  isFirst: boolean,
) {
  if (catalog) state.itemCatalog = readPriceCatalog(catalog)
  // Later, prices may have stayed from an earlier record, in the currency of that one.
  if (catalog || (isFirst && estimateCurrency)) {
    state.companyCurrency = estimateCurrency || USUAL_CURRENCY
    // An estimate begun before the first record came has only a guessed currency, stored or not.
    if (isFirst ? !isFromStore() : state.id === null) takeCurrency()
  }
  for (const room of state.draft?.rooms ?? []) {
    const dom = state.roomDom.get(room.id)
    if (dom) renderRoomMenu(dom, room)
  }
  if (state.draft) renderCommonMenu()
}

/** Money that already stands in the estimate was typed in its present currency. */
function takeCurrency() {
  const { draft, companyCurrency } = state
  if (!draft || draft.currency === companyCurrency || hasMoney(draft)) return
  draft.currency = companyCurrency
  updateDiscountPreview() // The discount's captions name the currency.
  recomputeAndRender()
  if (hasBegunWork()) edited('text')
  if (draft.rooms.length || draft.commonItems.length) void renameCurrency()
}

function hasMoney({ rooms, commonItems, discount, advanceKopecks }: EstimateDraft): boolean {
  const items = [...commonItems, ...rooms.flatMap((room) => room.items)]
  const discounts = [discount, ...rooms.map((room) => room.discount)]
  return (
    Boolean(advanceKopecks) ||
    items.some(({ unitPriceKopecks }) => unitPriceKopecks !== null) ||
    discounts.some((each) => each?.type === 'amount' && Boolean(each.kopecks))
  )
}

/** Each line and each room's discount names the currency, too. */
async function renameCurrency() {
  const isStillOpen = keepsDocument()
  while (isFormBegun()) await lookAgain()
  if (isStillOpen()) redraw()
}

function showStorageState() {
  if (!state.dataSource.persistent) {
    showOfflineTestBanner('local-test')
    setSaveStatus(OFFLINE_TEST_SAVE_STATUS)
  } else if (isOnPhone()) {
    showOfflineTestBanner('local')
    // A save that failed keeps its own text.
    if (!state.hasUnsaved) setQuietStatus(TEXT.phoneReady)
  }
}
