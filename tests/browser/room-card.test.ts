/*
 * Drives the estimate page in a real browser, mostly at phone size, and checks rooms, their price
 * lines and the totals by what a user can read or focus. A test usually begins with
 * openNewEstimate, which leaves a named estimate open, and goes on through addRoom and the tabs.
 * Locators are looked up again at each use, so one constant can follow a line through a reload or
 * a deletion. Where the outcome depends on storage, the test waits for the saved status before it
 * reloads or reads the service's records.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { customerName, saveStatus } from './estimate-page.ts'
import { caughtUp, LAPTOP, openEstimates, PHONE, stopTime, useSite } from './site.ts'

const site = useSite()

/**
 * The client's name is filled in at once because an estimate without one is not saved; the test
 * about the missing name empties it again. The cast on the default lets callers pass a laptop or a
 * phone with another viewport.
 */
async function openNewEstimate(device = PHONE as typeof LAPTOP) {
  const { page, errors } = await openEstimates(site, 'anna', device)
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Иванова')
  return { page, errors }
}

const addRoom = (page: Page) => page.getByRole('button', { name: '+ Добавить помещение' }).last()
/**
 * Awaited before a reload and before the service's records are read, so that neither happens while
 * the last edit is still on its way.
 */
const saved = (page: Page) => saveStatus(page, /^Сохранено/)

test('a line follows the measured area, and all of it is there after a reload', async () => {
  const { page, errors } = await openNewEstimate()
  await addRoom(page).click()
  await page.getByLabel('Длина, см', { exact: true }).first().fill('520')
  await page.getByLabel('Ширина, см', { exact: true }).first().fill('380')
  await page.getByRole('tab', { name: 'Смета' }).click()
  await page.getByText('+ Добавить', { exact: true }).click()
  await page.locator('.estimate-add-item-option').first().click()
  const line = page.locator('.estimate-item-row')
  const [quantity, price] = [line.getByLabel('Кол-во'), line.getByLabel('Цена, ₽')]
  // Whatever price the picked entry brought along, emptying it must make the line say that none is
  // set. The price typed next uses a comma as its decimal sign.
  await price.fill('')
  expect(await line.innerText()).toContain('цена не задана')
  await price.fill('450,50')
  // The quantity comes from the room: 520 cm by 380 cm is 5.2 × 3.8 = 19.76 square metres. Nobody
  // typed it.
  expect(await quantity.inputValue()).toBe('19.76')

  await page.getByRole('tab', { name: 'Замер' }).click()
  // The width changes while the line is out of sight on another tab. After the reload the line
  // must show 5.2 × 4 = 20.8, and 20.8 × 450.50 = 9370.40 as its sum.
  await page.getByLabel('Ширина, см', { exact: true }).first().fill('400')
  await saved(page)
  await page.reload()
  await page
    .getByRole('button', { name: /Помещение 1/ })
    .first()
    .click()
  await page.getByRole('tab', { name: 'Смета' }).click()
  expect(await quantity.inputValue()).toBe('20.8')
  expect(await price.inputValue()).toBe('450.5')
  expect(await line.innerText()).toContain('9\u00A0370,40 ₽')
  expect(errors).toEqual([])
})

