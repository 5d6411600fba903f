// The PDF that a client gets: every line once and whole, under its table's head on each page, and its sums.

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { lineWith, roomWith } from '../../src/core/estimate-model/sample.ts'
import { jpeg, saveStatus } from './estimate-page.ts'
import { MODULE, openPage, PHONE, signIn, useSite } from './site.ts'

const site = useSite()

/**
 * Stores the estimate through the admin interface and then opens it by its new id, so a test
 * starts from a saved document without typing. The sign-in comes first because the request goes
 * out with the cookies of this browser context. Waiting for the status makes sure that the
 * document has loaded before a test touches the page.
 */
async function openNew(estimate: object) {
  const { page, context, errors } = await openPage(site, site.blank)
  await signIn(site, context, 'anna')
  const data = { moduleKey: MODULE, estimate }
  const answer = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  const { id } = (await answer.json()).estimate
  await page.goto(`${site.web}/estimate.html?estimate=${id}`)
  await saveStatus(page, /^Открыто/)
  return { page, errors, id }
}

/** Makes the PDF, and answers its file name and what each of its pages shows. */
async function print(page: Page) {
  // Listening starts before the click further down, as the event could otherwise pass unheard. It
  // is awaited only at the end, once the page has finished its work.
  const download = page.waitForEvent('download')
  const drawn = await page.evaluate(async () => {
    const drawn: { text: string; hasInk: boolean }[] = []
    const take = window.createImageBitmap
    // The wrapper notes each canvas at the moment it is handed over, while the print elements
    // still stand in the document; after printing they are gone, so their text could not be read
    // later.
    window.createImageBitmap = (picture: ImageBitmapSource) => {
      const canvas = picture as HTMLCanvasElement
      const pixels = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height)
      // The first of these elements is the whole document, the third the page that is copied ahead.
      const slice = document.querySelectorAll('.estimate-print-page')[1]
      // Runs of white space, hard spaces among them, become one plain space, so the tests can
      // compare sums such as "54 060 ₽". An opaque white canvas holds 255 in every channel and
      // counts as having no ink; one value below 90 is enough to count.
      drawn.push({
        text: slice?.textContent?.replace(/\s+/g, ' ') ?? '',
        hasInk: pixels?.data.some((value) => value < 90) ?? false,
      })
      return take(canvas)
    }
    const button = document.getElementById('local-pdf-button') as HTMLButtonElement
    button.click()
    // Waits for a change of attribute that finds the button enabled. A change that leaves it
    // disabled, while work goes on, is passed over.
    await new Promise((resolve) => {
      new MutationObserver(() => button.disabled || resolve(null)).observe(button, {
        attributes: true,
      })
    })
    return drawn
  })
  return { filename: (await download).suggestedFilename(), drawn }
}

