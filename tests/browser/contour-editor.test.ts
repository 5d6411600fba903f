/*
 * Draws rooms in the contour editor, types the lengths of their sides and checks what becomes of
 * the order. The first test goes the whole way from a new order to the corners that the service
 * has stored. The other two look at single situations: the list of diagonals on small screens, and
 * an order whose answer comes while another one is being drawn. Corners are set by position on the
 * screen, and lengths are typed side after side in one field, so the order of both decides which
 * side a number belongs to.
 */
import type { Locator, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { makeSmallAgain } from './drawn-room.ts'
import { customerName, openOrders, saveStatus } from './estimate-page.ts'
import { caughtUp, openEstimates, PHONE, setLetters, stopTime, useSite } from './site.ts'

const site = useSite()
/**
 * Matches an order itself but no address below it, nor one with a query.
 */
const ONE_ORDER = /\/estimates\/[^/?]+$/

/** A field may be out of sight, since the toolbar scrolls below the drawing. */
const isInSight = (field: Locator) =>
  field.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return document.elementFromPoint(x + width / 2, y + height / 2) === element
  })

test('an L-shaped room is drawn with a finger, measured, and becomes the contour that is billed', async () => {
  const smallPhone = { ...PHONE, viewport: { width: 360, height: 740 } }
  const { page, errors } = await openEstimates(site, 'anna', smallPhone)
  await page.getByRole('button', { name: '+ Новый замер' }).tap()
  await page.locator('#customer-name').fill('Иванова')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().tap()
  // Measured before the editor opens, since the dialog then lies over the button. The second tap
  // must go to the same place on the screen, whatever is there by then.
  const opener = await page.getByRole('button', { name: 'Нарисовать' }).boundingBox()
  const tapOpener = () => page.touchscreen.tap((opener?.x ?? 0) + 20, (opener?.y ?? 0) + 20)
  // The clock of the page stands still, so both taps fall into the same moment, however slow the
  // machine is. Later it moves on by 350 ms, and taps count as corners.
  await stopTime(page)
  await tapOpener()

  const editor = page.getByRole('dialog', { name: 'Черновой чертёж' })
  const press = (name: string) => editor.getByRole('button', { name, exact: true }).tap()
  const says = (text: string) => editor.getByRole('status').getByText(text).waitFor()
  const canvas = await editor.locator('.contour-editor-svg').boundingBox()
  const tap = (x: number, y: number) =>
    page.touchscreen.tap((canvas?.x ?? 0) + x, (canvas?.y ?? 0) + y)
  await says('0 точек')
  await tapOpener() // People tap twice where once would do.
  await says('0 точек')
  await page.clock.runFor(350)
  await page.clock.resume()
  await makeSmallAgain(page, { x: 180, y: 500 })
  await says('0 точек')
  // The corners are a few pixels off on purpose, as a finger sets them: the stored contour must
  // have right angles all the same.
  await tap(60, 60)
  await tap(280, 64)
  await tap(276, 180)
  await tap(170, 184)
  await tap(174, 300)
  await tap(64, 296)
  // One corner too many. Taking it back must not shift the others, which the position of the first
  // corner shows.
  await tap(200, 330)
  const firstCorner = editor.locator('.contour-editor-svg circle').first()
  const drawnAt = await firstCorner.boundingBox()
  await press('Отменить')
  expect(await firstCorner.boundingBox()).toEqual(drawnAt)
  await press('Замкнуть контур')
  await says('Контур замкнут.')

  await press('Размеры')
  // The field is tapped once. Every Enter has to move on to the next side and keep the focus, or
  // the following number would be lost.
  const type = async (...lengthsCm: number[]) => {
    await editor.getByLabel(/^Длина стороны [A-F]{2}$/).tap()
    for (const lengthCm of lengthsCm) {
      await page.keyboard.type(String(lengthCm))
      await page.keyboard.press('Enter')
    }
  }
  // These are the sides AB to EF. CD + EF = 250 + 150 = 400 contradicts AB = 500, and undoing
  // removes only the last length, 150.
  await type(500, 300, 250, 280, 150)
  await says('AB = 500 см, а CD + EF = 400 см (разница 100 см)')
  await press('Отменить')
  await says('Форма рассчитана')
  await editor.getByText(/^Диагонали/).tap()
  const diagonal = editor.getByPlaceholder('диагональ, см')
  await diagonal.fill('30')
  await diagonal.dispatchEvent('blur') // A phone call interrupts the typing of 305: the field keeps the focus.
  // The unfinished 30 must not stay behind as a diagonal.
  await diagonal.fill('')
  await editor.getByText('Диагонали (нужны').tap()
  await press('Пропустить') // The field is for the side again whose length was taken back.
  // EF was skipped, so this is FA: 300 + 280 = 580 agrees with BC and DE. EF follows as 500 − 250
  // = 250.
  await type(580)
  await page.addStyleTag({ content: ':root { text-size-adjust: 200% }' })
  // Content wider than its box would have to be scrolled sideways, which large letters must not
  // cause.
  const slidesSideways = (bar: Element) => bar.scrollWidth > bar.clientWidth
  expect(await editor.locator('.contour-editor-toolbar').evaluate(slidesSideways)).toBe(false)
  // Escape makes the page ask, and the refusal keeps the editor open with its drawing. The
  // listener has to be there before the key is pressed.
  page.once('dialog', (question) => question.dismiss())
  await page.keyboard.press('Escape')
  await press('Подтвердить замер')
  // 5 × 3 + 2.5 × 2.8 = 22, and 5 + 3 + 2.5 + 2.8 + 2.5 + 5.8 = 21.6.
  await says('Площадь 22 м², периметр 21.6 м')
  await press('Готово')

  await saveStatus(page, /^Сохранено/)
  // The records are read only after the page reports the saving, or the contour might not be there
  // yet.
  const room = site.service.records.list('estimates').at(-1)?.document.rooms[0]
  expect(room?.measurement.vertices.map(({ xMm, yMm }) => [xMm, yMm])).toEqual([
    [0, 0],
    [5000, 0],
    [5000, 3000],
    [2500, 3000],
    [2500, 5800],
    [0, 5800],
  ])

  // A correction that the other sides contradict changes no price, and says so.
  await page.getByRole('button', { name: 'Нарисовать' }).tap()
  await press('Размеры')
  await type(600)
  await press('Готово')
  await page.getByText('в смете остаётся прежний замер').waitFor()
  // The area of the first measurement still stands; the 600 has not reached the estimate.
  expect(await page.locator('.estimate-room-scheme > summary').innerText()).toContain('22.00 м²')
  expect(errors).toEqual([])
})

