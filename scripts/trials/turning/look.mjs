// node look.mjs site room finish out [dsf]
import { readFileSync, writeFileSync } from 'node:fs'
import { launch, info, open, still } from './lib.mjs'
const [site, rooms, finishes, dsf = '2', evening] = process.argv.slice(2)
const browser = await launch()
for (const room of rooms.split(',')) {
  const release = room === 'demo' ? undefined : JSON.parse(readFileSync(`rooms/${room}.json`))
  const page = await open(browser, info(site), { release, dsf: Number(dsf), width: 412, height: 800 })
  const fingers = await page.context().newCDPSession(page)
  const touch = (type, ...p) => fingers.send('Input.dispatchTouchEvent', { type, touchPoints: p.map(([x, y], id) => ({ x, y, id })) })
  await page.getByRole('button', { name: 'Настроить', exact: true }).tap()
  for (const finish of finishes.split(',')) {
    await page.getByLabel('Поверхность').selectOption(finish)
    if (process.env.VIEW) { await page.getByLabel('Ракурс').selectOption('Общий вид'); await page.getByLabel('Ракурс').selectOption(process.env.VIEW) }
    if (evening && finish === finishes.split(',')[0]) await page.locator('#day-toggle').click()
    await still(page)
    await touch('touchStart', [200, 150]); await touch('touchMove', [200, process.env.VIEW ? 150 : 190]); await touch('touchEnd')
    await still(page)
    for (const [n, dx] of [['a', 60], ['b', -160]]) {
      await page.evaluate(() => { window.made.keep = true; window.made.kept = [] })
      await touch('touchStart', [200, 150])
      for (let i = 1; i <= 8; i++) { await touch('touchMove', [200 + dx * i / 8, 150]); await page.waitForTimeout(30) }
      await touch('touchEnd')
      await still(page)
      const kept = await page.evaluate(() => { window.made.keep = false; return window.made.kept })
      const save = (name, d) => writeFileSync(`looks/${site}-${room}-${finish}-${n}-${name}.png`, Buffer.from(d.split(',')[1], 'base64'))
      save('moving', kept.at(-2) ?? kept.at(-1)); save('rest', kept.at(-1))
      console.log(site, room, finish, n, kept.length)
    }
  }
  await page.context().close()
}
await browser.close()
