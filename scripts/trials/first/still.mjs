/*
 * Shows whether the viewer stops drawing when left alone and how steadily it draws during a drag.
 * It prints the picture count each second for five seconds, drags 200 pixels in 20 steps, then
 * prints the count at once and again after three seconds.
 */
import { site, launch, watch } from './rig.mjs'
const b = await launch(), s = await site(process.argv[2]); const context = await b.newContext({ viewport: { width: 412, height: 800 } }), page = await context.newPage()
// The empty setter means a later assignment by the page cannot turn the flag off.
await page.addInitScript(() => Object.defineProperty(window, 'KORVANT_DEBUG_UI', { get: () => true, set() {} }))
await page.addInitScript(watch); await page.goto(`${s.web}/viewer.html?release=${s.token}`); await page.waitForFunction(() => made.frames.length > 0, null, { timeout: 90000 })
for (let i = 0; i < 5; i++) { await page.waitForTimeout(1000); console.log(await page.evaluate(() => [made.frames.length, document.querySelector('canvas').dataset.frames, Math.round(made.frames.at(-1))].join())) }
const t = Date.now(); const y = 200; await page.mouse.move(50, y); await page.mouse.down()
// Each step waits for an animation frame, so the moves are not merged into one.
for (let i = 1; i <= 20; i++) { await page.mouse.move(50 + 10 * i, y); await page.evaluate(() => new Promise((r) => requestAnimationFrame(r))) }
await page.mouse.up(); console.log('turn', (Date.now() - t) / 20, await page.evaluate(() => made.frames.length)); await page.waitForTimeout(3000); console.log(await page.evaluate(() => made.frames.length))
// Prints the gaps between pictures after the first two: times 100, 116, 150 give 0, 16, 34.
console.log(await page.evaluate(() => made.frames.slice(2).map((f, i, a) => Math.round(f - (a[i - 1] ?? f))).join()))
await b.close(); process.exit(0)
