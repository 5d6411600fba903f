/*
 * Prefilters three's RoomEnvironment in a headless page, reads the cube texture back face by face
 * and level by level, and writes the texels as JSON. The page and its modules come from a route
 * handler that answers for a made-up host out of node_modules. A one-line summary per face is
 * printed too.
 */
import { chromium } from '/work/main/node_modules/playwright-core/index.mjs'
import { readFile } from 'node:fs/promises'
import { writeFileSync } from 'node:fs'
import { FLAGS } from './rig.mjs'
const packages = '/work/main/node_modules/'
/**
 * The argument picks both the flags and the output name: plain runs without FLAGS and writes
 * env-plain.json, while no argument keeps them and writes env-mesa.json.
 */
const b = await chromium.launch({ executablePath: '/usr/bin/chromium-headless-shell', args: process.argv[2] === 'plain' ? [] : FLAGS, env: { ...process.env, EGL_PLATFORM: 'surfaceless', LIBGL_ALWAYS_SOFTWARE: '1' } })
const page = await b.newPage()
page.on('pageerror', (e) => console.log(e.message)); page.on('console', (e) => console.log(e.text()))
await page.route('http://rooms.test/**', async (route) => {
  const path = new URL(route.request().url()).pathname
  if (path === '/') return route.fulfill({ contentType: 'text/html', body: `<script type="importmap">{"imports":{"three":"/three/build/three.module.js","three/addons/":"/three/examples/jsm/"}}</script>` })
  return route.fulfill({ contentType: 'text/javascript', body: await readFile(packages + path) })
})
await page.goto('http://rooms.test/')
const data = await page.evaluate(async () => {
  const T = await import('three')
  const { RoomEnvironment } = await import('three/addons/environments/RoomEnvironment.js')
  const r = new T.WebGLRenderer()
  const g = new T.PMREMGenerator(r)
  const t = g.fromScene(new RoomEnvironment(), 0.04)
  const out = []
  const gl = r.getContext()
  const fb = gl.createFramebuffer(); gl.bindFramebuffer(gl.FRAMEBUFFER, fb)
  // The raw WebGL handle exists only because fromScene has already rendered into this texture.
  const tex = r.properties.get(t.texture).__webglTexture
  const info = gl.getParameter(gl.VERSION) + ' ' + t.texture.flipY + t.texture.isRenderTargetTexture
  for (let lod = 0; lod < t.texture.mipmaps.length; lod++) for (let f = 0; f < 6; f++) {
    // The face size halves at each level, so a width of 256 would give 256, 128, 64 and so on.
    const n = t.width >> lod
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_CUBE_MAP_POSITIVE_X + f, tex, lod)
    const px = new Float32Array(n * n * 4); gl.readPixels(0, 0, n, n, gl.RGBA, gl.FLOAT, px)
    out.push(Array.from(px))
  }
  return { out, info }
})
// For each face this gives the lowest red, the highest red and the largest gap of green or blue
// from red, relative to red. A texel of 2, 2, 1.9 gives a gap of 0.05.
console.log(data.info, data.out.length, data.out.map((l) => { let a = Infinity, z = 0, d = 0; for (let i = 0; i < l.length; i += 4) { a = Math.min(a, l[i]); z = Math.max(z, l[i]); d = Math.max(d, Math.abs(l[i] - l[i + 1]) / l[i], Math.abs(l[i] - l[i + 2]) / l[i]) } return [a.toFixed(3), z.toFixed(2), d.toFixed(4)].join(' ') }))
writeFileSync(`env-${process.argv[2] ?? 'mesa'}.json`, JSON.stringify(data.out))
await b.close()
