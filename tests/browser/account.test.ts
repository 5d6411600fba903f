import { buffer } from 'node:stream/consumers'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { LAPTOP, openPage, PHONE, signIn, useSite } from './site.ts'

const site = useSite()
const MODULE = 'demo-taliven-nord'

async function open(address: string, options: typeof LAPTOP = PHONE) {
  const opened = await openPage(site, address, options)
  opened.page.setDefaultTimeout(10_000)
  opened.page.on('dialog', (question) => void question.accept())
  return { ...opened, whatLeaked: watch(opened.page) }
}

async function openAsOwner() {
  const opened = await open(`${site.web}/index.html`, LAPTOP)
  await signIn(site, opened.context, 'owner')
  await opened.page.goto(`${site.web}/estimate.html`)
  return opened
}

/** Answers which of the secrets reached the console, an address, the page's text or its storage. */
function watch(page: Page) {
  const seen: string[] = []
  page.on('console', (message) => seen.push(message.text()))
  page.on('request', (request) => seen.push(request.url()))
  return async (secrets: string[]) => {
    const stored = await page.evaluate(() =>
      // The simulated phone has its secure store there.
      Object.entries({ ...localStorage, ...sessionStorage, 'phone-vault': '' }),
    )
    seen.push(JSON.stringify(stored), await page.locator('body').innerText())
    return secrets.filter((secret) => seen.join('\n').includes(secret))
  }
}

async function openScreen(page: Page, name: RegExp) {
  await page.locator('.estimate-app').waitFor() // The page has started.
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name }).click()
}

const saved = (page: Page) =>
  page.locator('#save-status', { hasText: /^Сохранено/ }).waitFor({ state: 'attached' })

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
  expect(page.url()).not.toContain('invite')

  const addLine = async () => {
    await page.getByText('+ Добавить', { exact: true }).click()
    await page.getByRole('button', { name: /^Полотно/ }).click()
  }
  const prices = () =>
    page
      .locator('[data-role="price"]')
      .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value))
  await page.getByLabel('Название объекта / клиент').fill('Иванова')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Смета' }).click()
  await addLine()
  await openScreen(page, /^Мои цены/)
  await page.getByLabel('Полотно, ₽/м²').fill('700,55')
  await page.getByRole('button', { name: 'Сохранить цены' }).click()
  await page.getByText('Цены сохранены.').waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  await page.getByRole('button', { name: 'Назад' }).click()
  await addLine()
  expect(await prices()).toEqual(['690', '700.55'])
  await saved(page)
  expect(errors).toEqual([])

  // The owner shuts her out while she is typing.
  await owner.page.getByRole('button', { name: 'Назад' }).click()
  await owner.page.getByRole('button', { name: /^Сотрудники/ }).click()
  await owner.page.getByLabel('Действия: Вера Ильина').click()
  await owner.page.getByRole('button', { name: 'Отключить' }).click()
  await owner.page.getByText('Доступ закрыт на всех устройствах').waitFor()
  await page.locator('[data-role="price"]').first().fill('555')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByText('Вход завершён сервером.').waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  expect(await page.locator('body').innerText()).not.toContain('Иванова')

  const vera = site.service.state.accounts.find(({ login }) => login === 'vera')
  if (vera) vera.disabledAt = null
  await page.getByRole('button', { name: 'Аккаунт' }).click()
  await page.getByPlaceholder('Ваш пароль').fill('vera-secret')
  await page.getByRole('button', { name: 'Войти', exact: true }).click()
  await page
    .getByRole('button', { name: /Иванова/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Восстановить' }).click()
  expect(await prices()).toEqual(['555', '700.55'])
  expect(await whatLeaked(['vera-secret'])).toEqual([])
})

test('a price file that nobody changed changes nothing', async () => {
  const { page, errors } = await openAsOwner()
  await openScreen(page, /^Цены компании/)
  const module = site.service.state.modules.find(({ key }) => key === MODULE)
  const before = structuredClone(module?.prices)
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Выгрузить XLSX' }).click()
  const file = await buffer(await (await download).createReadStream())
  await page
    .getByLabel('Загрузить CSV / XLSX')
    .setInputFiles({ name: 'ЦЕНЫ.XLSX', mimeType: '', buffer: file })
  await page.getByText('Файл проверен.').waitFor()
  await page.getByRole('button', { name: 'Сохранить цены' }).click()
  await page.getByText('Цены сохранены.').waitFor()
  expect(module?.prices).toEqual({ ...before, revision: (before?.revision ?? 0) + 1 })
  expect(errors).toEqual([])
})

test('work made without an account is copied into it, and sent when it is chosen', async () => {
  const { page, errors, whatLeaked } = await open(`${site.phone}/estimate.html`)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Петров')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await saved(page)
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByText('Войти сотрудником').click()
  await page.getByLabel('Код компании').fill(MODULE)
  await page.getByLabel('Логин сотрудника').fill('anna')
  await page.getByLabel('Старые локальные сметы и фото').selectOption('copy')
  const password = page.getByRole('textbox', { name: 'Пароль' })
  await password.fill('demo-boris')
  await password.press('Enter')
  await page.getByText('Неверный логин или пароль.').last().waitFor()
  expect(errors.splice(0)).toEqual([expect.stringContaining('401')])
  await password.fill('demo-anna')
  const reloaded = page.waitForEvent('load')
  await password.press('Enter')
  await reloaded
  await page.getByText('Петров').first().waitFor()

  const isSent = () =>
    site.service.state.estimates.some(({ document }) => document.customer.name === 'Петров')
  await openScreen(page, /^Синхронизация/)
  await page.getByRole('button', { name: /^Отправить сметы и фото.*\(1\)$/ }).click()
  expect(isSent()).toBe(false)
  await page.getByRole('checkbox', { name: 'Петров' }).check()
  await page.getByRole('button', { name: 'Отправить выбранные' }).click()
  await page.getByText('Поставлено в очередь и отправлено: 1.').last().waitFor()
  expect(isSent()).toBe(true)
  const vault = await page.evaluate(() => localStorage.getItem('phone-vault') ?? '')
  const token = /"refreshToken":"([^"]+)/.exec(vault)?.[1] ?? ''
  expect(token).not.toBe('')
  expect(await whatLeaked(['demo-anna', 'demo-boris', token])).toEqual([])
  expect(errors).toEqual([])
})
