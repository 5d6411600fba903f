/*
 * Measures in a browser how long the page is at work while the contour editor follows touches and
 * typed lengths. Each test has openEditor save a generated room and open it, then collects one
 * busyMs reading per finger move or typed digit. The readings go to report, which prints their
 * median and fails at ten times the aim. The readings rely on the session that openEditor
 * prepares, so nothing can be timed before it returns.
 */
import type { CDPSession } from 'playwright-core'
import { expect, test } from 'vitest'
import { openPage, PHONE, signIn, useSite } from '../../../tests/browser/site.ts'
import { type RoomWishes, randomRoom } from '../../core/contour-measurement/sample-rooms.ts'
import { buildRectangle } from '../../core/measurement-plan/index.ts'

const site = useSite()

/** Opens the editor on a drawn and measured room, with the processor slowed four times. */
async function openEditor(wishes: RoomWishes) {
  const { page, context } = await openPage(site, `${site.web}/index.html`, PHONE)
  await signIn(site, context, 'anna')
  const { points, record } = randomRoom(1, wishes)
  const room = {
    id: 'room',
    name: 'Зал',
    items: [],
    measurement: { mode: 'contour', vertices: buildRectangle({ lengthMm: 5000, widthMm: 4000 }) },
    contourSketch: { points, closed: true, nextSeq: points.length + 1 },
    contourMeasurement: record,
  }
  // The name is what the saved order is found by on the page further down.
  const customer = { name: `Дом на ${points.length} углов` }
  const data = { moduleKey: 'demo-taliven-nord', estimate: { customer, rooms: [room] } }
  await context.request.post(`${site.web}/api/admin/estimates`, { data })
  await page.goto(`${site.web}/estimate.html`)
  await page.getByText(customer.name).first().click()
  await page.getByRole('button', { name: /Зал/ }).first().click()
  await page.getByRole('button', { name: 'Нарисовать' }).click()
  const phone = await context.newCDPSession(page)
  // Slowing starts after the editor is open, so the preparation runs at full speed. The counters
  // must be enabled before busyMs reads them.
  await phone.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await phone.send('Performance.enable')
  const enterMode = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  return { page, phone, record, enterMode }
}

/** For how long the page was at work on an action, up to the painting. */
async function busyMs(phone: CDPSession, action: () => Promise<unknown>): Promise<number> {
  const read = async () => {
    const { metrics } = await phone.send('Performance.getMetrics')
    // TaskDuration is a running total in seconds, hence the factor and the difference of two
    // readings. If it is missing the result is NaN, which fails the comparison in report, where 0
    // would pass.
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }
  const before = await read()
  await action()
  return (await read()) - before
}

function report(name: string, times: number[], aimMs: number) {
  // The median keeps a single slow frame from deciding: index 30 of 60 sorted times, index 4 of 9.
  // Sorting changes the caller's array.
  const ms = times.sort((a, b) => a - b)[times.length >> 1] as number
  console.log(`bench: ${name}, processor slowed 4 times: ${ms.toFixed(0)} ms (aim: ${aimMs} ms)`)
  expect(ms).toBeLessThan(10 * aimMs)
}

type Place = [x: number, y: number]

test('60 corners follow the fingers', async () => {
  const { page, phone, enterMode } = await openEditor({ corners: 60, isSquare: false })
  // The index serves as the finger's id, so both fingers of a zoom keep their identity from move
  // to move.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', fingers: Place[]) =>
    phone.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: fingers.map(([x, y], id) => ({ x, y, id })),
    })
  async function time(gesture: string, fingersAt: (moved: number) => Place[]) {
    const times: number[] = []
    await touch('touchStart', fingersAt(0))
    for (let moved = 1; moved <= 60; moved++)
      times.push(await busyMs(phone, () => touch('touchMove', fingersAt(moved))))
    // The end of a touch is sent with an empty list, as all fingers are lifted.
    await touch('touchEnd', [])
    report(`a frame of ${gesture} with 60 corners`, times, 16)
  }
  const pan = (moved: number): Place[] => [[8 + moved, 200 + moved]]
  const zoom = (moved: number): Place[] => [
    [150 - moved, 200],
    [200 + moved, 250],
  ]

  await enterMode('Редактировать')
  // The corner is located and dragged before panning and zooming shift the drawing under these
  // coordinates.
  const corner = await page.locator('.contour-editor-svg circle').nth(20).boundingBox()
  const [x, y] = [(corner?.x ?? 0) + 8, (corner?.y ?? 0) + 8]
  await time('moving a corner', (moved) => [[x + moved, y + moved]])
  await time('panning', pan)
  await time('zooming', zoom)
  await enterMode('Размеры')
  await time('panning among the lengths', pan)
  await time('zooming among the lengths', zoom)
})

const lengths: [name: string, wrongMm: number, aimMs: number][] = [
  ['a typed length that fits', 0, 50],
  ['a typed length that contradicts the others', 500, 200],
]
for (const [name, wrongMm, aimMs] of lengths)
  test(`${name} in a room of 24 corners`, async () => {
    const wishes = { corners: 24, isSquare: true, spareDiagonals: 6 }
    const { page, phone, record, enterMode } = await openEditor(wishes)
    await enterMode('Размеры')
    // Whole centimetres, to which each round adds one digit after the comma: a side of 4237 mm
    // gives 423, then 423,1 to 423,9. The typed value thus changes every time, yet stays within a
    // centimetre of the intended one.
    const sideCm = Math.floor(((record.edges['p1|p2']?.lengthMm ?? 0) + wrongMm) / 10)
    const times: number[] = []
    for (let digit = 1; digit <= 9; digit++) {
      await page.getByLabel('Длина стороны').fill(`${sideCm},`)
      // Lets the work caused by filling the field end before the clock starts.
      await page.waitForTimeout(200)
      const typeDigit = async () => {
        await page.keyboard.press(String(digit))
        // This wait lies inside the measured action so that work put off after the key press is
        // counted; idle time adds nothing to TaskDuration.
        await page.waitForTimeout(200)
      }
      times.push(await busyMs(phone, typeDigit))
    }
    report(`${name}, 24 corners`, times, aimMs)
  })
