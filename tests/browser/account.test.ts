/*
 * Drives sign-in, invitations, prices, the logo and the sending of estimates through the pages of
 * a test site, and checks both what people see and what the service has stored. Tests write into
 * site.service.state as if somebody else had changed an account or a price, then fire a focus or
 * online event that makes the page ask the server again. Gates and routes hold, lose or alter
 * chosen requests, which fixes an order of events that would otherwise be left to chance. Some
 * tests put back what they changed in the service's state, as it outlives their pages.
 */
import { buffer } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { beginDrawing, customerName, ordersOf, saveStatus } from './estimate-page.ts'
import {
  caughtUp,
  createGate,
  holdRequests,
  LAPTOP,
  MODULE,
  openPage,
  PHONE,
  signIn,
  signInOnPhone,
  useSite,
} from './site.ts'

const site = useSite()

async function open(address: string, options: typeof LAPTOP = PHONE) {
  const opened = await openPage(site, address, options)
  // Once a page has a dialog listener, the listener has to answer: an unanswered question would
  // block the page. Every question is accepted here, so tests that read its words only need to
  // wait for the same event.
  opened.page.on('dialog', (question) => void question.accept())
  return { ...opened, whatLeaked: watch(opened.page) }
}

async function openAsOwner() {
  const opened = await open(site.blank, LAPTOP)
  // The sign-in belongs to the browser context, so it is done before the estimate page loads, and
  // that page starts with the owner signed in.
  await signIn(site, opened.context, 'owner')
  await opened.page.goto(`${site.web}/estimate.html`)
  return opened
}

/** Answers which of the secrets reached the console, an address, the page's text or its storage. */
function watch(page: Page) {
  // Console messages and addresses gather here from the moment of watching. Storage and the
  // visible text are added only when the returned function is called, so what they held earlier
  // and lost again is not noticed.
  const seen: string[] = []
  page.on('console', (message) => seen.push(message.text()))
  page.on('request', (request) => seen.push(request.url()))
  return async (secrets: string[]) => {
    const stored = await page.evaluate(() =>
      // The simulated phone has its secure store in local storage: secrets belong there, so it is left out.
      Object.entries({ ...localStorage, ...sessionStorage, 'phone-vault': '' }),
    )
    seen.push(JSON.stringify(stored), await page.locator('body').innerText())
    return secrets.filter((secret) => seen.join('\n').includes(secret))
  }
}

async function openScreen(page: Page, name: RegExp) {
  // Before the page has started its navigation may not exist yet, and the optional call after this
  // would then silently open nothing.
  await page.locator('.estimate-app').waitFor() // The page has started.
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name }).click()
}

const saved = (page: Page) => saveStatus(page, /^Сохранено/)

/**
 * These bytes are no picture. Each use adds the type it claims, so the page can accept the file by
 * its type while the service still refuses its content.
 */
const LOGO = { name: 'logo', buffer: Buffer.from('logo') }

