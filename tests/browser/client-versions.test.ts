/*
 * Fixes versions of an estimate, hands out and revokes their links, and checks what the status
 * line tells the owner. `openVersions` prepares most of the tests: it leaves one order open with a
 * version just fixed, and `openOrder` then moves between that order and a second one. Routes laid
 * over the requests delay, lose or refuse answers, so that an outcome arrives late, or not at all,
 * while the service has or has not done the work. What the page says is compared with the records
 * of the service where a repeated press could fix a version twice.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { addRoomTo, openOrders } from './estimate-page.ts'
import { caughtUp, createGate, MODULE, useSite } from './site.ts'

const site = useSite()

const [STUDIO, FLAT] = ['estimate-demo-studio', 'estimate-demo-flat']

/**
 * The click is dispatched on the element itself, so it also works while the list of orders is
 * hidden behind another view. Waiting for the request starts before the click, as it could
 * otherwise be sent unnoticed. Only the request is awaited: the list of versions may still be on
 * its way when this returns.
 */
async function openOrder(page: Page, id: string) {
  const opened = page.waitForRequest(`**/estimates/${id}/releases`)
  await page.locator(`[data-id="${id}"] .estimate-order-open`).dispatchEvent('click')
  await opened
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('client'))
}

/** Opens the versions of an order that has one already. */
async function openVersions() {
  const { page, ...opened } = await openOrders(site, 'owner')
  // Playwright dismisses a dialog that nobody listens to, which would answer any question of the
  // page with no.
  page.on('dialog', (question) => void question.accept())
  await openOrder(page, STUDIO)
  const line = page.locator('#estimate-release-status')
  const fix = page.getByRole('button', { name: 'Зафиксировать смету и получить ссылку' })
  await fix.click()
  await line.getByText('Версия зафиксирована. Ссылку можно открыть').waitFor()
  // The message alone does not show that the list of versions is there; a button to revoke does.
  await page.getByRole('button', { name: 'Отозвать' }).first().waitFor()
  return { page, ...opened, line, fix }
}

test("what is said of one client's link never stands under another client's order", async () => {
  const { page, line } = await openVersions()
  await openOrder(page, FLAT)
  expect(await line.textContent()).toBe('')

  await openOrder(page, STUDIO)
  await page.evaluate(() => {
    // The copying hangs until the event is sent, so the refusal can come after the other order was
    // opened.
    const refused = new Promise<void>((_, refuse) => {
      window.addEventListener('clipboard-refuses', () => refuse(new Error('No clipboard')))
    })
    navigator.clipboard.writeText = () => refused
  })
  await page.getByRole('button', { name: 'Скопировать ссылку' }).first().click()
  await openOrder(page, FLAT)
  await page.evaluate(() => window.dispatchEvent(new Event('clipboard-refuses')))
  expect(await line.textContent()).toBe('')

  // A link that could not be revoked may still be open: its maker is told so, even with another order open by now.
  for (const [status, said] of [
    [500, 'Предыдущая смета: Не удалось отозвать ссылку.'],
    [200, ''],
  ] as const) {
    await openOrder(page, STUDIO)
    const answer = createGate()
    // The pattern wants an id after `/releases/`, so the requests for the list, which end in
    // `/releases`, still reach the service. The revocation itself is answered here and never gets
    // there: the link stands, and the second round has a button to press again.
    await page.route(/\/releases\/[^/]+$/, async (route) => {
      await answer.opened
      await route.fulfill({ status, json: {} })
    })
    await page.getByRole('button', { name: 'Отозвать' }).first().click()
    await openOrder(page, FLAT)
    // Listening starts before the gate opens, or the answer could slip by.
    const answered = page.waitForResponse(/\/releases\/[^/]+$/)
    answer.open()
    await (await answered).finished()
    // An empty line would pass at once in the round with 200, before the page had dealt with the
    // answer. So the body has to arrive and the page has to catch up first.
    await caughtUp(page)
    expect(await line.textContent()).toBe(said)
    await page.unrouteAll()
  }
})

test('a version that was fixed or revoked counts as that, also when the list after it does not come', async () => {
  const { page, line, fix } = await openVersions()
  const revoke = page.getByRole('button', { name: 'Отозвать' }).first()
  for (const [act, ended] of [
    [fix, 'Версия зафиксирована. Ссылку можно открыть и отправить клиенту.'],
    [revoke, 'Ссылка отозвана.'],
  ] as const) {
    // Only the reading of the list fails. Fixing is a POST to the same address and goes on to the
    // service, and a revocation has an id at the end, which this pattern does not match.
    await page.route('**/releases', (route) =>
      route.request().method() === 'GET'
        ? route.fulfill({ status: 503, json: { error: 'Сервис перегружен.' } })
        : route.continue(),
    )
    await act.click()
    await line.getByText(`${ended} Не удалось получить версии.`).waitFor()
    // Without a list no version is offered for revoking, not even one that was shown before.
    expect(await revoke.count()).toBe(0)
    await page.unrouteAll()
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    // The match must be exact, since the longer message with the failed list contains the same
    // words.
    await line.getByText(ended, { exact: true }).waitFor()
    await revoke.waitFor()
  }
})