test('rooms are taken back, copied and deleted, each without its neighbours', async () => {
  const { page, errors } = await openNewEstimate()
  // Room names stand in input fields, so their current values are read instead of text.
  // evaluateAll does not wait for elements: it returns what is there at that moment.
  const names = () =>
    page
      .locator('.estimate-room-name')
      .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value))
  const back = page.getByRole('button', { name: '‹ Помещения' })
  await stopTime(page) // The notices that offer to take a room back go after some seconds.
  for (const _ of [1, 2]) {
    await addRoom(page).click()
    await back.click()
  }
  // Adding y and height gives the lower edge of the notices, which has to end above the totals bar
  // so that neither covers the other.
  const notices = await page.locator('#room-added-notices').boundingBox()
  const totals = await page.locator('#summary-bar').boundingBox()
  expect((notices?.y ?? 0) + (notices?.height ?? 0)).toBeLessThan(totals?.y ?? 0)
  await page.setViewportSize({ width: 390, height: 544 }) // An open keyboard leaves the foot of the page to the fields.
  expect((await page.locator('#room-added-notices').boundingBox())?.y).toBeLessThan(64)
  await page.setViewportSize(PHONE.viewport)
  // The first notice belongs to the first room. Taking that room back leaves the second with the
  // name it had; the rooms are not numbered afresh.
  await page.locator('.estimate-room-notice').first().getByText('Отменить').click()
  expect(await names()).toEqual(['Помещение 2'])
  await page.clock.resume()

  // The menu opened is that of the first room in the list, so copying and both deletions below aim
  // at the same card. The copy lands behind its original, which is why deleting the first room
  // leaves the copy.
  const choose = async (entry: string) => {
    await page.getByLabel('Действия с помещением').first().click()
    await page.getByRole('button', { name: entry }).click()
  }
  await choose('Копировать помещение')
  expect(await names()).toEqual(['Помещение 2', 'Помещение 2 (копия)'])
  // The answer has to be arranged before the click that raises the question, since an open dialog
  // holds up the page. The first question is declined and both rooms must remain; the second is
  // accepted.
  page.once('dialog', (question) => void question.dismiss())
  await choose('Удалить помещение')
  expect(await names()).toHaveLength(2)
  page.once('dialog', (question) => void question.accept())
  await choose('Удалить помещение')
  expect(await names()).toEqual(['Помещение 2 (копия)'])
  await saved(page)
  // The last record is taken to be the estimate that this test created, so nothing may add another
  // one between the save and this read.
  const stored = site.service.records.list('estimates').at(-1)
  expect(stored?.document.rooms.map(({ name }) => name)).toEqual(['Помещение 2 (копия)'])
  expect(errors).toEqual([])
})

test('whoever measures before naming the client is told once that the order waits for the name', async () => {
  const { page } = await openNewEstimate()
  const name = customerName(page)
  await name.fill('')
  const notice = page.locator('.ui-notice', { hasText: 'Укажите название объекта' })
  await notice.waitFor()
  await addRoom(page).click()
  await stopTime(page)
  await notice.waitFor({ state: 'detached' })
  // Two edits are needed: a notice repeated with every change would turn up again here, while the
  // status line goes on giving the reason. Running the page's clock for two seconds fires the
  // timers due by then without a real wait, and the count comes after that because it does not
  // wait by itself.
  for (const length of ['520', '430']) {
    await page.getByLabel('Длина, см', { exact: true }).first().fill(length)
    await page.clock.runFor(2000)
    await saveStatus(page, /^Укажите название объекта/)
    expect(await notice.count()).toBe(0)
  }
})

test('what somebody looks at stays in its place when a room above it is deleted', async () => {
  const { page } = await openNewEstimate()
  for (const _ of [1, 2, 3, 4, 5]) {
    await addRoom(page).click()
    await page.getByRole('button', { name: '‹ Помещения' }).click()
  }
  await page.setViewportSize({ width: 390, height: 400 })
  const rooms = page.locator('.estimate-room')
  // The third card is centred with an instant scroll; a smooth one could still be moving when its
  // box is measured.
  await rooms
    .nth(2)
    .evaluate((card) => card.scrollIntoView({ block: 'center', behavior: 'instant' }))
  const before = await rooms.nth(2).boundingBox()
  page.once('dialog', (question) => void question.accept())
  // A real click would first scroll the button into view and so move the very thing being
  // measured. A dispatched event deletes the first room without touching the scroll position.
  await page.getByText('Удалить помещение').first().dispatchEvent('click')
  // With the first room gone, the card that was third is now second. Its box must match the
  // earlier one exactly, so the page has to make up for the height that vanished above it.
  expect(await rooms.nth(1).boundingBox()).toEqual(before)
})

