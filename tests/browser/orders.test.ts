/*
 * Tests the list of orders and what is done with an order from it, above all when the list comes
 * late, damaged or not at all, or when somebody else changes an order meanwhile. The tests share
 * one site and reach into its records directly, to prepare data and to see what was really stored.
 * Other people are played by requests that go past the page; the page is then told to look again
 * by an event such as "focus" or "online". Where a late answer matters, a gate holds it back until
 * the test has seen the state before it.
 */
import type { APIRequestContext, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { saveStatus } from './estimate-page.ts'
import {
  caughtUp,
  createGate,
  MODULE,
  openPage,
  PHONE,
  signIn,
  signInOnPhone,
  useSite,
} from './site.ts'

const site = useSite()

/**
 * Opens the estimate page as the owner on a phone, with dialogs accepted. The list's answer is
 * held back until the given promise is fulfilled; by default it passes at once.
 */
async function openOrders(listArrives = Promise.resolve(), link = '') {
  const { page, context, errors } = await openPage(site, site.blank, PHONE)
  await signIn(site, context, 'owner')
  // The clock has to be replaced before the page loads, so that the page's timers are already made
  // with it and the tests can run them forward.
  await page.clock.install()
  await page.route(/estimates\?module=/, async (route) => {
    // The service answers at once and only the delivery waits, so a held list shows the orders as
    // they were when it was asked for.
    const response = await route.fetch()
    await listArrives
    await route.fulfill({ response })
  })
  await page.goto(`${site.web}/estimate.html${link}`)
  page.on('dialog', (dialog) => void dialog.accept())
  return { page, context, errors, cards: page.locator('.estimate-order-card') }
}

const estimateIn = (page: Page) => new URL(page.url()).searchParams.get('estimate') ?? ''

/**
 * Changes the customer past the page, as another device would. It reads the order first, so that
 * the revision it names is the current one and the fields not given stay as they are; afterwards
 * the open page holds an older version.
 */
async function changeElsewhere(request: APIRequestContext, id: string, customer: object) {
  const address = `${site.web}/api/admin/estimates/${id}`
  const { estimate } = await (await request.get(address)).json()
  Object.assign(estimate.customer, customer)
  const data = { moduleKey: MODULE, expectedRevision: estimate.revision, estimate }
  expect((await request.put(address, { data })).ok()).toBe(true)
}

test('a client gets a link only to a complete estimate, and loses it when it is revoked', async () => {
  const { records } = site.service
  const newest = records.list('estimates').at(-1)
  // Nine copies of the newest order make the list long enough for the search below to have work
  // left over.
  for (let copy = 0; newest && copy < 9; copy += 1)
    records.put('estimates', { ...newest, id: `copy-${copy}` })
  const { page, errors, cards } = await openOrders()
  const search = page.getByPlaceholder('Поиск по имени, адресу, телефону, номеру')
  await cards.first().waitFor()
  // The long list that the first letter finds is still being placed when the next ones come.
  await search.evaluate((field: HTMLInputElement) => {
    // Both inputs come in one go, with no pause for the page between them. The capitals show as
    // well that the search takes no notice of case.
    for (const text of ['с', 'СОКОЛОВ']) {
      field.value = text
      field.dispatchEvent(new Event('input'))
    }
  })
  // Runs the timers that place the remaining cards. A second card here would be left over from the
  // search for the first letter.
  await page.clock.runFor(1000)
  expect(await cards.count()).toBe(1)
  // A phone would fetch the copies' photos too.
  for (let copy = 0; copy < 9; copy += 1) records.remove('estimates', `copy-${copy}`)
  await cards.getByRole('button').click()

  await page.getByRole('button', { name: 'Скидка и аванс' }).click()
  await page.getByLabel('Аванс, ₽').fill('10 000')
  await page.getByRole('button', { name: 'Подробнее' }).click()
  const totals = page.locator('#summary-rows')
  // The amount was typed with an ordinary space but is shown with a no-break one, which a plain
  // "10 000" would not match.
  expect(await totals.innerText()).toContain('Аванс: 10\u00A0000 ₽')
  const percent = page.getByRole('textbox', { name: 'Скидка, %' })
  await page.getByRole('radio', { name: 'В процентах' }).check()
  // One more than a discount can be, so the estimate counts as incomplete and no link may be given
  // out.
  await percent.fill('101')

  const openVersions = () => page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('client'))
  await openVersions()
  const release = page.getByRole('button', { name: 'Зафиксировать смету и получить ссылку' })
  await release.click()
  await page.getByText('Не всё заполнено — смотрите отметку ниже.').waitFor({ state: 'attached' })
  // The page has led back to the field that is wrong.
  expect(await percent.evaluate((field) => field.matches(':focus'))).toBe(true)
  // The key goes to whatever has the focus, so it mends the percentage only because the page has
  // led back to that field.
  await page.keyboard.press('Backspace')
  await openVersions()
  await release.click()
  await page.getByText('Версия зафиксирована.').waitFor()

  const link = page.getByRole('link', { name: 'Открыть' }).first()
  const address = await link.evaluate((element) => (element as HTMLAnchorElement).href)
  // Fetched by the test itself and not by the signed-in browser: the client has nothing but the
  // address.
  const clientPage = await fetch(address)
  expect(await clientPage.text()).toContain('Соколов')
  await page.getByRole('button', { name: 'Отозвать' }).first().click()
  await page.getByText('Ссылка отозвана.').waitFor()
  expect((await fetch(address)).ok).toBe(false)
  // Had the page the time to send 101 %, the service has refused it.
  expect(errors.filter((error) => !/400 .*estimates\/[\w-]+$/.test(error))).toEqual([])
})

