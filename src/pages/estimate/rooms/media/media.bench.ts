/*
 * Measures two waits in a real browser page: the longest task on the page's own thread while
 * photos go out, and the time that one more point takes on a marked photo. Both tests start from a
 * new room on a slowed processor and put photos in through the hidden file input. The first types
 * into the room's notes during a trace and reads the tasks from it; the second times its pointer
 * events inside the page. Each hands its times to the same report, which prints the middle one
 * beside its aim.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { drawRoom } from '../../../../../platform/service/demo/pictures.ts'
import { openEstimates, useSite } from '../../../../../tests/browser/site.ts'

const RUNS = 5
const KEY_AIM_MS = 50
const POINT_AIM_MS = 4

const site = useSite()

async function openNewRoom() {
  const { page, context } = await openEstimates(site, 'anna')
  await page.getByRole('button', { name: '+ Новый замер' }).click()
  await page.getByLabel('Название объекта / клиент').fill('Большие фото')
  await page.getByRole('button', { name: '+ Добавить помещение' }).last().click()
  await page.getByRole('tab', { name: 'Фото' }).click()
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return page
}

/** Picks pictures as large as a phone's photos: the missing bytes follow behind their end. */
async function pickPhotos(page: Page, count: number, megabytes: number) {
  const picture = [...(await drawRoom('#c9d8e6'))]
  // The callback runs inside the page and sees nothing of this module, so the picture and both
  // numbers go along as an argument.
  await page.locator('.estimate-photo-input').evaluate(
    (input, { picture, count, megabytes }) => {
      const parts = [new Uint8Array(picture), new Uint8Array(megabytes * 1e6)]
      const files = new DataTransfer()
      for (let index = 0; index < count; index += 1)
        files.items.add(new File(parts, `photo-${index}.jpg`, { type: 'image/jpeg' }))
      ;(input as HTMLInputElement).files = files.files
      // Setting an input's files from a script fires no event, so the change that the page listens
      // for is sent by hand.
      input.dispatchEvent(new Event('change', { bubbles: true }))
    },
    { picture, count, megabytes },
  )
}

function report(what: string, times: number[], aimMs: number) {
  // Sorts the caller's array in place. Of five times, 5 >> 1 is index 2, the third, so one or two
  // odd runs don't move the figure.
  const ms = times.sort((a, b) => a - b)[times.length >> 1] as number
  const figure = `${ms.toFixed(1)} ms (aim: ${aimMs} ms)`
  console.log(`bench: ${what}, processor slowed 4 times, middle of ${RUNS} runs: ${figure}`)
  // The aim is only printed; the test fails at ten times it, so at 500 ms for a key and 40 ms for
  // a point.
  expect(ms).toBeLessThan(10 * aimMs)
}

/** Types until all photos have arrived. */
const typeOn = (notes: HTMLElement, photos: number) =>
  new Promise<void>((resolve) => {
    const timer = setInterval(() => {
      ;(notes as HTMLTextAreaElement).value += 'а'
      notes.dispatchEvent(new Event('input', { bubbles: true }))
      if (document.querySelectorAll('.estimate-photo-cell').length < photos) return
      clearInterval(timer)
      resolve()
    }, 100)
  })

/**
 * The longest task of the page's own thread: so long a key may have to wait. What else runs on this machine does not
 * count.
 */
function longestTaskMs(trace: Buffer): number {
  const events: { name: string; pid: number; tid: number; tdur?: number }[] = JSON.parse(
    trace.toString(),
  ).traceEvents
  const own = events.find(({ name }) => name === 'EventDispatch')
  const tasks = events.filter(
    ({ name, pid, tid }) => name.endsWith('RunTask') && pid === own?.pid && tid === own.tid,
  )
  // The trace gives tdur in microseconds of processor time, so 52,000 becomes 52 ms, and time
  // spent waiting for the processor is left out.
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur / 1000))
}

test('typing while eight large photos go out', async () => {
  const longest: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const page = await openNewRoom()
    await pickPhotos(page, 8, 8)
    // Not awaited yet: the typing has to go on while the trace starts, and its end then tells when
    // to stop the trace.
    const typing = page.getByLabel('Заметки о помещении').evaluate(typeOn, 8)
    await page.waitForTimeout(500)
    await site.browser.startTracing(page, { categories: ['toplevel', 'devtools.timeline'] })
    await typing
    longest.push(longestTaskMs(await site.browser.stopTracing()))
    await page.context().close()
  }
  report('the longest wait of a key while 8 photos of 8 MB go out', longest, KEY_AIM_MS)
})

test('one more point of a long line on a photo', async () => {
  const page = await openNewRoom()
  await pickPhotos(page, 1, 1)
  await page.locator('.estimate-photo-cell').waitFor()
  await page.getByRole('tab', { name: '3D' }).click()
  await page.getByRole('button', { name: 'Показать на фото' }).click()
  const canvas = page.locator('.visualization-markup canvas')
  await page.waitForTimeout(1000)
  await canvas.hover()
  await page.mouse.down()
  const times = await canvas.evaluate((element, runs) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    const draw = (index: number) => {
      const [clientX, clientY] = [left + ((index * 7) % width), top + ((index * 3) % height)]
      element.dispatchEvent(new PointerEvent('pointermove', { pointerId: 1, clientX, clientY }))
    }
    // These points make the line long first, so that the timed ones are added to 2,000 others.
    for (let index = 0; index < 2000; index += 1) draw(index)
    return Array.from({ length: runs }, (_, index) => {
      const start = performance.now()
      draw(index)
      return performance.now() - start
    })
  }, RUNS)
  await page.mouse.up()
  // An untouched canvas holds only zeros, so one value above zero proves that the moves drew
  // something and the times count.
  const isDrawn = (element: HTMLElement) => {
    const { width, height } = element as HTMLCanvasElement
    const context = (element as HTMLCanvasElement).getContext('2d')
    return context?.getImageData(0, 0, width, height).data.some((value) => value > 0)
  }
  expect(await canvas.evaluate(isDrawn)).toBe(true)
  report('one more point of a line of 2,000', times, POINT_AIM_MS)
})
