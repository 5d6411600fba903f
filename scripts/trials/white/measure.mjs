// node measure.mjs PAGES OUT [rooms=a,b] [presets=classic,…] [hours=day,evening] [screens=phone,laptop] [views=room,ceiling] [color=#rrggbb] [jobs=3]
// Draws the client's page (built by build.mjs into PAGES) and measures the ceiling's canvas: its pixels farther than
// 0.7 m from walls and steps (in narrow rooms 0.6 of what there is) and 0.3 m from lamps. OUT gets pictures and rows.json.
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import sharp from 'sharp'
import { load } from './core.mjs'
import { bytes, launch, open, roomOf, SCREENS } from './lib.mjs'

const [pages, out, ...rest] = process.argv.slice(2)
const args = Object.fromEntries(rest.map((a) => a.split('=')))
const list = (name, usual) => args[name]?.split(',') ?? usual
const rooms = list('rooms', readdirSync('/tmp/white/rooms').map((f) => f.replace('.json', '')))
const presets = list('presets', ['classic', 'shadow', 'floating', 'warm', 'parallel', 'axis', 'cross', 'track', 'luminous', 'glossy'])
const hours = list('hours', ['day', 'evening'])
const screens = list('screens', ['phone', 'laptop'])
const views = list('views', ['room', 'ceiling'])
const core = await load()
mkdirSync(out, { recursive: true })

const times = (m, [x, y, z, w]) => [0, 1, 2, 3].map((r) => m[r] * x + m[r + 4] * y + m[r + 8] * z + m[r + 12] * w)
const raw = async (url) => (await sharp(bytes(url)).removeAlpha().raw().toBuffer({ resolveWithObject: true }))

async function measure(shot, context, design) {
  const [{ data, info }, one, other] = await Promise.all([shot.picture, shot.one, shot.other].map(raw))
  const { width, height } = info
  const edges = [...context.outline.map((a, i, all) => [a, all[(i + 1) % all.length]])]
  const steps = core.ceilingSteps(context.spec).map(({ a, b }) => [a, b])
  const toSegment = (p, [a, b]) => {
    const [dx, dz] = [b.x - a.x, b.z - a.z]
    const t = Math.max(0, Math.min(1, ((p.x - a.x) * dx + (p.z - a.z) * dz) / (dx * dx + dz * dz || 1)))
    return Math.hypot(p.x - a.x - t * dx, p.z - a.z - t * dz)
  }
  const fromWalls = (p) => Math.min(...[...edges, ...steps].map((e) => toSegment(p, e)))
  const { minX, maxX, minZ, maxZ } = context.bounds
  let deepest = 0
  for (let i = 0; i < 900; i++) { const p = { x: minX + (maxX - minX) * ((i % 30) + 0.5) / 30, z: minZ + (maxZ - minZ) * (Math.floor(i / 30) + 0.5) / 30 }; if (core.pointInPolygon(p, context.outline)) deepest = Math.max(deepest, fromWalls(p)) }
  const away = Math.min(0.7, 0.6 * deepest)
  const lamps = design.items.map((i) => i.type === 'spot' ? [i, i] : (() => { const r = i.angle * Math.PI / 180, dx = Math.cos(r) * i.length / 2, dz = -Math.sin(r) * i.length / 2; return [{ x: i.x - dx, z: i.z - dz }, { x: i.x + dx, z: i.z + dz }] })())
  const eye = shot.world.slice(12, 15)
  const found = []
  let edgeDark = 255
  for (let y = 1; y < height; y += 3) for (let x = 1; x < width; x += 3) {
    const at = 3 * (y * width + x)
    if (one.data[at] - other.data[at] < 30 || other.data[at + 2] - one.data[at + 2] < 30) continue
    const ndc = [2 * (x + 0.5) / width - 1, 1 - 2 * (y + 0.5) / height, 0.5, 1]
    const v = times(shot.unproject, ndc)
    const w = times(shot.world, [v[0] / v[3], v[1] / v[3], v[2] / v[3], 1])
    const d = w.slice(0, 3).map((c, i) => c - eye[i])
    for (const h of shot.heights) {
      const t = (h - eye[1]) / d[1]
      const p = { x: eye[0] + d[0] * t, z: eye[2] + d[2] * t }
      if (t <= 0 || !core.pointInPolygon(p, context.outline) || (shot.heights.length > 1 && Math.abs(context.ceilingAt(p) - design.drop - h) > 0.02)) continue
      const wall = fromWalls(p)
      if (wall < away) { edgeDark = Math.min(edgeDark, data[at + 1]); break }
      if (lamps.some((l) => toSegment(p, l) < 0.3)) break
      found.push([data[at], data[at + 1], data[at + 2]])
      break
    }
  }
  if (found.length < 30) return null
  const sorted = [0, 1, 2].map((c) => found.map((f) => f[c]).sort((a, b) => a - b))
  const q = (s) => sorted.map((c) => c[Math.min(c.length - 1, Math.floor(s * c.length))])
  return { count: found.length, low: q(0.005), middle: q(0.5), high: q(0.995), warmth: Math.max(...[...found.map(([r, , b]) => Math.abs(r - b))].sort((a, b) => a - b).slice(0, Math.ceil(0.995 * found.length))), edgeDark }
}

