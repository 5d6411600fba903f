/*
 * Drives the estimate page of the phone in a browser, against a service that runs beside it, and
 * checks what a synchronisation shows, keeps and sends. The tests share one site; leaveNote plays
 * the second writer and stores a version over the revision that the service has at that moment. A
 * conflict therefore needs an order of steps: the phone holds an edit based on the older revision,
 * the colleague's version is stored while the network is held or off, and only then may the phone
 * go on. Waiting for a saved status or a caught-up page comes before checks that something is
 * absent.
 */
import { expect, test } from 'vitest'
import { DEMO_ADMINISTRATOR_PASSWORD } from '../../platform/service/index.ts'
import { saveStatus, takePhoto } from './estimate-page.ts'
import {
  caughtUp,
  holdRequests,
  OFFLINE_PHONE,
  openPage,
  PHONE,
  signInOnPhone,
  stopTime,
  useSite,
} from './site.ts'

const site = useSite()

test('work goes on during a slow synchronisation, and a conflict out of sight calls for a choice', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  const id = new URL(page.url()).searchParams.get('estimate') ?? ''

  // The ping stays unanswered until answerPing is called, so the synchronisation started below is
  // still running while the employee edits, goes back and scrolls.
  const answerPing = await holdRequests(page, '**/api/mobile/ping')
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name: /^Синхронизация/ }).click()
  await page.getByRole('button', { name: 'Синхронизировать сейчас' }).click()
  await page.getByText('Синхронизация идёт.').last().waitFor()
  // The inert attribute would block clicks and typing in the whole workspace; null means that the
  // attribute is absent and work can go on.
  expect(await page.locator('#estimate-workspace').getAttribute('inert')).toBeNull()
  // Pressed twice because two steps led here: the company menu and the synchronisation entry in
  // it.
  await page.getByRole('button', { name: 'Назад' }).click()
  await page.getByRole('button', { name: 'Назад' }).click()

  await page.getByText('Клиент и адрес', { exact: true }).click()
  await page.getByLabel('Название объекта / клиент').fill('Моя правка')
  await page.goBack()
  await page.getByText('Детская', { exact: true }).last().click()
  // At the bottom of the page the conflict title will appear outside the visible part, which is
  // what makes the later jump to it provable.
  await page.evaluate(() => scrollTo(0, document.body.scrollHeight))
  // The address ends in 60 digits without a space or hyphen, a word that ordinary line breaking
  // can't split. It would push the comparison of versions wider than the phone if the styles
  // didn't allow a break inside it.
  const note = `Ключ у соседа, https://maps.example/${'0123456789'.repeat(6)}`
  // Must be stored before the ping is answered: the phone has to meet a newer revision when its
  // held synchronisation continues.
  await leaveNote(id, note)
  answerPing()
  await page.getByText('Конфликт с сервером: нажмите').click()
  await page.getByText('Заметки: Ключ у соседа').waitFor()
  const versions = page.locator('.estimate-conflict-versions')
  // A difference of 0 means that no content sticks out sideways, even with the long address in it.
  expect(await versions.evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
  // Asks which element lies on top at a point 5 pixels inside the title's corner. Scrolled out of
  // the window, the point has no element and contains(null) gives false; a title covered by
  // something else gives false too. Mere visibility in the sense of the locator would not tell
  // these cases apart.
  const isInSight = () =>
    page.getByText('Конфликт с сервером —').evaluate((title) => {
      const { left, top } = title.getBoundingClientRect()
      return title.contains(document.elementFromPoint(left + 5, top + 5))
    })
  // Polled, since the scrolling that brings the title into view may take a while.
  await expect.poll(isInSight).toBe(true)

  const scrollPast = async () => {
    // The instant behaviour overrides smooth scrolling from the styles, so the single check on the
    // next line sees the final position and not one on the way.
    await page.evaluate(() => scrollTo({ top: document.body.scrollHeight, behavior: 'instant' }))
    // Without this the next poll for true would prove nothing, as the title might never have left
    // the screen.
    expect(await isInSight()).toBe(false)
  }
  await scrollPast()
  // Two ways lead back to the choice: the synchronisation sign here, and the back step further
  // down. Each starts from a page scrolled past the title.
  await page.locator('.ui-sync').click()
  await expect.poll(isInSight).toBe(true)
  await page.keyboard.press('Escape')
  await scrollPast()
  await page.goBack()
  await expect.poll(isInSight).toBe(true)

  // The function is sent to the page as source text, so it can use nothing from this module and
  // gets the phone number as an argument. It has to be in place before the click that makes the
  // choice.
  await page.evaluate(typeDuringChoice, '+7 900 000-00-04')
  // Registered before the click, because the browser driver dismisses a dialog that has no
  // listener, and the choice would be cancelled.
  page.once('dialog', (dialog) => dialog.accept())
  await page.getByRole('button', { name: 'Взять с сервера' }).click()
  await saveStatus(page, 'Конфликт решён.')
  // Both must hold together: the notes come from the version that was taken, and the number typed
  // while the choice was being carried out isn't overwritten by it.
  expect(await page.locator('#estimate-notes').inputValue()).toBe(note)
  expect(await page.locator('#customer-phone').inputValue()).toBe('+7 900 000-00-04')
})

