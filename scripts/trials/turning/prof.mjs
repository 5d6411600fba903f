import { launch, info, open, still, reset, seen, median } from './lib.mjs'
for (const site of process.argv[2].split(',')) {
const browser = await launch()
const page = await open(browser, info(site), { dsf: 2 })
const cdp = await page.context().newCDPSession(page)
const touch = (type, ...p) => cdp.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
const turn = async (ms) => { let x = 60, dx = 3; await touch('touchStart', [x, 200]); const end = Date.now() + ms; while (Date.now() < end) { x += dx; if (x > 350 || x < 50) dx = -dx; await touch('touchMove', [x, 200]) } await touch('touchEnd') }
await turn(2000); await still(page)
await cdp.send('Profiler.enable'); await cdp.send('Profiler.start'); await reset(page, process.argv[3] !== 'nofinish')
await turn(3000)
const { profile } = await cdp.send('Profiler.stop')
const s = await seen(page); console.log(site, 'pictures', s.pictures.length, 'ms', median(s.pictures.map((p) => p.ms)), s.pictures.slice(-8).map((p, i, a) => Math.round(p.at - (a[i-1]?.at ?? p.at)) + '/' + Math.round(p.ms) + 'w' + p.w + 'm' + p.mirrors).join(' '))
const self = new Map(); const dt = profile.timeDeltas; const by = new Map(profile.nodes.map((n) => [n.id, n]))
profile.samples.forEach((id, i) => { const f = by.get(id).callFrame; const k = `${f.functionName} ${f.url.split('/').pop()}:${f.lineNumber}:${f.columnNumber}`; self.set(k, (self.get(k) ?? 0) + dt[i] / 1000) })
console.log([...self].sort((a, b) => b[1] - a[1]).slice(0, 8).map(([k, v]) => `${v.toFixed(0)} ${k}`).join('\n'))
await browser.close()
}
