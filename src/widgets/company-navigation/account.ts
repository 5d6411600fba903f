// The account screen: who works here for which company, the way to the company's other screens, and
// the settings of this device. The page brings the panel around which it is built.

import { $, el } from '../dom.ts'
import { back, type CompanyScreen, closeAll, createCompanyScreen } from './router.ts'
import { readTheme, setTheme, type Theme } from './theme.ts'

/**
 * What the account screen reads of the company's record. Each field may be missing, and its reader
 * then falls back to a set text or leaves the part out.
 */
export interface AccountCompany {
  moduleKey?: string
  companyName?: string | null
  companyProfile?: { contacts?: string | null; logoDataUrl?: string | null } | null
  estimateItemCatalog?: Partial<
    Record<'roomItems' | 'commonItems', { unitPriceKopecks?: number | null }[]>
  > | null
}

export interface AccountUser {
  displayName?: string | null
  login?: string | null
  /** `legacy` is the company's shared sign-in. */
  role: string
}

type Guard = () => Promise<boolean>
const always: Guard = async () => true

const TEXT = {
  account: 'Аккаунт',
  company: 'Компания',
  companyRow: 'Реквизиты, логотип и контакты',
  noContacts: 'Контакты не заполнены.',
  logo: 'Логотип компании',
  noCompany: 'Работа на этом устройстве',
  shared: 'Общий вход компании',
  signedOut: 'Без входа в компанию',
  code: (moduleKey: string) => `Код компании для входа на телефоне: ${moduleKey}`,
  rows: 'Разделы аккаунта',
  filled: (filled: number, total: number) => `Заполнено ${filled} из ${total}`,
  sync: 'Синхронизация',
  syncRow: 'Состояние отправки и сохранённых данных',
  settings: 'Настройки',
  theme: 'Тема',
  themes: 'Тема оформления',
}
/**
 * A role without an entry here is shown as `сотрудник`. The shared sign-in needs none, as
 * `identityDetail` answers for it earlier.
 */
const ROLES: Record<string, string> = { owner: 'владелец', estimator: 'корвант' }
/**
 * The keys are the values handed to `setTheme`, and their order is that of the buttons.
 */
const THEME_NAMES: Record<Theme, string> = { light: 'Светлая', dark: 'Тёмная', auto: 'Авто' }

/** Makes the button a row that leads on; answers its status line. */
export function accountRow(button: HTMLElement, title: string, subtitle = ''): HTMLElement {
  // `countPrices` finds this line again as the `small` directly inside the row, so the tag and its
  // place must stay.
  const status = el('small', {}, subtitle)
  button.classList.add('company-account-row', 'ui-list-item')
  const arrow = el('span', { ariaHidden: 'true' }, '›')
  // Replaces whatever the button held, so a second call does not double the parts; the status line
  // answered earlier is then no longer in the row.
  button.replaceChildren(el('strong', {}, title), status, arrow)
  return status
}

/**
 * Moves the page's panel into a new screen and makes the button that opens it. The answered `open`
 * presses that button, so it passes through `beforeOpen` as a tap does.
 */
export function mountAccountEntry(panel: HTMLElement, beforeOpen = always) {
  const screen = createCompanyScreen(TEXT.account)
  panel.classList.add('company-account')
  const ownHeading = $(':scope > h2', panel)
  // The screen's header bears the title instead. `headerOf` looks for an `h2` only among the
  // screen's direct children, so it does not find this one and makes an `h1`.
  if (ownHeading) ownHeading.hidden = true
  screen.append(panel)
  document.body.append(screen)

  const entry = el('button', {
    type: 'button',
    className: 'secondary-button company-account-entry',
    textContent: TEXT.account,
  })
  entry.addEventListener('click', () => void showAfter(beforeOpen, screen))
  // Where the page has no such header the button stays off the page, yet `open` can still click
  // it.
  $('.estimate-header')?.append(entry)
  const open = () => entry.click()
  window.KORVANT_COMPANY_NAV = { open, back, closeAll }

  const asked = new URLSearchParams(location.search)
  // The mere presence of either parameter opens the screen, whatever its value, and `beforeOpen`
  // is not asked.
  if (asked.has('invite') || asked.has('cabinet')) screen.show()
  // The heading must stand right before the settings: `gatherRows` takes the element before that
  // section as the place above which the list goes.
  panel.append(el('h2', {}, TEXT.settings), createSettings(), createBuildLine())
  return { open, screen }
}