test('numbers count as people type them, and what is no number keeps the total a draft', async () => {
  const { page, errors } = await openNewEstimate()
  await addRoom(page).click()
  await page.getByLabel('Длина, см', { exact: true }).first().fill('500')
  await page.getByLabel('Ширина, см', { exact: true }).first().fill('400')
  await page.getByRole('tab', { name: 'Смета' }).click()
  const rows = page.locator('.estimate-item-row')
  // Each line comes to 1 000 × 100 = 100 000, so the two together give the 200 000 expected below.
  // A space between thousands is accepted in a quantity, but not in a price, as a later step
  // shows.
  for (const [label, index] of [
    ['Багет', 0],
    ['Светильник', 1],
  ] as const) {
    await page.getByText('+ Добавить', { exact: true }).click()
    await page.getByRole('button', { name: '+ Своя строка' }).click()
    await rows.nth(index).getByLabel('Название').fill(label)
    await rows.nth(index).getByLabel('Кол-во').fill('1 000')
    await rows.nth(index).getByLabel('Цена, ₽').fill('100')
  }
  const add = page.getByText('+ Добавить', { exact: true })
  await page.evaluate(() => scrollTo({ top: 400, behavior: 'instant' }))
  await add.click()
  const offered = page.locator('.estimate-add-item-option:visible')
  const footOf = async (found: Locator) => {
    const { y = 0, height = 0 } = (await found.boundingBox()) ?? {}
    return y + height
  }
  const barAt = (await page.locator('#summary-bar').boundingBox())?.y
  // The sixth offered entry must end above the totals bar, so opening the list has to bring a
  // useful part of it into view. Polling allows for a scroll that is still under way.
  await expect.poll(() => footOf(offered.nth(5))).toBeLessThan(barAt ?? 0)
  await add.click()

  const totals = page.locator('#summary-rows')
  expect(await totals.textContent()).toContain('200\u00A0000 ₽')
  expect(await totals.textContent()).toContain('Итог полный')

  const [quantity, price] = [rows.first().getByLabel('Кол-во'), rows.first().getByLabel('Цена, ₽')]
  await quantity.fill('десять')
  expect(await quantity.getAttribute('aria-invalid')).toBe('true')
  expect(await rows.first().innerText()).toContain('Количество — это число')
  expect(await totals.textContent()).toContain('итог неполный')
  // Zero is a number, so the line costs nothing and the total counts as complete. An empty
  // quantity is no number, and it makes the total incomplete just as the word did.
  await quantity.fill('0')
  expect(await totals.textContent()).toContain('Итог полный')
  await quantity.fill('') // A phone call comes before the next number stands there.
  expect(await totals.textContent()).toContain('итог неполный')
  await quantity.fill('6')
  await price.fill('1 500')
  expect(await rows.first().innerText()).toContain('без пробелов')
  // One hundredth above ten million is enough to be refused. Once a plain 1500 follows, the error
  // has to disappear from the line and the total is complete again.
  await price.fill('10000000,01')
  expect(await rows.first().innerText()).toContain('больше 10 000 000')
  await price.fill('1500')
  expect(await rows.first().locator('.estimate-error').count()).toBe(0)
  expect(await totals.textContent()).toContain('Итог полный')

  // Arrow keys only look through a list; what is picked from it is meant.
  const source = rows.first().getByLabel('Источник количества')
  await source.focus()
  // The room measures 5 by 4 metres, so the area gives 20. Going back with the other arrow key
  // must restore the 6 that had been typed, because passing over an entry does not replace it for
  // good.
  await source.press('ArrowDown')
  expect(await quantity.inputValue()).toBe('20')
  await source.press('ArrowUp')
  expect(await quantity.inputValue()).toBe('6')
  // This time the area is picked and not just passed over. Returning to manual entry therefore
  // keeps 20 as the starting value and opens the field for editing, where the arrow keys had
  // brought back the old 6.
  await source.selectOption('= площадь')
  await source.selectOption('вручную')
  expect([await quantity.inputValue(), await quantity.isEnabled()]).toEqual(['20', true])
  // The perimeter is 2 × (5 + 4) = 18. Two arrow presses lead past the area to manual entry, which
  // must keep the picked 18 and not the 20 seen on the way.
  await source.selectOption('= периметр')
  await source.press('ArrowUp') // The first key passes over the area.
  await source.press('ArrowUp')
  expect([await quantity.inputValue(), await quantity.isEnabled()]).toEqual(['18', true])
  await quantity.fill('6')
  const kind = page.getByLabel('Скидка на помещение')
  const discount = page.locator('.estimate-room-discount input')
  await kind.selectOption('в валюте сметы')
  await discount.fill('1500')
  await kind.press('ArrowDown')
  expect(await discount.inputValue()).toBe('')
  await kind.press('ArrowUp')
  expect(await discount.inputValue()).toBe('1500')
  // An amount typed for one kind of discount means nothing for another, so picking a kind empties
  // the field. The 1500 does not return even when the currency is picked again, unlike after the
  // arrow keys.
  for (const picked of ['в процентах', 'в валюте сметы', 'без скидки']) {
    await kind.selectOption(picked)
    expect(await discount.inputValue()).toBe('')
  }

  await stopTime(page) // The notice that offers to take a line back goes after some seconds.
  // Enter is pressed on the button itself, so the element that holds the focus vanishes with its
  // line. The focus must pass to the next line's delete button and, when no line is left, to the
  // button that adds one; otherwise a keyboard user would have to start over.
  await page.getByRole('button', { name: 'Удалить строку «Багет»' }).press('Enter')
  const focused = page.locator(':focus')
  expect(await focused.getAttribute('aria-label')).toBe('Удалить строку «Светильник»')
  await focused.press('Enter')
  expect(await focused.innerText()).toBe('+ Добавить')

  const notice = page.locator('.estimate-room-notice', { hasText: 'удалена' })
  // Reading the text fails if several notices match, so this also requires that one offer stands
  // here after two deletions: the one for the latest line.
  expect(await notice.innerText()).toContain('Строка «Светильник» удалена')
  await notice.getByRole('button', { name: 'Отменить' }).tap()
  expect(await rows.getByLabel('Название').inputValue()).toBe('Светильник')
  expect(await focused.getAttribute('aria-label')).toBe('Удалить строку «Светильник»')
  // One line of 1 000 × 100 is back and the other stays deleted, hence half of the earlier total.
  expect(await totals.textContent()).toContain('100\u00A0000 ₽')
  expect(errors).toEqual([])
})