test('who goes on measuring in a conflict sees what the choice is about by now, above the same buttons', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  const id = new URL(page.url()).searchParams.get('estimate') ?? ''
  // Offline from here, so the phone's edit can't reach the service before the colleague's does.
  await context.setOffline(true)
  // Set by script because the field need not be on the open screen. Assigning a value fires no
  // event, so the input event that the page listens for is sent by hand.
  await page.locator('#customer-phone').evaluate((field: HTMLInputElement) => {
    field.value = '+7 900 000-00-06'
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  // The edit must be stored on the phone before the colleague writes; otherwise there might be no
  // second version to conflict with.
  await saveStatus(page, /^Сохранено/)
  await leaveNote(id, 'Домофон 14')
  // Found a second time, the conflict would count as a newer one.
  await page.route('**/api/mobile/changes*', (route) => route.abort())
  await context.setOffline(false)
  const panel = page.locator('.estimate-conflict-panel')
  await panel.getByText('Объект в целом, отличается: данные клиента, заметки').waitFor()
  // A handle pins this very element, while a locator would look the button up again and accept a
  // redrawn one.
  const button = await panel.getByRole('button', { name: 'Взять с сервера' }).elementHandle()

  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('rooms'))
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  await takePhoto(page)
  // Gives false once the pinned button has left the document, so the expected text also proves
  // that the button was updated in place. A finger already on its way to it still meets the same
  // button.
  const words = () => button?.evaluate((button) => button.isConnected && button.textContent)
  await expect.poll(words).toBe('Взять с сервера без этих вложений')
  // The room just added exists on the phone alone, hence the count of 1 in the text about removed
  // rooms.
  expect(await panel.textContent()).toMatch(/удалённых помещений \(1\).*: есть только на телефоне/)
})

/** Types at the moment when the phone puts the other version away; the save that follows is as early as can be. */
function typeDuringChoice(text: string) {
  // Kept so that the replacement can still hand each message to the worker; it is called with the
  // worker as its receiver.
  const { postMessage } = Worker.prototype
  Worker.prototype.postMessage = function (message: unknown) {
    // Forwarded first: the message that archives the other version is already on its way when the
    // typing below happens.
    postMessage.call(this, message)
    const field = document.querySelector<HTMLInputElement>('#customer-phone')
    // The moment is recognised by a piece of the SQL in the message. Other messages pass without
    // any typing.
    if (!field || !JSON.stringify(message).includes('INTO conflict_archive')) return
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    // Prompts the page to synchronise at once, which brings the save as close to the choice as
    // possible.
    window.dispatchEvent(new Event('online'))
  }
}

test("a colleague's change is seen at once, though a photo goes out as it arrives", async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.locator('.estimate-order-open').first().click()
  await page.waitForURL(/estimate=/)
  const id = new URL(page.url()).searchParams.get('estimate') ?? ''
  await page.getByText('Детская', { exact: true }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  // Held before the online event, so the answer with the colleague's note can't slip in before the
  // photo is on its way.
  const bringChanges = await holdRequests(page, '**/api/mobile/changes*')
  // The wait is set up before the event that causes the request and awaited after it; set up
  // later, it could miss a request that has already gone.
  const changes = page.waitForRequest('**/api/mobile/changes*')
  await leaveNote(id, 'Домофон 12')
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await changes
  const sendPhoto = await holdRequests(page, /\/rooms\/[^/]+\/photos$/)
  const photo = page.waitForRequest(/\/rooms\/[^/]+\/photos$/)
  await takePhoto(page)
  await photo
  // From here the changes are answered while the photo's upload is still held. If the page took up
  // changes only after finishing its uploads, the poll below would run out of time.
  bringChanges()
  await expect.poll(() => page.locator('#estimate-notes').inputValue()).toBe('Домофон 12')
  // Releases the upload, so that no request is left hanging when the test ends.
  sendPhoto()
})