test('an invited employee prices new lines alone, and loses nothing typed when shut out', async () => {
  const owner = await openAsOwner()
  await openScreen(owner.page, /^Сотрудники/)
  await owner.page.getByRole('button', { name: 'Пригласить корванта' }).click()
  const link = await owner.page.getByLabel('Ссылка приглашения').inputValue()

  const { page, errors, whatLeaked } = await open(link)
  await page.getByPlaceholder('Ваш личный логин').fill('vera')
  await page.getByPlaceholder('Ваш пароль').fill('vera-secret')
  await page.getByLabel('Ваше имя').fill('Вера Ильина')
  await page.getByRole('button', { name: 'Принять приглашение' }).click()
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  // The used invitation must be gone from the address, where a reload or a copied link would carry
  // it on.
  expect(page.url()).not.toContain('invite')

  // The employee comes back by the used link: it still stands in the owner's message, and she knows no other way in.
  const { page: again } = await open(link)
  await again.getByPlaceholder('Ваш личный логин').fill('vera')
  // With a used link even a wrong password is answered with words about the invitation. The same
  // form then offers the ordinary sign-in, which works with the right password.
  await again.getByPlaceholder('Ваш пароль').fill('wrong-secret')
  await again.getByRole('button', { name: 'Принять приглашение' }).click()
  await again.getByText('Приглашение уже использовано или истекло.').waitFor()
  await again.getByPlaceholder('Ваш пароль').fill('vera-secret')
  await again.getByRole('button', { name: 'Войти', exact: true }).click()
  await again.getByRole('button', { name: '+ Новый замер' }).waitFor()
  // An employee who is signed in already needs neither her password nor a new invitation.
  await again.goto(link)
  // Setting a value by script fires no event, so the input event is sent by hand. It begins an
  // estimate without a sign-in, the very one that the later message says was left behind.
  await again.locator('#customer-name').evaluate((field: HTMLInputElement) => {
    field.value = 'Петрова'
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await again.getByPlaceholder('Ваш личный логин').fill('vera')
  await again.getByRole('button', { name: 'Принять приглашение' }).click()
  await again.getByText(/^Вы уже вошли: Вера Ильина.*Смета, начатая без входа, осталась/).waitFor()
  await again.getByRole('button', { name: '+ Новый замер' }).waitFor()

  const addLine = async () => {
    await page.getByText('+ Добавить', { exact: true }).click()
    await page.getByRole('button', { name: /^Полотно/ }).click()
  }
  // The values come in the order of the lines, so the result also shows which line got which
  // price.
  const prices = () =>
    page
      .locator('[data-role="price"]')
      .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value))
  await page.getByLabel('Название объекта / клиент').fill('Иванова')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Смета' }).click()
  await addLine()
  await openScreen(page, /^Мои цены/)
  // The price is typed with a comma, as on a Russian keyboard, and comes back in the estimate's
  // field as 700.55.
  await page.getByLabel('Полотно, ₽/м²').fill('700,55')
  await page.getByRole('button', { name: 'Сохранить цены' }).click()
  await page.getByText('Цены сохранены.').waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  // A phone asks for the company's code at the sign-in, and the invitation did not name it.
  await page.getByText(`Код компании для входа на телефоне: ${MODULE}`).waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  await addLine()
  // A line takes its price at the moment it is added: the first keeps the company's 690, and only
  // the second has the employee's new price.
  expect(await prices()).toEqual(['690', '700.55'])
  await saved(page)
  expect(errors).toEqual([])

  // The owner shuts the employee out while she is typing.
  await owner.page.getByRole('button', { name: 'Назад' }).click()
  await owner.page.getByRole('button', { name: /^Сотрудники/ }).click()
  await owner.page.getByLabel('Действия: Вера Ильина').click()
  // The list of employees is held back until the gate opens and then fails. So the screen has to
  // show the closed access from the answer to the disabling alone.
  const list = createGate()
  await owner.page.route('**/api/company/team', (route) => list.opened.then(() => route.abort()))
  // Only the first attempt is lost; the second press of the same button reaches the service.
  await owner.page.route('**/disable', (route) => route.abort(), { times: 1 })
  await owner.page.getByRole('button', { name: 'Отключить' }).click()
  // The request was lost, so nobody knows yet whether the employee is shut out.
  await owner.page.getByText('Не удалось связаться с сервером.').waitFor()
  await owner.page.getByRole('button', { name: 'Отключить' }).click()
  await owner.page
    .getByText(/^Доступ закрыт на всех устройствах.* Общий вход компании остался открыт\.$/)
    .waitFor()
  await owner.page.getByRole('button', { name: 'Пригласить корванта' }).click()
  await owner.page.getByText('Отправьте ссылку корванту.').waitFor()
  // The failure of the list arrives late, when the invitation already stands there. It has to join
  // those words, not replace them, or the owner would lose sight of what to do with the link.
  list.open()
  await owner.page.getByText(/^Отправьте ссылку корванту.* Нет связи · список/).waitFor()
  const shutOut = owner.page.locator('.company-team-member', { hasText: 'Вера Ильина' })
  expect(await shutOut.innerText()).toMatch(/доступ закрыт$/)
  // This is typed after the access was closed but before the page knows it. The focus event then
  // makes the page ask, and the input must outlive the refusal.
  await page.locator('[data-role="price"]').first().fill('555')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByText('Вход завершён сервером.').waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  // Whoever has no access any more must not find the client's name on the page, though the unsaved
  // input is still kept for later.
  expect(await page.locator('body').innerText()).not.toContain('Иванова')

  const vera = site.service.state.accounts.find(({ login }) => login === 'vera')
  // The account is opened again directly in the service, so that the employee can sign in and ask
  // for her input.
  if (vera) vera.disabledAt = null
  await page.getByRole('button', { name: 'Аккаунт' }).click()
  await page.getByPlaceholder('Ваш пароль').fill('vera-secret')
  await page.getByRole('button', { name: 'Войти', exact: true }).click()
  // The employee's estimate has opened again by itself, and offers her unsaved input.
  await page.getByRole('button', { name: 'Восстановить' }).click()
  // 555 was typed while she was already shut out, and it is back together with the older line.
  expect(await prices()).toEqual(['555', '700.55'])
  expect(await whatLeaked(['vera-secret'])).toEqual([])
})

