/*
 * Loads the viewer twice, first as it is and then with the float_linear extensions hidden, and
 * prints whether the two canvases encode to the same data URL. Page errors from both passes go to
 * the console.
 */
import { site, launch, watch } from './rig.mjs'
const b = await launch(true), s = await site('/tmp/first/pages-pb'); const got = []
for (const off of [false, true]) { const context = await b.newContext({ viewport: { width: 412, height: 800 } }), page = await context.newPage()
page.on('console', (m) => m.type() === 'error' && console.log(m.text())); page.on('pageerror', (e) => console.log(e))
// Both the lookup and the supported list are patched, so page code gets the same answer whichever
// it asks. Each refused name is kept in asked; on the first pass asked does not exist, so
// undefined is printed.
if (off) await page.addInitScript(() => { const g = WebGL2RenderingContext.prototype.getExtension; window.asked = []; WebGL2RenderingContext.prototype.getExtension = function (n) { if (/float_linear/.test(n)) { asked.push(n); return null } return g.call(this, n) }; const l = WebGL2RenderingContext.prototype.getSupportedExtensions; WebGL2RenderingContext.prototype.getSupportedExtensions = function () { return l.call(this).filter((n) => !/float_linear/.test(n)) } })
await page.addInitScript(watch); await page.goto(`${s.web}/viewer.html?release=${s.token}`); await page.waitForFunction(() => made.frames.length > 1, null, { timeout: 90000 }); await page.waitForTimeout(5000)
got.push(await page.evaluate(() => { made.renderer.render(made.scene, made.camera); return made.renderer.domElement.toDataURL() })); console.log(off, await page.evaluate(() => window.asked?.join()), got.at(-1).length) }
console.log('same picture', got[0] === got[1]); await b.close(); process.exit(0)
