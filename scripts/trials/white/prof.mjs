import { launch, open, roomOf, SCREENS } from './lib.mjs'
const browser = await launch()
const page = await open(browser, `/tmp/white/pages-mine`, roomOf(process.argv[2] ?? 'r3x5'), SCREENS.phone)
const s = await page.context().newCDPSession(page)
await s.send('Profiler.enable'); await s.send('Profiler.setSamplingInterval', { interval: 200 }); await s.send('Profiler.start')
await page.evaluate(async () => {
  const slider = document.querySelector('#drop')
  for (let drop = 9; drop < 25; drop += 1) { slider.value = String(drop); slider.dispatchEvent(new Event('input', { bubbles: true })); await new Promise((r) => setTimeout(r, 20)) }
})
const { profile } = await s.send('Profiler.stop')
const self = new Map(), byId = new Map(profile.nodes.map((n) => [n.id, n]))
const parent = new Map(); for (const n of profile.nodes) for (const c of n.children ?? []) parent.set(c, n.id)
const total = new Map()
profile.samples.forEach((id, i) => { const d = profile.timeDeltas[i] / 1000; const n = byId.get(id); const k = (n) => `${n.callFrame.functionName}:${n.callFrame.url.split('/').at(-1).slice(0, 8)}:${n.callFrame.columnNumber}`; self.set(k(n), (self.get(k(n)) ?? 0) + d); const seen = new Set(); for (let x = id; x; x = parent.get(x)) { const kk = k(byId.get(x)); if (!seen.has(kk)) { seen.add(kk); total.set(kk, (total.get(kk) ?? 0) + d) } } })
console.log('total', [...total].sort((a, b) => b[1] - a[1]).slice(0, 45).map(([k, v]) => `${k} ${v.toFixed(0)}`).join('\n'))
await browser.close()
