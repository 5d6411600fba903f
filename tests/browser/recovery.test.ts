/*
 * Follows what is typed into an estimate but not yet stored on the server, through closed tabs,
 * changed sign-ins, lost answers and deleted orders. Each test opens its first page with a helper
 * and takes further tabs from the same context, because tabs of one context share the local
 * storage in which unsaved drafts outlive their page. Failures are staged by routes or by replaced
 * browser functions, which have to be in place before the step they disturb. The outcome is read
 * from the status line, from the buttons that restore or reject a draft, and from the records of
 * the service. Those records are shared by the whole file, so tests look for their own names or
 * for the latest entries.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { addRoomTo, customerName, openOrders, ordersOf, saveStatus } from './estimate-page.ts'
import { caughtUp, holdRequests, openPage, PHONE, signIn, stopTime, useSite } from './site.ts'

const site = useSite()

test('what was typed right before the page closed is offered until somebody answers, and then stored', async () => {
  const { page, context, errors } = await openOrders(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  // With the clock stopped no timer can save the order, so the name exists only as a draft when
  // the page closes.
  await stopTime(page) // before the page saves by itself
  await customerName(page).fill('Дом на Лесной')
  await page.close()
  // The clock belongs to the context, so the next page would stand still as well.
  await context.clock.resume()

  const next = await context.newPage()
  await next.goto(`${site.web}/estimate.html`)
  await next.getByRole('button', { name: 'Восстановить' }).waitFor()
  // The offer is left unanswered on purpose: another order is begun and stored, and the draft has
  // to outlast that.
  await next.getByRole('button', { name: '+ Новый замер' }).click()
  await customerName(next).fill('Срочный заказ')
  await saveStatus(next, 'Сохранено · версия 1')

  await next.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await next.getByRole('button', { name: '+ Новый замер' }).click()
  await next.getByRole('button', { name: 'Восстановить' }).click()
  expect(await customerName(next).inputValue()).toBe('Дом на Лесной')
  // Version 1 again, because the restored input becomes an order of its own and not a second
  // version of the urgent one.
  await saveStatus(next, 'Сохранено · версия 1')
  expect(await next.evaluate(() => Object.keys(localStorage).join())).not.toContain('draft')
  expect(ordersOf(site, 'Дом на Лесной')).toHaveLength(1)
  expect(errors).toEqual([])
})

test('the next person finds an empty editor, and the input waits for who typed it', async () => {
  const { page, context } = await openOrders(site, 'anna')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  const address = page.url()
  // Only saving fails. Reading the same address still works, so the order can be opened again
  // while the input stays unsaved.
  await page.route(/\/estimates\/[^/]+$/, (route) =>
    route.request().method() === 'PUT' ? route.abort() : route.continue(),
  )
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  await customerName(page).fill('Только для Анны')
  // The session changes in the context while the page still shows the order of the one before. The
  // focus event stands for the new user coming back to the tab.
  await signIn(site, context, 'owner')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByText('владелец компании').waitFor({ state: 'attached' })
  expect(await customerName(page).inputValue()).toBe('')

  await signIn(site, context, 'anna')
  // The route is still on the page, so the name seen after this can only come from the draft: the
  // server never received it.
  await page.goto(address)
  await page.getByRole('button', { name: 'Восстановить' }).click()
  expect(await customerName(page).inputValue()).toBe('Только для Анны')
})

test('input that is offered late says that the order has changed since', async () => {
  const { page, context } = await openOrders(site, 'owner')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  const address = page.url()
  // Routes belong to one page, so each tab needs its own. Waiting for the failed save makes sure
  // that the input was really tried and stayed behind.
  const typeUnsaved = async (tab: Page, field: string) => {
    await tab.route(/\/estimates\/[^/]+$/, (route) =>
      route.request().method() === 'PUT' ? route.abort() : route.continue(),
    )
    await tab.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
    await tab.locator(field).fill('+7 900 000-00-01')
    await saveStatus(tab, 'Не удалось сохранить')
  }
  // This tab stays open to the end, so one draft belongs to a closed tab and the other to a living
  // one.
  const living = await context.newPage()
  await living.goto(address)
  await saveStatus(living, 'Открыто')
  await typeUnsaved(page, '#customer-phone')
  await typeUnsaved(living, '#customer-address')
  await page.close()

  const next = await context.newPage()
  // The new page waits for a sign of the living tab until the test ends that.
  await next.addInitScript(() => {
    const waiting = new AbortController()
    AbortSignal.timeout = () => waiting.signal
    window.addEventListener('stop-waiting', () => waiting.abort())
  })
  await next.goto(address)
  await saveStatus(next, 'Открыто')
  await next.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  // This tab has no route, so its save goes through and raises the order to version 2 while the
  // closed tab's draft is still waiting to be offered.
  await next.locator('#customer-phone').fill('+7 900 000-00-02')
  await saveStatus(next, 'Сохранено · версия 2')
  // Only now may the wait end. The draft was typed before version 2 existed, and the offer has to
  // say so.
  await next.evaluate(() => window.dispatchEvent(new Event('stop-waiting')))
  await next.getByText('сейчас версия 2').waitFor()
})

test('what two closed tabs have left in one order comes back one after the other', async () => {
  const { page, context } = await openOrders(site, 'owner')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  const address = page.url()
  // Two different fields, so that both texts can stand in one order. A draft that restored the
  // whole order as its tab saw it would wipe out the other's field.
  const left = { '#customer-phone': '+7 900 000-00-03', '#customer-address': 'Лесная, 3' }
  for (const [field, text] of Object.entries(left)) {
    const tab = await context.newPage()
    await tab.goto(address)
    await saveStatus(tab, 'Открыто')
    // Replaced only after the order was opened, since loading needs the network. It holds for this
    // document until the tab closes.
    await tab.evaluate(() => {
      window.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
      window.KORVANT_ESTIMATE_MENU?.show('customer')
    })
    await tab.locator(field).fill(text)
    await saveStatus(tab, 'Нет соединения')
    await tab.close()
  }
  await page.goto(address)
  // One press for each draft. The second click waits until the button is there again, so the
  // offers are taken one after the other.
  for (const _ of Object.keys(left))
    await page.getByRole('button', { name: 'Восстановить' }).click()
  await saveStatus(page, 'Сохранено')
  for (const [field, text] of Object.entries(left))
    expect(await page.locator(field).inputValue()).toBe(text)
})

test('the order list tells of what another tab has not stored yet, until that has', async () => {
  const { page, context } = await openOrders(site, 'owner')
  const sign = () => page.locator('.ui-sync').getAttribute('data-state')
  await expect.poll(sign).toBe('ok')
  const tab = await context.newPage()
  await tab.goto(`${site.web}/estimate.html`)
  await tab.locator('.estimate-order-open').first().click()
  await saveStatus(tab, 'Открыто')
  // The save is held and not failed, so the other tab has input on its way for as long as the test
  // wants. Its effect is watched on the first page, which is never reloaded.
  const letGo = await holdRequests(tab, /\/estimates\/[^/]+$/)
  await tab.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  await tab.locator('#customer-phone').fill('+7 900 000-00-04')
  await expect.poll(sign).toBe('pending')
  letGo()
  await expect.poll(sign).toBe('ok')
})

test('the order list tells of a flat that was measured without a name, until it is given up', async () => {
  const { page: first, context } = await openOrders(site, 'anna')
  // Without a name the order is not stored, so after the tab closes the measured room exists only
  // as a draft.
  await addRoomTo(first, '')
  await first.close()
  const page = await context.newPage()
  await page.goto(`${site.web}/estimate.html`)
  const sign = () => page.locator('.ui-sync').getAttribute('data-state')
  await expect.poll(sign).toBe('pending')
  expect(await page.locator('#sync-status').textContent()).toContain('Без названия')
  await page.getByRole('button', { name: 'Отклонить' }).click()
  await expect.poll(sign).toBe('ok')
})

test("a living tab's input is its own; a closed tab's waits for the next new estimate", async () => {
  const { page, context, errors } = await openOrders(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  // A phone number alone does not make an order that can be stored, as the name is missing. Both
  // tabs therefore keep their input as drafts.
  await page.locator('#customer-phone').fill('+7 900 000-00-01')

  const next = await context.newPage()
  await next.goto(`${site.web}/estimate.html`)
  await next.locator('.estimate-order-card').first().waitFor()
  await next.getByRole('button', { name: '+ Новый замер' }).click()
  await next.locator('#customer-phone').fill('+7 900 000-00-02')
  // The first tab is still open, so its draft must not be offered here. count() does not wait,
  // which is why it comes after the input and not right after the click.
  expect(await next.getByRole('button', { name: 'Восстановить' }).count()).toBe(0)
  await next.close()
  await page.close()

  const last = await context.newPage()
  await last.goto(`${site.web}/estimate.html`)
  // Two drafts are left now. Rejecting the first offer must bring up the second and not drop both.
  await last.getByRole('button', { name: 'Отклонить' }).click()
  await last.getByRole('button', { name: 'Восстановить' }).click()
  // Which draft is offered first is left open: if the one ending in 01 is rejected, the one ending
  // in 02 comes back, and the other way round.
  const phones = ['+7 900 000-00-01', '+7 900 000-00-02']
  expect(phones).toContain(await last.locator('#customer-phone').inputValue())
  expect(errors).toEqual([])
})

test('input of a new order never gets into another one that was stored meanwhile', async () => {
  const { page, context } = await openOrders(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.locator('#customer-phone').fill('+7 900 000-00-01')

  const next = await context.newPage()
  await next.addInitScript(() => {
    AbortSignal.timeout = () => new AbortController().signal // The new page waits for the first tab, however long.
  })
  await next.goto(`${site.web}/estimate.html`)
  await next.locator('.estimate-order-card').first().waitFor()
  await next.getByRole('button', { name: '+ Новый замер' }).click()
  await customerName(next).fill('Второй заказ')
  await saveStatus(next, 'Сохранено · версия 1')
  await page.close()
  // Locks are shared by the tabs of one origin, so this query also sees the closed tab's. One left
  // means that it has let go and only this page still holds its own.
  await expect
    .poll(() => next.evaluate(async () => (await navigator.locks.query()).held?.length))
    .toBe(1)
  await caughtUp(next)
  // The page now knows that the first tab is gone, but it shows an order that is already stored. A
  // draft of a new order has no place there.
  expect(await next.getByRole('button', { name: 'Восстановить' }).count()).toBe(0)
  await next.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await next.getByRole('button', { name: '+ Новый замер' }).click()
  await next.getByRole('button', { name: 'Восстановить' }).waitFor()
  // Typing on without an answer stores a third order. Restoring after that must open another order
  // and leave this one as it is.
  await customerName(next).fill('Третий заказ')
  await saveStatus(next, 'Сохранено · версия 1')
  await next.getByRole('button', { name: 'Восстановить' }).click()
  await saveStatus(next, 'восстановлен')
  expect(await next.locator('#customer-phone').inputValue()).toBe('+7 900 000-00-01')
  // The restored draft has only a phone number. With a name it can be stored, and as version 1 it
  // is a new order.
  await customerName(next).fill('Первый заказ')
  await saveStatus(next, 'Сохранено · версия 1')
  // Earlier tests have left orders too, so only the last three count, in the order they were
  // stored. The empty phones show that the draft leaked into neither of the other two.
  const orders = site.service.records.list('estimates').slice(-3)
  expect(orders.map(({ document }) => document.customer)).toMatchObject([
    { name: 'Второй заказ', phone: '' },
    { name: 'Третий заказ', phone: '' },
    { name: 'Первый заказ', phone: '+7 900 000-00-01' },
  ])
})

test('what is typed into an order that a colleague deletes goes on as a new one', async () => {
  const { page, context } = await openOrders(site, 'anna')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  const id = new URL(page.url()).searchParams.get('estimate')
  const address = `${site.web}/api/admin/estimates/${id}`
  // Deleting needs the current revision, so the order is read first. Its rooms also serve for the
  // comparison at the end.
  const { estimate } = await (await context.request.get(address)).json()
  await context.request.delete(`${address}?expectedRevision=${estimate.revision}`)
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  await customerName(page).fill('Дача, второй дом')
  await page.getByText('её удалили').waitFor()
  const listed = await page.locator('#estimate-list-hint').textContent()
  await page.getByRole('button', { name: 'Восстановить' }).click()
  await saveStatus(page, 'Сохранено · версия 1')
  expect(await page.locator('#estimate-list-hint').textContent()).toBe(listed) // One order went, one came.
  const stored = site.service.records.list('estimates').at(-1)
  expect(stored?.document.customer.name).toBe('Дача, второй дом')
  // The whole order has to come back, not just the name typed after it was deleted.
  expect(stored?.document.rooms).toHaveLength(estimate.rooms.length)
})

test("a proxy's page calls nothing deleted, and who was told so is told no longer once the order is there", async () => {
  const { page } = await openOrders(site, 'anna')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  const id = new URL(page.url()).searchParams.get('estimate')
  // Makes the page ask for its order again and returns once it has dealt with the answer. Given
  // null, the real server answers. Both the route and the wait are set before the focus event, and
  // the route is removed so that it cannot serve a later call.
  const comeBack = async (answer: { status: number; body: string } | null) => {
    const address = new RegExp(`/estimates/${id}$`)
    await page.route(address, (route) => (answer ? route.fulfill(answer) : route.continue()))
    const isAnswered = page.waitForResponse(address)
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await (await isAnswered).finished()
    // The check for no offer does not wait, so without this pause it could pass before the page
    // had looked at the answer.
    await caughtUp(page)
    await page.unroute(address)
  }
  const offer = page.getByText('её удалили')
  // The same status twice, told apart by the body: a page of HTML says nothing about the order,
  // while the service's own JSON error does.
  await comeBack({ status: 404, body: '<h1>404</h1>' })
  expect(await offer.count()).toBe(0)
  await comeBack({ status: 404, body: '{"error":"Смета не найдена."}' })
  await offer.waitFor()
  await comeBack(null)
  await offer.waitFor({ state: 'detached' })
})

test('who does not leave unsaved input stays where they are', async () => {
  const { page } = await openOrders(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.locator('#customer-phone').fill('+7 900 000-00-03')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  const questions: string[] = []
  // Once there is a listener, Playwright no longer closes dialogs by itself, and the page would
  // hang on an open one. Dismissing means that the user stays.
  page.on('dialog', (dialog) => {
    questions.push(dialog.message())
    void dialog.dismiss()
  })
  const leave = page.getByRole('button', { name: '+ Новый замер' })
  await leave.click()
  // pop() gives undefined until a question has come, and polling goes on. It also takes the
  // question away, so the later check cannot be met by this one.
  await expect
    .poll(() => questions.pop())
    .toMatch(/\(нет названия объекта, входа или связи\)\. Всё/)
  expect(await leave.evaluate((button) => button === document.activeElement)).toBe(true)

  // The pattern ends at the list's address, so it catches the request that creates an order and
  // not those for a single one.
  await page.route('**/api/admin/estimates', (route) =>
    route.fulfill({ status: 400, json: { error: 'Слишком длинный адрес.' } }),
  )
  // The menu shows the orders, and fill() would wait for the field to become visible. Setting it
  // by script does not, but needs the event to be noticed.
  await customerName(page).evaluate((field: HTMLInputElement) => {
    field.value = 'Дом у леса'
    field.dispatchEvent(new Event('input'))
  })
  await leave.click()
  // With a name the order can be sent, so the reason in the question is now the server's refusal
  // and no longer the missing name.
  await expect.poll(() => questions.pop()).toContain('Слишком длинный адрес. Всё равно')
})