test('a long table is cut between rows, each page repeats its head, and no page is empty', async () => {
  const labels = Array.from({ length: 60 }, (_, row) => `Строка ${row + 1}.`)
  const items = labels.map((label) => lineWith({ label, quantity: 2, unitPriceKopecks: 45_050 }))
  const estimate = {
    customer: { name: 'Иванова' },
    rooms: [roomWith({ items })],
    commonItems: [],
    discount: { type: 'percent', percent: 5 },
    advanceKopecks: 1_000_000,
  }
  const { page, errors, id } = await openNew(estimate)
  // Adds a blank line to the sixty stored ones, hence 61 rows on the page, and gives the later
  // check for unprinted empty lines something to catch.
  await page.locator('.estimate-add-item-custom').first().dispatchEvent('click')
  expect(await page.locator('.estimate-item-row').count()).toBe(61)

  const { filename, drawn } = await print(page)
  expect(filename).toBe(`smeta-Иванова-${id}.pdf`)
  expect(drawn.map(({ hasInk }) => hasInk)).not.toContain(false)
  const texts = drawn.map(({ text }) => text)
  // The full stop closes each label, so "Строка 1." is not found within "Строка 10.". Comparing
  // the joined matches with the list finds a line that is lost, doubled, cut apart or out of
  // order.
  expect(texts.join('').match(/Строка \d+\./g)).toEqual(labels)
  expect(texts.filter((text) => /^\s*Позиция/.test(text))).toHaveLength(1)
  expect(texts[0]).toContain('Длины на схеме — в сантиметрах.')
  // Cells follow each other without a separator: "2450,50" is the quantity 2 and then the price
  // 450,50.
  expect(texts.at(-1)).toContain('Строка 60.м² 2450,50 ₽ 901 ₽')
  // Sixty lines of 2 × 450,50 = 901 ₽ make 54 060 ₽. Five percent of that is 2 703 ₽, which leaves
  // 51 357 ₽, and the advance of 10 000 ₽ leaves 41 357 ₽.
  expect(texts.at(-1)).toContain(
    'Подытог54 060 ₽Скидка2 703 ₽Итого51 357 ₽Аванс10 000 ₽Остаток41 357 ₽',
  )
  expect(texts.join('')).not.toContain('не задана') // The line that was left empty is not printed.
  // Printing must take its helper elements out of the page again.
  expect(await page.locator('canvas, iframe, .estimate-print-page').count()).toBe(0)
  expect(errors).toEqual([])
})

// Cut between any two blocks, the first estimate would have its total alone on a page, the second a heading.
test.each([12, 17])('no heading ends a page, and no total begins one: %i lines', async (count) => {
  const items = Array.from({ length: count }, () => lineWith({}))
  const estimate = { rooms: [roomWith({ items })], commonItems: items.slice(0, 2) }
  const { page } = await openNew({ customer: { name: 'Дом' }, ...estimate })
  const texts = (await print(page)).drawn.map(({ text }) => text.trim())
  // With a single page there would be no cut to judge, and the loop below would prove nothing.
  expect(texts.length).toBeGreaterThan(1)
  // The pattern has two halves: the first is tied to the start of a page, the second to its end.
  // The trimming above is what lets both anchors meet real text.
  for (const text of texts) expect(text).not.toMatch(/^Итог|Общие работы по объекту$/)
})

test('plans leave room for the lines: three rooms and their total stand on two pages', async () => {
  const items = Array.from({ length: 10 }, () => lineWith({}))
  const rooms = Array.from({ length: 3 }, () => roomWith({ items }))
  const { page } = await openNew({ customer: { name: 'Дом' }, rooms })
  const { drawn } = await print(page)
  // Drawings whose text begins with the table's head are left out of this count.
  expect(drawn.filter(({ text }) => !/^\s*Позиция/.test(text))).toHaveLength(2)
})

test('on a printed plan each letter, number and length stands clear of the others', async () => {
  const { measurement } = roomWith({})
  const column = { id: 'column', shape: 'rect', label: '', widthMm: 400, heightMm: 400 }
  const cutouts = [{ ...column, xMm: 1500, yMm: 2000 }]
  const room = roomWith({ measurement: { ...measurement, cutouts } })
  const { page } = await openNew({ customer: { name: 'Дом' }, rooms: [room] })
  const covered = await page.evaluate(
    () =>
      new Promise((resolve) => {
        // Takes the place of the page's own PDF maker before the button is clicked, and so
        // receives the print container while it is laid out and can be measured. No file is made.
        window.KORVANT_GENERATE_AND_SHARE_PDF = async ({ container }) => {
          const parts = container.querySelectorAll('.estimate-print-plan :is(text, circle)')
          const boxes = Array.from(parts, (part) => part.getBoundingClientRect())
          // Two boxes count as overlapping only if they share an area. Where one ends at 10 and
          // the next begins at 10, they merely touch, and that is allowed.
          const isCovered = (one: DOMRect) =>
            boxes.some(
              (other) =>
                other !== one &&
                one.left < other.right &&
                other.left < one.right &&
                one.top < other.bottom &&
                other.top < one.bottom,
            )
          // Answers the texts of the overlapping parts, so a failure shows which they are. A
          // circle without text appears as an empty string.
          resolve(
            Array.from(parts, ({ textContent }) => textContent).filter((_, index) =>
              isCovered(boxes[index] as DOMRect),
            ),
          )
          return { path: null, shared: false, downloaded: false }
        }
        document.getElementById('local-pdf-button')?.click()
      }),
  )
  expect(covered).toEqual([])
})

