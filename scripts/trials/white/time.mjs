// node time.mjs : a step of the height slider, and the first picture, in turns
import { launch, open, roomOf, SCREENS } from './lib.mjs'
const middle = (a) => a.sort((x, y) => x - y)[a.length >> 1]
const all = {}
for (let round = 0; round < 5; round++) for (const pages of process.argv.slice(2)) for (const room of ['r3x5', 'circle', 'T']) {
  const browser = await launch()
  const page = await open(browser, `/tmp/white/pages-${pages}`, roomOf(room), SCREENS.phone)
  const [first, ...steps] = await page.evaluate(async () => {
    const first = performance.now()
    document.querySelector('[data-preset="classic"]').click()
    const slider = document.querySelector('#drop'), times = [first]
    for (let drop = 9; drop < 25; drop += 1) {
      slider.value = String(drop)
      const start = performance.now()
      slider.dispatchEvent(new Event('input', { bubbles: true }))
      times.push(performance.now() - start)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    return times
  })
  const row = (all[`${room} ${pages}`] ??= { first: [], step: [] })
  row.first.push(first); row.step.push(middle(steps))
  await browser.close()
}
for (const [name, { first, step }] of Object.entries(all)) console.log(name, 'first picture', middle(first).toFixed(0), 'step', middle(step).toFixed(1))
