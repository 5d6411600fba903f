// A company after two years beside one that has just begun: how long its people wait for their orders.

import { expect, test } from 'vitest'
import {
  openEstimates,
  openPage,
  PHONE,
  signInOnPhone,
  useSite,
} from '../../../tests/browser/site.ts'
import { growCompany } from '../../../tests/large-company.ts'

const AIM_MS = { browser: 3000, phone: 4000 }
const site = useSite()

async function waitForOrders(what: string, aimMs: number, start: () => Promise<unknown>) {
  const begun = performance.now()
  await start()
  const ms = performance.now() - begun
  console.log(`bench: ${what}: ${ms.toFixed(0)} ms (aim: ${aimMs} ms)`)
  expect(ms).toBeLessThan(aimMs * 10)
}

for (const size of ['a few', '1,500'])
  test(`${size} orders`, async () => {
    if (size !== 'a few') growCompany(site.service)
    const { page: laptop } = await openEstimates(site, 'owner')
    const card = '.estimate-order-card'
    await waitForOrders(`${size} orders in a browser`, AIM_MS.browser, async () => {
      await laptop.reload()
      await laptop.locator(card).first().waitFor()
    })
    const { page } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
    page.setDefaultTimeout(100_000)
    await waitForOrders(`${size} orders on a new phone`, AIM_MS.phone * 3, async () => {
      await signInOnPhone(page, 'owner')
      await page.locator(card).first().waitFor()
    })
    await waitForOrders(`${size} orders at the start of a phone`, AIM_MS.phone, async () => {
      await page.reload()
      await page.locator(card).first().waitFor()
    })
  })
