import { readFileSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from '/work/main/node_modules/playwright-core/index.mjs'

export const SCREENS = { phone: { width: 412, height: 800 }, laptop: { width: 1280, height: 800 } }
export const launch = () => chromium.launch({
  executablePath: '/usr/bin/chromium-headless-shell',
  args: ['--use-gl=angle', '--use-angle=gl-egl', '--ignore-gpu-blocklist', '--disable-gpu-compositing', '--disable-gpu-rasterization'],
  env: { ...process.env, EGL_PLATFORM: 'surfaceless', LIBGL_ALWAYS_SOFTWARE: '1' },
})

function watch() {
  const made = {}
  window.made = made
  window.__THREE_DEVTOOLS__ = new EventTarget()
  window.__THREE_DEVTOOLS__.addEventListener('observe', ({ detail }) => {
    if (detail.isScene) return void (made.scene ??= detail)
    if (made.renderer) return
    made.renderer = detail
    const { render } = detail
    detail.render = (scene, camera) => {
      if (scene === made.scene && !detail.getRenderTarget()) { made.camera = camera; made.frames = (made.frames ?? 0) + 1 }
      render.call(detail, scene, camera)
    }
  })
  // Canvases of the ceiling: what is new or light on them.
  made.canvases = () => {
    const found = []
    made.scene.traverse((n) => { if (n.userData.reflect !== undefined) found.push(n) })
    return found
  }
  made.shoot = (withMask) => {
    const { renderer, scene, camera } = made
    const draw = () => { renderer.render(scene, camera); return renderer.domElement.toDataURL('image/png') }
    const answer = { picture: draw() }
    if (withMask) {
      const all = made.canvases()
      const kept = all.map(({ material: m }) => [m.emissive.clone(), m.emissiveIntensity, m.color.clone()])
      const flat = (r, g, b) => { for (const { material: m } of all) { m.color.setRGB(0, 0, 0); m.emissive.setRGB(r, g, b); m.emissiveIntensity = 1 } }
      flat(0.6, 0, 0); answer.one = draw()
      flat(0, 0, 0.6); answer.other = draw()
      all.forEach(({ material: m }, i) => { m.emissive.copy(kept[i][0]); m.emissiveIntensity = kept[i][1]; m.color.copy(kept[i][2]) })
      camera.updateMatrixWorld()
      answer.world = camera.matrixWorld.elements
      answer.unproject = camera.projectionMatrixInverse.elements
      answer.heights = [...new Set(all.map((c) => { c.geometry.computeBoundingBox(); c.updateWorldMatrix(true, false); return Math.round((c.geometry.boundingBox.min.clone().applyMatrix4(c.matrixWorld)).y * 1000) / 1000 }))]
    }
    return answer
  }
}

const TYPES = { html: 'text/html', js: 'text/javascript', css: 'text/css', jpg: 'image/jpeg', woff2: 'font/woff2' }
export async function open(browser, pages, release, screen, { url = '' } = {}) {
  const context = await browser.newContext({ viewport: screen, locale: 'ru-RU', serviceWorkers: 'block' })
  context.setDefaultTimeout(180000)
  const page = await context.newPage()
  page.on('pageerror', (e) => console.log('PAGEERROR', e.message))
  await page.addInitScript(watch)
  await page.route('http://rooms.test/**', (route) => {
    const { pathname } = new URL(route.request().url())
    if (pathname.startsWith('/api/')) return route.fulfill({ json: { release } })
    const path = join(pages, pathname)
    return existsSync(path) ? route.fulfill({ body: readFileSync(path), contentType: TYPES[path.split('.').at(-1)] }) : route.fulfill({ status: 404 })
  })
  await page.goto(`http://rooms.test/viewer.html?release=x${url}`)
  await page.waitForFunction(() => window.made.frames > 0)
  return page
}
export const roomOf = (id) => JSON.parse(readFileSync(`/tmp/white/rooms/${id}.json`, 'utf8'))
export const bytes = (url) => Buffer.from(url.split(',')[1], 'base64')