async function showAfter(beforeOpen: Guard, screen: CompanyScreen) {
  if (await beforeOpen()) screen.show()
}

// ---- Settings of this device ----

function createSettings(): HTMLElement {
  const buttons = Object.entries(THEME_NAMES).map(([value, name]) => {
    const button = el('button', { type: 'button', dataset: { theme: value } }, name)
    button.addEventListener('click', () => setTheme(value))
    return button
  })
  const markChosen = () => {
    // The theme set on the root element wins over the stored one.
    const chosen = document.documentElement.dataset.theme ?? readTheme()
    for (const button of buttons) button.ariaPressed = String(button.dataset.theme === chosen)
  }
  markChosen()
  window.addEventListener('theme-change', markChosen)
  // Browsers send `storage` only to other pages of the same origin, so this catches a choice
  // stored by another tab.
  window.addEventListener('storage', markChosen)
  const group = el(
    'div',
    { className: 'ui-segmented', role: 'group', ariaLabel: TEXT.themes },
    ...buttons,
  )
  return el(
    'section',
    { dataset: { accountSettings: '' } },
    el('div', { className: 'company-setting-row' }, el('span', {}, TEXT.theme), group),
  )
}

function createBuildLine() {
  const build = window.KORVANT_BUILD ? ` · сборка ${window.KORVANT_BUILD}` : ''
  return el('p', { className: 'hint company-build' }, `Корвант${build}`)
}

// ---- Who works here ----

/** Called whenever the person or the company's record changes. */
export function updateAccountSummary(
  panel: HTMLElement,
  company: AccountCompany | null,
  user: AccountUser | null,
) {
  writeIdentity(panel, company, user)
  const cardRow = companyCardRow(panel)
  // Owners and signed-out visitors do not get this row. It is set before `gatherRows`, which hides
  // the whole list when none of its rows shows.
  cardRow.hidden = user?.role !== 'estimator' && user?.role !== 'legacy'
  // The card is built from this record at the next tap; one that is already open keeps the record
  // it was built from.
  companyOfRow.set(cardRow, company)
  gatherRows(panel, cardRow)
  countPrices(panel, company)
}

function writeIdentity(
  panel: HTMLElement,
  company: AccountCompany | null,
  user: AccountUser | null,
) {
  // Made at the first call and rewritten at later ones, so the panel has one such line however
  // often the summary changes.
  let line = $(':scope > .company-account-identity', panel)
  if (!line) {
    line = el('p', { className: 'company-account-identity' })
    panel.prepend(line)
  }
  line.replaceChildren(
    el('strong', {}, company?.companyName || TEXT.noCompany),
    el('span', {}, identityDetail(user)),
    // The phone asks for this code at a personal sign-in, and no other page tells it.
    ...(user && user.role !== 'legacy' && company?.moduleKey
      ? [el('span', {}, TEXT.code(company.moduleKey))]
      : []),
  )
}

function identityDetail(user: AccountUser | null): string {
  if (!user) return TEXT.signedOut
  if (user.role === 'legacy') return TEXT.shared
  // The login stands in for a missing name: an owner with only the login `a1` reads `a1 ·
  // владелец`.
  return `${user.displayName || user.login || ''} · ${ROLES[user.role] ?? 'сотрудник'}`
}

