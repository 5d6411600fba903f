// A room that is drawn, in the editor or on the client's page: when it stands still, and two quick taps on it.

import type { CDPSession, Frame, Page } from 'playwright-core'
import type { Camera, Scene, WebGLRenderer } from 'three'
import { vi } from 'vitest'
import { HANGING_MS } from './site.ts'

declare global {
  interface Window {
    /** The camera of the last picture on the screen: `watchCamera` keeps it here. */
    eyes?: Camera
  }
}

/** Call it before the page is opened: its canvas then counts its frames, whatever the page's settings say. */
export const countFrames = (page: Page) =>
  page.addInitScript(() => {
    Object.defineProperty(window, 'KORVANT_DEBUG_UI', { get: () => true, set() {} })
  })

/** So long after its last frame, a view at rest decides whether to draw that one again, finer. */
const LOOKS_ONCE_MORE_MS = 200

/** Waits until nothing is drawn any more, and answers how many frames there were. */
export async function stillness(view: Page | Frame): Promise<number> {
  let frames = 0
  const isStill = async () => {
    const [before, after] = await view.evaluate(watchFrames, LOOKS_ONCE_MORE_MS)
    frames = after
    return before === after
  }
  await vi.waitUntil(isStill, { timeout: HANGING_MS })
  return frames
}

/** Runs within the page. */
async function watchFrames(ms: number): Promise<[before: number, after: number]> {
  const frames = () => Number(document.querySelector('canvas')?.dataset.frames)
  const before = frames()
  // The view has asked for its own look earlier, so that comes before this one, however slow the machine is.
  await new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve), ms))
  return [before, frames()]
}

/** Runs within the page, before its own scripts. */
export function watchCamera() {
  window.__THREE_DEVTOOLS__ = new EventTarget()
  window.__THREE_DEVTOOLS__.addEventListener('observe', (event) => {
    const { detail } = event as CustomEvent
    if (detail.isScene) return
    const { render } = detail as WebGLRenderer
    detail.render = (scene: Scene, camera: Camera) => {
      render.call(detail, scene, camera)
      if (!detail.getRenderTarget()) window.eyes = camera
    }
  })
}

type Place = { x: number; y: number }

/** Enlarges the page, and waits until two fingers on both sides of this place of the screen have made it small. */
export async function makeSmallAgain(page: Page, { x, y }: Place) {
  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...heights: number[]) => {
    const touchPoints = heights.map((height, id) => ({ x, y: height, id }))
    return browser.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  const isSmall = async () => {
    await touch('touchStart', y - 100, y + 100)
    for (const apart of [80, 60, 40, 20]) await touch('touchMove', y - apart, y + apart)
    await touch('touchEnd')
    return page.evaluate(() => Number(visualViewport?.scale) <= 1)
  }
  await browser.send('Emulation.setPageScaleFactor', { pageScaleFactor: 3 })
  await vi.waitUntil(isSmall, { timeout: HANGING_MS })
}

/** Sends both taps at once, since the room judges by the time that lies between them. */
export async function tapTwice(fingers: CDPSession, place: Place) {
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: Place[] = []) =>
    fingers.send('Input.dispatchTouchEvent', { type, touchPoints })
  const tap = () => [touch('touchStart', [place]), touch('touchEnd')]
  await Promise.all([...tap(), ...tap()])
}
