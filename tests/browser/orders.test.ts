import { expect, test } from 'vitest'
import { openPage, PHONE, signIn, useSite } from './site.ts'

const site = useSite()

async function openOrders(listArrives = Promise.resolve()) {
  const { page, context, errors } = await openPage(site, `${site.web}/index.html`, PHONE)
  await signIn(site, context, 'owner')
  await page.route(/estimates\?module=/, async (route) => {
    const response = await route.fetch()
    await listArrives
    await route.fulfill({ response })
  })
  await page.goto(`${site.web}/estimate.html`)
  page.on('dialog', (dialog) => void dialog.accept())
  return { page, errors, cards: page.locator('.estimate-order-card') }
}

test('a client gets a link only to a complete estimate, and loses it when it is revoked', async () => {
  const { estimates } = site.service.state
  const copiesOf = (estimate: (typeof estimates)[number]) =>
    Array.from({ length: 9 }, (_, copy) => ({ ...estimate, id: `copy-${copy}` }))
  estimates.push(...estimates.slice(-1).flatMap(copiesOf))
  const { page, errors, cards } = await openOrders()
  const search = page.getByPlaceholder('Поиск по имени, адресу, телефону, номеру')
  await cards.first().waitFor()
  // The long list that the first letter finds is still being placed when the next ones come.
  await search.evaluate(async (field: HTMLInputElement) => {
    for (const text of ['с', 'СОКОЛОВ']) {
      field.value = text
      field.dispatchEvent(new Event('input'))
    }
    await new Promise((resolve) => setTimeout(resolve, 50))
  })
  expect(await cards.count()).toBe(1)
  await cards.getByRole('button').click()

  await page.getByRole('button', { name: 'Скидка и аванс' }).click()
  await page.getByLabel('Аванс, ₽').fill('10 000')
  await page.getByRole('button', { name: 'Подробнее' }).click()
  const totals = page.locator('#summary-rows')
  expect(await totals.innerText()).toContain('Аванс: 10\u00A0000 ₽')
  const percent = page.getByRole('textbox', { name: 'Скидка, %' })
  await page.getByRole('radio', { name: 'В процентах' }).check()
  await percent.fill('101')

  const openVersions = () => page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('client'))
  await openVersions()
  const release = page.getByRole('button', { name: 'Зафиксировать смету и получить ссылку' })
  await release.click()
  await page.getByText('Не всё заполнено — смотрите отметку ниже.').waitFor({ state: 'attached' })
  // The page has led back to the field that is wrong.
  expect(await percent.evaluate((field) => field.matches(':focus'))).toBe(true)
  await page.keyboard.press('Backspace')
  await openVersions()
  await release.click()
  await page.getByText('Версия зафиксирована.').waitFor()

  const link = page.getByRole('link', { name: 'Открыть' }).first()
  const address = await link.evaluate((element) => (element as HTMLAnchorElement).href)
  const clientPage = await fetch(address)
  expect(await clientPage.text()).toContain('Соколов')
  await page.getByRole('button', { name: 'Отозвать' }).first().click()
  await page.getByText('Ссылка отозвана.').waitFor()
  expect((await fetch(address)).ok).toBe(false)
  expect(errors).toEqual([])
})

test('a list that arrives after the sign-out shows nobody’s clients', async () => {
  let arrive = () => {}
  const listArrives = new Promise<void>((resolve) => {
    arrive = resolve
  })
  const { page, cards } = await openOrders(listArrives)
  const search = page.locator('#orders-search')
  await search.fill('Соколовы')
  await page.locator('#module-logout-button').dispatchEvent('click')
  await page.getByText('Вы вышли из модуля.').waitFor({ state: 'attached' })
  const answered = page.waitForResponse(/estimates\?module=/)
  arrive()
  await (await answered).finished()
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 50)))
  expect([await cards.count(), await search.inputValue()]).toEqual([0, ''])
})

test('the measurement date is chosen with the keyboard alone', async () => {
  const { page } = await openOrders()
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  const button = page.getByRole('button', { name: 'Дата замера: не указана' })
  const field = page.locator('#customer-date')
  await button.press('Enter')
  await page.keyboard.press('Escape')
  expect(await field.inputValue()).toBe('')
  await field.evaluate((input: HTMLInputElement) => {
    input.value = '2026-12-31'
  })
  await page.locator('#customer-date-picker').press('Enter')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  expect(await field.inputValue()).toBe('2027-01-01')
  const shown = page.getByRole('button', { name: 'Дата замера: 1 января 2027 г.' })
  expect(await shown.evaluate((element) => element.matches(':focus'))).toBe(true)
})

test('a page left open overnight does not take yesterday’s orders for today’s', async () => {
  const { page, cards } = await openOrders()
  const date = site.service.state.estimates[0]?.document.customer.date
  const lookAtNoon = async (daysLater: number) => {
    await page.clock.setFixedTime(Date.parse(`${date}T12:00+03:00`) + daysLater * 86_400_000)
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  }
  await cards.first().waitFor()
  await lookAtNoon(0)
  await page.getByRole('button', { name: 'Сегодня' }).click()
  expect(await cards.count()).toBeGreaterThan(0)
  await lookAtNoon(100)
  expect(await cards.count()).toBe(0)
})
