/*
 * Fills the order list up to 500 records, enters search texts in the page one after another and
 * times each until its frame is drawn. Every text is measured in seven rounds. The slowest of the
 * medians per text is printed beside the aim, and the test fails only from ten times that aim.
 */
import { expect, test } from 'vitest'
import { openEstimates, useSite } from '../../../../tests/browser/site.ts'

const AIM_MS = 50
const ORDERS = 500
const ROUNDS = 7
const TYPED = ['а', 'ан', 'анна', 'анна 1', 'анна', 'а', '', 'ли', '']
const NAMES = ['Анна', 'Рустам', 'Марина', 'Иван', 'Ольга']

/**
 * Of seven rounds it takes index 7 >> 1 = 3, the fourth smallest, so three spoiled presses can't
 * move it far.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

const site = useSite()

test('one key press in the search over 500 orders', async () => {
  const { records } = site.service
  const demo = records.list('estimates')
  for (let index = demo.length; index < ORDERS; index += 1) {
    // A deep copy: a shallow one would share the nested customer with the demo entry, and the new
    // name would land there too.
    const record = structuredClone(demo[index % demo.length]) as (typeof demo)[number]
    record.document.customer.name = `${NAMES[index % NAMES.length]} ${index}`
    records.put('estimates', { ...record, id: `order-${index}`, number: index })
  }
  const { page, context } = await openEstimates(site, 'owner')
  await page.getByText(`Сохранённых смет: ${ORDERS}`).waitFor()
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

  const press = (text: string) =>
    page.getByPlaceholder(/^Поиск/).evaluate(async (field, text) => {
      // The timeout is set inside the frame callback, so it runs after that frame and the time
      // includes layout, not just the input handler.
      const nextFrame = () => new Promise((go) => requestAnimationFrame(() => setTimeout(go)))
      await nextFrame()
      const start = performance.now()
      ;(field as HTMLInputElement).value = text
      field.dispatchEvent(new Event('input'))
      await nextFrame()
      return performance.now() - start
    }, text)
  const rounds: number[][] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const pressesMs: number[] = []
    for (const text of TYPED) pressesMs.push(await press(text))
    rounds.push(pressesMs)
  }
  // The median of all rounds: whatever else runs on this machine spoils single presses.
  const usualMs = TYPED.map((_, index) => median(rounds.map((pressesMs) => pressesMs[index] ?? 0)))
  const worstMs = Math.max(...usualMs)
  const figure = `${Math.round(worstMs)} ms (aim: ${AIM_MS} ms)`
  console.log(
    `bench: searching ${ORDERS} orders, worst key press, processor slowed 4 times: ${figure}`,
  )
  expect(worstMs).toBeLessThan(10 * AIM_MS)
})