test('an invitation stands there whoever is signed in, and lets in who has an account already', async () => {
  const { page, context } = await open(site.blank)
  await signIn(site, context, 'owner')
  // The request shares the context's cookies, so the invitation is made in the owner's name
  // without going through the screen.
  const answer = await context.request.post(`${site.web}/api/company/invitations`)
  await page.goto(`${site.web}${(await answer.json()).path}`)
  // Exact names matter, because a name is otherwise matched as a part of a longer one.
  const [accept, signInButton] = ['Принять приглашение', 'Войти'].map((name) =>
    page.getByRole('button', { name, exact: true }),
  ) as [Locator, Locator]
  await page.getByPlaceholder('Ваш личный логин').fill('anna')
  await page.getByPlaceholder('Ваш пароль').fill('demo-anna')
  await page.getByLabel('Ваше имя').fill('Анна')
  // The sign-in is not offered at first; it appears after the invitation was refused for a login
  // that exists.
  expect(await signInButton.isVisible()).toBe(false)
  const other = await context.newPage()
  await other.goto(site.blank)
  // A broadcast reaches other tabs of the same site, so this stands for a sign-in elsewhere. The
  // form must survive it: what was typed before is sent after it.
  await other.evaluate(() => new BroadcastChannel('company-session').postMessage('session'))
  await caughtUp(page)
  // A service may refuse a login that is taken with another status.
  await page.route('**/invitations/accept', async (route) => {
    // The request really reaches the service and its answer keeps its body; only the status
    // becomes 400. The page therefore has to know the case by more than the status.
    await route.fulfill({ response: await route.fetch(), status: 400 })
  })
  await accept.click()
  await page.getByText('Такой логин уже занят.').waitFor()
  // A refused invitation stays usable: its button and its address are still there, in case another
  // login is tried.
  expect([await accept.isVisible(), page.url().includes('invite=')]).toEqual([true, true])
  await signInButton.click()
  await page.getByText('Кухня, Марина Белова').first().waitFor()
  // The invitation screen's own step in the history still had the invitation in its address.
  await page.goBack()
  await expect.poll(() => page.url()).not.toContain('invite')
  // After going back, a fresh load must lead to the orders and not to the invitation again.
  await page.reload()
  await page.getByText('Кухня, Марина Белова').first().waitFor()
})