test('a version whose answer was lost is fixed once, unless it was revoked since', async () => {
  const { page, context, line, fix } = await openVersions()
  // Read from the service at every call, whatever the page believes.
  const openLinks = () =>
    site.service.records
      .list('estimate-releases')
      .filter(({ estimateId, revokedAt }) => estimateId === STUDIO && !revokedAt)
  const before = openLinks().length
  const lost = 'Не удалось связаться с сервером. Проверьте соединение.'
  // The service gets the request and records the version, then the connection breaks for the page.
  // `meanwhile` runs between the two. With `times: 1` only the first request is lost, and later
  // ones pass normally.
  const fixUnheard = async (meanwhile = async () => {}) => {
    const loseAnswer = async (route: Route) => {
      await route.fetch()
      await meanwhile()
      await route.abort()
    }
    await page.route('**/releases', loseAnswer, { times: 1 })
    await fix.click()
    await line.getByText(lost).waitFor()
    expect(openLinks().length).toBe(before + 1)
  }
  await fixUnheard()
  // The second press has to find the version already recorded: the count stays at `before + 1`
  // instead of reaching `before + 2`.
  await fix.click()
  await line.getByText('Версия зафиксирована.').waitFor()
  expect(openLinks().length).toBe(before + 1)
  await page.getByRole('button', { name: 'Отозвать' }).first().click()
  await line.getByText('Ссылка отозвана.').waitFor()

  await fixUnheard()
  /** Revokes the newest link, as another tab or a colleague would. */
  const revokeElsewhere = () => {
    const newest = openLinks().at(-1)?.id
    // Requests of the context carry the cookies of the page, so the service sees the same
    // signed-in owner while the page learns nothing of it.
    return context.request.delete(`${site.web}/api/admin/estimates/${STUDIO}/releases/${newest}`)
  }
  await revokeElsewhere()
  await page.route('**/releases', (route) =>
    route.request().method() === 'GET' ? route.abort() : route.continue(),
  )
  // The revocation brought the count back to `before`. This press ends without a list, the next
  // one succeeds, and together they may leave one open link more, not two.
  await fix.click()
  await line.getByText(lost).waitFor()
  await page.unrouteAll()
  await fix.click()
  await line.getByText('Версия зафиксирована.').waitFor()
  expect(openLinks().length).toBe(before + 1)
  await page.getByRole('button', { name: 'Отозвать' }).first().waitFor()
  await revokeElsewhere()
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  // The line had said that the link can be opened, which is no longer true once the list is read
  // again.
  await expect.poll(() => line.textContent()).toBe('')

  // The other order is open before the answer is lost. The wait inside matches part of the text,
  // so the prefix is checked afterwards.
  await fixUnheard(() => openOrder(page, FLAT))
  expect(await line.textContent()).toBe(`Предыдущая смета: ${lost}`)
})

test('whoever fixes a ceiling that was changed after its picture had been chosen is told of the room', async () => {
  const { page, context } = await openOrders(site, 'owner')
  const path = `${site.web}/api/admin/estimates/${FLAT}`
  const roomDetails = { features: [], notes: '', buildNotes: '' }
  const order = { photoId: 'photo-living-room', solutionId: 'ceiling-classic', roomDetails }
  const ordered = await context.request.post(`${path}/rooms/living-room/visualization`, {
    data: { ...order, idempotencyKey: 'picture' },
  })
  const { estimate } = await ordered.json()
  estimate.rooms[0].ceilingSelection = 'Глянец чёрный'
  // The revision comes from the answer that contains the picture, so the change of the ceiling
  // builds on that state and not on an earlier one.
  await context.request.put(path, {
    data: { moduleKey: MODULE, expectedRevision: estimate.revision, estimate },
  })
  await openOrder(page, FLAT)
  await page.getByRole('button', { name: 'Зафиксировать смету и получить ссылку' }).click()
  await page.getByText('клиенту. «Гостиная»: материал потолка изменён после выбора').waitFor()
})

test('who fixes an order with a room of 15 cm is led to the size that was typed', async () => {
  const { page } = await openOrders(site, 'owner')
  await addRoomTo(page, 'Круглая комната')
  await page.getByRole('tab', { name: 'Замер' }).click()
  await page.getByRole('button', { name: 'Круг', exact: true }).click()
  const diameter = page.getByRole('textbox', { name: 'Диаметр, см' })
  await diameter.fill('15')
  await page.evaluate(() => window.KORVANT_ESTIMATE_MENU?.show('client'))
  await page.getByRole('button', { name: 'Зафиксировать смету и получить ссылку' }).click()
  // Visible is not enough: the topmost element at the centre of the field must be the field
  // itself, neither covered nor scrolled away, and it must have the focus.
  const isSeenAndFocused = (field: Element) => {
    const { x, y, width, height } = field.getBoundingClientRect()
    const seen = document.elementFromPoint(x + width / 2, y + height / 2)
    return seen === field && field === document.activeElement
  }
  await expect.poll(() => diameter.evaluate(isSeenAndFocused)).toBe(true)
})
