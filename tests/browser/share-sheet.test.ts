// Whoever tries the app in a desktop browser gets the files that a phone would hand to other apps.

import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { openPage, PHONE, signInOnPhone, useSite } from './site.ts'

const site = useSite()

test('an exported price list can be downloaded, or left alone without a complaint', async () => {
  const { page, errors } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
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
