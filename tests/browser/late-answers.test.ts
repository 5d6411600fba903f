// What a page asks for at its start comes late, gets lost or meets a gateway that gives up. The page's name is there
// all the same, and as soon as the line is good, the page is as after any other start.

import type { Page, Route } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { newProjectDesign } from '../../src/core/three-d-project/index.ts'
import type { ThreeDProject } from '../../src/core/three-d-project/types.ts'
import { leaveSceneEmpty, workWithoutEstimates } from './editor-page.ts'
import { jpeg, saveStatus } from './estimate-page.ts'
import {
  caughtUp,
  createGate,
  holdRequests,
  MODULE,
  openPage,
  PHONE,
  signIn,
  useSite,
} from './site.ts'

/**
 * One service stands behind the whole file: what one case stores in it, such as a begun order or a
 * new project, is still there for the cases after it.
 */
const site = useSite()

// This puts a mark on both halves of the price that `nextPrice` reads. The `$` comes from the
// company's currency and the 777 from anna's personal price, 77,700 kopecks divided by 100. So
// 'Цена, $ 777' tells that her prices have arrived and that they count for a new line.
beforeAll(() => {
  const { modules, accounts } = site.service.state
  const module = modules.find(({ key }) => key === MODULE)
  const anna = accounts.find(({ login }) => login === 'anna')
  const [line] = module?.prices.catalog.roomItems ?? []
  // `line` is undefined when the catalogue is missing or empty. Stopping here tells the cause
  // once, where otherwise each case about prices would run into its timeout.
  if (!module || !anna || !line) throw new Error('The demo company lacks people or prices')
  module.prices.currency = 'USD'
  const prices = [{ id: line.id, unitPriceKopecks: 77_700 }]
  module.personalPrices.push({ accountId: anna.id, revision: 1, prices })
})

const SESSION = '**/api/module-session'
const COMPANY = '**/api/modules/*'
/**
 * The pattern has to match the whole address, so it catches the order but not the versions beneath
 * it. A case can therefore lose one of the two and let the other through.
 */
const ORDER = '**/api/admin/estimates/estimate-demo-anna'
const VERSIONS = `${ORDER}/releases`
const PROJECTS = '**/api/admin/three-d-projects?*'

/** Both spoil the first answers from an address: `lose` breaks the requests off, `giveUp` answers as a gateway does. */
const lose = (page: Page, address: string, times = 1) =>
  page.route(address, (route) => route.abort(), { times })
/**
 * Here the page does get an answer, with an error status and a body that is HTML and not JSON, so
 * it meets another path than a broken connection. After `times` requests the route is used up and
 * the next one reaches the service.
 */
const giveUp = (page: Page, address: string, times = 1) =>
  page.route(address, (route) => route.fulfill({ status: 502, body: '<h1>502' }), { times })

const open = (page: Page, order = '') => page.goto(`${site.web}/estimate.html${order}`)
const openLink = (page: Page) => open(page, '?estimate=estimate-demo-anna')
const openLinkInto3D = (page: Page) =>
  open(page, '?estimate=estimate-demo-anna&threeD=1&project=any')

/**
 * Ends on the tab with the prices, which `nextPrice` needs in order to find its buttons.
 */
async function begin(page: Page) {
  await page.getByRole('button', { name: '+ Новый замер' }).tap()
  await page.getByLabel('Название объекта / клиент').fill('Дача')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().tap()
  await page.getByRole('tab', { name: 'Смета' }).tap()
}

/**
 * The button has to lose its `is-hidden` class, but it need not be in view: `attached` is enough
 * for a button inside something closed.
 */
const signedIn = (page: Page) =>
  page.locator('#module-logout-button:not(.is-hidden)').waitFor({ state: 'attached' })

/**
 * Each call adds one more canvas and reads the last price field, so a repeated look sees the price
 * that a line gets now. The label brings the currency and the input the number, as in 'Цена, $'
 * and '777'.
 */
async function nextPrice(page: Page) {
  await page.getByText('+ Добавить', { exact: true }).tap()
  await page.getByRole('button', { name: 'Полотно', exact: true }).tap()
  const label = page.locator('label', { has: page.locator('[data-role="price"]') }).last()
  return `${await label.textContent()} ${await label.locator('input').inputValue()}`
}

const openOrder = (page: Page) => page.locator('.estimate-app-heading > strong').textContent()

/**
 * Counts what the page has sent, including requests that were broken off. What a test sends
 * through `context.request` is not among the page's requests.
 */
