/*
 * Compares named builds by how fast they draw while a finger turns the room and while the room
 * tour plays. Every run gets a new browser, and names alternate within a round so that drift in
 * machine speed is shared. Each run prints a row, and the medians over all rounds come last.
 */
import { launch, info, open, still, reset, seen, median } from './lib.mjs'
const names = (process.argv[2] ?? 'base,mine').split(',')
const rounds = Number(process.argv[3] ?? 3)
const finish = process.argv[4] ?? 'Сатиновое'
const all = {}
for (let r = 0; r < rounds; r++) for (const name of names) {
  const browser = await launch()
  const page = await open(browser, info(name))
  const fingers = await page.context().newCDPSession(page)
  const touch = (type, ...p) => fingers.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
  await page.getByRole('button', { name: 'Настроить', exact: true }).tap()
  await page.getByLabel('Поверхность').selectOption(finish)
  await still(page)
  const turn = async (ms) => {
    let x = 60, dx = 3
    await touch('touchStart', [x, 200])
    const end = Date.now() + ms
    while (Date.now() < end) { x += dx; if (x > 350 || x < 50) dx = -dx; await touch('touchMove', [x, 200]) }
    await touch('touchEnd')
  }
  // This first turn is a warm-up, kept apart by the reset from the four-second turn that is
  // measured.
  await turn(2500); await still(page); await reset(page)
  await turn(4000)
  const a = await seen(page)
  await still(page); 
  await page.getByRole('button', { name: 'Мой выбор', exact: true }).tap()
  await still(page)
  await reset(page)
  await page.getByRole('button', { name: '▶ Показать комнату' }).tap()
  await page.waitForTimeout(8000)
  const b = await seen(page)
  // Counts gaps, not pictures: 61 pictures spread over 1000 ms give 60 per second. A single
  // picture has no gap and gives NaN.
  const rate = (s) => { const p = s.pictures; return 1000 * (p.length - 1) / (p.at(-1).at - p[0].at) }
  // After slice(1) the index i points at the previous picture in the full list, which gives the
  // gap. tourMs leaves out the first 20 pictures, so it needs more than 20 to have a value.
  const row = { turnMs: median(a.pictures.map((p) => p.ms)), turnGap: median(a.pictures.slice(1).map((p, i) => p.at - a.pictures[i].at)), turnFps: rate(a), turnMirrors: a.mirrors / a.pictures.length, w: a.pictures.at(-1).w, tourFps: rate(b), tourMs: median(b.pictures.slice(20).map((p) => p.ms)), tourMirrors: b.mirrors / b.pictures.length, tw: b.pictures.at(-1).w }
  ;(all[name] ??= []).push(row)
  console.log(name, JSON.stringify(row, (_, v) => typeof v === 'number' ? Math.round(v * 10) / 10 : v))
  await browser.close()
}
// Columns come from the first row, so every row must have the same keys.
for (const [n, rows] of Object.entries(all)) console.log('MEDIAN', n, Object.keys(rows[0]).map((k) => `${k} ${median(rows.map((r) => r[k])).toFixed(1)}`).join('  '))