test('the service’s paper for the client has four rooms on two sheets at most, and no plan in smaller letters than the lines beside it', async () => {
  const noted = lineWith({ notes: 'GX53, белый' })
  const items = [lineWith({ unit: 'комплект' }), noted, lineWith({}), lineWith({})]
  const rooms = Array.from({ length: 4 }, () => roomWith({ items }))
  const { page, id } = await openNew({ customer: { name: 'Дом' }, rooms })
  await page.goto(`${site.web}/estimate-print.html?module=${MODULE}&estimate=${id}`)
  const pdf = await page.pdf({ preferCSSPageSize: true })
  // The word boundary keeps "/Type /Pages", the node above the pages, out of the count. Reading as
  // latin1 turns each byte into one character, so binary parts do no harm.
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)?.length).toBeLessThanOrEqual(2)
  // Boxes inside a finished PDF cannot be measured, so the page itself takes on print styles and
  // the sheet's width for the checks below.
  await page.emulateMedia({ media: 'print' })
  await page.setViewportSize({ width: 688, height: 1017 }) // A4 between its margins, at 96 dots an inch
  const heightOf = (text: string) =>
    page
      .getByText(text)
      .filter({ visible: true })
      .first()
      .evaluate((part) => {
        // A range measures the text itself, whereas the box of a table cell would include its
        // padding and stretch with its row.
        const range = document.createRange()
        range.selectNodeContents(part)
        return range.getBoundingClientRect().height
      })
  expect(await heightOf('4,00 м')).toBeGreaterThan(0.9 * (await heightOf('Полотно')))
  expect(await heightOf('комплект')).toBe(await heightOf('Полотно')) // on one line
  const lines = page.locator('.works tr', { hasText: 'Полотно' })
  const heights = await lines.evaluateAll((rows) => rows.map((row) => row.clientHeight))
  // A size of one also fails if no row was found, since the set would then be empty.
  expect(new Set(heights).size).toBe(1) // A note makes no line higher.
})

