import { launch, open, roomOf, SCREENS } from './lib.mjs'
const browser = await launch()
for (const room of ['r3x5', 'L']) {
  const page = await open(browser, '/tmp/white/pages-mine', roomOf(room), { width: 1280, height: 800 })
  console.log(room, await page.evaluate(() => [...document.querySelectorAll('[data-preset]')].map((b) => `${b.dataset.preset} ${b.style.getPropertyValue('--n')} ${b.textContent}`)))
  await page.locator('[data-preset="track"]').scrollIntoViewIfNeeded()
  await page.waitForTimeout(500)
  await page.screenshot({ path: `/tmp/white/panel-${room}.png` })
  await page.context().close()
}
await browser.close()
