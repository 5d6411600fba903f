// Whoever tries the app in a desktop browser gets the files that a phone would hand to other apps.

import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { openPage, PHONE, signInOnPhone, stopTime, useSite } from './site.ts'

const site = useSite()

test('an exported price list can be downloaded, or left alone without a complaint', async () => {
  const { page, errors } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name: /^Цены компании/ }).click()

  const sheet = page.getByRole('dialog').filter({ hasText: 'ceny-RUB.csv' })
  await page.getByRole('button', { name: 'Выгрузить CSV' }).click()
  // The wait starts before the press, since a download that begins at once would otherwise be
  // missed.
  const download = page.waitForEvent('download')
  await sheet.getByText('Скачать').click()
  expect((await download).suggestedFilename()).toBe('ceny-RUB.csv')
  const text = (await buffer(await (await download).createReadStream())).toString()
  expect(text).toContain('Полотно;м²;Площадь;690;RUB')

  await page.getByRole('button', { name: 'Выгрузить CSV' }).click()
  await sheet.getByText('Закрыть').click()
  await sheet.waitFor({ state: 'detached' })
  // Read only after the sheet has gone, so that the text is that of the page left behind.
  expect(await page.locator('body').innerText()).not.toMatch(/cancel/i)
  expect(errors).toEqual([])
})

test('whoever closes the sheet is told so, however the phone tells it, and is held up by none that is silent', async () => {
  const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'owner')
  await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
  await page.getByRole('button', { name: /^Цены компании/ }).click()
  const exportWith = async (answer: 'text' | 'none') => {
    await page.evaluate((answer) => {
      const phone = (
        window as never as { Capacitor: { nativePromise(...call: string[]): unknown } }
      ).Capacitor
      const call = phone.nativePromise
      // Only `Share` gets a made-up answer; other calls go on to the function kept in `call`. The
      // second use wraps the first but answers `Share` itself, so the newer answer holds.
      phone.nativePromise = (plugin = '', ...rest) => {
        if (plugin !== 'Share') return call(plugin, ...rest)
        // This mark tells the test that the page has reached the share call; without it time could
        // be stopped too early.
        document.body.dataset.asked = answer
        // One answer refuses with a bare string instead of an Error, the other is a promise that
        // never settles.
        return answer === 'text' ? Promise.reject('Share canceled') : new Promise(() => {})
      }
    }, answer)
    await page.getByRole('button', { name: 'Выгрузить CSV' }).click()
    await page.locator(`[data-asked=${answer}]`).waitFor()
  }
  await exportWith('text')
  await page.getByText('Каталог не выгружен: меню «Поделиться» закрыто.').waitFor()

  await exportWith('none')
  await stopTime(page)
  const show = (isActive: boolean) =>
    page.evaluate(
      (detail) => void dispatchEvent(new CustomEvent('phone:appStateChange', { detail })),
      {
        isActive,
      },
    )
  await show(false)
  await show(true)
  // The share call never answers here, so leaving the app and coming back has to be enough: within
  // two seconds of page time the export counts as done.
  await page.clock.runFor(2000)
  await page.getByText('Каталог выгружен.').waitFor()
})
