/*
 * Samples the page's JavaScript from navigation to the first picture and lists the costliest
 * functions, by time including callees and by own time. Two pages are loaded in one context, and
 * only the second is broken down, so it can reuse what the first left in the context's cache.
 */
import { site, launch, watch } from './rig.mjs'
const s = await site(process.argv[2]), b = await launch()
const context = await b.newContext({ viewport: { width: 412, height: 800 } })
for (let k = 0; k < 2; k++) {
const page = await context.newPage(); page.setDefaultTimeout(120000)
await page.addInitScript(watch)
const cdp = await context.newCDPSession(page)
// The interval is in microseconds and has to be set before the profiler starts.
await cdp.send('Profiler.enable'); await cdp.send('Profiler.setSamplingInterval', { interval: 500 }); await cdp.send('Profiler.start')
await page.goto(`${s.web}/viewer.html?release=${s.token}`)
await page.waitForFunction(() => window.made.frames.length > 0)
const { profile } = await cdp.send('Profiler.stop')
const m = await page.evaluate(() => ({ r: made.rendererAt, d: made.drawStart, f: made.frames[0], o: performance.timeOrigin }))
console.log(m)
if (k) {
// The profile gives only child ids, so parent links are added here for walking up from a sample.
const nodes = new Map(profile.nodes.map((n) => [n.id, n])); for (const n of profile.nodes) for (const c of n.children ?? []) nodes.get(c).parent = n
// timeDeltas are in microseconds; dividing by 1000 gives milliseconds.
const self = new Map(); profile.samples.forEach((id, i) => self.set(id, (self.get(id) ?? 0) + (profile.timeDeltas[i] ?? 0) / 1000))
const tot = new Map(), own = new Map()
// seen keeps recursion from counting twice: 2 ms sampled in the stack a, b, a adds 2 to the total
// of a, not 4. Own time goes to the sampled function alone.
for (const [id, ms] of self) { let n = nodes.get(id); const seen = new Set(); const nm = (n) => `${n.callFrame.functionName}@${n.callFrame.url.split('/').pop().slice(0, 18)}:${n.callFrame.lineNumber}:${n.callFrame.columnNumber}`; own.set(nm(n), (own.get(nm(n)) ?? 0) + ms); for (; n; n = n.parent) if (!seen.has(nm(n))) { seen.add(nm(n)); tot.set(nm(n), (tot.get(nm(n)) ?? 0) + ms) } }
const top = (m, k) => [...m].sort((a, b) => b[1] - a[1]).slice(0, k).forEach(([n, v]) => console.log(v.toFixed(0).padStart(6), n))
top(tot, 70); console.log('--- own'); top(own, 25) }
await page.close() }
await b.close(); process.exit(0)