test('an order with a photo that was taken just now no longer counts as sent', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.locator('.estimate-order-open').first().click()
  await page.getByText('Детская', { exact: true }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  const sign = page.locator('.ui-sync')
  // The sign has to say that everything is sent first; otherwise the later text could be left over
  // from before the photo.
  await expect.poll(() => sign.getAttribute('aria-label')).toBe('Сохранено и отправлено')
  await stopTime(page) // Nothing is sent any more.
  await takePhoto(page)
  await expect.poll(() => sign.getAttribute('aria-label')).toBe('Ждёт связи или отправки')
})

test('the order list tells of an order in conflict, whichever is open, until that is settled', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  page.on('dialog', (question) => void question.accept())
  await signInOnPhone(page, 'owner')
  const sign = () => page.locator('.ui-sync').getAttribute('data-state')
  // Reads the open property of the details element, the state itself, whether the employee or the
  // page has changed it.
  const isUnfolded = () =>
    page.locator('.estimate-orders-older').evaluate((group: HTMLDetailsElement) => group.open)
  const open = async (id: string) => {
    // The event is sent straight to the button because a card in a folded group isn't visible, and
    // an ordinary click would wait for it in vain.
    await page.locator(`[data-id="${id}"] .estimate-order-open`).dispatchEvent('click')
    await page.waitForURL(`**estimate=${id}*`)
  }
  const show = (screen: string) =>
    page.evaluate((screen) => window.KORVANT_ESTIMATE_MENU?.show(screen), screen)
  const cards = page.locator('.estimate-order-card')
  const idOf = async (place: number) => (await cards.nth(place).getAttribute('data-id')) ?? ''
  // Card 0 stands for an order without trouble, card 2 for one inside the folded group of older
  // orders. The checks on folding rest on that position in the list.
  const [clean, folded] = [await idOf(0), await idOf(2)]
  await open(folded)
  await context.setOffline(true)
  await page.locator('#customer-phone').evaluate((field: HTMLInputElement) => {
    field.value = '+7 900 000-00-05'
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await saveStatus(page, /^Сохранено/)
  await leaveNote(folded, 'Домофон 13')
  // The other order is opened so that the one in conflict isn't the open one when the network
  // returns.
  await open(clean)
  await show('orders')
  await expect.poll(sign).toBe('pending')
  // An unsent edit alone leaves the group folded; only the conflict found after going online
  // unfolds it.
  expect(await isUnfolded()).toBe(false)
  await context.setOffline(false)
  await expect.poll(sign).toBe('error')
  await expect.poll(isUnfolded).toBe(true)
  const search = page.getByPlaceholder(/^Поиск/)
  const title = page.getByText(/^Остальные заказы/)
  // A search without hits takes the whole group off the page. Clearing it draws the group anew,
  // and it has to come back unfolded.
  await search.fill('Такого клиента нет')
  await title.waitFor({ state: 'detached' })
  await search.fill('')
  expect(await isUnfolded()).toBe(true)
  await title.click()
  await show('home')
  // On the home screen the sign speaks for the open order, which is clean, while the list speaks
  // for the conflict in another one.
  await expect.poll(sign).toBe('ok')
  await show('orders')
  await expect.poll(sign).toBe('error')
  expect(await isUnfolded()).toBe(false) // Whoever has folded the group has seen the conflict in it.
  await title.click()

  await open(folded)
  await page.getByRole('button', { name: 'Взять с сервера' }).click()
  await saveStatus(page, 'Конфликт решён.')
  await show('orders')
  await expect.poll(sign).toBe('ok')
  // The group was unfolded by hand a few steps earlier, yet it folds again once no conflict is
  // left in it.
  await expect.poll(isUnfolded).toBe(false)
})

test('the app starts without a network, with what was written there', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, OFFLINE_PHONE)
  await page.locator('.estimate-app').waitFor()
  // Resolves when a service worker is active. Going offline earlier could leave the reload below
  // without anything to load the page from.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await context.setOffline(true)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Без сети')
  await saveStatus(page, 'Сохранено на телефоне · версия 1')
  await page.reload()
  // The name can stand on hidden screens as well, so only a visible occurrence counts.
  await page.getByText('Без сети').filter({ visible: true }).first().waitFor()
})