test('a long list makes the cards of its closed group when that opens, and a search leaves the group as it was', async () => {
  const { records } = site.service
  const [first] = records.list('estimates')
  const copies = Array.from({ length: 80 }, (_, copy) => `more-${copy}`)
  for (const id of copies) if (first) records.put('estimates', { ...structuredClone(first), id })
  const { page, cards } = await openOrders()
  await cards.first().waitFor()
  await page.clock.runFor(1000)
  // More than 80 orders are stored, so fewer than 40 cards mean that the closed group has not made
  // its own yet.
  expect(await cards.count()).toBeLessThan(40)
  const others = page.getByText(/^Остальные заказы/)
  const search = page.locator('#orders-search')
  /** Answers whether the group is open once the search has taken it away and given it back. */
  const isOpenAfterSearch = async () => {
    // Nothing has this name, so the whole group leaves the page. Emptying the field has to bring
    // it back as it was.
    await search.pressSequentially('Такого нет')
    await others.waitFor({ state: 'detached' })
    await search.fill('')
    return others.evaluate((title) => (title.parentElement as HTMLDetailsElement).open)
  }
  expect(await isOpenAfterSearch()).toBe(false)
  await others.click()
  // Asked a second time after the group was opened by hand: the search must neither open a closed
  // group nor close an open one.
  expect(await isOpenAfterSearch()).toBe(true)
  await expect.poll(() => cards.count()).toBe(records.list('estimates').length)
  // The site is shared, so the copies must not stay for the tests that follow.
  for (const id of copies) records.remove('estimates', id)
})

test('an order whose customer is damaged hides no other, and a long link none of its own words', async () => {
  const { page, context } = await openPage(site, site.blank, PHONE)
  await signIn(site, context, 'owner')
  await page.route(/estimates\?module=/, async (route) => {
    const response = await route.fetch()
    const [whole] = (await response.json()).estimates
    // Ninety digits without a space, so the line has no natural place to break.
    const address = `https://maps.example/${'0123456789'.repeat(9)}`
    const customers = [null, 7, { name: 7001, phone: {}, date: [], address }]
    const damaged = customers.map((customer, index) => ({
      ...whole,
      id: `damaged-${index}`,
      customer,
    }))
    // Six entries, of which four can be shown: the three with damaged customers and the whole one.
    // Null and the order without an id get no card.
    await route.fulfill({ json: { estimates: [null, { ...whole, id: null }, ...damaged, whole] } })
  })
  await page.goto(`${site.web}/estimate.html`)
  const cards = page.locator('.estimate-order-card')
  await expect.poll(() => cards.count()).toBe(4)
  // The name is stored as a number and not as text, and must be found all the same.
  await page.getByPlaceholder('Поиск по имени, адресу, телефону, номеру').fill('7001')
  await expect.poll(() => cards.allInnerTexts()).toEqual([expect.stringContaining('7001')])
  // Text that is wider than its box is cut off or runs out of it; a long address has to wrap
  // instead.
  const isCutOff = (text: Element) => text.scrollWidth > text.clientWidth
  expect(await cards.locator('.estimate-order-open').evaluate(isCutOff)).toBe(false)
})

