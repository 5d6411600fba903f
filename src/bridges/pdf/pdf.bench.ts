// A long estimate as PDF, from the press to the finished file.

import { expect, test } from 'vitest'
import { openPage, signIn, useSite } from '../../../tests/browser/site.ts'
import { lineWith, roomWith } from '../../core/estimate-model/sample.ts'

/**
 * The wanted time for one page, which is only printed; the test fails from ten times as much, 2000
 * ms.
 */
const AIM_MS = 200

const site = useSite()

test('an estimate of many pages', async () => {
  const { page, context } = await openPage(site, `${site.web}/index.html`)
  await signIn(site, context, 'anna')
  const line = (number: number) => lineWith({ label: `Работа ${number}` })
  const room = (number: number) =>
    roomWith({
      id: `room-${number}`,
      name: `Помещение ${number}`,
      items: Array.from({ length: 25 }, (_, index) => ({
        ...line(index),
        id: `${number}-${index}`,
      })),
    })
  // 25 rooms of 25 lines give 625 lines, and each line's id joins room number and index so that
  // none repeats.
  const rooms = Array.from({ length: 25 }, (_, number) => room(number))
  const data = {
    moduleKey: 'demo-taliven-nord',
    estimate: { customer: { name: 'Большой дом' }, rooms, commonItems: [] },
  }
  const answer = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  const { id } = (await answer.json()).estimate
  await page.goto(`${site.web}/estimate.html?estimate=${id}`)
  await page.locator('#save-status', { hasText: /^Открыто/ }).waitFor({ state: 'attached' })

  const measured = await page.evaluate(async () => {
    // Kept before the wrapper below takes its place on window, because the wrapper calls it to do
    // the real work.
    const make = window.KORVANT_GENERATE_AND_SHARE_PDF
    if (!make) throw new Error('The page makes no PDF')
    let pages = 0
    let ms = 0
    await new Promise<void>((done) => {
      window.KORVANT_GENERATE_AND_SHARE_PDF = async (request) => {
        // The clock starts when the button's code calls the function, so it covers loading the
        // libraries, drawing and handing over the file.
        const start = performance.now()
        const onProgress = (text: string) => {
          // "страница 3 из 12" sets 12; a message without a total, such as the first one, leaves
          // the count as it was.
          pages = Number(/из (\d+)/.exec(text)?.[1] ?? pages)
        }
        const result = await make({ ...request, onProgress })
        ms = performance.now() - start
        done()
        return result
      }
      document.getElementById('local-pdf-button')?.click()
    })
    return { pages, ms }
  })
  // One-time costs such as loading the libraries are spread over the pages too.
  const pageMs = measured.ms / measured.pages
  const total = `${measured.pages} pages in ${Math.round(measured.ms)} ms`
  console.log(`bench: PDF, ${total}: ${Math.round(pageMs)} ms a page (aim: ${AIM_MS} ms)`)
  expect(pageMs).toBeLessThan(10 * AIM_MS)
})