test('an estimate that the phone has set aside is missed only by who asks for it', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Осталась')
  await saveStatus(page, 'Сохранено на телефоне · версия 1')
  // Makes the phone remember, as the last estimate opened, an id under which it has none. Keys
  // with another beginning stay untouched.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage))
      if (key.startsWith('estimate-last:')) localStorage.setItem(key, 'estimate-away')
  })
  await page.goto(`${site.phone}/estimate.html`)
  await page.locator('.estimate-order-card').first().waitFor({ state: 'attached' })
  // The next check is for the absence of a message, which would pass too early if the page were
  // still loading.
  await caughtUp(page)
  expect(await page.locator('#save-status').textContent()).not.toContain('не найдена')
  // The same id, but now asked for in the address: here the employee has to be told that it is
  // missing.
  await page.goto(`${site.phone}/estimate.html?estimate=estimate-away`)
  await saveStatus(page, 'Смета не найдена на этом телефоне.')
})

test('what the service has refused does not count as sent, and hides nothing that was', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  page.on('dialog', (question) => void question.accept())
  for (const name of ['Отказ', 'Дойдёт']) {
    await page.getByRole('button', { name: '+ Новый замер' }).click()
    await page.getByLabel('Название объекта / клиент').fill(name)
    await saveStatus(page, /^Сохранено/)
    await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  }
  await signInOnPhone(page, 'anna', 'copy')
  // Refuses by content: a body that contains the first name gets status 400, other requests go on
  // to the service. The header is needed because the page and the service have different origins;
  // without it the page would see a failed connection instead of a refusal.
  await page.route('**/api/admin/estimates/*', (route) =>
    route.request().postData()?.includes('Отказ')
      ? route.fulfill({
          status: 400,
          headers: { 'Access-Control-Allow-Origin': '*' },
          json: { error: 'Смета не принята.' },
        })
      : route.continue(),
  )
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name: /^Синхронизация/ }).click()
  // Takes the last exact match, since an earlier message with the same words may still be on the
  // page.
  const said = (text: string) => page.getByText(text, { exact: true }).last().waitFor()
  const send = async (name: string) => {
    await page.getByRole('button', { name: /^Отправить сметы и фото/ }).click()
    await page.getByRole('checkbox', { name }).check()
    await page.getByRole('button', { name: 'Отправить выбранные' }).click()
  }
  const unfinished = 'Синхронизация не завершена. Сметы сохранены на телефоне.'
  await send('Отказ')
  await said(`Поставлено в очередь: 1. ${unfinished}`)
  await page.getByRole('button', { name: 'Синхронизировать сейчас' }).click()
  await said(unfinished)
  // The refused estimate has not been settled, yet the message for this one must report 1 sent and
  // not repeat the earlier failure.
  await send('Дойдёт')
  await said('Поставлено в очередь и отправлено: 1.')
})

/** A colleague at a desk adds notes to the version that the phone has read. */
async function leaveNote(id: string, notes: string) {
  // Reads the version straight from the service in this process, so the expected revision is the
  // current one and the write is accepted, whatever the phone knows.
  const stored = site.service.records.find('estimates', id)
  if (!stored) throw new Error(`The service lacks ${id}`)
  const { document, revision: expectedRevision, moduleKey } = stored
  const response = await fetch(`${site.web}/api/admin/estimates/${id}`, {
    method: 'PUT',
    headers: {
      'Content-Type': 'application/json',
      'x-admin-token': DEMO_ADMINISTRATOR_PASSWORD,
    },
    body: JSON.stringify({ moduleKey, expectedRevision, estimate: { ...document, notes } }),
  })
  // Fails here with the service's own words; otherwise a refused write would show up later as a
  // wait that runs out.
  if (!response.ok) throw new Error(await response.text())
}
