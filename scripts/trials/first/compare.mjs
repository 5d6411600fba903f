// node compare.mjs A=folder B=folder [outdir]: rooms at rest, per preset, by day and evening
import { site, launch, watch } from './rig.mjs'
import { runnerImport } from '/work/main/node_modules/vite/dist/node/index.js'
import sharp from '/work/main/node_modules/sharp/dist/index.mjs'
import { mkdirSync } from 'node:fs'
/**
 * Loads TypeScript straight from the base checkout, so both builds are shown the same rooms
 * whatever their own sources hold.
 */
const imp = async (p) => (await runnerImport(p, { root: '/tmp/base', configFile: false, logLevel: 'error' })).module
/**
 * After the output folder come the rooms to compare, as a comma list or "all", and a finish to
 * choose in both pages.
 */
const [a, b, out = 'looks', only, finish] = process.argv.slice(2)
mkdirSync(out, { recursive: true })
const { ROOMS } = await imp('/tmp/base/src/pages/room-sheet/rooms.ts')
const D = await imp('/tmp/base/src/core/design-commands/index.ts')
const { sampleRelease } = await imp('/tmp/base/src/pages/viewer/sample-release.ts')
const { threeDCatalog } = await imp('/tmp/base/platform/service/demo/catalog.ts')
const A = await site(a), B = await site(b)
/**
 * Null stands for the release the site itself serves under its token; the others are handed to the
 * page by interception.
 */
const releases = { demo: null, sample: sampleRelease(threeDCatalog()) }
for (const [name, r] of Object.entries(ROOMS)) {
  const context = D.designRoom(r.roomSpec, [], { snapshot: true, sceneObstacles: r.obstacles })
  releases[name] = { roomSpec: r.roomSpec, placementCatalog: [], scene: { obstacles: r.obstacles, openingCoverings: r.openingCoverings }, variants: D.variantsForProject({}, context) }
}
const browser = await launch(true)
async function open(s, release) {
  const context = await browser.newContext({ viewport: { width: 412, height: 800 } })
  const page = await context.newPage()
  page.setDefaultTimeout(240000)
  page.on('pageerror', (e) => console.log('ERR', e.message))
  // Answers the page's request for a release with the given one, which is why the token in the
  // address below can be a filler.
  if (release) await context.route('**/api/three-d-releases/*', (r) => r.fulfill({ json: { release } }))
  await page.addInitScript(watch)
  await page.goto(`${s.web}/viewer.html?release=${release ? 'x'.repeat(12) : s.token}`)
  await page.waitForFunction(() => document.body.classList.contains('is-ready') && made.frames.length > 0)
  return page
}
/**
 * Waits until no frame was added for 700 ms: counts of 12, 15 and 15 end it after the second wait.
 * This relies on a page that stops drawing at rest.
 */
const settle = (page) => page.evaluate(async () => { let n = -1; while (n !== made.frames.length) { n = made.frames.length; await new Promise((r) => setTimeout(r, 700)) } })
/**
 * Renders and reads within one task, as the browser may clear the drawing buffer once the frame is
 * shown. The bytes travel as base64 text, built in slices of 8192 because too many arguments in
 * one call overflow the stack.
 */