test('what was typed and drawn waits for its own person, whoever signs in from another tab', async () => {
  const { page, context } = await open(site.blank)
  await signIn(site, context, 'anna')
  await page.goto(`${site.web}/estimate.html`)
  const listArrives = createGate()
  const sent: string[] = []
  // The first request to create the estimate gets lost; the next one first looks for it in a list that takes its time.
  await page.route(/\/api\/admin\/estimates(\?|$)/, async (route) => {
    sent.push(route.request().method())
    // The condition holds from the first POST until the second. A GET before any POST passes, the
    // first POST is lost, a GET after it waits at the gate, and from the second POST on everything
    // passes again.
    if (sent.filter((method) => method === 'POST').length === 1) {
      if (sent.at(-1) === 'POST') return route.abort()
      await listArrives.opened
    }
    await route.continue()
  })
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Только Анны')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await beginDrawing(page)
  const saveAgain = async () => {
    // Each poll fires the event anew, which urges the page to try its saving again.
    await page.evaluate(() => void dispatchEvent(new Event('online')))
    return sent.slice(sent.indexOf('POST'))
  }
  await expect.poll(saveAgain).toContain('GET')

  const other = await context.newPage()
  other.on('dialog', (question) => void question.accept())
  await other.goto(`${site.web}/estimate.html`)
  // A dispatched click needs no visible button, so the menu that holds it can stay closed.
  const signOutThere = () => other.locator('#module-logout-button').dispatchEvent('click')
  const signInThere = async (login: string) => {
    await other.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
    await other.getByPlaceholder('Ваш личный логин').fill(login)
    await other.getByPlaceholder('Ваш пароль').fill(`demo-${login}`)
    await other.getByPlaceholder('Ваш пароль').press('Enter')
  }
  await other.locator('.estimate-order-card').first().waitFor()
  await signOutThere()
  await page.getByText('Вход завершён. Войдите снова.').waitFor()
  // The drawing must not stay open for the next person who signs in at this browser.
  expect(await page.locator('.contour-editor-overlay').count()).toBe(0)
  await signInThere('owner')
  await page.getByText('владелец компании').waitFor({ state: 'attached' })
  // The gate opens only now that the page knows the owner. The search begun for the employee is
  // thus answered in somebody else's session, and must not save her estimate there.
  listArrives.open()
  await page.locator('.estimate-order-card').first().waitFor({ state: 'attached' })
  await signOutThere()
  await signInThere('anna')
  await page.getByRole('button', { name: 'Восстановить' }).click()
  await saved(page)
  const { accounts } = site.service.state
  const authors = ordersOf(site, 'Только Анны').map(
    ({ createdBy }) => accounts.find(({ id }) => id === createdBy)?.login,
  )
  // One author means one stored estimate: nothing was created in the owner's name, and the
  // repeated saving made no second copy.
  expect(authors).toEqual(['anna'])
})

test('who owns the company no longer is out of others’ orders at once', async () => {
  const anna = site.service.state.accounts.find(({ login }) => login === 'anna')
  if (!anna) throw new Error('The demo company lacks Anna')
  // The employee is made an owner before signing in, since the order opened next belongs to a
  // colleague. Taking the role away while it is open is what the test is about.
  anna.role = 'owner'
  const { page, context } = await open(site.blank)
  await signIn(site, context, 'anna')
  await page.goto(`${site.web}/estimate.html`)
  await page.getByText('Детская, Рустам Алиев').first().click()
  await page.getByText('Версии и ссылки для клиента').waitFor()
  anna.role = 'estimator'
  // The event makes the page ask again, and the open order is then refused like one that does not
  // exist.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await saveStatus(page, /^Смета не найдена/)
  await page.getByText('Кухня, Марина Белова').first().waitFor()
  expect(await page.locator('body').innerText()).not.toContain('Рустам Алиев')
})

test('a logo that is taken stands under no words about the one before', async () => {
  const { page } = await openAsOwner()
  await openScreen(page, /^Компания/)
  await page.getByRole('button', { name: 'Загрузить логотип' }).waitFor()
  const line = page
    .getByRole('status')
    .filter({ hasText: 'Выберите PNG, JPEG или WebP до 300 КБ.' })
  const choose = (mimeType: string) =>
    page.locator('input[name=logo]').setInputFiles({ ...LOGO, mimeType })
  await choose('image/gif')
  await line.waitFor()
  await choose('image/png')
  await page.getByText('Логотип выбран.').waitFor()
  // Counting does not wait, so the words about the new logo are awaited first. Only then does the
  // missing hint prove that it was replaced.
  expect(await line.count()).toBe(0)
})