test('an order opens by its link before the list has come, and does not pass for all there is', async () => {
  const listArrives = createGate()
  const { page, cards } = await openOrders(listArrives.opened, '?estimate=estimate-demo-flat')
  await page.getByRole('button', { name: '‹ Объекты' }).click()
  await page.getByText('Загружаем ваши объекты…').waitFor()
  // The order opened by its link is already known and has a card, while the message above says
  // that the others are still on their way.
  expect(await cards.count()).toBe(1)
  listArrives.open()
  await page.getByText(/^Сохранённых смет: /).waitFor()
  expect(await cards.count()).toBeGreaterThan(1)
})

test('a list that arrives after the sign-out shows nobody’s clients', async () => {
  const listArrives = createGate()
  const { page, cards } = await openOrders(listArrives.opened)
  const search = page.locator('#orders-search')
  // Filled in before the sign-out, since the search must not keep a client's name for the next
  // person either.
  await search.fill('Соколовы')
  await page.locator('#module-logout-button').dispatchEvent('click')
  await page.getByText('Вы вышли из модуля.').waitFor({ state: 'attached' })
  // Begins to listen before the gate opens, as the answer could otherwise pass unnoticed.
  const answered = page.waitForResponse(/estimates\?module=/)
  listArrives.open()
  await (await answered).finished()
  // The page needs time to work on the late answer. Without this the count would be zero merely
  // because nothing had been drawn yet.
  await caughtUp(page)
  expect([await cards.count(), await search.inputValue()]).toEqual([0, ''])
})

test('a list that did not come is no empty one, and comes when it is asked for again', async () => {
  const { page, context } = await openPage(site, site.blank, PHONE)
  await signIn(site, context, 'owner')
  const list = /estimates\?module=/
  await page.route(list, (route) => route.abort())
  await page.goto(`${site.web}/estimate.html`)
  await page.getByText('Список объектов пока не получен').waitFor()
  expect(await page.getByText('Здесь будут ваши объекты').count()).toBe(0)
  // Takes the broken line away, so that the next request reaches the service.
  await page.unroute(list)
  const answered = page.waitForResponse(list)
  await page.getByRole('button', { name: 'Загрузить список ещё раз' }).click()
  // The list is expected to travel compressed, which the headers of this real answer show.
  expect((await (await answered).allHeaders())['content-encoding']).toBe('gzip')
  await page.locator('.estimate-order-card').first().waitFor()
  expect(await page.locator('#orders-ask-again').isVisible()).toBe(false)

  // The line breaks again, this time with a list already there: whoever asks for a sync by hand
  // must be told that it failed.
  await page.route(list, (route) => route.abort())
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name: 'Синхронизация' }).click()
  await page.getByRole('button', { name: 'Синхронизировать сейчас' }).click()
  const answer = page.getByRole('status').filter({ visible: true })
  await expect.poll(() => answer.allInnerTexts()).toContain('Нет соединения с сервером.')
})

