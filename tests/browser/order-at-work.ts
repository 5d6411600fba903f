// The order that people work on side by side: made anew for each round, or begun by one of them on a bad line.

import type { EstimateDraft } from '../../src/core/estimate-model/types.ts'
import {
  carryOut,
  comeBack,
  type Deed,
  type Line,
  type Person,
  passTime,
  setLine,
  statusOf,
} from './people-at-work.ts'
import { MODULE, type Site } from './site.ts'

/**
 * The seed is part of the name, so that the orders of different rounds can be told apart.
 */
export const nameOf = (seed: number) => `Объект ${seed}`

/** Begins an order with two rooms on a bad line, whatever becomes of its first request. Answers its id. */
export async function beginOrder(
  site: Site,
  person: Person,
  seed: number,
  { line, isLeft }: { line: Line; isLeft: boolean },
): Promise<string> {
  const { page } = person
  await page.goto(`${site.web}/estimate.html`)
  // Waits until the list is there, so that it still comes over the line as it was. The bad line is
  // set only after the new order is opened.
  await page.locator('.estimate-order-card').first().waitFor({ state: 'attached' })
  // A dispatched click needs no visible button, so this works on whichever screen the person is.
  await page.locator('#new-estimate').dispatchEvent('click')
  setLine(person, line)
  person.log(`${person.name} begins an order on a line: ${line}`)
  await page.evaluate(carryOut, {
    kind: 'type',
    selector: '#customer-name',
    text: nameOf(seed),
  } satisfies Deed)
  await passTime(person, 900)
  if (isLeft) {
    person.log(`${person.name} reloads`)
    await page.goto(`${site.web}/estimate.html`)
    // Input that the browser still keeps is restored. Otherwise the newest order at the service is
    // taken for the one just begun and opened.
    const hasInput = await page.evaluate(() =>
      /estimate-draft:/.test(Object.keys(localStorage).join()),
    )
    const order = site.service.records.list('estimates').at(-1)
    if (hasInput) await page.getByRole('button', { name: 'Восстановить' }).dispatchEvent('click')
    else if (order) await openOrder(site, person, order.id)
  }
  for (const text of ['1', '2']) {
    await page.locator('#add-room').dispatchEvent('click')
    await page.evaluate(carryOut, { kind: 'line', chance: 0, label: text, text } satisfies Deed)
    await passTime(person, 900)
  }
  setLine(person, 'good')
  // The service decides and not the page: the id must be in the address and the stored order must
  // have both rooms. Otherwise the person comes back and waits again, up to twenty times.
  for (let tries = 0; tries < 20; tries += 1) {
    await comeBack(person)
    await passTime(person, 900)
    const id = new URL(page.url()).searchParams.get('estimate')
    const order = id && site.service.records.find('estimates', id)
    if (order && order.document.rooms.length === 2) return id
  }
  throw new Error(`The order never came: ${await statusOf(person)}`)
}

/** Stores a copy of the demo's flat as this person's new order, with ids of its own. */
export async function newOrder(site: Site, { context }: Person, seed: number): Promise<string> {
  const flat = site.service.records.find('estimates', 'estimate-demo-flat')
  if (!flat) throw new Error('The flat is gone')
  // A deep copy, so that the new name and ids below do not reach the demo's own record.
  const estimate: EstimateDraft = structuredClone(flat.document)
  estimate.customer.name = nameOf(seed)
  for (const room of estimate.rooms) {
    // With seed 3 an id "a" becomes "a-3". Lines get the same ending, and each room keeps only its
    // first two.
    room.id = `${room.id}-${seed}`
    room.items = room.items.slice(0, 2).map((item) => ({ ...item, id: `${item.id}-${seed}` }))
  }
  estimate.commonItems = estimate.commonItems.map((item) => ({ ...item, id: `${item.id}-${seed}` }))
  const data = { moduleKey: MODULE, estimate }
  // Sent from the person's own context, so the order is stored under that login.
  const response = await context.request.post(`${site.web}/api/admin/estimates`, { data })
  return (await response.json()).estimate.id
}

export async function openOrder(site: Site, { page, isPhone }: Person, id: string) {
  if (isPhone && !page.url().includes(id)) {
    // Makes a phone that is not on this order look for news, and waits until its list knows the
    // order before the address is opened.
    await page.evaluate(() => window.dispatchEvent(new Event('online')))
    await page.locator(`[data-id="${id}"]`).waitFor({ state: 'attached' })
  }
  await page.goto(`${isPhone ? site.phone : site.web}/estimate.html?estimate=${id}`)
  await page.locator('#save-status', { hasText: 'версия' }).waitFor({ state: 'attached' })
}
