import { expect, test } from 'vitest'
import { openPage, PHONE, useSite } from '../../../../tests/browser/site.ts'
import { rectangle } from './sample-room.ts'

const AIM_MS = 1500
const MODULE_KEY = 'demo-taliven-nord'
const sources = ['area', 'perimeter', 'manual', 'corners', 'manual']

const lineOf = (room: number, line: number) => ({
  ...{ id: `item-${room}-${line}`, label: `Работа ${line}`, unit: 'м', quantity: 2 },
  ...{ quantitySource: sources[line % sources.length], unitPriceKopecks: 12_345 },
})
const rooms = Array.from({ length: 30 }, (_, room) => ({
  ...{ id: `room-${room}`, name: `Помещение ${room + 1}`, activeMeasurementSource: 'legacy' },
  measurement: { mode: 'rectangle', vertices: rectangle(5200, 3800), heightMm: 2700 },
  items: Array.from({ length: 30 }, (_, line) => lineOf(room, line)),
}))

const site = useSite()

test('opening an estimate of 30 rooms with 30 lines each', async () => {
  const { page, context } = await openPage(site, `${site.web}/index.html`, PHONE)
  const post = (path: string, data: object) => context.request.post(site.web + path, { data })
  await post('/api/module-login', { moduleKey: MODULE_KEY, login: 'anna', password: 'demo-anna' })
  const estimate = { customer: { name: 'Большой дом' }, rooms }
  await post('/api/admin/estimates', { moduleKey: MODULE_KEY, estimate })

  await page.goto(`${site.web}/estimate.html`)
  const order = page.getByText('Большой дом').first()
  await order.waitFor()
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const openingMs = await order.evaluate(async (order) => {
    const start = performance.now()
    ;(order as HTMLElement).click()
    while (!document.querySelector('.estimate-room')) await new Promise((go) => setTimeout(go, 5))
    await new Promise((go) => requestAnimationFrame(() => setTimeout(go)))
    return performance.now() - start
  })
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  await page.waitForFunction(() => document.querySelectorAll('.estimate-item-row').length === 900)

  const figure = `${Math.round(openingMs)} ms (aim: ${AIM_MS} ms)`
  console.log(`bench: opening 30 rooms with 30 lines, processor slowed 4 times: ${figure}`)
  expect(openingMs).toBeLessThan(10 * AIM_MS)
})
