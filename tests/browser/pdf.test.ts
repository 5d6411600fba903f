// The PDF that a client gets: every line once and whole, under its table's head on each page, and its sums.

import { expect, test } from 'vitest'
import { lineWith, roomWith } from '../../src/core/estimate-model/sample.ts'
import { saveStatus } from './estimate-page.ts'
import { MODULE, openPage, signIn, useSite } from './site.ts'

const site = useSite()

test('a long table is cut between rows, each page repeats its head, and no page is empty', async () => {
  const { page, context, errors } = await openPage(site, site.blank)
  await signIn(site, context, 'anna')
  const labels = Array.from({ length: 60 }, (_, row) => `Строка ${row + 1}.`)
  const items = labels.map((label) => lineWith({ label, quantity: 2, unitPriceKopecks: 45_050 }))
  const estimate = {
    customer: { name: 'Иванова' },
    rooms: [roomWith({ items })],
    commonItems: [],
    discount: { type: 'percent', percent: 5 },
    advanceKopecks: 1_000_000,
  }
  const data = { moduleKey: MODULE, estimate }
  const answer = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  const { id } = (await answer.json()).estimate
  await page.goto(`${site.web}/estimate.html?estimate=${id}`)
  await saveStatus(page, /^Открыто/)

  await page.locator('.estimate-add-item-custom').first().dispatchEvent('click')
  expect(await page.locator('.estimate-item-row').count()).toBe(61)

  const download = page.waitForEvent('download')
  const pages = page.evaluate(async () => {
    const drawn: { text: string; hasInk: boolean }[] = []
    const take = window.createImageBitmap
    window.createImageBitmap = (picture: ImageBitmapSource) => {
      const canvas = picture as HTMLCanvasElement
      const pixels = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height)
      // Between the whole document and the page that is copied ahead.
      const slice = document.querySelectorAll('.estimate-print-page')[1]
      drawn.push({
        text: slice?.textContent?.replace(/\s+/g, ' ') ?? '',
        hasInk: pixels?.data.some((value) => value < 90) ?? false,
      })
      return take(canvas)
    }
    const button = document.getElementById('local-pdf-button') as HTMLButtonElement
    button.click()
    await new Promise((resolve) => {
      new MutationObserver(() => button.disabled || resolve(null)).observe(button, {
        attributes: true,
      })
    })
    return drawn
  })
  expect((await download).suggestedFilename()).toBe(`smeta-Иванова-${id}.pdf`)
  const drawn = await pages
  expect(drawn.map(({ hasInk }) => hasInk)).not.toContain(false)
  const texts = drawn.map(({ text }) => text)
  expect(texts.join('').match(/Строка \d+\./g)).toEqual(labels)
  expect(texts.filter((text) => /^\s*Позиция/.test(text))).toHaveLength(1)
  expect(texts[0]).toContain('Длины на схеме — в сантиметрах.')
  expect(texts.at(-1)).toContain('Строка 60.м² 2450,50 ₽ 901 ₽')
  expect(texts.at(-1)).toContain(
    'Подытог54 060 ₽Скидка2 703 ₽Итого51 357 ₽Аванс10 000 ₽Остаток41 357 ₽',
  )
  expect(texts.join('')).not.toContain('не задана') // the line that was left empty
  expect(await page.locator('canvas, iframe, .estimate-print-page').count()).toBe(0)
  expect(errors).toEqual([])
})
