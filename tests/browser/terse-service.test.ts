// People at work with a service that says no more than it has to.

import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { tersely } from '../terse-answers.ts'
import { customerName, jpeg, ordersOf, saveStatus } from './estimate-page.ts'
import { caughtUp, openPage, PHONE, signIn, useSite } from './site.ts'

const site = useSite()

/**
 * The pattern is tried on the whole address and anchored at its end, so `/api/module-login`
 * matches, while the same path with a query string does not.
 */
const NEEDS_NO_WORDS = /\/(module-login|module-logout|disable)$/

/** It has no prices yet, and no ceilings. */
const NEW_COMPANY = { estimateCurrency: 'KZT', estimateItemCatalog: {}, ceilingPresets: null }

/**
 * Stands between the page and the service: the request is really carried out, and only the answer
 * is cut down. A successful answer to one of the wordless requests loses its body, an answer that
 * is not JSON passes as it is, and JSON goes through `tersely`.
 */
async function answerTersely(route: Route) {
  const request = route.request()
  const response = await route.fetch()
  // A refusal keeps its status and body: without `ok()` a wrong password would also arrive as a
  // 204 and look like a success.
  if (NEEDS_NO_WORDS.test(request.url()) && response.ok())
    return route.fulfill({ response, status: 204, body: '' })
  if (!response.headers()['content-type']?.includes('json')) return route.fulfill({ response })
  const told = await tersely(new Response(await response.text()), { method: request.method() })
  // Company data gets the fields of `NEW_COMPANY` last, so they win over what the service has
  // told. For other addresses `isCompany && NEW_COMPANY` is false, and spreading false adds
  // nothing.
  const isCompany = request.url().includes('/api/modules/')
  return route.fulfill({
    response,
    json: { ...(await told.json()), ...(isCompany && NEW_COMPANY) },
  })
}

test('a service of few words loses no photo, signs nobody out and leaves no screen empty', async () => {
  const { page, context, errors } = await openPage(site, site.blank, PHONE)
  page.on('dialog', (question) => void question.accept())
  await context.route('**/api/**', answerTersely)
  await page.goto(`${site.web}/estimate.html`)
  await page.getByRole('button', { name: 'Войти в компанию' }).click()
  await page.locator('#company-login').fill('owner')
  await page.locator('#module-password').fill('demo-owner')
  // The word of a gateway, which signs nobody in.
  await page.route('**/api/module-login', (route) => route.fulfill({ body: 'OK' }), { times: 1 })
  await page.keyboard.press('Enter')
  await page.getByText('Не удалось связаться с сервером.').waitFor()
  // The gateway's route was good for one request and is used up. This try reaches `answerTersely`,
  // where a successful sign-in comes back as an empty 204.
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await customerName(page).fill('Немногословный')
  await saveStatus(page, /^Сохранено/)
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  await page.locator('.estimate-photo-input').setInputFiles([await jpeg('one')])
  await page.locator('.estimate-photo-cell').waitFor()
  // With the focus the page asks again who is signed in: it must still be the same employee.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await caughtUp(page)
  // `count()` does not wait, so the page has to catch up first; otherwise the cell could be
  // counted before the answer about the employee has had its effect.
  expect(await page.locator('.estimate-photo-cell').count()).toBe(1)
  await page.reload()
  await page.getByText('Помещение 1').first().waitFor()
  // `toMatchObject` compares the length of arrays too, so this also shows that there is exactly
  // one order of that name.
  expect(ordersOf(site, 'Немногословный')).toMatchObject([{ document: { currency: 'KZT' } }])

  const openScreen = async (name: RegExp) => {
    await page.evaluate(() => window.KORVANT_COMPANY_NAV?.open())
    await page.getByRole('button', { name }).click()
  }
  await openScreen(/^Цены компании/)
  await page.locator('.company-price-row').first().waitFor()
  await page.getByRole('button', { name: 'Назад' }).click()
  await page.getByRole('button', { name: /^Сотрудники/ }).click()
  await page.getByLabel('Действия: Анна').click()
  await page.getByRole('button', { name: 'Отключить' }).click()
  await page.getByText(/^Доступ закрыт/).waitFor()
  await page.locator('#module-logout-button').dispatchEvent('click')
  await page.getByText('Вы вышли из модуля.').waitFor({ state: 'attached' })
  await caughtUp(page)
  expect(await page.evaluate(() => Object.keys(localStorage))).not.toContain(
    'company-sign-out-waits',
  )
  expect(errors).toEqual([])
})

test('estimates of a company without a price list are in its own currency', async () => {
  const { page, context } = await openPage(site, site.blank, PHONE)
  await signIn(site, context, 'owner')
  await page.route('**/api/modules/*', async (route) => {
    const response = await route.fetch()
    // The null comes after the spread and replaces the empty catalog of `NEW_COMPANY`: the test
    // above has a price list without entries, this one has none at all.
    const company = { ...(await response.json()), ...NEW_COMPANY, estimateItemCatalog: null }
    await route.fulfill({ response, json: company })
  })
  await page.goto(`${site.web}/estimate.html`)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await customerName(page).fill('Без цен')
  await saveStatus(page, /^Сохранено/)
  expect(ordersOf(site, 'Без цен')).toMatchObject([{ document: { currency: 'KZT' } }])
})
