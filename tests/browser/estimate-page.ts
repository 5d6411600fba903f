// The estimate page as its tests open and read it.

import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import { drawRoom } from '../../platform/service/demo/pictures.ts'
import { openEstimates, type Site, setLetters } from './site.ts'

/** Opens the estimate page, and waits until the person's orders are there. */
export async function openOrders(site: Site, login: 'owner' | 'anna') {
  const opened = await openEstimates(site, login)
  await opened.page.locator('.estimate-order-card').first().waitFor()
  return opened
}

export const customerName = (page: Page) => page.getByLabel('Название объекта / клиент')

/** Waits until the save status reads so, even on a screen that is not open. */
export const saveStatus = (page: Page, text: string | RegExp) =>
  page.locator('#save-status', { hasText: text }).waitFor({ state: 'attached' })

/** The customer's orders, as the service has stored them. */
export const ordersOf = (site: Site, customer: string) =>
  site.service.records
    .list('estimates')
    .filter(({ document }) => document.customer.name === customer)

/** Adds a pipe of 40 cm, 50 cm from the first wall and 80 cm from the second. The room's forms must be in sight. */
export async function addPipe(page: Page) {
  const cutouts = page.locator('.estimate-room-cutouts')
  await cutouts.locator('summary').click()
  await cutouts.getByLabel('Диаметр, см').fill('40')
  await cutouts.getByLabel('Отступ от неё, см').first().fill('50')
  await cutouts.getByLabel('Отступ от неё, см').last().fill('80')
  await cutouts.getByRole('button', { name: 'Добавить вырез' }).click()
}

/** Opens the drawing of the room in sight, and adds corners until the unfinished drawing is kept. */
export async function beginDrawing(page: Page) {
  await page.getByRole('button', { name: 'Нарисовать' }).click()
  const drawCorner = async () => {
    await page.locator('.contour-editor-svg').tap()
    return page.evaluate(() => Object.values(localStorage).join())
  }
  await expect.poll(drawCorner).toContain('hasDrawing')
}

/** Types prices into the field; answers how long a key usually takes to the next frame, in milliseconds. */
export function typePrices(field: Locator): Promise<number> {
  return field.evaluate(async (field) => {
    const keysMs: number[] = []
    for (let kopecks = 10; kopecks < 40; kopecks += 1) {
      await new Promise((go) => setTimeout(go, 50))
      const start = performance.now()
      ;(field as HTMLInputElement).value = `123,${kopecks}`
      field.dispatchEvent(new Event('input', { bubbles: true }))
      await new Promise((go) => requestAnimationFrame(() => setTimeout(go)))
      keysMs.push(performance.now() - start)
    }
    return keysMs.sort((a, b) => a - b)[15] ?? 0
  })
}

/** Width and height in pixels: upright, held across, and with the keyboard open. */
const SMALL_PHONES = [
  [320, 568],
  [568, 320],
  [360, 330],
] as const

/** Expects that the controls can be reached on each small phone, however large its letters are. */
export async function expectInReach(page: Page, controls: Locator[]) {
  for (const [width, height] of SMALL_PHONES)
    for (const letters of [16, 24, 32]) {
      await setLetters(page, letters)
      await page.setViewportSize({ width, height })
      for (const control of controls) {
        const message = `${control} at ${width} × ${height} px with letters of ${letters} px`
        await expect.poll(() => isInReach(control), { message }).toBe(true)
      }
    }
}

/** A control is in reach if scrolling down or up is enough to press it. */
const isInReach = (control: Locator) =>
  control.evaluate((element) => {
    element.scrollIntoView({ block: 'nearest', behavior: 'instant' })
    const { x, y, width, height } = element.getBoundingClientRect()
    const { scrollWidth, clientWidth } = document.documentElement
    return (
      scrollWidth === clientWidth &&
      x + width <= clientWidth &&
      element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    )
  })

// ---- Photos and recordings ----

export const jpeg = async (name: string, color = '#c9d8e6') => ({
  name: `${name}.jpg`,
  mimeType: 'image/jpeg',
  buffer: Buffer.from(await drawRoom(color)),
})

/** Begins an estimate with one room, and ends on the tab with the photos of that room, which is not stored yet. */
export async function addRoomTo(page: Page, estimate: string) {
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill(estimate)
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
}

/** Takes a photo with the phone's camera. */
export async function takePhoto(page: Page, color?: string) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Камера' }).click()
  await (await chooser).setFiles([await jpeg('camera', color)])
}

/** Waits until something was heard, since a recording that has just begun is empty. */
export async function startRecording(page: Page, button: string | RegExp) {
  await page.evaluate(() => {
    delete document.body.dataset.heard
    const { start } = MediaRecorder.prototype
    MediaRecorder.prototype.start = function () {
      MediaRecorder.prototype.start = start
      this.addEventListener('dataavailable', ({ data }) => {
        if (data.size > 0) document.body.dataset.heard = 'yes'
      })
      start.call(this, 100)
    }
  })
  await page.getByRole('button', { name: button }).click()
  await page.locator('body[data-heard]').waitFor()
}

/** Stands in for a phone's screen; the answer tells how many recordings keep it on. */
export async function watchScreen(page: Page) {
  const screen = await page.evaluateHandle(() => {
    const screen = { locks: 0 }
    WakeLock.prototype.request = async () => {
      screen.locks += 1
      const release = async () => {
        screen.locks -= 1
      }
      return { release } as WakeLockSentinel
    }
    return screen
  })
  return () => screen.evaluate(({ locks }) => locks)
}
