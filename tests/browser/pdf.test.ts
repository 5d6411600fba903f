// The PDF that a client gets: every line once and whole, under its table's head on each page.

import { expect, test } from 'vitest'
import { openPage, useSite } from './site.ts'

const site = useSite()

test('a long table is cut between rows, and its head is drawn again for the next page', async () => {
  const { page, errors } = await openPage(site, `${site.web}/estimate.html`)
  const rows = Array.from({ length: 60 }, (_, row) => `Строка ${row + 1}.`)
  const download = page.waitForEvent('download')
  const drawn = await page.evaluate(async (labels) => {
    const container = document.createElement('div')
    container.className = 'estimate-print-page'
    const lines = labels.map((label) => `<tr data-pdf-atomic><td>${label}</td><td>1</td></tr>`)
    container.innerHTML = `<table class="estimate-print-table">
      <thead data-pdf-atomic><tr><th>Позиция</th><th>Кол-во</th></tr></thead>
      <tbody>${lines.join('')}</tbody></table>`
    document.body.append(container)
    const slices: string[] = []
    const watch = new MutationObserver((records) => {
      for (const node of records.flatMap(({ addedNodes }) => [...addedNodes]))
        if ((node as Element).className === 'estimate-print-page')
          slices.push(node.textContent?.trim() ?? '')
    })
    watch.observe(document.body, { childList: true })
    await window.KORVANT_GENERATE_AND_SHARE_PDF?.({ container, filename: 'смета.pdf' })
    watch.disconnect()
    container.remove()
    return {
      slices,
      left: document.querySelectorAll('canvas, iframe, .estimate-print-page').length,
    }
  }, rows)
  expect((await download).suggestedFilename()).toBe('смета.pdf')
  expect(drawn.slices.join(' ').match(/Строка \d+\./g)).toEqual(rows)
  expect(drawn.slices.filter((text) => text === 'ПозицияКол-во')).toHaveLength(1)
  expect(drawn.left).toBe(0)
  expect(errors).toEqual([])
})
