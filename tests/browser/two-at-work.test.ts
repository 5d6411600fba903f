// Two people work on one order: whatever a colleague does between two key presses, what is stored is what
// was typed.

import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { backupOf, restoreBackup } from '../../platform/service/test-client.ts'
import type { EstimateDraft } from '../../src/core/estimate-model/types.ts'
import type { RoomWithAttachments } from '../../src/data/data-source/contract.ts'
import { photoWith } from '../signed-in-phone.ts'
import { jpeg, openOrders, saveStatus } from './estimate-page.ts'
import { MODULE, openPage, signIn, useSite } from './site.ts'

/**
 * Has one browser page type into an order while a second signed-in desk changes the same order
 * through the admin API, then compares the field, the save status and the stored record. The tests
 * open the flat, wait for a save status before they go on, and take their rival changes from
 * colleague(), whose deeds return the estimate with its new revision, so that a test can name the
 * version it expects next. Where the page's clock is installed, a test runs it forward by hand to
 * bring delayed work due. The last test swaps the service's data for an earlier backup instead.
 */
const site = useSite()
const FLAT = 'estimate-demo-flat'

/**
 * Reads the service's own record and not the page, so an assertion on it shows what was really
 * saved. It throws on a missing order, because the optional chains in the assertions would
 * otherwise turn that into a puzzling undefined.
 */
function storedFlat(): EstimateDraft {
  const flat = site.service.records.find('estimates', FLAT)
  if (!flat) throw new Error('The flat is gone')
  return flat.document
}

/** What a colleague does to the flat at another desk, time and again. Each deed answers with the new revision. */
async function colleague() {
  // The colleague has a browser context apart from the page under test, so the two share neither
  // cookies nor local storage.
  const { context: desk } = await openPage(site, site.blank)
  await signIn(site, desk, 'owner')
  // Sends with the desk's session and fails the test with the server's own text on a refusal.
  // Without data the spread adds nothing, so GET and DELETE go out without a body.
  const ask = async (method: string, path = '', data?: object) => {
    const address = `${site.web}/api/admin/estimates/${FLAT}${path}`
    const response = await desk.request.fetch(address, { method, ...(data && { data }) })
    expect(response.ok(), await response.text()).toBe(true)
    return (await response.json()).estimate
  }
  // One counter serves all the deeds made by change(), so no edit repeats an earlier value: a
  // price of 1 kopeck may be followed by the phone +2 and then by a price of 3.
  let count = 0
  // Makes a deed that reads the order afresh, edits it in place and sends back the revision just
  // read, so the colleague's own write is not out of date. What edit returns is ignored: it has to
  // change the object it is given.
  const change = (edit: (flat: EstimateDraft, count: number) => void) => async () => {
    const estimate = await ask('GET')
    count += 1
    edit(estimate, count)
    const { revision: expectedRevision } = estimate
    return ask('PUT', '', { moduleKey: MODULE, expectedRevision, estimate })
  }
  // Alternates by what is stored: without a photo it adds one, with a photo it deletes the first.
  // However often it is called, photos don't pile up. The path names the bathroom and the lookup
  // uses index 2, so both must mean the same room.
  const photographOrDelete = async () => {
    const photos = '/rooms/bathroom/photos'
    const { rooms } = (await ask('GET')) as { rooms: RoomWithAttachments[] }
    const photo = rooms[2]?.photos?.[0]
    if (photo) return ask('DELETE', `${photos}/${photo.id}`)
    return ask('POST', photos, { imageDataUrl: `data:image/jpeg;base64,${photoWith('')}` })
  }
  // Changes the first item of a room, whereas the typing in the bedroom goes to the last row. The
  // same room is therefore touched, but never the field being typed in.
  const priceIn = (place: number) =>
    change(({ rooms }, unitPriceKopecks) =>
      Object.assign(rooms[place]?.items[0] ?? {}, { unitPriceKopecks }),
    )
  return {
    'a photo': photographOrDelete,
    'a price in another room': priceIn(2),
    'a price in the same room': priceIn(1),
    'a phone number': change(({ customer }, count) =>
      Object.assign(customer, { phone: `+${count}` }),
    ),
  }
}

/** Somebody comes back to the page, which then looks for what others have done. */
async function comeBack(page: Page, revision: number) {
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  // Each look at the status first moves the page's clock by half a second, so timers that the
  // focus event has set can fire between two polls.
  const status = async () => {
    await page.clock.runFor(500)
    return page.locator('#save-status').textContent()
  }
  await expect.poll(status, { interval: 20 }).toContain(`версия ${revision}`)
}