test('on a small phone each step shows what has come of it, and where it goes on', async () => {
  const small = { width: 360, height: 740 }
  const { page, errors } = await openNewEstimate({ ...PHONE, viewport: small })
  await addRoom(page).tap()
  const room = page.locator('.mobile-room-selected')
  // Asks which element lies at the centre of the given one. Something hidden under a fixed bar or
  // scrolled off the screen fails here, although isVisible would still accept it.
  const isSeen = (found: Locator) =>
    found.evaluate((element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
  const seen = (found: Locator) => expect.poll(() => isSeen(found)).toBe(true)

  const more = page.getByRole('button', { name: 'Подробнее' })
  const next = page.locator('#estimate-next')
  const length = room.getByLabel('Длина, см', { exact: true }).first()
  await page.setViewportSize({ width: 360, height: 440 }) // The keyboard is open.
  expect(await more.isVisible()).toBe(true)
  await length.tap()
  expect(await more.isVisible()).toBe(false)
  const { x = 0, y = 0, height = 0 } = (await next.boundingBox()) ?? {}
  // The press lands near the button's lower edge and is held for one animation frame. Leaving the
  // size field brings the details button back; if that moved the next button away from under the
  // pointer, press and release would hit different elements and no click would reach it.
  await page.mouse.move(x + 20, y + height - 3)
  await page.mouse.down()
  await page.evaluate(() => new Promise(requestAnimationFrame))
  await page.mouse.up()
  expect(await next.textContent()).toBe('Далее: Фото')
  await more.waitFor()
  await page.getByRole('tab', { name: 'Замер' }).tap()
  await length.tap()
  // The keyboard writes into whatever has the focus, so the second size reaches the next field
  // only if Enter leads there. Both are needed for the area and perimeter to appear.
  for (const size of ['4.205', '3.1']) {
    await page.keyboard.type(size)
    await page.keyboard.press('Enter')
  }
  await seen(room.getByText('Площадь и периметр'))
  await room.getByLabel('Ширина, см', { exact: true }).first().tap()
  await page.setViewportSize(small) // The keyboard is closed, and the field keeps the focus.
  await seen(room.getByText('Площадь и периметр'))
  await seen(room.getByText('Помещение получилось'))

  await next.tap()
  await room.getByText('+ Добавить', { exact: true }).tap()
  // The twenty-sixth entry lies far down the list. After the tap the new line's name must be in
  // sight, not the place where the list had been scrolled to.
  await room.locator('.estimate-add-item-option').nth(25).tap()
  await seen(room.getByLabel('Название', { exact: true }))

  await page.getByRole('tab', { name: '3D' }).tap()
  for (const height of [640, 740]) {
    await page.setViewportSize({ width: 360, height })
    await seen(page.getByRole('button', { name: 'Далее: общие работы' }))
  }

  await page.locator('.mobile-estimate-navigation').getByLabel('Действия с помещением').tap()
  await page.getByRole('button', { name: 'Копировать помещение' }).tap()
  // The locator for the selected room now finds the copy, as it is looked up anew. Renaming the
  // copy must leave the first room's name alone.
  await room.getByLabel('Название помещения').fill('Спальня')
  expect(await page.locator('.estimate-room-name').first().inputValue()).toBe('Помещение 1')
  expect(errors).toEqual([])
})

test('what the page has filled in gives way to what is typed, and a second tap sets the caret', async () => {
  const { page, errors } = await openNewEstimate()
  await addRoom(page).click()
  const name = page.getByLabel('Название помещения')
  // The first tap on the name that the page supplied must let typing replace it. After the name
  // has been typed by hand, a tap merely sets the caret, so End and " 2" extend it to "Кухня 2".
  await name.tap()
  await page.keyboard.type('Кухня')
  await page.getByRole('heading', { name: 'Способ замера' }).tap()
  await name.tap()
  await page.keyboard.press('End')
  await page.keyboard.type(' 2')
  expect(await name.inputValue()).toBe('Кухня 2')
  // A name that is emptied to type another comes back: no order with a nameless room could be sent.
  await page.getByRole('heading', { name: 'Способ замера' }).tap()
  await caughtUp(page) // Nobody comes back to a field as fast as a test.
  await name.fill('')
  await page.getByRole('heading', { name: 'Способ замера' }).tap()
  await expect.poll(() => name.inputValue()).toBe('Кухня 2')
  for (const label of ['Длина, см', 'Высота потолка, см (необязательно)']) {
    const size = page.getByLabel(label, { exact: true }).first()
    // The size is filled, left and tapped again. Typing must then replace 270; a caret at its end
    // would produce 270280.
    await size.fill('270')
    await name.focus()
    await size.tap()
    await page.keyboard.type('280')
    expect(await size.inputValue()).toBe('280')
  }
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  await page.getByText('+ Добавить работу', { exact: true }).click()
  await page.locator('.estimate-add-item-option:visible').first().click()
  const line = page.locator('.estimate-item-row')
  const quantity = line.getByLabel('Кол-во')
  await quantity.tap()
  await page.keyboard.type('6')
  expect(await quantity.inputValue()).toBe('6')
  // The field already has the focus and holds a typed 6, so this tap keeps the content and the 0
  // is added to make 60. A tap that selected everything again would leave just 0.
  await quantity.tap()
  await page.keyboard.press('End')
  await page.keyboard.type('0')
  expect(await quantity.inputValue()).toBe('60')
  await line.getByText('Цена, ₽').tap()
  await page.keyboard.type('25')
  expect(await line.getByLabel('Цена').inputValue()).toBe('25')
  // Enter in the name leads to the quantity and selects what stands there, so 7 replaces 60.
  await line.getByLabel('Название').focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type('7')
  expect(await quantity.inputValue()).toBe('7')
  expect(errors).toEqual([])
})

test('a line of one’s own is a single piece once it has a price, unless somebody says otherwise', async () => {
  const { page } = await openNewEstimate()
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  const rows = page.locator('.estimate-item-row')
  const addLine = async (label: string) => {
    await page.getByText('+ Добавить работу', { exact: true }).click()
    await page.getByRole('button', { name: '+ Своя строка' }).click()
    await rows.last().getByLabel('Название').fill(label)
  }
  for (const [label, quantity] of [
    ['Подъём на этаж', '1'],
    ['Парковка', '0'],
  ] as const) {
    await addLine(label)
    // A zero typed by hand is a decision and must survive the price. The other line's quantity is
    // left alone, so it becomes 1 as soon as a price is there.
    if (quantity === '0') await rows.last().getByLabel('Кол-во').fill('0')
    await rows.last().getByLabel('Цена, ₽').fill('2500')
    expect(await rows.last().getByLabel('Кол-во').inputValue()).toBe(quantity)
  }
  expect(await rows.first().innerText()).toContain('2\u00A0500 ₽')
  // Keys are row positions counted from zero, and Object.entries hands them over as strings, hence
  // the conversion. Each row gets a price and must then show the given quantity.
  const expectOncePriced = async (quantities: Record<number, string>) => {
    for (const [place, quantity] of Object.entries(quantities)) {
      await rows.nth(Number(place)).getByLabel('Цена, ₽').fill('900')
      expect(await rows.nth(Number(place)).getByLabel('Кол-во').inputValue()).toBe(quantity)
    }
  }
  await addLine('Вывоз мусора')
  await addLine('Плинтус')
  // A slip of the keyboard is no number, yet it is what somebody typed. It has to come back
  // unchanged after the reload and must not be turned into 1 by a price.
  await rows.last().getByLabel('Кол-во').fill('3ю5')
  await saved(page)
  await page.reload()
  // After the reload the rows may exist while another view is shown, so waiting for them to be
  // visible could hang; being in the page is enough before switching views.
  await rows.last().waitFor({ state: 'attached' })
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  await rows.nth(1).getByLabel('Цена, ₽').fill('') // The line came with a price.
  await expectOncePriced({ 1: '0', 2: '1', 3: '3ю5' })

  await addLine('Ковёр')
  await rows.last().getByLabel('Кол-во').fill('0')
  await addLine('Люстра')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('home'))
  await page.getByLabel('Действия со сметой').click()
  await page.getByRole('button', { name: 'Дублировать без фото и 3D' }).click()
  // Until the copy is open, the rows in the page are the original's. The client's name shows when
  // the change has happened; then a typed 0 and an untouched quantity must still be told apart in
  // the copy.
  await expect.poll(() => customerName(page).inputValue()).toContain('(копия)')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  await expectOncePriced({ 4: '0', 5: '1' })

  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('rooms'))
  await addRoom(page).click()
  await page.getByRole('tab', { name: 'Смета' }).click()
  await page.getByText('+ Добавить', { exact: true }).click()
  await page.getByRole('button', { name: '+ Своя строка' }).click()
  await page.getByRole('button', { name: '‹ Помещения' }).click()
  await page.getByLabel('Действия с помещением').click()
  await page.getByRole('button', { name: 'Копировать помещение' }).click()
  await page.locator('.mobile-room-open').last().click()
  await page.getByRole('tab', { name: 'Смета' }).click()
  const copied = page.locator('.estimate-room').last()
  // The line was copied with its room before it had a price. Pricing it in the copy must still
  // fill in 1, so the copy has to carry over that nobody set the quantity.
  await copied.getByLabel('Цена, ₽').fill('700')
  expect(await copied.getByLabel('Кол-во').inputValue()).toBe('1')
})