async function triesToOpen3D(page: Page) {
  const sent = (await page.requests()).map((request) => request.url())
  return sent.filter((address) => address.includes('three-d-projects')).length
}

/**
 * Gives null once the parameter is gone from the address, which is how the cases see that a reload
 * would no longer lead into 3D.
 */
const threeDInAddress = async (page: Page) => new URL(page.url()).searchParams.get('threeD')

/** Stores a 3D project with one photo, and answers its id. */
async function newProject(page: Page): Promise<string> {
  // These requests share the cookies of the page's context, so somebody has to be signed in
  // before. Routes set on the page do not touch them, so a case may hold or lose the page's own
  // requests for projects and still store one here.
  const { request } = page.context()
  const path = `${site.web}/api/admin/three-d-projects`
  const data = { moduleKey: MODULE, project: { ...newProjectDesign(), name: 'Дача' } }
  const { project } = await (await request.post(path, { data })).json()
  const { buffer } = await jpeg('room')
  const imageDataUrl = `data:image/jpeg;base64,${buffer.toString('base64')}`
  await request.post(`${path}/${project.id}/photos`, { data: { imageDataUrl } })
  return project.id
}

/**
 * Takes the first project that came from an order, and gives the ids of both. Whoever is signed in
 * must be able to see such a project, or the destructuring throws.
 */
async function measuredProject(page: Page) {
  const address = `${site.web}/api/admin/three-d-projects?module=${MODULE}`
  const { projects } = await (await page.context().request.get(address)).json()
  const { id, source } = projects.find((one: ThreeDProject) => one.source)
  return { project: id, order: source.estimateId }
}

/**
 * `start` brings the trouble about and may return before the page has recovered. `shown` is then
 * asked again and again until it equals `expected`, so it has to bear being called many times.
 */
type Start = [
  what: string,
  start: (page: Page) => Promise<unknown>,
  shown: (page: Page) => Promise<unknown>,
  expected: unknown,
]

