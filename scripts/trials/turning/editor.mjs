import { createRequire } from 'node:module'; const sharp = createRequire('/work/main/x.js')('sharp')
import { launch, info, watch } from './lib.mjs'
const pics = {}
for (const site of ['base', 'mine']) {
  const browser = await launch(); const { web } = info(site)
  const context = await browser.newContext({ viewport: { width: 412, height: 800 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true, locale: 'ru-RU', serviceWorkers: 'block' })
  context.setDefaultTimeout(120000)
  const page = await context.newPage()
  page.on('pageerror', (e) => console.log('PAGEERROR', e.message))
  await page.addInitScript(watch)
  await page.request.post(`${web}/api/module-login`, { data: { moduleKey: 'demo-taliven-nord', login: 'owner', password: 'demo-owner' } })
  const [project] = (await (await page.request.get(`${web}/api/admin/three-d-projects?module=demo-taliven-nord`)).json()).projects
  await page.goto(`${web}/estimate.html?threeD=1&project=${project.id}`)
  await page.locator('iframe').first().waitFor()
  let frame; while (!(frame = page.frames().find((f) => f.url().includes('three-d')))) await page.waitForTimeout(200)
  await frame.locator('#project-status', { hasText: 'Открыт' }).waitFor({ state: 'attached' })
  const n = () => frame.evaluate(() => window.made.pictures.length)
  const still = async () => { let l = -1; for (;;) { const c = await n(); if (c === l) return c; l = c; await page.waitForTimeout(600) } }
  await still()
  await frame.evaluate(() => { window.made.keep = true })
  const cdp = await context.newCDPSession(page)
  const touch = (type, ...p) => cdp.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
  const acts = {
    'tap on nothing': async () => { await touch('touchStart', [30, 100]); await touch('touchEnd') },
    'turn': async () => { await touch('touchStart', [30, 100]); for (let i = 1; i < 8; i++) { await touch('touchMove', [30 + 20 * i, 100]); await page.waitForTimeout(30) } await touch('touchEnd') },
    'turn again': async () => { await touch('touchStart', [30, 100]); for (let i = 1; i < 8; i++) { await touch('touchMove', [30 + 20 * i, 100]); await page.waitForTimeout(30) } await touch('touchEnd') },
    'reset': () => frame.locator('#reset-camera').click(),
    'ceiling': () => frame.locator('#ceiling-view').click(),
    'walk': () => frame.locator('#walk-view').click(),
    'look about': async () => { await touch('touchStart', [100, 200]); for (let i = 1; i < 8; i++) { await touch('touchMove', [100 + 20 * i, 200]); await page.waitForTimeout(30) } await touch('touchEnd') },
  }
  for (const [name, act] of Object.entries(acts)) {
    const b = await still(); await act(); const e = await still()
    const [w, d] = await frame.evaluate((k) => [window.made.pictures.slice(-k).map((p) => p.w).join(' '), window.made.kept.at(-1)], Math.max(1, Math.min(12, e - b)))
    ;(pics[name] ??= []).push(d); console.log(site, name, e - b, w)
  }
  await browser.close()
}
for (const [name, [a, b]] of Object.entries(pics)) {
  if (!a || !b) continue
  const [x, y] = await Promise.all([a, b].map((d) => sharp(Buffer.from(d.split(',')[1], 'base64')).removeAlpha().raw().toBuffer()))
  let s = 0, m = 0; for (let i = 0; i < x.length; i++) { const d = Math.abs(x[i] - y[i]); s += d; m = Math.max(m, d) } console.log(name, 'mean', (s / x.length).toFixed(3), 'max', m)
}
