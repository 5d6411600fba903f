// Whoever tries the app in a desktop browser gets the files that a phone would hand to other apps.

import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { openPage, PHONE, useSite } from './site.ts'

const site = useSite()

test('an exported price list can be downloaded, or left alone without a complaint', async () => {
  const { page, errors } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  page.setDefaultTimeout(10_000)
  const openAccount = async () => {
    await page.locator('.estimate-app').waitFor()
    await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  }
  await openAccount()
  await page.getByText('Войти сотрудником').click()
  await page.getByLabel('Код компании').fill('demo-taliven-nord')
  await page.getByLabel('Логин сотрудника').fill('owner')
  await page.getByLabel('Старые локальные сметы и фото').selectOption('keep')
  const password = page.getByRole('textbox', { name: 'Пароль' })
  await password.fill('demo-owner')
  const reloaded = page.waitForEvent('load')
  await password.press('Enter')
  await reloaded
  await openAccount()
  await page.getByRole('button', { name: /^Цены компании/ }).click()

  const sheet = page.getByRole('dialog').filter({ hasText: 'ceny-RUB.csv' })
  await page.getByRole('button', { name: 'Выгрузить CSV' }).click()
  const download = page.waitForEvent('download')
  await sheet.getByText('Скачать').click()
  expect((await download).suggestedFilename()).toBe('ceny-RUB.csv')
  const text = (await buffer(await (await download).createReadStream())).toString()
  expect(text).toContain('Полотно;м²;Площадь;690;RUB')

  await page.getByRole('button', { name: 'Выгрузить CSV' }).click()
  await sheet.getByText('Закрыть').click()
  await sheet.waitFor({ state: 'detached' })
  expect(await page.locator('body').innerText()).not.toMatch(/cancel/i)
  expect(errors).toEqual([])
})
