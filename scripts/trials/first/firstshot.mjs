/*
 * For each folder suffix on the command line, captures the pictures the viewer draws to its canvas
 * while it starts and joins them left to right in one PNG. Pictures are taken inside the page by a
 * wrapper round render, then passed to Node as data URLs.
 */
import { site, launch, watch } from './rig.mjs'
import sharp from '/work/main/node_modules/sharp/dist/index.mjs'
const b = await launch(true)
for (const k of process.argv.slice(2)) { const s = await site('/tmp/first/pages-' + k)
const context = await b.newContext({ viewport: { width: 412, height: 800 } }), page = await context.newPage()
await page.addInitScript(watch)
// Relies on watch having created the event target and made. The first five pictures are kept and
// the sixth slot is overwritten by the latest, so nine pictures leave 1 to 5 and 9. The sh mark
// prevents a second wrapping.
await page.addInitScript(() => { let n = 0; window.shots = []; const w = window.__THREE_DEVTOOLS__; w.addEventListener('observe', ({ detail }) => { if (detail.isScene || detail.sh) return; detail.sh = 1; const r = detail.render; detail.render = (s, c) => { r.call(detail, s, c); if (s === made.scene && !detail.getRenderTarget()) { const u = detail.domElement.toDataURL(); if (shots.length < 6) shots.push(u); else shots[5] = u } } }) })
await page.goto(`${s.web}/viewer.html?release=${s.token}`); await page.waitForFunction(() => made.frames.length > 2, null, { timeout: 90000 }); await page.waitForTimeout(4000)
const shots = (await page.evaluate(() => shots)).map((u) => Buffer.from(u.split(',')[1], 'base64'))
// The canvas may change size between pictures, so each cell takes the largest width and height,
// and smaller pictures leave white around them.
const all = await Promise.all(shots.map((s) => sharp(s).metadata())); console.log(all.map((x) => x.width + 'x' + x.height).join()); const m = { width: Math.max(...all.map((x) => x.width)), height: Math.max(...all.map((x) => x.height)) }
await sharp({ create: { width: m.width * shots.length, height: m.height, channels: 3, background: '#fff' } }).composite(shots.map((input, i) => ({ input, left: i * m.width, top: 0 }))).png().toFile(`first-${k}.png`); console.log(k, shots.length, m.width, m.height) }
await b.close(); process.exit(0)