const bedroom = (page: Page) => page.locator('.mobile-room-selected')
const line = (page: Page) => bedroom(page).locator('.estimate-item-row').last()
const show = (page: Page, name: string) =>
  page.evaluate((name) => window.KORVANT_ESTIMATE_MENU?.show(name), name)

/**
 * The cases run in this order on one page, and find() brings the page to the field. Those that
 * need the «Смета» tab stand before the length, which switches to «Замер»; the last two open their
 * own menu entries.
 */
const cases: {
  what: string
  find: (page: Page) => Promise<ReturnType<Page['locator']>>
  text: string
  stored: (flat: EstimateDraft) => unknown
  value: unknown
}[] = [
  {
    what: 'quantity',
    find: async (page) => line(page).getByLabel('Кол-во'),
    text: '2,5',
    stored: ({ rooms }) => rooms[1]?.items.at(-1)?.quantity,
    value: 2.5,
  },
  {
    what: 'quantity with a letter in it',
    // The second character is the letter О and not a nought. The field must go on showing it,
    // while the quantity is stored as 0 and not as the 2 that was readable before.
    find: async (page) => line(page).getByLabel('Кол-во'),
    text: '2О',
    stored: ({ rooms }) => rooms[1]?.items.at(-1)?.quantity,
    value: 0,
  },
  {
    what: 'price',
    find: async (page) => line(page).getByLabel('Цена'),
    text: '1,05',
    // Roubles with a decimal comma become whole kopecks: 1,05 is 105. On the way there the field
    // must survive as «1,» and «1,0», which a rewrite from the stored number would shorten.
    stored: ({ rooms }) => rooms[1]?.items.at(-1)?.unitPriceKopecks,
    value: 105,
  },
  {
    what: "room's discount",
    async find(page) {
      // The percent field is looked up only after percent has been chosen as the kind of discount.
      await bedroom(page).getByLabel('Скидка на помещение').selectOption('percent')
      return bedroom(page).getByLabel('Скидка, %')
    },
    text: '7,5',
    stored: ({ rooms }) => rooms[1]?.discount,
    value: { type: 'percent', percent: 7.5 },
  },
  {
    what: 'length',
    async find(page) {
      await page.getByRole('tab', { name: 'Замер' }).click()
      return bedroom(page).getByLabel('Длина, см', { exact: true }).first()
    },
    text: '415',
    // Centimetres are typed and millimetres stored, 415 × 10 = 4150, as the x of the room's second
    // corner.
    stored: ({ rooms }) => rooms[1]?.measurement.vertices[1]?.xMm,
    value: 4150,
  },
  {
    what: "order's discount",
    async find(page) {
      await show(page, 'discount')
      return page.locator('#discount-amount')
    },
    text: '7,5',
    // The same text as in the room's discount means money here: 7,5 roubles are 750 kopecks.
    stored: ({ discount }) => discount,
    value: { type: 'amount', kopecks: 750 },
  },
  {
    what: 'name of two words',
    async find(page) {
      await show(page, 'customer')
      return page.locator('#customer-name')
    },
    text: 'Я и',
    // After the second key the name ends in a space. A refresh that trimmed the field would join
    // the two words.
    stored: ({ customer }) => customer.name,
    value: 'Я и',
  },
]

test('a colleague at work between any two keys changes nothing of what is typed', async () => {
  const { page, errors } = await openOrders(site, 'owner')
  const acts = Object.entries(await colleague())
  await page.clock.install()
  await page.locator(`[data-id="${FLAT}"] .estimate-order-open`).dispatchEvent('click')
  await saveStatus(page, 'Открыто')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
  await page.getByRole('tab', { name: 'Смета' }).click()
  for (const { what, find, text, stored, value } of cases) {
    const field = await find(page)
    // Filling also puts the focus into the field, and the keyboard below types into whatever has
    // the focus. A refresh that replaced the field or dropped its focus would therefore lose the
    // next key.
    await field.fill('')
    let typed = ''
    for (const key of text) {
      await page.keyboard.type(key)
      typed += key
      await page.clock.runFor(800)
      await saveStatus(page, 'Сохранено')
      // All four deeds follow each key, so the three keys of «2,5» meet twelve changes by the
      // colleague, each of which the page has to take in before the next.
      for (const [news, act] of acts) {
        await comeBack(page, (await act()).revision)
        // A soft expectation notes the failure and goes on, so one bad field doesn't hide the
        // results of the others.
        expect.soft(await field.inputValue(), `${what} after ${news}`).toBe(typed)
      }
    }
    // The record was last written by the colleague, after the final key was saved, so this also
    // shows that the typed value outlived those later writes.
    expect.soft(stored(storedFlat()), what).toEqual(value)
  }
  expect(await page.locator('.estimate-complete-badge').textContent()).toContain('неполный')

  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
  await bedroom(page).getByText('Усложнить форму').click()
  await bedroom(page).locator('.estimate-room-corners > summary').click()
  await bedroom(page).getByRole('button', { name: 'Отменить последнее изменение' }).last().click()
  // One step back takes away the whole typed length and not just its last key: 415 becomes 410,
  // not 41. The colleague's changes in between are no steps of their own.
  expect(await bedroom(page).getByLabel('Длина, см', { exact: true }).first().inputValue()).toBe(
    '410',
  )
  expect(errors).toEqual([])
})