test('a new phone tells a first list that is on its way from one that did not come', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  const breakOff = createGate()
  const list = /estimates\?module=/
  // The request is neither answered nor broken off until the gate opens, so the first check sees
  // the list truly on its way.
  await page.route(list, async (route) => {
    await breakOff.opened
    await route.abort()
  })
  const asked = page.waitForRequest(list)
  await signInOnPhone(page, 'owner')
  await asked
  await caughtUp(page)
  expect(await page.locator('#orders-list').innerText()).toContain('Загружаем ваши объекты…')
  breakOff.open()
  await page.getByText('Список объектов пока не получен').waitFor()
  expect(await page.getByText('Сохранённых смет пока нет.').count()).toBe(0)

  // A company whose orders did not come whole must not read that it has none, either.
  await page.unroute(list)
  const comeTorn = createGate()
  await page.route(/\/api\/admin\/estimates/, async (route) => {
    await comeTorn.opened
    const response = await route.fetch()
    const answer = await response.json()
    // Takes the rooms out of every order. The address pattern also covers requests for a single
    // order, and flat() makes a list of either answer: a list stays one, a single order becomes a
    // list of one.
    for (const order of [answer.estimates ?? answer.estimate].flat()) delete order.rooms
    await route.fulfill({ response, json: answer })
  })
  await page.getByRole('button', { name: 'Загрузить список ещё раз' }).click()
  // The gate is still closed here, so that the loading message is seen again before the torn
  // answer comes.
  await page.getByText('Загружаем ваши объекты…').first().waitFor()
  comeTorn.open()
  await page.getByText('Список объектов пока не получен').waitFor()
})

test('the measurement date is chosen with the keyboard alone', async () => {
  const { page } = await openOrders()
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  const button = page.getByRole('button', { name: 'Дата замера: не указана' })
  const field = page.locator('#customer-date')
  await button.press('Enter')
  await page.keyboard.press('Escape')
  // Escape leaves the calendar without choosing, although a day had the focus.
  expect(await field.inputValue()).toBe('')
  // Set without an event, so the calendar has to read the field at the moment it opens.
  await field.evaluate((input: HTMLInputElement) => {
    input.value = '2026-12-31'
  })
  await page.locator('#customer-date-picker').press('Enter')
  // One day on from 31 December 2026 crosses both the month and the year.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  expect(await field.inputValue()).toBe('2027-01-01')
  const shown = page.getByRole('button', { name: 'Дата замера: 1 января 2027 г.' })
  // The button has a new name after the choice, yet the focus must be back on it.
  expect(await shown.evaluate((element) => element.matches(':focus'))).toBe(true)
})

test('a page left open overnight does not take yesterday’s orders for today’s', async () => {
  const { page, cards } = await openOrders()
  const date = site.service.records.list('estimates')[0]?.document.customer.date
  const lookAtNoon = async (daysLater: number) => {
    // Noon in the zone +03:00 on the order's date, moved on by whole days of 86,400,000 ms.
    await page.clock.setFixedTime(Date.parse(`${date}T12:00+03:00`) + daysLater * 86_400_000)
    // The date has changed without a reload; coming back to the page is what makes it look at the
    // day again.
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  }
  await cards.first().waitFor()
  await lookAtNoon(0)
  await page.getByRole('button', { name: 'Сегодня' }).click()
  expect(await cards.count()).toBeGreaterThan(0)
  await lookAtNoon(100)
  // The filter is still on, but a hundred days later none of the orders is of that day.
  expect(await cards.count()).toBe(0)
})

test('a new order of today comes to the top when its list is looked at, and not under a finger', async () => {
  const { page, context, cards } = await openOrders()
  await cards.first().waitFor()
  const measureElsewhere = async (name: string) => {
    // A date that no demo order has: it also tells at the end which orders to remove, since the
    // service gives them their ids.
    const estimate = { customer: { name, date: '2099-01-01' }, rooms: [], commonItems: [] }
    const data = { moduleKey: MODULE, estimate }
    await context.request.post(`${site.web}/api/admin/estimates`, { data })
    // Listens before the event that causes the request, and then lets the page work the answer in.
    const listed = page.waitForResponse(/estimates\?module=/)
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await listed
    await caughtUp(page)
  }
  await measureElsewhere('Первая')
  await expect.poll(() => cards.first().innerText()).toContain('Первая')
  // A tap in the search means that somebody is using the list, so the next order must not push the
  // cards down under the finger.
  await page.getByLabel(/^Поиск/).tap()
  await measureElsewhere('Вторая')
  // The second order waits in the closed group, whose cards are made only when it opens.
  await page.getByText(/^Остальные заказы/).click()
  await expect.poll(() => cards.last().innerText()).toContain('Вторая')
  expect(await cards.first().innerText()).toContain('Первая')
  // The page counts as looked at anew, and only now may the order of the cards change.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => cards.first().innerText()).toContain('Вторая')
  const { records } = site.service
  for (const { id, document } of records.list('estimates'))
    if (document.customer.date === '2099-01-01') records.remove('estimates', id)
})

