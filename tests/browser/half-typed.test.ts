// The page ends while somebody is typing a number, and half of it has been stored.

import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { rectangle } from '../../src/pages/estimate/rooms/sample-room.ts'
import { openOrders, saveStatus } from './estimate-page.ts'
import { MODULE, stopTime, useSite } from './site.ts'

const site = useSite()
const WARNING = 'Число, возможно, не дописано — проверьте его.'

/**
 * The price is 1500 ₽ in kopecks, so the "15" typed in the tests below is the beginning of the
 * same number, a hundred times too small.
 */
const line = { label: 'Полотно', unit: 'м²', quantity: 12, unitPriceKopecks: 150_000 }
const estimate = {
  customer: { name: 'Дача' },
  rooms: [
    {
      id: 'kitchen',
      name: 'Кухня',
      activeMeasurementSource: 'legacy',
      measurement: { mode: 'rectangle', vertices: rectangle(4200, 3800), heightMm: 2700 },
      items: [{ id: 'canvas', quantitySource: 'manual', ...line }],
    },
  ],
  advanceKopecks: 10_000,
}

const show = (page: Page, screen: string) =>
  page.evaluate((screen) => window.KORVANT_ESTIMATE_MENU?.show(screen), screen)
/**
 * Returns a function instead of a locator, because the same field is looked for twice: in the page
 * that closes and in the one opened after it, where the room and its tab have to be opened again.
 */
const inRoom = (tab: string, label: string | RegExp) => async (page: Page) => {
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('kitchen'))
  await page.getByRole('tab', { name: tab }).click()
  return page.locator('.mobile-room-selected').getByLabel(label, { exact: true }).first()
}

/**
 * `isPriced` is false where the half number leaves the total complete, as the height does.
 * `isConfirmedByTyping` marks the case in which the same digits are typed once more before the
 * field is left; in the others, leaving it is enough to confirm the number.
 */
const cases: {
  what: string
  find(page: Page): Promise<Locator>
  typed: string
  isPriced?: false
  isConfirmedByTyping?: true
}[] = [
  {
    what: '52 of 525 cm',
    find: inRoom('Замер', 'Длина, см'),
    typed: '52',
    isConfirmedByTyping: true,
  },
  { what: '2 of 2,75 m', find: inRoom('Замер', /^Высота потолка/), typed: '2 м', isPriced: false },
  { what: '15 of 1500 ₽', find: inRoom('Смета', 'Цена, ₽'), typed: '15' },
  {
    what: 'an advance of 1 in place of 1000 ₽',
    async find(page) {
      await show(page, 'discount')
      return page.getByLabel('Аванс, ₽')
    },
    typed: '1',
  },
]

async function openEstimate() {
  const opened = await openOrders(site, 'owner')
  // Stored through the service with the cookies of the signed-in page, so each test begins with a
  // fresh estimate and can change it freely.
  const created = await opened.context.request.post(`${site.web}/api/admin/estimates`, {
    data: { moduleKey: MODULE, estimate },
  })
  const address = `${site.web}/estimate.html?estimate=${(await created.json()).estimate.id}`
  await opened.page.goto(address)
  await saveStatus(opened.page, 'Открыто')
  await stopTime(opened.page) // Soon after its last digit a number would count as whole.
  return { ...opened, address }
}

const total = (page: Page) => page.locator('.estimate-complete-badge').textContent()

test.each(cases)(
  'half a number is marked when its estimate opens again: $what',
  async ({ find, typed, isPriced = true, isConfirmedByTyping }) => {
    const { page, context, address, errors } = await openEstimate()
    const field = await find(page)
    await field.tap()
    await page.keyboard.type(typed)
    // A phone call hides the page: some fields store half a number only now, and only if it is a value already.
    await page.evaluate(() => {
      // An own property on the document hides the inherited one, so the page reads itself as
      // hidden when the event arrives.
      Object.defineProperty(document, 'hidden', { value: true })
      document.dispatchEvent(new Event('visibilitychange'))
    })
    // Time stands still since `openEstimate`, so the delayed save runs only when the clock is
    // moved by hand.
    await page.clock.runFor(5000)
    await saveStatus(page, 'Сохранено')
    // While the field still has the focus nothing is marked, and the total counts as complete. The
    // mark is for whoever opens the estimate next.
    expect(await field.getAttribute('aria-invalid')).not.toBe('true')
    expect(await total(page)).toBe('Итог полный')
    // The page closes without the field being left, so nothing has confirmed the number.
    await page.close()
    await context.clock.resume()

    const next = await context.newPage()
    await next.goto(address)
    await saveStatus(next, 'Открыто')
    const half = await find(next)
    expect(await half.getAttribute('aria-invalid')).toBe('true')
    expect(await next.getByText(WARNING).first().isVisible()).toBe(true)
    expect(await total(next)).toBe(isPriced ? 'Черновик — итог неполный' : 'Итог полный')
    if (isPriced) {
      await show(next, 'client')
      // Asking for a release must lead back to the doubtful field instead. Either branch ends with
      // the focus in that field, which the typing and the leaving below rely on.
      await next.locator('#create-estimate-release').tap()
      await expect.poll(() => half.evaluate((one) => one === document.activeElement)).toBe(true)
    } else await half.tap()
    if (isConfirmedByTyping) {
      // The digits must replace the old ones: "52" typed behind "52" would read "5252".
      await next.keyboard.type(typed)
      expect(await half.inputValue()).toBe(typed)
    }
    await half.blur()
    await expect.poll(() => next.getByText(WARNING).count()).toBe(0)
    expect(await half.getAttribute('aria-invalid')).toBe('false')
    expect(await total(next)).toBe('Итог полный')
    expect(errors).toEqual([])
  },
)

