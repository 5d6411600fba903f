/*
 * Opens the viewer from a fixed folder at phone size, clicks the day toggle, and saves the canvas
 * as eve.png. It then prints the rounded mean of each colour channel over one 30 by 36 patch of
 * that picture.
 */
import { site, launch, watch } from './rig.mjs'
import sharp from '/work/main/node_modules/sharp/dist/index.mjs'
const b = await launch(true), s = await site('/tmp/first/pages-p0')
const context = await b.newContext({ viewport: { width: 412, height: 800 } }), page = await context.newPage()
await page.addInitScript(watch)
await page.goto(`${s.web}/viewer.html?release=${s.token}`); await page.waitForFunction(() => made.frames.length > 2, null, { timeout: 90000 })
await page.evaluate(() => document.querySelector('#day-toggle').click()); await page.waitForTimeout(6000)
/**
 * Render and toDataURL share one task, because a WebGL drawing buffer that is not preserved may be
 * cleared after the browser composites it.
 */
const u = await page.evaluate(() => { made.renderer.render(made.scene, made.camera); return made.renderer.domElement.toDataURL() })
const img = Buffer.from(u.split(',')[1], 'base64'); await sharp(img).toFile('eve.png')
const c = await sharp(img).extract({ left: 195, top: 244, width: 30, height: 36 }).png().toBuffer(); console.log((await sharp(c).stats()).channels.map((c) => Math.round(c.mean)))
await b.close(); process.exit(0)
