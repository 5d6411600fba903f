// The service's main page: where a newcomer finds the pages to try and the names to sign in with.

import { html } from 'hono/html'
import { DEMO_ADMINISTRATOR_PASSWORD, DEMO_LOGINS, DEMO_SHARED_PASSWORD } from '../demo/company.ts'
import { DEMO_ESTIMATES } from '../demo/estimates.ts'
import { releaseAddress } from '../endpoints/releases.ts'
import type { Service } from '../http.ts'
import type { CompanyModule, ServiceState } from '../state.ts'
import { isReady } from '../three-d/releases.ts'
import { dictationForm } from './dictation-form.ts'
import { branding, type Markup, page } from './layout.ts'
import { clientRoomAddress } from './three-d-release.ts'

/**
 * Builds the main page of one company: links to the pages to try, the sign-in table, a dictation
 * form if the company has it, and the other companies. For the two client links it first narrows
 * the stored releases to this company's demo estimates, then takes the earliest, and only then
 * asks whether that one can be opened. The sign-in table joins the fixed list of demo logins with
 * the stored accounts, so it shows which of them are closed.
 */
const ROLES = { owner: 'владелец: все сметы, цены, сотрудники', estimator: 'корвант: свои сметы' }

/**
 * Optional parts are written as `condition && html`, and a false condition prints nothing. The
 * administrator's password is only compared with the demo one here: once it differs, its row
 * disappears from the table.
 */
export function mainPage(
  {
    state,
    records,
    administratorPassword,
    phonePage,
  }: Pick<Service, 'state' | 'records' | 'administratorPassword' | 'phonePage'>,
  module: CompanyModule,
): Markup {
  const estimatePage = `/estimate.html?${new URLSearchParams({ module: module.key })}`
  // Whether it was revoked is checked on the chosen release, not in this filter. If the release of
  // 10:00 is revoked and another was made at 12:00, the earlier one is still chosen and the link
  // disappears; it does not move on to the later one.
  const released = firstMade(
    records
      .list('estimate-releases')
      .filter(({ moduleKey, estimateId }) => moduleKey === module.key && isDemo(estimateId)),
  )
  const releasedRoom = firstMade(
    records.list('three-d-releases').filter(({ moduleKey, projectId }) => {
      // A room's release knows its project only, and the estimate is reached through the project's
      // room. If the project or its room is missing, `estimateId` is undefined, which matches no
      // demo estimate, and the release is passed over.
      const project = records.find('three-d-projects', projectId)
      return moduleKey === module.key && isDemo(project?.room?.source.estimateId)
    }),
  )
  // The current company is left out of the links at the foot of the page, which open this same
  // page for another key.
  const others = state.modules.filter(({ key }) => key !== module.key)
  return page(
    `${module.profile.companyName}: замер и смета`,
    module.theme,
    html`<main class="sheet">
      ${branding(module.profile)}
      <header>
        <h1>Замер и смета натяжных потолков</h1>
        <p class="muted">Пробная компания на этом компьютере. Сметы сохраняются между запусками.</p>
      </header>
      <p class="links">
        ${module.fieldEstimateEnabled && html`<a class="button" href="${estimatePage}">Открыть сметы</a>`}
        ${phonePage && html`<a class="button" href="${phonePage}">Телефон (имитация)</a>`}
        ${released?.revokedAt === null && html`<a class="button" href="${releaseAddress(released)}">Смета глазами клиента</a>`}
        ${releasedRoom && isReady(releasedRoom) && html`<a class="button" href="${clientRoomAddress(releasedRoom)}">Комната глазами клиента</a>`}
      </p>
      ${loginsTable(state, module, administratorPassword === DEMO_ADMINISTRATOR_PASSWORD)}
      ${module.voiceEstimateEnabled && dictationForm(module.key)}
      <p class="muted others">
        Другие компании:
        ${others.map(
          ({ key, profile }) =>
            html`<a href="/?${new URLSearchParams({ module: key })}">${profile.companyName}</a> `,
        )}
      </p>
    </main>`,
  )
}

/** Anybody may open this page, so it leads to no order of a real client. */
const isDemo = (estimateId?: string) => DEMO_ESTIMATES.some(({ id }) => id === estimateId)

/** The release that the demo company came with, not one made since: stored files are read in any order. */
const firstMade = <Release extends { createdAt: string }>(releases: Release[]) =>
  releases.toSorted((one, other) => one.createdAt.localeCompare(other.createdAt))[0]

/** Passwords that somebody has chosen are unknown here, so only untouched demo accounts are listed. */
function loginsTable(
  { accounts }: ServiceState,
  { key }: CompanyModule,
  administratorIsDemo: boolean,
): Markup {
  // Starts from the demo list, not from the accounts, so accounts that a company has added do not
  // appear.
  const logins = DEMO_LOGINS.filter(({ moduleKey }) => moduleKey === key).map((demo) => {
    // Both the company and the login have to match: the same login in another company is a
    // different account.
    const account = accounts.find(
      ({ moduleKey, login }) => moduleKey === key && login === demo.login,
    )
    // Only an account with `disabledAt` equal to null counts as open. A date means closed, and so
    // does a missing account, because undefined is not null either. The row stays in both cases,
    // with "доступ закрыт" in place of the role.
    return { ...demo, isClosed: account?.disabledAt !== null }
  })
  // The shared login's row depends on no account and is printed in any case; the administrator's
  // follows only while the demo password is in force.
  return html`<section>
    <h2>Входы</h2>
    <p>Код компании для входа на телефоне: <code>${key}</code></p>
    <table>
      <thead>
        <tr>
          <th>Кто</th>
          <th>Логин</th>
          <th>Пароль</th>
        </tr>
      </thead>
      <tbody>
        ${logins.map(
          ({ displayName, role, login, password, isClosed }) =>
            html`<tr>
              <td>${displayName}<small>${isClosed ? 'доступ закрыт' : ROLES[role]}</small></td>
              <td><code>${login}</code></td>
              <td><code>${password}</code></td>
            </tr>`,
        )}
        <tr>
          <td>Общий вход компании<small>все сметы, без личных настроек</small></td>
          <td>пусто</td>
          <td><code>${DEMO_SHARED_PASSWORD}</code></td>
        </tr>
        ${
          administratorIsDemo &&
          html`<tr>
          <td>Администратор<small>все компании</small></td>
          <td>—</td>
          <td><code>${DEMO_ADMINISTRATOR_PASSWORD}</code></td>
        </tr>`
        }
      </tbody>
    </table>
  </section>`
}