/** Rows that were mounted since the last call join the list. */
function gatherRows(panel: HTMLElement, firstRow: HTMLElement) {
  let list = $(':scope > .company-account-list', panel)
  if (!list) {
    list = el('div', { className: 'company-account-list', role: 'group', ariaLabel: TEXT.rows })
    // The list goes above the settings and their heading; in a panel without settings it goes to
    // the end.
    const settings = $('[data-account-settings]', panel)?.previousElementSibling
    if (settings) settings.before(list)
    else panel.append(list)
  }
  // Only rows directly in the panel match. Those already in the list are left alone and keep their
  // order, and new ones follow them.
  list.append(...panel.querySelectorAll(':scope > .company-account-row'))
  // Moving an element in the page takes the focus from it, so the row is moved only when it is not
  // first yet.
  if (list.firstElementChild !== firstRow) list.prepend(firstRow)
  list.hidden = [...list.children].every(
    (row) => (row as HTMLElement).hidden || row.classList.contains('is-hidden'),
  )
}

function countPrices(panel: HTMLElement, company: AccountCompany | null) {
  const catalog = company?.estimateItemCatalog
  const status = $('[data-account-route="prices"] > small', panel)
  // Without a catalogue the status keeps its former text, and a panel without a price row is left
  // as it is.
  if (!catalog || !status) return
  const items = [...(catalog.roomItems ?? []), ...(catalog.commonItems ?? [])]
  // A price of zero counts as filled. Prices of 1500, 0 and null give `Заполнено 2 из 3`.
  const filled = items.filter(({ unitPriceKopecks }) => typeof unitPriceKopecks === 'number')
  status.textContent = TEXT.filled(filled.length, items.length)
}

// ---- The company's card, for those who may not edit it ----

/** The company record of the latest summary. */
const companyOfRow = new WeakMap<HTMLElement, AccountCompany | null>()

function companyCardRow(panel: HTMLElement): HTMLElement {
  // Searched at any depth, because `gatherRows` moves the row from the panel into the list after
  // it is made.
  const known = $('[data-company-readonly]', panel)
  if (known) return known
  const row = el('button', { type: 'button', dataset: { companyReadonly: '' } })
  accountRow(row, TEXT.company, TEXT.companyRow)
  let screen: CompanyScreen | undefined
  row.addEventListener('click', () => {
    // Each tap builds a new card from the latest record, and the former one goes first, so cards
    // do not pile up in the page and the router.
    screen?.remove()
    screen = createCompanyCard(companyOfRow.get(row) ?? null)
    screen.show()
  })
  panel.append(row)
  return row
}

/**
 * The card is not on the page yet; `show` puts it there.
 */
function createCompanyCard(company: AccountCompany | null): CompanyScreen {
  const screen = createCompanyScreen(TEXT.company)
  const { contacts, logoDataUrl } = company?.companyProfile ?? {}
  // At the first `show` the `h2` moves into the screen's header, which is why it has to be a
  // direct child of the screen.
  screen.append(
    el('h2', {}, TEXT.company),
    el('h3', {}, company?.companyName ?? ''),
    el('p', { className: 'company-contacts' }, contacts || TEXT.noContacts),
  )
  // A logo of any other kind is left out, and the card shows the texts alone.
  if (isPictureData(logoDataUrl))
    screen.append(el('img', { className: 'company-logo', src: logoDataUrl, alt: TEXT.logo }))
  return screen
}

/** Any other address would tell its server who looks at the card, and when. */
const isPictureData = (address: unknown): address is string =>
  typeof address === 'string' && /^data:image\/(png|jpeg|webp);base64,/.test(address)

// ---- Synchronisation ----

/** The caller fills the screen and shows the row while somebody is signed in. */
export function mountAccountSync(panel: HTMLElement, beforeOpen = always) {
  const screen = createCompanyScreen(TEXT.sync)
  screen.classList.add('company-sync-content')
  screen.append(el('h2', {}, TEXT.sync))
  document.body.append(screen)
  const button = el('button', { type: 'button', dataset: { accountRoute: 'sync' } })
  const status = accountRow(button, TEXT.sync, TEXT.syncRow)
  button.addEventListener('click', () => void showAfter(beforeOpen, screen))
  // The row stands directly in the panel until the next `updateAccountSummary` takes it into the
  // list.
  panel.append(button)
  return { screen, status, button }
}
