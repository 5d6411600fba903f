import { readFileSync } from 'node:fs'
import { chromium } from '/work/main/node_modules/playwright-core/index.mjs'
export const launch = () => chromium.launch({
  executablePath: '/usr/bin/chromium-headless-shell',
  args: ['--use-gl=angle','--use-angle=gl-egl','--ignore-gpu-blocklist','--disable-gpu-compositing','--disable-gpu-rasterization','--enable-features=PartitionAllocLargeEmptySlotSpanRing'],
  env: { ...process.env, EGL_PLATFORM: 'surfaceless', LIBGL_ALWAYS_SOFTWARE: '1' },
})
export const info = (name) => JSON.parse(readFileSync(`/tmp/turning/out-${name}/info.json`, 'utf8'))
export function watch() {
  Object.defineProperty(window, 'KORVANT_DEBUG_UI', { get: () => true, set() {} })
  const made = { pictures: [], mirrors: 0, kept: [] }
  window.made = made
  window.__THREE_DEVTOOLS__ = new EventTarget()
  window.__THREE_DEVTOOLS__.addEventListener('observe', ({ detail }) => {
    if (detail.isScene) { made.scene ??= detail; return }
    if (made.renderer) return
    made.renderer = detail
    const { render } = detail
    let begun = 0, mirrors = 0
    detail.render = (scene, camera) => {
      const isScreen = scene === made.scene && !detail.getRenderTarget()
      const t = performance.now()
      if (!begun) begun = t
      render.call(detail, scene, camera)
      if (scene !== made.scene) { begun = 0; return }
      if (!isScreen) { made.mirrors += 1; mirrors += 1; return }
      made.camera = camera
      if (made.finish) { const gl = detail.getContext(); gl.readPixels(0,0,1,1,gl.RGBA,gl.UNSIGNED_BYTE,new Uint8Array(4)) }
      const end = performance.now()
      if (made.keep) made.kept.push(detail.domElement.toDataURL())
      made.pictures.push({ at: t, ms: end - begun, mirrors, w: detail.domElement.width })
      begun = 0; mirrors = 0
    }
  })
}
export const median = (a) => a.length ? [...a].sort((x, y) => x - y)[a.length >> 1] : NaN
export async function open(browser, site, { width = 412, height = 800, dsf = 2, release, query = '', touch = true } = {}) {
  const context = await browser.newContext({ viewport: { width, height }, deviceScaleFactor: dsf, hasTouch: touch, isMobile: touch, locale: 'ru-RU', serviceWorkers: 'block' })
  context.setDefaultTimeout(120000)
  const page = await context.newPage()
  page.on('pageerror', (e) => console.log('PAGEERROR', e.message))
  page.on('console', (m) => { if (['error','warning'].includes(m.type()) && !/GPU stall|WebGL-0x|does not belong/.test(m.text())) console.log('CONSOLE', m.text()) })
  await page.addInitScript(watch)
  if (release) await page.route('**/api/three-d-releases/*', (r) => r.fulfill({ json: { release } }))
  await page.goto(`${site.web}/viewer.html?release=${site.releases[0].publicToken}${query}`)
  await page.locator('#perf', { hasText: 'Комната открылась' }).waitFor({ state: 'attached' })
  await still(page)
  return page
}
export async function still(page) {
  let last = -1
  for (;;) {
    const n = await page.evaluate(() => window.made.pictures.length + window.made.mirrors)
    if (n === last) return n
    last = n
    await page.waitForTimeout(500)
  }
}
export const reset = (page, finish = true) => page.evaluate((f) => { window.made.pictures = []; window.made.mirrors = 0; window.made.finish = f }, finish)
export const seen = (page) => page.evaluate(() => ({ pictures: window.made.pictures, mirrors: window.made.mirrors }))
