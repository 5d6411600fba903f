// The view that every 3D page draws with, on one furnished room: frames only when asked for, nothing left behind by
// rebuilding, and a room that comes back after the phone took its graphics memory.

import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { showRoom } from '../../src/pages/room-sheet/scene/index.ts'
import { stillness } from './drawn-room.ts'
import { openPage, useSite } from './site.ts'

declare global {
  interface Window {
    view: ReturnType<typeof showRoom>
  }
}

const site = useSite()
/**
 * The tests share this page and whatever they do to it, so each must leave the view usable for the
 * next; the one that disposes of the view has to stay last.
 */
let page: Page
let errors: string[]

// A first frame costs seconds without a graphics card: one page serves the whole file.
beforeAll(async () => {
  const options = { viewport: { width: 320, height: 240 } }
  ;({ page, errors } = await openPage(site, `${site.web}/room-sheet.html`, options))
  await page.evaluate(async () => {
    window.KORVANT_DEBUG_UI = true // The canvas then counts its frames.
    window.view = await window.openRoom('living')
  })
  // The tests compare against a room that has been drawn at least once.
  await page.waitForFunction(() => window.view.figures.frames > 0)
})

const PICTURE = { width: 160, height: 120 }

/** The mean colour of a small picture, read in the turn in which it is drawn. */
const meanColor = () =>
  page.evaluate(
    ({ width, height }) =>
      window.view.still(width, height, (canvas) => {
        const copy = new OffscreenCanvas(width, height).getContext('2d')
        copy?.drawImage(canvas, 0, 0)
        const data = copy?.getImageData(0, 0, width, height).data ?? []
        return [0, 1, 2].map((channel) => {
          let sum = 0
          // Pixels lie as red, green, blue and alpha bytes, so steps of four stay within one
          // channel; alpha is left out.
          for (let at = channel; at < data.length; at += 4) sum += data[at] ?? 0
          return sum / (width * height)
        })
      }),
    PICTURE,
  )

test('a still room draws nothing, many changes draw one frame', async () => {
  const before = await stillness(page)
  await page.evaluate(() => {
    // Five requests within one turn of the page's script must merge: a count of 12 becomes 13, not
    // 17.
    for (let time = 0; time < 5; time += 1) window.view.invalidate()
  })
  expect(await stillness(page)).toBe(before + 1)
})

test('fifty rebuilds leave no geometry, picture or shader behind', async () => {
  // The shaders are compared themselves, not only their number: compiling one costs as much as many frames.
  const held = () =>
    page.evaluate(() => {
      const { memory, programs } = window.view.renderer.info
      // Three.js gives each compiled program a new id, so one thrown away and compiled again shows
      // here even when the number of programs is the same.
      return { ...memory, shaders: programs?.map((program) => program.id) }
    })
  const before = await held()
  await page.evaluate(async () => {
    for (let time = 0; time < 50; time += 1) {
      window.view.build()
      // Lets a frame pass after rebuilds 0, 10, 20, 30 and 40, so that some rooms can be drawn
      // while the others are replaced before any frame shows them.
      if (time % 10 === 0) await new Promise(requestAnimationFrame)
    }
  })
  await stillness(page)
  expect(await held()).toEqual(before)
  const { shown, calls } = await page.evaluate(() => {
    const { renderer, figures } = window.view
    return { shown: Number(renderer.domElement.dataset.geometries), calls: figures.calls }
  })
  expect(shown).toBe(before.geometries)
  expect(calls).toBeLessThan(100)
})

test('what is taken away while nothing is drawn is freed at once', async () => {
  const geometries = () => page.evaluate(() => window.view.renderer.info.memory.geometries)
  const before = await geometries()
  await page.evaluate(() => {
    window.view.setActive(false)
    window.view.build()
  })
  // Three.js counts a geometry once it is drawn: the old ones are freed and the new ones not yet
  // drawn, which leaves 0.
  expect(await geometries()).toBe(0)
  await page.evaluate(() => window.view.setActive(true))
  await stillness(page)
  expect(await geometries()).toBe(before)
})

test('a picture of any size leaves the view as it was', async () => {
  const sizes = await page.evaluate(async () => {
    const { renderer, still, camera } = window.view
    const now = () => [renderer.domElement.width, renderer.domElement.height, camera.aspect]
    const before = now()
    // `now` runs while the picture is taken and sees its size, 500 by 250 with an aspect of 2. The
    // second call throws, to show that the view's own size comes back then too.
    const picture = still(500, 250, now)
    let failure: unknown
    try {
      still(500, 250, () => {
        throw new Error('no memory')
      })
    } catch (error) {
      failure = error
    }
    return { before, picture, after: now(), failure: String(failure) }
  })
  expect(sizes.picture).toEqual([500, 250, 2])
  expect(sizes.failure).toContain('no memory')
  expect(sizes.after).toEqual(sizes.before)
})

test('after a lost graphics context the room looks as before', async () => {
  const before = await meanColor()
  await page.evaluate(async () => {
    const { renderer } = window.view
    const context = renderer.getContext().getExtension('WEBGL_lose_context')
    const heard = (event: string) =>
      new Promise((resolve) => renderer.domElement.addEventListener(event, resolve, { once: true }))
    const lost = heard('webglcontextlost')
    context?.loseContext()
    await lost
    const restored = heard('webglcontextrestored')
    // A context can be restored only after its lost event has been fully dispatched with the
    // default prevented, so the restore waits for a later task.
    setTimeout(() => context?.restoreContext())
    await restored
  })
  const after = await meanColor()
  // Two black pictures would match as well, so the first must be seen to show something.
  expect(Math.max(...before)).toBeGreaterThan(50)
  after.forEach((value, channel) => {
    // With 0 digits the means may differ by less than 0.5 on the scale of 0 to 255.
    expect(value).toBeCloseTo(before[channel] ?? 0, 0)
  })
})

test('the page reports no error, and gives its canvas back', async () => {
  const canvases = await page.evaluate(() => {
    window.view.dispose()
    return document.querySelectorAll('canvas').length
  })
  expect(canvases).toBe(0)
  expect(errors).toEqual([])
})
