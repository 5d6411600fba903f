// The staff screen: who works for the company, closing an access, and links that invite.

import { createLatest } from '../../data/latest.ts'
import { type CompanyScreenOptions, openOnTap, RequestFailure } from '../company-common.ts'
import { accountRow, type CompanyScreen, createCompanyScreen } from '../company-navigation/index.ts'
import { copyText } from '../copy-text.ts'
import { el } from '../dom.ts'
import { messageOf } from '../failures.ts'

/**
 * Ids are compared with === here, so 7 and '7' would count as two different people.
 */
export interface TeamMember {
  id: string | number
  login: string
  displayName: string
  role: string
  /**
   * Missing, null and empty all mean that the access is open; the code looks only at whether there
   * is a value, not at the time in it.
   */
  disabledAt?: string | null
}

const TEXT = {
  row: 'Сотрудники',
  rowHint: 'Управление доступом корвантов',
  noAnswer: 'Нет связи · список доступен после подключения',
  title: 'Сотрудники компании',
  note: 'Владелец видит все объекты компании. Корвант — только свои.',
  invite: 'Пригласить корванта',
  closed: 'Доступ закрыт на всех устройствах при следующем обращении к серверу.',
  sharedStaysOpen: 'Общий вход компании остался открыт.',
  sendLink: 'Отправьте ссылку корванту. Она действует 7 дней и используется один раз.',
  copied: 'Ссылка скопирована.',
  copyByHand: 'Выделите и скопируйте ссылку.',
  confirmDisable: ({ displayName, login }: TeamMember) =>
    `Отключить сотрудника «${displayName}» (${login})? Доступ к компании будет закрыт на всех его устройствах при следующем обращении к серверу.`,
}

/**
 * The first number counts closed accesses too, the second does not: an owner, one active estimator
 * and one disabled estimator give "3 чел. · корвантов: 1".
 */
export const staffSummary = (users: TeamMember[]) =>
  `${users.length} чел. · корвантов: ${users.filter(isActiveEstimator).length}`

const isActiveEstimator = ({ role, disabledAt }: TeamMember) => role === 'estimator' && !disabledAt
const nameOf = ({ displayName, login }: TeamMember) => displayName || login

export function mountCompanyTeam(options: CompanyScreenOptions) {
  const { parent, request, profile, beforeOpen = async () => true } = options
  const row = el('button', { type: 'button' })
  const rowStatus = accountRow(row, TEXT.row, TEXT.rowHint)
  parent.append(row)
  // The owner whose summary has been asked for or is already shown; null lets the next refresh
  // read it.
  let summaryFor: string | number | null = null
  let screen: CompanyScreen | undefined

  // An answer without users counts as an empty team, while a failed request rejects and is left to
  // the caller.
  const readTeam = async () =>
    (await request<{ users?: TeamMember[] }>('/api/company/team')).users ?? []
  // Asks the profile as it is now, so after an await it tells whether the same owner is still
  // signed in.
  const isOwner = (id: string | number) => profile()?.role === 'owner' && profile()?.id === id

  async function readSummary(id: string | number) {
    // Set before the request goes out: a refresh during the wait finds the id and starts no second
    // reading.
    summaryFor = id
    // A failure becomes null here, which is why refresh may call this without waiting or catching.
    const subtitle = await readTeam().then(staffSummary, () => null)
    // The account changed during the reading. summaryFor stays untouched, as it may already stand
    // for the next owner.
    if (!isOwner(id)) return
    // A failed reading is tried again at the next refresh.
    if (subtitle === null) summaryFor = null
    rowStatus.textContent = subtitle ?? TEXT.noAnswer
  }

  function refresh() {
    const user = profile()
    row.hidden = user?.role !== 'owner'
    if (user?.role !== 'owner') {
      // Forgotten, so that an owner who signs in again gets a new reading even with the same id.
      summaryFor = null
      screen?.close()
    } else if (summaryFor !== user.id) void readSummary(user.id)
  }

  async function open() {
    if (profile()?.role !== 'owner' || !(await beforeOpen())) return
    // beforeOpen may take a while, so the profile is read again and the screen is tied to whoever
    // is owner after it.
    const owner = profile()
    if (owner?.role !== 'owner') return
    screen?.remove()
    const opened = createCompanyScreen(TEXT.title)
    screen = opened
    fillTeamScreen(opened, {
      request,
      readTeam,
      // Replacing the screen, hiding it, taking it off the page or changing the account each turns
      // this false, and late answers are then dropped.
      isActive: () =>
        screen === opened && opened.isConnected && !opened.hidden && isOwner(owner.id),
      onTeam: (users) => {
        rowStatus.textContent = staffSummary(users)
      },
    })
    // The filling has already started the first load, but isActive is asked only after an await,
    // when the screen has been shown.
    opened.show()
  }

  openOnTap(row, open)
  refresh()
  return {
    refresh,
    // The refresh gives a summary that failed earlier another try.
    close() {
      screen?.close()
      refresh()
    },
  }
}

interface TeamScreen {
  request: CompanyScreenOptions['request']
  readTeam(): Promise<TeamMember[]>
  /** An answer that comes when this is false belongs to nobody any more. */
  isActive(): boolean
  onTeam(users: TeamMember[]): void
}

