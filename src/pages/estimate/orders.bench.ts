/*
 * Times a change of the search text in a real page that lists 500 orders. The service's records
 * are multiplied before the page opens; then the bench logs in, waits for the full list, slows the
 * processor and enters the texts one by one. The slowest is printed beside the aim of 50 ms, but
 * the test fails only from 500 ms on.
 */
import { expect, test } from 'vitest'
import { openPage, PHONE, useSite } from '../../../tests/browser/site.ts'

const AIM_MS = 50
const ORDERS = 500
const TYPED = ['а', 'ан', 'анна', 'анна 1', 'анна', 'а', '', 'ли', '']
const NAMES = ['Анна', 'Рустам', 'Марина', 'Иван', 'Ольга']

const site = useSite()

test('one key press in the search over 500 orders', async () => {
  const { estimates } = site.service.state
  const demo = [...estimates]
  // Copies go round the existing records: with three of them, index 3 clones the first and names
  // it "Иван 3".
  for (let index = demo.length; index < ORDERS; index += 1) {
    const record = structuredClone(demo[index % demo.length]) as (typeof demo)[number]
    record.document.customer.name = `${NAMES[index % NAMES.length]} ${index}`
    estimates.push({ ...record, id: `order-${index}`, number: index })
  }
  const { page, context } = await openPage(site, `${site.web}/index.html`, PHONE)
  const login = { moduleKey: 'demo-taliven-nord', login: 'owner', password: 'demo-owner' }
  await context.request.post(`${site.web}/api/module-login`, { data: login })
  await page.goto(`${site.web}/estimate.html`)
  await page.getByText(`Сохранённых смет: ${ORDERS}`).waitFor()
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

  const pressesMs: number[] = []
  for (const text of TYPED) {
    const pressMs = await page.getByPlaceholder(/^Поиск/).evaluate(async (field, text) => {
      // The timeout set inside the frame callback runs after that frame, so the figure includes
      // the redraw.
      const nextFrame = () => new Promise((go) => requestAnimationFrame(() => setTimeout(go)))
      await nextFrame()
      const start = performance.now()
      ;(field as HTMLInputElement).value = text
      field.dispatchEvent(new Event('input'))
      await nextFrame()
      return performance.now() - start
    }, text)
    pressesMs.push(pressMs)
  }
  const worstMs = Math.max(...pressesMs)
  const figure = `${Math.round(worstMs)} ms (aim: ${AIM_MS} ms)`
  console.log(
    `bench: searching ${ORDERS} orders, worst key press, processor slowed 4 times: ${figure}`,
  )
  expect(worstMs).toBeLessThan(10 * AIM_MS)
})
