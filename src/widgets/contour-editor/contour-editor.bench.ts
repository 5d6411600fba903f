import type { CDPSession, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openPage, PHONE, useSite } from '../../../tests/browser/site.ts'
import { type RoomWishes, randomRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { buildRectangle } from '../../core/measurement-plan/index.ts'

const FRAME_AIM_MS = 16
const site = useSite()

/** Opens the editor on a drawn and measured room, on a phone four times as slow as this machine. */
async function openEditor(wishes: RoomWishes) {
  const { page, context } = await openPage(site, `${site.web}/index.html`, PHONE)
  const post = (path: string, data: object) => context.request.post(site.web + path, { data })
  const moduleKey = 'demo-taliven-nord'
  await post('/api/module-login', { moduleKey, login: 'anna', password: 'demo-anna' })
  const { points, record } = randomRoom(1, wishes)
  const room = {
    ...{ id: 'room', name: 'Зал', items: [] },
    measurement: { mode: 'contour', vertices: buildRectangle({ lengthMm: 5000, widthMm: 4000 }) },
    contourSketch: { points, closed: true, nextSeq: points.length + 1 },
    contourMeasurement: record,
  }
  const customer = { name: `Дом на ${points.length} углов` }
  await post('/api/admin/estimates', { moduleKey, estimate: { customer, rooms: [room] } })
  await page.goto(`${site.web}/estimate.html`)
  await page.getByText(customer.name).first().click()
  await page.getByRole('button', { name: /Зал/ }).first().click()
  await page.getByRole('button', { name: 'Нарисовать' }).click()
  const phone = await context.newCDPSession(page)
  await phone.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return { page, phone }
}

/** How long each answer to an event takes, from its arrival until the frame is painted. */
async function clock(page: Page, kind: string) {
  const times = await page.evaluateHandle((kind) => {
    const times: number[] = []
    let isWaiting = false
    const begin = () => {
      if (isWaiting) return
      isWaiting = true
      const start = performance.now()
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => {
          isWaiting = false
          times.push(performance.now() - start)
        }
        port2.postMessage('painted')
      })
    }
    addEventListener(kind, begin, true)
    return times
  }, kind)
  return async () => {
    const sorted = (await times.evaluate((times) => times.splice(0))).sort((a, b) => a - b)
    console.log(sorted.length, sorted.at(0), sorted[sorted.length >> 1], sorted.at(-1))
    return sorted[sorted.length >> 1] ?? Number.POSITIVE_INFINITY
  }
}

type Place = [x: number, y: number]

async function slide(phone: CDPSession, fingers: Place[], step: (moved: number) => Place[]) {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', places: Place[]) =>
    phone.send('Input.dispatchTouchEvent', { type, touchPoints: places.map(([x, y], id) => ({ x, y, id })) })
  fingers.forEach(async (_, index) => touch('touchStart', fingers.slice(0, index + 1)))
  for (let moved = 1; moved <= 60; moved++) await touch('touchMove', step(moved))
  await touch('touchEnd', [])
}

test('60 corners under a finger', async () => {
  const { page, phone } = await openEditor({ corners: 60, isSquare: false })
  const read = await clock(page, 'pointermove')
  for (const mode of ['Редактировать', 'Размеры']) {
  await page.getByRole('button', { name: mode, exact: true }).tap()
  await page.waitForTimeout(1000)
  if (mode === 'Редактировать') {
  const corner = await page.locator('.contour-editor-svg circle').nth(20).boundingBox()
  const [x, y] = [(corner?.x ?? 0) + 8, (corner?.y ?? 0) + 8]
  await slide(phone, [[x, y]], (moved) => [[x + moved, y + moved]])
  console.log('drag', await read()) }
  await slide(phone, [[8, 200]], (moved) => [[8 + moved, 200 + moved]])
  console.log('pan', await read())
  await slide(phone, [[150, 200], [200, 250]], (moved) => [[150 - moved, 200], [200 + moved, 250]])
  console.log('zoom', await read())
  }
})
