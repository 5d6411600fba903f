import { createRequire } from 'node:module'; const sharp = createRequire('/work/main/x.js')('sharp')
import { launch, info, open, still } from './lib.mjs'
const browser = await launch()
const site = process.argv[2] ?? 'mine'
const page = await open(browser, info(site), { dsf: 1, width: 412, height: 800, query: '&passes' })
await page.evaluate(() => { window.made.keep = true })
await page.setViewportSize({ width: 412, height: 790 }); await page.waitForTimeout(200); await page.setViewportSize({ width: 412, height: 800 }); await still(page)
page.on('download', (d) => d.delete().catch(() => {}))
const cdp = await page.context().newCDPSession(page)
const touch = (type, ...p) => cdp.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
const tab = (n) => page.getByRole('button', { name: n, exact: true }).tap()
const raw = async (d) => sharp(Buffer.from(d.split(',')[1], 'base64')).removeAlpha().raw().toBuffer({ resolveWithObject: true })
const last = () => page.evaluate(() => window.made.kept.at(-1))
let count = 0
const n = () => page.evaluate(() => window.made.pictures.length)
async function check(name, act, wants) {
  const before = await n()
  await act()
  await still(page)
  const drawn = (await n()) - before
  const a = await raw(await last())
  const { width, height } = page.viewportSize()
  // whatever it takes to draw all anew
  await page.setViewportSize({ width, height: height + 8 }); await page.waitForTimeout(150); await page.setViewportSize({ width, height }); await still(page)
  const b = await raw(await last())
  let max = 0, sum = 0
  const same = a.info.width === b.info.width && a.info.height === b.info.height
  if (same) for (let i = 0; i < a.data.length; i++) { const d = Math.abs(a.data[i] - b.data[i]); sum += d; if (d > max) max = d }
  console.log(!same || max > 3 ? 'DIFFERS' : 'ok     ', name.padEnd(34), 'pictures', drawn, 'max', max, 'mean', (sum / a.data.length).toFixed(3), wants !== undefined && drawn !== wants ? `!!! wanted ${wants}` : '', same ? '' : JSON.stringify([a.info, b.info]))
  await page.evaluate(() => { window.made.kept = window.made.kept.slice(-1) })
}
const slide = (id, vs) => page.locator(id).evaluate((s, vs) => { for (const v of vs) { s.value = v; s.dispatchEvent(new Event('input', { bubbles: true })) } s.dispatchEvent(new Event('change', { bubbles: true })) }, vs)

await page.getByRole('button', { name: 'Настроить', exact: true }).tap()
await page.getByLabel('Поверхность').selectOption('Глянцевое'); await still(page)
await page.route('**/*.glb', async (r) => { await new Promise((d) => setTimeout(d, 2500)); await r.continue() })
await check('late model, glossy', async () => { await page.getByLabel('Модель').selectOption({ label: 'Комнатное растение в кашпо · Растения' }); for (const [a, m] of [['x', 4], ['y', 0], ['z', 1]]) await page.locator(`#catalog-${a}`).fill(String(m)); await page.getByRole('button', { name: 'Добавить предмет' }).tap(); await page.waitForTimeout(4000) })
await page.getByLabel('Ракурс').selectOption('План'); await still(page)
const lamp = () => page.evaluate(() => { let l; window.made.scene.traverse((o) => { if (!l && o.userData.itemId && o.position.y > 1) l = o }); const p = l.getWorldPosition(l.position.clone()).project(window.made.camera); const r = window.made.renderer.domElement.getBoundingClientRect(); return [r.left + (p.x + 1) / 2 * r.width, r.top + (1 - p.y) / 2 * r.height] })
const [x, y] = await lamp(); console.log(x, y)
await check('lamp under the finger', async () => { await touch('touchStart', [x, y]); await touch('touchMove', [x + 20, y + 10]); await touch('touchMove', [x + 30, y + 10]) })
await check('palm', async () => { await touch('touchCancel') })
await check('lamp dropped outside', async () => { await touch('touchStart', [x, y]); await touch('touchMove', [x + 20, y + 10]); await touch('touchMove', [x - 150, y + 10]); await touch('touchEnd') })
await check('lamp moved', async () => { await touch('touchStart', [x, y]); await touch('touchMove', [x + 10, y + 10]); await touch('touchMove', [x + 14, y + 10]); await touch('touchEnd') })
await page.getByLabel('Ракурс').selectOption('Общий вид'); await still(page)
await check('hidden while turning', async () => { await touch('touchStart', [200, 100]); await touch('touchMove', [240, 100]); await touch('touchMove', [260, 100]); await page.evaluate(() => window.KORVANT_SET_3D_ACTIVE(false)); await page.waitForTimeout(400); await touch('touchEnd'); await page.evaluate(() => window.KORVANT_SET_3D_ACTIVE(true)) })
await check('phone turned on its side', async () => { await page.setViewportSize({ width: 800, height: 412 }) })
await page.locator('canvas').evaluate((c) => { window.ext = c.getContext('webgl2').getExtension('WEBGL_lose_context') })
await check('context lost on a glossy ceiling', async () => { await page.evaluate(() => window.ext.loseContext()); await page.waitForTimeout(500); await page.evaluate(() => window.ext.restoreContext()); await page.waitForTimeout(1500) })
await browser.close()
