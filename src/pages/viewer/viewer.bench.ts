// Without a graphics card a frame takes seconds: only the comparison with a bare scene of the 3D library in the
// same run says anything about a phone.

import type { Page } from 'playwright-core'
import type { Camera, Scene, WebGLRenderer } from 'three'
import { expect, test } from 'vitest'
import { threeDCatalog } from '../../../platform/service/demo/catalog.ts'
import { countFrames, stillness } from '../../../tests/browser/drawn-room.ts'
import { openPage, useSite } from '../../../tests/browser/site.ts'
import { sampleRelease } from './sample-release.ts'

/**
 * The page and the test share one record, `window.made`. `watchLibrary` puts it there before the
 * page's own scripts run and fills it while the room is built and drawn. The functions handed to
 * `page.evaluate` read it afterwards, so they work only once `openRoom` has seen a first picture.
 */
declare global {
  interface Window {
    /** The 3D library announces every scene and renderer here, for its browser tools. */
    __THREE_DEVTOOLS__: EventTarget
    made: {
      scene: Scene
      renderer: WebGLRenderer
      camera: Camera
      startedAt: number
      /** When each picture stood on the screen. */
      frames: number[]
      finish(renderer: WebGLRenderer): number
    }
  }
}

const site = useSite()
const PHONE = { viewport: { width: 412, height: 800 } }
const SMALL = { viewport: { width: 320, height: 520 } }
/**
 * An odd number, so that `middle` picks a true median: the third of five.
 */
const ROUNDS = 5
const TURNS = 20

async function openRoom(page: Page, token: unknown) {
  // Must come before `goto`, since an init script runs only in documents opened after it.
  await page.addInitScript(watchLibrary)
  await page.goto(`${site.web}/viewer.html?release=${token}`)
  await page.waitForFunction(() => window.made.frames.length > 0)
}

/** Opens the link as a client does: nothing is in the browser's memory. */
async function openPublished() {
  const { page } = await openPage(site, site.blank, PHONE)
  await countFrames(page)
  await openRoom(page, site.service.records.list('three-d-releases')[0]?.publicToken)
  return page
}

async function openSample() {
  const { page, context } = await openPage(site, site.blank, SMALL)
  // Set before the room is opened, so that the page's request already gets the sample. The pattern
  // takes whatever token stands in the link.
  await context.route('**/api/three-d-releases/*', (route) =>
    route.fulfill({ json: { release: sampleRelease(threeDCatalog()) } }),
  )
  await openRoom(page, 'a-room-for-the-bench')
  return page
}

/**
 * Runs inside the page, where it arrives as source text: it can use nothing from this module but
 * types.
 */
function watchLibrary() {
  const made = { startedAt: 0, frames: [] as number[] } as unknown as Window['made']
  made.finish = (renderer) => {
    const gl = renderer.getContext()
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4)) // Waits for the graphics card.
    return performance.now()
  }
  window.made = made
  window.__THREE_DEVTOOLS__ = new EventTarget()
  window.__THREE_DEVTOOLS__.addEventListener('observe', (event) => {
    const { detail } = event as CustomEvent
    // Zero counts as not yet set, so the first scene or renderer announced starts the clock and
    // later ones leave it alone.
    made.startedAt ||= performance.now()
    // The first scene and the first renderer are kept. The second renderer that `drawBare` makes
    // is announced too, but stays unwrapped and adds no frames.
    if (detail.isScene) made.scene ??= detail
    else if (!made.renderer) {
      // Taken before it is replaced: the new `render` would otherwise call itself.
      const { render } = detail as WebGLRenderer
      made.renderer = detail
      made.renderer.render = (scene, camera) => {
        render.call(detail, scene, camera)
        // Other scenes and pictures drawn into a render target never reach the screen as the room,
        // so they don't count as frames.
        if (scene !== made.scene || made.renderer.getRenderTarget()) return
        made.camera = camera
        made.frames.push(made.finish(made.renderer))
      }
    }
  })
}

/** Draws the same scene with the bare 3D library, for comparison. */
function drawBare(): number {
  const { scene, camera, renderer, finish } = window.made
  // The page's own copy of the library is reached through the renderer, as this function also runs
  // in the page and can't import anything.
  const Renderer = renderer.constructor as new (options: object) => WebGLRenderer
  // The clock starts before the renderer exists, so its setup and the shaders count, while
  // building the scene does not.
  const start = performance.now()
  const bare = new Renderer({ antialias: true })
  bare.setSize(renderer.domElement.width, renderer.domElement.height, false)
  bare.shadowMap.enabled = true
  bare.toneMapping = renderer.toneMapping
  bare.render(scene, camera)
  return finish(bare) - start
}

