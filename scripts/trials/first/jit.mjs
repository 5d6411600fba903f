/*
 * Measures how four forms of three's lights_fragment_begin chunk affect the first frame, which
 * includes shader compilation, and later frames. One scene with mixed lights is drawn with a fresh
 * material for each form, over eight rounds. The output gives the sorted first-frame times, the
 * best repeat time and the largest pixel difference from the usual form. Calling launch without
 * its cache argument keeps Mesa's shader cache off, so it cannot shorten later first frames.
 */
import { launch } from './rig.mjs'
import { readFile } from 'node:fs/promises'
const b = await launch(), page = await b.newPage(); page.setDefaultTimeout(600000)
page.on('pageerror', (e) => console.log(e.message)); page.on('console', (e) => console.log(e.text().slice(0, 1500)))
await page.route('http://rooms.test/**', async (route) => {
  const path = new URL(route.request().url()).pathname
  if (path === '/') return route.fulfill({ contentType: 'text/html', body: `<script type="importmap">{"imports":{"three":"/three/build/three.module.js","three/addons/":"/three/examples/jsm/"}}</script>` })
  return route.fulfill({ contentType: 'text/javascript', body: await readFile('/work/main/node_modules/' + path) })
})
await page.goto('http://rooms.test/')
console.log(await page.evaluate(async () => {
  const T = await import('three')
  // Standard materials read lookup tables for rectangular area lights, and init must fill them
  // before such lights are drawn.
  const { RectAreaLightUniformsLib } = await import('three/addons/lights/RectAreaLightUniformsLib.js'); RectAreaLightUniformsLib.init()
  const r = new T.WebGLRenderer({ antialias: true }); r.setSize(412, 800); r.shadowMap.enabled = true
  const scene = new T.Scene(), camera = new T.PerspectiveCamera(68, .5, .03, 80); camera.position.set(0, 1.6, 3)
  const add = (l) => { scene.add(l); return l }
  add(new T.AmbientLight()); add(new T.HemisphereLight()); const d = add(new T.DirectionalLight('white', 3)); d.position.set(2, 4, 1); d.castShadow = true
  for (let i = 0; i < 6; i++) { const s = add(new T.SpotLight('white', 9, 8, 1, .6)); s.position.set(i - 3, 2.5, 0); s.castShadow = i < 2 }
  for (let i = 0; i < 2; i++) { const a = add(new T.RectAreaLight('white', 2, 1, 1)); a.position.set(i, 1, -2); a.lookAt(0, 0, 3) }
  const tex = () => { const t = new T.DataTexture(new Uint8Array(4 * 64).fill(200), 8, 8); t.needsUpdate = true; return t }
  const env = new T.PMREMGenerator(r).fromScene(new T.Scene(), 0).texture; scene.environment = env
  const mesh = new T.Mesh(new T.PlaneGeometry(10, 10), null); mesh.rotation.x = -1.5; mesh.receiveShadow = true; scene.add(mesh)
  const usual = T.ShaderChunk.lights_fragment_begin
  // Takes the unroll markers off the loop for one kind of light, so three leaves it as a real GLSL
  // loop. The end marker is 23 characters long, so adding 30 takes it in whole.
  const roll = (c, part) => {
    const f = c.indexOf(`NUM_${part}_LIGHTS > 0 ) &&`), e = c.indexOf('#pragma unroll_loop_end', f) + 30
    return c.slice(0, f) + c.slice(f, e).replace('#pragma unroll_loop_start', '').replace('#pragma unroll_loop_end', '') + c.slice(e)
  }
  // Splits the spot loop in two: the unrolled part only stores each IncidentLight, and a plain
  // loop then shades them. With six spots, RE_Direct appears once in the shader instead of six
  // times. The added loop must follow the end marker, or three would try to unroll it as well.
  const spots = (c) => { const from = c.indexOf('#if ( NUM_SPOT_LIGHTS > 0 ) && defined( RE_Direct )'), to = c.indexOf('#if ( NUM_SUN_LIGHTS > 0 ) && defined( RE_Direct )')
    return c.slice(0, from) + c.slice(from, to).replace('vec4 spotColor;', 'vec4 spotColor;\nIncidentLight spots[ NUM_SPOT_LIGHTS ];').replace(/RE_Direct\( directLight, .*/, 'spots[ i ] = directLight;').replace('#pragma unroll_loop_end', `#pragma unroll_loop_end
    for ( int i = 0; i < NUM_SPOT_LIGHTS; i ++ ) RE_Direct( spots[ i ], geometryPosition, geometryNormal, geometryViewDir, geometryClearcoatNormal, material, reflectedLight );`) + c.slice(to) }
  const all = (c) => { // one loop for all direct lights
    let n = 0; return c }
  const kinds = { usual, rect: roll(usual, 'RECT_AREA'), spots: spots(usual), both: spots(roll(usual, 'RECT_AREA')) }
  const out = {}, pic = {}
  const gl = r.getContext(), px = new Uint8Array(4 * 412 * 800)
  let n = 0
  // readPixels makes the page wait until the drawing is finished, so the time covers the GPU's
  // work and not just the queuing of commands. It also leaves the picture in px for the comparison
  // below.
  const frame = (m) => { mesh.material = m; const t = performance.now(); r.render(scene, camera); gl.readPixels(0, 0, 412, 800, gl.RGBA, gl.UNSIGNED_BYTE, px); return performance.now() - t }
  for (let k = 0; k < 8; k++) for (const [name, chunk] of Object.entries(kinds)) {
    // Must be set before the first render with the new material, because three expands its shader
    // includes from ShaderChunk when it builds the program.
    T.ShaderChunk.lights_fragment_begin = chunk
    const m = new T.MeshStandardMaterial({ map: tex(), lightMap: tex(), roughness: .5 }); const id = ++n
    // Gives each program its own source text, so the driver cannot hand back an earlier one. The
    // added light, 3e-9 for id 3, is far too small to change an 8-bit channel.
    m.onBeforeCompile = (s) => { s.fragmentShader = s.fragmentShader.replace('#include <opaque_fragment>', `outgoingLight += vec3(${id}e-9);\n#include <opaque_fragment>`) }
    // Does the same for three's own program cache, which would otherwise see materials with equal
    // settings as one program.
    m.customProgramCacheKey = () => 'k' + id
    // The first frame carries the compilation; the quickest of three more shows drawing alone.
    const first = frame(m); const again = Math.min(frame(m), frame(m), frame(m))
    ;(out[name] ??= []).push([Math.round(first), Math.round(again * 10) / 10])
    // Compared in the first round only. The usual form comes first in kinds, so its picture is
    // ready for the others, and its own diff is 0. px is copied because every frame overwrites it.
    if (!k) { let d = 0; if (pic.usual) for (let i = 0; i < px.length; i++) d = Math.max(d, Math.abs(px[i] - pic.usual[i])); pic[name] = px.slice(); out[name].diff = d }
  }
  return Object.fromEntries(Object.entries(out).map(([k, v]) => [k, { first: v.map((x) => x[0]).sort((a, b) => a - b).join(), again: Math.min(...v.map((x) => x[1])), diff: v.diff }]))
}))
await b.close(); process.exit(0)