const starts: Start[] = [
  [
    'nobody knows yet who is signed in',
    async (page) => {
      // Nobody keeps the function that would let the answer go, so it stays away for the whole
      // case and the body has to show the page's name without it.
      await holdRequests(page, SESSION)
      await open(page)
    },
    (page) => page.locator('body').innerText(),
    'Замер и смета',
  ],
  [
    'the company is known after the employee',
    async (page) => {
      // The first question about the employee is lost and the company's answer is held. The five
      // seconds below bring the repeated question, and `signedIn` makes sure that its answer is in
      // before the company's is let go.
      await lose(page, SESSION)
      const answerCompany = await holdRequests(page, COMPANY)
      await open(page)
      await begin(page)
      await page.clock.runFor(5000)
      await signedIn(page)
      answerCompany()
    },
    nextPrice,
    'Цена, $ 777',
  ],
  [
    'the company is known while an order of the list opens',
    async (page) => {
      await lose(page, SESSION)
      const answerCompany = await holdRequests(page, COMPANY)
      await open(page)
      await page.clock.runFor(5000)
      // Held only now, just before the tap, so that the order is certainly still on its way when
      // the company becomes known.
      const answerOrder = await holdRequests(page, ORDER)
      await page.locator('[data-id="estimate-demo-anna"] .estimate-order-open').tap()
      // The wait begins before the answer is let go, or a quick request could be missed. That
      // request shows that the page has gone on with the company, and only then may the order
      // arrive.
      const goesOn = page.waitForRequest('**/api/admin/estimates?*')
      answerCompany()
      await goesOn
      answerOrder()
    },
    openOrder,
    'Кухня, Марина Белова',
  ],
  [
    'the prices of who has just signed in are lost',
    async (page) => {
      // Every case starts with anna signed in. This takes it back, so that the page offers its
      // sign-in.
      await page.context().clearCookies()
      await open(page)
      await page.getByRole('button', { name: 'Войти' }).tap()
      await page.getByPlaceholder('Ваш личный логин').fill('anna')
      await page.getByPlaceholder('Ваш пароль').fill('demo-anna')
      // Set just before the form is sent, so that neither of the two losses is spent on a request
      // from before the sign-in.
      await lose(page, COMPANY, 2) // The second request comes with the new estimate.
      await page.keyboard.press('Enter')
      await signedIn(page)
      await begin(page)
    },
    nextPrice,
    'Цена, $ 777',
  ],
  [
    'an earlier answer about the company comes last',
    async (page) => {
      await open(page)
      await signedIn(page)
      await page.locator('.estimate-order-card').first().waitFor()
      // When its window gets the focus, the page asks about the company again. Two such looks give
      // the two answers that are to overtake each other.
      const lookAround = () => page.evaluate(() => void window.dispatchEvent(new Event('focus')))
      const [asked, overtaken] = [createGate(), createGate()]
      let isEarlier = true
      await page.route(COMPANY, async (route) => {
        // The second request gets a list of one, so `answered` is undefined and awaiting it holds
        // nothing up. The first one waits for `overtaken`. `isEarlier` changes before the first
        // await, so two requests can't both count as the earlier one.
        const [companyName, answered] = isEarlier
          ? ['Прежнее имя', overtaken.opened]
          : ['Новое имя']
        isEarlier = false
        asked.open()
        const response = await route.fetch()
        const json = { ...(await response.json()), companyName }
        await answered
        await route.fulfill({ response, json })
      })
      await lookAround()
      // The second look has to wait until the first request has reached the route, since the order
      // of arrival decides which name a request gets.
      await asked.opened
      await lookAround()
      await page
        .locator('#estimate-eyebrow', { hasText: 'НОВОЕ ИМЯ' })
        .waitFor({ state: 'attached' })
      // The poll at the end is content with the first match, and the new name is already there. So
      // the case waits until the old answer has come in completely and the page has dealt with it;
      // otherwise a name that is overwritten a moment later would go unnoticed.
      const earlier = page.waitForResponse(COMPANY)
      overtaken.open()
      await (await earlier).finished()
      await caughtUp(page)
    },
    (page) => page.locator('#estimate-eyebrow').textContent(),
    'НОВОЕ ИМЯ · ЗАМЕР И СМЕТА',
  ],
  [
    'the company is lost after an order was begun and stored',
    async (page) => {
      const stored = createGate()
      // This route has no limit. Each question about the company waits until the order is stored
      // and then fails, up to the `unroute` below.
      await page.route(COMPANY, async (route) => {
        await stored.opened
        await route.abort()
      })
      await open(page)
      await begin(page)
      await saveStatus(page, 'Сохранено')
      stored.open()
      const again = page.getByRole('button', { name: 'Попробовать снова' })
      await again.waitFor()
      // Has to come before the tap, or the repeated question would be broken off like the others.
      await page.unroute(COMPANY)
      await again.tap()
    },
    nextPrice,
    'Цена, $ 777',
  ],
  [
    'the order of a link is lost',
    async (page) => {
      await lose(page, ORDER)
      await openLink(page)
    },
    openOrder,
    'Кухня, Марина Белова',
  ],
  [
    'the order of a link is lost, and its 3D project gets no answer',
    async (page) => {
      await lose(page, ORDER)
      // A handler that does nothing leaves the request open: neither an answer nor an error comes.
      // The order has to appear without waiting for it.
      await page.route(PROJECTS, () => {}, { times: 1 })
      await openLinkInto3D(page)
    },
    openOrder,
    'Кухня, Марина Белова',
  ],
  [
    'a new estimate from before the sign-in is filled in while the order of a link is lost',
    async (page) => {
      await page.context().clearCookies()
      await lose(page, ORDER)
      await openLink(page)
      await page.getByRole('button', { name: '+ Новый замер' }).tap()
      await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
      await page.getByPlaceholder('Ваш личный логин').fill('anna')
      await page.getByPlaceholder('Ваш пароль').fill('demo-anna')
      await page.keyboard.press('Enter')
      // The loss has to be known before the phone number is typed, so that the number goes into
      // the new estimate while the order is still to be asked for again.
      await saveStatus(page, 'Не удалось связаться с сервером')
      await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
      await page.locator('#customer-phone').fill('+7 900 000-00-07')
      // Gives the repeated question its time. Without these two steps the look at the field could
      // come before the order has had a chance to replace what was typed.
      await page.clock.runFor(5000)
      await caughtUp(page)
    },
    (page) => page.locator('#customer-phone').inputValue(),
    '+7 900 000-00-07',
  ],
  [
    'a new estimate is begun while the order of a link is asked for again',
    async (page) => {
      // Playwright asks the route that was added last first. So `lose` takes the first request,
      // and this promise gets the second one, which stays open until the case answers it.
      const asked = new Promise<Route>((ask) => void page.route(ORDER, ask))
      await lose(page, ORDER)
      await lose(page, PROJECTS)
      await openLinkInto3D(page)
      await saveStatus(page, 'Не удалось открыть проект')
      await page.clock.runFor(5000)
      const again = await asked
      await begin(page)
      // The service's real answer comes only after the new estimate was begun. The single expected
      // request for projects is the one lost above; a second would mean that this answer had still
      // led towards 3D.
      await again.fulfill({ response: await again.fetch() })
      await caughtUp(page)
    },
    triesToOpen3D, // Whoever works on a new estimate is not led into 3D.
    1,
  ],
  [
    'a new estimate is begun before a link into 3D gets its first answer',
    async (page) => {
      // Nothing is lost on top of this route, so it holds the very first request. That one ends in
      // a failure after the new estimate was begun, and the page must neither ask for projects nor
      // keep `threeD` in its address.
      const asked = new Promise<Route>((ask) => void page.route(ORDER, ask))
      await openLinkInto3D(page)
      const first = await asked
      await begin(page)
      await first.abort()
      await caughtUp(page)
    },
    async (page) => [await triesToOpen3D(page), await threeDInAddress(page)],
    [0, null],
  ],
  [
    'a new estimate is begun while a link into 3D asks for its project',
    async (page) => {
      const answerProjects = await holdRequests(page, PROJECTS)
      await open(page, `?threeD=1&project=${await newProject(page)}`)
      await page.locator('.estimate-order-card').first().waitFor()
      await begin(page)
      answerProjects()
      await caughtUp(page)
    },
    threeDInAddress, // With a project there, a reload would lead into 3D.
    null,
  ],
  [
    'a new estimate is begun after the 3D project of a link was lost',
    async (page) => {
      await lose(page, PROJECTS)
      await open(page, '?threeD=1&project=any')
      await saveStatus(page, 'Не удалось открыть проект')
      await begin(page)
    },
    threeDInAddress,
    null,
  ],
  [
    'another order is tapped while that of a link into 3D is on its way',
    async (page) => {
      // Replaces anna's sign-in, because `measuredProject` needs somebody who sees a project made
      // from an order.
      await signIn(site, page.context(), 'owner')
      const { project, order } = await measuredProject(page)
      // With a hold for each order the case can answer them in its own sequence: first the link's,
      // with all that follows from it, and then the tapped one. The tapped order has to be the
      // open one in the end.
      const answerTapped = await holdRequests(page, ORDER)
      const answerLinked = await holdRequests(page, `**/api/admin/estimates/${order}`)
      await open(page, `?estimate=${order}&threeD=1&project=${project}`)
      await page.locator('[data-id="estimate-demo-anna"] .estimate-order-open').tap()
      answerLinked()
      // Three answers lead on along the link: its order, its project, and the order of that project.
      for (let question = 0; question < 3; question += 1) await caughtUp(page)
      answerTapped()
    },
    async (page) => [await openOrder(page), await threeDInAddress(page)],
    ['Кухня, Марина Белова', null],
  ],
  [
    'a page is loaded anew before the order of its link has come',
    async (page) => {
      await holdRequests(page, ORDER)
      await openLink(page)
      await page.locator('.estimate-order-card').first().waitFor()
      // Otherwise the reloaded page's request for the order would be held as well. The link has to
      // have stayed in the address for the order to open at all.
      await page.unroute(ORDER)
      await page.reload()
    },
    openOrder,
    'Кухня, Марина Белова',
  ],
  [
    'the order of a link into 3D is lost, and then refused',
    async (page) => {
      const json = { error: 'Смета не найдена.' }
      // Added before `lose`, so it comes second: the first request for the order breaks off, and
      // each later one is told that there is no such order. Two requests for projects are
      // expected, the lost one and one more.
      await page.route(ORDER, (route) => route.fulfill({ status: 404, json }))
      await lose(page, ORDER)
      await lose(page, PROJECTS)
      await openLinkInto3D(page)
    },
    triesToOpen3D,
    2,
  ],
  [
    "an order's versions and the company's new prices are lost",
    async (page) => {
      // 99 stands for as long as the route is there. However often the page asks again, it fails
      // until the `unroute` below.
      await lose(page, VERSIONS, 99)
      await openLink(page)
      const versions = page.locator('#estimate-release-status', { hasText: 'Не удалось' })
      await versions.waitFor({ state: 'attached' })
      await lose(page, COMPANY, 99)
      await page.evaluate(() => void window.dispatchEvent(new Event('company-prices-changed')))
      await saveStatus(page, 'Данные компании не обновились')
      // Both notices were seen before the line gets good again, so the last look proves that they
      // go away and not that they never came. It gives the texts in the order of the elements in
      // the page.
      await page.unroute(VERSIONS)
      await page.unroute(COMPANY)
    },
    (page) => page.locator('#save-status, #estimate-release-status').allTextContents(),
    ['Открыто · версия 1', ''],
  ],
  [
    'somebody else signs in before the order of a link has come',
    async (page) => {
      await lose(page, ORDER, 9)
      await openLink(page)
      await saveStatus(page, 'Не удалось связаться с сервером')
      // Without a listener Playwright dismisses dialogs, and a question on signing out would be
      // answered with no.
      page.on('dialog', (question) => question.accept())
      await page.locator('#module-logout-button').dispatchEvent('click')
      await page.getByRole('button', { name: 'Войти' }).tap()
      await page.getByPlaceholder('Ваш личный логин').fill('owner')
      await page.getByPlaceholder('Ваш пароль').fill('demo-owner')
      await page.keyboard.press('Enter')
      await page.locator('.estimate-order-card').first().waitFor()
    },
    async (page) => {
      const sent = (await page.requests()).map((request) => request.url())
      // Only what was sent since the latest sign-in counts, as anna's own page did ask for the
      // order. The addresses themselves are compared with an empty list, so a failure names the
      // request that went out.
      const since = sent.findLastIndex((address) => address.endsWith('/api/module-login'))
      return sent.slice(since).filter((address) => address.endsWith('estimate-demo-anna'))
    },
    [],
  ],
  [
    'a gateway gives up on the company and the order of a link',
    async (page) => {
      await giveUp(page, COMPANY)
      await giveUp(page, ORDER)
      await openLink(page)
      await page.getByRole('button', { name: 'Попробовать снова' }).tap()
    },
    openOrder,
    'Кухня, Марина Белова',
  ],
  [
    'a gateway gives up on the company as 3D opens',
    async (page) => {
      await leaveSceneEmpty(page)
      await giveUp(page, COMPANY, 3) // The page asks twice before the editor starts.
      await page.goto(`${site.web}/three-d.html?module=${MODULE}`)
    },
    (page) => page.locator('.has-three-d-access').count(),
    1,
  ],
  [
    'there is no network for four seconds as 3D opens',
    async (page) => {
      await lose(page, COMPANY, 99)
      // Begun before the page is opened, so that an early failure is not missed. The four seconds
      // count from the first lost request and not from the start of loading.
      const lost = page.waitForEvent('requestfailed')
      await page.goto(`${site.web}/three-d.html?module=${MODULE}`)
      await lost
      await page.clock.runFor(4000)
      await page.unroute(COMPANY)
    },
    async (page) => new URL(page.url()).pathname,
    '/estimate.html',
  ],
  [
    'a 3D project opens without its employee, its small photo and whether AI is there',
    async (page) => {
      await leaveSceneEmpty(page)
      await workWithoutEstimates(page)
      await lose(page, SESSION)
      await lose(page, '**/preview')
      await page.goto(`${site.web}/three-d.html?module=${MODULE}&project=${await newProject(page)}`)
      await page.locator('.has-three-d-access').waitFor()
      // Only after the editor has let somebody in, so that the loss meets a later question about
      // the company and not the one that gives access.
      await lose(page, COMPANY)
    },
    (page) =>
      page.evaluate(() => [
        document.querySelector('#three-d-ai-availability')?.textContent,
        document.querySelector('#project-photo-list img')?.hasAttribute('src'),
      ]),
    ['ИИ-визуализация доступна.', true],
  ],
]

test.each(starts)('%s', async (_, start, shown, expected) => {
  // The page starts out blank, so that the cookies and the clock are in place before any page of
  // the site loads.
  const { page, context } = await openPage(site, site.blank, PHONE)
  await signIn(site, context, 'anna')
  // From here on the page's timers obey the test, which can bring a repeated question forward
  // without waiting for it.
  await page.clock.install()
  await start(page)
  // Each look first moves the page's clock on by one second. A question that the page repeats
  // after four seconds has therefore gone out by the fourth look, in far less real time.
  const later = async () => {
    await page.clock.runFor(1000)
    return shown(page)
  }
  await expect.poll(later).toEqual(expected)
})