test('a new logo, and prices taken anew, are not called saved for what others have saved meanwhile', async () => {
  const module = site.service.state.modules.find(({ key }) => key === MODULE)
  const anna = site.service.state.accounts.find(({ login }) => login === 'anna')
  if (!module || !anna) throw new Error('The demo company lacks people')
  const { page, context } = await openAsOwner()
  await openScreen(page, /^Компания/)
  // The field is picked only once it is enabled, so the file is not given to a form that is still
  // loading.
  await page.locator('input[name=logo]:enabled').setInputFiles({ ...LOGO, mimeType: 'image/png' })
  await page.getByText('Логотип выбран.').waitFor()
  const save = page.getByRole('button', { name: 'Сохранить реквизиты' })
  const fail = { status: 500, json: { error: 'Сбой.' } }
  // Only the first saving fails on the way. The second goes to the service, whose complaint about
  // the picture proves that the chosen logo was sent along again.
  await page.route('**/api/company/profile', (route) => route.fulfill(fail), { times: 1 })
  await save.click()
  await page.getByText('Сбой.').waitFor()
  await save.click()
  await page.getByText('Выберите логотип PNG').waitFor() // It goes out again, and is no picture.
  // This is what a saving from another window leaves behind: a logo and a higher revision. The
  // page still holds the older revision, so its next saving has to be refused and not reported as
  // done.
  module.profile.revision += 1
  module.profile.logoDataUrl = 'data:image/png;base64,'
  await save.click()
  await page.getByText('Реквизиты изменены в другом окне. Откройте экран заново.').waitFor()

  await signIn(site, context, 'anna')
  await page.reload()
  await openScreen(page, /^Мои цены/)
  await page.getByRole('button', { name: 'Обновить цены' }).waitFor()
  // The employee's prices get their first revision after the screen has loaded. The press that
  // follows starts from a state that is outdated by then.
  module.personalPrices.push({ accountId: anna.id, revision: 1, prices: [] })
  await page.getByRole('button', { name: 'Обновить цены' }).click()
  await page.getByText('Цены изменены в другом окне. Откройте экран заново').waitFor()
  module.personalPrices.pop()
})

test('a price file that nobody changed changes nothing', async () => {
  const { page, errors } = await openAsOwner()
  await openScreen(page, /^Цены компании/)
  const module = site.service.state.modules.find(({ key }) => key === MODULE)
  // A copy is needed, as the service may change the object in place and the comparison would then
  // hold for any result.
  const before = structuredClone(module?.prices)
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Выгрузить XLSX' }).click()
  const file = await buffer(await (await download).createReadStream())
  // The capital letters and the empty type leave only the ending of the name to tell what the file
  // is, whatever its case.
  await page
    .getByLabel('Загрузить CSV / XLSX')
    .setInputFiles({ name: 'ЦЕНЫ.XLSX', mimeType: '', buffer: file })
  await page.getByText('Файл проверен.').waitFor()
  await page.getByRole('button', { name: 'Сохранить цены' }).click()
  await page.getByText('Цены сохранены.').waitFor()
  // Saving raises the revision by one, from 4 to 5 for instance. Everything else has to come back
  // from the file as it was exported.
  expect(module?.prices).toEqual({ ...before, revision: (before?.revision ?? 0) + 1 })
  // New input takes the message away, because what stands in the form now is not what was saved.
  await page.getByLabel('Полотно, ₽/м²').fill('-3')
  expect(await page.getByText('Цены сохранены.').count()).toBe(0)
  expect(errors).toEqual([])
})

test('a price file in another currency than the stored one says what it takes from the employees', async () => {
  const { page } = await openAsOwner()
  await openScreen(page, /^Цены компании/)
  const module = site.service.state.modules.find(({ key }) => key === MODULE)
  const { prices, personalPrices } = structuredClone(module) ?? {}
  let files = 0
  const load = async (currency: string) => {
    // Each file names its work by its own number. Waiting for that label proves that this file is
    // in the form, and not the one before.
    files += 1
    const csv = `Тип;ID;Название;Единица;Количество;Цена;Валюта;Описание;Инструкция
Работа в помещении;;Полотно ${files};м²;Площадь;10;${currency};;
Решение;;Сатин;;;;;Мягкий блеск;Сатин`
    // The wait starts before the file is chosen, or the question could come and go unnoticed. The
    // listener set on opening the page accepts it.
    const question = page.waitForEvent('dialog')
    await page
      .getByLabel('Загрузить CSV / XLSX')
      .setInputFiles({ name: 'prices.csv', mimeType: '', buffer: Buffer.from(csv) })
    const message = (await question).message()
    await page.getByLabel(`Полотно ${files}, `).click() // The form takes input again by then.
    return message
  }
  // Both patterns end with $, so the one without the warning fails if the warning follows the same
  // words.
  const warning = /«Сохранить цены»\. Валюта другая: личные цены сотрудников будут очищены\.$/
  expect(await load('USD')).toMatch(warning)
  expect(await load('USD')).toMatch(warning) // A loaded file is not saved yet: the currency still differs.
  expect(await load('RUB')).toMatch(/«Сохранить цены»\.$/)
  // The comparison is with the stored currency, not with the form. Once USD is saved, a file in
  // RUB, which brought no warning before, brings one.
  await load('USD')
  await page.getByRole('button', { name: 'Сохранить цены' }).click()
  await page.getByText('Цены сохранены.').waitFor()
  expect(await load('RUB')).toMatch(warning)
  // Saving in another currency has cleared the employees' own prices, so both parts are put back
  // as they were copied at the start.
  Object.assign(module ?? {}, { prices, personalPrices })
})