test('what the phone has stored is not offered again when the app is ended', async () => {
  const { page, context, errors } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  // The map lives in the page, and the handle lets a later step reach it. For each draft key it
  // keeps the text written last, also after the page has removed that key.
  const copies = await page.evaluateHandle(() => {
    const kept = new Map<string, string>()
    const { setItem } = Storage.prototype
    // An ordinary function and not an arrow, because the storage object written to arrives as this
    // and is passed on to the real setItem.
    Storage.prototype.setItem = function (key, text) {
      if (key.startsWith('estimate-draft:')) kept.set(key, text)
      setItem.call(this, key, text)
    }
    return kept
  })
  await customerName(page).fill('Дом у озера')
  await saveStatus(page, 'Сохранено на телефоне · версия 1')
  // The web view had not yet written the removal of the copy to disk.
  await copies.evaluate((kept) => {
    for (const [key, text] of kept) localStorage.setItem(key, text)
  })
  // Proves that the copies are really back. Without them the rest of the test would pass with
  // nothing to clear away.
  expect(await page.evaluate(() => Object.keys(localStorage).join())).toContain('draft:')
  await page.close()

  const next = await context.newPage()
  await next.goto(`${site.phone}/estimate.html`)
  await next.getByText('Дом у озера').first().waitFor()
  // The new page has to find out by itself that the copy matches a stored order, and remove it
  // without asking anybody.
  await next.waitForFunction(() => !Object.keys(localStorage).join().includes('draft:'))
  expect(await next.getByRole('button', { name: 'Восстановить' }).count()).toBe(0)
  expect(errors).toEqual([])
})

