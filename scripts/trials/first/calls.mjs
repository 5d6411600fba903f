/*
 * Shows which WebGL calls hold up the viewer's first frame. Wrappers put into the page before it
 * loads time the calls and log them with the shader program and the render target in use. Once a
 * frame is drawn, the log is brought back, summed by call, program and target, and the 45
 * costliest groups are printed.
 */
import { site, launch, first, watch } from './rig.mjs'
const [folder] = process.argv.slice(2)
const s = await site(folder), b = await launch()
function wrap() {
  const P = WebGL2RenderingContext.prototype
  window.log = []
  let cur = '', target = 'screen'
  const px = new Uint8Array(4)
  // Reading a pixel back makes the driver finish its queued work, so the time of a call includes
  // what it set going.
  const sync = (gl) => { gl.readPixels.call(gl, 0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, px); gl.getError() }
  const use = P.useProgram; P.useProgram = function (p) { cur = p?.nm; return use.call(this, p) }
  const bf = P.bindFramebuffer; P.bindFramebuffer = function (t, f) { target = f ? (f.nm ??= 'fb' + (window.fbn = (window.fbn || 0) + 1)) : 'screen'; return bf.call(this, t, f) }
  // Variants of a shader share a name, so the source length is added to tell them apart. The name
  // passes to the program when the shader is attached; the last one attached wins.
  const ss = P.shaderSource; P.shaderSource = function (sh, src) { const m = /SHADER_NAME (\w+)/.exec(src); sh.nm = (m ? m[1] : '?') + src.length; return ss.call(this, sh, src) }
  const as = P.attachShader; P.attachShader = function (p, sh) { p.nm = sh.nm; return as.call(this, p, sh) }
  for (const n of ['drawElements', 'drawArrays', 'drawElementsInstanced', 'drawArraysInstanced', 'linkProgram', 'texSubImage2D', 'texImage2D', 'texStorage2D', 'generateMipmap', 'getProgramParameter', 'clear', 'blitFramebuffer','compileShader']) {
    const f = P[n]
    // Syncs before the clock starts, so earlier work is not charged to this call; that wait is
    // logged last. Linking and parameter queries name the program they are given, as it need not
    // be the one in use.
    P[n] = function (...a) { const t0 = performance.now(); sync(this); const t = performance.now(); const r = f.apply(this, a); sync(this); const e = performance.now(); log.push([n, n === 'linkProgram' || n === 'getProgramParameter' ? a[0].nm : cur, target, e - t, t, t - t0]); return r }
  }
}
const context = await b.newContext({ viewport: { width: 412, height: 800 } })
const page = await context.newPage()
await page.addInitScript(watch); await page.addInitScript(wrap)
await page.goto(`${s.web}/viewer.html?release=${s.token}`)
await page.waitForFunction(() => window.made.frames.length > 0)
const { log, made } = await page.evaluate(() => ({ log, made: { startedAt: made.startedAt, rendererAt: made.rendererAt, drawStart: made.drawStart, first: made.frames[0] } }))
console.log(made)
const g = new Map()
// Leaves out calls that began after the first frame. The time kept for a group is the start of its
// first call.
for (const [n, p, t, ms, at] of log) if (at < made.first) { const k = n + ' ' + p + ' ' + t; const v = g.get(k) ?? { ms: 0, n: 0, max: 0, at: Math.round(at) }; v.ms += ms; v.n++; v.max = Math.max(v.max, ms); g.set(k, v) }
for (const [k, v] of [...g].sort((a, b) => b[1].ms - a[1].ms).slice(0, 45)) console.log(k, Math.round(v.ms), 'n', v.n, 'max', Math.round(v.max), 'at', v.at)
await b.close(); process.exit(0)
