import { launch, info, open, still } from './lib.mjs'
const browser = await launch()
for (const site of process.argv[2].split(',')) {
const page = await open(browser, info(site), { dsf: 1 })
const r = await page.evaluate(() => {
  const { scene, renderer, camera } = window.made, out = {}
  const gl = renderer.getContext()
  const time = (name) => { const ts = []; for (let i = 0; i < 25; i++) { const t = performance.now(); renderer.render(scene, camera); gl.readPixels(0,0,1,1,gl.RGBA,gl.UNSIGNED_BYTE,new Uint8Array(4)); ts.push(performance.now() - t) } out[name] = Math.round(ts.sort((a, b) => a - b)[0]) }
  time('all')
  const bg = scene.background; scene.background = null; time('no sky'); scene.background = bg
  const lights = []; scene.traverse((o) => o.isLight && lights.push(o))
  for (const kind of ['RectAreaLight', 'SpotLight', 'DirectionalLight', 'HemisphereLight']) { const own = lights.filter((l) => l.type === kind); for (const l of own) l.visible = false; time('without ' + kind + own.length); for (const l of own) l.visible = true }
  const env = scene.environment; const mats = []; scene.traverse((o) => { if (o.material) mats.push(o.material) })
  const info = env && { type: env.type, format: env.format, w: env.image.width, h: env.image.height, min: env.minFilter, mag: env.magFilter, mip: env.generateMipmaps, map: env.mapping }
  scene.environment = null; const envs = mats.map((m) => m.envMap); mats.forEach((m) => { if (m.envMap) m.envMap = null }); time('no environment'); 
  out.env = JSON.stringify(info); out.programs = renderer.info.programs.length
  return out
})
console.log(site, r)
}
await browser.close()
