/*
 * Checks that the viewer draws the same picture after its WebGL context is lost and restored, once
 * in its opening state and once after the day toggle is clicked. It prints the largest and mean
 * byte difference and how many pictures were drawn in between.
 */
import { site, launch, watch } from './rig.mjs'
const b = await launch(true), s = await site('/tmp/first/pages-p0')
const context = await b.newContext({ viewport: { width: 412, height: 800 } }), page = await context.newPage()
page.on('pageerror', (e) => console.log(e)); page.on('console', (m) => m.type() === 'error' && console.log(m.text().slice(0, 200)))
await page.addInitScript(watch); await page.goto(`${s.web}/viewer.html?release=${s.token}`); await page.waitForFunction(() => made.frames.length > 1, null, { timeout: 90000 })
/**
 * Waits until the picture count stays the same for 900 ms. Starting at -1 forces at least one
 * wait; a page that never stops drawing would keep this waiting for good.
 */
const settle = () => page.evaluate(async () => { let n = -1; while (n !== made.frames.length) { n = made.frames.length; await new Promise((r) => setTimeout(r, 900)) } })
/**
 * This render passes through the wrapper from watch, so each shot adds a picture to made.frames.
 */
const shot = async () => { await settle(); return page.evaluate(() => { const { renderer, scene, camera } = made; renderer.render(scene, camera); const gl = renderer.getContext(), p = new Uint8Array(4 * gl.drawingBufferWidth * gl.drawingBufferHeight); gl.readPixels(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight, gl.RGBA, gl.UNSIGNED_BYTE, p); return Array.from(p) }) }
for (const day of [true, false]) {
  if (!day) await page.evaluate(() => document.querySelector('#day-toggle').click())
  const before = await shot(), n0 = await page.evaluate(() => made.frames.length)
  // The extension object is held in e because getExtension returns null while the context is lost.
  // The pauses let the lost and restored events reach the page.
  await page.evaluate(async () => { const e = made.renderer.getContext().getExtension('WEBGL_lose_context'); e.loseContext(); await new Promise((r) => setTimeout(r, 500)); e.restoreContext(); await new Promise((r) => setTimeout(r, 500)) })
  const after = await shot(); let max = 0, sum = 0; before.forEach((v, i) => { const d = Math.abs(v - after[i]); max = Math.max(max, d); sum += d })
  // n0 is read after the first shot, so the count includes the render made for the second.
  console.log(day, before.length === after.length, 'max', max, 'mean', sum / before.length, 'pictures', await page.evaluate(() => made.frames.length) - n0)
}
await b.close(); process.exit(0)
