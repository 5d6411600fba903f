/*
 * Measures in a real browser how long a large estimate takes to open and how long a typed key
 * takes to show. The estimate is posted to the service first, then opened from the page's list at
 * phone size with the processor slowed four times. Both times are printed beside their aims, and
 * the test fails only when one reaches ten times its aim.
 */
import { expect, test } from 'vitest'
import { typePrices } from '../../../../tests/browser/estimate-page.ts'
import { openPage, PHONE, signIn, useSite } from '../../../../tests/browser/site.ts'
import { rectangle } from './sample-room.ts'

const OPENING_AIM_MS = 1500
const KEY_AIM_MS = 50
const MODULE_KEY = 'demo-taliven-nord'
const sources = ['area', 'perimeter', 'manual', 'corners', 'manual']

const lineOf = (room: number, line: number) => ({
  id: `item-${room}-${line}`,
  label: `Работа ${line}`,
  unit: 'м',
  quantity: 2,
  quantitySource: sources[line % sources.length],
  unitPriceKopecks: 12_345,
})
const rooms = Array.from({ length: 30 }, (_, room) => ({
  id: `room-${room}`,
  name: `Помещение ${room + 1}`,
  activeMeasurementSource: 'legacy',
  measurement: { mode: 'rectangle', vertices: rectangle(5200, 3800), heightMm: 2700 },
  items: Array.from({ length: 30 }, (_, line) => lineOf(room, line)),
}))

const site = useSite()

test('opening an estimate of 30 rooms with 30 lines each, and typing in it', async () => {
  const { page, context } = await openPage(site, `${site.web}/index.html`, PHONE)
  await signIn(site, context, 'anna')
  const data = { moduleKey: MODULE_KEY, estimate: { customer: { name: 'Большой дом' }, rooms } }
  await context.request.post(`${site.web}/api/admin/estimates`, { data })

  await page.goto(`${site.web}/estimate.html`)
  const order = page.getByText('Большой дом').first()
  await order.waitFor()
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  // The clock runs inside the page, so the traffic between test and browser is not counted. It
  // stops after the first room card has appeared and a frame has been requested; the wait for all
  // 900 rows (30 × 30) comes later and is not part of the figure.
  const openingMs = await order.evaluate(async (order) => {
    const start = performance.now()
    ;(order as HTMLElement).click()
    while (!document.querySelector('.estimate-room')) await new Promise((go) => setTimeout(go, 5))
    await new Promise((go) => requestAnimationFrame(() => setTimeout(go)))
    return performance.now() - start
  })
  await page.waitForFunction(() => document.querySelectorAll('.estimate-item-row').length === 900)
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('room-3'))
  const price = page.locator('[data-room-id="room-3"] [data-role="price"]').first()
  const keyMs = await typePrices(price)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 1 })

  report('opening 30 rooms with 30 lines', openingMs, OPENING_AIM_MS)
  report('a key typed there, to the next frame', keyMs, KEY_AIM_MS)
})

function report(what: string, ms: number, aimMs: number) {
  const figure = `${Math.round(ms)} ms (aim: ${aimMs} ms)`
  console.log(`bench: ${what}, processor slowed 4 times: ${figure}`)
  // The limits are 15 000 ms for opening and 500 ms for a key, wide enough for slower machines.
  expect(ms).toBeLessThan(10 * aimMs)
}
