/*
 * Checks what the estimate page does when an answer of the service meets something the person has
 * done meanwhile: a half-typed form, a tap on another order, or text that was never sent. Most of
 * the tests let the real service answer and then change or delay that answer in a route, so the
 * rest of the document stays genuine. The save status in the page is the signal that a step is
 * over, and the next step starts only after it. The routes are set up after the order list or a
 * first estimate has loaded, so that loading is untouched.
 */
import { expect, test } from 'vitest'
import { customerName, openOrders, saveStatus } from './estimate-page.ts'
import { MODULE, openPage, PHONE, signIn, signInOnPhone, stopTime, useSite } from './site.ts'

const site = useSite()

test('a room that comes back changed keeps the half-typed form and the caret', async () => {
  const { page, errors } = await openOrders(site, 'anna')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  // Each answer is one millimetre higher than the last, which makes the first room differ every
  // time and shows how many answers have arrived: 2611 after the first save, 2612 after the
  // second.
  let heightMm = 2610
  await page.route(/\/estimates\/[^/]+$/, async (route) => {
    const response = await route.fetch()
    const answer = await response.json()
    heightMm += 1
    answer.estimate.rooms[0].measurement.heightMm = heightMm
    await route.fulfill({ response, json: answer })
  })
  const cards = page.locator('.estimate-room')
  await page.evaluate(() => {
    const [first, second] = document.querySelectorAll<HTMLElement>('.estimate-room')
    // The marks live on the elements only, so a card that is built anew loses its mark while a
    // card left alone keeps it.
    for (const card of [first, second]) if (card) card.dataset.former = 'yes'
    window.KORVANT_ESTIMATE_MENU?.openRoom(first?.dataset.roomId ?? '')
  })
  const card = cards.first()
  const width = card.getByLabel('Ширина, см', { exact: true }).first()
  // An empty width is no size, yet the answer to the save must not fill the old one in again.
  await width.fill('')
  await saveStatus(page, 'Сохранено')
  expect(await width.inputValue()).toBe('')
  await card.getByText('Усложнить форму').click()
  const niche = card.locator('.estimate-room-shape-form', { hasText: 'на стене (не в углу)' })
  // These values are chosen but the form is never submitted, so they exist nowhere but in its
  // fields and must be carried over when the card is rebuilt.
  const [side, nicheWidth] = [niche.locator('select').first(), niche.getByLabel('Ширина, см')]
  await side.selectOption({ label: 'C → D' })
  await nicheWidth.fill('60')
  await card.locator('.estimate-room-cutouts > summary').click()
  await card.locator('[data-shape="rect"]').click() // A circle has no second size.
  const field = card.locator('.estimate-room-cutouts input:visible').nth(1)
  await field.fill('123')
  // Puts the caret behind the first digit, since at the end it could not be told from a caret that
  // was simply reset.
  await field.evaluate((input: HTMLInputElement) => input.setSelectionRange(1, 1))
  // The event is sent without focusing the notes, because a real click there would take the caret
  // out of the field under test.
  await page.evaluate(() => {
    const notes = document.querySelector<HTMLTextAreaElement>('#estimate-notes')
    notes?.dispatchEvent(new Event('input')) // Any edit elsewhere starts the save.
  })
  await saveStatus(page, 'Сохранено')

  // Only the first room was changed, so only its card may have been rebuilt. The comparison fits
  // an order with two rooms at most, as no more cards were marked.
  expect(await cards.evaluateAll((all) => all.map((each) => each.dataset.former))).toEqual([
    undefined,
    ...Array((await cards.count()) - 1).fill('yes'),
  ])
  expect(await card.getByLabel(/^Высота потолка/).inputValue()).toBe('261,2')
  expect(await field.inputValue()).toBe('123')
  expect([await side.inputValue(), await nicheWidth.inputValue()]).toEqual(['2', '60'])
  // Typed without touching the field first: "1|23" becomes "1023" only if the rebuilt field has
  // both the focus and the caret.
  await page.keyboard.type('0')
  expect(await field.inputValue()).toBe('1023')
  expect(errors).toEqual([])
})