const shot = async (page) => Buffer.from(await page.evaluate(async () => {
  const { renderer, scene, camera } = made
  Object.getPrototypeOf(renderer)
  renderer.render(scene, camera)
  const gl = renderer.getContext(), [w, h] = [gl.drawingBufferWidth, gl.drawingBufferHeight]
  const px = new Uint8Array(w * h * 4); gl.readPixels(0, 0, w, h, gl.RGBA, gl.UNSIGNED_BYTE, px)
  window.dims = [w, h]
  let s = ''; for (let i = 0; i < px.length; i += 8192) s += String.fromCharCode(...px.subarray(i, i + 8192))
  return btoa(s)
}), 'base64')
async function compare(label, pa, pb) {
  await Promise.all([settle(pa), settle(pb)])
  const [x, y] = await Promise.all([shot(pa), shot(pb)])
  const [w, h] = await pa.evaluate(() => dims)
  let signed = 0, sum = 0, max = 0, many = 0, over = 0
  // The signed sum follows red alone and is positive where B is brighter; the other figures use
  // all three channels. From (100, 100, 100) to (110, 100, 97) it adds 10 to signed and 13 / 3 to
  // sum, and with a largest difference of 10 the pixel counts as over 4 but not over 28.
  for (let i = 0; i < x.length; i += 4) { signed += y[i] - x[i]; const d = Math.max(Math.abs(x[i] - y[i]), Math.abs(x[i + 1] - y[i + 1]), Math.abs(x[i + 2] - y[i + 2])); sum += (Math.abs(x[i] - y[i]) + Math.abs(x[i + 1] - y[i + 1]) + Math.abs(x[i + 2] - y[i + 2])) / 3; max = Math.max(max, d); if (d > 4) many++; if (d > 28) over++ }
  const n = x.length / 4
  console.log(label.padEnd(44), 'mean', (sum / n).toFixed(3), 'signed', (signed / n).toFixed(3), 'max', max, '>4:', (100 * many / n).toFixed(2) + '%', '>28:', (100 * over / n).toFixed(3) + '%')
  // WebGL hands over the bottom row first, so the picture is turned upright.
  const img = (buf) => sharp(buf, { raw: { width: w, height: h, channels: 4 } }).removeAlpha().flip().png().toBuffer()
  // Differences are shown eight times as strong, so 32 and more reach full brightness. Alpha keeps
  // the 255 it was filled with.
  const diff = Buffer.alloc(x.length, 255); for (let i = 0; i < x.length; i++) if (i % 4 < 3) diff[i] = Math.min(255, Math.abs(x[i] - y[i]) * 8)
  const parts = await Promise.all([x, y, diff].map(img))
  // A, B and their difference stand side by side. Cyrillic letters survive in the file name, other
  // runs of signs become one underscore.
  await sharp({ create: { width: 3 * w, height: h, channels: 3, background: '#fff' } }).composite(parts.map((input, i) => ({ input, left: i * w, top: 0 }))).png().toFile(`${out}/${label.replace(/[^\wа-яё-]+/gi, '_')}.png`)
}
for (const [name, release] of Object.entries(releases)) {
  if (only && only !== 'all' && !only.split(',').includes(name)) continue
  const [pa, pb] = await Promise.all([open(A, release), open(B, release)])
  // Runs the same step in both pages, so that they stay in the same state for the next comparison.
  const both = (f, ...r) => Promise.all([pa.evaluate(f, ...r), pb.evaluate(f, ...r)])
  await compare(`${name} first`, pa, pb)
  // Presets are counted in A and clicked by position in both, so the two builds must list them in
  // the same order.
  const n = await pa.evaluate(() => document.querySelectorAll('#presets button').length)
  for (let i = 0; i < n; i++) {
    // PRE=0,2 limits the run to the first and third preset.
    if (process.env.PRE && !process.env.PRE.split(',').includes(String(i))) continue
    await both((i) => document.querySelectorAll('#presets button')[i].click(), i)
    // Setting a value from a script fires no event, so the change is announced by hand, bubbling
    // to reach listeners further up.
    if (finish) await both((f) => { const e = document.querySelector('#finish'); e.value = f; e.dispatchEvent(new Event('change', { bubbles: true })) }, finish)
    const t = await pa.evaluate((i) => document.querySelectorAll('#presets button')[i].textContent.trim().slice(0, 22), i)
    await compare(`${name} ${i} ${t}`, pa, pb)
    // Compares the same preset again after switching between day and evening; "other" in the label
    // marks this second picture.
    await both(() => document.querySelector('#day-toggle').click())
    await compare(`${name} ${i} ${t} other`, pa, pb)
  }
  await pa.close(); await pb.close()
}
await browser.close(); process.exit(0)