test('on a laptop three lines and the way to the next are in sight, and the keyboard goes along each', async () => {
  const { page, errors } = await openNewEstimate(LAPTOP)
  await addRoom(page).click()
  await page.getByRole('tab', { name: 'Смета' }).click()
  const expectInSight = async (add: string) => {
    for (const _ of [1, 2, 3]) {
      await page.getByText(add, { exact: true }).click()
      await page.locator('.estimate-add-item-option:visible').first().click()
    }
    const line = page.locator('.estimate-item-row:visible')
    // A price with a space is refused, so the first line carries its error text while the space is
    // measured. Three lines, that message and the add button have to fit above the totals without
    // scrolling.
    await line.first().getByLabel('Цена, ₽').fill('1 500')
    expect(await line.count()).toBe(3)
    await page.evaluate(() => scrollTo(0, 0))
    const end = await page.getByText(add, { exact: true }).boundingBox()
    const totals = await page.locator('#summary-bar').boundingBox()
    expect((end?.y ?? 0) + (end?.height ?? 0)).toBeLessThan(totals?.y ?? 0)

    // From the price, one Tab reaches the line's delete button and the next one the name in the
    // second line. An extra stop in between would break this order.
    await line.first().getByLabel('Цена, ₽').focus()
    await page.keyboard.press('Tab')
    expect(await page.locator(':focus').textContent()).toBe('✕')
    await page.keyboard.press('Tab')
    expect(await line.nth(1).getByLabel('Название').evaluate(isFocused)).toBe(true)
  }
  await expectInSight('+ Добавить')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  await expectInSight('+ Добавить работу')
  expect(errors).toEqual([])
})

