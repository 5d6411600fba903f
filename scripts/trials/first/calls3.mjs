/*
 * Finds draw calls that stay slow while the viewer is being turned. The page's draw functions are
 * wrapped to wait for the GPU, and a call above the limit, 30 ms unless given, is logged with its
 * mesh, blend and depth state and textures. The mesh comes from a second hook on the renderer,
 * which runs just before the draw. The log is emptied after loading, so what is printed belongs to
 * the drag.
 */
import { site, launch, watch } from './rig.mjs'
const [folder, lim = 30] = process.argv.slice(2)
const s = await site(folder), b = await launch()
function wrap() {
  const P = WebGL2RenderingContext.prototype
  window.log = []
  const px = new Uint8Array(4)
  const sync = (gl) => { gl.readPixels.call(gl, 0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, px); gl.getError() }
  const A = ['drawElements', 'drawArrays', 'drawElementsInstanced', 'drawArraysInstanced']
  let seen
  // Lists the textures the current program samples, by walking its active uniforms and skipping
  // those that are not samplers.
  const tex = (gl) => { const out = []; const at = gl.getParameter(gl.ACTIVE_TEXTURE); const p = gl.getParameter(gl.CURRENT_PROGRAM); const n = gl.getProgramParameter(p, gl.ACTIVE_UNIFORMS)
    for (let i = 0; i < n; i++) { const u = gl.getActiveUniform(p, i); const cube = u.type === gl.SAMPLER_CUBE; if (!cube && u.type !== gl.SAMPLER_2D && u.type !== gl.SAMPLER_2D_SHADOW) continue
      // An array is reported once, as "maps[0]" with its size, so the names "maps[1]" and on are
      // built here; a name that does not resolve falls back to the reported one. A sampler's value
      // is its texture unit, which must be made active before its binding can be read.
      for (let k = 0; k < u.size; k++) { const loc = gl.getUniformLocation(p, u.name.replace('[0]', '') + (u.name.endsWith(']') ? `[${k}]` : '')) ?? gl.getUniformLocation(p, u.name); if (!loc) continue; const unit = gl.getUniform(p, loc); gl.activeTexture(gl.TEXTURE0 + unit); const T = cube ? gl.TEXTURE_CUBE_MAP : gl.TEXTURE_2D; const t = gl.getParameter(cube ? gl.TEXTURE_BINDING_CUBE_MAP : gl.TEXTURE_BINDING_2D); const q = (x) => t && gl.getTexParameter(T, x)
        out.push(u.name + k + ':' + (t ? [q(gl.TEXTURE_MIN_FILTER), q(gl.TEXTURE_MAG_FILTER), q(gl.TEXTURE_WRAP_S), t.sz].join() : 'none')) } }
    // Puts the active unit back, or the page's next texture binding would land on the wrong one.
    gl.activeTexture(at); return out }
  // WebGL cannot be asked for a texture's size later, so levels, format and size are noted on the
  // texture object when storage is allotted.
  const ts = P.texStorage2D; P.texStorage2D = function (T, l, f, w, h) { const t = this.getParameter(T === this.TEXTURE_2D ? this.TEXTURE_BINDING_2D : this.TEXTURE_BINDING_CUBE_MAP); if (t) t.sz = `L${l} f${f} ${w}x${h}`; return ts.call(this, T, l, f, w, h) }
  for (const n of A) {
    const f = P[n]
    P[n] = function (...a) { sync(this); const t = performance.now(); const r = f.apply(this, a); sync(this); const ms = performance.now() - t
      // State is read only after the time is taken, so these slow queries do not count towards it.
      if (ms > LIM) { const gl = this; log.push([n, Math.round(ms), window.mesh, { blend: gl.isEnabled(gl.BLEND) && [gl.getParameter(gl.BLEND_SRC_RGB), gl.getParameter(gl.BLEND_DST_RGB)], cull: gl.isEnabled(gl.CULL_FACE), depth: gl.getParameter(gl.DEPTH_FUNC), mask: gl.getParameter(gl.DEPTH_WRITEMASK), fb: !!gl.getParameter(gl.FRAMEBUFFER_BINDING), a2c: gl.isEnabled(gl.SAMPLE_ALPHA_TO_COVERAGE), po: gl.isEnabled(gl.POLYGON_OFFSET_FILL), tex: tex(gl) }]) } return r }
  }
  const w = window.__THREE_DEVTOOLS__
  // Three.js announces its renderers and scenes through this event. Scenes are passed over, and
  // the mark on a renderer keeps it from being wrapped twice. The material and object are noted
  // before the draw, for the WebGL wrapper to pick up.
  w.addEventListener('observe', ({ detail }) => { if (detail.isScene || detail.hooked) return; detail.hooked = 1; const r = detail.renderBufferDirect; detail.renderBufferDirect = function (c, s, g, m, o, gr) { window.mesh = [m.type, m.transparent, m.side, o.name, o.type, o.parent?.name, Object.entries(o.userData).filter(([,v])=>typeof v==='string').join(), m.color?.getHexString(), Object.keys(g.attributes).join()].join('|'); return r.call(this, c, s, g, m, o, gr) } })
}
const context = await b.newContext({ viewport: { width: 412, height: 800 } })
const page = await context.newPage(); page.setDefaultTimeout(300000);page.on('pageerror',e=>console.log(e.message));
// Sent as text, because a function run in the page cannot see the limit held here in Node.
await page.addInitScript(watch); await page.addInitScript(`const LIM=${lim};(${wrap})()`)
await page.goto(`${s.web}/viewer.html?release=${s.token}`)
await page.waitForFunction(() => window.made.frames.length > 0)
// Nine seconds let loading finish before the log is cleared. The pointer then goes from x 50 to
// 250 in steps of 10, waiting for a frame after each, so that moves are not merged into one draw.
await page.waitForTimeout(9000); await page.evaluate(() => { log.length = 0 }); await page.mouse.move(50, 200); await page.mouse.down(); for (let i = 1; i <= 20; i++) { await page.mouse.move(50 + 10 * i, 200); await page.evaluate(() => new Promise((r) => requestAnimationFrame(r))) }
for (const l of await page.evaluate(() => log)) console.log(JSON.stringify(l))
await b.close(); process.exit(0)