test('a slip in a price is never saved as no price, also when the list is drawn anew', async () => {
  const { page } = await openAsOwner()
  await openScreen(page, /^Цены компании/)
  const module = site.service.state.modules.find(({ key }) => key === MODULE)
  const before = structuredClone(module?.prices)
  const price = page.getByLabel('Полотно, ₽/м²')
  expect(await price.inputValue()).toBe('690,00')
  await price.click({ position: { x: 4, y: 4 } }) // The press lands before the first digit.
  await page.keyboard.type('10000000.00')
  // What is typed replaces the old price as a whole; joined to it, the field would also hold
  // 690,00.
  expect(await price.inputValue()).toBe('10000000.00')
  // No overflow means that a price of this length can be read in full.
  expect(await price.evaluate((field) => field.scrollWidth - field.clientWidth)).toBe(0)
  await price.fill('712,555')
  // Adding a line draws the list anew. The three decimals are no valid price, and must stay as
  // typed instead of turning into an empty field.
  await page.getByRole('button', { name: '+ Общая работа' }).click()
  expect(await price.inputValue()).toBe('712,555')
  await page.getByRole('button', { name: 'Сохранить цены' }).click()
  // The field with the slip gets the focus, so that the person sees which price stopped the
  // saving.
  expect(await price.evaluate((field) => field.matches(':focus:invalid'))).toBe(true)
  expect(module?.prices).toEqual(before)
})

test('work made without an account is copied into it, and sent when it is chosen', async () => {
  const { page, errors, whatLeaked } = await open(`${site.phone}/estimate.html`)
  // The list of orders offers the sign-in; whoever begins without one can still do it later.
  await page.getByRole('button', { name: 'Войти в компанию' }).click()
  await page.getByLabel('Код компании').waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Петров')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await saved(page)
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByLabel('Код компании').fill(`${MODULE} `) // A phone's keyboard ends a word with a space.
  await page.getByLabel('Логин сотрудника').fill('anna')
  await page.getByLabel('Старые локальные сметы и фото').selectOption('copy')
  const password = page.getByRole('textbox', { name: 'Пароль' })
  // The first password belongs to another login, which gives a refusal and leaves the form open
  // for a second attempt.
  await password.fill('demo-boris')
  await password.press('Enter')
  await page.getByText('Неверный логин или пароль.').last().waitFor()
  // splice(0) reads the list and empties it at once. The expected 401 is thereby used up, and the
  // check at the end sees only later errors.
  expect(errors.splice(0)).toEqual([expect.stringContaining('401')])
  await password.fill('demo-anna')
  // The sign-in loads the page again. Waiting is set up before the key is pressed, so a quick load
  // is not missed.
  const reloaded = page.waitForEvent('load')
  await password.press('Enter')
  await reloaded
  // Newer orders of the company may stand above this one by now.
  await page.getByText('Петров').first().waitFor({ state: 'attached' })

  const isSent = () => ordersOf(site, 'Петров').length > 0
  await openScreen(page, /^Синхронизация/)
  await page.getByRole('button', { name: /^Отправить сметы и фото.*\(1\)$/ }).click()
  // Opening the list to choose from must send nothing yet; only ticked estimates go out.
  expect(isSent()).toBe(false)
  await page.getByRole('checkbox', { name: 'Петров' }).check()
  await page.getByRole('button', { name: 'Отправить выбранные' }).click()
  await page.getByText('Поставлено в очередь и отправлено: 1.').last().waitFor()
  expect(isSent()).toBe(true)
  // The search for leaks leaves this store out, so the token is read here and then looked for in
  // every other place.
  const vault = await page.evaluate(() => localStorage.getItem('phone-vault') ?? '')
  const token = /"refreshToken":"([^"]+)/.exec(vault)?.[1] ?? ''
  // The token has to be found first, or the search after this would prove nothing about it.
  expect(token).not.toBe('')
  expect(await whatLeaked(['demo-anna', 'demo-boris', token])).toEqual([])

  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.closeAll())
  await page
    .getByRole('button', { name: /Петров/ })
    .first()
    .click()
  const leaveOrder = page.getByRole('button', { name: '‹ Объекты' })
  await leaveOrder.waitFor()
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByText('Для поддержки').click()
  await page.getByRole('button', { name: 'Обновить данные компании' }).click()
  // After the reload the same order has to stand open, not the list.
  await leaveOrder.waitFor() // The page has been loaded anew.
  expect(errors).toEqual([])
})