test('one lost answer at the start makes nobody of who is signed in', async () => {
  const { page, context } = await openOrders(site, 'anna')
  const question = '**/api/module-session'
  // Answers the question of who is signed in with a gateway error. It has to be set before the
  // page loads, as the answer at the start is the one to be lost.
  const giveUp = (target: typeof page) =>
    target.route(question, (route) => route.fulfill({ status: 502, body: '<h1>502</h1>' }))
  const typeNew = async (target: typeof page, name: string) => {
    await target.getByRole('button', { name: '+ Новый замер' }).click()
    await customerName(target).fill(name)
    // The editor has to take input even while it does not know who is typing. It just cannot store
    // anything yet.
    await saveStatus(target, 'Нет связи с сервером')
  }
  const stored = () =>
    site.service.records.list('estimates').map(({ document }) => document.customer.name)
  await giveUp(page)
  await page.reload()
  await typeNew(page, 'Баня у реки')
  // Nothing is reloaded or typed from here on, so the save below can only follow from the page's
  // own next attempt.
  await page.unroute(question)
  await saveStatus(page, 'Сохранено · версия 1') // The page has asked again by itself.
  expect(stored()).toContain('Баня у реки')

  const next = await context.newPage()
  await giveUp(next)
  await next.goto(`${site.web}/estimate.html`)
  await typeNew(next, 'Гараж')
  // This tab never learned who was signed in, yet its draft has to be offered to that user on the
  // next page and stored from there.
  await next.close()
  await page.goto(`${site.web}/estimate.html`)
  await page.getByRole('button', { name: 'Восстановить' }).click()
  await saveStatus(page, 'Сохранено · версия 1')
  expect(stored()).toContain('Гараж')
})
