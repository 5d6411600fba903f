import { launch, info, open, still } from './lib.mjs'
for (const site of ['base', 'mine']) {
  const browser = await launch()
  const page = await open(browser, info(site), { dsf: 1 })
  const cdp = await page.context().newCDPSession(page)
  const touch = (type, ...p) => cdp.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
  const n = () => page.evaluate(() => window.made.pictures.length)
  await page.getByLabel('Ракурс').selectOption('План'); await still(page)
  let b = await n()
  const t = Date.now()
  await touch('touchStart', [200, 250]); for (let i = 1; i < 6; i++) await touch('touchMove', [200 + 15 * i, 250]); await touch('touchEnd')
  await still(page)
  console.log(site, 'plan turned', (await n()) - b, Date.now() - t)
  await page.getByLabel('Ракурс').selectOption('Общий вид'); await still(page)
  for (const [x, y] of [[200, 330], [230, 380], [180, 290]]) { b = await n(); await page.locator('canvas').tap({ position: { x, y } }); await still(page); console.log(site, 'walk', (await n()) - b) }
  await browser.close()
}
