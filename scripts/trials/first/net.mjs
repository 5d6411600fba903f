/*
 * Loads the viewer once from the given folder and prints when the first picture, the first three
 * object and the renderer appeared, followed by a timed row for each resource.
 */
import { site, launch, watch } from './rig.mjs'
const s = await site(process.argv[2]), b = await launch(true)
const context = await b.newContext({ viewport: { width: 412, height: 800 } }), page = await context.newPage()
const cdp = await context.newCDPSession(page); await cdp.send('Network.enable')
// Any second argument slows the network, with rates in bytes per second: 1 MB at 200e3 takes about
// 5 seconds. It has to be set before goto to affect the load.
if (process.argv[3]) await cdp.send('Network.emulateNetworkConditions', { offline: false, latency: 150, downloadThroughput: 200e3, uploadThroughput: 90e3 })
await page.addInitScript(watch); await page.goto(`${s.web}/viewer.html?release=${s.token}`); await page.waitForFunction(() => window.made.frames.length > 0, null, { timeout: 90000 })
const r = await page.evaluate(() => ({ first: made.frames[0], lib: made.startedAt, rend: made.rendererAt, list: performance.getEntriesByType('resource').map((r) => [Math.round(r.startTime), Math.round(r.responseStart), Math.round(r.responseEnd), r.transferSize, r.name.split('/').pop().slice(0, 40), r.initiatorType]) }))
console.log(r.first, r.lib, r.rend); for (const l of r.list) console.log(l.join('\t'))
await b.close(); process.exit(0)