test('nothing goes out to a client that was changed elsewhere and seen by nobody here', async () => {
  const { page, context, cards } = await openOrders()
  await cards
    .filter({ hasText: 'Соколов' })
    .locator('.estimate-order-open')
    .first()
    .dispatchEvent('click')
  await page.waitForURL(/estimate=/)
  const id = estimateIn(page)
  const address = page.locator('#customer-address')
  // Counts in the service's records at each call, since the page's message alone would not prove
  // that nothing was released.
  const versions = () =>
    site.service.records.list('estimate-releases').filter(({ estimateId }) => estimateId === id)
  const before = versions().length

  // The open page still holds the version from before this change.
  await changeElsewhere(context.request, id, { address: 'Садовая, 12' })
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('client'))
  const release = page.getByRole('button', { name: 'Зафиксировать смету и получить ссылку' })
  const answer = page.locator('#estimate-release-status')
  await release.click()
  await answer.getByText(/Открыта новая версия \d+: проверьте её/).waitFor()
  // The first press released nothing but brought the new version into the form. The second one
  // goes through, because that version is now before the person's eyes.
  expect([versions().length, await address.inputValue()]).toEqual([before, 'Садовая, 12'])
  await release.click()
  await answer.getByText('Версия зафиксирована.').waitFor()
  expect(versions().length).toBe(before + 1)

  await changeElsewhere(context.request, id, { address: 'Садовая, 14' })
  // Now both sides have changes: input here that is not yet stored, and an address from elsewhere.
  // The answer is another one, but again no version may be made.
  await page.locator('#estimate-notes').evaluate((field: HTMLTextAreaElement) => {
    field.value = 'Ключи у соседей'
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await release.click()
  await answer.getByText('Смета изменилась. Сохраните правки и повторите.').waitFor()
  // The count is still that of the one release made above, and the other person's address has come
  // into the form.
  expect([versions().length, await address.inputValue()]).toEqual([before + 1, 'Садовая, 14'])

  await changeElsewhere(context.request, id, { address: 'Садовая, 21' })
  const print = page.locator('#print-link')
  // Printing keeps the same rule as the link: the first press shows what has changed, and the next
  // one opens the paper.
  await print.dispatchEvent('click')
  await page
    .getByRole('status')
    .getByText(/Открыта новая версия/)
    .first()
    .waitFor()
  expect(await address.inputValue()).toBe('Садовая, 21')
  await expect.poll(() => context.pages().length).toBe(1) // No empty tab covers the message.
  // The new tab is awaited before the press that opens it, or its event could be missed.
  const paper = context.waitForEvent('page')
  await print.dispatchEvent('click')
  await (await paper).waitForURL(/estimate-print/)
})

test('who comes back to an order types over what others have made of it, not over its old version', async () => {
  const { page, context, cards } = await openOrders()
  await cards.first().getByRole('button').first().click()
  await page.waitForURL(/estimate=/)
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  const id = estimateIn(page)
  await changeElsewhere(context.request, id, { address: 'Речная, 7' })
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  // Typing may begin only after the other person's change has arrived; it is then made on top of
  // the new version.
  await saveStatus(page, /^Обновлено с сервера/)
  await page.getByLabel('Телефон', { exact: true }).fill('+7 900 000-00-07')
  await saveStatus(page, /^Сохранено/)
  const stored = site.service.records.find('estimates', id)
  // Both must be stored. If the page had sent its old version with the new phone number, the
  // address from elsewhere would be lost.
  expect(stored?.document.customer).toMatchObject({
    address: 'Речная, 7',
    phone: '+7 900 000-00-07',
  })
})

test('the total that was read aloud is not found in the next order', async () => {
  const { page, cards } = await openOrders()
  // Reads the text content, which needs no visible element.
  const said = () => page.locator('#summary-said').textContent()
  await cards.first().getByRole('button').first().click()
  await page.getByText('Скидка и аванс').first().click()
  await page.getByText('В процентах', { exact: true }).click()
  await page.getByLabel('Скидка, %').fill('10')
  await expect.poll(said).toMatch(/^Итого: \d/)
  await page.getByRole('button', { name: '‹ Смета' }).click()
  await page.getByRole('button', { name: '‹ Объекты' }).click()
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  // Read once and without waiting: the old total must already be gone when the new order opens.
  expect(await said()).toBe('')
})

test('what others change waits on the phone until a begun form is left, and new prices come with it', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await page.clock.install()
  await signInOnPhone(page, 'anna')
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('rooms'))
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  const card = page.locator('.estimate-room').last()
  await page.getByRole('tab', { name: 'Смета' }).click()
  await card.getByText('+ Добавить', { exact: true }).click()
  await card.getByRole('button', { name: '+ Своя строка' }).click()
  const lines = card.locator('[data-role="label"]')
  const count = await lines.count()
  // Asks the service whether the added room has arrived, so that what follows does not depend on a
  // save still under way.
  const isSent = () =>
    site.service.records
      .find('estimates', estimateIn(page))
      ?.document.rooms.some(({ name }) => name === 'Помещение 2')
  await expect.poll(isSent).toBe(true)
  await page.locator('.ui-sync[data-state="ok"]').waitFor() // The phone knows, too, that all is sent.
  await page.getByRole('tab', { name: 'Замер' }).click()
  // This begins the form that must stay untouched: a length without the rest of its measures.
  await card.getByLabel('Длина').first().fill('520')

  const module = site.service.state.modules.find(({ key }) => key === MODULE)
  const line = module?.prices.catalog.roomItems[0]
  if (!module || !line) throw new Error('The demo company has no prices')
  // Kopecks: 71,100 of them are the 711 ₽ expected at the very end. Prices and company name are
  // changed in the service's own state, past every page.
  line.unitPriceKopecks = 71_100
  module.profile.companyName = 'Потолки и точка'
  await signIn(site, context, 'owner')
  await changeElsewhere(context.request, estimateIn(page), { address: 'Новая, 3' })
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  // The list already shows the new address, so the phone has the change; from here on it is only
  // the open form that must wait for it.
  await page.locator('.estimate-order-card', { hasText: 'Новая, 3' }).waitFor({ state: 'attached' })
  await page
    .locator('#estimate-eyebrow', { hasText: 'ПОТОЛКИ И ТОЧКА' })
    .waitFor({ state: 'attached' })
  const lookAgain = async () => {
    // Runs the timers by which a waiting change could come in, so that an unchanged form below
    // proves something.
    await page.clock.runFor(600)
    await caughtUp(page)
  }
  await lookAgain()
  expect(await card.getByLabel('Длина').first().inputValue()).toBe('520')
  await card.getByLabel('Длина').first().fill('')
  // Now the length is empty and only the shape was chosen. That too is a begun form: a redraw
  // would bring the old shape back and hide the diameter.
  await card.getByRole('button', { name: 'Круг', exact: true }).first().click()
  await lookAgain()
  expect(await card.getByLabel('Диаметр').first().isVisible()).toBe(true)
  await card.getByRole('button', { name: 'Прямоугольник' }).first().click()
  await lookAgain()
  // The added line is still there once and was not lost either.
  expect(await lines.count()).toBe(count)

  // Showing another screen leaves the room's form, and that lets the waiting change in.
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  await saveStatus(page, 'Обновлено с сервера')
  expect(await page.locator('#customer-address').inputValue()).toBe('Новая, 3')
  await card.evaluate(({ dataset }) =>
    window.KORVANT_ESTIMATE_MENU?.openRoom(dataset.roomId as string),
  )
  await page.getByRole('tab', { name: 'Смета' }).click()
  await card.getByText('+ Добавить', { exact: true }).click()
  // A line taken from the catalog must now carry the price that came with the update.
  await card.getByRole('button', { name: line.label, exact: true }).click()
  expect(await card.locator('[data-role="price"]').last().inputValue()).toBe('711')
})