test('whom the company has shut out finds no client on the phone, though its address names an order', async () => {
  const { page } = await open(`${site.phone}/estimate.html`)
  await signInOnPhone(page, 'boris')
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  // The name is read while there is still access, to have something to look for afterwards.
  const client = await customerName(page).inputValue()
  const boris = site.service.state.accounts.find(({ login }) => login === 'boris')
  if (boris) boris.disabledAt = new Date().toISOString()
  await page.evaluate(() => void dispatchEvent(new Event('online')))
  const reason = page.getByText('Вход завершён сервером.').first()
  await reason.waitFor()
  // The address still names the order, so loading it anew must not bring the client back.
  await page.reload()
  await reason.waitFor()
  await page.locator('#estimate-eyebrow', { hasText: 'ТАВЕЛОН' }).waitFor({ state: 'attached' })
  await page.locator('.estimate-order-card').first().waitFor({ state: 'attached' })
  // The page has to be complete before the client's name is looked for. In a half-drawn one the
  // name would be missing anyway, and the last check would pass for nothing.
  await caughtUp(page)
  await page.getByRole('button', { name: 'Назад' }).click()
  expect(await page.locator('body').innerText()).not.toContain(client)
  if (boris) boris.disabledAt = null
})

test('who signs out without a connection stays signed out, and is not taken for shut out', async () => {
  const { page, context } = await openAsOwner()
  await page.locator('.estimate-order-card').first().waitFor()
  const answerCheck = createGate()
  // The check of the session is held and later answered as signed out. It was asked before the
  // sign-out, so its late answer must not be taken for a removal by the company.
  await page.route('**/api/module-session', async (route) => {
    await answerCheck.opened
    await route.fulfill({ json: { loggedIn: false } })
  })
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.route('**/api/module-logout', (route) => route.abort())
  await page.locator('#module-logout-button').dispatchEvent('click')
  await page.getByText('Связи нет: вход на сервере закроется').waitFor({ state: 'attached' })
  // The wait is set before the gate opens, or the answer might pass unseen.
  const answered = page.waitForResponse('**/api/module-session')
  answerCheck.open()
  await (await answered).finished()
  await caughtUp(page)
  // From here on requests reach the server again, as if the connection had come back.
  await page.unrouteAll()
  expect(await page.locator('.estimate-company-locked').count()).toBe(0)

  const session = async () =>
    (await (await context.request.get(`${site.web}/api/module-session`)).json()).loggedIn
  // The server knows nothing of the sign-out yet, since that request was lost. The reload catches
  // up on it: the session is open before and closed after.
  expect(await session()).toBe(true)
  await page.reload()
  await page.getByText('Список смет появится после входа.').waitFor({ state: 'attached' })
  expect(await session()).toBe(false)
})