test('who types without a look at the others keeps what they do in other parts, and hears of a clash', async () => {
  const { page, errors } = await openOrders(site, 'owner')
  const acts = await colleague()
  await page.clock.install()
  await page.locator(`[data-id="${FLAT}"] .estimate-order-open`).dispatchEvent('click')
  await saveStatus(page, 'Открыто')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
  await page.getByRole('tab', { name: 'Смета' }).click()
  const quantity = line(page).getByLabel('Кол-во')
  await quantity.fill('')
  // These deeds touch other parts than the one being typed in. With four keys and three deeds the
  // index wraps round, so the photo added at the first key is deleted at the last.
  const beside = [acts['a photo'], acts['a price in another room'], acts['a phone number']]
  for (const [index, key] of [...'3,25'].entries()) {
    const version = await beside[index % beside.length]?.()
    await page.keyboard.type(key)
    // No focus event tells the page of the colleague's change, so its save starts from an outdated
    // revision and can be answered with 409. The second run of the clock leaves time for another
    // attempt, which has to land right after the colleague's version.
    await page.clock.runFor(800)
    await page.clock.runFor(800)
    await saveStatus(page, `Сохранено · версия ${version.revision + 1}`)
    const { rooms, customer } = storedFlat()
    // The expected number follows the keys: 3, then «3,» which still reads as 3, then 3.2 and
    // 3.25.
    expect(rooms[1]?.items.at(-1)?.quantity).toBe(
      Number.parseFloat(`3,25`.slice(0, index + 1).replace(',', '.')),
    )
    expect(rooms[2]?.items[0]?.unitPriceKopecks).toBe(version.rooms[2].items[0].unitPriceKopecks)
    expect(customer.phone).toBe(version.customer.phone)
  }
  // Now the colleague changes the very room that is being typed in. The fifth key would make
  // 3,255, but the page reports the clash and the stored quantity stays 3.25.
  await acts['a price in the same room']()
  await page.keyboard.type('5')
  await page.clock.runFor(800)
  await saveStatus(page, 'Смета изменена в другой вкладке')
  expect(storedFlat().rooms[1]?.items.at(-1)?.quantity).toBe(3.25)
  expect(errors.filter((text) => !text.includes('409'))).toEqual([])
})

test("input that a closed page has left is taken up beside newer prices, a colleague's and one's own", async () => {
  const { page, context } = await openOrders(site, 'owner')
  const acts = await colleague()
  await page.locator(`[data-id="${FLAT}"] .estimate-order-open`).dispatchEvent('click')
  await saveStatus(page, 'Открыто')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
  await page.getByRole('tab', { name: 'Смета' }).click()
  // The page itself loses its network: the context's would be back for what the page sends while it closes.
  await page.evaluate(() => {
    window.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
  })
  await line(page).getByLabel('Цена').fill('777,5')
  await saveStatus(page, 'Нет соединения')
  await page.close()

  const { revision, rooms } = await acts['a price in another room']()
  // The new page belongs to the same context and so shares its browser storage with the closed
  // one, while the replaced fetch is gone with the old page.
  const next = await context.newPage()
  await next.goto(`${site.web}/estimate.html?estimate=${FLAT}`)
  const offer = next.getByRole('button', { name: 'Восстановить' })
  await offer.waitFor()
  await next.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
  await next.getByRole('tab', { name: 'Смета' }).click()
  // A newer price goes into the first row before the offer is accepted. Restoring must then bring
  // back the last row's 777,5 alone, and not the whole order as the closed page knew it.
  await bedroom(next).getByLabel('Цена').first().fill('888')
  await saveStatus(next, `Сохранено · версия ${revision + 1}`)
  await offer.click()
  await saveStatus(next, `Сохранено · версия ${revision + 2}`)
  const [, sleeping, bathroom] = storedFlat().rooms
  expect(sleeping?.items[0]?.unitPriceKopecks).toBe(88800)
  expect(sleeping?.items.at(-1)?.unitPriceKopecks).toBe(77750)
  expect(bathroom?.items[0]?.unitPriceKopecks).toBe(rooms[2].items[0].unitPriceKopecks)
})

