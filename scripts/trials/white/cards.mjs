// node cards.mjs PAGES OUT.png PRESET… : the ready ceilings in one corner of a living room, in the evening, one below the other
import sharp from 'sharp'
import { load } from './core.mjs'
import { bytes, launch, open } from './lib.mjs'
const [pages, out, ...presets] = process.argv.slice(2)
const { buildRoomSpec, designRoom, snapshotCatalog, variantsForProject, templateFor, threeDCatalog } = await load()
const catalog = snapshotCatalog(threeDCatalog())
const vertices = [[0, 0], [5200, 0], [5200, 4000], [0, 4000]].map(([xMm, yMm], i) => ({ id: `v${i}`, xMm, yMm }))
const { spec, error } = buildRoomSpec({ measurement: { mode: 'contour', heightMm: 2700, vertices }, openings: [
  { id: 'd', type: 'door', wallId: 'v3', fromVertexId: 'v3', offsetMm: 2150, widthMm: 850, heightMm: 2050, sillMm: 0, origin: 'manual', confirmed: true },
  { id: 'w', type: 'window', wallId: 'v1', fromVertexId: 'v1', offsetMm: 1200, widthMm: 1600, heightMm: 1450, sillMm: 850, origin: 'manual', confirmed: true }] })
if (error) throw new Error(error)
const obstacles = [['shelf', 0.25, 0.5, -90], ['tvstand', 1.9, 0.24, 180], ['tv', 1.55, 0.1, 180], ['sofa', 2.6, 3.5, 0]].map(([type, x, z, rotationY], i) => ({ ...templateFor(type), id: `i${i}`, type, x, z, rotationY }))
const context = designRoom(spec, catalog, { snapshot: true, sceneObstacles: obstacles })
const release = { roomSpec: spec, placementCatalog: catalog, scene: { obstacles, interior: { wall: 'white', floor: 'oak' } }, variants: variantsForProject({}, context) }
const browser = await launch()
const page = await open(browser, pages, release, { width: 1280, height: 800 })
await page.evaluate(() => { const t = document.querySelector('#day-toggle'); if (t.ariaPressed === 'true') t.click() })
const rows = []
for (const preset of presets) {
  await page.evaluate((id) => document.querySelector(`[data-preset="${id}"]`).click(), preset)
  const aim = () => page.evaluate(() => {
    const { camera, renderer } = window.made
    camera.clearViewOffset()
    camera.fov = 42; camera.aspect = 3
    camera.position.set(4.45, 1.35, 3.2)
    camera.rotation.set(0.33, 0.88, 0, 'YXZ')
    camera.updateProjectionMatrix()
    dispatchEvent(new Event('input'))
    document.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }))
  })
  await aim(); await page.waitForTimeout(2500); await aim()
  const url = await page.evaluate(() => {
    const { renderer, scene, camera } = window.made
    renderer.setPixelRatio(1); renderer.setSize(1980, 660, false)
    renderer.render(scene, camera)
    return renderer.domElement.toDataURL('image/png')
  })
  rows.push(await sharp(bytes(url)).removeAlpha().resize(330, 110, { kernel: 'lanczos3' }).png().toBuffer())
}
await sharp({ create: { width: 330, height: 110 * rows.length, channels: 3, background: '#000' } }).composite(rows.map((input, i) => ({ input, left: 0, top: 110 * i }))).png().toFile(out)
await browser.close()
process.exit()