/**
 * Sorts the given list in place and needs at least one entry. Of an even number it takes the upper
 * middle: of 16 times, the ninth.
 */
const middle = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1] as number

/** The time from opening the link to the first picture, and the size of all that was loaded for it. */
function firstPicture(): { ms: number; kb: number } {
  // Counted from the start of the navigation, the same zero that `responseEnd` uses below, so the
  // two can be compared.
  const ms = window.made.frames[0] ?? 0
  const received = ['navigation', 'resource'].flatMap((kind) => performance.getEntriesByType(kind))
  // Bodies as they were sent, still compressed and without headers, in units of 1000 bytes. A
  // response that ends after the picture is left out.
  const kb = (received as PerformanceResourceTiming[])
    .filter(({ responseEnd }) => responseEnd <= ms)
    .reduce((sum, { encodedBodySize }) => sum + encodedBodySize / 1000, 0)
  return { ms, kb }
}

/** A finger turns the room: the mean time from one movement to the picture that shows it. */
async function turn(page: Page): Promise<number> {
  const nextFrame = () =>
    page.evaluate(() => new Promise<number>((resolve) => requestAnimationFrame(resolve)))
  const y = PHONE.viewport.height / 4
  await page.mouse.move(50, y)
  await page.mouse.down()
  const start = await nextFrame()
  for (let step = 1; step <= TURNS; step += 1) {
    // Goes from x = 50 to 250 in 20 steps, which stays within the phone's width of 412.
    await page.mouse.move(50 + 10 * step, y)
    await nextFrame()
  }
  // One more frame, so that the drawing after the last movement falls within the measured time.
  const end = await nextFrame()
  await page.mouse.up()
  return (end - start) / TURNS
}

test('what the client waits for', async () => {
  const first: ReturnType<typeof firstPicture>[] = []
  const turns: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const page = await openPublished()
    first.push(await page.evaluate(firstPicture))
    await stillness(page)
    turns.push(await turn(page))
    await page.close()
  }
  const kb = middle(first.map((one) => one.kb))
  console.log(`bench: first picture ${middle(first.map(({ ms }) => ms)).toFixed(0)} ms`)
  console.log(`bench: received until then ${kb.toFixed(0)} KB (aim: 380 KB)`)
  console.log(`bench: one frame of turning ${middle(turns).toFixed(0)} ms`)
  // Only the size can fail this test, 40 KB above the aim; the times are just printed.
  expect(kb).toBeLessThan(420)
})

test('the first frame, against a bare scene with the same content', async () => {
  const ours: number[] = []
  const bare: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const page = await openSample()
    // Leaves out the loading before the library's first object, which the bare scene doesn't have
    // either.
    ours.push(await page.evaluate(() => (window.made.frames[0] ?? 0) - window.made.startedAt))
    bare.push(await page.evaluate(drawBare))
    await page.close()
  }
  const ratio = middle(ours) / middle(bare)
  console.log(
    `bench: first frame ${middle(ours).toFixed(0)} ms, bare scene ${middle(bare).toFixed(0)} ms: ${ratio.toFixed(2)} times (aim: 1.5)`,
  )
  // Both times come from the same page in each round, so a slow machine stretches both: 900 ms
  // against 600 ms gives 1.5.
  expect(ratio).toBeLessThan(3)
})

test('a step of the height slider, without the drawing', async () => {
  const page = await openSample()
  const steps = await page.evaluate(async () => {
    const slider = document.querySelector<HTMLInputElement>('#drop')
    if (!slider) return []
    const times: number[] = []
    for (let drop = 9; drop < 25; drop += 1) {
      slider.value = String(drop)
      const start = performance.now()
      // Setting `value` from a script fires no event. Listeners run before `dispatchEvent`
      // returns, so the time covers their work but not what they put off to a later frame.
      slider.dispatchEvent(new Event('input', { bubbles: true }))
      times.push(performance.now() - start)
      // Gives the page time for such postponed work between two steps, outside the measurement.
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    return times
  })
  console.log(`bench: a step of the height slider ${middle(steps).toFixed(0)} ms (aim: 50 ms)`)
  expect(middle(steps)).toBeLessThan(500)
})