test('a photo that arrives while a newer version is being read stays on the page', async () => {
  const { page, errors } = await openOrders(site, 'owner')
  const acts = await colleague()
  await page.locator(`[data-id="${FLAT}"] .estimate-order-open`).dispatchEvent('click')
  await saveStatus(page, 'Открыто')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
  await page.getByRole('tab', { name: 'Фото' }).click()
  await acts['a price in the same room']()
  const photos = bedroom(page).locator('.estimate-photo-cell')
  const count = await photos.count()
  // Fetches the server's answer first and holds it until a new photo is on the page. The answer
  // that the page finally gets is thus older than the photo and doesn't contain it.
  const readThenPhotograph = async (route: Route) => {
    const response = await route.fetch()
    const files = bedroom(page).locator('.estimate-room-photos input[type=file]')
    await files.setInputFiles([await jpeg('new')])
    await photos.nth(count).waitFor()
    await route.fulfill({ response })
  }
  // The pattern ends at the order's address, so the photo's own upload is not caught. It must be
  // in place before the focus event makes the page read.
  await page.route(`**/api/admin/estimates/${FLAT}`, readThenPhotograph, { times: 1 })
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await saveStatus(page, 'Обновлено с сервера')
  expect(await photos.count()).toBe(count + 1)
  expect(errors).toEqual([])
})

/**
 * Where a colleague takes part, the revision alone can't show the change. Suppose the copy is at 5
 * and the page saves 6: restoring goes back to 5, and the colleague's phone number makes another 6
 * with other contents.
 */
const looks: [what: string, hasColleague: boolean, look: (page: Page) => Promise<unknown>][] = [
  ['coming back', false, (page) => page.evaluate(() => window.dispatchEvent(new Event('focus')))],
  ['a link', true, (page) => page.locator('#create-estimate-release').dispatchEvent('click')],
  ['a paper', true, (page) => page.locator('#print-link').dispatchEvent('click')],
]
test.each(looks)(
  'after the service went on from an earlier copy %s brings a question, and with it all back',
  async (_, hasColleague, look) => {
    const { page, context, errors } = await openOrders(site, 'owner')
    const acts = await colleague()
    await page.clock.install()
    await page.locator(`[data-id="${FLAT}"] .estimate-order-open`).dispatchEvent('click')
    await saveStatus(page, 'Открыто')
    const copy = backupOf(site.service)
    // A hundred roubles above the present price, so the total must differ between the copy and the
    // saved order.
    const kopecks = (storedFlat().rooms[1]?.items[0]?.unitPriceKopecks ?? 0) + 10_000
    await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.openRoom('bedroom'))
    await page.getByRole('tab', { name: 'Смета' }).click()
    await bedroom(page)
      .getByLabel('Цена')
      .first()
      .fill(String(kopecks / 100))
    await page.clock.runFor(800)
    await saveStatus(page, 'Сохранено')
    const totals = () => page.locator('#summary-rows').textContent()
    const total = await totals()
    const versions = () => site.service.records.list('estimate-releases').length
    const versionsBefore = versions()

    restoreBackup(site.service, copy)
    await page.clock.runFor(5 * 60_000)
    // The colleague's change brings the restored order to the revision that the page knows.
    if (hasColleague) await acts['a phone number']()
    await look(page)
    await saveStatus(page, 'Смета изменена в другой вкладке')
    await page.locator('#print-link').dispatchEvent('click')
    await page.getByText('Не удалось открыть печать').waitFor()
    // The print attempt may open a tab for a moment, so the number of pages is polled until only
    // this one is left.
    await expect.poll(() => context.pages().length).toBe(1)
    expect(versions()).toBe(versionsBefore)

    await page.reload()
    await page.getByText('сама смета с тех пор изменилась').waitFor()
    // After the reload the page shows the restored copy's total. Only accepting the offer brings
    // the typed price back, into the total and into the record.
    expect(await totals()).not.toBe(total)
    await page.getByRole('button', { name: 'Восстановить' }).click()
    await page.clock.runFor(1000)
    await saveStatus(page, 'Сохранено')
    expect(await totals()).toBe(total)
    expect(storedFlat().rooms[1]?.items[0]?.unitPriceKopecks).toBe(kopecks)
    expect(errors).toEqual([])
  },
)