test('the service’s paper for the client has a flat of three rooms on one sheet, and no total without a room', async () => {
  const { page, context } = await openPage(site, site.blank)
  await signIn(site, context, 'owner')
  /** The sheet on which each heading stands, by the heading's first word: a second line follows without a space. */
  const sheetsOf = async (id: string) => {
    await page.goto(`${site.web}/estimate-print.html?module=${MODULE}&estimate=${id}`)
    const pdf = await page.pdf({ preferCSSPageSize: true, tagged: true, outline: true })
    // Each outline entry holds its title as UTF-16 in hex after the mark FEFF, and the object
    // number of its page. That number is no page count; equal numbers simply mean the same sheet.
    const headings = pdf.toString('latin1').matchAll(/\/Title <FEFF(\w+)>\s*\/Dest \[(\d+) 0 R/g)
    return Object.fromEntries(
      Array.from(headings, ([, title = '', sheet]) => {
        // The title has its high byte first, while Node decodes low byte first, so each pair is
        // swapped: 0417 becomes 17 04 and reads as "З".
        const [word = ''] = Buffer.from(title, 'hex').swap16().toString('utf16le').split(' ')
        return [word, sheet]
      }),
    )
  }
  const flat = await sheetsOf('estimate-demo-flat')
  expect(flat.Общие).toBe(flat.Гостиная)

  // The rooms of this estimate alone would fill the first sheet.
  const items = Array.from({ length: 6 }, () => lineWith({}))
  const rooms = ['Зал', 'Спальня', 'Детская', 'Кухня'].map((name) => roomWith({ name, items }))
  const estimate = { customer: { name: 'Дом' }, rooms, commonItems: items }
  const data = { moduleKey: MODULE, estimate }
  const answer = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  const house = await sheetsOf((await answer.json()).estimate.id)
  // The common work shares a sheet with the last room, and that room has left the sheet of the one
  // before it: the break falls ahead of the room, not between it and the total.
  expect(house.Общие).toBe(house.Кухня)
  expect(house.Кухня).not.toBe(house.Детская)
})

test('on a phone the service’s paper says each line as one speaks', async () => {
  const items = [
    lineWith({ unit: 'шт.', quantity: 12, unitPriceKopecks: 42_000 }),
    lineWith({ unit: '100 м', quantity: 2, unitPriceKopecks: 42_000 }),
    lineWith({ unit: 'шт.', quantity: 3, unitPriceKopecks: null }),
  ]
  const { page, id } = await openNew({ customer: { name: 'Дом' }, rooms: [roomWith({ items })] })
  await page.setViewportSize(PHONE.viewport)
  await page.goto(`${site.web}/estimate-print.html?module=${MODULE}&estimate=${id}`)
  // Rows with fewer than two cells are passed over.
  const lines = await page.locator('.works tr:has(td + td)').evaluateAll((rows) =>
    rows.map((row) => {
      const [, ...cells] = row.querySelectorAll('td')
      // Cells are read from left to right as they appear on the screen, which may differ from
      // their order in the document.
      return cells
        .sort((one, other) => one.getBoundingClientRect().left - other.getBoundingClientRect().left)
        .map((cell) => {
          // Generated text is not part of textContent. The computed style gives it in quotes,
          // which the parsing removes, or as "none".
          const before = getComputedStyle(cell, '::before').content
          return (before === 'none' ? '' : JSON.parse(before)) + cell.textContent
        })
        .join('')
        .replaceAll('\u00A0', ' ')
    }),
  )
  // Prices are stored in kopecks: 12 × 42 000 is 5 040 ₽. A line without a price shows a dash for
  // its sum.
  expect(lines).toEqual([
    '12 шт. × 420 ₽5 040 ₽',
    '2 × 100 м × 420 ₽840 ₽',
    '3 шт. · цена не задана—',
  ])
})

test('on the workshop’s sheet a room with photos asks for a place that holds its first line, too', async () => {
  const rooms = ['a', 'b'].map((id) => roomWith({ id, items: [lineWith({})] }))
  const { page, id } = await openNew({ customer: { name: 'Дом' }, rooms })
  const imageDataUrl = `data:image/jpeg;base64,${(await jpeg('one')).buffer.toString('base64')}`
  const photos = `${site.web}/api/admin/estimates/${id}/rooms/b/photos`
  expect((await page.request.post(photos, { data: { imageDataUrl } })).status()).toBe(201)
  await page.goto(`${site.web}/estimate-print.html?module=${MODULE}&estimate=${id}&workshop`)
  await page.emulateMedia({ media: 'print' })
  await page.setViewportSize({ width: 688, height: 1017 })
  // The first number is the distance from the top of the room to the bottom of its first line of
  // work, the second the height of the pseudo-element that asks for the place.
  const [needed, asked] = await page
    .locator('.room')
    .last()
    .evaluate((room) => [
      (room.querySelector('.to-do li')?.getBoundingClientRect().bottom ?? 0) -
        room.getBoundingClientRect().top,
      Number.parseFloat(getComputedStyle(room, '::before').height),
    ])
  // Shows that something tall really stands above the first line; without it the comparison below
  // would be met too easily.
  expect(needed).toBeGreaterThan(400)
  expect(asked).toBeGreaterThan(needed ?? 0)
})
