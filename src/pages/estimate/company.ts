// Makes the page that of one company: its name, colours, price list and currency.

import type { CompanyTheme, ModuleRecord } from '../../data/data-source/contract.ts'
import { updateAccountSummary } from '../../widgets/company-navigation/index.ts'
import { el } from '../../widgets/dom.ts'
import { setAddressParameter } from './address.ts'
import { renderCommonMenu } from './editor.ts'
import { byId, setQuietStatus, setSaveStatus } from './elements.ts'
import { recomputeAndRender } from './recount.ts'
import { updateReleasesBlockVisibility } from './releases.ts'
import { renderRoomMenu } from './rooms/items.ts'
import { OFFLINE_TEST_SAVE_STATUS } from './saving.ts'
import { accountUser, authHeaders, signedInAs } from './session.ts'
import { state } from './state.ts'
import { showOfflineTestBanner } from './test-banner.ts'
import { updateDiscountPreview } from './totals.ts'

const TEXT = {
  closed: 'Не удалось открыть «Замер и смету»',
  noModule: 'Модуль не найден.',
  again: 'Попробовать снова',
  outdated: 'Данные компании не обновились. Они обновятся при следующем открытии страницы.',
  phoneReady: 'Готово к работе без сети. Изменения сохраняются на телефоне.',
}

const THEME_VARIABLES: [keyof CompanyTheme, string][] = [
  ['primaryColor', '--blue'],
  ['backgroundColor', '--page'],
  ['surfaceColor', '--surface'],
  ['headerTextColor', '--ink'],
  ['mutedTextColor', '--muted'],
]
const DEFAULT_RADIUS_PX = 18

let isLoaded = false

/** Runs at start-up, after a sign-in and whenever the company's profile or prices have changed. */
export async function loadModule(): Promise<void> {
  byId<HTMLAnchorElement>('back-to-visualizer').href = `/?module=${state.moduleKey}`
  const asker = signedInAs()
  try {
    const company = await state.dataSource.getCompany(state.moduleKey, { authHeaders })
    if (asker !== signedInAs()) return
    if (!company?.companyName) throw new Error(TEXT.noModule)
    applyCompany(company)
    isLoaded = true
  } catch (error) {
    // Once the employee is at work, old company data are better than a closed editor.
    if (isLoaded) setSaveStatus(TEXT.outdated)
    else showAccessScreen(TEXT.closed, [(error as Error).message || TEXT.noModule])
  }
}

/** Asks again whether the service is there, and what it offers to this employee. */
export async function refreshCompanyStatus(): Promise<void> {
  const { dataSource, moduleKey } = state
  const asker = signedInAs()
  try {
    if (dataSource.kind === 'local') await dataSource.networkSession?.updateCompany()
    else {
      const company = await dataSource.getCompany(moduleKey, { authHeaders })
      if (asker === signedInAs()) rememberCompany(company)
    }
  } catch {
    state.companyStatusReachable = false
  }
  refreshAiViews()
}

/** The 3D pages show what the service can do right now. */
export function refreshAiViews() {
  state.webThreeDHost?.notifyAiState?.()
  window.KORVANT_3D_HOST?.notifyAiState?.()
}

/** Takes the place of the editor when the page cannot work; only a fresh start leads out of it. */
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

function startAgain() {
  // The first empty estimate has taken the linked one out of the address.
  if (state.estimateIdFromLink) setAddressParameter('estimate', state.estimateIdFromLink)
  location.reload()
}

function applyCompany(company: ModuleRecord) {
  rememberCompany(company)
  state.companyBranding = company.companyProfile ?? null
  const { catalog, ceilingPresets = [] } = company
  state.moduleCatalog = [...ceilingPresets, ...(Array.isArray(catalog) ? catalog : [])]
  if (state.dataSource.kind === 'web')
    updateAccountSummary(byId('estimate-auth-block'), company, accountUser())
  byId('estimate-eyebrow').textContent =
    `${company.companyName.toLocaleUpperCase('ru-RU')} · ЗАМЕР И СМЕТА`
  applyCompanyTheme(company.theme ?? {})
  applyPriceList(company)
  updateReleasesBlockVisibility()
  showStorageState()
  window.KORVANT_ESTIMATE_MENU?.refresh()
}

function rememberCompany(company: ModuleRecord) {
  state.companyStatusSnapshot = company
  state.companyStatusReachable = true
}

function applyCompanyTheme(theme: CompanyTheme) {
  const { style } = document.documentElement
  for (const [field, variable] of THEME_VARIABLES)
    if (theme[field]) style.setProperty(variable, String(theme[field]))
  style.setProperty('--radius', `${theme.borderRadius || DEFAULT_RADIUS_PX}px`)
}

/** Menus that were drawn before the record came get its lines too. */
function applyPriceList({ estimateItemCatalog: catalog, estimateCurrency }: ModuleRecord) {
  if (Array.isArray(catalog?.roomItems) && Array.isArray(catalog.commonItems)) {
    state.itemCatalog = catalog
    state.companyCurrency = estimateCurrency || 'RUB'
    takeCurrencyIfUntouched()
  }
  for (const room of state.draft?.rooms ?? []) {
    const dom = state.roomDom.get(room.id)
    if (dom) renderRoomMenu(dom, room)
  }
  if (state.draft) renderCommonMenu()
}

/** An estimate that holds anything keeps the currency in which its prices were typed. */
function takeCurrencyIfUntouched() {
  const { draft, id, hasUnsaved, companyCurrency } = state
  if (!draft || id !== null || hasUnsaved || draft.rooms.length || draft.commonItems.length) return
  if (draft.currency === companyCurrency) return
  draft.currency = companyCurrency
  updateDiscountPreview() // Its captions name the currency.
  recomputeAndRender()
}

function showStorageState() {
  const { kind, persistent } = state.dataSource
  if (!persistent) {
    showOfflineTestBanner('local-test')
    setSaveStatus(OFFLINE_TEST_SAVE_STATUS)
  } else if (kind === 'local') {
    showOfflineTestBanner('local')
    // A save that failed keeps its own text.
    if (!state.hasUnsaved) setQuietStatus(TEXT.phoneReady)
  }
}