function fillTeamScreen(
  screen: CompanyScreen,
  { request, readTeam, isActive, onTeam }: TeamScreen,
) {
  const list = el('div', { className: 'company-team-list' })
  const status = el('p', { className: 'hint', role: 'status' })
  const invite = el('button', { type: 'button', className: 'ui-btn ui-btn--primary' }, TEXT.invite)
  const linkArea = el('div', { className: 'company-invite-link' })
  // Messages pass through here so that an answer arriving after the screen is gone writes nothing.
  const say = (text: string) => {
    if (isActive()) status.textContent = text
  }

  // Loads can overlap, as when an access is closed while the first list is still on its way; an
  // older answer must not replace a newer one.
  const latestList = createLatest()
  // The list last accepted by showTeam; disable marks its member in a copy of it.
  let team: TeamMember[] = []

  async function loadTeam() {
    const isNewest = latestList()
    try {
      const users = await readTeam()
      if (isNewest()) showTeam(users)
    } catch (error) {
      // The status may tell how an access or an invitation has just ended: that stays readable.
      const said = status.textContent
      if (isNewest()) say(said ? `${said} ${whyNoList(error)}` : messageOf(error))
    }
  }

  function showTeam(users: TeamMember[]) {
    if (!isActive()) return
    team = users
    onTeam(users)
    // The div only gathers the new rows, so that their whole text can be compared with the list on
    // the page.
    const rows = el('div', {}, ...users.map((user) => memberRow(user, disable)))
    // An unchanged list stays: somebody may have opened the menu of a row.
    if (rows.textContent !== list.textContent) list.replaceChildren(...rows.children)
  }

  async function disable(user: TeamMember, button: HTMLButtonElement) {
    if (!isActive() || !confirm(TEXT.confirmDisable(user))) return
    // Blocks a second request for the same member. Only a failure enables it again: after success
    // the row is rebuilt without a button.
    button.disabled = true
    let answer: { hasSharedPassword?: boolean }
    try {
      const path = `/api/company/team/${encodeURIComponent(user.id)}/disable`
      answer = await request(path, { method: 'POST', needsNoWords: true })
    } catch (error) {
      say(messageOf(error))
      button.disabled = false
      return
    }
    const disabledAt = new Date().toISOString()
    // Marked from the local copy first, so the row shows the closed access even if the reload
    // below fails. The time is this device's own, until the service's list replaces it.
    showTeam(team.map((member) => (member.id === user.id ? { ...member, disabledAt } : member)))
    // Said before the reload, because loadTeam adds its failure to the text that already stands in
    // the status.
    say(answer.hasSharedPassword ? `${TEXT.closed} ${TEXT.sharedStaysOpen}` : TEXT.closed)
    await loadTeam()
  }

  async function inviteEstimator() {
    if (!isActive()) return
    invite.disabled = true
    try {
      const { path } = await request<{ path: string }>('/api/company/invitations', {
        method: 'POST',
      })
      // The link is not put on a screen that has been left; finally still runs after this return.
      if (!isActive()) return
      // An empty or unset base falls back to the page's origin. A path that begins with a slash
      // replaces whatever path the base has.
      const link = new URL(path, window.KORVANT_API_BASE || location.origin).href
      // A further invitation takes the place of the link shown before.
      linkArea.replaceChildren(...linkControls(link, say))
      say(TEXT.sendLink)
    } catch (error) {
      say(messageOf(error))
    } finally {
      invite.disabled = false
    }
  }

  screen.append(
    el('h2', {}, TEXT.title),
    el('p', { className: 'hint' }, TEXT.note),
    list,
    status,
    invite,
    linkArea,
  )
  invite.addEventListener('click', () => void inviteEstimator())
  void loadTeam()
}

/** Where the service has given a reason of its own, the connection is not to blame. */
const whyNoList = (error: unknown) =>
  (error instanceof RequestFailure && error.answer.data.error) || TEXT.noAnswer

function memberRow(
  user: TeamMember,
  disable: (user: TeamMember, button: HTMLButtonElement) => Promise<void>,
): HTMLElement {
  const role = user.role === 'owner' ? 'владелец' : 'корвант'
  const access = user.disabledAt ? 'доступ закрыт' : 'активен'
  const row = el(
    'div',
    { className: 'company-team-member' },
    el('strong', {}, nameOf(user)),
    el('small', {}, [user.login, role, access].join(' · ')),
  )
  // Owners and closed accesses get a plain row, without the menu that disables.
  if (!isActiveEstimator(user)) return row
  const button = el('button', { type: 'button', className: 'text-button is-danger' }, 'Отключить')
  button.addEventListener('click', () => void disable(user, button))
  const opener = el('summary', { ariaLabel: `Действия: ${nameOf(user)}` }, '⋮')
  const popover = el('div', { className: 'company-team-popover' }, button)
  row.append(el('details', { className: 'company-team-menu' }, opener, popover))
  return row
}

function linkControls(link: string, say: (text: string) => void): HTMLElement[] {
  const field = el('input', { readOnly: true, value: link, ariaLabel: 'Ссылка приглашения' })
  const copy = el('button', { type: 'button', className: 'secondary-button' }, 'Копировать ссылку')
  const selectAll = () => field.select()
  field.addEventListener('click', selectAll)
  copy.addEventListener('click', async () => {
    const isCopied = await copyText(link)
    // Where copying did not work, the link is left selected, ready to be copied by hand.
    if (!isCopied) selectAll()
    say(isCopied ? TEXT.copied : TEXT.copyByHand)
  })
  return [field, copy]
}