test('an estimate begun early takes the currency of the price list, and everybody their own prices', async () => {
  const { modules, accounts } = site.service.state
  const module = modules.find(({ key }) => key === MODULE)
  const [line] = module?.prices.catalog.roomItems ?? []
  const anna = accounts.find(({ login }) => login === 'anna')
  if (!module || !line || !anna) throw new Error('The demo company lacks people or prices')
  module.prices.currency = 'KZT'
  const prices = [{ id: line.id, unitPriceKopecks: 77_700 }]
  // The employee's own price is 77,700 kopecks, shown as 777, and comes before the price that the
  // company has for the same line.
  module.personalPrices.push({ accountId: anna.id, revision: 1, prices })

  const { page, context } = await open(site.blank)
  await signIn(site, context, 'anna')
  // The price list stays away until the returned function is called, so the estimate is begun
  // without prices.
  const letPricesCome = await holdRequests(page, '**/api/modules/*')
  await page.goto(`${site.web}/estimate.html`)
  const begin = async (name: string) => {
    await page.getByRole('button', { name: '+ Новый замер' }).click()
    await page.getByLabel('Название объекта / клиент').fill(name)
    await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
    await page.getByRole('tab', { name: 'Смета' }).click()
  }
  const priceOfNextLine = async () => {
    await page.getByText('+ Добавить', { exact: true }).click()
    await page.getByRole('button', { name: line.label, exact: true }).click()
    // Each call adds a line and reads the newest one. In a poll this goes on until a fresh line
    // has the expected price; the lines before it keep theirs.
    return page.locator('[data-role="price"]').last().inputValue()
  }
  await begin('Ранняя смета')
  expect(await priceOfNextLine()).toBe('')
  await saved(page)
  letPricesCome()
  await page.getByLabel('Цена, ₸').waitFor()
  expect(await priceOfNextLine()).toBe('777')
  await saved(page)
  const early = () => ordersOf(site, 'Ранняя смета')[0]
  // The currency has to arrive in the stored estimate too, not only in the label on the screen.
  await expect.poll(() => early()?.document.currency).toBe('KZT')

  line.unitPriceKopecks = 71_100
  // The owner has no price of their own here, so the company's price is expected from now on:
  // 71,100 kopecks give 711.
  await signIn(site, context, 'owner')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByText('владелец компании').waitFor({ state: 'attached' })
  await begin('Следующая смета')
  await expect.poll(priceOfNextLine).toBe('711')
  line.unitPriceKopecks = 72_200
  // Returning to the window is one occasion to fetch prices anew. The steps after it check others:
  // a new estimate, an opened one and a copy, each with a price of its own, so that an older list
  // cannot pass for a newer one.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await expect.poll(priceOfNextLine).toBe('722')
  line.unitPriceKopecks = 73_300
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await begin('Смета по новым ценам')
  await expect.poll(priceOfNextLine).toBe('733')

  const openRoom = async () => {
    await page.locator('.estimate-overview-room').first().click()
    await page.getByRole('tab', { name: 'Смета' }).click()
  }
  line.unitPriceKopecks = 74_400
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await page.getByText('Остальные заказы').click()
  await page.locator('.estimate-order-open', { hasText: 'Следующая смета' }).click()
  await openRoom()
  await expect.poll(priceOfNextLine).toBe('744')
  line.unitPriceKopecks = 75_500
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('home'))
  // The copy is made from the order's own menu, after the price has changed, and its next line
  // must have 755 and not the 744 of the estimate it came from.
  await page.getByLabel('Действия со сметой').click()
  await page.getByRole('button', { name: /^Дублировать/ }).click()
  await openRoom()
  await expect.poll(priceOfNextLine).toBe('755')
})

// The address names no order, one that the employee may open, or one that she may not. Only the
// last adds a refusal, and it must not push out the words about the estimate begun before the
// sign-in.
test.each([
  ['', ''],
  ['?estimate=estimate-demo-anna', ''],
  ['?estimate=estimate-demo-boris', 'Смета не найдена. '],
])('who begins an estimate%s and then signs in is told where it stays', async (link, refusal) => {
  const { page } = await open(`${site.web}/estimate.html${link}`)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('До входа')
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByPlaceholder('Ваш личный логин').fill('anna')
  await page.getByPlaceholder('Ваш пароль').fill('demo-anna')
  await page.keyboard.press('Enter')
  // With an order in the address, its outcome is awaited first, since that message could otherwise
  // replace the one checked next.
  if (link) await saveStatus(page, /^(Открыто|Смета не найдена)/)
  await page.getByText(`${refusal}Смета, начатая без входа, осталась в этом браузере.`).waitFor()
})