// The two rests lie on either side of the moment at which a number counts as whole: one second
// after the last digit it is still doubtful, four seconds after it no longer is.
test.each([
  { restMs: 1000, isMarked: true },
  { restMs: 4000, isMarked: false },
])('a price that was never sent, $restMs ms after its last digit', async ({ restMs, isMarked }) => {
  const { page, context, address } = await openEstimate()
  const price = inRoom('Смета', 'Цена, ₽')
  await (await price(page)).tap()
  await page.evaluate(() => {
    // Fails as a browser does without a connection, so the price stays on this device. The next
    // page has its own `fetch` and can reach the service again.
    window.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
  })
  await page.keyboard.type('15')
  await page.clock.runFor(restMs)
  await page.close()
  await context.clock.resume()

  const next = await context.newPage()
  await next.goto(address)
  await next.getByRole('button', { name: 'Восстановить' }).tap()
  await saveStatus(next, 'Сохранено')
  const restored = await price(next)
  expect(await restored.inputValue()).toBe('15')
  // The copy kept on the device must carry the mark along with the value, or a restored "15" would
  // pass for a finished price.
  expect((await restored.getAttribute('aria-invalid')) === 'true').toBe(isMarked)
  expect(await total(next)).toBe(isMarked ? 'Черновик — итог неполный' : 'Итог полный')
})

/** Ends the page before the number counts as whole, and opens the estimate on another one. */
async function reopenHalfTyped(find: (page: Page) => Promise<Locator>, typed: string) {
  const { page, context, address } = await openEstimate()
  await (await find(page)).tap()
  await page.keyboard.type(typed)
  // One second is enough for the save but too short for the number to count as whole, so it is
  // stored as half a number.
  await page.clock.runFor(1000)
  await saveStatus(page, 'Сохранено')
  await page.close()
  await context.clock.resume()

  const next = await context.newPage()
  await next.goto(address)
  await saveStatus(next, 'Открыто')
  return { next, half: await find(next) }
}

test('a step back from its correction brings half a number back with its mark', async () => {
  const { next, half } = await reopenHalfTyped(inRoom('Замер', 'Длина, см'), '52')
  await next.getByText('Усложнить форму').tap()
  await half.tap()
  await next.keyboard.type('525')
  // The total is complete as soon as the correction is typed, before the field is left.
  expect(await total(next)).toBe('Итог полный')
  // The step back must restore the doubt together with the value, since "52" alone would look like
  // a finished length.
  await next.getByRole('button', { name: 'Отменить последнее изменение' }).first().tap()
  await expect.poll(() => half.getAttribute('aria-invalid')).toBe('true')
  expect(await half.inputValue()).toBe('52')
  expect(await total(next)).toBe('Черновик — итог неполный')
})

test('who completes a marked number by its last digits gets no small total without a mark', async () => {
  const { next, half: price } = await reopenHalfTyped(inRoom('Смета', 'Цена, ₽'), '15')
  const name = next.locator('.mobile-room-selected').getByLabel('Название', { exact: true }).first()
  // Someone who sees "15" may add "00" to make 1500, but the tap selects the old digits and the
  // field then holds just "00". That must stay marked, while the full "1500" clears the mark.
  for (const [typed, isMarked] of [
    ['00', true],
    ['1500', false],
  ] as const) {
    await price.tap()
    await next.keyboard.type(typed)
    // A tap on another field takes the focus away, which is what ends the typing.
    await name.tap()
    await saveStatus(next, 'Сохранено')
    expect([await price.inputValue(), await price.getAttribute('aria-invalid')]).toEqual([
      typed,
      String(isMarked),
    ])
    expect(await total(next)).toBe(isMarked ? 'Черновик — итог неполный' : 'Итог полный')
  }
})

test('a paper that may lack a number is opened after one question, also when the browser refuses its tab', async () => {
  const { page, context } = await openEstimate()
  // `openEstimate` stopped the clock, and this test needs the page's own timers.
  await page.clock.resume()
  const questions: string[] = []
  page.on('dialog', (question) => {
    questions.push(question.message())
    // The question is counted before it is answered, so the first two are dismissed and the third
    // is accepted.
    void (questions.length > 2 ? question.accept() : question.dismiss())
  })
  const print = () => page.locator('#print-link').dispatchEvent('click')
  // Neither text can be read as a number, so printing asks a question, which is dismissed. The
  // meant number then goes in, so that the next round asks about its own field only.
  for (const [tab, label, unread, meant] of [
    ['Замер', 'Длина, см', '4x', '420'],
    ['Смета', 'Кол-во', '6+2', '8'],
  ] as const) {
    const field = await inRoom(tab, label)(page)
    await field.fill(unread)
    await print()
    await field.fill(meant)
  }
  expect(questions).toEqual(Array(2).fill(expect.stringMatching(/^Отмеченное число не прочитано/)))
  // A dismissed question must not have opened a tab: the estimate is still the only page.
  expect(context.pages()).toHaveLength(1)

  await (await inRoom('Смета', 'Цена, ₽')(page)).fill('1 500 + 20')
  await page.evaluate(() => {
    // A null is what a page gets when the browser blocks its new tab.
    window.open = () => null
  })
  await print()
  await saveStatus(page, 'нажмите кнопку ещё раз')
  // The wait starts before the press, as the tab could otherwise open unnoticed. The second press
  // must bring up the paper without asking again, so the count of questions stays at three.
  const paper = context.waitForEvent('page')
  await print()
  await (await paper).waitForURL(/estimate-print/)
  expect(questions).toHaveLength(3)
})
