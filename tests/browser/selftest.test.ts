/*
 * Opens the built self-check page with a phone's settings and expects seven passed examples, a
 * native app environment and no reported errors.
 */
import { expect, test } from 'vitest'
import { openPage, PHONE, useSite } from './site.ts'

const site = useSite()

test('the phone pages as built reach the figures of all seven control examples', async () => {
  const { page, errors } = await openPage(site, `${site.phone}/selftest.html`, PHONE)
  await page.getByText('Все примеры пройдены: 7/7.').waitFor()
  expect(await page.locator('.case.ok').count()).toBe(7)
  expect(await page.locator('#env').innerText()).toContain('Нативное приложение: да')
  expect(errors).toEqual([])
})