test('the order that was tapped last opens, whatever arrives first', async () => {
  const { page, errors } = await openOrders(site, 'owner')
  const ids = await page
    .locator('.estimate-order-card')
    .evaluateAll((cards) => cards.map(({ dataset }) => dataset.id ?? ''))
  const [slow, quick] = ids as [string, string]
  await page.route(new RegExp(`/estimates/${slow}$`), async (route) => {
    const response = await route.fetch()
    // The slow answer is held until the address names an estimate. It can only be the quick one at
    // that moment, since the slow one has not arrived.
    await page.waitForURL(/estimate=/)
    await route.fulfill({ response })
  })
  const late = page.waitForResponse(new RegExp(`/estimates/${slow}$`))
  // The event is dispatched directly, so the second tap does not wait for the page to be ready for
  // it.
  for (const id of [slow, quick])
    await page.locator(`[data-id="${id}"] .estimate-order-open`).dispatchEvent('click')
  await late
  // A card that is no longer busy shows that the page has dealt with the late answer. Without this
  // wait the address might be checked before that answer could do harm.
  await page.locator(`[data-id="${slow}"]:not([aria-busy])`).waitFor({ state: 'attached' })
  expect(page.url()).toContain(`estimate=${quick}`)
  expect(errors).toEqual([])
})

test('an offer on the phone outlives what a colleague changes, and then warns of it', async () => {
  const { page, context } = await openPage(site, `${site.phone}/estimate.html`, PHONE)
  await signInOnPhone(page, 'anna')
  await page.locator('.estimate-order-open').first().click()
  await saveStatus(page, 'Открыто')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('customer'))
  await stopTime(page) // before the page saves by itself
  await customerName(page).fill('Ключ у соседки')
  await page.close()
  // The clock belongs to the whole context, so without this the next page would open with its time
  // standing still.
  await context.clock.resume()

  const next = await context.newPage()
  await next.goto(`${site.phone}/estimate.html`)
  await next.getByText(/восстановить его\?/).waitFor({ state: 'attached' })
  const id = new URL(next.url()).searchParams.get('estimate')
  await signIn(site, context, 'owner')
  const address = `${site.web}/api/admin/estimates/${id}`
  const { estimate } = await (await context.request.get(address)).json()
  const data = { moduleKey: MODULE, expectedRevision: estimate.revision, estimate }
  // The revision just read is sent back as the expected one, so the change is stored as a
  // colleague's newer version and the offer on the phone becomes outdated.
  await context.request.put(address, {
    data: { ...data, estimate: { ...estimate, notes: 'Позже' } },
  })
  // Tells the page that the connection is back, upon which it fetches the newer version. The offer
  // must survive that and now ask about the current version.
  await next.evaluate(() => window.dispatchEvent(new Event('online')))
  await saveStatus(next, 'Обновлено с сервера')
  await next.getByText(/поверх текущей версии\?/).waitFor({ state: 'attached' })
})

test('an estimate that arrives without one of its lists opens only once it is whole', async () => {
  const { page } = await openOrders(site, 'owner')
  const [open, half] = ['estimate-demo-studio', 'estimate-demo-flat']
  const tap = (id: string) =>
    page.locator(`[data-id="${id}"] .estimate-order-open`).dispatchEvent('click')
  await tap(open)
  await saveStatus(page, 'Открыто')
  // Names the list to leave out. The route reads it at each request, and a property set to
  // undefined disappears from the JSON.
  let lost = 'commonItems'
  await page.route(new RegExp(`/estimates/${half}$`), async (route) => {
    const response = await route.fetch()
    const { estimate } = await response.json()
    await route.fulfill({ response, json: { estimate: { ...estimate, [lost]: undefined } } })
  })
  await tap(half)
  await saveStatus(page, 'Сервер прислал смету не полностью.')
  // The refused estimate must not show in part: the address and the single room still belong to
  // the one opened before.
  expect([page.url(), await page.locator('.estimate-room').count()]).toEqual([
    expect.stringContaining(open),
    1,
  ])
  // No list has this name, so the same route now passes the answer on whole, and the estimate
  // opens with its three rooms.
  lost = 'nothing'
  await tap(half)
  await saveStatus(page, 'Открыто')
  expect(await page.locator('.estimate-room').count()).toBe(3)
})