test('on a laptop, too, what a line lacks is said below it, and moves none of its fields', async () => {
  const { page } = await openEstimates(site, 'anna', LAPTOP)
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('work'))
  await page.getByText('+ Добавить работу', { exact: true }).click()
  await page.getByRole('button', { name: 'Допработа по объекту' }).click()
  const line = page.locator('.estimate-item-row:visible').last()
  // Records the left edge and width of every field and button in the line. Height on the page is
  // left out, since the line may stand elsewhere once the view has changed; a message squeezed in
  // beside the fields would change these numbers.
  const places = async () => {
    const parts = await line.locator('input, button').all()
    const boxes = await Promise.all(parts.map((part) => part.boundingBox()))
    return boxes.map((box) => [box?.x, box?.width])
  }
  const before = await places()
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('client'))
  // Fixing the estimate is asked for from the client view. The message must become visible at the
  // line itself, so the page has to lead back to the work that lacks a price.
  await page.getByRole('button', { name: 'Зафиксировать смету' }).click()
  await line.getByText('укажите цену для «Допработа по объекту»').waitFor()
  expect(await places()).toEqual(before)
})

/**
 * Playwright sends this function to the browser as source text, so it may use its argument and the
 * page's globals but nothing else from this module.
 */
const isFocused = (element: Element) => element === document.activeElement