const rows = []
const queue = rooms.flatMap((room) => screens.map((screen) => ({ room, screen })))
async function work() {
  const browser = await launch()
  for (let job = queue.shift(); job; job = queue.shift()) {
    const { room, screen } = job
    const release = roomOf(room)
    const context = core.designRoom(release.roomSpec, release.placementCatalog, { snapshot: true, sceneObstacles: release.scene.obstacles })
    context.spec ??= release.roomSpec
    const page = await open(browser, pages, release, SCREENS[screen])
    for (const preset of presets) {
      const isThere = await page.evaluate((id) => { const b = document.querySelector(`[data-preset="${id}"]`); if (b.disabled) return false; b.click(); return true }, preset)
      if (!isThere) continue
      if (args.color) await page.evaluate((c) => { const i = document.querySelector('#color'); i.value = c; i.dispatchEvent(new Event('input', { bubbles: true })); i.dispatchEvent(new Event('change', { bubbles: true })) }, args.color)
      if (args.brightness) await page.evaluate((c) => { const i = document.querySelector('#brightness'); i.value = c; i.dispatchEvent(new Event('input', { bubbles: true })); i.dispatchEvent(new Event('change', { bubbles: true })) }, args.brightness)
      const presetTable = core.CEILING_PRESETS.find(({ id }) => id === preset)
      const design = core.presetDesign(release.variants[0].design, presetTable, context)
      for (const hour of hours) {
        await page.evaluate((isDay) => { const t = document.querySelector('#day-toggle'); if ((t.ariaPressed === 'true') !== isDay) t.click() }, hour === 'day')
        for (const view of views) {
          await page.evaluate((v) => { const s = document.querySelector('#viewer-view'); s.value = v; s.dispatchEvent(new Event('change', { bubbles: true })) }, view)
          if (['warm', 'glossy'].includes(preset)) await page.waitForTimeout(1200) // Their mirrors follow the camera.
          const shot = await page.evaluate(() => window.made.shoot(true))
          const name = `${room}-${preset}-${hour}-${screen}-${view}`
          writeFileSync(`${out}/${name}.png`, bytes(shot.picture))
          const figures = await measure(shot, context, design)
          if (figures) rows.push({ name, room, preset, hour, screen, view, ...figures })
        }
      }
    }
    await page.context().close()
  }
  await browser.close()
}
await Promise.all(Array.from({ length: Number(args.jobs ?? 3) }, work))
rows.sort((a, b) => a.name.localeCompare(b.name))
writeFileSync(`${out}/rows.json`, JSON.stringify(rows))
const bad = (r) => Math.min(...r.low) < 210 || r.warmth > 20
for (const r of rows) if (args.all || bad(r)) console.log(bad(r) ? 'BEIGE' : 'ok   ', r.name.padEnd(42), 'low', r.low.join('/'), 'mid', r.middle.join('/'), 'high', r.high.join('/'), 'warmth', r.warmth, 'edge', r.edgeDark)
console.log(`${rows.filter(bad).length} of ${rows.length} pictures below 210 or warmer than 20`)
process.exit()
