// A browser as old as the build promises to serve: what it lacks is taken away here.

import { expect, test } from 'vitest'
import { LAPTOP, openPage, pressTwice, signIn, useSite } from './site.ts'

const site = useSite()

test('an older browser marks what is chosen, takes a double press for one, and opens a measured room in 3D', async () => {
  const { page, context, errors } = await openPage(site, site.blank, LAPTOP)
  await signIn(site, context, 'owner')
  await context.addInitScript(() => {
    const { prototype } = Element
    for (const name of Object.getOwnPropertyNames(prototype))
      if (/^(aria|role$|checkVisibility$)/.test(name)) Reflect.deleteProperty(prototype, name)
    // In older browsers a click is a mouse event, and doesn't tell whether a finger or a mouse made it.
    const told = Object.getOwnPropertyDescriptor(PointerEvent.prototype, 'pointerType')
    Object.defineProperty(PointerEvent.prototype, 'pointerType', {
      get(this: PointerEvent) {
        return this.type === 'click' ? undefined : told?.get?.call(this)
      },
    })
  })
  await page.goto(`${site.web}/estimate.html`)
  const filter = (name: string, pressed: boolean) =>
    page.getByRole('button', { name, exact: true, pressed })
  await filter('Черновики', false).click()
  await filter('Черновики', true).waitFor()
  await filter('Все', false).click()

  await pressTwice(page, page.getByRole('button', { name: '+ Новый замер' }))
  expect(await page.locator('.estimate-room').count()).toBe(0)
  await page.reload()

  await page.locator('.estimate-order-open').first().click()
  await page.locator('.estimate-overview-room').first().click()
  await page.getByRole('tab', { name: '3D', selected: false }).click()
  await page.getByRole('tab', { name: '3D', selected: true }).waitFor()
  await page.getByRole('button', { name: 'Открыть 3D', exact: true }).click()
  const project = page.frameLocator('iframe')
  await project.getByText('Открыт проект').filter({ visible: true }).first().waitFor()
  expect(errors).toEqual([])
})