test('a room with a bay window gets its list of diagonals opened once, beside the field for lengths', async () => {
  const { page } = await openEstimates(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).tap()
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().tap()
  await page.getByRole('button', { name: 'Нарисовать' }).tap()
  // The button shows the present state, so this tap switches right angles off and the slanted
  // sides of the bay can be drawn.
  await page.getByRole('button', { name: 'Прямые углы: вкл' }).tap()
  const canvas = page.locator('.contour-editor-svg')
  // Gives back the number of corners, so the first tap can be repeated until one counts. The
  // repetition ends at 1, which leaves no spare corner.
  const drawCorner = async (x: number, y: number) => {
    await canvas.tap({ position: { x, y } })
    return canvas.locator('circle').count()
  }
  // Right after the opening a press counts as the second tap on the button that opened the editor.
  await expect.poll(() => drawCorner(60, 100)).toBe(1)
  const corners = [
    [120, 50],
    [220, 50],
    [280, 100],
    [280, 260],
    [60, 260],
  ] as const
  for (const [x, y] of corners) await drawCorner(x, y)
  await page.getByRole('button', { name: 'Замкнуть контур' }).tap()
  await page.getByRole('button', { name: 'Размеры', exact: true }).tap()

  const length = page.getByLabel(/^Длина стороны/)
  const choice = page.getByLabel('Выберите диагональ')
  const type = async (...lengthsCm: number[]) => {
    await length.tap()
    for (const lengthCm of lengthsCm) {
      await page.keyboard.type(String(lengthCm))
      await page.keyboard.press('Enter')
    }
  }
  // Five of six sides, each twice its distance in pixels: 60 across and 50 down make about 78,
  // thus 156. The last one is typed by hand as 32 and then 0, because the list must not open at a
  // length that is still unfinished.
  await type(156, 200, 156, 320, 440)
  await page.keyboard.type('32')
  expect(await choice.isVisible()).toBe(false)
  await page.keyboard.type('0')
  await page.keyboard.press('Enter')
  await choice.waitFor()
  // The opened list must not push the field for lengths out of view.
  await expect.poll(() => isInSight(length)).toBe(true)
  await page.getByText('Диагонали (нужны').tap()
  // The list was closed by hand, and a corrected length must not open it again.
  await type(157)
  expect(await choice.isVisible()).toBe(false)

  // There is a room to see beside a keyboard and on a small phone, however large the letters are.
  const drawnWidth = async () => {
    // Corners 0 and 3 are the left and right ends of the room, drawn 220 pixels apart, so their
    // distance shows how small the drawing has become.
    const [left, right] = await Promise.all(
      [0, 3].map((at) => canvas.locator('circle').nth(at).boundingBox()),
    )
    return (right?.x ?? 0) - (left?.x ?? 0)
  }
  // The first size is as low as a screen with its keyboard open, the second a small phone with
  // larger letters.
  for (const [width, height, letters] of [
    [390, 330, 24],
    [360, 640, 32],
  ] as const) {
    await setLetters(page, letters)
    await page.setViewportSize({ width, height })
    await expect.poll(drawnWidth).toBeGreaterThan(30)
  }
})

test('an order that opens late takes no room away from under its drawing', async () => {
  const { page } = await openOrders(site, 'owner')
  const orders = page.locator('.estimate-order-open')
  await orders.first().click()
  await saveStatus(page, 'Открыто')
  const client = await customerName(page).inputValue()
  // The route is handed out unanswered, so the second order stays on its way until the test lets
  // it go.
  const asked = new Promise<Route>((resolve) => void page.route(ONE_ORDER, resolve))
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('orders'))
  await orders.nth(1).click()
  const request = await asked
  // The first order is still on the page while the second loads, so this is a room of the first.
  const roomId = await page.locator('.estimate-room').first().getAttribute('data-room-id')
  await page.evaluate((id) => window.KORVANT_ESTIMATE_MENU?.openRoom(id ?? ''), roomId)
  await page.getByRole('button', { name: 'Нарисовать' }).click()
  const answer = page.waitForResponse(ONE_ORDER)
  await request.continue()
  await answer
  // The name would be right anyway before the page has handled the late answer, so it gets time to
  // do so.
  await caughtUp(page)
  expect(await customerName(page).inputValue()).toBe(client)
})
