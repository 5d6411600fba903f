// node rig.mjs N name=folder ... : alternating first pictures
import { runnerImport } from '/work/main/node_modules/vite/dist/node/index.js'
import { chromium } from '/work/main/node_modules/playwright-core/index.mjs'
/**
 * Shared with filt.mjs, which can also launch without them, so a change here alters what both draw
 * with.
 */
export const FLAGS = ['--use-gl=angle','--use-angle=gl-egl','--ignore-gpu-blocklist','--disable-gpu-compositing','--disable-gpu-rasterization','--enable-features=PartitionAllocLargeEmptySlotSpanRing']
/**
 * Runs the service and web server from /tmp/base inside this process, with folder as both the web
 * and the phone root. It returns the address, the release token and a way to close the server.
 */
export async function site(folder, port = 0) {
  
  const { module: s } = await runnerImport('/tmp/base/platform/service/index.ts', { root: '/tmp/base', configFile: false, logLevel: 'error' })
  const { module: h } = await runnerImport('/tmp/base/platform/server/index.ts', { root: '/tmp/base', configFile: false, logLevel: 'error' })
  let service
  // The service is created inside a callback and caught in the outer variable, so serve has to
  // have called it before the await below.
  const server = await h.serve({ web: folder, phone: folder, port, service: (o) => { service = s.createService({ appOrigins: [o.phone] }); return s.serviceMiddleware(service) } })
  service = await service
  // Takes the first release listed; an empty list would throw here.
  const token = service.records.list('three-d-releases')[0].publicToken
  return { web: server.web, token, service, close: server.close }
}
/**
 * By default Mesa's shader cache is off, so shaders compile anew and first-picture times stay
 * comparable between runs. Passing true keeps the cache for scripts that look at pictures instead.
 */
export const launch = (cache = false) => chromium.launch({ executablePath: '/usr/bin/chromium-headless-shell', args: FLAGS, env: { ...process.env, EGL_PLATFORM: 'surfaceless', LIBGL_ALWAYS_SOFTWARE: '1', ...(!cache && { MESA_SHADER_CACHE_DISABLE: 'true' }) } })
/**
 * Runs inside the page through addInitScript, so it can use nothing from this module. three
 * announces each scene and renderer it creates to __THREE_DEVTOOLS__, which is why the target must
 * exist before three loads. The first scene and first renderer are kept in window.made, and render
 * is replaced to record when pictures of that scene reach the canvas.
 */
export function watch() {
  const made = (window.made = { startedAt: 0, frames: [] })
  window.__THREE_DEVTOOLS__ = new EventTarget()
  window.__THREE_DEVTOOLS__.addEventListener('observe', ({ detail }) => {
    made.startedAt ||= performance.now()
    if (detail.isScene) made.scene ??= detail
    else if (!made.renderer) {
      made.rendererAt = performance.now()
      const { render } = detail
      made.renderer = detail
      detail.render = (scene, camera) => {
        const t = performance.now()
        render.call(detail, scene, camera)
        // Counts draws of the main scene into a render target, but only those made before the
        // first picture.
        if (scene === made.scene && detail.getRenderTarget() && !made.frames.length) made.mirrors = (made.mirrors ?? 0) + 1
        // Other scenes and off-screen passes are not pictures, so they leave frames untouched.
        if (scene !== made.scene || detail.getRenderTarget()) return
        const gl = detail.getContext()
        // Reading one pixel makes the page wait for the GPU, so the time pushed below marks a
        // finished picture.
        gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
        made.camera = camera
        if (!made.frames.length) made.drawStart = t
        made.frames.push(performance.now())
      }
    }
  })
}
import fs from 'node:fs'
/** CPU seconds of all descendants. */
function cpu() {
  const kids = {}, own = {}
  // The process name may hold spaces or brackets, so splitting starts after the last bracket. From
  // there a[1] is the parent and a[11] and a[12] are user and system ticks, taken as 100 per
  // second: 250 and 150 give 4 seconds. The catch skips a process that ends between listing and
  // reading.
  for (const p of fs.readdirSync('/proc')) if (/^\d+$/.test(p)) try { const f = fs.readFileSync(`/proc/${p}/stat`, 'utf8'); const a = f.slice(f.lastIndexOf(')') + 2).split(' '); (kids[a[1]] ??= []).push(p); own[p] = (Number(a[11]) + Number(a[12])) / 100 } catch {}
  const sum = (p) => (own[p] ?? 0) + (kids[p] ?? []).reduce((s, k) => s + sum(k), 0)
  // Node's own time is subtracted, leaving the processes it started.
  return sum(process.pid) - own[process.pid]
}
/**
 * Loads the viewer in a new context, so no page cache carries over from earlier runs, and returns
 * the times recorded by watch with the CPU time and bytes received. The browser itself is shared
 * between calls.
 */
export async function first(browser, { web, token }, size = { width: 412, height: 800 }) {
  const context = await browser.newContext({ viewport: size, serviceWorkers: 'block', locale: 'ru-RU' })
  const page = await context.newPage()
  const cdp = await context.newCDPSession(page)
  await cdp.send('Network.enable')
  const got = []
  const urls = {}
  // loadingFinished carries a request id and size but no address, so the address is remembered
  // here.
  cdp.on('Network.responseReceived', (e) => { urls[e.requestId] = e.response.url })
  cdp.on('Network.loadingFinished', (e) => got.push([e.timestamp, e.encodedDataLength, urls[e.requestId]]))
  await page.addInitScript(watch)
  const c0 = cpu()
  await page.goto(`${web}/viewer.html?release=${token}`)
  await page.waitForFunction(() => window.made.frames.length > 0)
  const used = cpu() - c0
  // resources adds up only what had fully arrived before the first picture, while got also holds
  // later requests.
  const t = await page.evaluate(() => ({ mirrors: made.mirrors ?? 0, lib: made.startedAt, renderer: made.rendererAt, draw: made.drawStart, first: made.frames[0], resources: performance.getEntries().filter(r => "encodedBodySize" in r).filter(r => r.responseEnd < made.frames[0]).reduce((s, r) => s + r.encodedBodySize, 0) }))
  await page.close(); await context.close()
  return { ...t, cpu: used * 1000, kb: got.reduce((s, [, n]) => s + n, 0) / 1000, got }
}
/**
 * Sorts a copy, so the caller's order is kept. An even count gives the upper middle value: 4, 1,
 * 3, 2 gives 3.
 */
export const middle = (l) => [...l].sort((a, b) => a - b)[l.length >> 1]
// Keeps the comparison from running when another script imports this module.
if (process.argv[1].endsWith('rig.mjs')) {
  const [n, ...sites] = process.argv.slice(2)
  const all = []
  for (const one of sites) { const [name, folder] = one.split('='); all.push({ name, site: await site(folder), runs: [] }) }
  const browser = await launch()
  // Sites take turns within each round, so slow drift in the machine's speed falls on all of them.
  for (let i = 0; i < Number(n); i++) for (const s of all) s.runs.push(await first(browser, s.site))
  for (const s of all) console.log(s.name, Object.fromEntries(['lib', 'renderer', 'draw', 'first', 'resources', 'kb'].map((k) => [k, Math.round(middle(s.runs.map((r) => r[k])))])), 'min', Math.round(Math.min(...s.runs.map(r=>r.first))))
  if (process.env.LIST) for (const s of all) for (const [t, b, u] of s.runs[0].got.sort((a,b)=>b[1]-a[1])) console.log(b, u?.split('/').pop())
  await browser.close()
  process.exit(0)
}
